/*
 * Works out which parts of the wealth count towards the projected capital, and their totals.
 * Position values are summed by account, then combined with the accounts, the scoped wealth items,
 * the exchange rates and the user's overrides into bricks, from which both totals and the count
 * are taken.
 */
import { useMemo } from "react";
import { useStore } from "zustand";
import type { Account } from "../../core/accounts/records";
import { positionAccountId } from "../../core/accounts/rules";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useScopedWealthItems } from "../../core/valuation/hooks";
import type { ValuedPosition } from "../../core/valuation/valuation";
import {
  buildCapitalBricks,
  type PerimeterOverrides,
  perimeterExcludedTotal,
  perimeterIncludedTotal,
} from "./engine/perimeter";

/** What of the holder's wealth the projected capital is made of. */
export function useCapitalPerimeter(
  positions: readonly ValuedPosition[],
  accounts: readonly Account[],
  overrides: PerimeterOverrides,
) {
  const wealthItems = useScopedWealthItems();
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  // Recomputed when one of the inputs is a new reference, so callers should pass stable arrays and
  // a stable overrides object; one built on each render would defeat the memo.
  return useMemo(() => {
    const positionsParCompte = new Map<string, number>();
    for (const position of positions) {
      const id = positionAccountId(position);
      // A position without a value counts as 0, but its account still gets an entry: 100, 50 and
      // null on one account make 150.
      const value = position.valeurTotaleEUR ?? 0;
      positionsParCompte.set(id, (positionsParCompte.get(id) ?? 0) + value);
    }
    const bricks = buildCapitalBricks({
      accounts,
      positionsParCompte,
      wealthItems,
      fxRates,
      overrides,
    });
    // The totals and the count come from the same bricks, so they agree with the list shown beside
    // them.
    return {
      bricks,
      includedEur: perimeterIncludedTotal(bricks),
      excludedEur: perimeterExcludedTotal(bricks),
      exclusCount: bricks.filter(({ inclus }) => !inclus).length,
    };
  }, [positions, accounts, wealthItems, fxRates, overrides]);
}
