import type { FxRates } from "../../market/records";
import { eurRateOf } from "../../reference/currencies";
import { exactGrams } from "../../reference/metalPresets";
import type { Position } from "../records";

type LineCost = Pick<Position, "prixRevient" | "prixRevientEurHistorique" | "eurRate" | "devise">;

/** EUR value of one unit of the line's currency when it was bought, as far as anybody knows. */
export function rateOfLine(line: LineCost): number | undefined {
  const { prixRevient, prixRevientEurHistorique, eurRate, devise } = line;
  if (devise === "EUR") return 1;
  return prixRevientEurHistorique && prixRevient > 0
    ? prixRevientEurHistorique / prixRevient
    : eurRate;
}

/** What one unit has cost: at the rate of its day where that is known, else at today's. */
export function unitCostEurOf(line: LineCost, fxRates: FxRates | null): number {
  const { prixRevient, prixRevientEurHistorique, devise } = line;
  const rate = rateOfLine(line) ?? eurRateOf(devise, fxRates) ?? 1;
  return prixRevientEurHistorique ?? prixRevient * rate;
}

export function costOfLines(
  lines: readonly (LineCost & Pick<Position, "quantite" | "metalUnit">)[],
  fxRates: FxRates | null,
): number {
  return lines.reduce((total, line) => {
    const quantity = exactGrams(line.quantite, line.metalUnit);
    return total + unitCostEurOf(line, fxRates) * quantity;
  }, 0);
}
