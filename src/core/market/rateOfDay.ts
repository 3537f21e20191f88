import { dayKey, daysBetween } from "../format/calendar";
import { eurRateOf } from "../reference/currencies";
import { fetchFxRates, fetchHistory } from "./marketData";
import type { PriceHistoryPoint } from "./records";

/** The shortest history that reaches back to a day. */
const PERIODS: readonly (readonly [days: number, period: string])[] = [
  [28, "1mo"],
  [360, "1y"],
  [1820, "5y"],
];
/** A long weekend has no rate of its own and takes the last one before. */
const LONGEST_PAUSE_DAYS = 7;

const histories = new Map<string, Promise<PriceHistoryPoint[]>>();

/** Asked once a day, however often the user changes the date of an entry. */
function historyOfPair(
  currency: string,
  period: string,
  today: string,
): Promise<PriceHistoryPoint[]> {
  const key = `${currency} ${period} ${today}`;
  const known = histories.get(key);
  if (known) return known;
  const asked = fetchHistory(`${currency}EUR=X`, period).then(({ history }) => history);
  histories.set(key, asked);
  asked.catch(() => histories.delete(key));
  return asked;
}

/** What one unit of a currency was worth in EUR on a day ("YYYY-MM-DD"); null when nobody knows. */
export async function fetchRateOfDay(
  currency: string,
  day: string,
  now: Date = new Date(),
): Promise<number | null> {
  if (currency === "EUR") return 1;
  const today = dayKey(now);
  try {
    if (day >= today) return eurRateOf(currency, await fetchFxRates());
    const age = daysBetween(day, today);
    const [, period = "max"] = PERIODS.find(([days]) => age <= days) ?? [];
    const history = await historyOfPair(currency, period, today);
    const last = history.findLast(({ date }) => date <= day);
    const isNear = last && daysBetween(last.date, day) <= LONGEST_PAUSE_DAYS;
    return isNear && last.prix > 0 ? last.prix : null;
  } catch (error) {
    console.warn(`[fetchRateOfDay] ${currency} ${day}:`, error);
    return null;
  }
}
