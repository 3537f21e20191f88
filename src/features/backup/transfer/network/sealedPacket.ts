/*
 * Turns a backup into encrypted bytes and back. Sealing goes from JSON to an encrypted container,
 * then to that container's JSON as UTF-8; opening retraces those steps and validates the result.
 * The stage that fails decides the error: `bad-key` for the decryption, `bad-packet` for the rest.
 */
import {
  decryptBackup,
  encryptBackup,
  isEncryptedBackup,
} from "../../../../core/crypto/pinContainer";
import { isCryptoAvailable } from "../../../../core/crypto/platformCrypto";
import { messageOf } from "../../../../core/format/messageOf";
import { type AnyBackup, type BackupFile, validateBackup } from "../../backupFile";
import { LanTransferError } from "./lanTransferError";

export function assertTransferCrypto(): void {
  if (!isCryptoAvailable()) throw new LanTransferError("crypto-unavailable");
}

/** What travels over the network: a backup that nobody reads without the pairing code's key. */
export async function sealBackupPacket(
  backup: BackupFile,
  key: string,
): Promise<Uint8Array<ArrayBuffer>> {
  const container = await encryptBackup(JSON.stringify(backup), key);
  return new TextEncoder().encode(JSON.stringify(container));
}

export async function openBackupPacket(bytes: Uint8Array, key: string): Promise<AnyBackup> {
  const container = readOrRefuse(() => JSON.parse(new TextDecoder().decode(bytes)));
  if (!isEncryptedBackup(container)) throw new LanTransferError("bad-packet");
  let text: string;
  try {
    text = await decryptBackup(container, key);
  } catch (error) {
    // A container of the right shape whose contents are damaged ends here too, if the decryption
    // fails on it.
    throw new LanTransferError("bad-key", messageOf(error));
  }
  // Past the decryption, unreadable JSON or a backup that fails validation is the packet's fault
  // and no longer the key's.
  return readOrRefuse(() => validateBackup(JSON.parse(text)));
}

function readOrRefuse<Value>(read: () => Value): Value {
  try {
    return read();
  } catch (error) {
    throw new LanTransferError("bad-packet", messageOf(error));
  }
}
