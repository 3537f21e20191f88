import type { FxRates } from "../market/records";

/** An amount whose rate isn't known stays as it is. */
export function eurToDisplay(
  amountEur: number,
  currency: string,
  fxRates: FxRates | null | undefined,
): number {
  if (currency === "EUR") return amountEur;
  const rate = fxRates?.[currency];
  return typeof rate === "number" && rate > 0 ? amountEur / rate : amountEur;
}
