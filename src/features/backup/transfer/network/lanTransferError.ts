/*
 * Gives the failures of a transfer a closed set of codes and turns any error into a text for the
 * user.
 */
import { UnopenedDocument } from "../../../../core/storage/damage";
import { i18n } from "../../../../i18n/i18n";

export type LanTransferErrorCode =
  | "cannot-listen"
  | "no-network"
  | "listener-failed"
  | "timeout"
  | "refused"
  | "unauthorized"
  | "wrong-direction"
  | "already-used"
  | "too-large"
  | "bad-packet"
  | "bad-key"
  | "crypto-unavailable"
  | "pairing-malformed"
  | "pairing-version"
  | "pairing-host"
  | "pairing-invalid"
  | "camera-unavailable"
  | "unknown";

/** The user reads the text of its code; the detail is for whoever looks for the cause. */
export class LanTransferError extends Error {
  override name = "LanTransferError";

  constructor(
    readonly code: LanTransferErrorCode,
    detail = "",
  ) {
    // The code always comes first in the message, so logs and tests can recognise it by its
    // beginning.
    super(detail ? `${code}: ${detail}` : code);
  }
}

export function lanErrorText(error: unknown): string {
  // This error brings its own message for the user, so it isn't reduced to `unknown` like other
  // foreign errors.
  if (error instanceof UnopenedDocument) return error.message;
  const code = error instanceof LanTransferError ? error.code : "unknown";
  return i18n.t(`parametres.data.lanTransfer.errors.${code}`);
}
