import { ownValue } from "../../../core/format/ownValue";
import type { ToldEntry } from "../../../core/journal/records";
import { fetchSplits } from "../../../core/market/marketData";
import { isinOf, type MarketSymbols } from "../../../core/reference/securities";
import type { ImportedTransaction } from "../records";

type SplitRatio = { from: number; to: number };
type ImportedSplit = Extract<ImportedTransaction, { type: "SPLIT" | "REVERSE_SPLIT" }>;

export interface SplitEnrichmentResult {
  transactions: ImportedTransaction[];
  enrichedCount: number;
  attemptedCount: number;
  failedTickers: string[];
}

const isSplit = (entry: ToldEntry): entry is ImportedSplit =>
  entry.type === "SPLIT" || entry.type === "REVERSE_SPLIT";

export function needsSplitRatio(entry: ToldEntry): entry is ImportedSplit {
  return isSplit(entry) && !entry.ratio && entry.ticker !== "";
}

interface KnownSplit {
  ratio: SplitRatio;
  splitDay: string;
}

const FORTNIGHT_MS = 14 * 86_400_000;
const isNear = (day: string, date: string) =>
  Math.abs(Date.parse(day) - Date.parse(date)) <= FORTNIGHT_MS;

async function findRatio(ticker: string, day: string): Promise<KnownSplit | undefined> {
  const answer = await fetchSplits(ticker, day).catch(() => undefined);
  const distance = (date: string) => Math.abs(Date.parse(date) - Date.parse(day));
  const [nearest] = [...(answer?.splits ?? [])].sort((a, b) => distance(a.date) - distance(b.date));
  if (!nearest) return undefined;
  const ratio = { from: nearest.denominator, to: nearest.numerator };
  return { ratio, splitDay: nearest.date.slice(0, 10) };
}

/**
 * Brokers often book a split without its ratio; the market data know it, under the symbol of the
 * security. Never fails as a whole.
 */
export async function enrichSplitRatios(
  transactions: readonly ImportedTransaction[],
  symbols: MarketSymbols = {},
): Promise<SplitEnrichmentResult> {
  const requests = new Map<string, Promise<KnownSplit | undefined>>();
  const keyOf = ({ ticker, date }: ImportedSplit) => `${ticker}|${date.slice(0, 10)}`;
  const candidates = transactions.filter(needsSplitRatio);
  for (const entry of candidates) {
    const key = keyOf(entry);
    // A broker may go on calling a company by its former symbol.
    const symbol = ownValue(symbols, entry.ticker) ?? ownValue(symbols, isinOf(entry) ?? "");
    if (!requests.has(key)) {
      requests.set(key, findRatio(symbol ?? entry.ticker, entry.date.slice(0, 10)));
    }
  }
  const found = new Map(
    await Promise.all([...requests].map(async ([key, ratio]) => [key, await ratio] as const)),
  );
  const ratioOf = (entry: ImportedSplit) => {
    const known = found.get(keyOf(entry));
    // Who tells the shares that were added knows more than the market does of another split.
    const isOther = entry.addedShares && known && !isNear(known.splitDay, entry.date);
    return isOther ? undefined : known;
  };
  // Shares that were added are a ratio too, once it is known how many there were.
  const failed = candidates.filter((entry) => !ratioOf(entry) && !entry.addedShares);
  const enrichedCount = candidates.filter(ratioOf).length;
  return {
    transactions: transactions.map((entry) => {
      const known = needsSplitRatio(entry) ? ratioOf(entry) : undefined;
      return known ? ({ ...entry, ...known } as ImportedTransaction) : entry;
    }),
    enrichedCount,
    attemptedCount: enrichedCount + failed.length,
    failedTickers: [...new Set(failed.map(({ ticker }) => ticker))],
  };
}
