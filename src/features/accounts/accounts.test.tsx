/*
 * Drives the accounts pages as a user would, against the real stores, with market data replaced by
 * empty answers. Each test fills portfolioStore and, where it matters, the journal in
 * transactionStore, then renders a route or a single card, clicks and types, and checks both the
 * screen and what was stored. The stores are shared by all tests, so they are reset before each
 * one. Texts are matched in French, except where a test switches the language.
 */
import {
  act,
  fireEvent,
  render,
  renderHook,
  screen,
  waitFor,
  within,
} from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter, Route, Routes } from "react-router";
import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import type { Account } from "../../core/accounts/records";
import { transactionStore } from "../../core/journal/transactionStore";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Position } from "../../core/portfolio/records";
import { DEFAULT_SETTINGS } from "../../core/settings/normalize";
import { switchLanguage } from "../../i18n/i18n";
import { buy, cash, sell } from "../../testing/entries";
import { position } from "../../testing/positions";
import { DialogHost } from "../../ui/dialogs/DialogHost";
import { useApplyVersement } from "../contributions/useContributions";
import { AccountDetailRoute, DefaultAccountRedirect } from "./detail/AccountDetailRoute";
import { ComptesPage } from "./list/ComptesPage";
import { PeaFiscalCard } from "./tax/PeaFiscalCard";

vi.mock("../../core/market/marketData", () => ({
  fetchFundamentals: async () => ({}),
  fetchHistoryBatch: async () => ({}),
  fetchQuotes: async () => ({ quotes: {}, fxRates: { EUR: 1 }, timestamp: "" }),
}));

/**
 * Midnight UTC sharp, as for a day that somebody typed, so these accounts count as dated.
 */
const createdAt = "2020-01-15T00:00:00.000Z";

/**
 * The label is the id, which is why headings and buttons are looked up by id below. Contributions
 * of 0 stand for unknown ones, and a test that needs them known sets them.
 */
function account(id: string, type: Account["type"], fields: Partial<Account> = {}): Account {
  const amounts = { liquidites: 0, apportsNets: 0 };
  return { id, type, label: id, currency: "EUR", ...amounts, createdAt, ownerId: "moi", ...fields };
}

function line(compteId: string, fields: Partial<Position> = {}): Position {
  return position({ bourse: "EURONEXT", compteId, ...fields });
}

beforeEach(async () => {
  localStorage.clear();
  // The tests name just the fields that differ from this state. The two holders matter: accounts
  // belong to "moi" unless told otherwise, and "lea" is there for the tests on names and filters.
  portfolioStore.setState({
    hydrated: true,
    _settingsLoaded: true,
    settings: DEFAULT_SETTINGS,
    positions: [],
    accounts: [],
    titulaires: [
      { id: "moi", nom: "Moi", createdAt },
      { id: "lea", nom: "Léa", createdAt },
    ],
    activeTitulaireId: "all",
    quotes: {},
    fxRates: { EUR: 1 },
  });
  // Awaited, so that no transaction of the test before is still in the journal when the next one
  // counts them.
  await transactionStore.getState().clearAll();
});

/**
 * Call it once the stores are filled. DialogHost stands beside the routes rather than inside one,
 * so it stays mounted when the page changes.
 */
function open(path: string) {
  render(
    <MemoryRouter initialEntries={[path]}>
      <Routes>
        <Route path="/comptes" element={<ComptesPage />} />
        <Route path="/comptes/:id" element={<AccountDetailRoute />} />
        <Route path="/cto" element={<DefaultAccountRedirect type="cto" />} />
      </Routes>
      <DialogHost />
    </MemoryRouter>,
  );
  return userEvent.setup();
}

/**
 * This one looks at once and throws if the button is missing, whereas the next two wait and must
 * be awaited. A name given as a string has to match in full, so "Gérer ce compte" doesn't find
 * "Gérer ce compte (old)".
 */
const button = (name: string | RegExp) => screen.getByRole("button", { name });
const dialog = (name: string | RegExp) => screen.findByRole("dialog", { name });
const heading = (name: string) => screen.findByRole("heading", { level: 1, name });
/**
 * Reads the store anew at each call, so it can be polled within waitFor.
 */
const storedAccount = (id: string) =>
  portfolioStore.getState().accounts.find((candidate) => candidate.id === id);

/** Presses the confirming button of the question on screen. */
async function confirm(user: ReturnType<typeof userEvent.setup>, title: RegExp, label: string) {
  // The search stays within the dialog of that title, because questions that follow one another
  // may use the same label, as the two for purging do.
  await user.click(within(await dialog(title)).getByRole("button", { name: label }));
}

test.each([
  ["CHF", true],
  ["EUR", false],
])("cash paid in as %s tells at which rate it counts: %s", async (deviseInstrument, isTold) => {
  portfolioStore.setState({ accounts: [account("swiss", "cto")] });
  const paid = cash("CASH_DEPOSIT", 1060, { accountId: "swiss", deviseInstrument });
  await transactionStore.getState().addTransaction(paid);
  open("/comptes/swiss");
  await heading("swiss");
  // queryAll serves both rows: it gives an empty list for euros, where a get query would throw.
  expect(screen.queryAllByText(/Les devises y comptent/)).toHaveLength(isTold ? 1 : 0);
});

describe("the accounts page", () => {
  test("an account is deleted with all that it holds, after a question that counts it", async () => {
    portfolioStore.setState({
      accounts: [account("old", "cto")],
      positions: [line("old"), line("old", { ticker: "AI.PA" })],
    });
    await transactionStore.getState().addTransaction(cash("INTEREST", 5, { accountId: "old" }));
    const user = open("/comptes");
    await user.click(button("Gérer ce compte (old)"));
    await user.click(screen.getByRole("menuitem", { name: /Supprimer définitivement/ }));
    // The counts come from the two lines and the interest entry above, so the user knows what goes
    // with the account.
    expect(await dialog(/DÉFINITIVEMENT/)).toHaveTextContent("2 positions et 1 transaction");
    await confirm(user, /DÉFINITIVEMENT/, "Tout supprimer");
    // Waits for the empty page before the stores are read, since the deletion is asynchronous.
    await screen.findByText("Aucun compte pour l'instant");
    expect(portfolioStore.getState().positions).toEqual([]);
    expect(transactionStore.getState().transactions.size).toBe(0);
  });

  test("only an account that lacks a cent is overdrawn", async () => {
    portfolioStore.setState({
      accounts: [account("emptied", "cto", { liquidites: 0.3 - 0.1 - 0.2 })],
    });
    open("/comptes");
    expect(screen.queryByTestId("account-negative-cash-hint")).toBeNull();
    await act(() => portfolioStore.getState().setAccountLiquidites("emptied", -0.01));
    expect(screen.getByTestId("account-negative-cash-hint")).toBeVisible();
  });

  test("one holder's accounts are shown at a time, and two can't share a name", async () => {
    portfolioStore.setState({
      accounts: [account("PEA Paul", "pea"), account("PEA Léa", "pea", { ownerId: "lea" })],
    });
    const user = open("/comptes");
    await user.click(button(/^Léa/));
    expect(screen.queryByRole("link", { name: "PEA Paul" })).toBeNull();
    expect(screen.getByRole("link", { name: "PEA Léa" })).toBeVisible();

    await user.click(button("Ajouter un titulaire"));
    const prompt = await dialog("Ajouter un titulaire");
    // The keyboard types into whatever has the focus, so the field must have it first.
    await waitFor(() => expect(within(prompt).getByRole("textbox")).toHaveFocus());
    // Spaces around the name and the case of its letters make no difference: this is still "Léa".
    await user.keyboard(" léa {Enter}");
    expect(prompt).toHaveTextContent("Un titulaire « léa » existe déjà.");
  });

  test("another holder can't take the default one's English name either", async () => {
    await switchLanguage("en");
    // The language is global. Registered this way, the switch back happens even if the test fails
    // halfway.
    onTestFinished(() => switchLanguage("fr"));
    const user = open("/comptes");
    await user.click(button("Rename Léa"));
    const prompt = await dialog("Rename the holder");
    await user.clear(within(prompt).getByRole("textbox"));
    // The default holder is stored as "Moi", so no stored name equals "me". The clash is with the
    // name under which English shows that holder.
    await user.type(within(prompt).getByRole("textbox"), "me{Enter}");
    expect(within(prompt).getByRole("textbox")).toBeInvalid();
    expect(prompt).toHaveTextContent('A holder "me" already exists.');
  });
});

describe("the account page", () => {
  test("an account gets the opening day that the dialog asks for, and without a name the one that it shows", async () => {
    await switchLanguage("en");
    onTestFinished(() => switchLanguage("fr"));
    const user = open("/comptes");
    await user.click(button(/Open a new account|Open an account/));
    await user.click(await screen.findByRole("radio", { name: /^Life insurance/ }));
    // Read before the form is sent, since the dialog and its placeholder are gone afterwards.
    const shown = screen.getByTestId("create-account-label").getAttribute("placeholder");
    const openedOn = screen.getByLabelText("Opening date (optional)");
    // Sets the whole date in one change, as a date picker would. It is stored as midnight UTC of
    // that day.
    fireEvent.change(openedOn, { target: { value: "2015-03-02" } });
    await user.click(button("Open account"));
    await waitFor(() => expect(portfolioStore.getState().accounts).toHaveLength(1));
    const opened = { label: shown, createdAt: "2015-03-02T00:00:00.000Z" };
    expect(portfolioStore.getState().accounts).toMatchObject([opened]);
    expect(shown).toMatch(/^Life insurance/);
  });

  test("cash is typed as people write it, until the journal knows better", async () => {
    portfolioStore.setState({ accounts: [account("cto-default", "cto")] });
    const user = open("/cto");
    await heading("cto-default");
    await user.click(button("Modifier Liquidités"));
    // Refused rather than cut down to 12: the field stays open and is marked invalid.
    await user.keyboard("12 euros{Enter}");
    expect(screen.getByRole("textbox", { name: "Liquidités" })).toBeInvalid();
    await user.clear(screen.getByRole("textbox", { name: "Liquidités" }));
    await user.keyboard("1 250,5{Enter}");
    await waitFor(() => expect(storedAccount("cto-default")?.liquidites).toBe(1250.5));
    // The next keys rely on this: Enter presses the button that has the focus again and reopens
    // the field.
    await waitFor(() => expect(button("Modifier Liquidités")).toHaveFocus());
    await user.keyboard("{Enter}0{Enter}");
    // A typed 0 is an answer, so cash no longer asks to be filled in, although the account started
    // with 0 as well.
    await waitFor(() => expect(storedAccount("cto-default")?.liquidites).toBe(0));
    expect(screen.getAllByText(/à renseigner/)).toHaveLength(1); // the contributions

    const deposit = cash("CASH_DEPOSIT", 3000, { accountId: "cto-default" });
    await transactionStore.getState().addTransaction(deposit);
    // From the first entry on, the cash is computed from the journal, so the button for typing it
    // goes away.
    await waitFor(() =>
      expect(screen.queryByRole("button", { name: "Modifier Liquidités" })).toBeNull(),
    );
    expect(screen.getAllByText(/Calculé automatiquement depuis votre journal/)).toHaveLength(2);
  });

  test("purging the journal asks twice, and clears what an archived account kept of it", async () => {
    const archivedAt = "2025-01-15T00:00:00.000Z";
    portfolioStore.setState({
      accounts: [account("a", "av", { archivedAt, liquidites: 40, apportsNets: 90 })],
    });
    await transactionStore.getState().addTransaction(buy(1, 50, { accountId: "a" }));
    const user = open("/comptes/a");
    await user.click(button("Gérer ce compte"));
    await user.click(screen.getByRole("menuitem", { name: "Purger le journal (1)" }));
    expect(await dialog(/^Purger la transaction/)).toHaveTextContent("40,00 €");
    await confirm(user, /^Purger la transaction/, "Purger");
    // The first yes deletes nothing; the entry goes with the second one.
    expect(transactionStore.getState().transactions.size).toBe(1);
    await confirm(user, /^Confirmation finale/, "Purger");
    // This message comes once the purge is done, so the stores can be read right after it.
    await confirm(user, /^1 transaction effacée\. Snapshot/, "OK");
    expect(transactionStore.getState().transactions.size).toBe(0);
    expect(storedAccount("a")).toMatchObject({ liquidites: 0, apportsNets: 0 });
  });

  test("a refused change of type is told beside it, and saves nothing after it", async () => {
    // The holder already has an active PEA, which is what makes the change of the second account
    // to that type fail.
    portfolioStore.setState({ accounts: [account("pea-1", "pea"), account("cto-1", "cto")] });
    const user = open("/comptes/cto-1");
    await user.click(button("Renommer le compte"));
    const form = within(await dialog("Modifier le compte"));
    await user.clear(form.getByTestId("account-label"));
    await user.selectOptions(form.getByTestId("account-type"), "pea");
    await user.type(form.getByTestId("account-tax-rate"), "12,5{Enter}");
    expect(await form.findByRole("alert")).toHaveTextContent("Moi a déjà un PEA actif");
    // The name was emptied in the same form and is still stored as it was, so a refused type holds
    // back the other fields too.
    expect(storedAccount("cto-1")).toMatchObject({ type: "cto", label: "cto-1" });

    await user.selectOptions(form.getByTestId("account-type"), "av");
    await user.click(form.getByRole("button", { name: "Enregistrer" }));
    // With the name left empty, the account is called after its new type. The rate typed before
    // the refusal is still in the form and is saved now, and the opening day doesn't change.
    await heading("Assurance-Vie");
    expect(storedAccount("cto-1")).toMatchObject({
      type: "av",
      tauxImpositionMoyenPct: 12.5,
      createdAt,
    });
  });

  test("a young life insurance tells when it was opened, not when its eighth year ends", async () => {
    // Counted back from the present year, so that the account stays well under eight years
    // whenever the test runs.
    const year = new Date().getFullYear() - 3;
    const openedAt = `${year}-01-15T00:00:00.000Z`;
    portfolioStore.setState({ accounts: [account("a", "av", { createdAt: openedAt })] });
    const user = open("/comptes/a");
    await user.click(await screen.findByRole("button", { name: "Fiscalité du compte" }));
    // The full stop is part of the pattern: the sentence has to end with the opening day.
    expect(screen.getByText(new RegExp(`^Ouvert le 15 janvier ${year}\\.`))).toBeVisible();
  });

  test("what was paid into a life insurance is no gain, and unknown it gives no tax", async () => {
    // Valued by hand at 5200 for a cost of 5000, so the line needs no quote, and the mocked market
    // has none.
    const fund = line("a", {
      id: "fund",
      ticker: "manual:fund",
      quantite: 1,
      prixRevient: 5000,
      valorisationManuelle: true,
      coursManuel: 5200,
    });
    portfolioStore.setState({ accounts: [account("a", "av")], positions: [fund] });
    const user = open("/comptes/a");
    await user.click(await screen.findByRole("button", { name: "Fiscalité du compte" }));
    expect(screen.getByText(/^Renseignez vos apports nets/)).toBeVisible();

    // The hook gives a function that has to be called outside a component, hence renderHook.
    const applyVersement = renderHook(() => useApplyVersement()).result.current;
    const contribution = { montant: "300", prixPart: "", date: "2026-01-05" };
    await act(() => portfolioStore.getState().setAccountApportsNets("a", 5000));
    await act(() => applyVersement(fund, contribution));
    expect(storedAccount("a")?.apportsNets).toBe(5300);
    // The gain is still 5200 less 5000. The payment of 300 raises the value and the contributions
    // alike; if it raised the value alone, this would read 500.
    const gain = await screen.findByText("Gain latent estimé");
    expect(gain.parentElement).toHaveTextContent("200,00 €");
  });

  test("a PEA has its fifth anniversary at midnight, on a page that stays open too", async () => {
    // Months count from 0, so this is 4 February in local time, two seconds before midnight. The
    // clock is replaced before the render, so that timers set by the card are fake ones too.
    vi.useFakeTimers({ now: new Date(2026, 1, 4, 23, 59, 58) });
    onTestFinished(() => void vi.useRealTimers());
    const pea = account("a", "pea", { createdAt: "2021-02-05T00:00:00.000Z" });
    render(<PeaFiscalCard account={pea} allAccounts={[pea]} />);
    expect(screen.queryByText("Fiscalité 5 ans active")).toBeNull();
    // Three seconds pass midnight into the anniversary, without a new render from the test.
    await act(() => vi.advanceTimersByTimeAsync(3000));
    expect(screen.getByText("Fiscalité 5 ans active")).toBeVisible();
  });

  test.each([
    { type: "pea", told: /^Exonération IR .* depuis le 2 avril 2024/ },
    { type: "av", told: /^Depuis le 2 avril 2027/ },
  ] as const)("a new $type isn't one of today: its page asks when it was opened", async (plan) => {
    // Only Date is replaced. The real timers keep running, since the find queries wait with them.
    // The time of day matters: an account created at such a moment isn't taken as opened then.
    vi.useFakeTimers({ now: new Date("2028-12-25T10:12:31.004Z"), toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    portfolioStore.setState({ accounts: [] });
    const opened = await portfolioStore.getState().addAccount({ type: plan.type });
    // The check of ok narrows the type of the result, which has an id only when the account was
    // added.
    const user = open(`/comptes/${opened.ok && opened.id}`);
    const field = await screen.findByLabelText("Quand ce compte a-t-il été ouvert ?");
    // 2028 is the year of creation, 2033 and 2036 are five and eight years later. None may appear,
    // as each would rest on an opening day that nobody gave.
    expect(screen.queryByText(/avant cette date|PFU|\b20(28|33|36)\b/)).toBeNull();

    fireEvent.change(field, { target: { value: "2029-04-02" } });
    expect(screen.getByText("Cette date n'est pas encore passée.")).toBeVisible();
    // Five years on gives the PEA its date in 2024, eight years on gives the life insurance its
    // own in 2027.
    fireEvent.change(field, { target: { value: "2019-04-02" } });
    await user.click(button("Enregistrer"));
    expect(await screen.findByText(plan.told)).toBeVisible();
  });

  test("a PEA names the withdrawals that gave no room back", async () => {
    const pea = account("a", "pea");
    const left = { accountId: "a", date: "2026-02-01T12:00:00.000Z" };
    portfolioStore.setState({ accounts: [pea] });
    const { addTransaction } = transactionStore.getState();
    await addTransaction(cash("CASH_DEPOSIT", 9000, { ...left, id: "in" }));
    await addTransaction(cash("CASH_WITHDRAWAL", -4000, { ...left, id: "out" }));
    // 9000 paid in less 4000 taken out leaves net contributions of 5000. That figure alone would
    // hide the withdrawal, so the card has to find it in the journal.
    render(<PeaFiscalCard account={{ ...pea, apportsNets: 5000 }} allAccounts={[pea]} />);
    expect(screen.getByText(/Votre journal compte 4\s000,00\s€ de retraits/)).toBeVisible();
  });

  test("what was paid into a PER isn't taken for nothing until it is known", async () => {
    portfolioStore.setState({ accounts: [account("a", "per")] });
    const user = open("/comptes/a");
    await user.click(await screen.findByRole("button", { name: "Fiscalité du compte" }));
    expect(screen.getByText(/^Vos versements ne sont pas connus/)).toBeVisible();
    await act(() => portfolioStore.getState().setAccountApportsNets("a", 1000));
    const saving = await screen.findByText("Économie d'impôt estimée");
    // 30% of the 1000 just set. While the contributions were 0, the page asked for them instead of
    // showing a saving of nothing.
    expect(saving.parentElement).toHaveTextContent("300,00 €");
  });

  test("a sale of New Year's Day counts for the new year west of Greenwich too", async () => {
    vi.stubEnv("TZ", "America/Martinique");
    onTestFinished(() => void vi.unstubAllEnvs());
    portfolioStore.setState({ accounts: [account("a", "cto")] });
    const { addTransaction } = transactionStore.getState();
    // In that zone this moment is still 20:00 on 31 December. Read by the local clock, the sale
    // would belong to the year before.
    const date = `${new Date().getFullYear()}-01-01T00:00:00.000Z`;
    await addTransaction(buy(2, 100, { accountId: "a", date: createdAt }));
    await addTransaction(sell(1, 80, { accountId: "a", date }));
    open("/comptes/a");
    // The purchase dates from 2020, so the sale is this year's only entry and the panel shows that
    // it was counted.
    expect(await screen.findByText("Activité YTD")).toBeVisible();
    expect(screen.getByRole("heading", { name: /^Répartition par secteur/ })).toBeVisible();
  });

  test("an address that asks to add opens the dialog once; an unknown account leads back", async () => {
    portfolioStore.setState({ accounts: [account("pea-1", "pea")] });
    const user = open("/comptes/pea-1?add=1");
    await user.click(
      within(await screen.findByRole("dialog")).getByRole("button", { name: "Fermer" }),
    );
    // The address still asked to add when the page opened, yet closing the dialog must not bring
    // it back.
    await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
    // Takes the account away under the open page, which then leads to the list.
    portfolioStore.setState({ accounts: [] });
    await heading("Comptes");
  });
});
