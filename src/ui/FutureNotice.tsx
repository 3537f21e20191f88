/*
 * Warns about a date in the future and asks for a confirmation, by filling TxGuardNotice with
 * translated texts. It compares no dates and keeps no state: the caller decides when it shows and
 * holds the answer.
 */
import { useTranslation } from "react-i18next";
import { formatDate } from "../core/format/dates";
import { TxGuardNotice, type TxGuardNoticeProps } from "./TxGuardNotice";

interface FutureNoticeProps extends Pick<TxGuardNoticeProps, "isConfirmed" | "onConfirm"> {
  /** "YYYY-MM-DD" */
  date: string;
}

/** A year typed wrong would count today: 2062 for 2026. */
export function FutureNotice({ date, isConfirmed, onConfirm }: FutureNoticeProps) {
  const { t } = useTranslation();
  return (
    <TxGuardNotice
      isRefused={false}
      title={t("manualTx.future.title", { date: formatDate(date) })}
      confirmLabel={t("manualTx.future.confirm")}
      isConfirmed={isConfirmed}
      onConfirm={onConfirm}
    >
      {t("manualTx.future.message")}
    </TxGuardNotice>
  );
}
