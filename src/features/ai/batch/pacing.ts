/**
 * Holds the pace at which a batch sends requests to each provider, and the estimated price of a
 * batch for each model. The pace goes to runQueue, which starts at most that many workers and
 * spaces their starts by the interval. Both lookups fall back to a default entry, so an unknown id
 * still gets a usable answer.
 */
export interface Pacing {
  concurrency: number;
  minIntervalMs: number;
  /** The catalogue explains the pace. */
  hasHint?: true;
}

const GEMINI: Pacing = { concurrency: 1, minIntervalMs: 4500, hasHint: true };

/** Slow enough for the free offers of each provider. */
const PROVIDER_PACING: Record<string, Pacing> = {
  anthropic: { concurrency: 1, minIntervalMs: 2500, hasHint: true },
  gemini: GEMINI,
  mistral: { concurrency: 2, minIntervalMs: 1000 },
  groq: { concurrency: 1, minIntervalMs: 2500, hasHint: true },
  cerebras: { concurrency: 2, minIntervalMs: 1100 },
  openai: { concurrency: 2, minIntervalMs: 1200, hasHint: true },
  deepseek: { concurrency: 2, minIntervalMs: 1500, hasHint: true },
  grok: { concurrency: 2, minIntervalMs: 1500, hasHint: true },
  perplexity: { concurrency: 1, minIntervalMs: 2000, hasHint: true },
  openrouter: { concurrency: 2, minIntervalMs: 1500, hasHint: true },
  ollama: { concurrency: 1, minIntervalMs: 0 },
};

/**
 * An unknown or missing id gets the Gemini pace: one worker and 4500 ms, the longest interval in
 * the table.
 */
export function pacingOf(providerId: string | undefined): Pacing {
  return PROVIDER_PACING[providerId ?? ""] ?? GEMINI;
}

const DEFAULT_MODEL = "claude-haiku-5-5";

/** Estimated US dollars for one analysis. */
const BATCH_COST_USD: Record<string, { deep: number; sector: number }> = {
  [DEFAULT_MODEL]: { deep: 0.0015, sector: 0.002 },
  "claude-sonnet-5-5": { deep: 0.03, sector: 0.04 },
  "claude-opus-5-5": { deep: 0.06, sector: 0.08 },
};

/**
 * A model without an entry is priced like the default one. There, 10 deep analyses and 5 sectors
 * give 0.015 and 0.01.
 */
export function batchCostUsd(model: string | undefined, deep: number, sectors: number) {
  const prices = BATCH_COST_USD[model ?? DEFAULT_MODEL] ?? BATCH_COST_USD[DEFAULT_MODEL];
  return { deep: deep * (prices?.deep ?? 0), sector: sectors * (prices?.sector ?? 0) };
}
