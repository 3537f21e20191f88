/*
 * Shows a notice that names the day and the operation of a journal entry already present, and
 * passes the confirmation state straight through to TxGuardNotice without keeping any of it.
 */
import { useTranslation } from "react-i18next";
import { formatDate } from "../../../core/format/dates";
import { isSecurityEntry } from "../../../core/journal/families";
import { dayOfEntry } from "../../../core/journal/reading/told";
import type { ToldEntry } from "../../../core/journal/records";
import { TxGuardNotice } from "../../../ui/TxGuardNotice";

interface ToldAlreadyNoticeProps {
  row: ToldEntry;
  isConfirmed: boolean;
  onConfirm: (isConfirmed: boolean) => void;
}

/** The file of a broker has brought what the user enters, perhaps as another kind of operation. */
export function ToldAlreadyNotice({ row, ...confirmation }: ToldAlreadyNoticeProps) {
  const { t } = useTranslation();
  // The ticker stands in for a name that is null or undefined, but not for an empty one. An entry
  // of no security gives an empty string, and `trim` then takes off the space left behind the
  // type.
  const security = isSecurityEntry(row) ? (row.instrumentName ?? row.ticker) : "";
  const operation = `${t(`transactions.type.${row.type}`)} ${security}`.trim();
  return (
    <TxGuardNotice
      isRefused={false}
      title={t("manualTx.toldAlready.title")}
      confirmLabel={t("manualTx.toldAlready.confirm")}
      {...confirmation}
    >
      {t("manualTx.toldAlready.message", { day: formatDate(dayOfEntry(row)), operation })}
    </TxGuardNotice>
  );
}
