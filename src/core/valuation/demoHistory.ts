import { ownValue } from "../format/ownValue";
import type { PriceHistoryPoint } from "../market/records";
import { portfolioStore } from "../portfolio/portfolioStore";

/**
 * The demonstration has prices of its own. What a security has done before is moved to end at them:
 * else the last day of a chart would be worth something else than the cards beside it.
 */
export function endingAtDemoPrice(
  ticker: string,
  history: readonly PriceHistoryPoint[],
): readonly PriceHistoryPoint[] {
  const { isDemoMode, quotes } = portfolioStore.getState();
  const price = isDemoMode && ownValue(quotes, ticker)?.prix;
  const last = history.at(-1)?.prix;
  if (!price || !last) return history;
  return history.map((point) => ({ ...point, prix: (point.prix / last) * price }));
}
