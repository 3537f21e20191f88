import type { FxRates } from "../market/records";
import { eurRateOf } from "../reference/currencies";

/** An amount whose rate isn't known stays as it is. */
export function eurToDisplay(
  amountEur: number,
  currency: string,
  fxRates: FxRates | null | undefined,
): number {
  return amountEur / (eurRateOf(currency, fxRates) ?? 1);
}
