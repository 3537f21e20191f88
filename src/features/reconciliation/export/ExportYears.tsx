/*
 * Offers the export of one account's year as a workbook. The years come from the months in the
 * store: none disables the button and gives the reason, one is exported at once, and several open
 * a picker first. Both ways end in the same submit function, which reports the saved file or shows
 * an alert with the error.
 */
import { Download, FileSpreadsheet } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { messageOf } from "../../../core/format/messageOf";
import { openAlert } from "../../../core/requests/dialogs";
import type { WealthItem } from "../../../core/wealth/records";
import { Button } from "../../../ui/Button";
import { DialogFrame } from "../../../ui/DialogFrame";
import { DisabledReason } from "../../../ui/DisabledReason";
import { saySaved } from "../../../ui/saySaved";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { reconciliationStore } from "../reconciliationStore";
import { exportReconcileXlsx, yearsWithSheets } from "./reconcileWorkbook";

/** Exports the account's year, or asks which one. */
export function ExportButton({ account }: { account: WealthItem }) {
  const { t } = useTranslation();
  // Selecting only `months` keeps changes to other parts of the store from rendering the button
  // again.
  const months = useStore(reconciliationStore, (state) => state.months);
  const [isChoosing, setIsChoosing] = useState(false);
  const years = yearsWithSheets(months, account.id);
  // Undefined when the account has no months, which serves below as the test for having nothing to
  // export.
  const [firstYear] = years;

  const { submit: exportReconcileYear, busy } = useSubmitOnce(async (year: number) => {
    // The picker closes before the work starts, so a failure alert doesn't open on top of it.
    setIsChoosing(false);
    try {
      saySaved(await exportReconcileXlsx(account, months, year));
    } catch (error) {
      const title = t("reconcile.export.error", { message: messageOf(error) });
      await openAlert({ title, tone: "danger" });
    }
  });
  // With [2023, 2024] the picker opens, with [2024] the export starts directly, and with an empty
  // list nothing happens.
  const start = () => {
    if (years.length > 1) setIsChoosing(true);
    else if (firstYear) void exportReconcileYear(firstYear);
  };

  return (
    <>
      <Button
        data-testid="recon-export"
        disabled={!firstYear}
        aria-describedby={firstYear ? undefined : "recon-export-empty"}
        loading={busy}
        onClick={start}
      >
        <Download aria-hidden size={16} />
        {t("reconcile.export.button")}
      </Button>
      {!firstYear && (
        <DisabledReason id="recon-export-empty">{t("reconcile.export.emptyTitle")}</DisabledReason>
      )}
      {isChoosing && (
        <ReconcileExportYearPicker
          years={years}
          onPick={(year) => void exportReconcileYear(year)}
          onClose={() => setIsChoosing(false)}
        />
      )}
    </>
  );
}

interface YearPickerProps {
  years: readonly number[];
  onPick: (year: number) => void;
  onClose: () => void;
}

/**
 * Receives the years earliest first and shows the latest on top. `toReversed` makes a copy, so the
 * caller's readonly list keeps its order.
 */
function ReconcileExportYearPicker({ years, onPick, onClose }: YearPickerProps) {
  const { t } = useTranslation();
  return (
    <DialogFrame
      open
      onClose={onClose}
      size="sm"
      title={t("reconcile.export.chooseYearTitle")}
      description={t("reconcile.export.chooseYearHint")}
      footer={null}
    >
      <div className="grid gap-2">
        {years.toReversed().map((year) => (
          <Button
            key={year}
            type="button"
            data-testid={`recon-export-year-${year}`}
            onClick={() => onPick(year)}
          >
            <FileSpreadsheet aria-hidden size={16} />
            {year}
          </Button>
        ))}
      </div>
    </DialogFrame>
  );
}
