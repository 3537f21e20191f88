import { withTimeout } from "../../../core/format/async";
import { addDays, dayKey, latestDay } from "../../../core/format/calendar";
import { isSecurityEntry, securityOf } from "../../../core/journal/families";
import { isOneSum } from "../../../core/portfolio/lines/playSaid";
import { resolveSnapshot, type SnapshotLine } from "../../../core/portfolio/lines/snapshotImport";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { Position } from "../../../core/portfolio/records";
import type {
  FoundSymbols,
  ImportedSecurity,
} from "../../../core/portfolio/securities/marketSymbols";
import { isIsin } from "../../../core/reference/tickerKinds";
import type { ImportedTransaction, ParseResult, SnapshotPosition } from "../records";
import type { FilePart } from "./fileParts";
import { proposeSymbols, type SymbolProposal } from "./proposedSymbols";
import { enrichSplitRatios, type SplitEnrichmentResult } from "./splitRatios";

/** With the ratios of its splits, and the symbols of its positions. */
export interface SearchedPart extends FilePart {
  snapshot: readonly SnapshotLine[];
}

/** What the market knows of the securities of a file. */
export interface MarketAnswer {
  parts: readonly SearchedPart[];
  splits: Omit<SplitEnrichmentResult, "transactions">;
  /** Of securities that the file knows by their ISIN. */
  found: FoundSymbols;
  /** For those that it knows by their name alone: the user agrees to them, or not. */
  proposals: readonly SymbolProposal[];
}

/** Without them the import does as well: the journal understands the names once they are known. */
const PATIENCE_MS = 10_000;

/** Securities without a symbol of the market have no quote. */
export function securitiesByIsin(transactions: readonly ImportedTransaction[]): ImportedSecurity[] {
  const tickers = transactions.flatMap((entry) => (isSecurityEntry(entry) ? entry.ticker : []));
  return [...new Set(tickers)].filter(isIsin).map((ticker) => ({ ticker }));
}

const securitiesOf = (transactions: readonly ImportedTransaction[]) =>
  transactions.flatMap((entry) => (isSecurityEntry(entry) ? securityOf(entry) : []));

/** Whose the positions are is decided later. */
function asLine(position: SnapshotPosition, asOf: string): Position {
  const type = position.type ?? "ACTION";
  const createdAt = new Date().toISOString();
  return { ...position, type, stopLoss: null, createdAt, asOf, compte: "CTO" };
}

/** Units may be listed with a price of last week. */
const OLDEST_PRICE_DAYS = 7;

/**
 * A list of positions tells what there was on its own day, and the file may have been made later. The value of
 * a fund in euros has that day; the price of a unit may be some days older.
 */
function dayOfList(positions: readonly SnapshotPosition[], madeOn: string): string {
  const lastValueOf = (listed: readonly SnapshotPosition[]) =>
    latestDay(listed.map(({ coursManuelDate }) => coursManuelDate?.slice(0, 10)));
  const ofSums = lastValueOf(positions.filter(isOneSum));
  const lastPrice = lastValueOf(positions) ?? madeOn;
  const told = ofSums ?? (addDays(lastPrice, OLDEST_PRICE_DAYS) < madeOn ? lastPrice : madeOn);
  return told < madeOn ? told : madeOn;
}

export async function searchMarket(
  parts: readonly FilePart[],
  madeOn = dayKey(new Date()),
): Promise<MarketAnswer> {
  const { searchMarketSymbols, findIsins, ...portfolio } = portfolioStore.getState();
  const results = parts.map(({ result }) => result);
  const entries = results.flatMap(({ transactions }) => transactions);
  const patiently = <Answer>(search: Promise<Answer>, otherwise: Answer) =>
    withTimeout(search, PATIENCE_MS).catch(() => otherwise);
  const resolve = ({ positions = [] }: ParseResult) => {
    const asOf = dayOfList(positions, madeOn);
    const lines = positions.map((position) => asLine(position, asOf));
    const unresolved = lines.map((line) => ({ given: line, line }));
    return patiently(resolveSnapshot(lines), unresolved);
  };
  const [found, proposals, snapshots] = await Promise.all([
    patiently(searchMarketSymbols(securitiesByIsin(entries)), { symbols: {}, kinds: {} }),
    patiently(proposeSymbols(results, portfolio), []),
    Promise.all(results.map(resolve)),
    patiently(findIsins(securitiesOf(entries)), undefined),
  ]);
  const { transactions, ...splits } = await enrichSplitRatios(entries, {
    ...found.symbols,
    ...portfolioStore.getState().marketSymbols,
  });
  const left = [...transactions];
  const searched = parts.map(({ sourceId, result }, index) => {
    const own = left.splice(0, result.transactions.length);
    return { sourceId, result: { ...result, transactions: own }, snapshot: snapshots[index] ?? [] };
  });
  return { parts: searched, splits, found, proposals };
}
