import { addDays, dayKey, dayOf, daysBetween } from "../format/calendar";
import { eurRateOf, marketRates } from "../reference/currencies";
import { fetchFxRates, fetchHistory } from "./marketData";
import type { FxRates, PriceHistoryPoint } from "./records";

/** The shortest history that reaches back to a day. */
const PERIODS: readonly (readonly [days: number, period: string])[] = [
  [28, "1mo"],
  [360, "1y"],
  [1820, "5y"],
];
/** Beside weekends, when nobody trades currencies. */
const HOLIDAYS = ["12-25", "01-01"];

function tradingDayBefore(day: string): string {
  const before = addDays(day, -1);
  const isWeekend = [0, 6].includes(new Date(before).getUTCDay());
  return isWeekend || HOLIDAYS.includes(before.slice(5)) ? tradingDayBefore(before) : before;
}

/** Of the rates at hand, those that an entry of today may take; the others are asked for. */
export function ratesOfToday(fxRates: FxRates | null, now: Date = new Date()): FxRates | null {
  return dayOf(fxRates?.timestamp) === dayKey(now) ? marketRates(fxRates) : null;
}

const histories = new Map<string, Promise<PriceHistoryPoint[]>>();

/** Asked once a day, however often the user changes the date of an entry. */
function historyOf(ticker: string, period: string, today: string): Promise<PriceHistoryPoint[]> {
  const key = `${ticker} ${period} ${today}`;
  const known = histories.get(key);
  if (known) return known;
  const asked = fetchHistory(ticker, period).then(({ history }) => history);
  histories.set(key, asked);
  // An empty one is a refusal: it is asked again.
  asked.then(
    ({ length }) => length > 0 || histories.delete(key),
    () => histories.delete(key),
  );
  return asked;
}

/** What the market's history has for a day ("YYYY-MM-DD"); null where it has nothing. */
async function fetchClose(ticker: string, day: string, today: string): Promise<number | null> {
  const age = daysBetween(day, today);
  const [, period = "max"] = PERIODS.find(([days]) => age <= days) ?? [];
  const history = await historyOf(ticker, period, today);
  const last = history.findLast(({ date }) => date <= day);
  const isOfDay = last && last.date >= tradingDayBefore(day);
  return isOfDay && last.prix > 0 ? last.prix : null;
}

/**
 * What one unit of a currency was worth in EUR on a day ("YYYY-MM-DD"), or on the trading day before
 * it; null when the market doesn't tell.
 */
export async function fetchRateOfDay(
  currency: string,
  day: string,
  now: Date = new Date(),
): Promise<number | null> {
  if (currency === "EUR") return 1;
  const today = dayKey(now);
  try {
    if (day >= today) return eurRateOf(currency, marketRates(await fetchFxRates()));
    return await fetchClose(`${currency}EUR=X`, day, today);
  } catch (error) {
    console.warn(`[fetchRateOfDay] ${currency} ${day}:`, error);
    return null;
  }
}

/**
 * What a share of today was worth in EUR on a day: a split since then is counted in. Null when nobody
 * knows.
 */
export async function fetchSharePriceOfDay(
  symbol: string,
  currency: string,
  day: string,
  now: Date = new Date(),
): Promise<number | null> {
  const price = await fetchClose(symbol, day, dayKey(now)).catch(() => null);
  const rate = price && (await fetchRateOfDay(currency, day, now));
  return price && rate ? price * rate : null;
}
