import { foldText, normalizeTicker } from "../../../core/format/text";
import type { SearchResult } from "../../../core/market/records";
import type { ValuedPosition } from "../../../core/valuation/valuation";

const firstWord = (name: string) =>
  foldText(name)
    .split(/[^\p{L}\p{N}]+/u)
    .find(Boolean);

/** "AIR.DE" is the Airbus that one holds as "AIR.PA"; "SAN.MC" is a bank, and "SAN.PA" is not. */
function isSameCompany(held: ValuedPosition, found: SearchResult): boolean {
  if (normalizeTicker(held.ticker) !== normalizeTicker(found.ticker)) return false;
  return held.nom === held.ticker || firstWord(held.nom) === firstWord(found.nom);
}

/** The line that holds what a search has found, on whatever exchange it was bought. */
export function findHeldLine(
  lines: readonly ValuedPosition[],
  found: SearchResult,
): ValuedPosition | undefined {
  const ticker = found.ticker.toLowerCase();
  return (
    lines.find((line) => line.ticker.toLowerCase() === ticker) ??
    lines.find((line) => isSameCompany(line, found))
  );
}
