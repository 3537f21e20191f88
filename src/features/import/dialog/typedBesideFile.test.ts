/*
 * Checks which typed shares a forecast names as lying beside a file, and that they survive the
 * import. Before each test an account gets figures typed for 1 June 2025: ten shares of one
 * company and five of another. A broker's file is then built from operations and parsed by the
 * real importer, and forecast weighs it against the stores without importing it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { transactionStore } from "../../../core/journal/transactionStore";
import type { FiguresChoice } from "../../../core/portfolio/entering/importingRows";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { brokerFile } from "../../../testing/brokerFiles";
import { importResult } from "../../../testing/importResult";
import {
  bareSymbol,
  enter,
  expectShown,
  startWithEmptyAccount,
  typedEntry,
  typeFigures,
} from "../../../testing/tellApplication";
import { buy, type Operation, pay, SECURITIES } from "../../../testing/trueHistory";
import { readImportFile } from "../files/readImportFile";
import { runImport } from "../registry";
import { forecastImport, importForAccount } from "./accountImport";

// vi.mock is hoisted above the imports, so the factory loads knownMarket itself. Spread last, it
// replaces the real functions of the same name and leaves the others.
vi.mock(import("../../../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../../../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});

const { total, michelin, bnp } = SECURITIES;
/**
 * They match the typed figures exactly: 10 at 50 cost 500, and 5 at 30 cost 150.
 */
const [ofTotal, ofMichelin] = [
  buy("2025-01-10", total, [10, 50]),
  buy("2025-02-10", michelin, [5, 30]),
];
/**
 * The payment comes first and dates the file's beginning: by default before both purchases, in the
 * later cases after the day of the typed figures.
 */
async function read(trades: Operation[], opening = "2025-01-02") {
  const file = brokerFile("tradeRepublic", [pay(opening, 1000), ...trades]) ?? "";
  return runImport(await readImportFile(new File([file], "a.csv")), "cto");
}

async function forecast(trades: Operation[], opening?: string) {
  const result = await read(trades, opening);
  const [account] = portfolioStore.getState().accounts;
  if (!account) throw new Error("no account");
  const journal = transactionStore.getState();
  const one = importForAccount({ result, snapshot: [] }, account, new Map(), journal);
  const choices = { typed: "typed", figures: "included" } as const;
  return forecastImport(one, choices, journal, portfolioStore.getState()).besideFigures;
}

beforeEach(async () => {
  await startWithEmptyAccount();
  const shares = new Map([
    [total, { quantity: 10, costEur: 500 }],
    [michelin, { quantity: 5, costEur: 150 }],
  ]);
  // The sums must agree: 500 in cash and 650 spent on shares make 1150 paid in, with no gains.
  const truth = { shares, cashEur: 500, contributionsEur: 1150, gains: new Map() };
  await typeFigures(truth, "2025-06-01", bareSymbol);
});
// A clock faked during one test must not reach the next.
afterEach(() => vi.useRealTimers());

// In the third case the file runs from 2 January to 10 February, so it should have held the BNP
// purchase of 20 January; that of 20 March lies after its end. In the last, a share that was never
// typed puts both typed ones in doubt.
test.each([
  { name: "a file that tells of all", trades: [ofTotal, ofMichelin], beside: [] },
  { name: "one that lacks a line", trades: [ofTotal], beside: ["Michelin"] },
  {
    name: "one that lacks a purchase of its time",
    trades: [ofTotal, ofMichelin],
    typed: [buy("2025-01-20", bnp, [1, 60]), buy("2025-03-20", bnp, [1, 60])],
    beside: ["BNP Paribas"],
  },
  {
    name: "one that begins later, of a share that was typed",
    trades: [buy("2025-07-10", total, [1, 50])],
    opening: "2025-07-02",
    beside: [],
  },
  {
    name: "one that begins later, of a share that may be a typed one",
    trades: [buy("2025-07-10", bnp, [1, 60])],
    opening: "2025-07-02",
    beside: ["TotalEnergies", "Michelin"],
  },
])(
  "typed shares are named before the import: $name",
  async ({ trades, typed = [], beside, opening }) => {
    for (const operation of typed) await enter(typedEntry(operation));
    const besideFigures = await forecast(trades, opening);
    expect(besideFigures?.besideFiles.map(({ name }) => name)).toEqual(beside);
    // The flag must hold exactly when nothing is named.
    expect(besideFigures?.isCountedOnce).toBe(beside.length === 0);
  },
);

// The deleted purchases are still in the file, so the typed shares count as told by it and none is
// named.
test("a file tells of shares whose purchase the user has deleted", async () => {
  await importResult(await read([ofTotal, ofMichelin]), "cto", { figures: "included" });
  const { transactions, removeTransaction } = transactionStore.getState();
  for (const { id, type } of transactions.values()) if (type === "BUY") await removeTransaction(id);
  const besideFigures = await forecast([ofTotal, ofMichelin, buy("2025-04-10", total, [1, 50])]);
  expect(besideFigures?.besideFiles).toEqual([]);
});

// Whichever figures are chosen, the five Michelin shares that the file lacks remain, and its
// payment of 1000 does not add to the 1150.
test.each<FiguresChoice>(["included", "fileAlone"])("they stay beside it: %s", async (figures) => {
  await importResult(await read([ofTotal]), "cto", { figures });
  const shares = [
    [10, 500],
    [5, 150],
  ] as const;
  expectShown({ shares, cashEur: 500, contributionsEur: 1150, gains: [] }, figures);
});
