/*
 * Exercises the search, the research of an instrument and the purchase dialog against the real
 * stores, with only the market data module replaced. Quotes are set by each test, sometimes as
 * promises that it settles by hand to make an answer arrive late. Results are read partly from the
 * screen and partly from the stores, which outlive a test and are therefore reset before each one.
 * The expected texts and amounts are French, with a decimal comma.
 */
import { act, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { Account } from "../../../core/accounts/records";
import { transactionStore } from "../../../core/journal/transactionStore";
import type { QuotesAnswer, SearchAnswer, TickerInfo } from "../../../core/market/records";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { DEFAULT_SETTINGS } from "../../../core/settings/normalize";
import {
  type ResearchedInstrument,
  syntheticPositionFromQuote,
} from "../../../core/valuation/researchPositions";
import { position } from "../../../testing/positions";
import {
  closeInstrumentResearch,
  closePositionDetail,
  instrumentResearchStore,
  openAddToPortfolio,
  positionDetailStore,
} from "../../requests/openers";
import { researchInstrument } from "../research";
import { AddDiscoveryHost } from "./AddDiscoveryHost";
import { DiscoveryTab } from "./DiscoveryTab";

/**
 * Calls to `vi.mock` are moved above the imports, so the function its factory uses has to be
 * hoisted too.
 */
const market = vi.hoisted(() => ({
  fetchQuotes: vi.fn<(tickers: string[]) => Promise<QuotesAnswer>>(),
}));

vi.mock("../../../core/market/marketData", () => ({
  fetchQuotes: market.fetchQuotes,
  fetchFxRates: async () => ({ EUR: 1 }),
  fetchFundamentals: async () => ({}),
  // Rejects so that the lookup has to do without the extra information: it swallows this failure
  // and still returns a record when there is a quote.
  fetchTickerInfo: async (): Promise<TickerInfo> => Promise.reject(new Error("unknown")),
  // The same two results come back whatever is typed. Their tickers differ only in the exchange
  // suffix, yet they belong to different companies.
  searchTickers: async (): Promise<SearchAnswer> => ({
    query: "",
    rewrites: [],
    results: [
      { ticker: "SAN.MC", nom: "Banco Santander", exchange: "MCE", type: "EQUITY", industry: null },
      { ticker: "SAN.DE", nom: "SANOFI SA", exchange: "GER", type: "EQUITY", industry: null },
    ],
  }),
}));

const quotedAt = (prix: number, devise: string, ticker = "EQNR.OL") => ({
  ticker,
  prix,
  devise,
  variation: 0,
  variationPct: 0,
  marketState: "CLOSED",
  timestamp: "2026-03-05T10:00:00.000Z",
});

/**
 * The quote is filed under its ticker because the lookup reads it by that key.
 */
const answering = (ticker: string, prix = 10): QuotesAnswer => ({
  quotes: { [ticker]: quotedAt(prix, "EUR", ticker) },
  fxRates: { EUR: 1 },
  timestamp: "",
});

/**
 * The id doubles as the label, so a test can expect `compteId: "My PEA"` directly.
 */
const account = (id: string, type: Account["type"]): Account => ({
  id,
  type,
  label: id,
  currency: "EUR",
  liquidites: 0,
  apportsNets: 0,
  createdAt: "2019-03-15T00:00:00.000Z",
  ownerId: "moi",
});

beforeEach(async () => {
  // Also drops one-time answers that an earlier test left unused.
  market.fetchQuotes.mockReset();
  // By default nobody quotes anything, so a lookup ends without a record and not with a failure.
  market.fetchQuotes.mockResolvedValue({ quotes: {}, fxRates: {}, timestamp: "" });
  portfolioStore.setState({
    hydrated: true,
    _settingsLoaded: true,
    settings: DEFAULT_SETTINGS,
    positions: [],
    accounts: [account("My PEA", "pea"), account("My CTO", "cto")],
    quotes: {},
    fxRates: { EUR: 1 },
  });
  closePositionDetail();
  closeInstrumentResearch();
  await transactionStore.getState().clearAll();
});

describe("the search", () => {
  async function choose(option: RegExp) {
    const user = userEvent.setup();
    await user.type(screen.getByRole("combobox"), "san");
    await user.click(await screen.findByRole("option", { name: option }));
  }

  test("opens what is held, on whatever exchange, and tells another company from it", async () => {
    const sanofi = position({ ticker: "SAN.PA", nom: "Sanofi" });
    portfolioStore.setState({ positions: [sanofi] });
    render(<DiscoveryTab />);
    // SAN.DE isn't held under that ticker, so the match with SAN.PA comes from the comparison of
    // companies.
    await choose(/SAN\.DE/);
    expect(positionDetailStore.getState().shown).toMatchObject({ ticker: "SAN.PA" });
    expect(market.fetchQuotes).not.toHaveBeenCalled();

    market.fetchQuotes.mockResolvedValue(answering("SAN.MC"));
    await choose(/SAN\.MC/);
    await waitFor(() =>
      expect(instrumentResearchStore.getState().shown?.instrument).toMatchObject({
        ticker: "SAN.MC",
        coursActuel: 10,
      }),
    );
  });

  test("shows the newest choice, and says when nobody quotes it", async () => {
    // A placeholder until the promise below is created, which hands over its `resolve` at once.
    let answerFirst = (_: QuotesAnswer) => {};
    market.fetchQuotes.mockReturnValueOnce(new Promise((resolve) => (answerFirst = resolve)));
    render(<DiscoveryTab />);
    await choose(/SAN\.MC/);
    await choose(/SAN\.DE/);
    // The second choice gets the default answer without quotes, hence the alert while the first is
    // still pending.
    expect(await screen.findByRole("alert")).toHaveTextContent("Impossible de récupérer le cours");
    // This answer has a price and would open the research if the overtaken run weren't ignored.
    await act(async () => answerFirst(answering("SAN.MC")));
    expect(instrumentResearchStore.getState().shown).toBeNull();
  });
});

test("a favourite opens at once, and a price that comes too late doesn't open it again", async () => {
  let answer = (_: QuotesAnswer) => {};
  market.fetchQuotes.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  const airbus: ResearchedInstrument = { ticker: "AIR.PA", nom: "Airbus" };
  const isDone = researchInstrument(airbus);
  // Holds before any answer, because the function runs up to its first await as soon as it is
  // called.
  expect(instrumentResearchStore.getState().shown?.instrument.quoteDisponible).toBe(false);
  closeInstrumentResearch();
  answer(answering("AIR.PA"));
  await isDone;
  expect(instrumentResearchStore.getState().shown).toBeNull();
});

describe("the purchase", () => {
  const equinor = { ticker: "EQNR.OL", nom: "Equinor" };
  const quote = quotedAt(300, "NOK");

  function buy(fxRates: Record<string, number>) {
    render(
      <MemoryRouter>
        <AddDiscoveryHost />
      </MemoryRouter>,
    );
    // The store is changed from outside React, so `act` lets the host draw the dialog. That dialog
    // is loaded lazily, which is why the cost is searched for with a waiting query.
    act(() => openAddToPortfolio(syntheticPositionFromQuote({ ...equinor, quote, fxRates })));
    return userEvent.setup();
  }
  const cost = () => screen.findByLabelText(/^Prix de revient/);
  const positions = () => portfolioStore.getState().positions;

  test("proposes its cost in euros in a PEA, until the user types another", async () => {
    const user = buy({ NOK: 0.086 });
    // 300 NOK at 0.086 make 25.80 euros, the currency of a PEA.
    expect(await cost()).toHaveValue("25,80");
    await user.click(screen.getByRole("radio", { name: /Compte-Titre/ }));
    // A CTO keeps the instrument's own currency, so the price stays at 300 NOK.
    expect(await cost()).toHaveValue("300,00");
    await user.clear(await cost());
    await user.type(await cost(), "1 234,56");
    await user.click(screen.getByRole("radio", { name: /PEA/ }));
    expect(await cost()).toHaveValue("1 234,56");

    await user.type(screen.getByLabelText("Quantité"), "2,5");
    await user.click(screen.getByRole("button", { name: "Valider l'ajout" }));
    expect(await screen.findByText("Position ajoutée")).toBeVisible();
    expect(positions()).toMatchObject([
      { quantite: 2.5, prixRevient: 1234.56, devise: "EUR", compte: "PEA", compteId: "My PEA" },
    ]);
  });

  // Without a rate the amount in euros equals the 300 of the other currency, and proposing it
  // would pass crowns off as euros.
  test("proposes no cost in euros without an exchange rate", async () => {
    buy({});
    expect(await cost()).toHaveValue("");
  });

  // With no CTO at hand, confirming first opens one and then puts the line into it. Only the
  // quantity is typed, as the cost is already proposed.
  test("opens the account that is missing", async () => {
    portfolioStore.setState({ accounts: [account("My PEA", "pea")] });
    const user = buy({ NOK: 0.086 });
    await user.click(await screen.findByRole("radio", { name: /Compte-Titre/ }));
    await user.type(screen.getByLabelText("Quantité"), "1{Enter}");
    await screen.findByText("Position ajoutée");
    const opened = portfolioStore.getState().accounts.find(({ type }) => type === "cto");
    expect(positions()).toMatchObject([{ devise: "NOK", compteId: opened?.id }]);
  });
});
