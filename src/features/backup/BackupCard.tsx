/*
 * Lets the user export a backup and restore one, with the other ways of transfer in the same card.
 * A backup read from a plain or an encrypted file goes to showPreview, which opens the dialog; the
 * stored data is replaced only when the user confirms there. The card holds the preview, the
 * choice of a safety copy and one error text, which appears in the dialog while a preview is open
 * and beside the file buttons otherwise.
 */
import { Download, Upload } from "lucide-react";
import { type ReactNode, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { messageOf } from "../../core/format/messageOf";
import { guardDemoExport } from "../../core/portfolio/demo/demoGuards";
import { Button } from "../../ui/Button";
import { Card, CardContent, CardHeader, CardTitle } from "../../ui/Card";
import { postNotice } from "../../ui/NoticeLine";
import { RichText } from "../../ui/RichText";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import { BackupFailure } from "./BackupFailure";
import { BackupImportPreviewDialog } from "./BackupImportPreviewDialog";
import { BackupScopeChoice } from "./BackupScopeChoice";
import { type AnyBackup, BACKUP_SCOPE_CARDS, type BackupScope, buildBackup } from "./backupFile";
import { downloadBackup, readBackupFile } from "./backupTransport";
import { IMPORT_BACKUP_ID } from "./importButton";
import { type PreviewedTransfer, previewTransfer } from "./lostHere";
import { restoreWithSafety } from "./restoreFlow";
import { TransferFileSection } from "./TransferFileSection";
import { NetworkTransferSection } from "./transfer/network/NetworkTransferSection";
import { QrTransferSection } from "./transfer/qr/QrTransferSection";

interface BackupCardProps {
  /** What else replaces the stored data, under the backups. */
  children?: ReactNode;
}

/** Saves the user's documents as a file, and restores such a file. */
export function BackupCard({ children }: BackupCardProps) {
  const { t } = useTranslation();
  const [error, setError] = useState("");
  // Null keeps the dialog closed. A restore works on the backup held here, so it is the same one
  // that the user has seen.
  const [preview, setPreview] = useState<PreviewedTransfer | null>(null);
  const [withSafetyCopy, setWithSafetyCopy] = useState(true);

  // Catches nothing itself: a failure goes back to the section that read the file, which shows it
  // next to its own button.
  const showPreview = async (backup: AnyBackup) => {
    setError("");
    setPreview(await previewTransfer(backup));
  };

  const { submit: restore, busy: isRestoring } = useSubmitOnce(async () => {
    if (!preview) return;
    setError("");
    // The preview stays set whatever the outcome, so after a failure the dialog is still open with
    // the error in it and the user can try again.
    const outcome = await restoreWithSafety(preview.backup, {
      confirm: async () => true, // the preview has shown what it holds
      safetyCopy: withSafetyCopy ? "required" : "none",
    });
    // An empty message falls back to a general text. An outcome that is neither failed nor
    // restored shows no error and leaves the dialog open.
    if (outcome.status === "failed") setError(outcome.message || t("parametres.data.importError"));
    // Busy until the page is gone: nothing may start over the restored data.
    if (outcome.status === "restored") await new Promise(() => {});
  });

  return (
    <Card>
      <CardHeader>
        <CardTitle>{t("parametres.data.importExportTitle")}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-4">
        <p className="text-muted">{t("parametres.data.importExportIntro")}</p>
        <BackupFiles error={preview ? "" : error} onError={setError} onRead={showPreview} />
        <p className="text-sm text-muted">
          <RichText i18nKey="parametres.data.securityNote" />
        </p>
        <TransferFileSection onReceived={showPreview} />
        <NetworkTransferSection />
        <QrTransferSection />
        {children}
        <BackupImportPreviewDialog
          preview={preview}
          onClose={() => setPreview(null)}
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

interface BackupFilesProps {
  /** Why the last attempt failed. */
  error: string;
  onError: (message: string) => void;
  onRead: (backup: AnyBackup) => Promise<void>;
}

/**
 * Keeps the scope to itself but reports errors upwards, since the card's restore writes to the
 * same text.
 */
function BackupFiles({ error, onError, onRead }: BackupFilesProps) {
  const { t } = useTranslation();
  const [scope, setScope] = useState<BackupScope>("portfolio-plus-ai");
  const picker = useRef<HTMLInputElement>(null);
  const chosen = BACKUP_SCOPE_CARDS.find((card) => card.scope === scope);

  // The document is built first and then downloaded; the notice needs the file name that the
  // download returns, so it appears only after both have worked.
  const { submit: exportFile, busy: isExporting } = useSubmitOnce(async () => {
    // Comes before the error is cleared, so a blocked export leaves an earlier message as it was.
    if (guardDemoExport()) return;
    onError("");
    try {
      const { filename } = await downloadBackup(await buildBackup(scope));
      postNotice(`${t("parametres.data.exportDownloaded")} ${filename}`, 3000);
    } catch (failure) {
      // The console gets the whole failure, while the user sees only its message or, if that is
      // empty, the word for an unknown reason.
      console.error("[exportBackup]", failure);
      const reason = messageOf(failure, "") || t("parametres.common.unknown");
      onError(t("parametres.data.exportError", { error: reason }));
    }
  });

  const { submit: readFile, busy: isReading } = useSubmitOnce(async (file: File) => {
    onError("");
    try {
      // Both steps are awaited inside the try, so a failure while the preview is prepared is shown
      // here just like an unreadable file.
      await onRead(await readBackupFile(file));
    } catch (failure) {
      onError(messageOf(failure, "") || t("parametres.data.invalidFile"));
    }
  });

  return (
    <>
      <BackupScopeChoice
        label={t("parametres.data.exportScopeLabel")}
        value={scope}
        onChange={setScope}
        withDescriptions
      />
      <div className="flex flex-wrap gap-2">
        <Button variant="primary" loading={isExporting} onClick={exportFile}>
          {!isExporting && <Download aria-hidden size={16} />}
          {isExporting
            ? t("parametres.data.exportInProgress")
            : t("parametres.data.exportButton", { scope: chosen && t(chosen.titleKey) })}
        </Button>
        <Button id={IMPORT_BACKUP_ID} loading={isReading} onClick={() => picker.current?.click()}>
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
            // The list can be empty, and then nothing is read and the current error stays.
            const [file] = target.files ?? [];
            if (file) void readFile(file);
            target.value = ""; // the same file can be chosen again
          }}
        />
      </div>
      <BackupFailure message={error} />
    </>
  );
}
