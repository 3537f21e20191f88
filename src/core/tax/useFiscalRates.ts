import { useStore } from "zustand";
import { portfolioStore } from "../portfolio/portfolioStore";
import { keepLatest } from "../valuation/latest";
import { type FiscalRates, fiscalRatesOf } from "./fiscalRates";

const latestRates = keepLatest(fiscalRatesOf);

/** The rates to hand to the tax rules: one record for all screens, until the user changes them. */
export function useFiscalRates(): FiscalRates {
  return latestRates(useStore(portfolioStore, (state) => state.settings.expertSettings));
}
