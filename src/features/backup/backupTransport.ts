/*
 * Writes backups to files and reads them back, in clear or encrypted with a PIN. On the way out a
 * backup becomes JSON under a dated name. On the way in the text is parsed, decrypted where
 * needed, and passed through validateBackup before a caller gets it. The two readers throw a
 * message for the user when the file can't be read or parsed, while detectBackupFileKind turns
 * every failure into an answer.
 */
import {
  decryptBackup,
  type EncryptedContainer,
  encryptBackup,
  isEncryptedBackup,
} from "../../core/crypto/pinContainer";
import { type SaveFileResult, saveFile } from "../../core/files/saveFile";
import {
  type AnyBackup,
  type BackupFile,
  type BackupScope,
  buildBackup,
  validateBackup,
} from "./backupFile";

type BackupFileKind =
  { kind: "not-backup" } | { kind: "encrypted" } | { kind: "clear"; backup: AnyBackup };

const NAME_OF_SCOPE: Record<BackupScope, string> = {
  portfolio: "kvn-portfolio",
  "portfolio-plus-ai": "kvn-portfolio-ai",
  full: "kvn-full",
};

/** The user's own day and hour, which is how he looks for the file. */
export function backupFileName(beginning: string, now: Date): string {
  const twoDigits = (value: number) => String(value).padStart(2, "0");
  // getMonth counts from 0, hence the added 1. With "kvn-full", 5 March 2026 at 8:07 gives
  // "kvn-full-2026-03-05_08h07.kvnbackup".
  const day = [now.getFullYear(), twoDigits(now.getMonth() + 1), twoDigits(now.getDate())];
  const time = `${twoDigits(now.getHours())}h${twoDigits(now.getMinutes())}`;
  return `${beginning}-${day.join("-")}_${time}.kvnbackup`;
}

/** In the demonstration the file is refused, which the answer tells. */
export function downloadBackup(backup: BackupFile, now = new Date()): Promise<SaveFileResult> {
  const name = backupFileName(NAME_OF_SCOPE[backup.scope], now);
  return saveFile(JSON.stringify(backup, null, 2), name, { mimeType: "application/json" });
}

export async function readBackupFile(file: Blob): Promise<AnyBackup> {
  const text = await readText(file);
  return validateBackup(parseOr(text, "Le fichier n'est pas du JSON valide"));
}

/** Never raises: whatever isn't a backup may be something else that the application reads. */
export async function detectBackupFileKind(file: Blob): Promise<BackupFileKind> {
  try {
    const value: unknown = JSON.parse(await file.text());
    // A file holding just null parses well but throws here, and so ends as "not-backup" too.
    const { format } = value as { format?: unknown };
    // Without the PIN nothing inside can be validated, so the format alone decides.
    if (format === "kvn-encrypted-backup") return { kind: "encrypted" };
    return { kind: "clear", backup: validateBackup(value) };
  } catch {
    return { kind: "not-backup" };
  }
}

export async function exportEncryptedBackup(
  scope: BackupScope,
  pin: string,
): Promise<EncryptedContainer> {
  return encryptBackup(JSON.stringify(await buildBackup(scope)), pin);
}

export function downloadEncryptedTransferFile(
  container: EncryptedContainer,
  now = new Date(),
): Promise<SaveFileResult> {
  const name = backupFileName("kvn-transfert", now);
  // The name ends like that of a clear backup and shows no scope: what the file is must be read
  // from its content.
  return saveFile(JSON.stringify(container, null, 2), name, {
    mimeType: "application/octet-stream",
  });
}

export async function readEncryptedTransferFile(file: Blob, pin: string): Promise<AnyBackup> {
  const container = parseOr(await readText(file), "Fichier corrompu (JSON invalide).");
  // Checked before decrypting, so that a clear backup is sent to the other import instead of
  // failing on its PIN.
  if (!isEncryptedBackup(container)) {
    throw new Error(
      "Ce fichier n'est pas un transfert KVN chiffré. Utilise 'Importer une sauvegarde' pour les fichiers .json en clair.",
    );
  }
  const text = await decryptBackup(container, pin);
  // A second parse, now of the decrypted text, with its own refusal to tell it from a corrupt
  // container.
  return validateBackup(parseOr(text, "Contenu déchiffré invalide."));
}

async function readText(file: Blob): Promise<string> {
  try {
    return await file.text();
  } catch {
    throw new Error("Impossible de lire le fichier — réessaye");
  }
}

function parseOr(text: string, refusal: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error(refusal);
  }
}
