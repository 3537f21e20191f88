/*
 * Checks, with the fetch mocked and only the clock faked, that a price history is reused for its
 * own security and period until ten minutes have passed.
 */
import { afterEach, expect, test, vi } from "vitest";
import { fetchHistoryBatch } from "../../core/market/marketData";
import { readHistories } from "./keptHistories";

vi.mock("../../core/market/marketData", () => ({
  fetchHistoryBatch: vi.fn(async (tickers: string[]) =>
    Object.fromEntries(tickers.map((ticker) => [ticker, [{ date: "2026-12-22", close: 1 }]])),
  ),
}));

afterEach(() => void vi.useRealTimers());

test("histories are asked for once in ten minutes, each security by itself", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const asked = vi.mocked(fetchHistoryBatch).mock.calls;
  await readHistories(["A", "B"], "1mo");
  expect(Object.keys(await readHistories(["B", "C"], "1mo"))).toEqual(["B", "C"]);
  await readHistories(["B"], "1y");
  // An entry goes once its age reaches the limit, so exactly ten minutes is already too old and B
  // is asked for again.
  vi.advanceTimersByTime(10 * 60_000);
  await readHistories(["B"], "1mo");
  expect(asked.map(([tickers, period]) => [tickers, period])).toEqual([
    [["A", "B"], "1mo"],
    [["C"], "1mo"],
    [["B"], "1y"],
    [["B"], "1mo"],
  ]);
});
