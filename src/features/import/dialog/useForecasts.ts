import { useMemo } from "react";
import { useStore } from "zustand";
import { transactionStore } from "../../../core/journal/transactionStore";
import type { CountingChoices } from "../../../core/portfolio/importingRows";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { MarketSymbols } from "../../../core/reference/securities";
import { type AccountImport, forecastImport, type ImportForecast } from "./accountImport";

const NO_IMPORTS: readonly AccountImport[] = [];

/** What the accounts make of the file, as they are now. */
export function useForecasts(
  imports: readonly AccountImport[] = NO_IMPORTS,
  choices: CountingChoices,
  symbols: MarketSymbols,
): ImportForecast[] {
  const journal = useStore(transactionStore);
  const positions = useStore(portfolioStore, (state) => state.positions);
  const accounts = useStore(portfolioStore, (state) => state.accounts);
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  const liquidites = useStore(portfolioStore, (state) => state.liquidites);
  const apportsNets = useStore(portfolioStore, (state) => state.apportsNets);
  const known = useStore(portfolioStore, (state) => state.marketSymbols);
  return useMemo(() => {
    const marketSymbols = { ...symbols, ...known };
    const portfolio = { positions, accounts, fxRates, liquidites, apportsNets, marketSymbols };
    return imports.map((one) => forecastImport(one, choices, journal, portfolio));
  }, [
    imports,
    choices,
    symbols,
    journal,
    positions,
    accounts,
    fxRates,
    liquidites,
    apportsNets,
    known,
  ]);
}
