import { addDays } from "../format/calendar";
import { countryOfListing } from "../reference/exchanges";
import { isinOf, type SecurityName } from "../reference/securities";

/** Where shares change hands one day after a sale, and since when. Everywhere else it takes two. */
const NEXT_DAY_SINCE: ReadonlyMap<string, string> = new Map([
  ["CA", "2024-05-27"],
  ["US", "2024-05-28"],
]);

/** Nothing is settled there on the last day of the year. */
const CLOSED_ON_LAST_DAY = new Set(["JP", "KR"]);

/** European venues trade American shares in euros, and settle them as their own. */
function countryOfTrade(security: SecurityName): string {
  if (security.devise === "EUR") return "";
  return countryOfListing(security.ticker) ?? isinOf(security)?.slice(0, 2) ?? "";
}

interface Sale {
  date: string;
  /** Told by the broker. */
  valueDate?: string | undefined;
  /** Under the market's own symbol, with the currency of the sale. */
  security: SecurityName;
}

/**
 * A sale is taxed in the year in which the shares change hands: after one of the last days of December that
 * is January. Christmas is never so near to the end of a year that it would count.
 */
export function isSettledNextYear({ date, valueDate, security }: Sale): boolean {
  const year = date.slice(0, 4);
  if (valueDate) return valueDate.slice(0, 4) > year;
  let day = date.slice(0, 10);
  if (!day.startsWith(`${year}-12-`)) return false;
  const country = countryOfTrade(security);
  const isOpen = () => {
    const isWeekend = new Date(day).getUTCDay() % 6 === 0;
    return !isWeekend && !(CLOSED_ON_LAST_DAY.has(country) && day.endsWith("-12-31"));
  };
  const nextDaySince = NEXT_DAY_SINCE.get(country);
  for (let left = nextDaySince && day >= nextDaySince ? 1 : 2; left > 0; left -= Number(isOpen())) {
    day = addDays(day, 1);
  }
  return day.slice(0, 4) > year;
}
