import { isMarketSymbol } from "../reference/securities";
import { isIsin, isManualTicker } from "../reference/tickerKinds";
import { isSecurityEntry, securityOf } from "./families";
import type { ToldEntry } from "./records";

/**
 * Two that tell one operation may each know the security by a name of its own. A symbol says more
 * than an ISIN, and what one leaves out the other may have.
 */
export function withNamesOf(row: ToldEntry, other: ToldEntry): ToldEntry {
  if (!isSecurityEntry(row) || !isSecurityEntry(other)) return row;
  const hasSymbol = !isIsin(other.ticker) && !isManualTicker(other.ticker);
  const isVaguer = isIsin(row.ticker) && hasSymbol;
  const isin = row.isin ?? (isVaguer ? row.ticker : other.isin);
  const instrumentName = row.instrumentName ?? other.instrumentName;
  if (!isVaguer && isin === row.isin && instrumentName === row.instrumentName) return row;
  const isAmerican = !other.ticker.includes(".") && isMarketSymbol(securityOf(other));
  return {
    ...row,
    ticker: isVaguer ? other.ticker : row.ticker,
    // In euros, as the row may be, "TSM" alone would be another share.
    ...(isVaguer && isAmerican && { isListed: true }),
    ...(isin && { isin }),
    ...(instrumentName && { instrumentName }),
  };
}
