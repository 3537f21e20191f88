/*
 * Adds up a net worth in EUR: financial assets, which arrive already in that currency, plus the
 * other items, less what remains of the loans on the given day. Items and debts are each converted
 * from their own currency before they are summed.
 */
import type { FxRates } from "../../core/market/records";
import { convertToEur } from "../../core/reference/currencies";
import { liabilityRemainingAt } from "../../core/wealth/loans";
import type { Liability, WealthItem } from "../../core/wealth/records";

/** In EUR. */
interface NetWorthSummary {
  financialAssetsEur: number;
  totalOtherAssets: number;
  totalDebt: number;
  netWorth: number;
}

interface NetWorthInput {
  financialAssetsEur: number;
  wealthItems: readonly WealthItem[];
  liabilities: readonly Liability[];
  todayIso: string;
  fxRates?: FxRates | null;
}

/**
 * NaN and the infinities count as 0, so that one unusable asset amount doesn't turn the whole sum
 * into NaN.
 */
const finite = (amount: number) => (Number.isFinite(amount) ? amount : 0);

/** What is owned less what is owed. */
export function computeNetWorth(input: NetWorthInput): NetWorthSummary {
  const { wealthItems, liabilities, todayIso, fxRates = null } = input;
  const financialAssetsEur = finite(input.financialAssetsEur);
  const totalOtherAssets = wealthItems.reduce(
    (sum, { value, devise }) => sum + convertToEur(finite(value), devise, fxRates),
    0,
  );
  const totalDebt = liabilities.reduce(
    (sum, debt) => sum + convertToEur(liabilityRemainingAt(debt, todayIso), debt.devise, fxRates),
    0,
  );
  // Goes below zero when the debts are the larger part: 0 + 0 - 1200 gives -1200.
  const netWorth = financialAssetsEur + totalOtherAssets - totalDebt;
  return { financialAssetsEur, totalOtherAssets, totalDebt, netWorth };
}
