export const CRYPTO_UNAVAILABLE_MESSAGE =
  "Le chiffrement n'est pas disponible dans ce contexte. Le transfert chiffré demande un accès en HTTPS, par l'application de bureau ou sur localhost. Si vous ouvrez KVN par une adresse IP locale (192.168.x.x par exemple), passez en HTTPS ou utilisez l'export et l'import simples (sauvegarde JSON).";

export const SALT_BYTES = 16;
export const IV_BYTES = 12;

/** Browsers offer their cryptography to secure pages alone. */
export function isCryptoAvailable(): boolean {
  return globalThis.crypto?.subtle !== undefined && globalThis.isSecureContext !== false;
}

export function assertCryptoAvailable(): void {
  if (!isCryptoAvailable()) throw new Error(CRYPTO_UNAVAILABLE_MESSAGE);
}

export function randomBytes(count: number): Uint8Array<ArrayBuffer> {
  return crypto.getRandomValues(new Uint8Array(count));
}

/** Into room made beforehand: a browser takes five times as long to find out how much a long text needs. */
export function textToBytes(text: string): Uint8Array<ArrayBuffer> {
  const room = new Uint8Array(text.length * 3);
  return room.subarray(0, new TextEncoder().encodeInto(text, room).written);
}

/** The slow way from a password to a key: each guess costs as much. */
export async function deriveKey(
  password: string,
  salt: Uint8Array<ArrayBuffer>,
  iterations: number,
): Promise<CryptoKey> {
  const secret = new TextEncoder().encode(password);
  const material = await crypto.subtle.importKey("raw", secret, "PBKDF2", false, ["deriveKey"]);
  return crypto.subtle.deriveKey(
    { name: "PBKDF2", hash: "SHA-256", salt, iterations },
    material,
    { name: "AES-GCM", length: 256 },
    false,
    ["encrypt", "decrypt"],
  );
}

export async function encrypt(
  key: CryptoKey,
  iv: Uint8Array<ArrayBuffer>,
  plain: Uint8Array<ArrayBuffer>,
): Promise<Uint8Array<ArrayBuffer>> {
  return new Uint8Array(await crypto.subtle.encrypt({ name: "AES-GCM", iv }, key, plain));
}

/** Raises when the key is wrong or a byte was altered. */
export async function decrypt(
  key: CryptoKey,
  iv: Uint8Array<ArrayBuffer>,
  sealed: Uint8Array<ArrayBuffer>,
): Promise<Uint8Array<ArrayBuffer>> {
  return new Uint8Array(await crypto.subtle.decrypt({ name: "AES-GCM", iv }, key, sealed));
}
