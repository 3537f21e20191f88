/*
 * Seals text or bytes under a password with a key derived by PBKDF2 and AES-GCM, and opens them
 * again. Both pairs of functions meet in seal and unseal: the backup pair adds a JSON-friendly
 * envelope with base64 fields, a format and a version, while the bytes pair hands over the raw
 * parts. Salt and IV are drawn at each sealing and must travel with the ciphertext, since nothing
 * opens without them.
 */
import { base64ToBytes, bytesToBase64 } from "./base64";
import {
  assertCryptoAvailable,
  decrypt,
  deriveKey,
  encrypt,
  randomBytes,
  textToBytes,
} from "./platformCrypto";

/** A text sealed under a password: backups and transfers travel in it. */
export interface EncryptedContainer {
  format: "kvn-encrypted-backup";
  version: number;
  salt: string;
  iv: string;
  ciphertext: string;
  /**
   * Informative: opening doesn't read it, and isEncryptedBackup doesn't ask for it.
   */
  exported: string;
}

export interface PinEncryptedBytes {
  salt: Uint8Array<ArrayBuffer>;
  iv: Uint8Array<ArrayBuffer>;
  ciphertext: Uint8Array<ArrayBuffer>;
}

const FORMAT = "kvn-encrypted-backup";
const BACKUP_FORMAT_VERSION = 1;
/**
 * The count isn't written in the container, so changing it under the same version would make every
 * existing backup unreadable.
 */
const BACKUP_KDF_ITERATIONS = 100_000;
export const BACKUP_SALT_BYTES = 16;
export const BACKUP_IV_BYTES = 12;
const TRANSFER_PIN_LENGTH = 6;

export function generateTransferPin(): string {
  const [drawn = 0] = crypto.getRandomValues(new Uint32Array(1));
  // Kept as text because a number would lose its leading zeros.
  return String(drawn % 10 ** TRANSFER_PIN_LENGTH).padStart(TRANSFER_PIN_LENGTH, "0");
}

function deriveBackupKey(password: string, salt: Uint8Array<ArrayBuffer>): Promise<CryptoKey> {
  return deriveKey(password, salt, BACKUP_KDF_ITERATIONS);
}

async function seal(bytes: Uint8Array<ArrayBuffer>, password: string): Promise<PinEncryptedBytes> {
  assertCryptoAvailable();
  const salt = randomBytes(BACKUP_SALT_BYTES);
  const iv = randomBytes(BACKUP_IV_BYTES);
  const key = await deriveBackupKey(password, salt);
  return { salt, iv, ciphertext: await encrypt(key, iv, bytes) };
}

async function unseal(
  { salt, iv, ciphertext }: PinEncryptedBytes,
  password: string,
  refusal: string,
): Promise<Uint8Array<ArrayBuffer>> {
  // Outside the try: a failure to derive the key keeps its own message instead of passing for a
  // wrong PIN.
  const key = await deriveBackupKey(password, salt);
  try {
    // The await matters: a promise returned as it is would reject after the try is left, and the
    // refusal would never replace its error.
    return await decrypt(key, iv, ciphertext);
  } catch {
    throw new Error(refusal);
  }
}

export async function encryptBackup(text: string, password: string): Promise<EncryptedContainer> {
  const { salt, iv, ciphertext } = await seal(textToBytes(text), password);
  return {
    format: FORMAT,
    version: BACKUP_FORMAT_VERSION,
    salt: bytesToBase64(salt),
    iv: bytesToBase64(iv),
    ciphertext: bytesToBase64(ciphertext),
    exported: new Date().toISOString(),
  };
}

export async function decryptBackup(
  container: EncryptedContainer,
  password: string,
): Promise<string> {
  assertCryptoAvailable();
  if (container.format !== FORMAT) {
    throw new Error("Fichier non reconnu — il ne s'agit pas d'un transfert KVN chiffré.");
  }
  if (container.version !== BACKUP_FORMAT_VERSION) {
    throw new Error(`Version de fichier non supportée (v${container.version}). Mets à jour KVN.`);
  }
  const sealed = {
    salt: base64ToBytes(container.salt),
    iv: base64ToBytes(container.iv),
    ciphertext: base64ToBytes(container.ciphertext),
  };
  // AES-GCM fails in the same way for a wrong key and for altered bytes, so the message has to
  // name both.
  const plain = await unseal(sealed, password, "PIN incorrect ou fichier corrompu.");
  return new TextDecoder().decode(plain);
}

/**
 * Takes any numeric version, so that a newer file reaches decryptBackup and gets the message about
 * its version rather than being taken for something else.
 */
export function isEncryptedBackup(value: unknown): value is EncryptedContainer {
  if (typeof value !== "object" || value === null) return false;
  const { format, version, salt, iv, ciphertext } = value as Record<string, unknown>;
  const areTexts = [salt, iv, ciphertext].every((field) => typeof field === "string");
  return format === FORMAT && typeof version === "number" && areTexts;
}

export function encryptBytesWithPin(
  bytes: Uint8Array<ArrayBuffer>,
  password: string,
): Promise<PinEncryptedBytes> {
  return seal(bytes, password);
}

export async function decryptBytesWithPin(
  sealed: PinEncryptedBytes,
  password: string,
): Promise<Uint8Array<ArrayBuffer>> {
  // Checked here because unseal doesn't do it, whereas seal does it for both ways of encrypting.
  assertCryptoAvailable();
  return unseal(sealed, password, "PIN incorrect ou QR corrompu.");
}
