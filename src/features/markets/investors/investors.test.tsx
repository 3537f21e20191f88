/*
 * Runs the investors tab as a user would, from the list to the sheet and on to a security, with
 * the relay and the market data replaced by mocks. The portfolio and the stores that record what
 * was opened are the real ones, so a test reads them to see where a click led. Everything is reset
 * before each test, since those stores outlive a rendered component. The last test calls the
 * formatting and avatar helpers directly.
 */
import { act, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import type {
  FilingHolding,
  InvestorFiling,
  InvestorPerformance,
  InvestorsAnswer,
} from "../../../core/market/investorRecords";
import type { QuotesAnswer } from "../../../core/market/records";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { position } from "../../../testing/positions";
import {
  closeInstrumentResearch,
  closePositionDetail,
  instrumentResearchStore,
  positionDetailStore,
} from "../../requests/openers";
import { breakdownSlices, formatUsdAmount } from "./filingFigures";
import { InvestorsTab } from "./InvestorsTab";
import { investorAvatarTone, investorInitials } from "./investorAvatar";

/**
 * vi.mock is moved above the imports, so whatever its factories refer to must be created by
 * vi.hoisted or it wouldn't exist yet.
 */
const relay = vi.hoisted(() => ({ get: vi.fn<(path: string, options?: object) => unknown>() }));
const market = vi.hoisted(() => ({
  fetchQuotes: vi.fn<(tickers: string[]) => Promise<QuotesAnswer>>(),
}));

// Keeps the module's other exports and replaces only relay. The async wrapper turns a plain value
// from the mock into a promise, as a caller of a request expects.
vi.mock("../../../platform/relayClient", async (original) => ({
  ...(await original<object>()),
  relay: { get: async (path: string, options?: object) => relay.get(path, options) },
}));
vi.mock("../../../core/market/marketData", () => ({
  fetchQuotes: market.fetchQuotes,
  // Rejects every time, so a lookup can't succeed through this call and depends on the quotes a
  // test provides.
  fetchTickerInfo: async () => Promise.reject(new Error("unknown")),
}));

/**
 * The cusip is cut from the name, so lines need names that differ in their first nine characters
 * or in another part of the key.
 */
const holding = (ticker: string | null, nom: string, fields: Partial<FilingHolding> = {}) => ({
  cusip: nom.slice(0, 9),
  classe: "COM",
  option: null,
  ticker,
  nom,
  valeur: 2e9,
  quantite: 1e7,
  typeQuantite: "SH",
  quantitePrecedente: null,
  valeurPrecedente: null,
  poids: 0.5,
  poidsDepose: 0.5,
  lignesDeposees: 1,
  statut: "inconnu" as const,
  ...fields,
});

/**
 * Built anew before each test, and read by the relay mock when it is called, not when it is set
 * up.
 */
let filing: InvestorFiling;
const comparison: InvestorPerformance = { mesurable: false, raison: "resolution_incomplete" };

/**
 * Listed in the opposite of the expected order, so the sorting test can't pass by chance. The
 * slash in the first id checks that it is encoded in the path.
 */
const list: InvestorsAnswer = {
  investisseurs: [
    { id: "a/b", gerant: "Zoé Test", structure: "Firm", site: "javascript:alert(1)" },
    { id: "eve", gerant: "Ève Test", structure: "Fund", site: "https://fund.example" },
  ],
  benchmarks: [{ id: "sp500", labelFr: "Indice", labelEn: "Index" }],
  benchmarkDefaut: "sp500",
};

beforeEach(() => {
  filing = {
    periode: "2026-09-30",
    periodes: ["2026-09-30"],
    totalActions: 4e9,
    nbOptions: 0,
    deposeLe: "2026-11-13",
    sourceUrl: "https://register.example/1",
    positions: [
      holding("DG", "DOLLAR GENERAL CORP"),
      holding("TTE", "TOTALENERGIES SE"),
      holding("AAPL", "APPLE INC"),
      holding("KO", "COCA COLA CO", { option: "PUT", statut: "sortie" }),
    ],
  };
  // Three answers by path: the exact list, anything that ends in /performance, and a filing for
  // all the rest.
  relay.get.mockReset();
  relay.get.mockImplementation((path) => {
    if (path === "/investors") return list;
    return path.endsWith("/performance") ? comparison : filing;
  });
  market.fetchQuotes.mockReset();
  closePositionDetail();
  closeInstrumentResearch();
  // Vinci is held as DG.PA while the filing has Dollar General as DG: the same ticker but for its
  // suffix, and two different companies.
  portfolioStore.setState({
    positions: [position(), position({ ticker: "DG.PA", nom: "Vinci" })],
  });
});

/**
 * Waits for the heading above the table, which appears only once the filing has arrived, so the
 * tests can look for lines right away.
 */
async function openSheet(name = "Zoé Test") {
  const user = userEvent.setup();
  const { unmount } = render(<InvestorsTab />);
  await user.click(await screen.findByRole("button", { name: new RegExp(name) }));
  await screen.findByRole("heading", { name: "Lignes déclarées" });
  const line = (text: string) => screen.getByRole("button", { name: new RegExp(text) });
  // Two clicks: the first unfolds the row, the second uses the button that appears in its detail.
  // The row must be folded beforehand, or the first click would hide that button.
  const openDetailOf = async (ticker: string) => {
    await user.click(line(`^${ticker} `));
    await user.click(line(`Ouvrir la fiche de ${ticker}`));
  };
  return { user, unmount, line, openDetailOf };
}

const quote = (ticker: string): QuotesAnswer => ({
  quotes: {
    [ticker]: {
      ticker,
      prix: 10,
      devise: "USD",
      variation: 0,
      variationPct: 0,
      marketState: "CLOSED",
      timestamp: "",
    },
  },
  fxRates: { EUR: 1 },
  timestamp: "",
});

test("investors stand in French order, and an address that isn't a web page is no link", async () => {
  render(<InvestorsTab />);
  const cards = await screen.findAllByTestId(/^investor-card-/);
  // The text of a card runs together: monogram, name, then structure.
  expect(cards.map((card) => card.textContent)).toEqual(["ÈTÈve TestFund", "ZTZoé TestFirm"]);
  expect(screen.getAllByRole("link").map((link) => link.getAttribute("href"))).toEqual([
    "https://fund.example/",
  ]);
});

test("marks what the user holds himself, which the ticker alone doesn't tell", async () => {
  const { line, openDetailOf } = await openSheet();
  expect(relay.get).toHaveBeenCalledWith("/investors/a%2Fb", expect.anything());
  const overlap = within(screen.getByTestId("investor-overlap"));
  // Dollar General is absent even though DG.PA is in the portfolio.
  expect(overlap.getAllByRole("listitem").map((item) => item.textContent)).toEqual(["TTE"]);
  expect(line("^TTE ")).toHaveTextContent("★");
  expect(line("^DG ")).not.toHaveTextContent("★");
  // The exited put on Coca-Cola is the one option in the filing.
  expect(screen.getAllByText("Option de vente")).toHaveLength(1);
  await openDetailOf("TTE");
  expect(positionDetailStore.getState().shown).toMatchObject({ ticker: "TTE.PA" });
});

test("only the last line asked for opens, and none once the sheet is closed", async () => {
  // Holds back the answer for each ticker until the test releases it, which lets the test decide
  // the order of arrival.
  const answers: Record<string, () => void> = {};
  market.fetchQuotes.mockImplementation(
    ([ticker = ""]) =>
      new Promise((resolve) => {
        answers[ticker] = () => resolve(quote(ticker));
      }),
  );
  const { openDetailOf, unmount } = await openSheet("Ève Test");
  await openDetailOf("DG");
  await openDetailOf("AAPL");
  // DG answers while AAPL is the latest request, so nothing may open yet.
  await act(async () => answers.DG?.());
  expect(instrumentResearchStore.getState().shown).toBeNull();
  await act(async () => answers.AAPL?.());
  expect(instrumentResearchStore.getState().shown).toMatchObject({
    instrument: { ticker: "AAPL" },
    isReadOnly: true,
  });

  closeInstrumentResearch();
  // Opening AAPL had folded the DG row, so the two clicks work on it again.
  await openDetailOf("DG");
  // Stands for closing the sheet: the answer that follows must not open anything.
  unmount();
  await act(async () => answers.DG?.());
  expect(instrumentResearchStore.getState().shown).toBeNull();
});

test("a security that nobody quotes opens nothing and says so", async () => {
  market.fetchQuotes.mockResolvedValue({ quotes: {}, fxRates: {}, timestamp: "" });
  const { openDetailOf } = await openSheet();
  await openDetailOf("AAPL");
  expect(await screen.findByTestId("investor-sheet-error")).toBeVisible();
});

test("the comparison is asked once it is unfolded, and again while securities are looked up", async () => {
  const { user } = await openSheet();
  // Counts the requests for the comparison alone, leaving out the list and the filing.
  const asked = () => relay.get.mock.calls.filter(([path]) => path.endsWith("/performance")).length;
  expect(asked()).toBe(0);
  await user.click(screen.getByTestId("investor-perf-toggle"));
  expect(await screen.findByTestId("investor-perf-unavailable")).toHaveTextContent("une minute");
  // Folds the section, and the next click unfolds it; with an answer that was still incomplete,
  // that leads to a second request.
  await user.click(screen.getByTestId("investor-perf-toggle"));
  await user.click(screen.getByTestId("investor-perf-toggle"));
  expect(asked()).toBe(2);
});

test("amounts, slices and monograms", () => {
  // Covers both values shown as unknown, an amount too small for one million, and the two sides of
  // the billion boundary.
  expect(
    [0, Number.NaN, 400_000, 999_999_999, 1e9, 2.34e10].map((usd) => formatUsdAmount(usd, "en-US")),
  ).toEqual(["—", "—", "0 M$", "1,000 M$", "1 Md$", "23.4 Md$"]);

  // One line more than the ring shows singly, so the eleventh alone makes up the rest.
  const lines = Array.from({ length: 11 }, (_, index) => holding(null, `LINE ${index}`));
  expect(breakdownSlices(lines.slice(0, 10), "Autres")).toHaveLength(10);
  expect(breakdownSlices(lines, "Autres").at(-1)).toMatchObject({ label: "Autres", value: 2e9 });

  // The leading spaces would produce an empty first word if it weren't filtered out, and the third
  // word is ignored.
  expect(["  ada lovelace king", "Plato", ""].map(investorInitials)).toEqual(["AL", "P", ""]);
  // The tone follows the sum of the character codes, so the order of letters doesn't matter. With
  // four tones, "a" (97) leaves 1 and "b" (98) leaves 2.
  expect(investorAvatarTone("ab")).toBe(investorAvatarTone("ba"));
  expect(investorAvatarTone("a")).not.toBe(investorAvatarTone("b"));
});
