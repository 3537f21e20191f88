/*
 * Checks which open questions a tax summary puts to the user, for which years, and what settles
 * them. The first group imports a small broker file into the real transaction store and follows
 * one unread row through answers, dismissal, storage and a later import. The others hand entries
 * to taxSummary directly or through readTold: a merger with money beside it, and days on which a
 * share is both sold and bought. The last goes through the store again, for a sale whose earlier
 * shares have no known purchase.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { dateOfManualEntry } from "../../core/journal/manualEntries";
import { placedInDay } from "../../core/journal/orderOfDay";
import type { MergerEntry, ToldEntry, TradeEntry } from "../../core/journal/records";
import { storedJournal } from "../../core/journal/storedJournal";
import { transactionStore } from "../../core/journal/transactionStore";
import { untoldHoldings } from "../../core/portfolio/holdings/untoldHoldings";
import { account } from "../../testing/accounts";
import { buy, merge, sell } from "../../testing/entries";
import { currentHoldings } from "../../testing/holdings";
import { importResult } from "../../testing/importResult";
import { readTold } from "../../testing/journals";
import { enter, remove, startWithEmptyAccount } from "../../testing/tellApplication";
import { createCollector, type DraftEntry, passedOver } from "../import/toolbox/collector";
import { taxSummaryDetailCsv } from "./detailCsv";
import { warningLines } from "./exportedWarnings";
import { taxBoxes, taxSummary } from "./taxSummary";

// Only the names that knownMarket gives are replaced; the rest of the market module stays real. It
// is imported inside the factory because vitest moves vi.mock above the imports, where a variable
// of this file wouldn't be ready yet.
vi.mock(import("../../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});

const AIR = { ticker: "AI.PA", isin: "FR0000120073", instrumentName: "Air Liquide" };

describe("rows that nobody could read", () => {
  beforeEach(() => startWithEmptyAccount("pea"));
  afterEach(() => vi.useRealTimers());

  const about = { date: "2023-05-04", isin: AIR.isin, instrumentName: AIR.instrumentName };
  // The key is the one that the understood version of the row gets below, so both readings stand
  // for the same row of the file.
  const unknown = passedOver("« OST 99 » est inconnu.", { ...about, key: "ref-9" });
  const readable: DraftEntry = {
    type: "CORRECTION",
    date: about.date,
    amountEur: 3,
    reason: "other",
  };

  /** The same file each time; a later version of the importer may understand the row. */
  function importFile({ accountId = "cto", isUnderstood = false } = {}) {
    const broker = { importerId: "degiro", displayName: "DEGIRO", accountId: "any" };
    const collector = createCollector(broker);
    const trade = { priceLocal: 10, deviseInstrument: "EUR", fxRate: 1 };
    collector.add(0, isUnderstood ? { entry: readable, key: "ref-9" } : unknown);
    collector.add(1, {
      entry: { type: "BUY", date: "2023-01-04", ...AIR, ...trade, quantity: 10, amountEur: -100 },
      key: "ref-1",
    });
    // This sale is why the unread row of 2023 also matters in 2025: four of the shares that it may
    // have touched are sold then. Nothing is sold in 2024, so that year stays without a question.
    collector.add(2, {
      entry: { type: "SELL", date: "2025-02-03", ...AIR, ...trade, quantity: 4, amountEur: 40 },
      key: "ref-2",
    });
    return importResult(collector.finish(3), accountId);
  }

  // Reads the store anew at each call, so that the same helper shows the state before and after a
  // step. A question that was set aside is still listed by the summary, hence the test of
  // isDismissed.
  const yearsAsked = () =>
    [2022, 2023, 2024, 2025].filter((year) => {
      const { journal, accounts } = currentHoldings();
      const asked = transactionStore.getState();
      return taxSummary(journal, accounts, { year, asked }).questions.some(
        (one) => !one.isDismissed,
      );
    });
  const askedRow = () =>
    [...transactionStore.getState().unread.values()][0] ?? { id: "", accountId: "" };

  test("are asked about in each year that they touch, until something is entered for them", async () => {
    await importFile();
    expect(yearsAsked()).toEqual([2023, 2025]);
    const { journal, accounts } = currentHoldings();
    const asked = transactionStore.getState();
    const { csv } = taxSummaryDetailCsv(journal, accounts, { year: 2025, asked });
    expect(csv).toContain("Air Liquide (04/05/2023 : « OST 99 » est inconnu.)");

    // What ties the purchase to the question is `answers`, which carries the id of the unread row.
    // The file is imported once more after it, since a repeated import must not open the question
    // again; removing the answer must.
    const answer = buy(1, 0, { accountId: "cto", ...AIR, answers: askedRow().id });
    await enter(answer);
    await importFile();
    expect(yearsAsked()).toEqual([]);
    await remove(answer);
    expect(yearsAsked()).toEqual([2023, 2025]);
  });

  test("stay set aside when the file is read again and the page anew", async () => {
    await importFile();
    await transactionStore.getState().dismissQuestion(askedRow());
    await importFile();
    // The trip through JSON stands for a reload of the page: what can't be written as text is lost
    // here, so the dismissal has to be part of the stored journal to survive replaceAll.
    const stored = JSON.parse(JSON.stringify(storedJournal(transactionStore.getState())));
    await transactionStore.getState().replaceAll(stored);
    expect(yearsAsked()).toEqual([]);
    await transactionStore.getState().askAgain(askedRow().id);
    expect(yearsAsked()).toEqual([2023, 2025]);
  });

  test("are no question once a later version reads them", async () => {
    await importFile();
    // The same key now comes with an entry instead of a reason, which must take the row off the
    // list of unread ones.
    await importFile({ isUnderstood: true });
    expect(yearsAsked()).toEqual([]);
  });

  test("of a PEA are nothing for the return, and go with its journal", async () => {
    await importFile({ accountId: "pea" });
    expect(askedRow().accountId).toBe("pea");
    // The stored journal must be empty afterwards: an unread row left behind for an account
    // without entries would fail here.
    await transactionStore.getState().clearAllForAccount("pea");
    expect(storedJournal(transactionStore.getState())).toEqual([]);
  });
});

test("what a merger leaves open is asked of the shares that came, too", () => {
  const on = (date: string) => ({ accountId: "cto", source: "broker_import" as const, date });
  const side = (ticker: string, quantity: number, fields: Partial<MergerEntry> = {}) =>
    merge({
      ...on("2023-06-01"),
      ticker,
      quantity,
      brokerCorporateActionId: "x",
      ...fields,
    } as never);
  // Ten OLD become five NEW and 80 euros in 2023. That year asks about the money, and 2025 asks
  // again because the cost of the NEW shares sold then depends on the same answer. In 2022 and
  // 2024 nothing is at stake.
  const told: ToldEntry[] = [
    buy(10, 100, { ...on("2022-01-03"), ticker: "OLD" }),
    side("OLD", -10, { amountEur: 80 }),
    side("NEW", 5, { valueEur: 50 }),
    sell(5, 60, { ...on("2025-03-03"), ticker: "NEW" }),
  ];
  const journal = readTold(told);
  const asked = (year: number) =>
    taxSummary(journal, [account("cto")], { year }).questions.map(({ kind }) => kind);
  expect([2022, 2023, 2024, 2025].map(asked)).toEqual([[], ["moneyBeside"], [], ["moneyBeside"]]);
});

describe("a share sold and bought back on one day", () => {
  const on = (date: string) => ({ accountId: "cto", date });
  const manual = on(dateOfManualEntry("2025-12-15"));
  const read = (entries: readonly TradeEntry[]) =>
    taxSummary(entries, [account("cto")], { year: 2025 });
  const held = buy(10, 1000, on("2024-01-03"));
  const gainsOf = (entries: readonly TradeEntry[]) =>
    read(entries).questions.map(({ order }) => order?.gainsEur);

  test("is asked about with both gains, and counts as the user says", () => {
    const entries = [held, sell(10, 500, manual), buy(10, 500, manual)];
    const summary = read(entries);
    // Without an answer the purchase counts first: 20 shares for 1500 make 75 each, so the ten
    // sold cost 750 and lose 250. With the sale first they cost the full 1000 and lose 500.
    expect(taxBoxes(summary)[0]).toEqual({ code: "3VH", amountEur: 250 });
    expect(gainsOf(entries)).toEqual([{ SELL: -500, BUY: -250 }]);
    const told = entries.map((entry) => placedInDay(entry, "SELL"));
    expect(taxBoxes(read(told))[0]).toEqual({ code: "3VH", amountEur: 500 });
    expect(read(told).questions).toMatchObject([{ isDismissed: true }]);
    // Placing with undefined takes the user's answer back and must leave the entries as they were
    // before it.
    expect(told.slice(1).map((entry) => placedInDay(entry, undefined))).toEqual(entries.slice(1));
  });

  test("counts once for an account, with what all such days move, and is answered for all of them", () => {
    // Each security starts with ten shares for 1000; each day in `untold` then adds a sale and a
    // purchase of ten at 500, without a time.
    const security = (ticker: string, untold: readonly string[]) => [
      buy(10, 1000, { ...on("2024-01-03"), ticker }),
      ...untold.flatMap((date) => [
        sell(10, 500, { accountId: "cto", date, ticker }),
        buy(10, 500, { accountId: "cto", date, ticker }),
      ]),
    ];
    // OR.PA has no such day and so must add nothing to the count of three.
    const entries = [...security("AI.PA", ["2024-12-16", "2025-12-15"]), ...security("OR.PA", [])];
    const others = security("MC.PA", ["2025-12-16"]);
    const [question, ...rest] = read([...entries, ...others]).questions;
    expect(rest).toEqual([]);
    // Sold first in 2024, the shares of AI.PA cost 500 since then.
    expect(question?.order).toMatchObject({ times: 3, gainsEur: { SELL: -500, BUY: -375 } });
    // The question hands out the very entry objects, so a Set finds them by identity; copies made
    // beforehand would not match.
    const asked = new Set(question?.order?.trades);
    const told = [...entries, ...others].map((entry) =>
      asked.has(entry) ? placedInDay(entry, "SELL") : entry,
    );
    expect(read(told).totalRealizedGainEur).toBe(-500);
    expect(read(told).questions).toMatchObject([{ isDismissed: true }]);
    // A new day after the answer opens a question of its own, with a count of one, while the three
    // days already answered stay dismissed.
    const later = [sell(10, 400, on("2025-12-18")), buy(10, 400, on("2025-12-18"))];
    const asksAgain = read([...told, ...later.map((entry) => ({ ...entry, ticker: "MC.PA" }))]);
    expect(asksAgain.questions.map(({ order }) => order?.times)).toEqual([1, 3]);
  });

  const day = on("2025-12-15");
  // Cases where the order is open or settles itself. Given times decide it. At 990 and 1000 both
  // orders lose 10, so nothing hangs on it. Fifteen can't be sold out of ten held, so the purchase
  // must have come first.
  test.each([
    { name: "a file without a time", trades: [sell(10, 500, day), buy(10, 500, day)], asked: 1 },
    {
      name: "a time for each",
      trades: [
        sell(10, 500, on("2025-12-15T10:00:00.000Z")),
        buy(10, 500, on("2025-12-15T09:00Z")),
      ],
      asked: 0,
    },
    { name: "one price for all", trades: [sell(10, 990, day), buy(10, 1000, day)], asked: 0 },
    {
      name: "more than was held before",
      trades: [sell(15, 750, day), buy(10, 500, day)],
      asked: 0,
    },
  ])("$name", ({ trades, asked }) => {
    expect(gainsOf([held, ...trades])).toHaveLength(asked);
  });
});

test("a sale after a purchase is in doubt while shares from before have no cost, and no longer", async () => {
  await startWithEmptyAccount("cto");
  const stored = { accountId: "cto", source: "broker_import", ...AIR } as const;
  // The dividend of May shows that shares were held before the first known purchase in July, so
  // the cost of those sold in September can't be relied on.
  const told: ToldEntry[] = [
    {
      ...stored,
      id: "dividend",
      type: "DIVIDEND",
      date: "2025-05-19",
      amountLocal: 66,
      amountEur: 66,
      deviseInstrument: "EUR",
      fxRate: 1,
    },
    buy(10, 1800, { ...stored, id: "later", date: "2025-07-15" }),
    sell(5, 925, { ...stored, id: "sale", date: "2025-09-15" }),
  ];
  const doubted = (year: number) => {
    const holdings = currentHoldings();
    const untold = untoldHoldings(holdings);
    const summary = taxSummary(holdings.journal, holdings.accounts, { year, untold });
    // The exported warning must appear exactly when the summary lists such shares, whichever year
    // is asked for.
    expect(warningLines(summary, 5).flat().join().includes("aucun achat connu")).toBe(
      summary.untoldShares.length > 0,
    );
    return summary.untoldShares.map(({ security, since }) => [security.name, since]);
  };
  await transactionStore.getState().bulkAdd(told);
  expect(doubted(2025)).toEqual([["Air Liquide", "2025-05-19"]]);
  expect(doubted(2024)).toEqual([]);
  // A purchase from before the dividend explains the shares that paid it, and the doubt goes.
  const before = buy(20, 3000, { ...stored, id: "before", date: "2023-05-10" });
  await transactionStore.getState().bulkAdd([before]);
  expect(doubted(2025)).toEqual([]);
});
