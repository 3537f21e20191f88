/*
 * Checks which splits are found missing from a journal, with the market's splits and prices
 * replaced by fixed answers. The main case follows one split from being found, through the form it
 * proposes, to the tax boxes before and after. The others cover which securities are looked up,
 * how requests are shared between accounts, what happens when the market can't be reached, and
 * splits told without a size.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { SecurityEntry } from "../../../core/journal/families";
import { questionsOf } from "../../../core/journal/questions";
import { emptyJournal } from "../../../core/journal/storedJournal";
import { fetchHistory, fetchSplits } from "../../../core/market/marketData";
import { RelayError } from "../../../platform/relayClient";
import { account } from "../../../testing/accounts";
import { buy, sell } from "../../../testing/entries";
import { taxBoxes, taxSummary } from "../../taxSummary/taxSummary";
import { buildManualTransaction } from "../form/buildManualTransaction";
import { emptyManualTxForm } from "../form/manualTxForm";
import { findUntoldSplits } from "./findUntoldSplits";
import { proposedFor } from "./proposedFor";

// Only the two requests are replaced; the rest of the module stays real. Their answers are set
// before each test.
vi.mock(import("../../../core/market/marketData"), async (importOriginal) => ({
  ...(await importOriginal()),
  fetchSplits: vi.fn(),
  fetchHistory: vi.fn(),
}));

const SPLIT = {
  date: "2024-06-10",
  numerator: 10,
  denominator: 1,
  direction: "forward" as const,
};
const NVIDIA = { ticker: "NVDA", isin: "US67066G1040", deviseInstrument: "USD", fxRate: 0.9 };

/** What was asked before stays known for a day: each case has a day of its own. */
let day = 0;
/**
 * Called after beforeEach has raised the day, so the first test runs on 1 January 2026, the second
 * on the 2nd. The splits kept by findUntoldSplits are keyed by day, so a repeated day would bring
 * back another test's answer.
 */
const now = () => new Date(Date.UTC(2026, 0, day));

beforeEach(() => {
  day += 1;
  vi.mocked(fetchSplits).mockReset();
  vi.mocked(fetchSplits).mockImplementation(async (ticker) => ({
    ticker,
    splits: ticker === "NVDA" ? [SPLIT] : [],
  }));
  // One euro for a dollar in these histories.
  vi.mocked(fetchHistory).mockImplementation(async (ticker) => ({
    ticker,
    history: [{ date: "2024-02-01", prix: ticker.endsWith("=X") ? 1 : 66.7 }],
    lastUpdate: "",
  }));
});

/**
 * Ten shares for 6668 cost 666.80 each, ten times the market's 66.70, which is what a 1 to 10
 * split left untold looks like. With a quantity of 100 the cost is 66.68 each, so the split is
 * already counted.
 */
const held = (fields: object = {}, quantity = 10): SecurityEntry[] => [
  buy(quantity, 6668, { accountId: "cto", ...NVIDIA, ...fields, date: "2024-02-01" }),
  sell(8, 783.44, { accountId: "cto", ...NVIDIA, ...fields, date: "2024-09-02" }),
];

test("without a split that the market knows a gain is a loss, until it is added as proposed", async () => {
  const entries = held();
  const untoldSplits = await findUntoldSplits(entries, {}, now());
  const asked = { ...emptyJournal(), untoldSplits };
  const summary = taxSummary(entries, [account("cto")], { year: 2024, asked });
  // Without the split, 8 shares cost 8 × 666.80 = 5334.40 and bring 783.44: a loss of 4550.96.
  expect(taxBoxes(summary)[0]).toEqual({ code: "3VH", amountEur: 4550.96 });
  const [question] = summary.questions;
  if (!question) throw new Error("nothing is asked");

  const split = buildManualTransaction({ ...emptyManualTxForm(), ...proposedFor(question) });
  const completed = [...entries, split];
  const boxes = taxBoxes(taxSummary(completed, [account("cto")], { year: 2024 }));
  // With it, the 8 shares cost 8 × 66.68 = 533.44, which leaves a gain of 250.
  expect(boxes[0]).toEqual({ code: "3VG", amountEur: 250 });
  // Once the split is in the journal it must not be found again.
  expect(await findUntoldSplits(completed, {}, now())).toEqual([]);

  const dismissed = new Map([
    [question.id, { type: "DISMISSED" as const, id: question.id, accountId: "cto" }],
  ]);
  // A dismissed question is still returned, only marked, so hiding it is left to whoever shows it.
  expect(questionsOf(entries, { ...asked, dismissed })).toMatchObject([{ isDismissed: true }]);
});

test.each([
  { name: "known by its ISIN alone", fields: { ticker: NVIDIA.isin }, asked: "NVDA", count: 1 },
  { name: "a bare name in euros", fields: { isin: "", deviseInstrument: "EUR" }, count: 0 },
  { name: "a crypto-asset", fields: { ticker: "BTC-USD", isin: "" }, count: 0 },
  { name: "a price of shares that were counted anew", quantity: 100, asked: "NVDA", count: 0 },
])("$name", async ({ fields, quantity, asked, count }) => {
  const symbols = { [NVIDIA.isin]: "NVDA" };
  expect(await findUntoldSplits(held(fields, quantity), symbols, now())).toHaveLength(count);
  // A case without "asked" must not reach the market at all, while the last case asks and then
  // finds that the price speaks against a missing split.
  expect(vi.mocked(fetchSplits).mock.calls).toEqual(asked ? [[asked]] : []);
});

test("each account is asked about, and the market once", async () => {
  const entries = [...held(), ...held({ accountId: "other" })];
  const found = await findUntoldSplits(entries, {}, now());
  expect(found.map(({ accountId }) => accountId)).toEqual(["cto", "other"]);
  // Dismissals are kept by id, so the same split in two accounts needs two ids.
  expect(new Set(found.map(({ id }) => id)).size).toBe(2);
  expect(fetchSplits).toHaveBeenCalledTimes(1);
});

// A "network" failure stops the search for the securities not yet begun. Those already under way
// still finish, hence a bound well below 50 and not an exact count.
test("out of reach nothing is claimed, and not every security waits for it", async () => {
  vi.mocked(fetchSplits).mockRejectedValue(new RelayError("", "", "network"));
  const entries = Array.from({ length: 50 }, (_, index) => held({ ticker: `US${index}` })).flat();
  expect(await findUntoldSplits(entries, {}, now())).toEqual([]);
  expect(vi.mocked(fetchSplits).mock.calls.length).toBeLessThan(10);
});

test("a split that the broker tells without its size is asked about until somebody gives it", () => {
  const split = {
    id: "split",
    type: "SPLIT",
    date: "2024-06-10",
    accountId: "cto",
    source: "broker_import",
    ticker: "NVDA",
  } as const;
  const kinds = (entry: SecurityEntry) =>
    questionsOf([entry], emptyJournal()).map(({ kind }) => kind);
  // Either a ratio or a number of added shares settles the size: for 10 shares, 1 to 10 and 90
  // added both lead to 100.
  expect(kinds(split)).toEqual(["splitSize"]);
  expect(kinds({ ...split, ratio: { from: 1, to: 10 } })).toEqual([]);
  expect(kinds({ ...split, addedShares: 90 })).toEqual([]);
});
