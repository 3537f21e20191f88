/*
 * Turns a text into a series of QR code texts that the PIN opens, and the scanned series back into
 * the text. Sending compresses, encrypts, packs salt, initialisation vector and ciphertext into
 * one binary record, and cuts its base64 form into numbered pieces. Receiving goes the other way:
 * parseQrChunk reads single codes as they come, then assembleQrChunks makes sure that the series
 * is whole before it decodes, decrypts and unpacks. No state is kept here, so the caller collects
 * the pieces.
 */
import { base64ToBytes, bytesToBase64 } from "../../../../core/crypto/base64";
import {
  BACKUP_IV_BYTES,
  BACKUP_SALT_BYTES,
  decryptBytesWithPin,
  encryptBytesWithPin,
  type PinEncryptedBytes,
} from "../../../../core/crypto/pinContainer";
import { gunzipText, gzipText } from "./gzip";

const PREFIX = "KVNv3";
const MODE = "M";
const RECORD_VERSION = 1;
/**
 * Where the ciphertext starts. packQrBinary and unpackQrBinary both cut by it, so another layout
 * needs another RECORD_VERSION.
 */
const HEADER_BYTES = 1 + BACKUP_SALT_BYTES + BACKUP_IV_BYTES;
const QR_CHUNK_CHARS = 500;
/**
 * At 500 characters each, this allows 8000 characters of base64, which is a record of 6000 bytes.
 */
const QR_MAX_CHUNKS = 16;

/** One code of a series, as it was read. */
export interface QrChunk {
  /** Codes in the series. */
  total: number;
  /** From 0. */
  index: number;
  payload: string;
}

export class QRPayloadTooLargeError extends Error {
  override name = "QRPayloadTooLargeError";
  /**
   * The constructor can't use this field for its message: fields are set only once super() has
   * returned, so the product is worked out there again.
   */
  readonly limitChars = QR_MAX_CHUNKS * QR_CHUNK_CHARS;

  constructor(readonly actualChars: number) {
    super(
      `Payload trop volumineux pour un transfert QR (${actualChars} > ${QR_MAX_CHUNKS * QR_CHUNK_CHARS} caractères). Utilisez le transfert par fichier (.kvnbackup) pour les portefeuilles importants.`,
    );
  }
}

class QRPayloadInvalidError extends Error {
  override name = "QRPayloadInvalidError";

  constructor(detail: string) {
    super(`QR code non reconnu : ${detail}`);
  }
}

/** The texts of the codes that carry a text to whoever knows the PIN, in their order. */
export async function encryptAndChunk(json: string, pin: string): Promise<string[]> {
  // Compression has to come first, as encrypted bytes hardly shrink.
  const sealed = await encryptBytesWithPin(await gzipText(json), pin);
  const text = bytesToBase64(packQrBinary(sealed));
  // 1234 characters make 3 codes, of 500, 500 and 234. 8001 would need 17 and are refused;
  // snapshotInCodes catches that error and tries again with less.
  const total = Math.ceil(text.length / QR_CHUNK_CHARS);
  if (total > QR_MAX_CHUNKS) throw new QRPayloadTooLargeError(text.length);
  return Array.from({ length: total }, (_, index) => {
    const payload = text.slice(index * QR_CHUNK_CHARS, (index + 1) * QR_CHUNK_CHARS);
    return [PREFIX, MODE, total, String(index).padStart(2, "0"), payload].join(":");
  });
}

/** The text that was sent, from all the codes of a series in any order. */
export async function assembleQrChunks(chunks: readonly QrChunk[], pin: string): Promise<string> {
  const [first] = chunks;
  if (!first) throw new QRPayloadInvalidError("aucun chunk reçu.");
  const { total } = first;
  if (chunks.some((chunk) => chunk.total !== total)) {
    throw new QRPayloadInvalidError(
      "incohérence des chunks (totaux différents). Recommence le transfert depuis le device source.",
    );
  }
  if (chunks.length !== total) {
    throw new QRPayloadInvalidError(
      `chunks manquants (${chunks.length}/${total} reçus). Re-scanne les QR manquants.`,
    );
  }
  // The count is right by now, so once each sorted index equals its position, every code is there
  // exactly once. Indexes 0, 2, 0 of a total of 3 pass the count, but sort to 0, 0, 2 and fail at
  // position 1.
  const inOrder = chunks.toSorted((a, b) => a.index - b.index);
  for (const [position, { index }] of inOrder.entries()) {
    if (index === position) continue;
    throw new QRPayloadInvalidError(
      `séquence incomplète (index ${position} attendu, reçu ${index}).`,
    );
  }
  const record = decodeBase64(inOrder.map(({ payload }) => payload).join(""));
  const packed = await decryptBytesWithPin(unpackQrBinary(record), pin);
  // The error is made beforehand and handed over, to be raised when the text unpacks to more than
  // is allowed.
  return gunzipText(packed, new QRPayloadInvalidError("contenu trop volumineux."));
}

/** Other codes in front of the camera are none of our business. */
export function isTransferQrText(text: string): boolean {
  return text.trim().startsWith(`${PREFIX}:${MODE}:`);
}

export function parseQrChunk(text: string): QrChunk {
  const trimmed = text.trim();
  if (!trimmed.startsWith(`${PREFIX}:`)) {
    throw new QRPayloadInvalidError(
      `préfixe ${PREFIX} manquant — ce QR ne semble pas être un transfert KVN.`,
    );
  }
  // Base64 has no colon, so a code from encryptAndChunk gives exactly five fields. Further ones
  // are joined again at the end, so that no part of a payload is dropped silently.
  const fields = trimmed.split(":");
  if (fields.length < 5) {
    throw new QRPayloadInvalidError(`header incomplet (${fields.length} segments, attendu ≥ 5).`);
  }
  const [, mode, totalField = "", indexField = "", ...payload] = fields;
  if (mode !== MODE) {
    throw new QRPayloadInvalidError(`mode "${mode}" non supporté (attendu : "${MODE}").`);
  }
  const total = Number.parseInt(totalField, 10);
  const index = Number.parseInt(indexField, 10);
  if (Number.isNaN(total) || Number.isNaN(index)) {
    throw new QRPayloadInvalidError(
      `total/index non numériques (total=${totalField}, index=${indexField}).`,
    );
  }
  if (total < 1 || index < 0 || index >= total) {
    throw new QRPayloadInvalidError(`total/index incohérents (total=${total}, index=${index}).`);
  }
  return { total, index, payload: payload.join(":") };
}

/** One record: its version, the salt, the initialisation vector and what was encrypted. */
export function packQrBinary({ salt, iv, ciphertext }: PinEncryptedBytes): Uint8Array<ArrayBuffer> {
  // unpackQrBinary cuts at fixed offsets, so a salt or vector of another length would shift all
  // that follows it.
  if (salt.length !== BACKUP_SALT_BYTES) {
    throw new Error(`Salt invalide : ${salt.length} bytes attendus ${BACKUP_SALT_BYTES}`);
  }
  if (iv.length !== BACKUP_IV_BYTES) {
    throw new Error(`IV invalide : ${iv.length} bytes attendus ${BACKUP_IV_BYTES}`);
  }
  const record = new Uint8Array(HEADER_BYTES + ciphertext.length);
  record[0] = RECORD_VERSION;
  record.set(salt, 1);
  record.set(iv, 1 + BACKUP_SALT_BYTES);
  record.set(ciphertext, HEADER_BYTES);
  return record;
}

function unpackQrBinary(record: Uint8Array<ArrayBuffer>): PinEncryptedBytes {
  if (record.length < HEADER_BYTES) {
    throw new QRPayloadInvalidError(
      `payload binaire trop court (${record.length} < ${HEADER_BYTES} bytes).`,
    );
  }
  if (record[0] !== RECORD_VERSION) {
    throw new QRPayloadInvalidError(
      `version binaire interne inconnue (${record[0]}). Mets à jour KVN côté source.`,
    );
  }
  return {
    salt: record.slice(1, 1 + BACKUP_SALT_BYTES),
    iv: record.slice(1 + BACKUP_SALT_BYTES, HEADER_BYTES),
    ciphertext: record.slice(HEADER_BYTES),
  };
}

function decodeBase64(text: string): Uint8Array<ArrayBuffer> {
  try {
    return base64ToBytes(text);
  } catch {
    throw new QRPayloadInvalidError("base64 corrompu ou tronqué.");
  }
}
