import { useState } from "react";
import { useTranslation } from "react-i18next";
import { Notice } from "../../../../ui/Notice";
import { useSubmitOnce } from "../../../../ui/useSubmitOnce";
import type { AnyBackup } from "../../backupFile";
import { getImportTargetImpact } from "../../backupSummary";
import { LostHereNotice } from "../../LostHereNotice";
import type { PreviewedTransfer } from "../../lostHere";
import { restoreWithSafety } from "../../restoreFlow";
import { summaryFigures } from "../../summaryFigures";
import { lanErrorText } from "./lanTransferError";

const TEXTS = "parametres.data.lanTransfer";

/** Puts a backup that came from another device in place of the data here, once the user agrees. */
export function useReceivedRestore() {
  const [error, setError] = useState("");
  const { submit: restore, busy: isRestoring } = useSubmitOnce(async (backup: AnyBackup) => {
    setError("");
    const { hasAnyData } = await getImportTargetImpact();
    const outcome = await restoreWithSafety(backup, {
      confirm: async () => true, // the dialog has shown what it holds
      safetyCopy: hasAnyData ? "wanted" : "none",
    });
    if (outcome.status === "failed") setError(outcome.message || lanErrorText(null));
    // Busy until the page is gone: nothing may start over the restored data.
    if (outcome.status === "restored") await new Promise(() => {});
  });
  return { restore, isRestoring, error };
}

interface ReceivedPortfolioProps {
  transfer: PreviewedTransfer;
  /** Why the last attempt to restore it failed. */
  error: string;
}

export function ReceivedPortfolio({ transfer, error }: ReceivedPortfolioProps) {
  const { t } = useTranslation();
  const { summary, lost } = transfer;
  const { unusable } = summary;
  return (
    <div className="space-y-4">
      <h3 className="font-semibold">{t(`${TEXTS}.receivedTitle`)}</h3>
      <dl className="space-y-1">
        {summaryFigures(summary).map(({ name, label, value }) => (
          <div key={name} className="flex justify-between gap-4">
            <dt className="text-muted">{label}</dt>
            <dd className="font-semibold tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      {unusable > 0 && (
        <Notice tone="warning">{t("damagedData.inBackup", { count: unusable })}</Notice>
      )}
      <Notice tone="error">{t(`${TEXTS}.overwriteWarning`)}</Notice>
      <LostHereNotice lost={lost} />
      {error && <Notice tone="error">{error}</Notice>}
    </div>
  );
}
