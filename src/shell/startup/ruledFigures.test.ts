/*
 * Checks that typed figures without a day give the same holdings in two ways: read straight from
 * the older documents, and read from what storeWithoutRuledFigures has stored. shownOf reduces
 * both to the same three figures, so that one expectation serves for both.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { Account } from "../../core/accounts/records";
import { transactionStore } from "../../core/journal/transactionStore";
import { readPortfolio } from "../../core/portfolio/documents/readDocument";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Position } from "../../core/portfolio/records";
import { holdingsIn } from "../../features/backup/storedHoldings";
import { installLocalStorage } from "../../testing/browserStorage";
import { buy, cash, sell } from "../../testing/entries";
import { position } from "../../testing/positions";
import { storeWithoutRuledFigures } from "./ruledFigures";

beforeEach(() => {
  for (const level of ["info", "warn"] as const) vi.spyOn(console, level).mockReturnValue();
});

const on = (day: string) => ({ date: `${day}T10:00:00.000Z` });
/**
 * Ten shares at 40 would be worth 400. The line is created before the journal's first entry unless
 * a case gives another day.
 */
const line = (quantite: number, fields: Partial<Position> = {}) =>
  position({
    ticker: "TTE.PA",
    quantite,
    prixRevient: 40,
    compteId: "broker",
    createdAt: "2025-01-01T00:00:00.000Z",
    ...fields,
  });
const inAccount = { accountId: "broker" };
/**
 * 5000 paid in, less 160 for four shares, leaves 4840 in cash. The sale below brings the 160 back:
 * 5000, and no share left.
 */
const JOURNAL = [
  cash("CASH_DEPOSIT", 5000, { ...on("2025-03-01"), ...inAccount }),
  buy(4, 160, { ...on("2025-03-03"), ...inAccount }),
];
const SALE = sell(4, 160, { ...on("2025-04-01"), ...inAccount });

function shownOf(documents: Parameters<typeof holdingsIn>[0]) {
  const { positions, accounts } = holdingsIn(documents, null);
  // Sorted, because the order of the positions isn't what is tested.
  const held = positions.map(({ quantite }) => quantite).sort();
  return { held, cashEur: accounts[0]?.liquidites, paid: accounts[0]?.apportsNets };
}

// A line that the journal can't account for stays and counts as paid in at its cost, with the cash
// unchanged: 5000 + 10 × 40 = 5400 for the one typed after the sale, 5000 + 3 × 40 = 5120 for the
// unknown share.
test.each([
  {
    name: "other shares",
    lines: [line(10)],
    journal: JOURNAL,
    held: [4],
    cashEur: 4840,
    paid: 5000,
  },
  {
    name: "shares that were sold since",
    lines: [line(10)],
    journal: [...JOURNAL, SALE],
    held: [],
    cashEur: 5000,
    paid: 5000,
  },
  {
    name: "a line that was typed after all that the journal tells",
    lines: [line(10, { createdAt: "2025-05-01T00:00:00.000Z" })],
    journal: [...JOURNAL, SALE],
    held: [10],
    cashEur: 5000,
    paid: 5400,
  },
  {
    name: "a share of which the journal tells nothing",
    lines: [line(3, { ticker: "AIR.PA" })],
    journal: JOURNAL,
    held: [3, 4],
    cashEur: 4840,
    paid: 5120,
  },
])(
  "where typed figures have no day, the journal replaces them: $name",
  async ({ lines, journal, held, cashEur, paid }) => {
    // 999 and 888 are in none of the expected results, so a typed amount that survived would show
    // at once.
    const account: Account = {
      id: "broker",
      type: "cto",
      label: "Courtier",
      currency: "EUR",
      liquidites: 999,
      apportsNets: 888,
      createdAt: "2020-01-01T00:00:00.000Z",
    };
    const local = installLocalStorage();
    const stores = [portfolioStore, transactionStore];
    // The stores are loaded from the empty storage first; the case's documents are put in
    // afterwards.
    await Promise.all(stores.map((store) => store.getState().init()));
    const portfolio = { positions: lines, accounts: [account] };
    expect(shownOf({ portfolio, transactions: journal })).toEqual({ held, cashEur, paid });

    portfolioStore.setState(readPortfolio(portfolio).document);
    await transactionStore.getState().replaceAll(journal);
    const stop = storeWithoutRuledFigures();
    // The rewriting goes on after the call has returned, so the test waits for its mark before it
    // stops the watching.
    await vi.waitFor(() => expect(transactionStore.getState().rulesTyped).toBe(false));
    stop();
    const stored = (key: string) => JSON.parse(local.getItem(`kvn:${key}`) ?? "null");
    const documents = { portfolio: stored("portfolio"), transactions: stored("transactions") };
    // Read again from storage, not from the store's memory: the mark must hold after a restart
    // too.
    expect(transactionStore.read(documents.transactions).rulesTyped).toBe(false);
    expect(shownOf(documents)).toEqual({ held, cashEur, paid });
  },
);
