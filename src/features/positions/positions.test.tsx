/*
 * Drives the table and the two dialogs for adding a position as a user would, with the real
 * portfolio and journal stores behind them. Only the market data module is replaced, so a click
 * runs through the component into `addPosition` or the journal, and the tests check both the
 * screen and the stores. The stores outlive a test, which is why they are put back to a known
 * state before each one. Rates, quotes and lookups come from the `market` object, which a test may
 * change before it renders.
 */
import { act, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { Account } from "../../core/accounts/records";
import { transactionStore } from "../../core/journal/transactionStore";
import type { SearchAnswer, TickerInfo } from "../../core/market/records";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Position } from "../../core/portfolio/records";
import { DEFAULT_SETTINGS } from "../../core/settings/normalize";
import { usePositionsWithQuotes } from "../../core/valuation/hooks";
import { account } from "../../testing/accounts";
import { buy, cash, sell } from "../../testing/entries";
import { position } from "../../testing/positions";
import { DialogHost } from "../../ui/dialogs/DialogHost";
import { positionDetailStore } from "../requests/openers";
import { AddPositionDialog } from "./AddPositionDialog";
import { ManualSupportDialog } from "./ManualSupportDialog";
import { PortfolioTable } from "./PortfolioTable";

/**
 * The mock factory below runs before the imports, so what it uses has to be hoisted along with it;
 * a plain `const` wouldn't be initialised yet.
 */
const market = vi.hoisted(() => ({
  fxRates: { EUR: 1 } as Record<string, number>,
  lookUp: vi.fn<(ticker: string) => Promise<TickerInfo>>(),
  fetchQuotes: vi.fn(),
}));

vi.mock("../../core/market/marketData", () => ({
  fetchQuotes: market.fetchQuotes,
  // Reads the field at the time of the call, so a test can swap the rates by assigning
  // `market.fxRates`.
  fetchFxRates: async () => market.fxRates,
  fetchFundamentals: async () => ({}),
  fetchTickerInfo: market.lookUp,
  // Gives the same two results whatever is typed, so the tests can search for any text.
  searchTickers: async (): Promise<SearchAnswer> => ({
    query: "",
    rewrites: [],
    results: [
      { ticker: "NVDA", nom: "NVIDIA", exchange: "NMS", type: "Equity", industry: null },
      { ticker: "AIR.PA", nom: "Airbus", exchange: "PAR", type: "Equity", industry: null },
    ],
  }),
}));

const onClose = vi.fn();

// Storage is cleared because the tables remember their sort there. The stub implementations are
// set again each time, which also undoes a `mockReturnValue` left by the previous test.
beforeEach(async () => {
  localStorage.clear();
  onClose.mockClear();
  market.fxRates = { EUR: 1 };
  market.fetchQuotes.mockImplementation(async () => {
    // No quotes by default: a test that needs a market price puts it in the store itself.
    return { quotes: {}, fxRates: market.fxRates, timestamp: "" };
  });
  // NVDA is the one instrument in dollars and on an exchange that a PEA doesn't accept. Any other
  // ticker is a plain euro share.
  market.lookUp.mockImplementation(async (ticker) => {
    const [devise, bourse] = ticker === "NVDA" ? ["USD", "NASDAQ"] : ["EUR", "EURONEXT"];
    return { ticker, nom: null, devise, bourse, type: "EQUITY", secteur: "technologie" };
  });
  portfolioStore.setState({
    hydrated: true,
    _settingsLoaded: true,
    settings: DEFAULT_SETTINGS,
    positions: [],
    accounts: ["account", "cto-default"].map((id) => account(id)),
    quotes: {},
    fxRates: { EUR: 1 },
  });
  positionDetailStore.setState({ shown: null });
  // Awaited, so that no entry of an earlier test can turn an account without a journal into one
  // that has it.
  await transactionStore.getState().clearAll();
});

/**
 * Throws unless exactly one button matches, so it suits only screens where the name is unique.
 */
const button = (name: string | RegExp) => screen.getByRole("button", { name });
/**
 * In the order of the store's map. Tests that slice off the first entry count on their own opening
 * deposit being there.
 */
const journal = () => [...transactionStore.getState().transactions.values()];

const AIRBUS = position({
  ticker: "AIR.PA",
  nom: "Airbus",
  quantite: 1,
  compte: "CTO",
  compteId: "cto-default",
});

/**
 * Reads its lines from the stores through the hook, as sold lines exist only in the journal. The
 * fixed `tableId` makes a second mount find the sort that the first one saved.
 */
function HeldLines() {
  const positions = usePositionsWithQuotes({ includeClosed: true });
  return (
    <MemoryRouter>
      <PortfolioTable positions={positions} tableId="cto-actions" showSecteur />
    </MemoryRouter>
  );
}

describe("the table", () => {
  const line = (ticker: string, fields: Partial<Position> = {}): Position => ({
    ...AIRBUS,
    ticker,
    nom: ticker,
    ...fields,
  });

  // Replaces all typed positions; without arguments none are left and only the journal supplies
  // lines. `DialogHost` has to be mounted too, because the questions asked before a deletion
  // appear in it.
  function showLines(...positions: Position[]) {
    portfolioStore.setState({ positions });
    const { unmount } = render(
      <>
        <HeldLines />
        <DialogHost />
      </>,
    );
    return { user: userEvent.setup(), unmount };
  }

  // The header row matches none of the names and gives the leading `undefined` in the expected
  // lists.
  const names = () =>
    screen.getAllByRole("row").map((row) => /^(Alpha|Beta|Gamma)/.exec(row.textContent ?? "")?.[0]);

  test("opens in the order in which it was left", async () => {
    const alpha = line("A", { nom: "Alpha", quantite: 2 });
    const gamma = line("G", { nom: "Gamma" });
    const { user, unmount } = showLines(gamma, alpha, line("B", { nom: "Beta", quantite: 3 }));
    // By value, largest first: the quantities are 3, 2 and 1 at the same price.
    expect(names()).toEqual([undefined, "Beta", "Alpha", "Gamma"]);
    await user.click(button("Nom"));
    expect(names()).toEqual([undefined, "Gamma", "Beta", "Alpha"]);
    unmount();
    render(<HeldLines />);
    // The first click on "Nom" sorted downwards. This one turns to ascending only because the new
    // mount remembered that; a table that had forgotten would sort downwards again.
    await user.click(button("Nom"));
    expect(names()).toEqual([undefined, "Alpha", "Beta", "Gamma"]);
  });

  test("a line that was sold tells what it brought, and has no cost or price of 0", async () => {
    const { addTransaction } = transactionStore.getState();
    await addTransaction(buy(1, 50, { accountId: "cto-default" }));
    await addTransaction(sell(1, 60, { accountId: "cto-default" }));
    showLines();
    const row = screen.getByRole("row", { name: /Vendu/ });
    // The two dashes stand for the cost and the price, and the gain is 60 - 50 = 10. `\s` also
    // matches the no-break spaces in formatted amounts.
    expect(within(row).getAllByRole("cell", { name: "—" })).toHaveLength(2);
    expect(within(row).getByRole("cell", { name: /^\+10,00\s€$/ })).toBeVisible();
  });

  test("a line goes after a question, unless its journal stands in the way", async () => {
    for (const ticker of ["TTE.PA", "OR.PA"]) {
      // A journal entry for each of the two lines that must not go. MC.PA gets none and can be
      // deleted. OR.PA also has an id of its own, which must not get it past the check.
      const purchase = buy(1, 50, { accountId: "cto-default", ticker });
      await transactionStore.getState().addTransaction(purchase);
    }
    const { user } = showLines(line("TTE.PA"), line("OR.PA", { id: "own" }), line("MC.PA"));
    const answer = async (ticker: string, question: RegExp, pressed: string) => {
      const row = screen.getByRole("row", { name: new RegExp(`^${ticker}`) });
      await user.click(within(row).getByRole("button", { name: "Supprimer" }));
      const dialog = await screen.findByRole("dialog", { name: question });
      await user.click(within(dialog).getByRole("button", { name: pressed }));
    };
    await answer("MC.PA", /du portefeuille \?$/, "Supprimer");
    await waitFor(() => expect(screen.queryByText("MC.PA")).toBeNull());
    await answer("TTE.PA", /^Suppression impossible$/, "Annuler");
    await answer("OR.PA", /^Suppression impossible$/, "Annuler");
    expect(portfolioStore.getState().positions).toHaveLength(2);
    // The clicks on the buttons inside a row must not count as clicks on the row, which would open
    // the details.
    expect(positionDetailStore.getState().shown).toBeNull();
  });

  // The interest entry gives the account a journal that says nothing about the line, so the
  // deletion goes through in both cases. The line costs 50, which takes the contributions from
  // 1050 to 1000.
  test.each([
    ["of an account without a journal", []],
    ["beside a journal", [cash("INTEREST", 1, { accountId: "cto-default" })]],
  ])("a line %s takes its cost out of the contributions", async (_name, journal) => {
    await transactionStore.getState().bulkAdd(journal);
    const account: Account = {
      id: "cto-default",
      type: "cto",
      label: "CTO",
      currency: "EUR",
      liquidites: 0,
      apportsNets: 1050,
      apportsNetsAsOf: "2026-01-01",
      createdAt: "2020-01-01T00:00:00.000Z",
    };
    portfolioStore.setState({ accounts: [account] });
    const { user } = showLines(line("MC.PA"));
    await user.click(button("Supprimer"));
    // The correction is offered, not applied unasked: the box has to be ticked.
    await user.click(await screen.findByRole("checkbox", { name: /1\s050,00\s€ → 1\s000,00\s€/ }));
    // The search is limited to the dialog because the row has a button of the same name.
    await user.click(within(screen.getByRole("dialog")).getByRole("button", { name: "Supprimer" }));
    await waitFor(() => expect(portfolioStore.getState().accounts[0]?.apportsNets).toBe(1000));
    expect(portfolioStore.getState().positions).toEqual([]);
  });

  test("the market's state explains itself without opening the line, which a click does", async () => {
    portfolioStore.setState({
      quotes: {
        "MC.PA": {
          ticker: "MC.PA",
          prix: 600,
          devise: "EUR",
          variation: 6,
          variationPct: 1,
          marketState: "POSTPOST",
          timestamp: "",
        },
      },
    });
    const { user } = showLines(line("MC.PA", { nom: "LVMH" }));
    await user.click(button(/^Marché : Après-bourse/));
    // The explanation is clicked as well as the badge, since a click in either could bubble up to
    // the row and open the line.
    await user.click(await screen.findByText(/Séance après-bourse/));
    expect(positionDetailStore.getState().shown).toBeNull();
    await user.keyboard("{Escape}");
    // With one share the price and the value are both 600,00 €, so the selector picks a single
    // cell.
    await user.click(screen.getByText("600,00 €", { selector: "td:nth-of-type(5)" }));
    expect(positionDetailStore.getState().shown).toMatchObject({ ticker: "MC.PA" });
  });

  test("a sold line tells on which day and with what gain, in Paris too", async () => {
    const { addTransaction } = transactionStore.getState();
    // In Paris this moment is already 00:59 on 6 March, yet the badge must name 5 March, the day
    // in the journal.
    const sale = { accountId: "cto-default", date: "2026-03-05T23:59:39.000Z" };
    await addTransaction(buy(2, 100, { accountId: "cto-default" }));
    // The second argument is the total of the entry, not a price per share: 96.50 - 100 = -3.50
    // for the two shares.
    await addTransaction(sell(2, 96.5, sale));
    showLines();
    const badge = await screen.findByText("Vendu");
    expect(badge.title).toBe("Position clôturée le 05/03/2026 (plus-value réalisée : -3.50 €)");
    expect(screen.queryByRole("button", { name: "Supprimer" })).toBeNull();
  });
});

describe("adding a position", () => {
  async function openFor(compte: "PEA" | "CTO", instrument: RegExp) {
    const user = userEvent.setup();
    render(
      <>
        <AddPositionDialog
          open
          compte={compte}
          compteId="account"
          onAdd={portfolioStore.getState().addPosition}
          onClose={onClose}
        />
        <DialogHost />
      </>,
    );
    await user.type(screen.getByRole("combobox"), "a share");
    await user.click(await screen.findByRole("option", { name: instrument }));
    // The quantity gets the focus once the instrument has been filled in. Without this wait the
    // "2" typed next could land in the search field.
    await waitFor(() => expect(screen.getByLabelText("Quantité")).toHaveFocus());
    await user.keyboard("2");
    await user.type(screen.getByLabelText(/^Prix de revient/), "100,5");
    return user;
  }
  const add = () => button("Ajouter la position");

  test("a PEA takes what isn't eligible only once the user has confirmed that purchase", async () => {
    const user = await openFor("PEA", /NVDA/);
    expect(add()).toBeDisabled();
    await user.click(screen.getByRole("checkbox"));
    // Typed after the "2", this makes the quantity 20. The change ends the confirmation, so the
    // button is disabled again until the box is ticked a second time.
    await user.type(screen.getByLabelText("Quantité"), "0");
    expect(add()).toBeDisabled();
    await user.click(screen.getByRole("checkbox"));
    await user.click(add());
    await waitFor(() => expect(onClose).toHaveBeenCalled());
    expect(portfolioStore.getState().positions).toMatchObject([
      { ticker: "NVDA", quantite: 20, prixRevient: 100.5, devise: "EUR", compteId: "account" },
    ]);
    // An account without a journal doesn't get one through this dialog.
    expect(journal()).toEqual([]);
  });

  test("a journal gets the deposit and the purchase, at today's rate and before any quote", async () => {
    // One deposit is enough to give the account a journal, which makes the dialog write entries
    // there.
    await transactionStore
      .getState()
      .addTransaction(cash("CASH_DEPOSIT", 10, { accountId: "account" }));
    // 2 × 100.5 USD × 0.5 = 100.5 EUR. The amount in euros equals the local price only because the
    // quantity and the rate cancel out.
    market.fxRates = { EUR: 1, USD: 0.5 };
    // The first request for quotes never settles, so the entries can't be waiting for it.
    market.fetchQuotes.mockReturnValueOnce(new Promise(() => {}));
    const user = await openFor("CTO", /NVDA/);
    await user.click(add());
    await waitFor(() => expect(journal()).toHaveLength(3));
    expect(journal().slice(1)).toMatchObject([
      { type: "CASH_DEPOSIT", amountEur: 100.5 },
      { type: "BUY", ticker: "NVDA", quantity: 2, priceLocal: 100.5, amountEur: -100.5 },
    ]);
  });

  test("typed shares stay beside those that are added", async () => {
    const { addTransaction } = transactionStore.getState();
    await addTransaction(cash("CASH_DEPOSIT", 10, { accountId: "account" }));
    // These 20 shares are typed and have no journal entry. The 2 bought below go to the journal,
    // and the row has to show the sum of both.
    portfolioStore.setState({
      positions: [{ ...AIRBUS, compte: "PEA", compteId: "account", quantite: 20, prixRevient: 90 }],
    });
    render(<HeldLines />);
    const user = await openFor("PEA", /AIR.PA/);
    await user.click(add());
    await waitFor(() => expect(journal()).toHaveLength(3));
    // `hidden` is needed because the dialog is still open and takes the table behind it out of the
    // accessibility tree.
    const row = screen.getByRole("row", { name: /^Airbus/, hidden: true });
    expect(row).toHaveTextContent("22");
  });

  test("without a known rate nothing enters the journal, and the user is told", async () => {
    await transactionStore
      .getState()
      .addTransaction(cash("CASH_DEPOSIT", 10, { accountId: "account" }));
    const user = await openFor("CTO", /NVDA/);
    await user.click(add());
    expect(await screen.findByText(/taux de change USD → EUR n'est pas connu/)).toBeVisible();
    // The position itself is kept; only the entries that need a rate are left out, so the journal
    // still holds just the opening deposit.
    expect(portfolioStore.getState().positions).toHaveLength(1);
    expect(journal()).toHaveLength(1);
  });

  test("an answer that comes late doesn't replace what is typed by hand", async () => {
    let answer = (_info: TickerInfo) => {};
    // Keeps the lookup pending until the test calls `answer`, by which time the form has been
    // switched to manual entry.
    market.lookUp.mockReturnValue(new Promise((resolve) => (answer = resolve)));
    const user = userEvent.setup();
    render(<AddPositionDialog open compte="CTO" compteId="a" onAdd={vi.fn()} onClose={onClose} />);
    await user.type(screen.getByRole("combobox"), "a share");
    await user.click(await screen.findByRole("option", { name: /AIR.PA/ }));
    await user.click(button("saisir à la main"));
    await user.type(screen.getByLabelText("Ticker"), "mine");
    const info = { devise: "EUR", bourse: null, type: "ETF", secteur: "autre" };
    // `act` lets React apply whatever the answer causes before the fields are checked; otherwise
    // they could pass too early.
    await act(async () => answer({ ticker: "AIR.PA", nom: "Airbus", ...info }));
    expect(screen.getByLabelText("Ticker")).toHaveValue("MINE");
    expect(screen.getByLabelText("Nom de la société")).toHaveValue("");
  });
});

test("an unlisted holding is worth what was typed, thousands and all, and was paid for", async () => {
  const user = userEvent.setup();
  const { addPosition } = portfolioStore.getState();
  const contract: Account = {
    id: "av-1",
    type: "av",
    label: "My contract",
    currency: "EUR",
    liquidites: 1830,
    apportsNets: 1830,
    apportsNetsAsOf: "2026-01-15",
    createdAt: "2020-01-01T00:00:00.000Z",
  };
  portfolioStore.setState({ hydrated: true, positions: [], accounts: [contract] });
  // The account is a contract of type "av" although the line's `compte` is "PEA"; `compteId` links
  // the two.
  const target = { compte: "PEA", compteId: "av-1", accountCurrency: "EUR" } as const;
  render(<ManualSupportDialog open onAdd={addPosition} onClose={onClose} {...target} />);
  await user.type(screen.getByLabelText("Libellé du support"), "Fonds euro");
  await user.type(screen.getByLabelText(/^Prix de revient/), "1 000");
  // Enter submits the form. "12 euros" isn't read as 12: the dialog stays open and shows the
  // message.
  await user.type(screen.getByLabelText(/^Valeur actuelle/), "12 euros{Enter}");
  expect(await screen.findByText("Valeur actuelle invalide.")).toBeVisible();
  // Here the box is ticked from the start, as the cost of 1000 counts as new money: 1830 + 1000 =
  // 2830.
  expect(screen.getByRole("checkbox", { name: /1\s830,00\s€ → 2\s830,00\s€/ })).toBeChecked();
  await user.clear(screen.getByLabelText(/^Valeur actuelle/));
  await user.type(screen.getByLabelText(/^Valeur actuelle/), "1.234,50{Enter}");
  await waitFor(() => expect(onClose).toHaveBeenCalled());
  // An unlisted holding is stored as one unit, so the typed total becomes its manual price.
  expect(portfolioStore.getState()).toMatchObject({
    positions: [{ quantite: 1, coursManuel: 1234.5, prixRevient: 1000 }],
    accounts: [{ apportsNets: 2830 }],
  });
});

// Of the 12 000 paid in, the first fund uses 8000 and leaves 4000. The second costs 5000, so only
// the missing 1000 is proposed as a new contribution, giving 13 000.
test("what was typed as paid in pays for the funds that are added next", async () => {
  const user = userEvent.setup();
  const { addPosition } = portfolioStore.getState();
  const contract = account("av-1", {
    type: "av",
    apportsNets: 12_000,
    apportsNetsAsOf: "2026-01-15",
  });
  portfolioStore.setState({ hydrated: true, positions: [], accounts: [contract] });
  const target = { compte: "PEA", compteId: "av-1", accountCurrency: "EUR" } as const;
  const add = async (name: string, cost: string, proposed: () => void) => {
    // A fresh mock for each dialog, since a shared one would already count as called when the
    // second is awaited.
    const close = vi.fn();
    const { unmount } = render(
      <ManualSupportDialog open onAdd={addPosition} onClose={close} {...target} />,
    );
    await user.type(screen.getByLabelText("Libellé du support"), name);
    await user.type(screen.getByLabelText(/^Prix de revient/), cost);
    await user.type(screen.getByLabelText(/^Valeur actuelle/), cost);
    // Runs before Enter, while the proposal is still on screen.
    proposed();
    await user.keyboard("{Enter}");
    await waitFor(() => expect(close).toHaveBeenCalled());
    unmount();
  };
  const paidIn = () => portfolioStore.getState().accounts[0]?.apportsNets;
  await add("Fonds euros", "8000", () => {
    expect(screen.getByText(/Payé avec les 12\s000,00\s€/)).toBeVisible();
  });
  expect(paidIn()).toBe(12_000);
  await add("Immobilier", "5000", () => {
    expect(screen.getByRole("checkbox", { name: /12\s000,00\s€ → 13\s000,00\s€/ })).toBeChecked();
  });
  expect(paidIn()).toBe(13_000);
});
