/*
 * Gives the screens their positions, accounts, wealth and amounts, always worked out from the
 * stores. Positions pass through steps: the holdings are derived into one list, the list is valued
 * with quotes and rates, and then it is filtered by field or by the active holder. The first two
 * steps are kept at module level and shared by all components, while filters and totals are
 * memoized in each component. Results are therefore shared objects that callers must not change in
 * place.
 */
import { useMemo } from "react";
import { useStore } from "zustand";
import { shallow } from "zustand/shallow";
import type { Account, Envelope } from "../accounts/records";
import { keepLatest } from "../format/latest";
import { formatCurrency, formatCurrencyCompact } from "../format/numbers";
import { ownValue } from "../format/ownValue";
import type { FxRates, Quote } from "../market/records";
import {
  deriveAccountsFromJournal,
  filterAccountsByHolder,
  filterOwnedByHolder,
  filterPositionsByHolder,
} from "../portfolio/accounts/derivedAccounts";
import type { Holdings } from "../portfolio/facts";
import { useHoldings } from "../portfolio/journal";
import { portfolioStore } from "../portfolio/portfolioStore";
import { CURRENCY_SYMBOLS } from "../reference/currencies";
import { valueOfSecurity } from "../reference/securities";
import type { Liability, WealthItem } from "../wealth/records";
import { useWealth } from "../wealth/useWealth";
import { eurToDisplay } from "./displayCurrency";
import { deriveEffectivePositions, type EffectivePosition } from "./effectivePositions";
import {
  type PortfolioSummary,
  summarizePortfolio,
  type ValuedPosition,
  valuePosition,
} from "./valuation";

/** One of these serves the open positions of all screens, another the lists with closed ones. */
function positionsSource(includeClosed: boolean) {
  // Two steps with a memory of their own, so a new quote or rate values the positions again
  // without replaying the journal. The shallow comparison lets a new holdings object with the same
  // fields count as unchanged.
  return {
    derive: keepLatest(
      (holdings: Holdings) => deriveEffectivePositions(holdings, { includeClosed }),
      shallow,
    ),
    value: keepLatest(
      (
        positions: readonly EffectivePosition[],
        quotes: Readonly<Record<string, Quote>>,
        fxRates: FxRates | null,
      ) =>
        positions.map((position) => {
          // It may have come for another entry, which is gone since.
          const ofSymbol = ownValue(quotes, position.marketSymbol ?? "");
          // A quote found under the position's own names goes first; the one under its market
          // symbol is used only when there is none.
          return valuePosition(position, valueOfSecurity(quotes, position) ?? ofSymbol, fxRates);
        }),
    ),
  };
}

/**
 * Created once for the module, not in a hook, or each component would derive its own list. The two
 * are separate so that screens asking with and without closed lines don't displace each other's
 * result.
 */
const openPositions = positionsSource(false);
const allPositions = positionsSource(true);

/**
 * Shared in the same way, as several hooks on one screen ask for the accounts.
 */
const deriveAccounts = keepLatest(deriveAccountsFromJournal, shallow);

/** The positions of the stored lines and the journal together, not valued. */
export function useEnrichedPositions({ includeClosed = false } = {}): EffectivePosition[] {
  // The valuing step has to be chosen by the same flag, as usePositionsWithQuotes does, to stay
  // with its own list.
  const { derive } = includeClosed ? allPositions : openPositions;
  return derive(useHoldings());
}

/**
 * Conditions add up, and one that is undefined or empty is not applied. The devise is that of the
 * position, not the one amounts are shown in.
 */
interface PositionFilter {
  compte?: Envelope | undefined;
  secteur?: string | undefined;
  devise?: string | undefined;
  includeClosed?: boolean | undefined;
}

export function usePositionsWithQuotes({
  compte,
  secteur,
  devise,
  includeClosed = false,
}: PositionFilter = {}): ValuedPosition[] {
  const positions = useEnrichedPositions({ includeClosed });
  const quotes = useStore(portfolioStore, (state) => state.quotes);
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  const { value } = includeClosed ? allPositions : openPositions;
  const valued = value(positions, quotes, fxRates);
  // Without a condition the shared list itself is returned, so its reference stays equal across
  // screens; with one, each component keeps its own filtered copy until the list or a condition
  // changes.
  return useMemo(() => {
    if (!compte && !secteur && !devise) return valued;
    return valued.filter(
      (position) =>
        (!compte || position.compte === compte) &&
        (!secteur || position.secteur === secteur) &&
        (!devise || position.devise === devise),
    );
  }, [valued, compte, secteur, devise]);
}

/**
 * The memo compares the array by reference: a caller that builds a new array on each render gets a
 * new summary each time.
 */
export function usePortfolioSummary(positions: readonly ValuedPosition[]): PortfolioSummary {
  return useMemo(() => summarizePortfolio(positions), [positions]);
}

/** The accounts with the cash and contributions that their journal gives. */
export const useDerivedAccounts = (): Account[] => deriveAccounts(useHoldings());

/**
 * Reads the fields with two selectors, as one that built an object would return a new reference at
 * each call. The object returned here is new on every render too, so callers take it apart and
 * depend on its fields.
 */
function useHolders() {
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  const activeTitulaireId = useStore(portfolioStore, (state) => state.activeTitulaireId);
  return { titulaires, activeTitulaireId };
}

export function useScopedAccounts(): Account[] {
  const accounts = useDerivedAccounts();
  const { titulaires, activeTitulaireId } = useHolders();
  return useMemo(
    () => filterAccountsByHolder(accounts, titulaires, activeTitulaireId),
    [accounts, titulaires, activeTitulaireId],
  );
}

/**
 * Covers open positions only. The accounts are needed as well, because the holder of a position is
 * found through them.
 */
export function useScopedPositions(): ValuedPosition[] {
  const positions = usePositionsWithQuotes();
  const accounts = useDerivedAccounts();
  const { titulaires, activeTitulaireId } = useHolders();
  return useMemo(
    () => filterPositionsByHolder(positions, accounts, titulaires, activeTitulaireId),
    [positions, accounts, titulaires, activeTitulaireId],
  );
}

/**
 * Wealth items are filtered directly, without the accounts.
 */
export function useScopedWealthItems(): WealthItem[] {
  const { items } = useWealth();
  const { titulaires, activeTitulaireId } = useHolders();
  return useMemo(
    () => filterOwnedByHolder(items, titulaires, activeTitulaireId),
    [items, titulaires, activeTitulaireId],
  );
}

export function useScopedLiabilities(): Liability[] {
  const { liabilities } = useWealth();
  const { titulaires, activeTitulaireId } = useHolders();
  return useMemo(
    () => filterOwnedByHolder(liabilities, titulaires, activeTitulaireId),
    [liabilities, titulaires, activeTitulaireId],
  );
}

export interface DisplayCurrency {
  devise: string;
  /** Shows an amount in EUR in the chosen currency. */
  format: (amountEur: number, maxDigits?: number) => string;
  formatCompact: (amountEur: number) => string;
  /** The name of a column of such amounts: the texts all say euros. */
  heading: (text: string) => string;
}

/**
 * The functions keep their identity until the currency or the rates change, so they can stand in
 * dependency lists.
 */
export function useDisplayCurrency(): DisplayCurrency {
  const devise = useStore(portfolioStore, (state) => state.settings.deviseAffichage);
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  return useMemo(
    () => ({
      devise,
      // Amounts are converted first and then written: at 0.8 € to the dollar, 1000 becomes 1250 $.
      format: (amountEur, maxDigits) =>
        formatCurrency(eurToDisplay(amountEur, devise, fxRates), devise, maxDigits),
      formatCompact: (amountEur) =>
        formatCurrencyCompact(eurToDisplay(amountEur, devise, fxRates), devise),
      // Replaces the first "€" of the text only, and falls back to the currency's code where no
      // symbol is known. It converts no amounts.
      heading: (text) => text.replace("€", CURRENCY_SYMBOLS[devise] ?? devise),
    }),
    [devise, fxRates],
  );
}
