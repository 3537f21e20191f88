/*
 * Runs findIsins against the portfolio and journal stores, with the market's listings answered
 * from a fixed table and its search made to fail. The cases check which ISIN a held line receives,
 * which ISINs are asked for, and when a typed purchase and an imported one become one. The journal
 * is emptied before each test, while the portfolio fields a case relies on are set by that case.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { installLocalStorage } from "../../../testing/browserStorage";
import { buy } from "../../../testing/entries";
import { importIntoJournal } from "../../../testing/importRows";
import { position } from "../../../testing/positions";
import type { Account } from "../../accounts/records";
import type { JournalEntry } from "../../journal/records";
import { transactionStore } from "../../journal/transactionStore";
import { fetchListings } from "../../market/marketData";
import { currentEntries } from "../journal";
import { portfolioStore } from "../portfolioStore";
import type { Position } from "../records";

// Vitest hoists this call above the imports, so the stores load with the replaced functions; the
// rest of the module stays real.
vi.mock(import("../../market/marketData"), async (importOriginal) => ({
  ...(await importOriginal()),
  fetchListings: vi.fn(),
  // A rejection ends findListing at its first search, without the pause that an empty answer would
  // cost.
  searchTickers: () => Promise.reject(new Error("The search can't be reached")),
}));

const TOTAL = "FR0000120271";
/**
 * The order within a list counts: a bare listed ticker is refused when the first symbol has a
 * suffix. "TTE" therefore fails behind TTE.PA, while "AI" passes as the first of its own list.
 */
const LISTINGS = new Map([
  [TOTAL, ["TTE.PA", "TTE", "TOTB.DE"]],
  ["IE00B4L5Y983", ["IWDA.AS", "EUNL.DE", "SWDA.L"]],
  ["US12468P1049", ["AI", "724.DE"]],
  ["FR0000120073", ["AI.PA"]],
  ["GB0000000001", ["TWIN.L"]],
  ["GB0000000002", ["TWIN.L"]],
]);
/**
 * All share one name, so only the symbols and the line's own name can decide a case.
 */
const told = Array.from(LISTINGS.keys(), (isin) => ({ ticker: isin, name: "Air Liquide" }));
const { getState } = portfolioStore;

beforeEach(async () => {
  installLocalStorage();
  await transactionStore.getState().clearAll();
  // The whole table comes back whatever was asked, so the choice of ISINs shows only in the call's
  // arguments.
  vi.mocked(fetchListings).mockResolvedValue(LISTINGS);
});

// "AI" in euros looks for symbols starting with "AI.": AI.PA fits, 724.DE doesn't, and the name
// then decides. TWIN.L fits two ISINs, so the line gets neither.
test.each<[string, Partial<Position>, string | undefined]>([
  ["another exchange than the market names first", { ticker: "EUNL.DE" }, "IE00B4L5Y983"],
  ["an American share", { ticker: "AI", isListed: true }, "US12468P1049"],
  [
    "the same symbol in euros, called as in Paris",
    { ticker: "AI", nom: "Air Liquide" },
    "FR0000120073",
  ],
  ["the same in euros, called otherwise", { ticker: "AI", nom: "C3.ai" }, undefined],
  ["a right in New York on a share of Paris", { ticker: "TTE", isListed: true }, undefined],
  ["a symbol of two ISINs", { ticker: "TWIN.L" }, undefined],
  ["a symbol of none", { ticker: "MC.PA" }, undefined],
])("a line gets the ISIN that it is listed under: %s", async (_name, fields, isin) => {
  portfolioStore.setState({ hydrated: true, positions: [position(fields)] });
  await getState().findIsins(told);
  expect(getState().positions[0]?.isin).toBe(isin);
});

// The known ISIN is skipped until MC.PA, a line without an ISIN, could turn out to be any of them.
test("a refresh asks for new ISINs alone, unless something was typed without one", async () => {
  const [known = "", news = ""] = LISTINGS.keys();
  const isins = [known, news].map((isin) => ({ ticker: isin, isin }));
  portfolioStore.setState({ hydrated: true, positions: [], marketSymbols: { [known]: "TTE.PA" } });
  await getState().findIsins(isins);
  expect(fetchListings).toHaveBeenLastCalledWith([news]);
  portfolioStore.setState({ positions: [position({ ticker: "MC.PA" })] });
  await getState().findIsins(isins);
  expect(fetchListings).toHaveBeenLastCalledWith([known, news]);
});

const PEA: Account = {
  id: "pea-default",
  type: "pea",
  label: "PEA",
  currency: "EUR",
  liquidites: 0,
  apportsNets: 0,
  createdAt: "2020-01-01T00:00:00.000Z",
};

/** Ten shares that a file tells and the user had typed, while the market was out of reach. */
async function tellTwice(typed: "typed" | "both", ticker: string) {
  const day = { date: "2025-03-03T23:59:39.000Z" };
  const row = { ...day, ticker: TOTAL, isin: TOTAL, id: "tr:buy:pea-default:1" };
  // State outlives a test, so symbols noted by earlier cases are cleared: one could already link
  // the ISIN to TTE.PA.
  portfolioStore.setState({ hydrated: true, positions: [], accounts: [PEA], marketSymbols: {} });
  const purchase = buy(10, 500, { ...day, ticker, notes: "for Léa" });
  await transactionStore.getState().addTransaction(purchase);
  const imported = [{ ...buy(10, 500, row), source: "broker_import" as const }];
  await importIntoJournal(imported, "pea-default", { typed, figures: "included" });
}

const purchases = () =>
  currentEntries().filter((entry): entry is JournalEntry & { type: "BUY" } => entry.type === "BUY");

// The typed entry survives with its ticker and notes, and gains the ISIN.
test("a purchase that was typed and told counts once as soon as both names are known to be one", async () => {
  await tellTwice("typed", "TTE.PA");
  expect(purchases()).toHaveLength(2);
  await getState().findIsins();
  expect(purchases()).toMatchObject([{ ticker: "TTE.PA", isin: TOTAL, notes: "for Léa" }]);
});

test("two that the user counts beside each other stay two", async () => {
  await tellTwice("both", TOTAL);
  await getState().findIsins();
  expect(purchases()).toHaveLength(2);
});
