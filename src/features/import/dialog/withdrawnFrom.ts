import type { Account } from "../../../core/accounts/records";
import { isTrade } from "../../../core/journal/families";
import { isAsMisread } from "../../../core/journal/importing/knownDetails";
import type { JournalEntry, TradeEntry } from "../../../core/journal/records";
import type { ToldJournal } from "../../../core/journal/storedJournal";
import type { ImportedTransaction, ImportMessage, ParseResult, SnapshotPosition } from "../records";
import { forAccount } from "../toolbox/ids";

type Journal = ToldJournal["transactions"];

const idWithoutAmount = (id: string) => id.slice(0, id.lastIndexOf(":"));

/** A list names no price that its value wouldn't give. */
const isWorthItsPrice = ({ quantity, priceLocal, fxRate, amountEur }: TradeEntry) =>
  Math.abs(quantity * priceLocal * fxRate - Math.abs(amountEur)) < 1e-6;

/**
 * What earlier versions made of a list of positions. The same list of another day has other values, but the
 * same shares since the same day. A journal that comes to the listed number with a sale is right about it.
 */
function madeOfList(
  withdrawn: readonly ImportedTransaction[],
  positions: readonly SnapshotPosition[],
  accountId: string,
  journal: Journal,
): ImportedTransaction[] {
  const trades = [...journal.values()].filter(isTrade).filter((one) => one.accountId === accountId);
  const isHeldAsListed = ({ ticker, isin = ticker }: TradeEntry) => {
    const nameOf = (one: Pick<TradeEntry, "ticker" | "isin">) => one.isin ?? one.ticker;
    const ofSecurity = trades.filter((one) => nameOf(one) === isin);
    const held = ofSecurity.reduce(
      (sum, { type, quantity }) => sum + (type === "SELL" ? -quantity : quantity),
      0,
    );
    return positions.some((one) => nameOf(one) === isin && Math.abs(one.quantite - held) < 1e-6);
  };
  const ids = new Set(withdrawn.map(({ id }) => id));
  const beginnings = new Set([...ids].map(idWithoutAmount));
  const made = trades.filter((trade): trade is TradeEntry & ImportedTransaction => {
    if (!beginnings.has(idWithoutAmount(trade.id)) || !isWorthItsPrice(trade)) return false;
    return trade.type === "SELL" ? !isHeldAsListed(trade) : ids.has(trade.id);
  });
  return made.map((trade) => ({ ...trade, formerAmounts: [trade.amountEur] }));
}

/**
 * What earlier versions made of a file, and is nothing. A table of columns that were guessed says little of
 * what its rows were: there only an entry's id tells that it comes from them.
 */
export function withdrawnFrom(
  { kind, meta, withdrawn = [], positions = [] }: ParseResult,
  { id: accountId }: Account,
  journal: Journal,
): ImportedTransaction[] {
  const entries = withdrawn.map((entry) => forAccount(entry, accountId));
  if (kind === "positions_snapshot") return madeOfList(entries, positions, accountId, journal);
  return meta?.columnMapping ? entries.filter(({ id }) => journal.has(id)) : entries;
}

const figuresOf = ({ type, date, ...entry }: JournalEntry) => {
  const { quantity, amountEur } = entry as Partial<TradeEntry>;
  return [type, date.slice(0, 10), quantity, amountEur].join();
};

/**
 * An entry that an earlier version had misread, and the user has edited, stays: its row doesn't come beside
 * it. Nor is it asked about any more, if he has put the figures right. Who has only written a note finds it
 * on what the row tells now.
 */
export function withoutEditedRows(
  result: ParseResult,
  { id: accountId }: Account,
  journal: Journal,
): ParseResult {
  const { kind, withdrawn = [], transactions, warnings, errors } = result;
  const told = new Set(transactions.map(({ rowContent }) => rowContent));
  const edited = new Set<string>();
  const putRight = new Set<string>();
  const notes = new Map<string, string | undefined>();
  const staying = new Set<ImportedTransaction>();
  for (const misread of withdrawn) {
    const { rowContent } = misread;
    const row = forAccount(misread, accountId);
    const stored = journal.get(row.id);
    if (!stored?.userEdited || rowContent === undefined) continue;
    const isNoted = isAsMisread(stored, row);
    if (isNoted && told.has(rowContent)) {
      notes.set(rowContent, stored.notes);
      continue;
    }
    if (kind === "transactions") staying.add(misread);
    edited.add(rowContent);
    if (!isNoted && figuresOf(stored) !== figuresOf(misread)) putRight.add(rowContent);
  }
  if (edited.size + notes.size === 0) return result;
  const isOpen = ({ about }: ImportMessage) => !about || !putRight.has(about.key);
  const withNote = (entry: ImportedTransaction): ImportedTransaction => {
    const noted = notes.get(entry.rowContent ?? "");
    return noted ? { ...entry, notes: noted, userEdited: true } : entry;
  };
  return {
    ...result,
    withdrawn: withdrawn.filter((entry) => !staying.has(entry)),
    transactions: transactions
      .filter(({ rowContent = "" }) => !edited.has(rowContent))
      .map(withNote),
    warnings: warnings.filter(isOpen),
    errors: errors.filter(isOpen),
  };
}
