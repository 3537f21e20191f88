/*
 * Sorts out a received file: one that is no backup is given back to the caller untouched, a clear
 * one is restored at once, and an encrypted one needs its PIN first. Failures are shown here in an
 * alert, so the caller gets "error" only after the user has closed it and needs to tell nothing
 * more.
 */
import { openAlert, openPrompt } from "../../core/requests/dialogs";
import type { AnyBackup } from "../../features/backup/backupFile";
import {
  detectBackupFileKind,
  readEncryptedTransferFile,
} from "../../features/backup/backupTransport";
import { restoreWithSafety } from "../../features/backup/restoreFlow";
import { i18n } from "../../i18n/i18n";

type ReceivedBackupOutcome = "not-backup" | "cancelled" | "error" | "restored";

export async function openReceivedBackup(file: File): Promise<ReceivedBackupOutcome> {
  const detected = await detectBackupFileKind(file);
  if (detected.kind === "not-backup") return "not-backup";

  let backup: AnyBackup;
  if (detected.kind === "clear") {
    backup = detected.backup;
  } else {
    const pin = await askForPin();
    // Only null means that the user gave up.
    if (pin === null) return "cancelled";
    try {
      // There is no second try: after a failed decryption the file has to be opened again.
      backup = await readEncryptedTransferFile(file, pin);
    } catch {
      return tellError(i18n.t("openedBackup.pinError"));
    }
  }
  const outcome = await restoreWithSafety(backup);
  if (outcome.status !== "failed") return outcome.status;
  // An empty message also falls back to the general text.
  return tellError(outcome.message || i18n.t("openedBackup.importError"));
}

function askForPin(): Promise<string | null> {
  return openPrompt({
    title: i18n.t("openedBackup.pinTitle"),
    description: i18n.t("openedBackup.pinDescription"),
    inputLabel: i18n.t("openedBackup.pinLabel"),
    placeholder: "••••••",
    submitLabel: i18n.t("openedBackup.pinSubmit"),
  });
}

async function tellError(message: string): Promise<"error"> {
  await openAlert({ title: i18n.t("openedBackup.errorTitle"), message, tone: "danger" });
  return "error";
}
