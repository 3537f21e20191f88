/*
 * Keeps one random data key sealed separately under each secret that may open the vault: the code,
 * the recovery code and, optionally, a biometric secret. Unlocking derives a key from the given
 * secret, opens the matching wrap and imports the data key. Changing a secret only makes a new
 * wrap around the same data key, so what was encrypted with it stays readable. The functions
 * return new headers and store nothing, which leaves saving to the caller.
 */
import { base64ToBytes, bytesToBase64 } from "./base64";
import {
  assertCryptoAvailable,
  decrypt,
  deriveKey,
  encrypt,
  IV_BYTES,
  randomBytes,
  SALT_BYTES,
} from "./platformCrypto";
import { generateRecoveryCode, normalizeRecoveryCode } from "./recoveryCode";

/** The data key, sealed under one secret; all fields but the count in base64. */
interface VaultKeyWrap {
  salt: string;
  /**
   * Stored with each wrap, so that it still opens with its own count if the constant for new wraps
   * changes.
   */
  iterations: number;
  iv: string;
  wrapped: string;
}

/** Lies in clear under "vault": without one of its secrets it opens nothing. */
export interface VaultHeader {
  format: "kvn-vault";
  version: number;
  pin: VaultKeyWrap;
  recovery: VaultKeyWrap;
  createdAt: string;
  bio?: VaultKeyWrap;
}

export interface UnlockedVault {
  /**
   * Imported as non-extractable: the raw bytes can't be had back from it, hence dekRaw beside it.
   */
  dek: CryptoKey;
  /** Kept so that new wraps can be made without asking for the code again. */
  dekRaw: Uint8Array<ArrayBuffer>;
}

const VAULT_FORMAT_VERSION = 1;
const VAULT_KDF_ITERATIONS = 310_000;
const DATA_KEY_BYTES = 32;
export const MIN_VAULT_CODE_LENGTH = 4;

export class VaultUnlockError extends Error {
  override name = "VaultUnlockError";

  constructor(message = "Code incorrect.") {
    super(message);
  }
}

/** The lock screen takes no blank code, so one made of spaces would open nothing. */
export function isVaultCodeTooShort(code: string): boolean {
  // "123" fails on length; four spaces pass the length but are blank once trimmed.
  return code.length < MIN_VAULT_CODE_LENGTH || code.trim() === "";
}

function assertCodeLength(code: string): void {
  if (isVaultCodeTooShort(code)) {
    throw new Error(`Le code doit faire au moins ${MIN_VAULT_CODE_LENGTH} caractères.`);
  }
}

function deriveWrapKey(
  secret: string,
  { salt, iterations }: Pick<VaultKeyWrap, "salt" | "iterations">,
): Promise<CryptoKey> {
  return deriveKey(secret, base64ToBytes(salt), iterations);
}

/**
 * Draws a new salt and IV at each call, so two wraps of the same data key have nothing visible in
 * common. It checks neither the platform nor the length of the secret: callers do that first.
 */
export async function wrapDataKey(
  dekRaw: Uint8Array<ArrayBuffer>,
  secret: string,
): Promise<VaultKeyWrap> {
  const salt = randomBytes(SALT_BYTES);
  const iv = randomBytes(IV_BYTES);
  const iterations = VAULT_KDF_ITERATIONS;
  // The salt goes in as base64 because deriveWrapKey decodes it, exactly as it will when the
  // stored wrap is opened.
  const key = await deriveWrapKey(secret, { salt: bytesToBase64(salt), iterations });
  return {
    salt: bytesToBase64(salt),
    iterations,
    iv: bytesToBase64(iv),
    wrapped: bytesToBase64(await encrypt(key, iv, dekRaw)),
  };
}

async function unwrapDataKey(wrap: VaultKeyWrap, secret: string): Promise<Uint8Array<ArrayBuffer>> {
  const key = await deriveWrapKey(secret, wrap);
  return decrypt(key, base64ToBytes(wrap.iv), base64ToBytes(wrap.wrapped));
}

function importDataKey(dekRaw: Uint8Array<ArrayBuffer>): Promise<CryptoKey> {
  // The length of the raw key selects the cipher: 32 bytes give AES-256.
  return crypto.subtle.importKey("raw", dekRaw, "AES-GCM", false, ["encrypt", "decrypt"]);
}

function newDataKey(): Uint8Array<ArrayBuffer> {
  return randomBytes(DATA_KEY_BYTES);
}

export interface NewVault {
  meta: VaultHeader;
  /** Shown once; only its wrap is kept. */
  recoveryCode: string;
  vault: UnlockedVault;
}

/** Stores nothing. */
export async function createVault(code: string): Promise<NewVault> {
  assertCryptoAvailable();
  assertCodeLength(code);
  const dekRaw = newDataKey();
  const recoveryCode = generateRecoveryCode();
  // Both wraps seal the same data key, so either secret alone opens the vault. The recovery code
  // is normalized before wrapping because unlocking normalizes what is typed: wrapped with its
  // dashes, it would never match.
  const [pin, recovery] = await Promise.all([
    wrapDataKey(dekRaw, code),
    wrapDataKey(dekRaw, normalizeRecoveryCode(recoveryCode)),
  ]);
  const createdAt = new Date().toISOString();
  return {
    meta: { format: "kvn-vault", version: VAULT_FORMAT_VERSION, pin, recovery, createdAt },
    recoveryCode,
    vault: { dek: await importDataKey(dekRaw), dekRaw },
  };
}

async function unlockWithWrap(wrap: VaultKeyWrap, secret: string): Promise<UnlockedVault> {
  assertCryptoAvailable();
  let dekRaw: Uint8Array<ArrayBuffer>;
  // Any failure to open the wrap, malformed base64 included, comes out as the same error about the
  // code.
  try {
    dekRaw = await unwrapDataKey(wrap, secret);
  } catch {
    throw new VaultUnlockError();
  }
  return { dek: await importDataKey(dekRaw), dekRaw };
}

export function unlockWithPin(header: VaultHeader, code: string): Promise<UnlockedVault> {
  // The code counts exactly as typed, inner and outer blanks included.
  return unlockWithWrap(header.pin, code);
}

export function unlockWithRecoveryCode(
  header: VaultHeader,
  typedCode: string,
): Promise<UnlockedVault> {
  // For instance "abcd-o1l2 3" becomes "ABCD01123" before the key is derived.
  return unlockWithWrap(header.recovery, normalizeRecoveryCode(typedCode));
}

export async function unlockWithBiometricSecret(
  header: VaultHeader,
  secret: string,
): Promise<UnlockedVault> {
  if (!header.bio) throw new VaultUnlockError("Biométrie non configurée.");
  return unlockWithWrap(header.bio, secret);
}

/**
 * Needs an unlocked vault instead of the old code. The header passed in isn't altered and still
 * opens with the old code, so the change takes effect only once the returned one replaces it.
 */
export async function changeVaultPin(
  header: VaultHeader,
  { dekRaw }: UnlockedVault,
  newCode: string,
): Promise<VaultHeader> {
  assertCryptoAvailable();
  assertCodeLength(newCode);
  return { ...header, pin: await wrapDataKey(dekRaw, newCode) };
}

export async function regenerateRecoveryCode(
  header: VaultHeader,
  { dekRaw }: UnlockedVault,
): Promise<{ meta: VaultHeader; recoveryCode: string }> {
  assertCryptoAvailable();
  const recoveryCode = generateRecoveryCode();
  const recovery = await wrapDataKey(dekRaw, normalizeRecoveryCode(recoveryCode));
  return { meta: { ...header, recovery }, recoveryCode };
}

export function newBiometricSecret(): string {
  assertCryptoAvailable();
  // 32 random bytes make 44 base64 characters, and that text then serves as the password of the
  // biometric wrap.
  return bytesToBase64(randomBytes(DATA_KEY_BYTES));
}

export async function enrollBiometric(
  header: VaultHeader,
  { dekRaw }: UnlockedVault,
  secret: string,
): Promise<VaultHeader> {
  assertCryptoAvailable();
  return { ...header, bio: await wrapDataKey(dekRaw, secret) };
}

/**
 * Leaves the field out of the copy altogether, which is what hasBiometric looks for.
 */
export function removeBiometric({ bio: _removed, ...header }: VaultHeader): VaultHeader {
  return header;
}

export function hasBiometric(header: VaultHeader): boolean {
  return header.bio !== undefined;
}

/**
 * Looks at the outer shape only: the fields inside the wraps aren't checked, and any numeric
 * version passes. The explicit test for null is needed because typeof null is "object".
 */
export function isVaultMeta(value: unknown): value is VaultHeader {
  if (typeof value !== "object" || value === null) return false;
  const { format, version, pin, recovery } = value as Record<string, unknown>;
  const isRecord = (field: unknown) => typeof field === "object" && field !== null;
  return (
    format === "kvn-vault" && typeof version === "number" && isRecord(pin) && isRecord(recovery)
  );
}
