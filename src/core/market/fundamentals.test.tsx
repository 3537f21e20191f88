/*
 * Checks the cache and the hook of fundamentals.ts against a mocked fetchFundamentals, mostly by
 * looking at the tickers it was asked for. Each test gets a newly loaded module, since records and
 * running requests live in module variables and would leak from one test into the next. The first
 * three tests call getFundamentalsCached directly; the last two render useFundamentals and read
 * its state.
 */
import { act, renderHook, waitFor } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Fundamentals } from "./fundamentalsRecord";

vi.mock("./marketData", () => ({ fetchFundamentals: vi.fn() }));

const record = (ticker: string, marketCap = 1) => ({ ticker, marketCap }) as Fundamentals;
const answer = async (tickers: readonly string[]) =>
  Object.fromEntries(tickers.map((ticker) => [ticker, record(ticker)]));

/**
 * The order matters: the registry is cleared first, so that both imports load anew and the module
 * under test receives the very mock that is set up here.
 */
async function freshModule() {
  vi.resetModules();
  const { fetchFundamentals } = await import("./marketData");
  const fetchMock = vi.mocked(fetchFundamentals).mockReset().mockImplementation(answer);
  return { ...(await import("./fundamentals")), fetchMock };
}

let market: Awaited<ReturnType<typeof freshModule>>;

beforeEach(async () => {
  market = await freshModule();
});

// The first test replaces the clock, while later ones wait in real time.
afterEach(() => vi.useRealTimers());

test("a record is kept for 30 minutes, and only what is missing is asked", async () => {
  vi.useFakeTimers();
  const { getFundamentalsCached, fetchMock } = market;
  await getFundamentalsCached(["A"]);
  await getFundamentalsCached(["A", "B"]);
  expect(fetchMock.mock.calls.map(([asked]) => asked)).toEqual([["A"], ["B"]]);
  vi.advanceTimersByTime(29 * 60_000);
  await getFundamentalsCached(["B"]);
  expect(fetchMock).toHaveBeenCalledTimes(2);
  // Now 31 minutes have passed since the answer about B, so its record has expired and a third
  // request goes out.
  vi.advanceTimersByTime(2 * 60_000);
  await getFundamentalsCached(["B"]);
  expect(fetchMock).toHaveBeenCalledTimes(3);
});

test("callers of one moment share the request of each ticker", async () => {
  const { getFundamentalsCached, fetchMock } = market;
  const [first, second] = await Promise.all([
    getFundamentalsCached(["A", "B"]),
    getFundamentalsCached(["B", "C"]),
  ]);
  // The first call registers A and B before it first waits, so the second finds B under way and
  // asks for C alone.
  expect(fetchMock.mock.calls.map(([asked]) => asked)).toEqual([["A", "B"], ["C"]]);
  expect([Object.keys(first), Object.keys(second).sort()]).toEqual([
    ["A", "B"],
    ["B", "C"],
  ]);
});

test("a failure is raised only when nothing at all was obtained", async () => {
  const { getFundamentalsCached, fetchMock } = market;
  await getFundamentalsCached(["A"]);
  fetchMock.mockRejectedValue(new Error("down"));
  // A is still kept, so the failed request costs only B.
  expect(Object.keys(await getFundamentalsCached(["A", "B"]))).toEqual(["A"]);
  await expect(getFundamentalsCached(["B"])).rejects.toThrow("down");
  fetchMock.mockImplementation(answer);
  expect(Object.keys(await getFundamentalsCached(["B"]))).toEqual(["B"]);
});

test("a ticker without an answer is named, one without figures isn't", async () => {
  const { useFundamentals, fetchMock } = market;
  // Neither B nor UNKNOWN gets a record, but only B is reported as failed.
  fetchMock.mockImplementation(async (_tickers, onFailed) => {
    onFailed?.(["B"]);
    return { A: record("A") };
  });
  const { result } = renderHook(() => useFundamentals(["A", "B", "UNKNOWN"]));
  await waitFor(() => expect(result.current.loading).toBe(false));
  expect(result.current).toMatchObject({ data: { A: {} }, error: null, failed: ["B"] });
});

test("the hook shows what is known, and takes no late answer for other tickers", async () => {
  const { useFundamentals, fetchMock } = market;
  let answerLate = (_: Record<string, Fundamentals>) => {};
  fetchMock.mockImplementationOnce(
    () =>
      new Promise((resolve) => {
        answerLate = resolve;
      }),
  );
  const { result, rerender } = renderHook(({ tickers }) => useFundamentals(tickers), {
    initialProps: { tickers: ["OLD"] },
  });
  expect(result.current).toMatchObject({ data: {}, loading: true });
  rerender({ tickers: ["A", "B"] });
  await waitFor(() => expect(result.current.loading).toBe(false));
  // The rerender cleaned up the effect that asked for OLD, so its answer is dropped.
  await act(async () => answerLate({ OLD: record("OLD") }));
  expect(Object.keys(result.current.data)).toEqual(["A", "B"]);

  // Another order gives the same sorted key, so the effect doesn't run again; the two requests are
  // that for OLD and that for A and B.
  rerender({ tickers: ["B", "A"] });
  expect(fetchMock).toHaveBeenCalledTimes(2);

  fetchMock.mockRejectedValue(new Error("down"));
  rerender({ tickers: ["C"] });
  await waitFor(() => expect(result.current.error).toBe("down"));
  expect(result.current).toMatchObject({ data: {}, loading: false });

  rerender({ tickers: [] });
  expect(result.current).toEqual({ data: {}, loading: false, error: null, failed: [] });
});
