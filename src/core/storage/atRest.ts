/*
 * Encrypts a JSON text with the dek of an unlocked vault and turns it back. The IV travels in
 * front of the ciphertext, both as base64, whose alphabet has no colon, so the separators stay
 * unambiguous. Decryption raises unless the text has the sealed form.
 */
import { base64ToBytes, bytesToBase64 } from "../crypto/base64";
import {
  assertCryptoAvailable,
  decrypt,
  encrypt,
  IV_BYTES,
  randomBytes,
  textToBytes,
} from "../crypto/platformCrypto";
import type { UnlockedVault } from "../crypto/vaultKeys";

const AT_REST_PREFIX = "kvnv1:";

/** A sealed document: prefix, IV and ciphertext, joined by ":". */
type AtRestBlock = `${typeof AT_REST_PREFIX}${string}:${string}`;

export function isAtRestEncrypted(value: unknown): value is AtRestBlock {
  if (typeof value !== "string" || !value.startsWith(AT_REST_PREFIX)) return false;
  const end = endOfIv(value);
  // Exactly one colon may follow the prefix: kvnv1:a:b passes, a further colon fails. Only the
  // form is checked, so a damaged ciphertext can pass too.
  return end !== -1 && !value.includes(":", end + 1);
}

const endOfIv = (text: string) => text.indexOf(":", AT_REST_PREFIX.length);

export async function encryptAtRest({ dek }: UnlockedVault, json: string): Promise<AtRestBlock> {
  assertCryptoAvailable();
  const iv = randomBytes(IV_BYTES);
  const sealed = await encrypt(dek, iv, textToBytes(json));
  return `${AT_REST_PREFIX}${bytesToBase64(iv)}:${bytesToBase64(sealed)}`;
}

export async function decryptAtRest({ dek }: UnlockedVault, text: string): Promise<string> {
  assertCryptoAvailable();
  if (!isAtRestEncrypted(text)) throw new Error("Bloc non chiffré ou format inconnu.");
  const iv = base64ToBytes(text.slice(AT_REST_PREFIX.length, endOfIv(text)));
  const json = await decrypt(dek, iv, base64ToBytes(text.slice(endOfIv(text) + 1)));
  return new TextDecoder().decode(json);
}
