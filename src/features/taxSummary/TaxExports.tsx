import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../core/accounts/records";
import { messageOf } from "../../core/format/messageOf";
import type { Transaction } from "../../core/journal/records";
import { Notice } from "../../ui/Notice";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import { saveTaxSummaryCsv } from "./detailCsv";
import type { TaxSummaryOptions } from "./taxSummary";

type ExportKind = "pdf" | "csv";

const FAILURES = {
  pdf: { log: "PDF generation", told: "ifuExport.errGenFail", untold: "ifuExport.errGenUnknown" },
  csv: { log: "CSV export", told: "ifuExport.errExportFail", untold: "ifuExport.errExportUnknown" },
};

/** The files that the dialog writes, one at a time. */
export function useTaxExports(
  entries: Transaction[],
  accounts: Account[],
  options: TaxSummaryOptions,
) {
  const { t } = useTranslation();
  const [kind, setKind] = useState<ExportKind>("pdf");
  const [lastFile, setLastFile] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const { submit, busy } = useSubmitOnce(async (chosen: ExportKind) => {
    setKind(chosen);
    setError(null);
    setLastFile(null);
    try {
      const save =
        chosen === "csv" ? saveTaxSummaryCsv : (await import("./summaryPdf")).taxSummaryPdf; // with its writer, when it is needed
      setLastFile(await save(entries, accounts, options));
    } catch (failure) {
      const { log, told, untold } = FAILURES[chosen];
      console.error(`[IfuExportDialog] ${log} failed:`, failure);
      const message = messageOf(failure);
      setError(message ? t(told, { message }) : t(untold));
    }
  });
  return {
    kind,
    lastFile,
    error,
    busy: busy ? kind : null,
    exportIfuPdf: () => submit("pdf"),
    exportIfuCsv: () => submit("csv"),
  };
}

/** Above the buttons: the long dialog needn't be scrolled to see it. */
export function ExportOutcome({ kind, lastFile, error }: ReturnType<typeof useTaxExports>) {
  const { t } = useTranslation();
  if (error) {
    return (
      <Notice tone="error" className="w-full">
        {error}
      </Notice>
    );
  }
  if (!lastFile) return null;
  return (
    <Notice tone="success" className="w-full">
      {t(kind === "csv" ? "ifuExport.csvGenerated" : "ifuExport.pdfGenerated")}{" "}
      <code className="break-all text-sm">{lastFile}</code>
    </Notice>
  );
}
