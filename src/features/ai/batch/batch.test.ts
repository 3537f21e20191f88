/*
 * Checks how a batch is paced, retried, stopped and summed up, and how another provider is
 * proposed or newer articles are counted. The queue tests share one pattern: start runQueue
 * without awaiting it, let the fake timers run out, then await the promise and look at what the
 * control has collected. Time is simulated, so minutes of waiting cost nothing and the exact
 * milliseconds can be compared.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { countNewerNews, isProviderUnavailableError, pickFallbackProvider } from "../fallback";
import { pacingOf } from "./pacing";
import { type BatchControl, type BatchItem, mergeBatchErrors, runQueue } from "./runBatch";

// The fake timers replace Date as well as setTimeout, so Date.now() moves only as the timers are
// advanced.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Both stop callbacks set the same flag, which the queue reads back through isAborted, so a stop
 * takes effect here as it does in the hook.
 */
function control(): BatchControl & { results: { ok: boolean; error?: string }[] } {
  let isAborted = false;
  const results: { ok: boolean; error?: string }[] = [];
  return {
    results,
    isAborted: () => isAborted,
    stopForToday: () => {
      isAborted = true;
    },
    stopForStorage: () => {
      isAborted = true;
    },
    onCurrent: () => {},
    onResult: (result) => results.push(result),
    unknownError: "?",
  };
}

const item = (run: BatchItem["run"], key = "k"): BatchItem => ({
  kind: "deep",
  key,
  label: key,
  shortLabel: key,
  run,
});

describe("a batch", () => {
  it("keeps the provider's interval between starts, also with two workers", async () => {
    // The first worker starts at 0 and reserves 1000 for the second. It then takes 2000 while the
    // second takes 3000, so the interval holds across workers and not for each one.
    const starts: number[] = [];
    const run = async () => {
      starts.push(Date.now());
      return { error: null };
    };
    const begun = Date.now();
    const items = Array.from({ length: 4 }, () => item(run));
    const running = runQueue(items, { concurrency: 2, minIntervalMs: 1000 }, control());
    // The sleeps depend on fake timers, so awaiting the queue before this line would never end.
    await vi.runAllTimersAsync();
    await running;
    expect(starts.map((start) => start - begun)).toEqual([0, 1000, 2000, 3000]);
  });

  it("gives a busy provider two rests of a minute, then a failed line", async () => {
    const run = vi.fn(async () => ({ error: "Trop de requêtes par minute" }));
    const seen = control();
    const begun = Date.now();
    const running = runQueue([item(run)], pacingOf("ollama"), seen);
    await vi.runAllTimersAsync();
    await running;
    // Three calls are the first try plus two retries. A rest follows the first and second failures
    // but not the third, hence 2 × 60,000 ms.
    expect(run).toHaveBeenCalledTimes(3);
    expect(Date.now() - begun).toBe(120_000);
    expect(seen.results).toMatchObject([{ ok: false }]);
  });

  it.each(["Quota journalier atteint", "Limite journalière", "Daily AI quota reached"])(
    "stops for today at « %s »",
    async (error) => {
      const seen = control();
      // The second item would succeed, so a single failed result proves that it never started. The
      // pace chosen has one worker; with two, the second item could already be under way.
      const items = [item(async () => ({ error })), item(async () => ({ error: null }))];
      const running = runQueue(items, pacingOf("ollama"), seen);
      await vi.runAllTimersAsync();
      await running;
      expect(seen.results).toEqual([expect.objectContaining({ ok: false, error })]);
    },
  );

  it("stops when an answer can't be kept, and doesn't pay for it again", async () => {
    const seen = control();
    // The text contains "quota", which the rate limit test would match and retry. The isUnsaved
    // flag is looked at first, so there is one call in all.
    const run = vi.fn(async () => ({ error: "QuotaExceededError", isUnsaved: true }));
    const running = runQueue([item(run), item(run)], pacingOf("ollama"), seen);
    await vi.runAllTimersAsync();
    await running;
    expect(run).toHaveBeenCalledTimes(1);
    expect(seen.results).toMatchObject([{ ok: false }]);
  });

  it("folds failures of one message into one line", () => {
    const failure = { kind: "deep", key: "a", label: "A", ok: false, error: "Panne" } as const;
    // Read from the end: the last failure opens a line, the one before it makes others 1, the
    // success gets its own line, and the oldest failure makes others 2 although a success lies
    // between.
    const results = [failure, { ...failure, ok: true, error: "" }, failure, failure];
    expect(mergeBatchErrors(results).map(({ ok, others }) => [ok, others])).toEqual([
      [false, 2],
      [true, 0],
    ]);
  });
});

it("proposes the cheapest other provider that has a key", () => {
  const settings = { apiKeys: { groq: "k", anthropic: "k" } };
  // No key is listed for ollama, yet it is proposed. Starting from ollama, groq is chosen before
  // anthropic though both have a key.
  expect(pickFallbackProvider("gemini", settings)).toBe("ollama");
  expect(pickFallbackProvider("ollama", settings)).toBe("groq");
});

it.each([
  ["Trop de requêtes par minute pour Groq.", true],
  ["Crédit Mistral épuisé.", true],
  ["Groq est indisponible (HTTP 503).", true],
  ["Clé API Groq invalide ou refusée.", false],
])("after « %s » another provider is offered: %s", (message, isOffered) => {
  expect(isProviderUnavailableError(message)).toBe(isOffered);
});

it("counts the articles that an analysis didn't know", () => {
  const fetched = [{ url: "a" }, { url: "b", date: "2026-12-02" }, { url: "c" }];
  const analysed = [{ url: "a" }];
  // Articles b and c are missing from the analysed list, and c counts although it has no date.
  expect(countNewerNews(fetched, analysed, "2026-12-01")).toBe(2);
  expect(countNewerNews(fetched, analysed, "2026-12-01", undefined, true)).toBe(1);
  // The fourth argument is where detectStale passes the present moment. Here it lies before the
  // analysis date, and nothing is counted.
  expect(countNewerNews(fetched, analysed, "2026-12-01", "2026-11-30")).toBe(0);
});
