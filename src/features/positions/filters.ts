/*
 * Narrows a list of valued positions to those that meet every criterion given. A criterion left
 * out or empty lets all lines pass, and the order of the list is kept.
 */
import { ownValue } from "../../core/format/ownValue";
import type { Fundamentals } from "../../core/market/fundamentals";
import type { ValuedPosition } from "../../core/valuation/valuation";

export type CompanyProfile = "mature" | "junior" | "etf";
export type ClosedFilter = "open" | "closed" | "all";

interface PositionCriteria {
  secteur?: string | undefined;
  devise?: string | undefined;
  profil?: CompanyProfile | undefined;
  fundamentalsByTicker?: Readonly<Record<string, Fundamentals>> | undefined;
  /** Without it the profile filters nothing. */
  classifyJuniorFn?:
    | ((line: ValuedPosition, fundamentals: Fundamentals | undefined) => { isJunior: boolean })
    | undefined;
}

export function applyPortfolioFilters(
  positions: readonly ValuedPosition[],
  { secteur, devise, profil, fundamentalsByTicker = {}, classifyJuniorFn }: PositionCriteria,
): ValuedPosition[] {
  // The type ETF decides before the classifier is asked. A line without fundamentals is still
  // classified, with undefined in their place, and whatever isn't junior counts as mature.
  const profileOf = (line: ValuedPosition): CompanyProfile => {
    if (line.type === "ETF") return "etf";
    const { isJunior } =
      classifyJuniorFn?.(line, ownValue(fundamentalsByTicker, line.ticker)) ?? {};
    return isJunior ? "junior" : "mature";
  };
  // The profile is worked out last, only for lines that passed the other two.
  return positions.filter(
    (line) =>
      (!secteur || line.secteur === secteur) &&
      (!devise || line.devise === devise) &&
      (!profil || !classifyJuniorFn || profileOf(line) === profil),
  );
}
