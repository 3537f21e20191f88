/*
 * Lets the user save a backup file and restore one, with the scope choice and the preview dialog
 * in between. Export goes straight from the chosen scope to a download. A picked file and one
 * handed over by TransferFileSection both end in showPreview, and restoring starts only once the
 * dialog confirms. The three actions share one error text, which appears on the card while no
 * preview is set and is passed to the dialog as well.
 */
import { Download, Upload } from "lucide-react";
import { useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { guardDemoExport } from "../../core/files/demoGuards";
import { messageOf } from "../../core/format/messageOf";
import { Button } from "../../shell/ui/Button";
import { Card, CardContent, CardHeader, CardTitle } from "../../shell/ui/Card";
import { Notice } from "../../shell/ui/Notice";
import { RichText } from "../../shell/ui/RichText";
import { showToast } from "../../shell/ui/Toast";
import { useSubmitOnce } from "../../shell/ui/useSubmitOnce";
import { restoreWithSafety } from "../restoreFlow";
import { BackupImportPreviewDialog, type BackupPreview } from "./BackupImportPreviewDialog";
import { type AnyBackup, BACKUP_SCOPE_CARDS, type BackupScope, buildBackup } from "./backupFile";
import { summarizeBackup } from "./backupSummary";
import { downloadBackup, readBackupFile } from "./backupTransport";
import { TransferFileSection } from "./TransferFileSection";

/** Saves the user's documents as a file, and restores such a file. */
export function BackupCard() {
  const { t } = useTranslation();
  const [scope, setScope] = useState<BackupScope>("portfolio-plus-ai");
  const [error, setError] = useState("");
  const picker = useRef<HTMLInputElement>(null);
  // Undefined when no card has this scope, hence the check before its title is translated for the
  // export button.
  const chosen = BACKUP_SCOPE_CARDS.find((card) => card.scope === scope);

  // The scope is read when the export runs, so a build holds whatever card is selected in that
  // render. A truthy answer from guardDemoExport ends the export before an older error is cleared.
  const { submit: exportFile, busy: isExporting } = useSubmitOnce(async () => {
    if (guardDemoExport()) return;
    setError("");
    try {
      // The build must finish before the download begins; if either rejects, the toast is skipped
      // and the catch sets the error instead.
      await downloadBackup(await buildBackup(scope));
      showToast({ title: t("parametres.data.exportDownloaded") });
    } catch (failure) {
      setError(t("parametres.data.exportError", { error: messageOf(failure, "") }));
    }
  });

  // Null means there is nothing to restore. This value also decides where an error is displayed.
  const [preview, setPreview] = useState<BackupPreview | null>(null);
  const [withSafetyCopy, setWithSafetyCopy] = useState(true);

  // Each new preview starts without an old error and with the safety copy on again, so switching
  // it off for one backup does not carry over to the next.
  const showPreview = (backup: AnyBackup) => {
    setError("");
    setWithSafetyCopy(true);
    // The summary is computed before the state is set. For a picked file this runs inside the try
    // of readFile, so a throw from summarizeBackup leaves the preview unchanged and becomes an
    // error message.
    setPreview({ backup, summary: summarizeBackup(backup) });
  };

  const { submit: readFile, busy: isReading } = useSubmitOnce(async (file: File) => {
    setError("");
    try {
      showPreview(await readBackupFile(file));
    } catch (failure) {
      // If messageOf gives no text, the general message about an invalid file takes its place, so
      // a failed read is never silent.
      setError(messageOf(failure, "") || t("parametres.data.invalidFile"));
    }
  });

  const { submit: restore, busy: isRestoring } = useSubmitOnce(async () => {
    if (!preview) return;
    setError("");
    const confirm = async () => true; // the preview has shown what it holds
    const outcome = await restoreWithSafety(preview.backup, { confirm, withSafetyCopy });
    // A failure leaves the preview set: the message shows in the dialog, and the same backup can
    // be tried again without picking the file anew.
    if (outcome.status === "failed") setError(outcome.message);
  });

  return (
    <Card>
      <CardHeader>
        <CardTitle>{t("parametres.data.importExportTitle")}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-4">
        <p className="text-muted">{t("parametres.data.importExportIntro")}</p>
        <fieldset>
          <legend className="mb-2 font-medium">{t("parametres.data.exportScopeLabel")}</legend>
          <div className="grid gap-2 lg:grid-cols-3">
            {BACKUP_SCOPE_CARDS.map((card) => (
              <label
                key={card.scope}
                className="flex cursor-pointer gap-3 rounded-lg border border-border p-3 has-checked:border-brand has-checked:bg-brand-tint has-focus-visible:outline-2 has-focus-visible:outline-focus"
              >
                <input
                  type="radio"
                  name="backup-scope"
                  className="sr-only"
                  checked={card.scope === scope}
                  onChange={() => setScope(card.scope)}
                />
                <span aria-hidden>{card.emoji}</span>
                <span>
                  <span className="block font-medium">{t(card.titleKey)}</span>
                  <span className="block text-sm text-muted">{t(card.descriptionKey)}</span>
                </span>
              </label>
            ))}
          </div>
        </fieldset>
        <div className="flex flex-wrap gap-2">
          <Button variant="primary" loading={isExporting} onClick={exportFile}>
            {!isExporting && <Download aria-hidden size={16} />}
            {isExporting
              ? t("parametres.data.exportInProgress")
              : t("parametres.data.exportButton", { scope: chosen && t(chosen.titleKey) })}
          </Button>
          <Button loading={isReading} onClick={() => picker.current?.click()}>
            {!isReading && <Upload aria-hidden size={16} />}
            {t("parametres.data.importFileButton")}
          </Button>
          <input
            ref={picker}
            type="file"
            hidden
            accept=".kvnbackup,application/json,.json"
            aria-label={t("parametres.data.importFileButton")}
            onChange={({ target }) => {
              // A null or empty list leaves file undefined and nothing is read; of several files
              // only the first counts. It must be taken before the value is cleared, because
              // clearing empties the input's list too.
              const [file] = target.files ?? [];
              if (file) void readFile(file);
              target.value = ""; // the same file can be chosen again
            }}
          />
        </div>
        {error && !preview && <Notice tone="error">{error}</Notice>}
        <p className="text-sm text-muted">
          <RichText i18nKey="parametres.data.securityNote" />
        </p>
        <TransferFileSection onReceived={showPreview} />
        <BackupImportPreviewDialog
          preview={preview}
          onClose={() => {
            // Both go together: an error left behind would move from the dialog to the card as
            // soon as the preview is null.
            setPreview(null);
            setError("");
          }}
          importing={isRestoring}
          autoBackup={withSafetyCopy}
          onToggleAutoBackup={setWithSafetyCopy}
          onConfirm={restore}
          error={error}
        />
      </CardContent>
    </Card>
  );
}
