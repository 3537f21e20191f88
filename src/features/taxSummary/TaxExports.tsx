/*
 * Offers the summary as a CSV or a PDF file and reports how the last attempt ended. Both buttons
 * go through one submit, which notes the kind, clears the old result, then calls the writer with
 * the entries, accounts and options. The outcome is a file name or an error, shown above the
 * buttons.
 */
import { FileSpreadsheet, ReceiptText } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../core/accounts/records";
import { messageOf } from "../../core/format/messageOf";
import type { Transaction } from "../../core/journal/records";
import { Button } from "../../ui/Button";
import { DisabledReason } from "../../ui/DisabledReason";
import { Notice } from "../../ui/Notice";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import { saveTaxSummaryCsv } from "./detailCsv";
import type { TaxSummaryOptions } from "./taxSummary";

type ExportKind = "pdf" | "csv";

/**
 * "told" is the text that quotes the failure's message, "untold" the one for a failure without
 * any.
 */
const FAILURES = {
  pdf: { log: "PDF generation", told: "ifuExport.errGenFail", untold: "ifuExport.errGenUnknown" },
  csv: { log: "CSV export", told: "ifuExport.errExportFail", untold: "ifuExport.errExportUnknown" },
};

interface TaxExportsProps {
  entries: Transaction[];
  accounts: Account[];
  options: TaxSummaryOptions;
  hasData: boolean;
}

/** Writes the files of the dialog, one at a time, and names the last one above the buttons. */
export function TaxExports({ entries, accounts, options, hasData }: TaxExportsProps) {
  const { t } = useTranslation();
  // Remembers which file was last asked for, to word the success notice and to place the spinner.
  // The starting value shows nowhere, as there is neither a file nor a task yet.
  const [kind, setKind] = useState<ExportKind>("pdf");
  const [lastFile, setLastFile] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  // Clearing both results first keeps an old file name from standing beside a new error. The
  // failure is caught in here, the loading of the PDF module included, so it ends as a notice.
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
  // Names the button that started the work, so only that one shows as loading.
  const busyWith = busy ? kind : null;
  // Shared by both buttons. The id must be that of the DisabledReason below, which is there only
  // without data; hence no reference to it otherwise.
  const waits = { disabled: !hasData, "aria-describedby": hasData ? undefined : "ifu-no-data" };
  return (
    <>
      {error && (
        <Notice tone="error" className="w-full">
          {error}
        </Notice>
      )}
      {lastFile && (
        <Notice tone="success" className="w-full">
          {t(kind === "csv" ? "ifuExport.csvGenerated" : "ifuExport.pdfGenerated")}{" "}
          <code className="break-all text-sm">{lastFile}</code>
        </Notice>
      )}
      {!hasData && (
        <DisabledReason id="ifu-no-data">{t("ifuExport.pdfTitleNoData")}</DisabledReason>
      )}
      <Button
        type="button"
        {...waits}
        loading={busyWith === "csv"}
        title={t(hasData ? "ifuExport.csvTitle" : "ifuExport.csvTitleNoData")}
        onClick={() => void submit("csv")}
      >
        <FileSpreadsheet aria-hidden size={16} />
        {t("ifuExport.csvBtn")}
      </Button>
      <Button
        type="button"
        variant="primary"
        {...waits}
        loading={busyWith === "pdf"}
        title={t(hasData ? "ifuExport.pdfTitle" : "ifuExport.pdfTitleNoData")}
        onClick={() => void submit("pdf")}
      >
        <ReceiptText aria-hidden size={16} />
        {t(busyWith === "pdf" ? "ifuExport.generating" : "ifuExport.pdfBtn")}
      </Button>
    </>
  );
}
