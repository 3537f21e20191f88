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
    super(detail ? `${code}: ${detail}` : code);
  }
}

export const lanErrorKey = (code: LanTransferErrorCode) =>
  `parametres.data.lanTransfer.errors.${code}`;

export function lanErrorCode(error: unknown): LanTransferErrorCode {
  return error instanceof LanTransferError ? error.code : "unknown";
}
