import { roundCents, sum } from "../format/numbers";
import type { DividendEntry, TaxRow } from "./records";

export const isSameTax = (one: TaxRow, other: TaxRow) =>
  one.amount === other.amount && one.rank === other.rank;

/** Its dividend stands in another file. */
export const isTaxAlone = ({ amountLocal, taxRows }: DividendEntry) =>
  amountLocal === 0 && taxRows !== undefined;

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

/** Whoever writes a note leaves the taxes as they were told: later files may tell more of them. */
export function hasOwnTaxes(dividend: DividendEntry): boolean {
  const { userEdited, taxRows = [], amountEur, withholdingTaxEur = 0 } = dividend;
  const told = withTaxRows(dividend, taxRows);
  const isAsTold =
    roundCents(told.amountEur - amountEur) === 0 &&
    roundCents((told.withholdingTaxEur ?? 0) - withholdingTaxEur) === 0;
  return userEdited === true && !isAsTold;
}
