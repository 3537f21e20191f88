import { render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import { fetchMarketHistory, type MarketHistory } from "../../core/market/marketSeries";
import {
  fetchMarketSnapshot,
  type MarketSnapshot,
  RATE_SERIES,
  type RatePoint,
  type RateSeries,
} from "../../core/market/marketSnapshot";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { DEFAULT_SETTINGS } from "../../core/settings/normalize";
import { MarketsPage } from "./MarketsPage";

vi.mock("../../core/market/marketSnapshot", async (load) => ({
  ...(await load<object>()),
  fetchMarketSnapshot: vi.fn(),
}));
vi.mock("../../core/market/marketSeries", () => ({ fetchMarketHistory: vi.fn() }));
const snapshotMock = vi.mocked(fetchMarketSnapshot);
const historyMock = vi.mocked(fetchMarketHistory);
vi.spyOn(console, "error").mockReturnValue();

const rate = (value: number | null, partial_fallback = false): RatePoint => ({
  value,
  partial_fallback,
  date: "2026-12-18",
});

function snapshot(rates: Partial<Record<RateSeries, RatePoint>> = {}): MarketSnapshot {
  const quote = (price: number | null, changePercent: number | null = null) => ({
    price,
    changePercent,
    ticker: `T${price}`,
  });
  return {
    fx: [{ code: "USD", label: "Dollar", ...quote(0.8, -0.25) }],
    indices: [
      {
        id: "cac40",
        label: "CAC 40",
        country: "🇫🇷",
        region: "europe",
        marketState: "REGULAR",
        ...quote(8100, 0),
      },
      {
        id: "dax",
        label: "DAX",
        country: "🇩🇪",
        region: "europe",
        marketState: "",
        ...quote(null),
      },
    ],
    commodities: [
      {
        id: "cocoa",
        label: "Cacao",
        emoji: "🍫",
        category: "energy",
        unit: "USD/t",
        ...quote(9000),
      },
    ],
    yields: [
      { id: "us10y", label: "US 10", country: "🇺🇸", timestamp: null, ...quote(4) },
      { id: "us2y", label: "US 2", country: "🇺🇸", timestamp: null, ...quote(4.5) },
    ],
    central_banks: {
      static_fallback: false,
      data: {
        ...(Object.fromEntries(RATE_SERIES.map((series) => [series, rate(2)])) as Record<
          RateSeries,
          RatePoint
        >),
        ...rates,
      },
    },
    cache_age_seconds: 42,
  };
}

beforeEach(() => {
  portfolioStore.setState({ settings: DEFAULT_SETTINGS, _settingsLoaded: true });
  snapshotMock.mockReset().mockResolvedValue(snapshot());
  historyMock.mockReset().mockResolvedValue({ series: [] });
});

test("a failed refresh says so and keeps the figures", async () => {
  const user = userEvent.setup();
  snapshotMock.mockRejectedValueOnce(new Error("Le relais dort."));
  render(<MarketsPage />);
  expect(await screen.findByRole("alert")).toHaveTextContent("Le relais dort.");
  expect(screen.queryByText("Devises")).not.toBeInTheDocument();

  const refresh = screen.getByRole("button", { name: "Actualiser" });
  await user.click(refresh);
  expect(await screen.findByText("Mis à jour il y a 42s")).toBeVisible();
  expect(screen.queryByRole("alert")).not.toBeInTheDocument();
  expect(screen.getByText(/Sans réponse.*: DAX\./)).toBeVisible();

  snapshotMock.mockRejectedValueOnce(new Error("Le relais dort."));
  await user.click(refresh);
  expect(await screen.findByRole("alert")).toBeVisible();
  expect(screen.getByTestId("index-row-cac40")).toHaveTextContent("8 100,00");
  expect(refresh).toBeEnabled();
});

test("figures are shown as they are, without one that isn't there", async () => {
  const { fed_funds_upper, ecb_deposit } = {
    fed_funds_upper: rate(3.75),
    ecb_deposit: rate(2, true),
  };
  snapshotMock.mockResolvedValue(snapshot({ fed_funds_upper, ecb_deposit, oat_10y: rate(null) }));
  render(<MarketsPage />);
  expect(await screen.findByTestId("centralbank-row-fed")).toHaveTextContent("2,00 – 3,75 %");
  expect(screen.getByTestId("yield-row-oat10y")).toHaveTextContent("—");
  expect(screen.getByTestId("commodity-row-cocoa")).toHaveTextContent("Cacao");
  expect(screen.getByText(/Écart US/)).toHaveTextContent("-0,50 pp (courbe inversée");
  expect(screen.queryByTestId("index-row-dax")).not.toBeInTheDocument();
  expect(screen.queryByTestId("marches-risk-toggle")).not.toBeInTheDocument();

  const indicative = screen.getByTestId("centralbank-row-ecb");
  expect(indicative).toHaveAttribute("title", expect.stringContaining("indicative"));
  expect(within(indicative).queryByRole("button")).not.toBeInTheDocument();
});

test("a widget that was folded stays folded", async () => {
  const updateSettings = vi.fn(async () => undefined);
  portfolioStore.setState({
    settings: { ...DEFAULT_SETTINGS, marchesCollapsed: ["gone", "fx"] },
    updateSettings,
  } as never);
  const user = userEvent.setup();
  render(<MarketsPage />);
  const currencies = await screen.findByTestId("marches-toggle-fx");
  expect(currencies).toHaveAttribute("aria-expanded", "false");
  await user.click(currencies);
  expect(updateSettings).toHaveBeenLastCalledWith({ marchesCollapsed: ["gone"] });
  await user.click(screen.getByTestId("marches-toggle-indices"));
  expect(updateSettings).toHaveBeenLastCalledWith({ marchesCollapsed: ["gone", "fx", "indices"] });
});

test("a history shows the period that was chosen last, whichever answer comes last", async () => {
  const user = userEvent.setup();
  const answers = new Map<string | undefined, (history: MarketHistory) => void>();
  historyMock.mockImplementation(
    (_type, _symbol, period) => new Promise((resolve) => answers.set(period, resolve)),
  );
  const answer = (period: string, first: number, last: number) =>
    answers.get(period)?.({
      series: [
        { date: "2026-01-01", close: first },
        { date: "2026-12-01", close: last },
      ],
    });
  render(<MarketsPage />);
  await user.click(await screen.findByTestId("centralbank-row-ecb"));
  expect(historyMock).toHaveBeenLastCalledWith("centralbank", "ecb_deposit", "5y");
  await user.click(screen.getByRole("radio", { name: "1 an" }));
  answer("1y", -0.5, 2);
  answer("5y", 1, 1);
  const figures = await screen.findByTestId("marches-history-stats");
  await waitFor(() => expect(figures).toHaveTextContent("+500,00 %"));
  expect(figures).toHaveTextContent("Plus bas-0,50 %");
});
