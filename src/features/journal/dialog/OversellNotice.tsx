import { useTranslation } from "react-i18next";
import { formatQuantity } from "../../../core/format/numbers";
import type { Oversell } from "../../../core/portfolio/entering/unheldSales";
import { TxGuardNotice } from "../../../ui/TxGuardNotice";
import { laterSaleText } from "../deletingShares";
import { TEXTS } from "./fields";

interface OversellNoticeProps {
  oversell: Oversell;
  /** Else it is a later sale that lacks its shares. */
  isOwn: boolean;
  isConfirmed: boolean;
  onConfirm: (isConfirmed: boolean) => void;
}

export function OversellNotice({ oversell, isOwn, ...confirmation }: OversellNoticeProps) {
  const { t } = useTranslation();
  return (
    <TxGuardNotice
      isRefused
      title={t(`${TEXTS}.oversell.${isOwn ? "title" : "laterTitle"}`)}
      confirmLabel={t(`${TEXTS}.oversell.${isOwn ? "override" : "laterOverride"}`)}
      {...confirmation}
    >
      {isOwn
        ? t(`${TEXTS}.oversell.message`, {
            sold: formatQuantity(oversell.sale.quantity),
            held: formatQuantity(oversell.held),
          })
        : laterSaleText(oversell)}
    </TxGuardNotice>
  );
}
