import { useMemo } from "react";
import { useStore } from "zustand";
import { transactionStore } from "../../../core/journal/transactionStore";
import { useTyped } from "../../../core/portfolio/journal";
import type { MarketSymbols } from "../../../core/reference/securities";
import {
  type AccountImport,
  forecastImport,
  type ImportChoices,
  type ImportForecast,
} from "./accountImport";

/** How the user wants the file counted in each account that he was asked about. */
export type ChoicesOfAccounts = ReadonlyMap<string, ImportChoices>;

const FIRST_CHOICES: ImportChoices = { typed: "typed", figures: "included" };

export const choicesFor = (choices: ChoicesOfAccounts, accountId: string): ImportChoices =>
  choices.get(accountId) ?? FIRST_CHOICES;

const NO_IMPORTS: readonly AccountImport[] = [];

/** What the accounts make of the file, as they are now. */
export function useForecasts(
  imports: readonly AccountImport[] = NO_IMPORTS,
  choices: ChoicesOfAccounts,
  symbols: MarketSymbols,
): ImportForecast[] {
  const journal = useStore(transactionStore);
  const typed = useTyped();
  return useMemo(() => {
    const portfolio = { ...typed, marketSymbols: { ...symbols, ...typed.marketSymbols } };
    return imports.map((one) =>
      forecastImport(one, choicesFor(choices, one.accountId), journal, portfolio),
    );
  }, [imports, choices, symbols, journal, typed]);
}
