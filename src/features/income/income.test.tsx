/*
 * Renders the dividend and earnings cards with made-up holdings and checks what a user reads,
 * opens and exports. The cards take their holdings and fundamentals as props but read the exchange
 * rates from the shared portfolio store, which is therefore reset before each test. Saving is
 * replaced by a mock, and the exported text is read back from its last call. Dates are counted
 * from the real today, so the tests don't age.
 */
import { render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, describe, expect, test, vi } from "vitest";
import { saveFile } from "../../core/files/saveFile";
import { dayKey } from "../../core/format/calendar";
import type { Transaction } from "../../core/journal/records";
import type { Fundamentals } from "../../core/market/fundamentals";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { DEFAULT_SETTINGS } from "../../core/settings/normalize";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { company } from "../../testing/companies";
import { valuedPosition } from "../../testing/positions";
import { DividendsCard } from "./DividendsCard";
import { EarningsAlertCard, UpcomingEarningsCard } from "./EarningsCards";

// Vitest hoists this above the imports, so the cards get the mock too. It resolves at once and
// writes no file.
vi.mock("../../core/files/saveFile", () => ({ saveFile: vi.fn(async () => ({})) }));

/** A day without an hour, as the data service gives it. */
function dayIn(days: number): string {
  const day = new Date();
  // Carries over into the next or previous month by itself. The day is taken in local time and
  // only then written as UTC midnight; converting the instant instead could give the neighbouring
  // day around midnight.
  day.setDate(day.getDate() + days);
  return `${dayKey(day)}T00:00:00.000Z`;
}

/**
 * At a price of 50 the usual 10 shares are worth 500 €, on which the percentages below rest.
 */
const held = (ticker: string, fields: Partial<ValuedPosition> = {}) =>
  valuedPosition({ ticker, nom: `Société ${ticker}`, coursActuel: 50, ...fields });

const calendar = (events: Partial<Fundamentals["calendarEvents"]>) => ({
  calendarEvents: { exDividendDate: null, dividendDate: null, earningsDates: [], ...events },
});

/**
 * The first argument of the latest save is the content of the file.
 */
const savedText = () => String(vi.mocked(saveFile).mock.lastCall?.[0]);

beforeEach(() => {
  // Forgets the calls but keeps the mock's answer, so a test can't read the file of the one
  // before.
  vi.mocked(saveFile).mockClear();
  portfolioStore.setState({ settings: DEFAULT_SETTINGS, fxRates: { EUR: 1 } });
});

describe("the dividends card", () => {
  // 2.5 a share is 5 % of the price of 50, one point above the five-year average of 4, which is
  // given in percent. Four equal payments within the year make each coming one a quarter of it.
  const paying = company({
    dividendRate: 2.5,
    dividendYield: 0.05,
    fiveYearAvgDividendYield: 4,
    dividendHistory: [-80, -170, -260, -350].map((days) => ({ date: dayIn(days), amount: 0.6 })),
    ...calendar({ exDividendDate: dayIn(1), dividendDate: dayIn(50) }),
  });
  // 18.75 € received against 25 € expected is the gap of -25 % shown by the card.
  const received = { type: "DIVIDEND", ticker: "A", date: dayIn(-30), amountEur: 18.75 };

  test("says what the holdings bring, opens their detail and exports their dates", async () => {
    const user = userEvent.setup();
    const onOpenPosition = vi.fn();
    render(
      <DividendsCard
        positions={[held("A"), held("B")]}
        fundamentalsByTicker={{ A: paying }}
        transactions={[received as Transaction]}
        onOpenPosition={onOpenPosition}
        scope={{ label: "Mon PEA" }}
      />,
    );
    const header = screen.getByRole("button", { name: "Revenus passifs — Mon PEA" });
    expect(screen.getByText("25,00 €/an")).toBeVisible();
    // The yearly sum stays readable while the card is folded; the details come only once it is
    // opened.
    expect(screen.queryByText("Yield pondéré")).not.toBeInTheDocument();

    await user.click(header);
    // 25 € over the 1,000 € of both lines. B has no fundamentals and brings nothing, but its value
    // still counts.
    expect(screen.getByText("Yield pondéré").parentElement).toHaveTextContent("2,50 %");
    expect(screen.getByText(/par rapport à votre PADI/)).toHaveTextContent("-25 %");
    expect(screen.getByText("demain")).toBeVisible();
    expect(screen.getByText("+1,0 pt")).toBeVisible();
    const contributors = screen.getByRole("heading", { name: /Top 1 contributeurs/ });
    const row = within(contributors.parentElement as HTMLElement).getByRole("button");
    // A alone brings the whole income, hence 100 %, while 5 % is the yield of that line by itself.
    expect(row).toHaveTextContent("A — Société A100 % • 5,00 %25,00 €");
    await user.click(row);
    expect(onOpenPosition).toHaveBeenCalledWith(expect.objectContaining({ ticker: "A" }));

    await user.click(screen.getByRole("button", { name: "Exporter l'agenda" }));
    await user.click(screen.getByRole("menuitem", { name: "Agenda (.ics)" }));
    expect(saveFile).toHaveBeenCalledWith(expect.anything(), "kvn-dividendes-30j.ics", {
      mimeType: "text/calendar;charset=utf-8",
    });
    // The payment goes with its ex-dividend day, however late it comes.
    expect(savedText().match(/^SUMMARY:.*(?=\r)/gm)).toEqual([
      "SUMMARY:A — Ex-dividende",
      "SUMMARY:A — Versement",
    ]);
    // A quarter of the year's 25 €.
    expect(savedText().match(/6\\,25 EUR/g)).toHaveLength(2);
  });

  // Without rates a sum in euros can't be told, and a sum of zero isn't worth a card; in both
  // cases nothing at all is rendered.
  test.each([
    ["no rate is known yet", null, paying],
    ["nothing pays", { EUR: 1 }, company({ dividendRate: 0 })],
  ])("is absent while %s", (_, fxRates, fundamentals) => {
    // Replaces only the rates set before each test, since the store merges what it is given.
    portfolioStore.setState({ fxRates });
    const { container } = render(
      <DividendsCard
        positions={[held("A")]}
        fundamentalsByTicker={{ A: fundamentals }}
        transactions={[]}
      />,
    );
    expect(container).toBeEmptyDOMElement();
  });

  test("says which incomes it could not count", async () => {
    render(
      <DividendsCard
        positions={[held("A"), held("B")]}
        fundamentalsByTicker={{ A: paying }}
        unread={["B"]}
        transactions={[]}
      />,
    );
    await userEvent.click(screen.getByRole("button", { name: /Revenus passifs/ }));
    // B's data could not be read, so the card says that its total goes without it instead of
    // passing it off as complete.
    expect(screen.getByText(/^Sans les dividendes de 1 titre dont/)).toBeVisible();
  });

  test("names the funds of which nobody tells what they pay", async () => {
    // A fund with neither a sum nor past payments is unknown rather than paying zero, so it is
    // named as not counted.
    const fund = company({ quoteType: "ETF", dividendHistory: [] });
    render(
      <DividendsCard
        positions={[held("A"), held("B")]}
        fundamentalsByTicker={{ A: paying, B: fund }}
        transactions={[]}
      />,
    );
    await userEvent.click(screen.getByRole("button", { name: /Revenus passifs/ }));
    expect(screen.getByText(/^Non compté.*: Société B\.$/)).toBeVisible();
  });

  test("a share of two accounts opens the line that was pressed", async () => {
    const lines = [held("A", { quantite: 20 }), held("A", { quantite: 10, compteId: "cto-2" })];
    const onOpenPosition = vi.fn();
    render(
      <DividendsCard
        positions={lines}
        fundamentalsByTicker={{ A: paying }}
        transactions={[]}
        onOpenPosition={onOpenPosition}
      />,
    );
    await userEvent.click(screen.getByRole("button", { name: /Revenus passifs/ }));
    // 10 of 30 shares bring a third of the income, which tells the second line from the first. The
    // dot stands for whatever space precedes the percent sign.
    await userEvent.click(screen.getByRole("button", { name: / — .*33.%/ }));
    expect(onOpenPosition).toHaveBeenCalledWith(lines[1]);
  });
});

describe("the earnings cards", () => {
  // Days on either side of the limits: 7 and 8 for the alert, 30 and 31 for the export. E is the
  // fifth in order, where the short list ends.
  const days = { A: 0, B: 1, C: 7, D: 8, E: 20, F: 25, G: 29, H: 30, I: 31 };
  const positions = Object.keys(days).map((ticker) => held(ticker));
  const fundamentalsByTicker = Object.fromEntries(
    Object.entries(days).map(([ticker, count]) => [
      ticker,
      company(calendar({ earningsDates: [dayIn(count)] })),
    ]),
  );

  test("the alert lists the coming seven days", async () => {
    const user = userEvent.setup();
    const onOpenPosition = vi.fn();
    render(
      <EarningsAlertCard
        positions={positions}
        fundamentalsByTicker={fundamentalsByTicker}
        onOpenPosition={onOpenPosition}
      />,
    );
    const header = screen.getByRole("button", { name: "Résultats imminents 3 dans 7 j" });
    await user.click(header);
    const rows = screen.getAllByTitle("Ouvrir la fiche détaillée");
    // Today and the seventh day both belong to the alert; D, on the eighth, doesn't.
    expect(rows.map((row) => row.querySelector("strong")?.textContent)).toEqual(["A", "B", "C"]);
    await user.click(screen.getByRole("button", { name: /Société B.*demain/ }));
    expect(onOpenPosition).toHaveBeenCalledWith(expect.objectContaining({ ticker: "B" }));
  });

  test("the next five are listed, those of thirty days exported", async () => {
    const user = userEvent.setup();
    render(
      <UpcomingEarningsCard positions={positions} fundamentalsByTicker={fundamentalsByTicker} />,
    );
    expect(screen.getByText("5 publications en vue")).toBeVisible();
    // The count of imminent results is narrower here than in the alert: A and B, but not C with
    // its seven days.
    await user.click(screen.getByRole("button", { name: "Prochains résultats 2 imminents" }));
    expect(screen.getAllByRole("listitem")).toHaveLength(5);
    await user.click(screen.getByRole("button", { name: "Exporter l'agenda" }));
    await user.click(screen.getByRole("menuitem", { name: "Tableur (.csv)" }));
    // One line of headings and the eight dates from A to H, more than the five on screen. Trimming
    // first keeps the final line break from counting as a line.
    expect(savedText().trimEnd().split("\r\n")).toHaveLength(1 + 8);
  });
});
