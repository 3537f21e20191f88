import type { SearchResult } from "../../../core/market/records";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { isSameCompany } from "../sameCompany";

/** The line that holds what was found elsewhere, on whatever exchange it was bought. */
export function findHeldLine(
  lines: readonly ValuedPosition[],
  found: Pick<SearchResult, "ticker" | "nom">,
): ValuedPosition | undefined {
  const ticker = found.ticker.toLowerCase();
  return (
    lines.find((line) => line.ticker.toLowerCase() === ticker) ??
    lines.find((line) => isSameCompany(line, found))
  );
}
