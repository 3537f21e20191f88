/*
 * These tests feed one account from several sources that overlap, such as typed purchases, files
 * of brokers and codes from another device, and check that nothing is lost or counted twice. A
 * scenario empties the account, tells its story step by step with awaits, and hands the result to
 * expectShown. The expected figures are either written out by hand or worked out from the same
 * list of operations by truthOf. The stores are shared within the file, so a loop over brokers has
 * to start with an empty account again on its every round.
 */
import { afterEach, test, vi } from "vitest";
import type { JournalEntry } from "../core/journal/records";
import { transactionStore } from "../core/journal/transactionStore";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { deriveEffectivePositions } from "../core/valuation/effectivePositions";
import { editedEntry } from "../features/journal/form/editedEntry";
import { transactionToFormState } from "../features/journal/form/manualTxForm";
import { brokerTells, download, formsOf } from "../testing/brokerFiles";
import { setDay } from "../testing/clock";
import { copyByCodes } from "../testing/copiedByCodes";
import { correctSymbol } from "../testing/correctedSymbols";
import { currentHoldings } from "../testing/holdings";
import { setKnownSplits, setMarketReachable } from "../testing/knownMarket";
import { position } from "../testing/positions";
import {
  addPurchase,
  bareSymbol,
  enter,
  expectShown,
  readFile,
  startWithEmptyAccount,
  turnTo,
  typedEntry,
  typeFigures,
} from "../testing/tellApplication";
import {
  type Broker,
  buy,
  exchange,
  type Operation,
  pay,
  SECURITIES,
  type Security,
  sell,
  split,
  truthOf,
} from "../testing/trueHistory";

// The factory imports knownMarket itself, since vi.mock is hoisted above the static imports. The
// order of the spreads matters: the real module comes first, so that the functions of knownMarket
// replace those of the same name.
vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
// A clock that one test has faked must not reach the next.
afterEach(() => vi.useRealTimers());

const { total, michelin, atosBefore, atos } = SECURITIES;
/**
 * The securities are the keys of both maps and are dropped here. What gets compared is quantities,
 * costs and gains, so a history has the same figures whichever symbol its rows end up with.
 */
const figuresOf = (history: readonly Operation[]) => {
  const { shares, gains, ...money } = truthOf(history);
  return {
    ...money,
    shares: [...shares.values()].map(({ quantity, costEur }) => [quantity, costEur] as const),
    gains: [...gains.values()],
  };
};

/**
 * Files are read one after the other, in the order of the broker's forms. A form for which
 * download gives nothing is passed over.
 */
const readAll = async (broker: Broker, history: readonly Operation[]) => {
  for (const form of formsOf(broker)) {
    const file = download(form, history);
    if (file) await readFile(file);
  }
};

// The two purchases cost 500 and 1400, so twenty shares have an average cost of 95. Selling ten at
// 130 gains 1300 - 950 = 350 and leaves ten for 950. Contributions are 1900 and two payments of
// 100, which makes 2100, and cash is 100 + 1300 + 100 = 1500.
test.each([
  ["", [total, total]],
  [", with his contributions", [total, total]],
  [", under two names", [{ ...total, symbol: total.isin }, total]],
] as const)(
  "ten shares typed on one day and ten on the next stay%s",
  async (contributions, names) => {
    await startWithEmptyAccount();
    const [first, second] = names;
    await addPurchase(buy("2025-03-01", first, [10, 50]));
    // The title of the case decides this branch. The 500 is just what the first purchase cost, so
    // the expected figures are the same with and without it.
    if (contributions.includes("contributions")) {
      await portfolioStore.getState().setAccountApportsNets("cto", 500);
    }
    await addPurchase(buy("2025-03-02", second, [10, 140]));
    const later = [sell("2025-06-02", total, [10, 130]), pay("2025-11-02", 100)];
    // Even the first payment of the file is later than both purchases. It must add to the cash,
    // not pay for shares that are paid for already.
    await readAll("saxo", [pay("2025-03-12", 100), ...later]);
    expectShown({ shares: [[10, 950]], cashEur: 1500, contributionsEur: 2100, gains: [350] }, "");
  },
);

// The purchases cost 300 and 500, and the 10 that were paid in between stay in cash: 300 + 10 +
// 500 = 810 of contributions. The correction of the symbol must not change any of these.
test("a line whose symbol is corrected stays paid for beside the journal", async () => {
  await startWithEmptyAccount();
  await addPurchase(buy("2025-02-01", michelin, [10, 30]));
  await enter(typedEntry(pay("2025-02-15", 10)));
  await addPurchase(buy("2025-03-01", { ...total, symbol: "TOT.PA" }, [10, 50]));
  await portfolioStore.getState().remapPositionTicker("TOT.PA", total.symbol, "CTO", "cto");
  const shares = [[10, 300] as const, [10, 500] as const];
  expectShown({ shares, cashEur: 10, contributionsEur: 810, gains: [] }, "");
});

// The 300 typed in February stand for the payment of January that the file tells later, so that
// one counts once. Contributions are 300 + 2 × 1000 + 100 = 2400, and cash is 300 + 100 = 400.
test("gold stays paid for when a file joins the figures that codes have brought", async () => {
  await startWithEmptyAccount();
  const { addPosition, setAccountApportsNets } = portfolioStore.getState();
  setDay("2025-02-01");
  await setAccountApportsNets("cto", 300);
  setDay("2025-03-01");
  for (const id of ["coins", "bar"]) {
    // Both lines have the ticker XAU. The id alone tells them apart, and they must still be two
    // lines after the copy.
    const gold = { ticker: "XAU", id, type: "METAL", quantite: 10, prixRevient: 100 } as const;
    const line = position({ ...gold, compte: "CTO", compteId: "cto" });
    await addPosition(line, { isPaidIn: true });
  }
  await copyByCodes("2025-03-20");
  await readAll("saxo", [pay("2025-01-12", 300), pay("2025-04-01", 100)]);
  const shares = [[10, 1000] as const, [10, 1000] as const];
  expectShown({ shares, cashEur: 400, contributionsEur: 2400, gains: [] }, "");
});

test("a file joins the figures that codes have brought after an exchange", async () => {
  for (const broker of ["saxo", "tradeRepublic", "trading212", "degiro"] as const) {
    // A hundred shares at 8 to 1 would be 12.5, which isn't a whole number. Hence isWhole follows
    // what the broker's files can tell about fractions.
    const history = [
      pay("2025-01-02", 5000),
      buy("2025-01-10", atosBefore, [100, 10]),
      exchange("2025-03-10", [atosBefore, atos], {
        quantity: 100,
        ratio: [8, 1],
        priceEur: 100,
        isWhole: brokerTells(broker, "FRACTION"),
      }),
    ];
    const later = [pay("2025-06-20", 1), sell("2025-07-10", atos, [5, 700])];
    await startWithEmptyAccount();
    await readAll(broker, history);
    await copyByCodes("2025-05-01");
    await readAll(broker, later);
    const figures = figuresOf([...history, ...later]);
    // The codes bring figures and not the rows behind them, so gains from before the copy aren't
    // expected yet. The last gain is that of the sale in July. Once the whole history has been
    // read, the full list is expected.
    expectShown({ ...figures, gains: figures.gains.slice(-1) }, broker);
    await readAll(broker, [...history, ...later]);
    expectShown(figuresOf([...history, ...later]), broker);
  }
});

test("a file joins the figures that codes have brought after a split", async () => {
  for (const broker of ["saxo", "tradeRepublic"] as const) {
    const halved = split("2025-03-10", total, [1, 2], { [broker]: 100 });
    const history = [pay("2025-01-02", 5000), buy("2025-01-10", total, [100, 10]), halved];
    // The market has to know the split before the first file is read.
    setKnownSplits([halved]);
    const later = [pay("2025-06-20", 1), sell("2025-07-10", total, [50, 700])];
    await startWithEmptyAccount();
    await readAll(broker, history);
    await copyByCodes("2025-05-01");
    // This file repeats what the codes have already brought. The earlier rows must be recognised
    // instead of being added to the copied figures.
    await readAll(broker, [...history, ...later]);
    expectShown(figuresOf([...history, ...later]), broker);
  }
});

const { world, airbus, bnp, fundOfBnp } = SECURITIES;
/**
 * Twenty shares cost 500 + 300 = 800, or 40 each. The sale of five at 60 gains 300 - 200 = 100 and
 * leaves fifteen for 600, with 5000 - 800 + 300 = 4500 in cash.
 */
const boughtTwice = (security: Security) => [
  pay("2025-01-02", 5000),
  buy("2025-01-10", security, [10, 50]),
  buy("2025-02-10", security, [10, 30]),
  sell("2025-03-10", security, [5, 60]),
];
/**
 * Payments have no ticker and are left out, so a day gives its purchases or sales.
 */
const rowsOf = (day: string) =>
  currentHoldings().journal.filter((entry) => entry.date.startsWith(day) && "ticker" in entry);

test.each([
  [world, "EUNL.DE", true],
  [world, "EUNL.DE", false],
  [airbus, "AIR.DE", true],
] as const)(
  "one row of a file gets another symbol of its security: $1, with a market $2",
  async (security, symbol, isReachable) => {
    for (const broker of ["tradeRepublic", "trading212", "saxo", "degiro", "fortuneo"] as const) {
      // The first day is that of a purchase, the second that of the sale.
      for (const day of ["2025-01-10", "2025-03-10"]) {
        const history = boughtTwice(security);
        await startWithEmptyAccount();
        setMarketReachable(isReachable);
        await readAll(broker, history);
        for (const row of rowsOf(day))
          await correctSymbol(row, symbol, security.foundAs ?? security.name);
        expectShown(figuresOf(history), `${broker} ${day}`);
        // The file still has the old symbol. Its rows must be matched with the corrected one, or
        // they would be entered a second time.
        await readAll(broker, history);
        expectShown(figuresOf(history), `${broker} ${day}, read again`);
        // Where the market was out of reach, the search for ISINs can now find something. That
        // must not change the figures either.
        setMarketReachable(true);
        await portfolioStore.getState().findIsins();
        expectShown(figuresOf(history), `${broker} ${day}, later`);
      }
    }
  },
);

// With the second purchase gone to the other security, the sale meets only the ten shares bought
// at 50. It gains 300 - 250 = 50 and leaves five for 250, beside ten of the other for 300.
test("a row that gets the symbol of another security is one of that", async () => {
  const history = boughtTwice(total);
  await startWithEmptyAccount();
  await readAll("tradeRepublic", history);
  for (const row of rowsOf("2025-02-10")) await correctSymbol(row, michelin.symbol, michelin.name);
  expectShown(
    {
      ...figuresOf(history),
      shares: [
        [5, 250],
        [10, 300],
      ],
      gains: [50],
    },
    "",
  );
});

test("another source of prices changes no figure", async () => {
  for (const broker of ["tradeRepublic", "trading212", "saxo", "degiro", "fortuneo"] as const) {
    const history = [
      ...boughtTwice(total),
      buy("2025-04-10", bnp, [5, 60]),
      buy("2025-04-12", fundOfBnp, [5, 20]),
    ];
    await startWithEmptyAccount();
    // The payment and the first purchase are typed as figures under a bare symbol, before the file
    // tells the same two operations.
    await typeFigures(truthOf(history.slice(0, 2)), "2025-01-11", bareSymbol);
    await readAll(broker, history);
    // This list is taken once, before the first change, so a ticker in it may have been replaced
    // by the time it is used again.
    const holdings = deriveEffectivePositions(currentHoldings());
    for (const { ticker } of holdings) {
      const { remapPositionTicker } = portfolioStore.getState();
      for (const symbol of ["AIR.DE", bnp.symbol, total.symbol]) {
        // A change may be refused, as when the ticker is gone. Either way the figures must be the
        // true ones.
        await remapPositionTicker(ticker, symbol, "CTO", "cto").catch(() => {});
        expectShown(figuresOf(history), `${broker}: ${ticker} from ${symbol}`);
      }
    }
  }
});

test("rows that were moved to the right account are known there when the file is read again", async () => {
  for (const broker of ["tradeRepublic", "trading212", "saxo", "degiro", "fortuneo"] as const) {
    const history = boughtTwice(total);
    await startWithEmptyAccount("pea");
    await readAll(broker, history);
    // The rows are copied into an array first, because entering an edited one changes the store
    // while the loop runs.
    const rows = [...transactionStore.getState().transactions.values()] as JournalEntry[];
    for (const row of rows) {
      const form = { ...transactionToFormState(row), accountId: "pea" };
      await enter(editedEntry(row, form));
    }
    // The file is read into the right account, into the other one and into the right one again.
    // The comparison is made in "pea" after each, where the rows must be found once.
    for (const account of ["pea", "cto", "pea"]) {
      turnTo(account);
      await readAll(broker, history);
      turnTo("pea");
      expectShown(figuresOf(history), `${broker}, read into ${account}`);
    }
  }
});
