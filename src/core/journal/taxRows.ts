import { sum } from "../format/numbers";
import type { DividendEntry, TaxRow } from "./records";

export const isSameTax = (one: TaxRow, other: TaxRow) =>
  one.amount === other.amount && one.rank === other.rank;

/** What its own row says: where taxes have rows of their own, which of them a file has may differ. */
export function amountOfRow({ amountLocal, amountEur, fxRate, taxRows = [] }: DividendEntry) {
  if (amountLocal === 0) return amountEur;
  return amountEur - sum(taxRows.map(({ amount }) => amount)) * fxRate;
}

/** The dividend with these taxes alone. */
export function withTaxRows<Entry extends DividendEntry>(
  dividend: Entry,
  taxRows: readonly TaxRow[],
): Entry {
  const { amountLocal, fxRate } = dividend;
  const withheld = -sum(taxRows.map(({ amount }) => amount));
  return {
    ...dividend,
    taxRows,
    amountEur: (amountLocal - withheld) * fxRate,
    withholdingTaxEur: withheld * fxRate,
  };
}
