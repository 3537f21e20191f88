/*
 * Warns that a sale exceeds the shares held, and lets the user confirm it all the same. The texts
 * depend on whether the sale being entered falls short or a later one does; the confirmation state
 * belongs to the parent and passes straight through to the notice.
 */
import { useTranslation } from "react-i18next";
import { formatQuantity } from "../../../core/format/numbers";
import type { Oversell } from "../../../core/portfolio/entering/unheldSales";
import { sizeOfPiece } from "../../../core/reference/metalPresets";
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
  // Sold and held are both divided by the size of a piece, so they stay comparable: with a size of
  // 5, 20 sold and 15 held read as 4 and 3.
  const pieceSize = sizeOfPiece(oversell.sale.metalPreset);
  return (
    <TxGuardNotice
      isRefused
      title={t(`${TEXTS}.oversell.${isOwn ? "title" : "laterTitle"}`)}
      confirmLabel={t(`${TEXTS}.oversell.${isOwn ? "override" : "laterOverride"}`)}
      {...confirmation}
    >
      {isOwn
        ? t(`${TEXTS}.oversell.message`, {
            sold: formatQuantity(oversell.sale.quantity / pieceSize),
            held: formatQuantity(oversell.held / pieceSize),
          })
        : laterSaleText(oversell)}
    </TxGuardNotice>
  );
}
