/*
 * Maps an analysts' recommendation to one of five ratings, or to null when neither its key nor its
 * mean can be used.
 */
import { finiteOrNull } from "./figures";

export type AnalystRating = "strongBuy" | "buy" | "hold" | "sell" | "strongSell";

const RATING_OF_KEY = new Map<string, AnalystRating>([
  ["strongbuy", "strongBuy"],
  ["buy", "buy"],
  ["hold", "hold"],
  ["sell", "sell"],
  ["underperform", "sell"],
  ["strongsell", "strongSell"],
]);

/** The analysts' word decides when it is a known one, else their mean from 1 (best) to 5. */
export function mapAnalystRecommendation(
  recommendationMean: number | null | undefined,
  recommendationKey?: string | null,
): AnalystRating | null {
  // Case and underscores are dropped before the lookup, so "strong_buy" and "strongBuy" both
  // match.
  const named = RATING_OF_KEY.get((recommendationKey ?? "").toLowerCase().replaceAll("_", ""));
  if (named) return named;
  const mean = finiteOrNull(recommendationMean);
  if (mean === null || mean < 1 || mean > 5) return null;
  // Upper bounds are inclusive: 2.5 is still "buy", 2.51 is "hold".
  if (mean <= 1.5) return "strongBuy";
  if (mean <= 2.5) return "buy";
  if (mean <= 3.5) return "hold";
  return mean <= 4.5 ? "sell" : "strongSell";
}
