import { base64ToBytes, bytesToBase64 } from "../../../../core/crypto/base64";
import { messageOf } from "../../../../core/format/messageOf";
import { RelayError, relay } from "../../../../platform/relayClient";
import { isNativePlatform, isRelayLocal } from "../../../../platform/shells";
import { type AnyBackup, type BackupScope, buildBackup } from "../../backupFile";
import { LanTransferError } from "./lanTransferError";
import { generateLanSecrets, type LanSecrets, serializePairingCode } from "./pairingCode";
import { assertTransferCrypto, openBackupPacket, sealBackupPacket } from "./sealedPacket";

/** "send" waits for a device that takes this one's backup, "receive" for one that brings its own. */
export type LanMode = "send" | "receive";

interface TransferHost {
  address: string;
}

/** A listener that the relay has opened, and what this page alone knows of it. */
export interface LanSession {
  /** The text of the pairing code. */
  pairing: string;
  /** This computer's addresses, first the one in the code. */
  hosts: readonly TransferHost[];
  host: string;
  /** In epoch milliseconds. */
  expiresAt: number;
  key: string;
}

interface NetworkAnswer {
  success?: boolean;
  /** This computer is on no local network. */
  horsReseau?: boolean;
  hosts?: TransferHost[];
}

interface SessionAnswer extends NetworkAnswer {
  port: number;
  expiresAt: number;
}

interface LanSessionStatus {
  actif: boolean;
  paquetDisponible?: boolean;
  /** "termine" once the other device has taken or brought the packet. */
  motifFin?: string | null;
}

const STATUS_TIMEOUT_MS = 5_000;
const POLL_INTERVAL_MS = 2_000;

/** Other devices can reach this one only where its own relay opens the door. */
export const canListen = () => !isNativePlatform() && isRelayLocal();

/**
 * The relay has one listener and its requests name none: closing an attempt that was given up
 * must come before the next one opens.
 */
let lastRequest: Promise<unknown> = Promise.resolve();
function inTurn<Answer>(request: () => Promise<Answer>): Promise<Answer> {
  const answer = lastRequest.then(request);
  lastRequest = answer.catch(() => {});
  return answer;
}

export async function openSendSession(
  scope: BackupScope,
  signal: AbortSignal,
): Promise<LanSession> {
  await assertCanHost();
  const secrets = generateLanSecrets();
  const packet = await sealBackupPacket(await buildBackup(scope), secrets.key);
  return openLanSession("send", secrets, signal, packet);
}

export async function openReceiveSession(signal: AbortSignal): Promise<LanSession> {
  await assertCanHost();
  return openLanSession("receive", generateLanSecrets(), signal);
}

async function assertCanHost(): Promise<void> {
  assertTransferCrypto();
  if (!canListen()) throw new LanTransferError("cannot-listen");
  await listTransferHosts();
}

/** This computer's addresses in the local network; raises when it has none. */
async function listTransferHosts(): Promise<readonly TransferHost[]> {
  return hostsOf(await relay.get<NetworkAnswer>("/transfer/hosts").catch(failToOpen));
}

function openLanSession(
  mode: LanMode,
  { token, key }: LanSecrets,
  signal: AbortSignal,
  packet?: Uint8Array,
): Promise<LanSession> {
  return inTurn(async () => {
    signal.throwIfAborted(); // left while the backup was sealed
    const body = { mode, token, ...(packet && { packet: bytesToBase64(packet) }) };
    const answer = await relay.post<SessionAnswer>("/transfer/session", body).catch(failToOpen);
    try {
      const hosts = hostsOf(answer);
      const [{ address: host }] = hosts;
      const { port, expiresAt } = answer;
      const pairing = serializePairingCode({ v: 1, h: host, p: port, t: token, k: key });
      return { pairing, hosts, host, expiresAt, key };
    } catch (error) {
      await requestClosing();
      throw error;
    }
  });
}

function hostsOf({ success, horsReseau, hosts = [] }: NetworkAnswer) {
  if (!success) throw new LanTransferError("listener-failed");
  const [first, ...others] = hosts;
  if (horsReseau || !first) throw new LanTransferError("no-network");
  return [first, ...others] as const;
}

function failToOpen(error: unknown): never {
  const isTooLarge = error instanceof RelayError && error.status === 413;
  throw new LanTransferError(isTooLarge ? "too-large" : "listener-failed", messageOf(error));
}

/** Also ends a session that is still opening. */
export const closeLanSession = () => inTurn(requestClosing);

/** Goes out also while the page is being left. */
const requestClosing = () =>
  relay.delete("/transfer/session", { keepalive: true }).catch(() => null);

/** A relay that doesn't answer has no open listener either. */
function getLanSessionStatus(): Promise<LanSessionStatus> {
  return relay
    .get<LanSessionStatus>("/transfer/session", { timeoutMs: STATUS_TIMEOUT_MS })
    .catch(() => ({ actif: false }));
}

/**
 * Waits until the other device has taken the backup ("taken"), has brought its own ("brought"),
 * or can't come any more. A transfer that has begun before the end of the code may finish.
 */
export async function waitForPeer(
  { expiresAt }: Pick<LanSession, "expiresAt">,
  signal: AbortSignal,
): Promise<"taken" | "brought" | "expired"> {
  while (true) {
    const leftMs = expiresAt - Date.now();
    await pause(leftMs > 0 ? Math.min(leftMs, POLL_INTERVAL_MS) : POLL_INTERVAL_MS);
    const isOver = Date.now() >= expiresAt;
    signal.throwIfAborted();
    const { actif, paquetDisponible, motifFin } = await getLanSessionStatus();
    signal.throwIfAborted();
    if (paquetDisponible) return "brought";
    if (motifFin === "termine") return "taken";
    if (isOver && !actif) return "expired";
  }
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Opens the backup that another device has brought. */
export async function fetchReceivedPacket(key: string): Promise<AnyBackup> {
  assertTransferCrypto();
  const answer = await relay
    .get<{ success?: boolean; packet?: string }>("/transfer/packet")
    .catch((error) => {
      throw new LanTransferError("refused", messageOf(error));
    });
  if (!answer.success || !answer.packet) throw new LanTransferError("bad-packet");
  return openBackupPacket(base64ToBytes(answer.packet), key);
}

export function secondsUntil(instant: number, now = Date.now()): number {
  return Math.max(0, Math.ceil((instant - now) / 1000));
}
