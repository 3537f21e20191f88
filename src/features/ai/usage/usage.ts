/**
 * Prices AI requests by their tokens and sums up lists of them by time window, operation or model.
 * A record's cost is worked out once, by estimateUsageCostUsd when usageStore makes the record,
 * and splitUsage later adds up the stored costs, so a change in the price table leaves earlier
 * records as they were. Apart from the clock that usageLast24h reads, the functions depend on
 * their arguments and the constant tables alone, and none of them changes the records it is given.
 */
export interface UsageRecord {
  date: string;
  model: string;
  /** Absent in older records. */
  provider?: string | undefined;
  inputTokens: number;
  outputTokens: number;
  /** The kind of request, as the relay names it. */
  operation: string;
  costUSD: number;
}

/**
 * Also the price of a model that the table doesn't list, so that an unknown name still gives a
 * number.
 */
const DEFAULT_PRICES: [input: number, output: number] = [0.1, 0.5];

/** US dollars per million tokens. */
const USAGE_PRICING: Record<string, [input: number, output: number]> = {
  "claude-haiku-5-5": DEFAULT_PRICES,
  "claude-sonnet-5-5": [2, 10],
  "claude-opus-5-5": [4, 20],
  "claude-haiku-4-5-20251001": [1, 5],
  "claude-sonnet-4-6": [3, 15],
  "claude-opus-4-7": [15, 75],
};

export const USAGE_OPERATIONS = [
  { id: "sector", labelKey: "sector", icon: "📊" },
  { id: "stock", labelKey: "stock", icon: "🔍" },
  { id: "pepites", labelKey: "pepites", icon: "✨" },
  { id: "pepites-thematique", labelKey: "pepitesThematique", icon: "🧪" },
  { id: "compare-pepites", labelKey: "comparePepites", icon: "⚖️" },
  { id: "arbitrage", labelKey: "arbitrage", icon: "🎯" },
  { id: "portfolio-import", labelKey: "portfolioImport", icon: "📷" },
  { id: "document", labelKey: "document", icon: "📄" },
] as const;

/** Counted in the split by model, though it has no line of its own. */
const KNOWN_OPERATIONS = new Set<string>([...USAGE_OPERATIONS.map(({ id }) => id), "ask"]);

/**
 * For example, 2,000 tokens in and 1,000 out on "claude-sonnet-5-5" give (2,000 × 2 + 1,000 × 10)
 * / 1,000,000 = 0.014 dollars.
 */
export function estimateUsageCostUsd(
  model: string,
  inputTokens: number,
  outputTokens: number,
): number {
  const [input, output] = USAGE_PRICING[model] ?? DEFAULT_PRICES;
  return (inputTokens * input + outputTokens * output) / 1_000_000;
}

/**
 * Stands in for the provider that older records lack. A name with none of these prefixes counts as
 * "anthropic".
 */
export function inferProviderFromModel(model: string): string {
  if (/^gemini-/i.test(model)) return "gemini";
  return /^(mistral|pixtral)-/i.test(model) ? "mistral" : "anthropic";
}

export interface UsageWindow {
  tokens: number;
  requests: number;
}

export function usageLast24h(
  records: readonly UsageRecord[],
  providerId: string,
  hours = 24,
): UsageWindow {
  const start = Date.now() - hours * 3_600_000;
  // A date that can't be parsed gives NaN, which fails the comparison, so its record is left out.
  const recent = records.filter(
    ({ date, provider, model }) =>
      Date.parse(date) >= start && (provider ?? inferProviderFromModel(model)) === providerId,
  );
  return { tokens: tokensOf(recent), requests: recent.length };
}

const tokensOf = (records: readonly UsageRecord[]) =>
  records.reduce((sum, { inputTokens, outputTokens }) => sum + inputTokens + outputTokens, 0);

/**
 * 999 stays "999", 1,500 becomes "1.5k" and 2,500,000 becomes "2.50M".
 */
export function formatTokenCount(count: number): string {
  if (count >= 1_000_000) return `${(count / 1_000_000).toFixed(2)}M`;
  return count >= 1000 ? `${(count / 1000).toFixed(1)}k` : String(count);
}

export interface UsageGroup {
  id: string;
  count: number;
  tokens: number;
  costUSD: number;
}

/**
 * The groups come out in the order in which their keys first appear, since a Map keeps insertion
 * order.
 */
function groupBy(
  records: readonly UsageRecord[],
  keyOf: (record: UsageRecord) => string,
): UsageGroup[] {
  const groups = new Map<string, UsageGroup>();
  for (const record of records) {
    const id = keyOf(record);
    const group = groups.get(id) ?? { id, count: 0, tokens: 0, costUSD: 0 };
    group.count += 1;
    group.tokens += record.inputTokens + record.outputTokens;
    group.costUSD += record.costUSD;
    groups.set(id, group);
  }
  return [...groups.values()];
}

/**
 * Records of an unknown operation are left out of both splits. "ask" passes the filter, so
 * byOperation has a group for it too when there are such records; byModel puts the costliest model
 * first.
 */
export function splitUsage(records: readonly UsageRecord[]) {
  const known = records.filter(({ operation }) => KNOWN_OPERATIONS.has(operation));
  return {
    byOperation: groupBy(known, ({ operation }) => operation),
    byModel: groupBy(known, ({ model }) => model).sort((a, b) => b.costUSD - a.costUSD),
  };
}
