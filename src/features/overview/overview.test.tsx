/*
 * Renders the overview page with its dialogs and checks what a user reads and clicks there. The
 * stores are the real ones, shared by the whole module, so they are reset before each test; market
 * data is replaced by empty answers. A test first fills the stores, then opens the page, then
 * looks at the screen or back into the stores. The cases cover a journal that is slow or
 * unreadable, the choice of holder, the net worth, and transfers between accounts, including those
 * that are refused or fail halfway.
 */
import { act, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import type { Account } from "../../core/accounts/records";
import { currentMonth } from "../../core/format/calendar";
import { transactionStore } from "../../core/journal/transactionStore";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { DEFAULT_SETTINGS } from "../../core/settings/normalize";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import type { WealthItem } from "../../core/wealth/records";
import { wealthStore } from "../../core/wealth/wealthStore";
import { buy, cash, sell } from "../../testing/entries";
import { position } from "../../testing/positions";
import { DialogHost } from "../../ui/dialogs/DialogHost";
import { reconciliationStore } from "../reconciliation/reconciliationStore";
import { SynthesePage } from "./SynthesePage";

// Vitest hoists this call above the imports, so the page and the stores get these functions from
// the start. No quote ever arrives: amounts come from what a test puts in the stores.
vi.mock("../../core/market/marketData", () => ({
  fetchFundamentals: async () => ({}),
  fetchFundamentalsBatch: async () => ({}),
  fetchHistoryBatch: async () => ({}),
  fetchQuotes: async () => ({ quotes: {}, fxRates: { EUR: 1 }, timestamp: "" }),
}));

const createdAt = "2020-01-15T00:00:00.000Z";
/**
 * The account other tests spread from, changing the id, the type or the owner. It names no owner
 * itself.
 */
const pea: Account = {
  id: "pea-default",
  type: "pea",
  label: "PEA",
  currency: "EUR",
  liquidites: 0,
  apportsNets: 0,
  createdAt,
};

// Storage is emptied before the stores, which live as long as the module and would carry one
// test's data into the next. A dollar is worth half a euro, which keeps the sums easy to check by
// hand.
beforeEach(async () => {
  localStorage.clear();
  portfolioStore.setState({
    hydrated: true,
    _settingsLoaded: true,
    settings: { ...DEFAULT_SETTINGS, wizardSeen: true },
    positions: [],
    accounts: [pea],
    titulaires: [{ id: "moi", nom: "Moi", createdAt }],
    activeTitulaireId: "all",
    quotes: {},
    fxRates: { EUR: 1, USD: 0.5 },
  });
  const stores = [transactionStore, wealthStore, liabilitiesStore, reconciliationStore];
  for (const store of stores) await store.getState().clearAll();
});

/**
 * To be called once the stores hold what the test needs. It returns the simulated user, which the
 * tests that only read the page ignore.
 */
function open() {
  render(
    <MemoryRouter initialEntries={["/synthese"]}>
      <SynthesePage />
      <DialogHost />
    </MemoryRouter>,
  );
  return userEvent.setup();
}

describe("while the journal", () => {
  // The real init is kept before a test replaces it, and put back after each one; otherwise later
  // tests would open the page with a journal that doesn't load.
  const { init } = transactionStore.getState();
  afterEach(() => transactionStore.setState({ init }));

  test("is being read, nobody with holdings is welcomed as a newcomer", async () => {
    // A promise runs its executor at once, so finish is already the real resolver when the page
    // opens. The empty function only gives the variable a value before that.
    let finish = () => {};
    const reading = new Promise<void>((resolve) => {
      finish = resolve;
    });
    transactionStore.setState({ hydrated: false, init: () => reading });
    open();
    // Lets the wealth store finish its own loading, so that the check below is made while the
    // journal is what the page still waits for.
    await wealthStore.getState().init();
    expect(document.body).not.toHaveTextContent(/Synthèse|Bienvenue/);

    const entries = [cash("CASH_DEPOSIT", 1000), buy(10, 600)];
    const transactions = new Map(entries.map((entry) => [entry.id, entry]));
    // The entries and the hydrated flag are set together, before the promise resolves, so the page
    // can't see a journal that is ready but empty.
    transactionStore.setState({ transactions, hydrated: true });
    finish();
    expect(await screen.findByText("Actifs financiers", { selector: "div" })).toBeVisible();
    expect(document.body).not.toHaveTextContent("Bienvenue");
  });

  test("can't be read, the page says so and shows no figure", async () => {
    // Here init ends normally but hydrated stays false: that is how a journal that couldn't be
    // read looks to the page.
    transactionStore.setState({ hydrated: false, init: async () => {} });
    open();
    expect(await screen.findByRole("alert")).toHaveTextContent("Redémarrez l'application");
    expect(document.body).not.toHaveTextContent("€");
  });
});

test("this year's sales are those of the chosen holder", async () => {
  const lea = { id: "lea", nom: "Léa", createdAt };
  const { titulaires } = portfolioStore.getState();
  portfolioStore.setState({
    titulaires: [...titulaires, lea],
    accounts: [pea, { ...pea, id: "cto", ownerId: "lea" }],
  });
  // Dated in the current year, whichever year the test runs in, so that the sale counts as this
  // year's.
  const date = `${new Date().getFullYear()}-01-05T10:00:00.000Z`;
  const ofLea = { accountId: "cto", date };
  // Both accounts have a purchase, but the one sale belongs to the second holder's account.
  const entries = [buy(10, 600), buy(2, 100, ofLea), sell(1, 80, { ...ofLea, id: "sale" })];
  await transactionStore.getState().bulkAdd(entries);
  open();
  expect(await screen.findByText("Activité YTD")).toBeVisible();
  // The store changes outside of a user event, so act is needed for React to render before the
  // next line. The holder chosen now has no sale, and the section disappears.
  act(() => portfolioStore.setState({ activeTitulaireId: "moi" }));
  expect(screen.queryByText("Activité YTD")).toBeNull();
});

describe("the net worth", () => {
  // The given fields come last, so they can replace the category or the currency set here.
  const add = (label: string, value: number, fields: Partial<WealthItem> = {}) =>
    wealthStore.getState().addWealthItem({
      label,
      category: "savings",
      value,
      devise: "EUR",
      ...fields,
    });
  // Balances by label, which asks for labels that differ within a test.
  const values = () =>
    Object.fromEntries(wealthStore.getState().items.map(({ label, value }) => [label, value]));

  /** Fills the dialog in, and answers with its button. */
  async function prepareTransfer(user: ReturnType<typeof userEvent.setup>, amount: string) {
    // The button on the page and the one in the dialog have the same name, hence the searches
    // limited to the dialog once it is open.
    await user.click(await screen.findByRole("button", { name: "Transférer" }));
    const dialog = await screen.findByRole("dialog");
    await user.type(within(dialog).getByRole("textbox"), amount);
    return within(dialog).getByRole("button", { name: "Transférer" });
  }

  test("is what is owned less what is owed, in one currency", async () => {
    await add("Maison", 1000, { category: "real_estate" });
    await add("Compte à New York", 400, { devise: "USD" });
    // Without interest and with a start far in the future, the whole 300 is still owed.
    await liabilitiesStore.getState().addLiability({
      label: "Prêt",
      type: "other",
      principal: 300,
      annualRatePct: 0,
      termMonths: 12,
      startDate: "2999-01-01",
      dayOfMonth: 1,
      devise: "USD",
    });
    open();
    // 1000 + 400 × 0.5 − 300 × 0.5 = 1050: both the asset and the debt in dollars are converted.
    expect(await screen.findByTestId("net-worth-value")).toHaveTextContent("1 050,00 €");
  });

  test("money moves between two accounts, but no more than there is", async () => {
    await add("Livret", 50);
    await add("Courant", 100, { category: "checking" });
    const user = open();
    // Half a euro more than the 100 of the account that pays.
    const confirm = await prepareTransfer(user, "100,50");
    expect(confirm).toBeDisabled();
    // Six backspaces erase the six characters of "100,50". The 40.25 typed instead leaves 59.75 on
    // one side and makes 90.25 on the other.
    await user.type(screen.getByRole("textbox"), "{Backspace>6/}40,25");
    await user.click(confirm);
    await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
    expect(values()).toEqual({ Courant: 59.75, Livret: 90.25 });
  });

  test("a reconciled account gets an entry, and none once its month is locked", async () => {
    const month = currentMonth();
    await add("Livret", 50);
    const checking = await add("Courant", 100, { category: "checking" });
    const { ensureMonth, getMonth, setMonthLocked } = reconciliationStore.getState();
    // Opens the month for the paying account alone; this is what makes the transfer write an entry
    // there.
    await ensureMonth(checking.id, month);
    const user = open();
    await user.click(await prepareTransfer(user, "30"));
    await waitFor(() => expect(values()).toEqual({ Courant: 70, Livret: 80 }));
    // Matching against an array also compares its length, so a second entry would fail the test.
    expect(getMonth(checking.id, month)?.entries).toMatchObject([{ amount: -30 }]);

    await setMonthLocked(checking.id, month, true);
    // The first dialog has to be gone before the next transfer, or the search for a dialog could
    // find the old one.
    await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
    await user.click(await prepareTransfer(user, "10"));
    expect(await screen.findByText(/^Courant — Mois verrouillé/)).toBeVisible();
    await user.click(screen.getByRole("button", { name: "OK" }));
    // The refused 10 left neither account: both balances are those of the first transfer.
    expect(values()).toEqual({ Courant: 70, Livret: 80 });
  });

  test("money that can't reach the other account comes back to the first", async () => {
    const month = currentMonth();
    await add("Livret", 50);
    const checking = await add("Courant", 100, { category: "checking" });
    await reconciliationStore.getState().ensureMonth(checking.id, month);
    // Set up after the accounts and the month, whose own writes must succeed. From here on, each
    // write to storage throws.
    const refusal = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
      throw new Error("Stockage plein");
    });
    // Registered right away so that storage works again for the next tests even if an expectation
    // fails.
    onTestFinished(() => refusal.mockRestore());
    const user = open();
    await user.click(await prepareTransfer(user, "30"));
    expect(await screen.findByText("Stockage plein")).toBeVisible();
    await user.click(screen.getByRole("button", { name: "OK" }));
    expect(values()).toEqual({ Courant: 100, Livret: 50 });
    // If the month were missing, entries would be undefined and the check would fail: the month
    // must still be there, with no entry left from the failed transfer.
    const { entries } = reconciliationStore.getState().getMonth(checking.id, month) ?? {};
    expect(entries).toEqual([]);
  });
});

test("a fund of a life insurance stands under its envelope, without its made-up ticker", async () => {
  const account: Account = { ...pea, id: "av", type: "av", label: "Contrat" };
  const fund = position({
    id: "fund",
    ticker: "manual:f986",
    nom: "Fonds euro",
    compteId: "av",
    valorisationManuelle: true,
    coursManuel: 110,
    coursManuelDate: createdAt,
    createdAt,
  });
  portfolioStore.setState({ accounts: [account], positions: [fund] });
  open();
  // The name is found first, then its whole row, since the envelope stands elsewhere in the same
  // list item.
  const row = (await screen.findByText("Fonds euro")).closest("li");
  expect(row).toHaveTextContent("Assurance-Vie");
  // Neither the start of the ticker nor the name of the default envelope may appear.
  expect(row).not.toHaveTextContent(/manual|PEA/);
});
