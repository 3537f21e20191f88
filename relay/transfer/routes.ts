import { networkInterfaces } from "node:os";
import { MAX_PACKET_BYTES } from "../../src/platform/localNetwork";
import { HttpError, type Routes, textField } from "../router";
import { localAddresses } from "./addresses";
import { openTransferListener, type TransferListener } from "./listener";

const LIFETIME_MS = 3 * 60_000; // time to fetch the phone and allow the firewall

const END_REASONS: Partial<Record<ReturnType<TransferListener["state"]>, string>> = {
  done: "termine",
  expired: "expire",
};

interface TransferSettings {
  addresses?: () => { address: string }[];
  /** The address to offer where there is no local network. */
  withoutNetwork?: string;
  lifetimeMs?: number;
  maxPacketBytes?: number;
  greetingMs?: number;
}

/**
 * The page opens one transfer at a time with another device of the local network. What
 * passes here is sealed, and the key never comes along.
 */
export function transferRoutes({
  addresses = () => localAddresses(networkInterfaces()),
  withoutNetwork,
  lifetimeMs = LIFETIME_MS,
  maxPacketBytes = MAX_PACKET_BYTES,
  greetingMs,
}: TransferSettings = {}): Routes {
  let listener: TransferListener | null = null;

  const close = () => {
    listener?.close();
    listener = null;
  };

  const network = () => {
    const hosts = addresses();
    if (hosts.length === 0 && withoutNetwork) hosts.push({ address: withoutNetwork });
    return { success: true, horsReseau: hosts.length === 0, hosts };
  };

  return {
    "GET /transfer/hosts": network,

    "POST /transfer/session": async ({ body }) => {
      const mode = textField(body, "mode");
      const token = textField(body, "token");
      const packet = Buffer.from(textField(body, "packet"), "base64");
      const isSending = mode === "send";
      if (!(isSending ? packet.length > 0 : mode === "receive") || token.length < 16) {
        throw new HttpError(400, "Demande de transfert incomplète.");
      }
      close();
      const { hosts, ...found } = network();
      const [first] = hosts;
      if (!first) return { ...found, hosts };
      const opened = await openTransferListener({
        address: first.address,
        token,
        packet: isSending ? packet : null,
        lifetimeMs,
        maxPacketBytes,
        greetingMs,
      });
      close(); // another page may have opened one in the meantime
      listener = opened;
      return { ...found, hosts, port: opened.port, expiresAt: opened.expiresAt };
    },

    "GET /transfer/session": () => {
      const state = listener?.state();
      return {
        actif: state === "waiting" || state === "moving",
        paquetDisponible: Boolean(listener?.received()),
        motifFin: (state && END_REASONS[state]) ?? null,
      };
    },

    "GET /transfer/packet": () => {
      const packet = listener?.received();
      return packet ? { success: true, packet: packet.toString("base64") } : { success: false };
    },

    "DELETE /transfer/session": close,
  };
}
