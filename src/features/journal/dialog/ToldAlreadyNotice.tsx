import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { formatDate } from "../../../core/format/dates";
import { isSecurityEntry } from "../../../core/journal/families";
import { findToldAlready } from "../../../core/journal/importing/typedOverlap";
import { dayOfEntry } from "../../../core/journal/reading/told";
import type { Facts } from "../../../core/portfolio/facts";
import { Notice } from "../../../ui/Notice";
import { entryOfForm, withSuccessor } from "../form/buildManualTransaction";
import type { ManualTxForm } from "../form/manualTxForm";

interface ToldAlreadyNoticeProps {
  form: ManualTxForm;
  facts: Facts;
}

/** The file of a broker has brought what the user enters, perhaps as another kind of operation. */
export function ToldAlreadyNotice({ form, facts }: ToldAlreadyNoticeProps) {
  const { t } = useTranslation();
  const [row] = useMemo(
    () =>
      findToldAlready(
        withSuccessor(
          entryOfForm(form, () => "new"),
          form,
        ),
        facts,
      ),
    [form, facts],
  );
  if (!row) return null;
  const security = isSecurityEntry(row) ? (row.instrumentName ?? row.ticker) : "";
  const operation = `${t(`transactions.type.${row.type}`)} ${security}`.trim();
  return (
    <Notice tone="warning" title={t("manualTx.toldAlready.title")}>
      {t("manualTx.toldAlready.message", { day: formatDate(dayOfEntry(row)), operation })}
    </Notice>
  );
}
