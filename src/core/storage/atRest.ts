import { base64ToBytes, bytesToBase64 } from "../crypto/base64";
import {
  assertCryptoAvailable,
  decrypt,
  encrypt,
  IV_BYTES,
  randomBytes,
} from "../crypto/platformCrypto";
import type { UnlockedVault } from "../crypto/vaultKeys";

const AT_REST_PREFIX = "kvnv1:";

/** A sealed document: prefix, IV and ciphertext, joined by ":". */
export type AtRestBlock = `${typeof AT_REST_PREFIX}${string}:${string}`;

export function isAtRestEncrypted(value: unknown): value is AtRestBlock {
  return (
    typeof value === "string" && value.startsWith(AT_REST_PREFIX) && value.split(":").length === 3
  );
}

export async function encryptAtRest({ dek }: UnlockedVault, json: string): Promise<AtRestBlock> {
  assertCryptoAvailable();
  const iv = randomBytes(IV_BYTES);
  const sealed = await encrypt(dek, iv, new TextEncoder().encode(json));
  return `${AT_REST_PREFIX}${bytesToBase64(iv)}:${bytesToBase64(sealed)}`;
}

export async function decryptAtRest({ dek }: UnlockedVault, text: string): Promise<string> {
  assertCryptoAvailable();
  if (!isAtRestEncrypted(text)) throw new Error("Bloc non chiffré ou format inconnu.");
  const [, iv = "", sealed = ""] = text.split(":");
  const json = await decrypt(dek, base64ToBytes(iv), base64ToBytes(sealed));
  return new TextDecoder().decode(json);
}
