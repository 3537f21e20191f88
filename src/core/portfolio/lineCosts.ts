import type { FxRates } from "../market/records";
import { convertToEur } from "../reference/currencies";
import type { Position } from "./records";

/** What one unit has cost: at the rates of the purchases where they are known, else at today's. */
export function unitCostEurOf(
  line: Pick<Position, "prixRevient" | "prixRevientEurHistorique" | "devise">,
  fxRates: FxRates | null,
): number {
  return line.prixRevientEurHistorique ?? convertToEur(line.prixRevient, line.devise, fxRates);
}

export function costOfLines(
  lines: readonly Pick<
    Position,
    "quantite" | "prixRevient" | "prixRevientEurHistorique" | "devise"
  >[],
  fxRates: FxRates | null,
): number {
  return lines.reduce((total, line) => total + unitCostEurOf(line, fxRates) * line.quantite, 0);
}
