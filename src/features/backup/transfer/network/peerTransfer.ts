import { withTimeout } from "../../../../core/format/async";
import { messageOf } from "../../../../core/format/messageOf";
import { TRANSFER_TOKEN_HEADER } from "../../../../platform/localNetwork";
import { type AnyBackup, type BackupScope, buildBackup } from "../../backupFile";
import { packetLimit } from "../packetLimit";
import { LanTransferError, type LanTransferErrorCode } from "./lanTransferError";
import { parsePairingForTransfer } from "./pairingCode";
import { assertTransferCrypto, openBackupPacket, sealBackupPacket } from "./sealedPacket";

const ANSWER_TIMEOUT_MS = 8_000;
/** The host answers a packet once it has all of it, which a weak Wi-Fi brings at this pace. */
const SLOWEST_BYTES_PER_MS = 500;
/** How long a packet on its way may stand still. */
const SILENCE_MS = 20_000;

const REFUSALS: Record<number, LanTransferErrorCode> = {
  401: "unauthorized",
  405: "wrong-direction",
  409: "already-used",
  413: "too-large",
};

/** Takes the backup that the host offers. The signal ends it when the user leaves. */
export async function pullFromHost(codeText: string, signal: AbortSignal): Promise<AnyBackup> {
  assertTransferCrypto();
  const { code, url } = parsePairingForTransfer(codeText);
  const packet = await readBody(await callHost(url, code.t, signal));
  if (packet.length === 0) throw new LanTransferError("bad-packet");
  return openBackupPacket(packet, code.k);
}

/** Brings this device's backup to a host that waits for one. */
export async function pushToHost(
  codeText: string,
  scope: BackupScope,
  signal: AbortSignal,
): Promise<void> {
  assertTransferCrypto();
  const { code, url } = parsePairingForTransfer(codeText);
  const packet = await sealBackupPacket(await buildBackup(scope), code.k);
  await callHost(url, code.t, signal, packet);
}

async function callHost(
  url: string,
  token: string,
  signal: AbortSignal,
  packet?: Uint8Array<ArrayBuffer>,
): Promise<Response> {
  const response = await lanFetch(url, token, signal, packet);
  if (response.ok) return response;
  const { status } = response;
  throw new LanTransferError(REFUSALS[status] ?? "unknown", `HTTP ${status}`);
}

async function lanFetch(
  url: string,
  token: string,
  signal: AbortSignal,
  packet?: Uint8Array<ArrayBuffer>,
): Promise<Response> {
  const patience = new AbortController();
  const limitMs = ANSWER_TIMEOUT_MS + (packet?.length ?? 0) / SLOWEST_BYTES_PER_MS;
  const timer = setTimeout(() => patience.abort(), limitMs);
  try {
    return await fetch(url, {
      method: packet ? "POST" : "GET",
      headers: { [TRANSFER_TOKEN_HEADER]: token },
      body: packet ?? null,
      redirect: "error", // the token and the backup are for this host alone
      credentials: "omit",
      cache: "no-store",
      signal: AbortSignal.any([signal, patience.signal]),
    });
  } catch (error) {
    if (patience.signal.aborted) throw new LanTransferError("timeout");
    throw new LanTransferError("refused", messageOf(error));
  } finally {
    clearTimeout(timer);
  }
}

/** However long it takes, as long as something comes. */
async function readBody(response: Response): Promise<Uint8Array> {
  const reader = response.body
    ?.pipeThrough(packetLimit(new LanTransferError("too-large")))
    .getReader();
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  try {
    while (reader) {
      const { done, value } = await withTimeout(reader.read(), SILENCE_MS);
      if (done) break;
      pieces.push(value);
    }
  } catch (error) {
    void reader?.cancel().catch(() => {});
    throw error;
  }
  return new Uint8Array(await new Blob(pieces).arrayBuffer());
}
