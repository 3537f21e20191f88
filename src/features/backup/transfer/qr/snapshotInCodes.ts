import type { Position } from "../../../../core/portfolio/records";
import { isRecord } from "../../../../core/storage/storedValues";
import type { BackupFile } from "../../backupFile";
import { exportSnapshot, type SnapshotOmissions } from "./compactSnapshot";
import { encryptAndChunk, QRPayloadTooLargeError } from "./qrPayload";

/** Left out one after the other, until the codes hold the rest. */
const OMISSIONS: readonly SnapshotOmissions[] = [
  {},
  { withoutEuroCosts: true },
  { withoutEuroCosts: true, withPendingSummedUp: true },
  { withoutEuroCosts: true, withPendingSummedUp: true, withoutHandValues: true },
];

/** What the sender must know: the figures of the other device lack it. */
export type LeftOut = "euroCosts" | "handValues";

interface SnapshotInCodes {
  /** Of the codes, in their order. */
  texts: string[];
  snapshot: BackupFile;
  leftOut: LeftOut[];
}

/** What the user owns now, in as many codes as there may be. Raises when it needs more. */
export async function snapshotInCodes(pin: string): Promise<SnapshotInCodes> {
  let whole: readonly Position[] | undefined;
  let refusal: unknown;
  for (const omissions of OMISSIONS) {
    const snapshot = await exportSnapshot(omissions);
    whole ??= linesOf(snapshot); // the first leaves nothing out
    try {
      const texts = await encryptAndChunk(JSON.stringify(snapshot), pin);
      return { texts, snapshot, leftOut: missingIn(linesOf(snapshot), whole) };
    } catch (error) {
      if (!(error instanceof QRPayloadTooLargeError)) throw error;
      refusal = error;
    }
  }
  throw refusal;
}

function linesOf({ portfolio }: BackupFile): Position[] {
  return isRecord(portfolio) ? (portfolio.positions as Position[]) : [];
}

function missingIn(sent: readonly Position[], whole: readonly Position[]): LeftOut[] {
  const isMissing = (field: keyof Position) =>
    whole.some((line) => line[field] !== undefined) &&
    !sent.some((line) => line[field] !== undefined);
  return [
    ...(isMissing("prixRevientEurHistorique") ? (["euroCosts"] as const) : []),
    ...(isMissing("coursManuel") ? (["handValues"] as const) : []),
  ];
}
