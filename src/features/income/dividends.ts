/*
 * Estimates what the held securities pay in dividends and derives figures from it: yearly income,
 * yield, largest payers, coming ex-dividend dates and a projection over years. The estimates pass
 * through one chain: a yearly rate per share, times the shares held, converted to euros. Along it
 * null means unknown and 0 means known to pay nothing, and callers decide where the difference
 * stops mattering. The income total counts each position, while lists about a security take each
 * ticker once. Money actually received stands apart, summed from the journal alone.
 */
import { addDays, dayKey, dayOf } from "../../core/format/calendar";
import { ownValue } from "../../core/format/ownValue";
import { isDividend } from "../../core/journal/families";
import type { Transaction } from "../../core/journal/records";
import type { Fundamentals } from "../../core/market/fundamentals";
import type { FxRates } from "../../core/market/records";
import { eurRateOf } from "../../core/reference/currencies";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { daysUntil } from "./days";
import { partOfYear, paymentsOfYear } from "./dividendPayments";

const EX_DIVIDEND_WINDOW_DAYS = 60;
const RECENT_DAYS = 7;
/** Half a percentage point. */
const YIELD_BAND = 0.005;

export type FundamentalsByTicker = Readonly<Record<string, Fundamentals>>;

/** Nothing when the currency has no rate: an income is never guessed. */
function toEur(amount: number, currency: string, fxRates: FxRates): number | null {
  const rate = eurRateOf(currency, fxRates);
  return rate === null ? null : amount * rate;
}

const isFund = ({ quoteType }: Fundamentals) =>
  ["ETF", "MUTUALFUND"].includes(quoteType?.toUpperCase() ?? "");

/**
 * What one share is expected to pay in a year. For funds the data service seldom says so: their payments
 * or their yield do.
 */
function yearlyRate(
  { coursActuel, quoteDisponible }: ValuedPosition,
  fundamentals: Fundamentals | undefined,
  now: Date,
): number | null {
  if (!fundamentals) return null;
  const { dividendRate, dividendYield, dividendHistory, etfProfile } = fundamentals;
  // A stated rate wins, even 0, which says that nothing is paid and keeps the fallbacks below from
  // running.
  if (typeof dividendRate === "number" && Number.isFinite(dividendRate)) return dividendRate;
  // The fallbacks are for funds alone: another security without a stated rate stays unknown, even
  // if it has a yield.
  if (!isFund(fundamentals)) return null;
  // The payment search takes days strictly before its limit, so tomorrow is passed to let a
  // payment dated today count.
  const payments = paymentsOfYear(dividendHistory, addDays(dayKey(now), 1));
  if (payments.length > 0) return payments.reduce((sum, amount) => sum + amount, 0);
  const fundYield = dividendYield ?? etfProfile?.distributionYield ?? null;
  // Zero times a price is zero, so this answer needs no quote; another yield does: 0.03 at a price
  // of 50 gives 1.5 a share.
  if (fundYield === 0) return 0;
  return fundYield !== null && quoteDisponible ? fundYield * coursActuel : null;
}

/** A dividend has the currency of its security, whatever the line is kept in. */
function yearlyDividend(
  position: ValuedPosition,
  fundamentals: Fundamentals | undefined,
  fxRates: FxRates,
  now = new Date(),
): { devise: string; amountLocal: number | null; amountEur: number | null } {
  const devise = fundamentals?.currency || position.coursActuelDevise;
  const rate = yearlyRate(position, fundamentals, now);
  if (rate === null) return { devise, amountLocal: null, amountEur: null };
  const amountLocal = rate * position.quantite;
  // The local amount survives when the currency has no euro rate; only amountEur is null then.
  return { devise, amountLocal, amountEur: toEur(amountLocal, devise, fxRates) };
}

/** Funds of which nobody tells what they pay: no income counts them. */
export function fundsWithoutDividend(
  positions: readonly ValuedPosition[],
  fundamentals: FundamentalsByTicker,
  fxRates: FxRates,
): ValuedPosition[] {
  return firstOfEachTicker(positions).filter((position) => {
    const known = ownValue(fundamentals, position.ticker);
    // A fund known to pay 0 is left out, since 0 isn't null; one whose currency has no euro rate
    // is listed.
    return known && isFund(known) && yearlyDividend(position, known, fxRates).amountEur === null;
  });
}

interface PadiLine {
  position: ValuedPosition;
  ticker: string;
  nom: string;
  amountEur: number;
}

/** The yearly dividends that today's holdings are expected to pay, gross. */
export interface PadiResult {
  totalEur: number;
  /** Largest first. */
  breakdown: PadiLine[];
}

export function computePadi(
  positions: readonly ValuedPosition[],
  fundamentals: FundamentalsByTicker,
  fxRates: FxRates,
): PadiResult {
  const breakdown = positions
    .flatMap((position): PadiLine[] => {
      const { ticker, nom } = position;
      const amountEur =
        yearlyDividend(position, ownValue(fundamentals, ticker), fxRates).amountEur ?? 0;
      // Unknown and zero income both drop out here, so the breakdown holds payers only. A ticker
      // held in two accounts keeps two lines.
      return amountEur > 0 ? [{ position, ticker, nom, amountEur }] : [];
    })
    .sort((a, b) => b.amountEur - a.amountEur);
  return { totalEur: breakdown.reduce((sum, { amountEur }) => sum + amountEur, 0), breakdown };
}

function valueEur(
  { coursActuel, quantite, coursActuelDevise }: ValuedPosition,
  fxRates: FxRates,
): number {
  return coursActuel > 0 ? (toEur(coursActuel * quantite, coursActuelDevise, fxRates) ?? 0) : 0;
}

/** A fraction of what the holdings are worth; null when nothing has a price. */
export function computeWeightedYield(
  positions: readonly ValuedPosition[],
  fundamentals: FundamentalsByTicker,
  fxRates: FxRates,
): number | null {
  // Holdings that pay nothing still weigh in the base: 200 of dividends on 5,000 of payers and
  // 5,000 of others gives 0.02, not 0.04.
  const base = positions.reduce((sum, position) => sum + valueEur(position, fxRates), 0);
  return base > 0 ? computePadi(positions, fundamentals, fxRates).totalEur / base : null;
}

export interface DividendContributor extends PadiLine {
  /** Of the whole income. */
  share: number;
  /**
   * A fraction like the share, 0.04 for 4 %; null without a quote or a value in euros.
   */
  yieldPct: number | null;
}

export function topDividendContributors(
  { totalEur, breakdown }: PadiResult,
  fxRates: FxRates,
  count = 5,
): DividendContributor[] {
  // Relies on the breakdown being sorted already. The count is held between 1 and 20, so 0 still
  // asks for one line.
  return breakdown.slice(0, Math.min(20, Math.max(1, count))).map((line) => {
    const value = valueEur(line.position, fxRates);
    return {
      ...line,
      share: totalEur > 0 ? line.amountEur / totalEur : 0,
      yieldPct: value > 0 && line.position.quoteDisponible ? line.amountEur / value : null,
    };
  });
}

export interface DividendStatusEntry {
  position: ValuedPosition;
  ticker: string;
  nom: string;
  devise: string;
  status: "imminent" | "upcoming" | "cum_dividend_passed" | "paid_recently" | "none";
  exDividendDate: string | null;
  dividendDate: string | null;
  /**
   * Days to the date that decided the status: negative for paid_recently, null for none.
   */
  daysToKeyEvent: number | null;
  /** The whole year's dividend. */
  amountLocal: number | null;
  amountEur: number | null;
  /** How much of it comes with these dates; null where nobody knows. */
  partOfYear: number | null;
}

export function computeDividendStatus(
  position: ValuedPosition,
  fundamentals: Fundamentals | undefined,
  fxRates: FxRates,
  now = new Date(),
): DividendStatusEntry {
  const { exDividendDate = null, dividendDate = null } = fundamentals?.calendarEvents ?? {};
  const [status, daysToKeyEvent] = statusOf(
    daysUntil(exDividendDate, now),
    daysUntil(dividendDate, now),
  );
  return {
    position,
    ticker: position.ticker,
    nom: position.nom,
    status,
    exDividendDate,
    dividendDate,
    daysToKeyEvent,
    partOfYear: partOfYear(fundamentals?.dividendHistory ?? [], dayOf(exDividendDate)),
    ...yearlyDividend(position, fundamentals, fxRates, now),
  };
}

function statusOf(
  ex: number | null,
  payment: number | null,
): [DividendStatusEntry["status"], number | null] {
  // The ex-dividend date goes first, and the payment matters only once that date has passed or is
  // missing. With ex at -3 and payment at 12 the result is cum_dividend_passed with 12; a payment
  // 7 days ago is still recent, 8 days ago gives none.
  if (ex !== null && ex >= 0) return [ex <= 1 ? "imminent" : "upcoming", ex];
  if (payment !== null && payment >= 0) return ["cum_dividend_passed", payment];
  if (payment !== null && payment >= -RECENT_DAYS) return ["paid_recently", payment];
  return ["none", null];
}

/** A security held in several accounts counts once. */
export function firstOfEachTicker(positions: readonly ValuedPosition[]): ValuedPosition[] {
  const seen = new Set<string>();
  return positions.filter(({ ticker }) => {
    if (seen.has(ticker)) return false;
    seen.add(ticker);
    return true;
  });
}

/** One date for each security, with what it pays on the shares of all accounts. */
export function listUpcomingExDividends(
  positions: readonly ValuedPosition[],
  fundamentals: FundamentalsByTicker,
  fxRates: FxRates,
  windowDays = EX_DIVIDEND_WINDOW_DAYS,
  now = new Date(),
): DividendStatusEntry[] {
  const held = new Map<string, number>();
  for (const { ticker, quantite } of positions) {
    held.set(ticker, (held.get(ticker) ?? 0) + quantite);
  }
  return firstOfEachTicker(positions)
    .map((position) => {
      const { ticker } = position;
      // A copy carries the shares of all accounts, so 10 and 15 are paid as 25; the result gets
      // the original position back, with its own quantity.
      const all = { ...position, quantite: held.get(ticker) ?? 0 };
      return {
        ...computeDividendStatus(all, ownValue(fundamentals, ticker), fxRates, now),
        position,
      };
    })
    .filter(
      ({ status, daysToKeyEvent }) =>
        (status === "imminent" || status === "upcoming") && (daysToKeyEvent ?? 0) <= windowDays,
    )
    .sort((a, b) => (a.daysToKeyEvent ?? 0) - (b.daysToKeyEvent ?? 0));
}

export interface YieldComparison {
  position: ValuedPosition;
  ticker: string;
  nom: string;
  currentYield: number | null;
  fiveYearAvgYield: number | null;
  spread: number | null;
  signal: "above_avg" | "below_avg" | "in_line" | "unknown";
}

export function yieldVsFiveYearAvg(
  positions: readonly ValuedPosition[],
  fundamentals: FundamentalsByTicker,
): YieldComparison[] {
  return firstOfEachTicker(positions).map((position) => {
    const { ticker, nom } = position;
    const { dividendYield = null, fiveYearAvgDividendYield = null } =
      ownValue(fundamentals, ticker) ?? {};
    // The average comes in percent and the current yield as a fraction: 3.2 becomes 0.032 before
    // they are compared.
    const fiveYearAvgYield =
      fiveYearAvgDividendYield === null ? null : fiveYearAvgDividendYield / 100;
    const compared = { position, ticker, nom, currentYield: dividendYield, fiveYearAvgYield };
    if (dividendYield === null || fiveYearAvgYield === null) {
      return { ...compared, spread: null, signal: "unknown" };
    }
    const spread = dividendYield - fiveYearAvgYield;
    // The tiny margin absorbs floating-point error: 0.035 - 0.03 comes out just above 0.005 and
    // still has to count as in line.
    const isInLine = Math.abs(spread) <= YIELD_BAND + 1e-12;
    return {
      ...compared,
      spread,
      signal: isInLine ? "in_line" : spread > 0 ? "above_avg" : "below_avg",
    };
  });
}

/** What came in since this day last year. Entries made by hand have a day, no hour. */
export function computeRealizedDividends12m(
  entries: readonly Transaction[],
  now = new Date(),
): { totalEur: number; count: number } {
  // A copy, because setFullYear changes the date it is called on and now is still needed for
  // today's key.
  const lastYear = new Date(now);
  lastYear.setFullYear(lastYear.getFullYear() - 1);
  const [firstDay, today] = [dayKey(lastYear), dayKey(now)];
  const received = entries.filter(isDividend).filter(({ date, amountEur }) => {
    const day = date.slice(0, 10);
    // Days written year first compare correctly as text, and both ends count: on 2026-06-15 the
    // span starts with 2025-06-15. An amount that isn't finite would spoil the whole sum.
    return day >= firstDay && day <= today && Number.isFinite(amountEur);
  });
  const totalEur = received.reduce((sum, { amountEur }) => sum + amountEur, 0);
  return { totalEur, count: received.length };
}

interface IncomeYear {
  year: number;
  incomeEur: number;
  monthlyEur: number;
  /** Since year 0, which is the income of today. */
  cumulativeEur: number;
}

interface IncomeProjection {
  years: IncomeYear[];
  totalCumulativeEur: number;
  baseIncomeEur: number;
  dgrUsed: number;
}

export function projectDividendIncome(
  baseEur: number,
  dgrUsed: number,
  yearCount: number,
): IncomeProjection {
  // Year 0 comes on top of the count, so 10 years give 11 entries; the count is cut to a whole
  // number from 0 to 50.
  const count = Math.min(50, Math.max(0, Math.floor(yearCount)));
  const baseIncomeEur = Math.max(0, baseEur);
  let totalCumulativeEur = 0;
  const years = Array.from({ length: count + 1 }, (_, year) => {
    const incomeEur = baseIncomeEur * (1 + dgrUsed) ** year;
    // The running total depends on the years being visited in order. From 1000 at 0.05: 1000, then
    // 1050 for 2050 so far, then 1102.5 for 3152.5.
    totalCumulativeEur += incomeEur;
    return { year, incomeEur, monthlyEur: incomeEur / 12, cumulativeEur: totalCumulativeEur };
  });
  return { years, totalCumulativeEur, baseIncomeEur, dgrUsed };
}
