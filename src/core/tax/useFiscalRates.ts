import { useStore } from "zustand";
import { formatShortNumber } from "../format/numbers";
import { currentRates, type FiscalRates, gainRatesOf } from "./fiscalRates";

/** The rates to hand to the tax rules. */
export function useFiscalRates(): FiscalRates {
  return useStore(currentRates);
}

/** In percent, for the texts that say what would be due. */
export function rateTexts(rates: FiscalRates) {
  const percent = (fraction: number) => formatShortNumber(fraction * 100, 2);
  const { levies, incomeTax } = gainRatesOf("cto", rates);
  return {
    levies: percent(levies),
    incomeTax: percent(incomeTax),
    flatTax: percent(levies + incomeTax),
  };
}

export const useRateTexts = () => rateTexts(useFiscalRates());
