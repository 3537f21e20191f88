import { bytesToBase64 } from "../../../../core/crypto/base64";
import { randomBytes } from "../../../../core/crypto/platformCrypto";
import { isRecord } from "../../../../core/storage/storedValues";
import { isPrivateHost, TRANSFER_PATH } from "../../../../platform/localNetwork";
import { LanTransferError, type LanTransferErrorCode } from "./lanTransferError";

const PAIRING_VERSION = 1;
const LONGEST_DEVICE_NAME = 24;

/** What the host shows and the other device reads. Its names are short: it becomes a QR code. */
interface PairingCode {
  v: typeof PAIRING_VERSION;
  /** The host's address on the local network. */
  h: string;
  p: number;
  /** The right to call the host; the only secret that travels over the network. */
  t: string;
  /** Opens the packet, and is known from this code alone. */
  k: string;
  /** The host's name. */
  n?: string;
}

type PairingErrorCode =
  "malformed" | "unsupported-version" | "host-not-private" | "invalid-port" | "missing-secret";

class PairingError extends Error {
  override name = "PairingError";

  constructor(
    readonly code: PairingErrorCode,
    message: string,
  ) {
    super(message);
  }
}

const refuseHost = () =>
  new PairingError(
    "host-not-private",
    "Ce code désigne un appareil hors du réseau local. Transfert refusé.",
  );

function parsePairingCode(text: string): PairingCode {
  const code = readJson(text);
  if (!isRecord(code)) {
    throw new PairingError("malformed", "Ce code ne contient pas un appariement KVN.");
  }
  const { v, h, p, t, k, n } = code;
  if (v !== PAIRING_VERSION) {
    const message = `Format d'appariement non pris en charge (version ${v}).`;
    throw new PairingError("unsupported-version", message);
  }
  if (typeof h !== "string" || !isPrivateHost(h)) throw refuseHost();
  if (typeof p !== "number" || !Number.isInteger(p) || p < 1024 || p > 65_535) {
    throw new PairingError("invalid-port", "Port invalide dans le code scanné.");
  }
  if (typeof t !== "string" || t.length < 8) {
    throw new PairingError("missing-secret", "Jeton absent du code scanné.");
  }
  if (typeof k !== "string" || k.length < 16) {
    throw new PairingError("missing-secret", "Clé absente du code scanné.");
  }
  const hasName = typeof n === "string" && n !== "";
  return { v, h, p, t, k, ...(hasName && { n: n.slice(0, LONGEST_DEVICE_NAME) }) };
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const TRANSFER_CODES: Record<PairingErrorCode, LanTransferErrorCode> = {
  malformed: "pairing-malformed",
  "unsupported-version": "pairing-version",
  "host-not-private": "pairing-host",
  "invalid-port": "pairing-invalid",
  "missing-secret": "pairing-invalid",
};

/** The code as it was pasted or scanned, and where it leads. Raises a `LanTransferError`. */
export function parsePairingForTransfer(text: string): { code: PairingCode; url: string } {
  try {
    const code = parsePairingCode(text.trim());
    return { code, url: peerTransferUrl(code) };
  } catch (error) {
    if (!(error instanceof PairingError)) throw new LanTransferError("pairing-malformed");
    throw new LanTransferError(TRANSFER_CODES[error.code], error.message);
  }
}

function peerTransferUrl({ h, p }: Pick<PairingCode, "h" | "p">): string {
  const host = h.trim();
  const url = `http://${host.includes(":") && !host.startsWith("[") ? `[${host}]` : host}:${p}`;
  // What counts is where the browser will go, not how the address reads.
  const { username, hostname } = URL.canParse(url) ? new URL(url) : { username: "", hostname: "" };
  if (username || !isPrivateHost(hostname)) throw refuseHost();
  return `${url}${TRANSFER_PATH}`;
}

export function serializePairingCode({ v, h, p, t, k, n }: PairingCode): string {
  return JSON.stringify({ v, h, p, t, k, ...(n && { n: n.slice(0, LONGEST_DEVICE_NAME) }) });
}

export interface LanSecrets {
  token: string;
  key: string;
}

export function generateLanSecrets(): LanSecrets {
  return { token: toBase64Url(randomBytes(16)), key: toBase64Url(randomBytes(32)) };
}

function toBase64Url(bytes: Uint8Array): string {
  return bytesToBase64(bytes).replaceAll("+", "-").replaceAll("/", "_").replaceAll("=", "");
}
