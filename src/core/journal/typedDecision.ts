import { isIsin } from "../reference/tickerKinds";
import { isSecurityEntry } from "./families";
import { dayOfEntry } from "./opening";
import type { RowFields, Transaction } from "./records";
import { securityKey } from "./securityKey";

/** An operation that the user typed, and the row of a broker's file that tells it too. */
export interface TypedTwice {
  typed: Transaction;
  row: Transaction;
}

/**
 * What the user typed and a file tells too counts once, with his figures or the broker's, or
 * both count. His notes always stay.
 */
export type TypedChoice = "typed" | "broker" | "both";

export interface TypedDecision {
  choice: TypedChoice;
  twice: TypedTwice[];
  /** Entered with these purchases to pay for them, where the file tells the real deposits. */
  deposits: Transaction[];
}

const NOTHING_TYPED: TypedDecision = { choice: "both", twice: [], deposits: [] };

/** By the broker's ticker of each account, the one under which the user typed the security. */
function tickersOfUser(
  journal: ReadonlyMap<string, Transaction>,
  twice: TypedDecision["twice"],
): Map<string, string> {
  const tickers = new Map<string, string>();
  for (const entry of journal.values()) {
    if (!isSecurityEntry(entry) || !entry.brokerTicker) continue;
    tickers.set(securityKey(entry.accountId, entry.brokerTicker), entry.ticker);
  }
  for (const { typed, row } of twice) {
    if (!isSecurityEntry(typed) || !isSecurityEntry(row)) continue;
    const key = securityKey(row.accountId, row.ticker);
    // "TTE" is another share than "TTE.PA" for the market, and an ISIN none.
    const isVaguer = isIsin(typed.ticker) || row.ticker.startsWith(`${typed.ticker}.`);
    if (typed.ticker === row.ticker || isVaguer || tickers.has(key)) continue;
    tickers.set(key, typed.ticker);
  }
  return tickers;
}

/** What the broker's row says of itself, and the user can't have typed. */
const OF_THE_BROKER = [
  "id",
  "source",
  "date",
  "executionDate",
  "valueDate",
  "brokerReference",
  "parserVersion",
  "ticker",
  "brokerTicker",
  "isin",
  "onTopOf",
];

function withTypedFigures(row: Transaction, typed: Transaction): Transaction {
  const ofTheBroker = Object.entries(row).filter(([field]) => OF_THE_BROKER.includes(field));
  const { quantity, amountEur }: RowFields = row as Transaction & RowFields;
  const asRead = { ...(quantity !== undefined && { quantity }), amountEur };
  return { ...typed, ...Object.fromEntries(ofTheBroker), userEdited: true, asRead } as Transaction;
}

/**
 * Makes one entry of what the user typed and of the row that tells it: it stands for the row
 * from then on, as an imported entry does that he has corrected.
 */
export function createTakeover(
  journal: ReadonlyMap<string, Transaction>,
  decision: TypedDecision = NOTHING_TYPED,
) {
  const { choice, twice, deposits } = decision.choice === "both" ? NOTHING_TYPED : decision;
  const known = twice.filter(({ typed }) => journal.has(typed.id));
  const tickers = tickersOfUser(journal, known);
  const typedOf = new Map(known.map(({ typed, row }) => [row.id, typed]));
  return {
    /** The ids of the entries that the rows replace. */
    removedIds: [...known.map(({ typed }) => typed), ...deposits].map(({ id }) => id),

    /**
     * Under two tickers a security would count as two, and a sale would find no shares: the
     * broker's gives way to the user's.
     */
    named(entry: Transaction): Transaction {
      if (tickers.size === 0 || !isSecurityEntry(entry)) return entry;
      const ticker = tickers.get(securityKey(entry.accountId, entry.ticker));
      if (!ticker) return entry;
      const isin = entry.isin ?? (isIsin(entry.ticker) ? entry.ticker : undefined);
      return { ...entry, ticker, brokerTicker: entry.ticker, ...(isin && { isin }) };
    },

    isTyped: (row: Transaction) => typedOf.has(row.id),

    takeOver(row: Transaction): Transaction {
      const typed = typedOf.get(row.id);
      if (!typed) return row;
      // It goes on counting as it did, beside the figures that he typed on that day or before.
      const counted = { ...row, onTopOf: typed.onTopOf ?? dayOfEntry(typed) };
      if (choice === "typed") return withTypedFigures(counted, typed);
      return typed.notes ? { ...counted, notes: typed.notes, userEdited: true } : counted;
    },
  };
}
