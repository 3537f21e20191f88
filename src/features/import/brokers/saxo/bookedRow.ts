import { i18n } from "../../../../i18n/i18n";
import { SAXO_PARSER_VERSION } from "../../parserVersions";
import type { DraftEntry, RowOutcome } from "../../toolbox/collector";
import type { DatedRow, SaxoRow } from "./saxoRow";

export const saxoText = (key: string, values = {}) => i18n.t(`brokerImport.saxo.${key}`, values);

/** What the rows of one parse have in common. */
export interface SaxoFile {
  accountId: string;
  /** Without any, the file is a minimal export, whose amounts are worked out. */
  fileHasBookedAmounts: boolean;
}

export const securityOf = ({ ticker, isin, instrumentName }: SaxoRow) => ({
  ticker,
  ...(isin && { isin }),
  ...(instrumentName && { instrumentName }),
});

export const valuedOn = ({ date, valueDate }: DatedRow) => ({
  date,
  ...(valueDate && { valueDate }),
});

/** 32-bit FNV-1a, as the ids of earlier imports were made. */
function hashOf(text: string): string {
  let state = 2_166_136_261;
  for (let index = 0; index < text.length; index += 1) {
    state = Math.imul(state ^ text.charCodeAt(index), 16_777_619);
  }
  return (state >>> 0).toString(16);
}

interface Booking {
  accountId: string;
  /** The second part of the id. */
  kind: string;
  reference: string | undefined;
  /** What tells the row from others when the broker gives it no reference. */
  content: readonly (string | number | undefined)[];
  entry: DraftEntry;
  warning?: string | false | undefined;
}

function saxoTransactionId({ accountId, kind, reference, content }: Omit<Booking, "entry">) {
  const key = reference ?? `hash-${hashOf([kind, accountId, ...content].join("|"))}`;
  return { idKind: kind, key };
}

export function booked({ entry, warning, ...about }: Booking): RowOutcome {
  const { reference } = about;
  return {
    ...saxoTransactionId(about),
    entry: {
      ...entry,
      parserVersion: SAXO_PARSER_VERSION,
      ...(reference && { brokerReference: reference }),
    },
    ...(warning && { warnings: [warning] }),
  };
}
