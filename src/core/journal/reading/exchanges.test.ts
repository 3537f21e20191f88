/*
 * Short journals of purchases, exchanges and payments are read with `readTold`, then reduced to
 * positions, realized gains by average cost and by FIFO, cash and open doubts. `shown` does this
 * for one order of rows, and `expectInAnyOrder` repeats it for several orders, so that a reading
 * that leans on the order of files fails. The rows come from small builders that share one
 * purchase, one default day and one default action id, and each case overrides what it needs.
 */
import { describe, expect, test } from "vitest";
import { buy, correct, merge, sell, split } from "../../../testing/entries";
import { readTold } from "../../../testing/journals";
import { roundCents } from "../../format/numbers";
import { computeAccountCash, derivePositionsFromJournal } from "../engine";
import { computeRealizedGains } from "../realizedGains";
import type { MergerEntry, ToldEntry } from "../records";

const ACCOUNT = "pea-default";
const OLD = { ticker: "OLD", isin: "US0000000001" };
const NEW = { ticker: "NEW", isin: "US0000000002" };
const LAST = { ticker: "LAST", isin: "US0000000003" };
const on = (day: string) => ({ date: `${day}T09:30:00.000Z`, source: "broker_import" as const });

/**
 * The shared action id is what joins two such rows into one exchange. `fields` comes after the
 * defaults, so a case can give another day or set the id to undefined, while `quantity` comes last
 * and can't be overridden.
 */
const moved = (quantity: number, security: typeof OLD, fields: Partial<MergerEntry> = {}) =>
  merge({
    ...on("2025-06-10"),
    brokerCorporateActionId: "action",
    ...security,
    ...fields,
    quantity,
  } as Partial<ToldEntry>);
/**
 * A payment that moves no shares and carries no action id, so nothing but the security and the day
 * can link it to an exchange.
 */
const money = (amountEur: number, security: typeof OLD, day = "2025-06-10") =>
  merge({ ...on(day), ...security, quantity: 0, amountEur } as Partial<ToldEntry>);

/**
 * 371.20 a share: most costs and gains expected below are parts of these 3712.
 */
const bought = buy(10, 3712, { ...OLD, ...on("2025-01-06") });

function shown(told: readonly ToldEntry[]) {
  const journal = readTold(told);
  const positions = derivePositionsFromJournal(journal);
  const gains = (method: "cmp" | "fifo") =>
    computeRealizedGains(journal, { method }).map(({ gainEur, isCostUnknown }): number | string =>
      isCostUnknown ? "unknown" : roundCents(gainEur),
    );
  // Cost is compared for the whole position, since an exchange changes the number of shares and
  // the cost of each, but not their sum.
  return {
    shares: positions.map(({ ticker, quantity, prixRevientEur = 0, isCostUnknown }) => [
      ticker,
      roundCents(quantity),
      isCostUnknown ? "unknown" : roundCents(quantity * prixRevientEur),
    ]),
    gains: gains("cmp"),
    gainsFifo: gains("fifo"),
    cashEur: roundCents(computeAccountCash(journal, ACCOUNT)),
    doubts: journal.flatMap((entry) => ("doubt" in entry && entry.doubt ? [entry.doubt] : [])),
  };
}

type Shown = ReturnType<typeof shown>;

/** As files come: their order is nothing that a figure may depend on. */
function expectInAnyOrder(told: readonly ToldEntry[], expected: Partial<Shown>): void {
  // Each rotation and its reverse: that is every order of three rows, but only 8 of the 24 orders
  // of four.
  const turned = told.map((_, index) => [...told.slice(index), ...told.slice(0, index)]);
  for (const order of [...turned, ...turned.map((one) => one.toReversed())]) {
    const { gains = [] } = expected;
    // What a case leaves out of doubts and gains must be empty, and FIFO must agree with average
    // cost unless `gainsFifo` is given. Shares and cash are compared only where the case names
    // them.
    expect(shown(order)).toMatchObject({ doubts: [], gains, gainsFifo: gains, ...expected });
  }
}

describe("shares that left for money are sold for it", () => {
  test.each<[string, ToldEntry[], Partial<Shown>]>([
    ["paid in the same row", [moved(-10, OLD, { amountEur: 4650 })], {}],
    ["paid weeks later", [moved(-10, OLD), money(4650, OLD, "2025-07-21")], {}],
    ["paid before the shares were taken", [money(4650, OLD, "2025-05-30"), moved(-10, OLD)], {}],
    ["in two payments", [moved(-10, OLD, { amountEur: 4000 }), money(650, OLD, "2025-08-01")], {}],
    ["all of them, as the user enters it", [merge({ ...OLD, amountEur: 4650 })], {}],
    [
      "without a word of what they became",
      [merge({ ...OLD, ...on("2025-06-10"), amountEur: 4650 })],
      { doubts: ["takeover"] },
    ],
  ])("%s", (_name, told, expected) => {
    // 4650 received less 3712 paid is 938, both as gain and as cash, because nothing else has
    // moved money.
    const sold = { shares: [], gains: [938], cashEur: 938, ...expected };
    expectInAnyOrder([bought, ...told], sold);
  });
});

test("without money, or with little, the user is asked what it was", () => {
  const entryOf = (amountEur?: number) =>
    merge({ ...OLD, ...on("2025-06-10"), ...(amountEur && { amountEur }) });
  expectInAnyOrder([bought, moved(-10, OLD)], { shares: [], gains: [], doubts: ["gone"] });
  expectInAnyOrder([bought, entryOf(3.01)], { shares: [], gains: [], doubts: ["takeover"] });
  // A payment alone takes no shares away: all 10 keep their cost, and cash is 3.01 - 3712 =
  // -3708.99.
  expectInAnyOrder([bought, money(3.01, OLD)], {
    shares: [["OLD", 10, 3712]],
    cashEur: -3708.99,
    doubts: ["money"],
  });
});

test("shares that became others go on with their cost, through all that follows", () => {
  const first = buy(10, 1000, { ...OLD, ...on("2025-01-06") });
  const second = buy(10, 2000, { ...OLD, ...on("2025-02-03") });
  const sold = sell(5, 1000, { ...OLD, ...on("2025-03-03") });
  const again = { brokerCorporateActionId: "another", ...on("2025-09-01") };
  // 20 shares cost 3000, so the 5 sold for 1000 gain 250 at the average of 150, and 2250 goes on
  // to the new shares. By FIFO the 5 had cost 100 each, which gains 500.
  expectInAnyOrder([first, second, sold, moved(-15, OLD), moved(30, NEW)], {
    shares: [["NEW", 30, 2250]],
    gains: [250],
    gainsFifo: [500],
  });
  // Through both exchanges 15 shares became 3, so one of the last stands for 5 of the first. At
  // average cost it has cost 750, by FIFO 500, hence gains of 250 and 500 when it is sold for
  // 1000.
  expectInAnyOrder(
    [
      first,
      second,
      sold,
      moved(-15, OLD),
      moved(30, NEW),
      moved(-30, NEW, again),
      moved(3, LAST, again),
      sell(1, 1000, { ...LAST, ...on("2025-10-01") }),
    ],
    { shares: [["LAST", 2, 1500]], gains: [250, 250], gainsFifo: [500, 500] },
  );
});

test("money for a fraction isn't that of a takeover some weeks later", () => {
  const takeover = { ...on("2025-08-05"), brokerCorporateActionId: undefined } as never;
  // The fraction is 100 of 1000 in value, so it bears 371.20 of the cost: 100 - 371.20 = -271.20.
  // The 3 shares keep 3340.80, and 4000 for them gains 659.20.
  expectInAnyOrder(
    [
      bought,
      moved(-10, OLD, { valueEur: 900 }),
      moved(3, OLD, { valueEur: 900 }),
      money(100, OLD),
      moved(-3, OLD, takeover),
      money(4000, OLD, "2025-08-05"),
    ],
    { shares: [], gains: [-271.2, 659.2] },
  );
});

test("a currency goes along, too", () => {
  const dollars = { deviseInstrument: "USD", fxRate: 0.8 };
  const journal = readTold([
    buy(10, 800, { ...OLD, ...dollars, ...on("2025-01-06") }),
    moved(-10, OLD),
    moved(5, NEW),
  ]);
  // The exchange rows name no currency. 800 EUR at 0.8 are 1000 dollars, over 5 shares 160 EUR and
  // 200 dollars each.
  expect(derivePositionsFromJournal(journal)).toMatchObject([
    { ticker: "NEW", devise: "USD", prixRevientEur: 160, prixRevientLocal: 200 },
  ]);
});

test("what shares had cost whose purchase nobody tells is unknown, unless the user knows", () => {
  const sold = sell(5, 1000, { ...NEW, ...on("2025-09-01") });
  const exchange = [moved(-10, OLD), moved(20, NEW)];
  const unknown = { shares: [["NEW", 15, "unknown"]], gains: ["unknown"] };
  expectInAnyOrder([...exchange, sold], unknown);
  // Purchases of 4 shares don't cover the 10 that left, and a cost known in part leaves the whole
  // unknown.
  expectInAnyOrder([buy(4, 400, { ...OLD, ...on("2025-01-06") }), ...exchange, sold], unknown);
  expectInAnyOrder([moved(-10, OLD), moved(20, NEW, { costEur: 2000 }), sold], {
    shares: [["NEW", 15, 1500]],
    gains: [500],
  });
});

describe("shares that were counted anew stay one security", () => {
  // The splits below have the ticker alone, so they must be matched to the exchange without an
  // ISIN.
  const { isin, ...withoutIsin } = OLD;
  test.each<[string, ToldEntry[], Partial<Shown>]>([
    ["two became twenty", [moved(-10, OLD), moved(100, OLD)], { shares: [["OLD", 100, 3712]] }],
    [
      "as the user has entered, too",
      [moved(-10, OLD), moved(100, OLD), split(1, 10, { ...withoutIsin, ...on("2025-06-12") })],
      { shares: [["OLD", 100, 3712]] },
    ],
    [
      "what is left of a fraction was paid, whatever ratio the user has typed",
      [
        moved(-10, OLD),
        moved(2, OLD, { valueEur: 3000 }),
        money(750, OLD, "2025-06-20"),
        split(4, 1, { ...withoutIsin, ...on("2025-06-10") }),
      ],
      { shares: [["OLD", 2, 2969.6]], gains: [7.6] },
    ],
    [
      "a whole share is left, though reckoning makes a little less of it",
      [moved(-10, OLD), moved(1, OLD, { valueEur: 400, amountEur: 10 })],
      { shares: [["OLD", 1, 3621.46]], gains: [-80.54] },
    ],
    [
      "some of them nobody has told of",
      [moved(-20, OLD), moved(200, OLD)],
      { shares: [["OLD", 200, "unknown"]] },
    ],
  ])("%s", (_name, told, expected) => expectInAnyOrder([bought, ...told], expected));
});

test("more money beside shares than a fraction is worth has no figure, but a question", () => {
  const others = [moved(-10, OLD), moved(10, NEW, { valueEur: 4000 })];
  // A new share is worth 400, so 900 can't be for a fraction of one: the cost stays whole and only
  // cash changes. The 100 below can, and bears 100/4100 of 3712, which is 90.54.
  expectInAnyOrder([bought, ...others, money(900, OLD)], {
    shares: [["NEW", 10, 3712]],
    gains: [],
    cashEur: -2812,
    doubts: ["moneyBeside"],
  });
  expectInAnyOrder([bought, ...others, money(100, NEW)], {
    shares: [["NEW", 10, 3621.46]],
    gains: [9.46],
  });
});

test("a trade that the broker takes back never was", () => {
  const wrong = buy(10, 9000, { ...OLD, ...on("2025-02-03") });
  const undone = correct(-10, {
    ...OLD,
    ...on("2025-02-05"),
    amountEur: 9000,
    reason: "cancel",
  });
  // Taking the 10 shares out at the average of both purchases would leave a cost of 6356 instead
  // of 3712.
  expectInAnyOrder([bought, wrong, undone], { shares: [["OLD", 10, 3712]], cashEur: -3712 });
});

test("shares that were moved here after a merger go by the next one", () => {
  const merger = (day: string) => merge({ ...OLD, ...on(day), successorTicker: "NEW" });
  const arrived = correct(4, { ...OLD, ...on("2025-07-07"), costEur: 100 });
  const told = [bought, merger("2025-06-16"), arrived, merger("2025-10-06")];
  // The 4 shares arrive after the first merger has emptied the position, so only the second can
  // take them away. This runs in the given order alone.
  expect(shown(told).shares).toEqual([]);
});
