/*
 * Checks the income calculations of the portfolio: yearly dividends and their growth, the dates to
 * come, and the calendar files made of them. The cases share small builders for a holding, its
 * fundamentals and a journal entry, each overriding only what its case is about. A fixed clock and
 * a fixed dollar rate go into the functions as arguments, so the figures can be worked out by
 * hand. Where growth is asked for without a clock, the entries lie in years up to 2025, which have
 * to be over for the results to hold.
 */
import { beforeAll, describe, expect, it } from "vitest";
import type { Transaction } from "../../core/journal/records";
import type { Fundamentals } from "../../core/market/fundamentals";
import type { EtfProfile } from "../../core/market/fundamentalsRecord";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { i18n } from "../../i18n/i18n";
import { buy, dividend as paid, split } from "../../testing/entries";
import { valuedPosition } from "../../testing/positions";
import { buildCalendarCsv, buildICalendar, type CalendarEvent } from "./calendarFiles";
import { daysUntil } from "./days";
import { computePortfolioDgr, dividendGrowth } from "./dividendGrowth";
import { partOfYear } from "./dividendPayments";
import {
  computeDividendStatus,
  computePadi,
  computeRealizedDividends12m,
  computeWeightedYield,
  fundsWithoutDividend,
  listUpcomingExDividends,
  projectDividendIncome,
  yieldVsFiveYearAvg,
} from "./dividends";
import { listUpcomingEarnings } from "./earnings";

// The French wording, decimal commas and day order expected of the calendar files depend on this.
// Returning the promise makes the tests wait for the language.
beforeAll(() => i18n.changeLanguage("fr"));

/**
 * Months count from zero, so this is 10 June 2026 at nine in the morning, local time.
 */
const NOW = new Date(2026, 5, 10, 9);
/**
 * Euros for one dollar. A currency that is missing here has no known rate.
 */
const FX = { USD: 0.9 };

const line = (fields: Partial<ValuedPosition> = {}): ValuedPosition =>
  valuedPosition({ ticker: "KO", nom: "Coca-Cola", coursActuelDevise: "USD", ...fields });

/**
 * The rate is a yearly sum per share and the yield a fraction. The cast lets a case give only the
 * fields it needs.
 */
const paying = (fields: object = {}) =>
  ({ dividendRate: 2, dividendYield: 0.033, ...fields }) as Fundamentals;

/**
 * Carries an amount but no number of shares, so growth drawn from these entries alone compares the
 * yearly sums themselves.
 */
const dividend = (date: string, amountEur: number) =>
  ({ type: "DIVIDEND", ticker: "KO", date, amountEur }) as Transaction;

/**
 * Latest first. The first four add up to 4; the fifth lies exactly a year before the first and is
 * made large, so that counting it would show.
 */
const QUARTERLY = [
  { date: "2026-04-01", amount: 1.2 },
  { date: "2026-01-03", amount: 1 },
  { date: "2025-10-01", amount: 0.9 },
  { date: "2025-07-02", amount: 0.9 },
  { date: "2025-04-01", amount: 9 },
];

/** From February 2023 to the end of 2024. */
const MONTHLY = Array.from({ length: 23 }, (_, index) =>
  new Date(Date.UTC(2023, 1 + index, 5)).toISOString().slice(0, 10),
);

describe("the income of the holdings", () => {
  it("is converted at the rate of the dividend's own currency", () => {
    // Before the first quote a line counts in its own currency; its dividend doesn't.
    const unquoted = line({ coursActuelDevise: "EUR" });
    // 10 shares × 2 USD × 0.9 = 18 €. Reading the dividend in the line's own euros would give 20.
    expect(computePadi([unquoted], { KO: paying({ currency: "USD" }) }, FX).totalEur).toBe(18);
    const { totalEur } = computePadi([line()], { KO: paying() }, FX);
    expect(totalEur).toBe(18);
    // The same 18 € over the line's value in euros: 10 shares at 60 USD × 0.9 = 540.
    expect(computeWeightedYield([line()], { KO: paying() }, FX)).toBeCloseTo(18 / 540);
    // No rate for the franc is given, so the income counts as nothing rather than being taken one
    // for one.
    expect(computePadi([line({ coursActuelDevise: "CHF" })], { KO: paying() }, FX).totalEur).toBe(
      0,
    );
  });

  it("grows as the journal tells, within bounds, else by the usual rate", () => {
    const entries = [dividend("2023-05-02", 100), dividend("2025-05-02", 121)];
    // From 100 to 121 in two years is the square root of 1.21, thus 10 % a year, although no entry
    // tells of 2024.
    expect(dividendGrowth(entries)("KO").dgr).toBeCloseTo(0.1);
    // A single year has nothing to be compared with, so the default rate applies and the source
    // says so.
    expect(dividendGrowth(entries.slice(1))("KO")).toEqual({ dgr: 0.05, source: "default" });
    const padi = computePadi([line()], { KO: paying() }, FX);
    const steep = [dividend("2024-05-02", 10), dividend("2025-05-02", 100)];
    // Ten times as much within a year would be a growth of 900 %; it is held at 50 %, yet still
    // counts as observed.
    expect(computePortfolioDgr(padi, steep)).toMatchObject({ dgr: 0.5, observedTickers: 1 });
    // Two years of growth make three terms, the present year included: 100 + 110 + 121 = 331.
    expect(projectDividendIncome(100, 0.1, 2).totalCumulativeEur).toBeCloseTo(331);
  });

  it("grows by what one share pays in full years, and not by the shares that were bought", () => {
    const KO = { ticker: "KO" };
    const entries = [
      buy(10, 500, { ...KO, date: "2022-03-01" }),
      paid(5, { ...KO, date: "2022-12-01" }),
      paid(10, { ...KO, date: "2023-05-02" }),
      buy(10, 600, { ...KO, date: "2024-01-05" }),
      paid(22, { ...KO, date: "2024-05-02" }),
      split(1, 2, { ...KO, date: "2025-01-05" }),
      paid(24.2, { ...KO, date: "2025-05-02" }),
      paid(1, { ...KO, date: "2026-02-02" }),
    ];
    // 2022 is left out because the shares came in March, and 2026 because it isn't over at NOW.
    // That leaves 10 / 10 = 1 for 2023, 22 / 20 = 1.1 for 2024 and 24.2 / 20 = 1.21 for 2025,
    // counted in shares from before the split: 10 % a year.
    expect(dividendGrowth(entries, 0.05, NOW)("KO")).toEqual({
      dgr: expect.closeTo(0.1),
      source: "transactions",
    });
  });

  // The growth given is the one expected once 2025 is added. If 2023 is the partial year, 44 is
  // compared with the 40 of 2024, a factor of 1.1. If 2024 is, the comparison reaches back to 2023
  // over two years, hence the square root.
  it.each([
    [
      "told from July on",
      1.1,
      ["2023-07-05", "2023-10-05", "2024-01-05", "2024-04-05", "2024-07-05", "2024-10-05"],
    ],
    [
      "told until April",
      1.1 ** 0.5,
      ["2023-01-05", "2023-04-05", "2023-07-05", "2023-10-05", "2024-01-05", "2024-04-05"],
    ],
    [
      "held in January and from October on",
      1.1 ** 0.5,
      ["2023-01-05", "2023-04-05", "2023-07-05", "2023-10-05", "2024-01-05", "2024-10-05"],
    ],
    ["paid monthly from February on", 1.1, MONTHLY],
  ])("is no growth of a year that is only %s", (_, growth, days) => {
    const entries = days.map((day) => dividend(day, 10));
    // One of the two years is incomplete, so no pair remains to compare. Taken at face value, the
    // first case would show the income doubling from 20 to 40.
    expect(dividendGrowth(entries)("KO")).toEqual({ dgr: 0.05, source: "default" });
    // The month and day of each payment, without the year and without repeats: one full year's
    // rhythm, which 2025 then follows with 11 instead of 10.
    const rhythm = new Set(days.map((day) => day.slice("2023".length)));
    const nextYear = [...rhythm].map((day) => dividend(`2025${day}`, 11));
    const { dgr, source } = dividendGrowth([...entries, ...nextYear])("KO");
    expect([dgr, source]).toEqual([expect.closeTo(growth - 1), "transactions"]);
  });

  it("takes the year that has just ended into account, in a page that stayed open", () => {
    const entries = [dividend("2024-05-02", 100), dividend("2025-05-02", 110)];
    // The clock is an argument of each call. Both days are far enough from New Year for UTC
    // midnight to fall in the same year in any time zone.
    const growthIn = (year: string) => dividendGrowth(entries, 0.05, new Date(year))("KO").dgr;
    expect(growthIn("2025-12-31")).toBe(0.05);
    expect(growthIn("2026-01-02")).toBeCloseTo(0.1);
  });

  it("counts what came in since this day last year, today included", () => {
    const entries = [
      dividend("2025-06-09T23:59:39.000Z", 1),
      dividend("2025-06-10T23:59:39.000Z", 10),
      dividend("2026-06-10T23:59:39.000Z", 100), // entered by hand this morning
      dividend("2026-06-11T23:59:39.000Z", 1000),
    ];
    // Days are compared, not instants: today's entry carries an hour later than NOW and still
    // counts. The amounts are powers of ten, so 110 tells exactly which two entries were taken.
    expect(computeRealizedDividends12m(entries, NOW)).toEqual({ totalEur: 110, count: 2 });
  });

  // The last column is the yearly sum per share: 4 from the payments, or a yield times the price
  // of 60, as in 0.03 × 60 = 1.8. Null means that no source tells, which differs from the
  // company's known 0.
  it.each<[string, Partial<Fundamentals>, number | null]>([
    ["the payments of a year", { dividendHistory: QUARTERLY }, 4],
    ["its yield", { dividendYield: 0.03 }, 1.8],
    ["the yield of its profile", { etfProfile: { distributionYield: 0.02 } as EtfProfile }, 1.2],
    ["nobody", {}, null],
    ["a company's past payments don't", { quoteType: "EQUITY", dividendHistory: QUARTERLY }, 0],
  ])("of a fund without a yearly sum is told by %s", (_, told, perShare) => {
    // Spread before the case's own fields, so that each case puts back just one source.
    const unknown = { dividendRate: null, dividendYield: null, dividendHistory: [] };
    const KO = { quoteType: "ETF", ...unknown, ...told } as unknown as Fundamentals;
    const { totalEur } = computePadi([line()], { KO }, { USD: 1 });
    expect(totalEur).toBeCloseTo(10 * (perShare ?? 0));
    const leftOut = fundsWithoutDividend([line()], { KO }, { USD: 1 });
    // Only the fund without any source is reported. The company brings 0 as well but isn't listed.
    expect(leftOut).toHaveLength(perShare === null ? 1 : 0);
  });

  it("compares a yield with its average in half points", () => {
    const signals = [5.6, 5.5, 4.4].map(
      (fiveYearAvgDividendYield) =>
        yieldVsFiveYearAvg([line()], {
          KO: paying({ dividendYield: 0.05, fiveYearAvgDividendYield }),
        })[0]?.signal,
    );
    // The yield is a fraction and its average is in percent, so 0.05 stands against 5.6, 5.5 and
    // 4.4. A gap of exactly half a point still counts as in line.
    expect(signals).toEqual(["below_avg", "in_line", "above_avg"]);
  });
});

describe("coming dates", () => {
  // In the December case the coming June payment is likened to last June's 3 out of a yearly 3 +
  // 1, thus 3/4. In the yearly case 367 days separate the last payment from the coming one, so the
  // match has to allow for a date that slips.
  it.each([
    [
      "quarterly",
      ["2026-04-01", "2026-01-03", "2025-10-01", "2025-07-02", "2025-04-01"],
      [],
      1 / 4,
    ],
    ["yearly", ["2025-06-28", "2024-06-25"], [], 1],
    ["an interim in December", ["2025-12-03", "2025-06-20", "2024-12-03"], [1, 3, 1], 3 / 4],
    ["nothing for years", ["2023-06-20"], [], null],
  ])("what comes is a part of the year: %s", (_, days, amounts, part) => {
    const history = days.map((date, index) => ({ date, amount: amounts[index] ?? 2 }));
    expect(partOfYear(history, "2026-06-30")).toBe(part);
  });

  // Before the ex-dividend day the days run to that day, afterwards to the payment. A payment
  // seven days old is still reported; at eight days nothing is.
  it.each([
    ["2026-06-10", "2026-07-01", "imminent", 0],
    ["2026-06-11T00:00:00.000Z", null, "imminent", 1],
    ["2027-04-01", null, "upcoming", 295],
    ["2026-06-01", "2026-06-15", "cum_dividend_passed", 5],
    ["2026-05-01", "2026-06-03", "paid_recently", -7],
    ["2026-05-01", "2026-06-02", "none", null],
  ])("ex-dividend %s, payment %s: %s", (exDividendDate, dividendDate, status, days) => {
    const fundamentals = paying({ calendarEvents: { exDividendDate, dividendDate } });
    const entry = computeDividendStatus(line(), fundamentals, FX, NOW);
    expect(entry).toMatchObject({ status, daysToKeyEvent: days });
  });

  it("a share of two accounts has one date, and pays for both", () => {
    const KO = paying({ calendarEvents: { exDividendDate: "2026-06-20" } });
    const positions = [line(), line({ quantite: 5 })];
    // 10 and 5 shares at 2 USD make 30, or 27 €. The first line stands for both, and a second
    // entry would fail the match, which also compares the length.
    expect(listUpcomingExDividends(positions, { KO }, FX, 30, NOW)).toMatchObject([
      { position: positions[0], amountLocal: 30, amountEur: 27 },
    ]);
  });

  it("a day is that day everywhere", () => {
    // Two hours before midnight the next day is still one day away, since calendar days are
    // counted and not spans of 24 hours.
    expect(daysUntil("2026-06-11T00:00:00.000Z", new Date(2026, 5, 10, 22))).toBe(1);
    expect(daysUntil("soon", NOW)).toBeNull();
    // Has the shape of a date but names no real day, so it is refused like plain words.
    expect(daysUntil("2026-13-45", NOW)).toBeNull();
  });

  it("lists each security's next results once", () => {
    const events = (...earningsDates: string[]) =>
      ({ calendarEvents: { earningsDates } }) as unknown as Fundamentals;
    const positions = [line(), line(), line({ ticker: "B" }), line({ ticker: "C" })];
    const fundamentals = {
      KO: events("2026-06-20", "2026-06-15"),
      B: events("2026-06-09", "2026-06-12"),
      C: events("2026-06-11"),
    };
    // Several dates form a range, whatever their order: KO begins on the 15th, the last day within
    // the limit of five, and ends on the 20th. B's range began yesterday, so it is left out
    // although its end is still to come. C has one date and therefore no end.
    expect(listUpcomingEarnings(positions, fundamentals, 5, NOW)).toMatchObject([
      { ticker: "C", daysUntil: 1, rangeEnd: null },
      { ticker: "KO", date: "2026-06-15", rangeEnd: "2026-06-20" },
    ]);
  });
});

describe("calendar files", () => {
  // The late hour would move the day in zones east of UTC. The name holds what could break a file:
  // a leading equals sign, both separators and a line break followed by a calendar keyword.
  const event: CalendarEvent = {
    type: "ex-dividend",
    typeLabel: "Ex-dividende",
    date: "2026-12-31T23:30:00.000Z",
    ticker: "RY.TO",
    nom: "=Bank; of\r\nBEGIN:VEVENT, Inc",
    amountLocal: 1012.5,
    devise: "CAD",
  };

  it("hold whole days, and a name stays one text", () => {
    const text = buildICalendar(
      [event, { ...event, date: "?" }, { ...event, date: "2026-13-45" }],
      NOW,
    );
    expect(text).toContain("UID:ex-dividend-RY.TO-20261231@kestrovane\r\n");
    // The end of a whole-day event is exclusive in iCalendar, so 31 December ends on 1 January of
    // the next year.
    expect(text).toContain("DTEND;VALUE=DATE:20270101\r\n");
    expect(text).toContain(
      "DESCRIPTION:=Bank\\; of\\nBEGIN:VEVENT\\, Inc · 1012\\,50 CAD (brut estimé)\r\n",
    );
    // Matches at line starts only. The two events without a real day are dropped, and the keyword
    // inside the name stays in the middle of its line.
    expect(text.match(/^BEGIN:VEVENT/gm)).toHaveLength(1);
  });

  it("no name runs as a formula in a spreadsheet", () => {
    const csv = buildCalendarCsv([event], ["Date"]);
    // The apostrophe makes a spreadsheet read the cell as text. The quotes keep the semicolon and
    // the line break of the name within one field.
    expect(csv).toContain(`31/12/2026;Ex-dividende;RY.TO;"'=Bank; of`);
    expect(csv).toContain(";1012,50;;CAD\r\n");
  });
});
