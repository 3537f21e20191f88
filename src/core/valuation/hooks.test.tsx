/*
 * Runs the hooks against the real portfolio and journal stores, which live outside React and are
 * refilled before each test. The cases change a store inside act and read the hook's result again.
 * They cover the sharing of one list between screens, quotes found by market symbol, filters, the
 * active holder, wealth items read from local storage, and the display currency.
 */
import { act, renderHook, waitFor } from "@testing-library/react";
import { beforeEach, expect, test } from "vitest";
import { buy } from "../../testing/entries";
import { position } from "../../testing/positions";
import { transactionStore } from "../journal/transactionStore";
import { portfolioStore } from "../portfolio/portfolioStore";
import { DEFAULT_SETTINGS } from "../settings/normalize";
import {
  useDisplayCurrency,
  usePositionsWithQuotes,
  useScopedPositions,
  useScopedWealthItems,
} from "./hooks";

const createdAt = "2025-01-01T00:00:00.000Z";

/**
 * No quantity is given here, so the fixture's default counts; the test with the purchase relies on
 * it.
 */
const stored = position({
  ticker: "AAPL",
  nom: "Apple",
  prixRevient: 100,
  devise: "USD",
  compte: "CTO",
  compteId: "cto-default",
  createdAt,
});

const purchase = buy(4, 320, { ticker: "AAPL", accountId: "cto-default" });

// The stores outlive a test, so what one test leaves in these fields would reach the next. Both
// lines are in USD but differ in envelope and owner, which the filter and holder tests need.
beforeEach(() => {
  portfolioStore.setState({
    positions: [stored, { ...stored, ticker: "TTE.PA", compte: "PEA", compteId: "pea-default" }],
    accounts: ["cto-default", "pea-default"].map((id) => ({
      id,
      type: id === "cto-default" ? ("cto" as const) : ("pea" as const),
      label: id,
      currency: "EUR",
      liquidites: 0,
      apportsNets: 0,
      createdAt,
      ownerId: id === "cto-default" ? "moi" : "lea",
    })),
    titulaires: [
      { id: "moi", nom: "Moi", createdAt },
      { id: "lea", nom: "Léa", createdAt },
    ],
    activeTitulaireId: "all",
    quotes: {},
    fxRates: { EUR: 1, USD: 0.8 },
    settings: DEFAULT_SETTINGS,
  });
  transactionStore.setState({ transactions: new Map() });
});

test("all screens share one list, made again only when its inputs change", () => {
  // Two separate renders stand for two screens, so an equal reference proves sharing beyond one
  // component.
  const screens = [0, 1].map(() => renderHook(() => usePositionsWithQuotes()));
  const lists = () => screens.map(({ result }) => result.current);
  const before = lists()[0];
  // Neither field is an input of the list, so the very same array has to come back.
  act(() => portfolioStore.setState({ loading: true, error: "x" }));
  for (const list of lists()) expect(list).toBe(before);

  act(() => transactionStore.setState({ transactions: new Map([[purchase.id, purchase]]) }));
  const [first, second] = lists();
  // The stored line brings 10 and the purchase adds 4.
  expect(first?.[0]?.quantite).toBe(14);
  expect(second).toBe(first);
});

// The holding is known by its ISIN and the quote by "MC.PA"; only the market symbol links them.
// Found, it gives 4 × 90 = 360 €.
test("a quote that came for a deleted entry counts for the same share under its ISIN", () => {
  const isin = "FR0000121014";
  const listed = buy(4, 320, { ticker: isin, isin, accountId: "cto-default" });
  const quote = {
    ticker: "MC.PA",
    prix: 90,
    devise: "EUR",
    variation: 0,
    variationPct: 0,
    marketState: "CLOSED",
    timestamp: createdAt,
  };
  portfolioStore.setState({
    positions: [],
    quotes: { "MC.PA": quote },
    marketSymbols: { [isin]: "MC.PA" },
  });
  transactionStore.setState({ transactions: new Map([[listed.id, listed]]) });
  const { result } = renderHook(() => usePositionsWithQuotes());
  expect(result.current).toMatchObject([{ ticker: isin, valeurTotaleEUR: 360 }]);
});

test("filters narrow the list", () => {
  // Both conditions must hold: the currency alone would let both lines through.
  const { result } = renderHook(() => usePositionsWithQuotes({ compte: "PEA", devise: "USD" }));
  expect(result.current.map(({ ticker }) => ticker)).toEqual(["TTE.PA"]);
});

test("the active holder sees his own positions", () => {
  const { result } = renderHook(() => useScopedPositions());
  expect(result.current).toHaveLength(2);
  act(() => portfolioStore.getState().setActiveTitulaire("lea"));
  expect(result.current).toMatchObject([{ ticker: "TTE.PA" }]);
});

test("what lies outside the portfolio is read by the first screen that counts it", async () => {
  const livret = { id: "livret", label: "Livret A", category: "savings", value: 9500 };
  const dated = { devise: "EUR", createdAt, updatedAt: createdAt };
  // Has to be written before the hook renders, since that first render starts the reading.
  localStorage.setItem("kvn:wealth_items", JSON.stringify([{ ...livret, ...dated }]));
  const { result } = renderHook(() => useScopedWealthItems());
  // The items arrive after the first render, hence the wait.
  await waitFor(() => expect(result.current).toMatchObject([livret]));
});

test("euros are shown in the chosen currency", () => {
  const { result } = renderHook(() => useDisplayCurrency());
  // French formatting puts special spaces between the digits and before the sign; \s matches them
  // where a typed space would not.
  expect(result.current.format(1000)).toMatch(/^1\s000,00\s€$/);
  act(() => portfolioStore.setState({ settings: { ...DEFAULT_SETTINGS, deviseAffichage: "USD" } }));
  // A dollar is worth 0.8 €, so 1000 / 0.8 = 1250.
  expect(result.current.format(1000)).toMatch(/^1\s250,00\s\$US$/);
  expect(result.current.heading("Montant (€)")).toBe("Montant ($)");
});
