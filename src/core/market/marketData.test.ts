/*
 * Exercises the market data functions against a spied relay and, for the phone, a fake native
 * bridge placed on `globalThis`. Both relay spies reject unless a test prepares an answer, so an
 * unplanned request shows up as the error "not expected" or as missing data. The cases cover
 * splitting into chunks, translation between our tickers and the service's symbols, the retry
 * after a refusal, and what survives when one of the two sources fails.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { NativeBridge } from "../../platform/nativeBridge";
import { RelayError, relay } from "../../platform/relayClient";
import {
  fetchFundamentals,
  fetchFxRates,
  fetchHistory,
  fetchListings,
  fetchQuotes,
  fetchTickerInfo,
  fetchTickerInfoBatch,
  searchTickers,
} from "./marketData";

/**
 * The spies replace methods on the shared `relay` object, so the code under test meets them
 * without any module being mocked.
 */
const get = vi.spyOn(relay, "get");
const post = vi.spyOn(relay, "post");
const logged = vi.spyOn(console, "error");
const warned = vi.spyOn(console, "warn");

beforeEach(() => {
  // The reset also drops answers queued with `Once` that an earlier test left unused.
  for (const spy of [get, post]) spy.mockReset().mockRejectedValue(new Error("not expected"));
  for (const spy of [logged, warned]) spy.mockReset().mockReturnValue();
});

// The retry test installs fake timers; left in place, they would stall any later test that waits
// on a real one.
afterEach(() => vi.useRealTimers());

const bridgeHolder = globalThis as { kvnNative?: Partial<NativeBridge> };

function onPhone(request: NativeBridge["http"]["request"]) {
  bridgeHolder.kvnNative = { isNativePlatform: () => true, http: { request } };
}

// With the bridge left behind, the tests that expect relay calls would take the phone's path.
afterEach(() => {
  delete bridgeHolder.kvnNative;
});

describe("quotes over the relay", () => {
  // At 50 per request these make three chunks: T0 to T49, T50 to T99 and T100 to T119.
  const tickers = Array.from({ length: 120 }, (_, index) => `T${index}`);

  /** Answers each chunk with its own time and rate; `failing` names a ticker of the one that fails. */
  function answerQuotes(failing?: string) {
    get.mockImplementation(async (_path, options) => {
      const symbols = options?.query?.tickers?.split(",") ?? [];
      if (failing && symbols.includes(failing)) throw new Error("down");
      // The first chunk gets the latest time, so an answer that simply kept the last chunk's time
      // would show 10:03 and fail.
      const minute = symbols[0] === "T0" ? "05" : "03";
      return {
        quotes: Object.fromEntries(symbols.map((symbol) => [symbol, { ticker: symbol, prix: 1 }])),
        fxRates: { USD: symbols.length },
        timestamp: `2026-03-02T10:${minute}:00Z`,
      };
    });
  }

  test("come in chunks, and a later one that fails leaves its tickers unresolved", async () => {
    answerQuotes("T60");
    const answer = await fetchQuotes(tickers);
    expect(get.mock.calls.map(([, options]) => options?.query?.tickers?.split(",").length)).toEqual(
      [50, 50, 20],
    );
    // T60 sits in the second chunk, so 120 - 50 = 70 quotes remain, and T50 to T99 are all
    // unresolved though only one of them was the trigger.
    expect(Object.keys(answer.quotes)).toHaveLength(70);
    expect(answer.unresolved).toEqual(tickers.slice(50, 100));
    // The rate 50 is the size of the first chunk; 20 would mean that the last chunk had
    // overwritten its rates.
    expect(answer).toMatchObject({ fxRates: { USD: 50 }, timestamp: "2026-03-02T10:05:00Z" });
  });

  test("the failure of the first chunk is the whole call's, and nothing else is asked", async () => {
    answerQuotes("T0");
    await expect(fetchQuotes(tickers)).rejects.toThrow("down");
    // The first chunk goes out alone, and the other two wait for its success.
    expect(get).toHaveBeenCalledTimes(1);
  });

  test("aliased tickers come back under their own name, each of them", async () => {
    answerQuotes();
    const { quotes, unresolved } = await fetchQuotes(["HSLV", "HSLV.V", "TTE.PA"]);
    // HSLV and HSLV.V share the symbol HSLV.TO, which is asked for once and then handed back under
    // both names.
    expect(get.mock.calls[0]?.[1]?.query).toEqual({ tickers: "HSLV.TO,TTE.PA" });
    expect(Object.values(quotes).map((quote) => quote.ticker)).toEqual([
      "HSLV",
      "HSLV.V",
      "TTE.PA",
    ]);
    // The field is left out, not empty, when every ticker got its quote.
    expect(unresolved).toBeUndefined();
  });

  test("no ticker, no request", async () => {
    expect(await fetchQuotes([])).toMatchObject({ quotes: {}, fxRates: {} });
    expect(get).not.toHaveBeenCalled();
  });
});

// Waits are held between 0 and 30 seconds: 120 is cut to 30, -3 is raised to 0, and a date or a
// missing header counts as 30.
test.each([
  ["5", 5],
  ["120", 30],
  ["Wed, 04 Mar 2026 10:00:00 GMT", 30],
  [undefined, 30],
  ["0", 0],
  ["-3", 0],
])("a history refused with retry-after %s is asked again after %d s", async (header, seconds) => {
  vi.useFakeTimers();
  const headers: Record<string, string> = header === undefined ? {} : { "retry-after": header };
  const refused = new RelayError("limited", "/quotes/history/DML.TO", "status", 429, headers);
  get.mockRejectedValueOnce(refused).mockResolvedValueOnce({ ticker: "DML.TO", history: [] });
  const answer = fetchHistory("DNN", "1y");
  // Stops one millisecond short of the wait: for 5 s that is 4999 ms with one request made. A wait
  // of 0 s is already over here, hence two requests.
  await vi.advanceTimersByTimeAsync(Math.max(0, seconds * 1000 - 1));
  expect(get).toHaveBeenCalledTimes(seconds > 0 ? 1 : 2);
  await vi.advanceTimersByTimeAsync(1);
  expect(await answer).toEqual({ ticker: "DNN", history: [] });
  // The second request repeats the first, symbol and period included, while the answer carries DNN
  // again.
  expect(get.mock.calls[1]).toEqual(["/quotes/history/DML.TO", { query: { period: "1y" } }]);
});

describe("search", () => {
  test("metals and crypto assets come first, and once", async () => {
    const row = (ticker: string) => ({ ticker, nom: ticker, exchange: "CCC", type: "X" });
    get.mockResolvedValue({ results: [row("BTC-USD"), row("BTCE.DE")] });
    const { results, query, rewrites } = await searchTickers(" btc ");
    // The relay returns BTC-USD too, but the local row wins, as its type CRYPTO shows, and the
    // relay's duplicate is dropped.
    expect(results.map(({ ticker, type }) => [ticker, type])).toEqual([
      ["BTC-USD", "CRYPTO"],
      ["BTCE.DE", "X"],
    ]);
    // The relay's answer has neither field, so the trimmed question and an empty list fill in.
    expect({ query, rewrites }).toEqual({ query: "btc", rewrites: [] });
  });

  test("blanks ask nothing", async () => {
    expect(await searchTickers("  ")).toEqual({ results: [], query: "", rewrites: [] });
    expect(get).not.toHaveBeenCalled();
  });
});

test("listings that came before the relay failed are kept, the others are missing", async () => {
  const isins = Array.from({ length: 60 }, (_, index) => `IE00000000${10 + index}`);
  // Only the first 50 are answered; the request for the other ten meets the default rejection,
  // which is logged and not raised.
  post.mockImplementationOnce(async (_path, body) => ({
    listings: Object.fromEntries((body as { isins: string[] }).isins.map((isin) => [isin, []])),
  }));
  expect([...(await fetchListings(isins)).keys()]).toEqual(isins.slice(0, 50));
  expect(warned).toHaveBeenCalledTimes(1);
});

describe("on the phone", () => {
  const silent = async () => {
    throw new Error("no network");
  };

  test("the relay steps in when the finance data service gives nothing", async () => {
    onPhone(silent);
    // The row has no ticker of its own, so the one expected below must have been added from the
    // question.
    get.mockResolvedValueOnce({ quotes: { A: { prix: 2 } }, fxRates: {}, timestamp: "" });
    expect((await fetchQuotes(["A"])).quotes.A).toEqual({ ticker: "A", prix: 2 });
    expect(warned.mock.calls[0]?.[0]).toBe("[fetchQuotes] natif KO, fallback backend:");

    // Here the service does answer, but without a row, and that must lead to the relay as well.
    onPhone(async ({ url }) => ({
      status: 200,
      headers: {},
      data: url.endsWith("getcrumb") ? "crumb" : { quoteResponse: { result: [] } },
    }));
    get.mockResolvedValueOnce({ ticker: "A", nom: "Known to the relay" });
    expect(await fetchTickerInfo("A")).toMatchObject({ nom: "Known to the relay" });
  });

  test.each([/Chrome/, /^Mozilla\/5.0$/])(
    "the service may refuse names like %s",
    async (refused) => {
      onPhone(async ({ url, headers }) => {
        // A request without the header counts as an empty name, which neither pattern refuses.
        if (refused.test(headers?.["User-Agent"] ?? ""))
          return { status: 429, data: "", headers: {} };
        const result = [{ symbol: "A", regularMarketPrice: 3 }];
        return {
          status: 200,
          headers: {},
          data: url.endsWith("getcrumb") ? "crumb" : { quoteResponse: { result } },
        };
      });
      // The relay would reject, so a price of 3 proves that a request under another name got
      // through to the service.
      expect((await fetchQuotes(["A"])).quotes.A?.prix).toBe(3);
    },
  );

  test("exchange rates that nobody gives aren't made up", async () => {
    onPhone(silent);
    // This is the relay spy's own error: the relay was asked after the phone failed, and its
    // failure reaches the caller.
    await expect(fetchFxRates()).rejects.toThrow("not expected");
  });

  test("a batch asks the relay only for what is missing", async () => {
    onPhone(async ({ url, params }) => ({
      status: 200,
      headers: {},
      data: url.endsWith("getcrumb")
        ? "crumb"
        : {
            quoteResponse: {
              result: params?.symbols === "NXE.TO" ? [{ symbol: "NXE.TO", shortName: "Nex" }] : [],
            },
          },
    }));
    post.mockResolvedValue({ results: { B: { ticker: "B" } } });
    const found = await fetchTickerInfoBatch(["NXE", "B"]);
    // NXE was found directly as NXE.TO, so only B is left. The slice leaves out the request
    // options.
    expect(post.mock.calls[0]?.slice(0, 2)).toEqual(["/quotes/info-batch", { tickers: ["B"] }]);
    expect(found).toMatchObject({ NXE: { ticker: "NXE", nom: "Nex" }, B: { ticker: "B" } });

    // When the relay fails too, the rows read directly are kept and B is simply absent.
    post.mockRejectedValue(new Error("down"));
    expect(Object.keys(await fetchTickerInfoBatch(["NXE", "B"]))).toEqual(["NXE"]);
  });

  test("histories never go to the relay", async () => {
    onPhone(silent);
    // The error of the direct read reaches the caller unchanged, since this path has no fallback.
    await expect(fetchHistory("A")).rejects.toThrow("no network");
    expect(get).not.toHaveBeenCalled();
  });
});

test("tickers without an answer are named: those of a failed chunk, and the relay's", async () => {
  post.mockImplementation(async (_path, body) => {
    const { tickers } = body as { tickers: string[] };
    // 100 tickers split into 90 and 10, so this fails the second chunk only.
    if (tickers.length < 90) throw new Error("down");
    // The first symbol, which stands for DNN, is reported as failed inside an answer that
    // otherwise succeeds.
    const found = Object.fromEntries(tickers.slice(1).map((ticker) => [ticker, { ticker }]));
    return { fundamentals: found, failed: tickers.slice(0, 1) };
  });
  const tickers = ["DNN", ...Array.from({ length: 99 }, (_, index) => `T${index}`)];
  const failed: string[] = [];
  const found = await fetchFundamentals(tickers, (missed) => failed.push(...missed));
  expect(Object.keys(found)).toHaveLength(89);
  // DNN comes back translated from its symbol, followed by the ten tickers of the failed chunk,
  // T89 to T98.
  expect(failed).toEqual(["DNN", ...tickers.slice(90)]);
});
