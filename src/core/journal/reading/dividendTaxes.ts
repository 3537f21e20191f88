import { groupBy } from "../../format/groupBy";
import { roundCents } from "../../format/numbers";
import { isDividend } from "../families";
import type { DividendEntry, TaxRow } from "../records";
import { isSameTax, withTaxRows } from "../taxRows";
import type { RowMeanings } from "./rowMeanings";
import type { Security, ToldSecurity } from "./securityNames";
import { dayOfEntry, isToldByBroker } from "./told";

type ToldDividend = ToldSecurity & DividendEntry;

const isTaxAlone = ({ amountLocal, taxRows }: DividendEntry) =>
  amountLocal === 0 && taxRows !== undefined;

/** Earlier versions have stored no more than the sum. */
function taxesOf({ taxRows, withholdingTaxEur = 0, fxRate }: DividendEntry): readonly TaxRow[] {
  return taxRows ?? [{ amount: -roundCents(withholdingTaxEur / fxRate), rank: 1 }];
}

/**
 * A file may tell a tax without its dividend, which stands in another one, perhaps with that tax. It counts
 * once. What is given back of a tax that the dividend doesn't have is part of an earlier sum.
 */
function readTaxesAlone(
  ofDay: readonly ToldDividend[],
  meanings: Map<ToldSecurity, ToldSecurity[]>,
) {
  const dividends = ofDay.filter((entry) => !isTaxAlone(entry));
  const taxes = ofDay.filter(isTaxAlone);
  if (dividends.length === 0) return;
  const known = dividends.flatMap(taxesOf);
  const all = [...known, ...taxes.flatMap(taxesOf)];
  for (const entry of taxes) {
    const left = taxesOf(entry).filter(
      (tax) =>
        !known.some((one) => isSameTax(one, tax)) &&
        (tax.amount < 0 ||
          all.some((one) => isSameTax(one, { amount: -tax.amount, rank: tax.rank }))),
    );
    if (left.length < taxesOf(entry).length) {
      meanings.set(entry, left.length > 0 ? [withTaxRows(entry, left)] : []);
    }
  }
}

export function readDividendTaxes(securities: readonly Security[]): RowMeanings {
  const meanings = new Map<ToldSecurity, ToldSecurity[]>();
  for (const { told } of securities) {
    const dividends = told.filter(isDividend).filter(isToldByBroker);
    if (!dividends.some(isTaxAlone)) continue;
    const byDay = groupBy(dividends, (one) => `${dayOfEntry(one)} ${one.deviseInstrument}`);
    for (const ofDay of byDay.values()) readTaxesAlone(ofDay, meanings);
  }
  return meanings;
}
