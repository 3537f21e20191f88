/*
 * Drives the portfolio store from load to reset against an in-memory browser storage and a mocked
 * market service, checking both what the store holds in memory and what lies on the disk. A
 * typical case puts documents on the disk, opens a fresh store over them, calls its actions and
 * compares the two sides. Failures are played by cutting one document off and reconnecting it
 * later; other windows are played by writing to the disk directly and then announcing the change.
 * The journal store is shared by all cases, so it is emptied before each one.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { cutOff, installLocalStorage, tellForeignChange } from "../../testing/browserStorage";
import * as entries from "../../testing/entries";
import { position } from "../../testing/positions";
import { dayKey } from "../format/calendar";
import { transactionStore } from "../journal/transactionStore";
import type { QuotesAnswer, TickerInfo } from "../market/records";
import { toDataServiceTicker } from "../market/symbols";
import { FX_SNAPSHOT } from "../reference/currencies";
import type { StorageKey } from "../storage/keys";
import { storage } from "../storage/storage";
import { withoutJournalOf } from "./entering/purgedJournal";
import { withSaid } from "./lines/saidOfLine";
import { createPortfolioStore, portfolioStore } from "./portfolioStore";
import type { Position } from "./records";

// The stores follow other windows from their first day on: the page must be there before them.
vi.hoisted(() => {
  // Static imports run before ordinary statements, so an assignment outside a hoisted callback
  // would come after the stores had already looked for the page.
  globalThis.window = new EventTarget() as never;
});

/**
 * Replaced before each test, so helpers must read this variable when they are called; an object
 * kept from an earlier test would show a disk that nobody writes to any more.
 */
let local = installLocalStorage();

/**
 * Hoisted because the mock factory below is lifted above the imports too and would otherwise reach
 * for this object before it exists.
 */
const market = vi.hoisted(() => ({
  fetchQuotes: vi.fn<(tickers: readonly string[]) => Promise<QuotesAnswer>>(),
  fetchFxRates: vi.fn(),
  fetchTickerInfo: vi.fn<(ticker: string) => Promise<TickerInfo>>(),
  fetchTickerInfoBatch:
    vi.fn<(tickers: readonly string[]) => Promise<Record<string, TickerInfo>>>(),
  searchTickers: vi.fn(),
  fetchFundamentals: vi.fn(async () => ({})),
  fetchListings: vi.fn(async () => new Map([["FR0000131104", ["BNP.PA"]]])),
}));
// The factory hands out the very object that the tests hold, so an answer set on it in the middle
// of a case applies to the store's next request.
vi.mock("../market/marketData", () => market);

/**
 * Told when a document couldn't be read. A write that fails after a good read rejects with
 * "unreachable" instead, so the two patterns tell which step went wrong.
 */
const UNREACHABLE = /backend KVN n'est pas accessible/;
const NOW = "2026-03-05T10:00:00.000Z";
/**
 * A negative number gives a moment ahead of the clock: 10 is 09:50, while -60 is 11:00 on the same
 * day.
 */
const minutesAgo = (minutes: number) => new Date(Date.parse(NOW) - minutes * 60_000).toISOString();

/**
 * The given fields are spread last, so a case may move the line to another account or replace its
 * cost of 100.
 */
function line(ticker: string, fields: Partial<Position> = {}): Position {
  const inAccount = { compte: "CTO", compteId: "cto-default" } as const;
  return position({ ticker, nom: ticker, prixRevient: 100, ...inAccount, ...fields });
}

/**
 * The price is the only value that varies. The time is always that of the frozen clock, so a quote
 * made here counts as taken now unless the case replaces its timestamp.
 */
function quote(ticker: string, prix: number) {
  const timestamp = NOW;
  return {
    ticker,
    prix,
    devise: "EUR",
    variation: 0,
    variationPct: 0,
    marketState: "CLOSED",
    timestamp,
  };
}

/**
 * Its dollar rate of 0.9 differs on purpose from the 0.8 that the separate rate request gives, so
 * an expected rate shows which of the two requests it came from. The extra fields come last and
 * may replace the rates or add unresolved tickers.
 */
function answer(prices: Record<string, number>, fields: Partial<QuotesAnswer> = {}): QuotesAnswer {
  const quotes = Object.entries(prices).map(([ticker, prix]) => [ticker, quote(ticker, prix)]);
  return {
    quotes: Object.fromEntries(quotes),
    fxRates: { EUR: 1, USD: 0.9 },
    timestamp: NOW,
    ...fields,
  };
}

/**
 * The id is made from the ticker alone, so two purchases of one ticker in the same test would
 * share it, even in different accounts.
 */
const buy = (ticker: string, accountId = "cto-default") =>
  entries.buy(5, 50, { id: `buy-${ticker}`, ticker, accountId });

/** A store over what lies on the disk, loaded. Nothing is refreshed unless the case asks for it. */
async function openStore(positions: Position[] = [], settings: object = {}) {
  // Without positions nothing is put here, so a portfolio document that the case wrote beforehand
  // stays as it is, and otherwise there is none at all.
  if (positions.length > 0) local.putDocument("portfolio", { positions });
  // This replaces the whole settings document, so stored settings must be passed as an argument,
  // not written beforehand. They are spread last and can turn the launch refresh on again.
  local.putDocument("settings", { autoUpdateAuLancement: false, ...settings });
  const store = createPortfolioStore();
  await store.getState().init();
  return store;
}

const stored = (key: StorageKey) => local.document(key);
/**
 * Reads the disk and not the store, in stored order, so it also proves that a change was saved. It
 * throws when no portfolio has been written yet.
 */
const storedTickers = () =>
  (stored("portfolio").positions as Position[]).map(({ ticker }) => ticker);

beforeEach(async () => {
  // Only the date is frozen. Timers stay real, because the polling of waitFor and the setTimeout
  // further down would otherwise never move on.
  vi.useFakeTimers({ now: new Date(NOW), toFake: ["Date"] });
  for (const level of ["info", "warn", "error"] as const)
    vi.spyOn(console, level).mockReturnValue();
  local = installLocalStorage();
  // The journal store lives as long as the module, so entries of the previous test would still
  // count as holdings. It is emptied after the new storage is in place, so that the clearing lands
  // on the disk this test will read.
  await transactionStore.getState().clearAll();
  // Clears the calls as well as the answers; a leftover call would spoil the cases that count
  // requests. The usual answers are then given again below.
  for (const request of Object.values(market)) request.mockReset();
  // Every ticker asked for is worth 110, which differs from the cost of 100 and from the 105 that
  // some cases store, so a price tells where it came from.
  market.fetchQuotes.mockImplementation(async (tickers) =>
    answer(Object.fromEntries(tickers.map((ticker) => [ticker, 110]))),
  );
  market.fetchFxRates.mockResolvedValue({ EUR: 1, USD: 0.8 });
  market.fetchTickerInfoBatch.mockResolvedValue({});
});

// Restoring also takes off the spy that one case puts on the shared storage object, which would
// otherwise hold up later tests.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe("start-up", () => {
  test("an empty device starts with built-in rates, its default holder and nothing written", async () => {
    const store = createPortfolioStore();
    await store.getState().init();
    expect(store.getState()).toMatchObject({
      hydrated: true,
      _settingsLoaded: true,
      positions: [],
      accounts: [],
      titulaires: [{ id: "moi" }],
      quotes: {},
      fxRates: FX_SNAPSHOT,
      lastUpdate: null,
    });
    expect(stored("portfolio")).toBeNull();
  });

  test("a repaired document is written back once", async () => {
    await openStore([line("AAPL")]);
    expect(stored("portfolio").accounts).toMatchObject([{ id: "cto-default", ownerId: "moi" }]);
    // Watched only from here on: the first load had to add the missing account and save it, and
    // the second load must find nothing left to repair.
    local.onWrite = vi.fn();
    await createPortfolioStore().getState().init();
    expect(local.onWrite).not.toHaveBeenCalled();
  });

  test("a cost that is stored as a quote is none", async () => {
    // This entry carries the line's own cost of 100 and the timestamp of the built-in rates, and
    // loading drops it. The MSFT entry, at 105 and dated now, stays although no line holds MSFT.
    const made = { ...quote("AAPL", 100), timestamp: FX_SNAPSHOT.timestamp };
    const quotes = { AAPL: made, MSFT: quote("MSFT", 105) };
    local.putDocument("history", { quotes, fxRates: null, lastUpdate: minutesAgo(1) });
    const store = await openStore([line("AAPL")]);
    expect(Object.keys(store.getState().quotes)).toEqual(["MSFT"]);
  });

  // With no window set, 10 minutes still count as fresh and 20 do not. A last update in the future
  // counts as old, since otherwise a clock set back would hold off the refresh for as long as the
  // difference lasts.
  test.each([
    { name: "fresh quotes", minutes: 10, settings: {}, isRefreshed: false },
    { name: "old quotes", minutes: 20, settings: {}, isRefreshed: true },
    { name: "quotes of a clock since set back", minutes: -60, settings: {}, isRefreshed: true },
    {
      name: "a window of 0",
      minutes: 1,
      settings: { quotesCacheFreshMinutes: 0 },
      isRefreshed: true,
    },
    {
      name: "the setting off",
      minutes: 99,
      settings: { autoUpdateAuLancement: false },
      isRefreshed: false,
    },
  ])(
    "with $name the launch refreshes: $isRefreshed",
    async ({ minutes, settings, isRefreshed }) => {
      const quotes = { AAPL: quote("AAPL", 105) };
      local.putDocument("history", { quotes, fxRates: null, lastUpdate: minutesAgo(minutes) });
      const store = await openStore([line("AAPL")], { autoUpdateAuLancement: true, ...settings });
      // Loading returns before the launch refresh is over, so the test waits for the flag and then
      // lets one more turn of the event loop pass. Without that turn, a refresh that started late
      // could slip by the cases that expect none.
      await vi.waitFor(() => expect(store.getState().backgroundRefreshing).toBe(false));
      await new Promise((resolve) => setTimeout(resolve));
      expect(market.fetchQuotes).toHaveBeenCalledTimes(isRefreshed ? 1 : 0);
      // 105 is the stored price and 110 the one the mocked service gives, so this checks that the
      // answer reached the store and not just that a request went out.
      expect(store.getState().quotes.AAPL?.prix).toBe(isRefreshed ? 110 : 105);
    },
  );

  test("changes made while it loads are applied to what was stored", async () => {
    local.putDocument("portfolio", { positions: [line("AAPL")] });
    const store = createPortfolioStore();
    // Deliberately not awaited: the addition has to queue behind the load. Applied to the still
    // empty memory, it would save MSFT alone and lose AAPL.
    void store.getState().init();
    await store.getState().addPosition(line("MSFT"));
    expect(storedTickers()).toEqual(["AAPL", "MSFT"]);
  });
});

describe("a portfolio that can't be read", () => {
  test("is never written over, and every change says so", async () => {
    // Cut off before the store exists, so it is the very first read that fails and the store never
    // learns what the document holds.
    const reconnect = cutOff("portfolio");
    const store = createPortfolioStore();
    const actions = store.getState();
    await actions.init();
    expect(store.getState().error).toMatch(UNREACHABLE);
    await expect(actions.addPosition(line("AAPL"))).rejects.toThrow(UNREACHABLE);
    await expect(actions.addAccount({ type: "cto" })).rejects.toThrow(UNREACHABLE);
    await expect(actions.resetPortfolio()).rejects.toThrow(UNREACHABLE);
    // Unlike the three changes above, this one doesn't reject. The refusal shows only in the error
    // text and in the language, which stays "fr".
    await actions.updateSettings({ langue: "en" });
    expect(store.getState()).toMatchObject({
      positions: [],
      accounts: [],
      settings: { langue: "fr" },
    });
    expect(store.getState().error).toMatch(/^Impossible d'enregistrer/);
    expect([stored("portfolio"), stored("settings")]).toEqual([null, null]);
    reconnect();
    // No second init is needed, as the change itself reads the document first. AAPL appears once,
    // so the addition refused earlier was dropped and not kept for later.
    await actions.addPosition(line("AAPL"));
    expect(storedTickers()).toEqual(["AAPL"]);
  });

  test("is read with all that waited for it as soon as it can be", async () => {
    local.putDocument("portfolio", { positions: [line("AAPL")] });
    local.putDocument("settings", { langue: "en", autoUpdateAuLancement: false });
    const reconnect = cutOff("portfolio");
    const store = createPortfolioStore();
    await store.getState().init();
    reconnect();
    // Opening the document again is enough for the store to load by itself. The wait comes before
    // the second init, so that it can't be that call which did the work.
    await storage.tryUnopened();
    await vi.waitFor(() => expect(store.getState()._settingsLoaded).toBe(true));
    await store.getState().init();
    expect(store.getState()).toMatchObject({
      positions: [{ ticker: "AAPL" }],
      settings: { langue: "en" },
      error: null,
    });
  });

  test("unreadable settings are kept too, while the portfolio stays usable", async () => {
    local.putDocument("settings", { apiKeys: { gemini: "secret" } });
    const reconnect = cutOff("settings");
    const store = createPortfolioStore();
    // Resolves without having written anything: saving now would put a document without the stored
    // key in place of the one that couldn't be read.
    await store.getState().updateSettings({ langue: "en" });
    await store.getState().addPosition(line("AAPL"));
    expect(stored("settings")).toEqual({ apiKeys: { gemini: "secret" } });
    expect(storedTickers()).toEqual(["AAPL"]);
    reconnect();
    // The same change once the document is readable: it is merged into what was stored, so the key
    // survives beside the new language.
    await store.getState().updateSettings({ langue: "en" });
    expect(stored("settings")).toMatchObject({ apiKeys: { gemini: "secret" }, langue: "en" });
  });
});

test("a purchase in dollars isn't paid in at a built-in rate", async () => {
  const store = await openStore();
  market.fetchFxRates.mockRejectedValue(new Error("offline"));
  const bought = line("NVDA", { devise: "USD" });
  const add = () => store.getState().addPosition(bought, { isPaidIn: true });
  // The purchase must fail before the line is added. A line left behind would be doubled by the
  // second attempt, and its payment in euros would rest on a rate that isn't the market's.
  await expect(add()).rejects.toThrow("taux de change USD");
  expect(store.getState().positions).toEqual([]);
  market.fetchFxRates.mockResolvedValue({ EUR: 1, USD: 0.8 });
  await add();
  // 0.8 is the rate of the separate request; the answer with the quotes says 0.9. The line
  // therefore keeps the rate that was asked for its payment.
  expect(store.getState().positions).toMatchObject([{ ticker: "NVDA", eurRate: 0.8 }]);
});

test("what another window wrote is taken over before this one writes", async () => {
  const store = await openStore([line("AAPL")]);
  local.putDocument("portfolio", {
    ...stored("portfolio"),
    positions: [line("AAPL"), line("MSFT")],
  });
  // Putting the document changes the disk alone; this is what tells the store that its memory is
  // out of date. If it were ignored, the addition would save AAPL and NVDA and lose MSFT.
  tellForeignChange("portfolio");
  await store.getState().addPosition(line("NVDA"));
  expect(storedTickers()).toEqual(["AAPL", "MSFT", "NVDA"]);
});

test("a demonstration that another window ends gives the real quotes back here too", async () => {
  const { quotes, fxRates, timestamp } = answer({ AAPL: 150 });
  local.putDocument("history", { quotes, fxRates, lastUpdate: timestamp });
  const store = await openStore([line("AAPL")]);
  // Writes past the store and then announces the change, as another window would. The real quotes
  // stay in the history document, from where they must come back afterwards.
  const writeElsewhere = (isDemoMode: boolean) => {
    local.putDocument("portfolio", { positions: [line("AAPL")], isDemoMode });
    tellForeignChange("portfolio");
  };
  writeElsewhere(true);
  // No line or stored quote here names CCJ, so its presence shows that the demonstration's quotes
  // have taken over. Waiting for it keeps the second switch from overtaking the first.
  await vi.waitFor(() => expect(store.getState().quotes).toHaveProperty("CCJ"));
  writeElsewhere(false);
  await vi.waitFor(() => expect(store.getState().quotes).toEqual(quotes));
  expect(store.getState().fxRates).toEqual(fxRates);
});

test("what another window wrote is never overwritten while it can't be read", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const store = await openStore([line("AAPL")]);
  local.putDocument("portfolio", { ...stored("portfolio"), positions: [line("MSFT")] });
  // The order matters: the change is announced while the document is out of reach, so the store
  // knows that its memory is stale but can't learn the new content.
  const reconnect = cutOff("portfolio");
  tellForeignChange("portfolio");
  await expect(store.getState().addPosition(line("NVDA"))).rejects.toThrow(UNREACHABLE);
  reconnect();
  await store.getState().addPosition(line("NVDA"));
  // AAPL was removed by the other window and must not return from this one's memory, and NVDA
  // counts once although it was tried twice.
  expect(storedTickers()).toEqual(["MSFT", "NVDA"]);
});

test("a purchase goes on after the vault has locked while its quote was asked", async () => {
  const store = await openStore();
  // A placeholder for the type checker. The callback of a promise runs at once, so the real
  // function is in place before anyone calls it.
  let unlock = () => {};
  const opening = new Promise<void>((resolve) => {
    unlock = resolve;
  });
  vi.spyOn(storage, "whenWritable").mockReturnValue(opening);
  market.fetchQuotes.mockResolvedValue(answer({ NVDA: 120 }));
  const onAdded = vi.fn(); // the dialog writes the journal entries next
  const adding = store.getState().addPosition(line("NVDA")).then(onAdded);
  // The quote is in memory while the storage still waits, and that is the moment to check that the
  // addition hasn't finished. Checked any earlier, the next expectation would hold for no reason.
  await vi.waitFor(() => expect(store.getState().quotes.NVDA?.prix).toBe(120));
  expect(onAdded).not.toHaveBeenCalled();
  unlock();
  await adding;
  expect(stored("history").quotes).toHaveProperty("NVDA");
});

describe("settings", () => {
  test("follow the typing at once and lose a key given as undefined", async () => {
    const store = await openStore([], { formatLocale: "en-US" });
    const written = store
      .getState()
      .updateSettings({ ollamaUrl: "http://nas:11434", formatLocale: undefined });
    // Read before the write is awaited: an input field bound to this value would lag behind the
    // keys if memory followed only once the disk was done.
    expect(store.getState().settings.ollamaUrl).toBe("http://nas:11434");
    await written;
    expect(stored("settings")).toMatchObject({ ollamaUrl: "http://nas:11434" });
    expect(stored("settings")).not.toHaveProperty("formatLocale");
  });

  test("are as stored again once nothing of a quick typing could be written", async () => {
    const store = await openStore();
    const { settings, updateSettings } = store.getState();
    cutOff("settings");
    // Both changes start before either has failed. The second began from "h", so going back merely
    // to its own starting point would leave a value in memory that was never stored.
    const typed = ["h", "ht"].map((ollamaUrl) => updateSettings({ ollamaUrl }));
    for (const writing of typed) await expect(writing).rejects.toThrow("unreachable");
    expect(store.getState().settings).toEqual(settings);
  });
});

describe("refreshing quotes", () => {
  // AAPL is both a stored line and a journal holding but is asked once; TTE.PA is known from the
  // journal alone; the manual line is left out.
  test("asks stored lines and open holdings once, never what is valued by hand", async () => {
    await transactionStore.getState().bulkAdd([buy("AAPL"), buy("TTE.PA")]);
    const store = await openStore([line("AAPL"), line("manual:1", { valorisationManuelle: true })]);
    // Anything but a list means the whole portfolio, so the method can serve directly as a click
    // handler, which receives an event.
    await store.getState().refreshQuotes({ type: "click" });
    expect(market.fetchQuotes).toHaveBeenCalledWith(["AAPL", "TTE.PA"]);
    // A list narrows the request and never widens it: the manual line is dropped again, and so is
    // NVDA, which nobody holds.
    await store.getState().refreshQuotes(["manual:1", "TTE.PA", "NVDA"]);
    expect(market.fetchQuotes).toHaveBeenLastCalledWith(["TTE.PA"]);
    expect(stored("history")).toMatchObject({ lastUpdate: NOW, quotes: { AAPL: { prix: 110 } } });
  });

  test("a missing or worthless answer leaves the last quote and rate", async () => {
    const store = await openStore([line("AAPL"), line("MSFT"), line("NEVER")]);
    market.fetchQuotes.mockResolvedValue(answer({ AAPL: 110, MSFT: 120 }));
    await store.getState().refreshQuotes();
    // The franc is in no answer of the service, so it shows whether new rates are merged with the
    // known ones or put in their place.
    store.setState({ fxRates: { EUR: 1, USD: 0.8, CHF: 1.06 } });
    // A price of 0 isn't taken, so AAPL keeps 110, and MSFT keeps 120 without an answer. The count
    // of 1 comes from the unresolved list: NEVER, merely absent from the answer, doesn't add to
    // it.
    market.fetchQuotes.mockResolvedValue(answer({ AAPL: 0 }, { unresolved: ["MSFT"] }));
    await store.getState().refreshQuotes();
    expect(store.getState().quotes).not.toHaveProperty("NEVER"); // its cost is no quote
    expect(store.getState()).toMatchObject({
      quotes: { AAPL: { prix: 110 }, MSFT: { prix: 120 } },
      fxRates: { USD: 0.9, CHF: 1.06 },
      quotesUnresolved: 1,
      loading: false,
    });
  });

  test("a failure is told and changes no value", async () => {
    const store = await openStore([line("AAPL")]);
    // An Error gives its own message to the user; a thrown value of another kind has none and
    // falls back to the general text.
    market.fetchQuotes.mockRejectedValueOnce(new Error("hors ligne")).mockRejectedValueOnce("?");
    await store.getState().refreshQuotes();
    expect(store.getState()).toMatchObject({
      error: "hors ligne",
      loading: false,
    });
    expect(store.getState().quotes).toEqual({});
    await store.getState().refreshQuotes();
    expect(store.getState().error).toBe("Erreur récupération cours");
  });

  test("an empty portfolio only asks the exchange rates, and knows them at the next start", async () => {
    const store = await openStore();
    await store.getState().refreshQuotes();
    expect(market.fetchQuotes).not.toHaveBeenCalled();
    // The rates are kept and stored, but the last update stays null, as no quote was fetched.
    expect(store.getState()).toMatchObject({ fxRates: { USD: 0.8 }, lastUpdate: null });
    const next = createPortfolioStore();
    await next.getState().init();
    expect(next.getState()).toMatchObject({ fxRates: { USD: 0.8 }, lastUpdate: null });
  });

  test("an answer that comes in the demonstration is dropped, and none is asked there", async () => {
    const store = await openStore([line("AAPL")]);
    let respond = (_: QuotesAnswer) => {};
    market.fetchQuotes.mockReturnValueOnce(
      new Promise((resolve) => {
        respond = resolve;
      }),
    );
    const refresh = store.getState().refreshQuotes();
    // The request must be under way before the mode changes, or the refresh would see the
    // demonstration and ask nothing, leaving no late answer to drop.
    await vi.waitFor(() => expect(store.getState().loading).toBe(true));
    store.setState({ isDemoMode: true });
    respond(answer({ AAPL: 500 }));
    await refresh;
    // Dropping the answer must still end the loading state, or the display would wait for good.
    expect(store.getState().loading).toBe(false);
    expect(store.getState().quotes).toEqual({});
    await store.getState().refreshQuotes();
    await store.getState().addPosition(line("MSFT"));
    // The one call is the dropped request from before the switch: neither the refresh nor the new
    // line asked for anything in the demonstration.
    expect(market.fetchQuotes).toHaveBeenCalledTimes(1);
  });

  test("a cache that couldn't be read isn't replaced", async () => {
    const history = { quotes: { DEAD: quote("DEAD", 3) }, fxRates: null, lastUpdate: NOW };
    local.putDocument("history", history);
    const reconnect = cutOff("history");
    const store = createPortfolioStore();
    await store.getState().init();
    expect(store.getState().error).toMatch(UNREACHABLE);
    reconnect();
    await store.getState().addPosition(line("AAPL"));
    // Adding AAPL would normally store its quote, but this cache was never read, so saving would
    // wipe out DEAD. Only the explicit clearing below may remove it.
    expect(stored("history")).toEqual(history);
    await store.getState().clearQuotesCache();
    expect(stored("history")).toBeNull();
  });
});

test("the discovery records known sectors and keeps what changed while it asked", async () => {
  const store = await openStore([line("A")]);
  // "autre" counts as not yet known, so STALE and ODD are asked again while KNOWN is not; the
  // empty ticker is filtered out.
  store.setState({ tickerSectors: { KNOWN: "or", STALE: "autre", ODD: "autre" } });
  market.fetchTickerInfoBatch.mockImplementation(async () => {
    // Written while the request runs. A result based on the sectors read beforehand would lose
    // LATER.
    store.setState({ tickerSectors: { ...store.getState().tickerSectors, LATER: "sante" } });
    const info = (secteur: string) => ({ secteur }) as TickerInfo;
    return { A: info("energie"), STALE: info("autre"), ODD: info("n'importe quoi") };
  });
  await store.getState().discoverTickerSectors(["A", "KNOWN", "STALE", "ODD", ""]);
  expect(market.fetchTickerInfoBatch).toHaveBeenCalledWith(["A", "STALE", "ODD"]);
  // STALE and ODD disappear: "autre" and an unrecognised sector are not recorded, and their former
  // entries go as well, so they can be asked again another time.
  expect(stored("portfolio").tickerSectors).toEqual({ KNOWN: "or", LATER: "sante", A: "energie" });
});

describe("lines", () => {
  test("a new line is stored even when its quote can't be had", async () => {
    const store = await openStore();
    market.fetchQuotes.mockRejectedValue(new Error("offline"));
    await store.getState().addPosition(line("AAPL"));
    expect(storedTickers()).toEqual(["AAPL"]);
    expect(store.getState().error).toBeNull();
    // A missing quote is forgiven, a failed save is not: the caller must learn that the line isn't
    // on the disk.
    cutOff("portfolio");
    await expect(store.getState().addPosition(line("MSFT"))).rejects.toThrow("unreachable");
  });

  test("a line, an account or a holder that couldn't be saved counts once when tried again", async () => {
    const store = await openStore([line("AAPL")]);
    const { addPosition, addAccount, addTitulaire } = store.getState();
    const { accounts, titulaires } = store.getState();
    const additions = [
      () => addPosition(line("AAPL")),
      () => addAccount({ type: "cto", label: "Second" }),
      () => addTitulaire("Léa"),
    ];
    // Each addition fails once and is then repeated. Were the first attempt left in memory, the
    // second would add to it.
    for (const add of additions) {
      const reconnect = cutOff("portfolio");
      await expect(add()).rejects.toThrow("unreachable");
      reconnect();
      await add();
    }
    // The stored line and the added one hold 10 each, which makes 20; a failed attempt still in
    // memory would make it 30.
    expect(store.getState().positions).toMatchObject([{ ticker: "AAPL", quantite: 20 }]);
    expect(store.getState().accounts).toHaveLength(accounts.length + 1);
    expect(store.getState().titulaires).toHaveLength(titulaires.length + 1);
  });

  test("two changes at once leave memory together when neither could be saved", async () => {
    const store = await openStore([line("AAPL")]);
    const { titulaires, updateStopLoss, addTitulaire } = store.getState();
    cutOff("portfolio");
    // All three start together, each building on the one before. Undoing them one by one to the
    // state each had found could bring back a holder that was never saved, so all must go.
    const outcomes = await Promise.allSettled([
      updateStopLoss("AAPL", "CTO", 90),
      addTitulaire("Léa"),
      addTitulaire("Tom"),
    ]);
    expect(outcomes.map(({ status }) => status)).toEqual(Array(3).fill("rejected"));
    expect(store.getState()).toMatchObject({ titulaires, positions: [{ stopLoss: null }] });
    expect(store.getState().titulaires).toHaveLength(titulaires.length);
  });

  test("changes by ticker stay in their account and create a missing line", async () => {
    const store = await openStore([line("AAPL"), line("AAPL", { compteId: "b" })]);
    await store.getState().updatePosition("AAPL", "CTO", { notes: "x" }, "b");
    await store.getState().updateStopLoss("AAPL", "CTO", 80, "cto-default");
    // There is no NVDA line to change, so one is created in account "b" with a quantity and cost
    // of 0 and the stop that was given.
    await store.getState().updatePosition("NVDA", "CTO", { stopLoss: 9 }, "b");
    expect(store.getState().positions).toMatchObject([
      line("AAPL", { stopLoss: 80 }),
      line("AAPL", { compteId: "b", notes: "x" }),
      line("NVDA", { compteId: "b", stopLoss: 9, quantite: 0, prixRevient: 0 }),
    ]);
  });

  test("changes by id touch that line alone; an unknown id writes nothing", async () => {
    // A change may also be a function that receives the line and returns the new one, here by
    // stating a quantity as of today.
    const held = (quantite: number) => (one: Position) =>
      withSaid(one, { date: dayKey(new Date()), quantite });
    const store = await openStore([line("AAPL"), line("AAPL", { id: "second" })]);
    await store.getState().updatePositionById("second", held(1));
    // Both lines share ticker and account, and a change by ticker takes the first that matches.
    // The second keeps its 1, and removal below follows the same rule.
    await store.getState().updatePosition("AAPL", "CTO", held(2));
    expect(store.getState().positions.map(({ quantite }) => quantite)).toEqual([2, 1]);
    await store.getState().removePosition("AAPL", "CTO");
    expect(store.getState().positions.map(({ id }) => id)).toEqual(["second"]);
    local.onWrite = vi.fn();
    await store.getState().updatePositionById("gone", held(1));
    expect(local.onWrite).not.toHaveBeenCalled();
  });

  test("a line that the journal would bring back isn't removed", async () => {
    // The MSFT purchase belongs to account "b" while the MSFT line is in the default one, so the
    // journal wouldn't bring that line back and it may go.
    await transactionStore.getState().bulkAdd([buy("AAPL"), buy("MSFT", "b")]);
    const store = await openStore([line("AAPL"), line("MSFT")]);
    const refusal = await store.getState().removePosition("AAPL", "CTO");
    expect(refusal).toMatchObject({ ok: false, txCount: 1 });
    expect(!refusal.ok && refusal.error).toMatch(
      /^Cette position est liée à 1 transaction dans votre journal/,
    );
    expect(await store.getState().removePosition("MSFT", "CTO")).toEqual({ ok: true });
    expect(storedTickers()).toEqual(["AAPL"]);
  });

  test("purging an account takes its lines and its journal, no others", async () => {
    await transactionStore.getState().bulkAdd([buy("AAPL"), buy("MSFT", "b")]);
    const store = await openStore([line("AAPL"), line("MSFT", { compteId: "b" })]);
    expect(await store.getState().purgeAccount("b")).toEqual({
      positionsRemoved: 1,
      transactionsRemoved: 1,
    });
    expect(storedTickers()).toEqual(["AAPL"]);
    // The account is already empty, so clearing it again must report 0 and leave the disk alone.
    local.onWrite = vi.fn();
    expect(await store.getState().clearAllPositionsForAccount("b")).toBe(0);
    expect(local.onWrite).not.toHaveBeenCalled();
  });

  test("purging a journal leaves a position that was added there, with all that names it", async () => {
    const named = { isin: "US5949181045", isListed: true };
    // This entry is marked as a position, so it outlives the purge: it comes back as a line, with
    // the ISIN and listing mark it carried.
    await transactionStore.getState().bulkAdd([{ ...buy("MSFT"), ...named, isPosition: true }]);
    const store = await openStore();
    const purged = new Set(["cto-default"]);
    const left = withoutJournalOf(purged, store.getState(), transactionStore.getState());
    expect(left.positions).toMatchObject([{ ticker: "MSFT", ...named }]);
  });

  test("a snapshot joins the lines that were added while its symbols were searched", async () => {
    const store = await openStore([line("AAPL")]);
    // The line is added in the middle of the search. NVDA must then stand before the snapshot's
    // lines, which join the portfolio as it is when the search ends.
    market.searchTickers.mockImplementation(async () => {
      await store.getState().addPosition(line("NVDA"));
      return {
        results: [{ ticker: "TTE.PA", nom: "TotalEnergies" }],
        rewrites: [{ reason: "isin_to_yahoo", from: "FR0000120271", to: "TTE.PA" }],
      };
    });
    await store
      .getState()
      .bulkAddPositions([line("FR0000120271"), line("VOD.L", { devise: "GBp" })]);
    expect(storedTickers()).toEqual(["AAPL", "NVDA", "TTE.PA", "VOD.L"]);
    // The cost of 100 was in pence, so it becomes 100 / 100 = 1 pound together with the change of
    // currency.
    expect(store.getState().positions.at(-1)).toMatchObject({ devise: "GBP", prixRevient: 1 });
    expect(store.getState().quotes["TTE.PA"]?.prix).toBe(110);
  });
});

describe("correcting a ticker", () => {
  const info: TickerInfo = {
    ticker: "RMS.PA",
    nom: "Hermès",
    devise: "EUR",
    bourse: "EURONEXT",
    type: "ACTION",
    secteur: "autre",
  };

  test("keeps what was edited meanwhile and puts the line at the end", async () => {
    // The service will answer "autre" for the sector, which says nothing, so the line's own
    // "industrie" must outlast the correction.
    const store = await openStore([line("FR0000052292", { secteur: "industrie" }), line("AAPL")]);
    // The stop is set while the service is being asked. A line copied before the request would
    // come back without it.
    market.fetchTickerInfo.mockImplementation(async () => {
      await store.getState().updateStopLoss("FR0000052292", "CTO", 80);
      return info;
    });
    expect(await store.getState().remapPositionTicker("fr0000052292", " rms.pa ", "CTO")).toBe(
      "RMS.PA",
    );
    expect(store.getState().positions.at(-1)).toMatchObject(
      line("RMS.PA", { nom: "Hermès", bourse: "EURONEXT", secteur: "industrie", stopLoss: 80 }),
    );
  });

  test("keeps the worth of the cost when the currency changes, and forgets the former ISIN", async () => {
    const store = await openStore([line("APL", { stopLoss: 90, isin: "FR0000131104" })]);
    store.setState({ fxRates: { EUR: 1, USD: 0.8 } });
    market.fetchTickerInfo.mockResolvedValue({ ...info, devise: "USD" });
    await store.getState().remapPositionTicker("APL", "AAPL", "CTO");
    // The cost of 100 euros at 0.8 euro per dollar is 100 / 0.8 = 125 dollars, and the stop
    // follows with 90 / 0.8 = 112.5. Changing only the currency would alter what was paid.
    expect(store.getState().positions[0]).toMatchObject({
      devise: "USD",
      prixRevient: 125,
      stopLoss: 112.5,
      isListed: true,
    });
    expect(store.getState().positions[0]).not.toHaveProperty("isin");
  });

  // Tickers are trimmed and put in capitals before they are compared, so "aapl" finds the line
  // with a journal entry, a blank counts as empty and "nvda" as unchanged. Only the last case gets
  // as far as the service, whose own message is added as the detail.
  test.each([
    { ticker: "aapl", to: "MSFT", message: /transactions sont attachées/ },
    { ticker: "GONE", to: "MSFT", message: "Position introuvable pour GONE." },
    { ticker: "NVDA", to: " ", message: "Nouveau ticker vide." },
    { ticker: "NVDA", to: "nvda", message: "Le nouveau ticker est identique à l'actuel." },
    { ticker: "NVDA", to: "X", message: /ne reconnaît pas le ticker « X ».*Détail : 404$/ },
  ])("from $ticker to '$to' is refused", async ({ ticker, to, message }) => {
    await transactionStore.getState().addTransaction(buy("AAPL"));
    const store = await openStore([line("AAPL"), line("NVDA")]);
    await store.getState().refreshQuotes();
    market.fetchTickerInfo.mockRejectedValue(new Error("404"));
    await expect(store.getState().remapPositionTicker(ticker, to, "CTO")).rejects.toThrow(message);
    expect(store.getState().positions).toHaveLength(2);
  });
});

describe("a security that the journal knows by its ISIN", () => {
  const ISIN = "FR0000120271";
  const info = { ticker: "TTE.PA", nom: "TotalEnergies" } as TickerInfo;

  test("is asked for under the symbol that the user names, and keeps its entries", async () => {
    await transactionStore.getState().addTransaction(buy(ISIN));
    // Used here for the settings it writes, which turn the launch refresh off. The shared store is
    // then loaded from the same disk.
    await openStore();
    await portfolioStore.getState().init();
    market.fetchTickerInfo.mockResolvedValue(info);
    await portfolioStore.getState().remapPositionTicker(ISIN, "tte.pa", "CTO");
    expect(stored("portfolio")).toMatchObject({
      marketSymbols: {},
      priceSymbols: { [ISIN]: "TTE.PA" },
    });
    expect(toDataServiceTicker(ISIN)).toBe("TTE.PA");
    // The price was asked for under TTE.PA but is filed under the ISIN, the name that the journal
    // entries keep.
    expect(portfolioStore.getState().quotes[ISIN]?.prix).toBe(110);
    expect(stored("transactions")).toMatchObject([{ ticker: ISIN }, { type: "FORM" }]);
  });

  test("gets its symbol after an import, which leaves the user's choice alone", async () => {
    const store = await openStore([line("HERMES INTL")]);
    // This ISIN already has a symbol, so it isn't searched again. LOREAL brings no ISIN to search
    // with, which leaves a single request for HERMES INTL.
    store.setState({ marketSymbols: { [ISIN]: "TTE.PA" } });
    market.searchTickers.mockImplementation(async (isin: string) => ({
      results: [{ ticker: "RMS.PA" }],
      rewrites: [{ reason: "isin_to_yahoo", from: isin, to: "RMS.PA" }],
    }));
    await store
      .getState()
      .findMarketSymbols([
        { ticker: ISIN },
        { ticker: "HERMES INTL", isin: "fr0000052292" },
        { ticker: "LOREAL" },
      ]);
    // The new symbol is filed under the ticker of the line, not under the ISIN that led to it.
    expect(stored("portfolio").marketSymbols).toEqual({
      [ISIN]: "TTE.PA",
      "HERMES INTL": "RMS.PA",
    });
    expect(market.searchTickers).toHaveBeenCalledTimes(1);
  });
});

describe("reset", () => {
  async function openFilledStore() {
    await transactionStore.getState().addTransaction(buy("AAPL"));
    local.putDocument("reconciliation", { templates: [1], months: [] });
    return openStore([line("AAPL")], { langue: "en" });
  }

  test("empties portfolio, quotes and journal, and the rest only when asked", async () => {
    const store = await openFilledStore();
    await store.getState().resetPortfolio();
    expect(store.getState()).toMatchObject({
      positions: [],
      accounts: [],
      quotes: {},
      fxRates: FX_SNAPSHOT,
    });
    expect(stored("history")).toBeNull();
    // The journal is left as an empty list, whereas the quotes document is removed altogether.
    expect(stored("transactions")).toEqual([]);
    expect(stored("settings")).toMatchObject({ langue: "en" });
    expect(stored("reconciliation")).not.toBeNull();
    await store.getState().resetPortfolio({ toutEffacer: true });
    expect(stored("reconciliation")).toBeNull();
  });

  test("is refused in the demonstration", async () => {
    const store = await openFilledStore();
    store.setState({ isDemoMode: true });
    await expect(store.getState().resetPortfolio()).rejects.toThrow(/impossible en mode démo/);
    // The refusal comes before anything is emptied, so the line is still there.
    expect(store.getState().positions).toHaveLength(1);
  });
});

test("the cash of an envelope is that of its default account", async () => {
  const store = await openStore([line("AAPL")]);
  // The amounts are given by envelope, yet each must end up in two places: the totals by envelope
  // and the account that loading made for the line. If only one were written, the two would
  // disagree.
  await store.getState().setLiquidites("CTO", 250);
  await store.getState().setApportsNets("CTO", 200);
  expect(stored("portfolio")).toMatchObject({
    liquidites: { CTO: 250 },
    apportsNets: { CTO: 200 },
    accounts: [{ liquidites: 250, apportsNets: 200 }],
  });
});
