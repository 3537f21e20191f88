import type { Transaction } from "../../../core/journal/records";
import { fetchSplits } from "../../../core/market/marketData";
import type { ImportedTransaction } from "../records";

type SplitRatio = { from: number; to: number };
type ImportedSplit = Extract<ImportedTransaction, { type: "SPLIT" | "REVERSE_SPLIT" }>;

export interface SplitEnrichmentResult {
  transactions: ImportedTransaction[];
  enrichedCount: number;
  attemptedCount: number;
  failedTickers: string[];
}

const isSplit = (entry: Transaction): entry is ImportedSplit =>
  entry.type === "SPLIT" || entry.type === "REVERSE_SPLIT";

export function needsSplitRatio(entry: Transaction): entry is ImportedSplit {
  return isSplit(entry) && !entry.ratio && entry.ticker !== "";
}

async function findRatio(ticker: string, day: string): Promise<SplitRatio | undefined> {
  const answer = await fetchSplits(ticker, day).catch(() => undefined);
  const distance = (date: string) => Math.abs(Date.parse(date) - Date.parse(day));
  const [nearest] = [...(answer?.splits ?? [])].sort((a, b) => distance(a.date) - distance(b.date));
  return nearest && { from: nearest.denominator, to: nearest.numerator };
}

/** Brokers often book a split without its ratio; the market data know it. Never fails as a whole. */
export async function enrichSplitRatios(
  transactions: readonly ImportedTransaction[],
): Promise<SplitEnrichmentResult> {
  const requests = new Map<string, Promise<SplitRatio | undefined>>();
  const keyOf = ({ ticker, date }: ImportedSplit) => `${ticker}|${date.slice(0, 10)}`;
  const candidates = transactions.filter(needsSplitRatio);
  for (const entry of candidates) {
    const key = keyOf(entry);
    if (!requests.has(key)) requests.set(key, findRatio(entry.ticker, entry.date.slice(0, 10)));
  }
  const found = new Map(
    await Promise.all([...requests].map(async ([key, ratio]) => [key, await ratio] as const)),
  );
  const ratioOf = (entry: ImportedSplit) => found.get(keyOf(entry));
  const failed = candidates.filter((entry) => !ratioOf(entry));
  return {
    transactions: transactions.map((entry) => {
      const ratio = needsSplitRatio(entry) ? ratioOf(entry) : undefined;
      return ratio ? ({ ...entry, ratio } as ImportedTransaction) : entry;
    }),
    enrichedCount: candidates.length - failed.length,
    attemptedCount: candidates.length,
    failedTickers: [...new Set(failed.map(({ ticker }) => ticker))],
  };
}

const isBonusIssue = ({ id }: Transaction) => id.startsWith("saxo:bonus-shares:");

/**
 * A split without ratio leaves no share in the journal. Bonus shares only add to those held: while
 * nobody knows how many were given, the holding stays as it is.
 */
export function keepSharesOfBonusIssues(
  transactions: readonly ImportedTransaction[],
  journal: ReadonlyMap<string, Transaction>,
): ImportedTransaction[] {
  return transactions.map((entry) => {
    if (!needsSplitRatio(entry) || !isBonusIssue(entry)) return entry;
    const stored = journal.get(entry.id);
    const known = stored && isSplit(stored) ? stored.ratio : undefined;
    return { ...entry, ratio: known ?? { from: 1, to: 1 } };
  });
}
