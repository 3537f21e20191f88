import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { TRANSFER_PATH, TRANSFER_TOKEN_HEADER } from "../../src/platform/localNetwork";
import { isSecret } from "../secret";

interface TransferOffer {
  /** Of this computer, on the local network: nobody reaches the listener elsewhere. */
  address: string;
  /** Known from the pairing code alone. */
  token: string;
  /** What the other device takes; without it that device brings one. */
  packet: Buffer | null;
  lifetimeMs: number;
  maxPacketBytes: number;
  greetingMs?: number | undefined;
}

export interface TransferListener {
  port: number;
  expiresAt: number;
  /** "moving" while the other device takes or brings the packet. */
  state: () => "waiting" | "moving" | "done" | "expired";
  received: () => Buffer | null;
  close: () => void;
}

/** A device that left the network says nothing more, and its connection stays open. */
const SILENCE_MS = 30_000;
/** Who connects has something to ask. Others would take the place of the device that is expected. */
const GREETING_MS = 5_000;
/** A crowd at this door must leave the computer its connections. */
const MAX_CONNECTIONS = 32;
/** For the answer to arrive before the rest of what the other device sends is cut off. */
const FAREWELL_MS = 1_000;

const LEAVE_TO_ASK = {
  "access-control-allow-methods": "GET, POST",
  "access-control-allow-headers": TRANSFER_TOKEN_HEADER,
  "access-control-allow-private-network": "true",
};

/**
 * The one door that opens to the local network: for a few minutes, for whoever shows the
 * token, and for one sealed packet.
 */
export async function openTransferListener({
  address,
  token,
  packet,
  lifetimeMs,
  maxPacketBytes,
  greetingMs = GREETING_MS,
}: TransferOffer): Promise<TransferListener> {
  const expiresAt = Date.now() + lifetimeMs;
  let progress: "waiting" | "moving" | "done" = "waiting";
  let received: Buffer | null = null;

  const state = () => (progress === "waiting" && Date.now() >= expiresAt ? "expired" : progress);

  const statusFor = ({ url, method, headers }: IncomingMessage): number => {
    if (url !== TRANSFER_PATH) return 404;
    if (method === "OPTIONS") return 204;
    if (!isSecret(headers[TRANSFER_TOKEN_HEADER], token)) return 401;
    if (method !== (packet ? "GET" : "POST")) return 405;
    if (state() !== "waiting") return 409;
    return Number(headers["content-length"] ?? 0) > maxPacketBytes ? 413 : 200;
  };

  /** A cut connection has moved nothing: the same code may try again. */
  const settle = (isComplete: boolean) => {
    progress = isComplete ? "done" : "waiting";
    if (isComplete) server.close();
  };

  const checks = { headersTimeout: greetingMs, connectionsCheckingInterval: greetingMs / 5 };
  const server = createServer(checks, async (request, response) => {
    // The token is the right to enter, whatever page the other device shows.
    response.setHeader("access-control-allow-origin", "*");
    response.setHeader("cache-control", "no-store");
    const status = statusFor(request);
    if (status === 413) {
      refuseRest(response);
      return;
    }
    if (status !== 200) {
      response.writeHead(status, status === 204 ? LEAVE_TO_ASK : {}).end();
      return;
    }
    progress = "moving";
    if (packet) {
      settle(await handOver(packet, response));
      return;
    }
    response.on("close", () => settle(received !== null));
    try {
      received = await readPacket(request, maxPacketBytes);
      if (received) response.writeHead(200).end();
      else refuseRest(response);
    } catch {
      response.destroy(); // the other device has gone
    }
  });
  server.timeout = SILENCE_MS;
  server.maxConnections = MAX_CONNECTIONS;

  await new Promise<void>((resolve, reject) => {
    server.on("error", reject);
    server.listen(0, address, resolve);
  });
  const expiry = setTimeout(() => {
    server.close();
    if (progress === "waiting") server.closeAllConnections();
  }, lifetimeMs).unref();

  return {
    port: (server.address() as AddressInfo).port,
    expiresAt,
    state,
    received: () => received,
    close: () => {
      clearTimeout(expiry);
      server.close();
      server.closeAllConnections();
    },
  };
}

/**
 * Whether the other device has all of it. What was written may still lie in this computer's
 * buffers when the network fails; only the other side's own goodbye says that it has arrived.
 */
function handOver(packet: Buffer, response: ServerResponse): Promise<boolean> {
  const { socket } = response;
  if (!socket) return Promise.resolve(false);
  socket.destroySoon = () => socket.end(); // Node would leave without waiting for the answer
  return new Promise((resolve) => {
    socket.once("end", () => resolve(response.writableFinished));
    socket.once("close", () => resolve(false));
    const headers = {
      "content-type": "application/octet-stream",
      "content-length": packet.length,
      connection: "close",
    };
    response.writeHead(200, headers).end(packet);
  });
}

/** Too large: says so, and doesn't wait for the end of what comes. */
function refuseRest(response: ServerResponse): void {
  const { socket } = response;
  response.writeHead(413, { connection: "close" }).end();
  if (!socket) return;
  socket.destroySoon = () => socket.end(); // an answer that meets unread bytes would be lost
  setTimeout(() => socket.destroy(), FAREWELL_MS).unref();
}

/** Null as soon as it is too large. */
async function readPacket(request: IncomingMessage, maxBytes: number): Promise<Buffer | null> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    size += chunk.length;
    if (size > maxBytes) return null;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}
