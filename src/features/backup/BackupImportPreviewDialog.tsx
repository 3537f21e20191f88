/*
 * Shows what a backup holds before it replaces the stored data, and asks for confirmation. The
 * dialog keeps no state: the preview opens it, and the owner reports progress and failure back
 * through props. Inside, the figures of the file come first, then what this device would lose,
 * then a count of unusable entries if there are some, and last the choice of a safety copy.
 */
import { FileInput } from "lucide-react";
import { useTranslation } from "react-i18next";
import { formatDate } from "../../core/format/dates";
import { Checkbox } from "../../ui/Checkbox";
import { DialogFrame } from "../../ui/DialogFrame";
import { Notice } from "../../ui/Notice";
import { RichText } from "../../ui/RichText";
import { BACKUP_SCOPE_CARDS } from "./backupFile";
import type { BackupSummary } from "./backupSummary";
import { LostHereNotice } from "./LostHereNotice";
import type { PreviewedTransfer } from "./lostHere";
import { summaryFigures } from "./summaryFigures";

/**
 * The owner controls all of this; the dialog only calls back and waits for new props.
 */
interface BackupImportPreviewDialogProps {
  /** Open while there is one. */
  preview: PreviewedTransfer | null;
  /**
   * The owner has to set the preview to null here, as nothing else closes the dialog.
   */
  onClose: () => void;
  /**
   * True while a restore runs: it marks the frame as busy, changes the submit label and locks the
   * checkbox, so the choice cannot change halfway.
   */
  importing: boolean;
  /** Whether a copy of the current data is saved first. */
  autoBackup: boolean;
  onToggleAutoBackup: (isWanted: boolean) => void;
  /**
   * Returns nothing to wait for; the result comes back through importing and error.
   */
  onConfirm: () => void;
  /** Why the last attempt failed. */
  error?: string;
}

/**
 * The frame is rendered without a preview too, only not open, so each part that reads the preview
 * checks for null first.
 */
export function BackupImportPreviewDialog({
  preview,
  onClose,
  importing,
  autoBackup,
  onToggleAutoBackup,
  onConfirm,
  error,
}: BackupImportPreviewDialogProps) {
  const { t } = useTranslation();
  return (
    <DialogFrame
      open={preview !== null}
      onClose={onClose}
      busy={importing}
      title={
        <span className="flex items-center gap-2">
          <FileInput aria-hidden size={20} className="shrink-0 text-brand" />
          {t("parametres.importDialog.title")}
        </span>
      }
      cancelLabel={t("parametres.common.cancel")}
      onSubmit={onConfirm}
      submitVariant="danger"
      submitLabel={t(
        importing ? "parametres.importDialog.restoring" : "parametres.importDialog.confirmButton",
      )}
    >
      <div className="space-y-4">
        <Notice tone="warning">
          <RichText
            i18nKey="parametres.importDialog.overwriteWarning"
            tags={{ 0: (text) => <strong className="block font-semibold">{text}</strong> }}
          />
        </Notice>
        {preview && <BackupContent summary={preview.summary} />}
        {preview && <LostHereNotice lost={preview.lost} />}
        {preview && preview.summary.unusable > 0 && (
          <Notice tone="warning">
            {t("damagedData.inBackup", { count: preview.summary.unusable })}
          </Notice>
        )}
        <Checkbox
          label={t("parametres.importDialog.autoBackupLabel")}
          hint={t("parametres.importDialog.autoBackupDesc")}
          checked={autoBackup}
          disabled={importing}
          onChange={onToggleAutoBackup}
        />
        {error && <Notice tone="error">{error}</Notice>}
      </div>
    </DialogFrame>
  );
}

/**
 * A dt and dd pair, which therefore belongs inside the dl of BackupContent.
 */
function PreviewStatTile({ label, value }: { label: string; value: string | number }) {
  return (
    <div>
      <dt className="text-xs font-medium tracking-wide text-muted uppercase">{label}</dt>
      <dd className="font-semibold tabular-nums">{value}</dd>
    </div>
  );
}

/**
 * Lists the general figures from summaryFigures first and then those named here, all in one grid.
 */
function BackupContent({ summary }: { summary: BackupSummary }) {
  const { t } = useTranslation();
  const { scope, exported, appVersion } = summary;
  // A scope that has no card leaves this undefined, and the scope line then uses the legacy title.
  const card = BACKUP_SCOPE_CARDS.find((candidate) => candidate.scope === scope);
  // False means that the backup has no such part, and its tile is left out. A count of 0 is not
  // false, so it still shows: 0 analyses gives a tile with 0, but has_settings false gives none.
  const figures: [name: string, value: string | number | false][] = [
    ["analysesDeep", summary.analyses_approfondies],
    ["analysesSectors", summary.analyses_secteurs],
    ["stocksFound", summary.pepites],
    ["externalDocs", summary.documents_externes],
    ["settings", summary.has_settings && t("parametres.importDialog.stats.settingsValue")],
    ["quotesCache", summary.has_history && t("parametres.importDialog.stats.includedValue")],
  ];
  return (
    <section className="rounded-lg border border-border p-4">
      <h3 className="font-medium">{t("parametres.importDialog.fileContent")}</h3>
      <p className="mt-1 text-sm text-muted">
        {t("common.labelled", {
          label: t("parametres.importDialog.scopeLine"),
          value: t(card?.titleKey ?? "parametres.importDialog.legacyV2Scope"),
        })}
        <br />
        {t("parametres.importDialog.exportedOn")} {formatDate(exported)}
        {appVersion && ` ${t("parametres.importDialog.appVersionSuffix", { version: appVersion })}`}
      </p>
      <dl className="mt-4 grid grid-cols-2 gap-x-6 gap-y-3">
        {summaryFigures(summary).map(({ name, label, value }) => (
          <PreviewStatTile key={name} label={label} value={value} />
        ))}
        {figures.map(
          ([name, value]) =>
            value !== false && (
              <PreviewStatTile
                key={name}
                label={t(`parametres.importDialog.stats.${name}`)}
                value={value}
              />
            ),
        )}
      </dl>
    </section>
  );
}
