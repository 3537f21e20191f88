import { i18n } from "../../../../i18n/i18n";
import { type DraftEntry, passedOver, type RowOutcome } from "../../toolbox/collector";
import { namedSecurity } from "../../toolbox/securities";
import { SAXO_PARSER_VERSION } from "./parserVersions";
import type { DatedRow, SaxoRow } from "./saxoRow";

export const saxoText = (key: string, values = {}) => i18n.t(`brokerImport.saxo.${key}`, values);

/** What the rows of one parse have in common. */
export interface SaxoFile {
  /** Without any, the file is a minimal export, whose amounts are worked out. */
  fileHasBookedAmounts: boolean;
}

type Named = Pick<SaxoRow, "ticker" | "isin" | "instrumentName" | "isListed">;

export const securityOf = ({ isListed, ...security }: Named) => ({
  ...namedSecurity(security),
  ...(isListed && { isListed }),
});

export const valuedOn = ({ date, valueDate }: DatedRow) => ({
  date,
  ...(valueDate && { valueDate }),
});

export const orderReference = ({ orderId }: SaxoRow) => (orderId === "0" ? undefined : orderId);

/**
 * An operation that the row tells, but not well enough. Without amount and reference its next file couldn't
 * answer the question: then the preview alone names it.
 */
export function inDoubt(row: DatedRow, text: string): RowOutcome {
  const { date, symbol, amount, ticker, isin, instrumentName } = row;
  const reference = orderReference(row);
  if (reference === undefined && amount === undefined) return passedOver(text);
  return passedOver(text, {
    date,
    key: reference ?? [date, symbol, amount].join("|"),
    ...(ticker && { ticker }),
    ...(isin && { isin }),
    ...(instrumentName && { instrumentName }),
  });
}

interface Booking {
  /** The second part of the id. */
  kind: string;
  reference: string | undefined;
  /** What tells the row from others when the broker gives it no reference. */
  content: readonly (string | number | undefined)[];
  entry: DraftEntry;
  warning?: string | false | undefined;
}

export function booked({ kind, reference, content, entry, warning }: Booking): RowOutcome {
  return {
    idKind: kind,
    ...(reference && { key: reference }),
    entry: {
      ...entry,
      parserVersion: SAXO_PARSER_VERSION,
      ...(reference ? { brokerReference: reference } : { hashedContent: content.join("|") }),
    },
    ...(warning && { warnings: [warning] }),
  };
}
