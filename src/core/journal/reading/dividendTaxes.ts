import { groupBy } from "../../format/groupBy";
import { roundCents, sum } from "../../format/numbers";
import { isDividend } from "../families";
import type { DividendEntry, TaxRow } from "../records";
import { hasOwnTaxes, isSameTax, isTaxAlone, withTaxRows } from "../taxRows";
import type { RowMeanings } from "./rowMeanings";
import type { Security, ToldSecurity } from "./securityNames";
import { dayOfEntry, isToldByBroker, tellerOf } from "./told";

type ToldDividend = ToldSecurity & DividendEntry;

/** The first importers stored no more than `withholdingTaxEur`, the sum of all rows. */
function taxesOf({ taxRows, withholdingTaxEur = 0, fxRate }: DividendEntry): readonly TaxRow[] {
  return taxRows ?? [{ amount: -roundCents(withholdingTaxEur / fxRate), rank: 1 }];
}

/** Nobody has told the tax that this gives back. */
const inDoubt = (entry: ToldDividend): ToldDividend => ({
  ...withTaxRows(entry, []),
  doubt: "cancelled",
});

/**
 * Which of a day's dividends a tax belongs to depends on what else its file tells: it counts once for all of
 * them. What is given back of a tax that none of them has may be part of a sum that was stored alone.
 */
function readTaxesOnce(
  ofDay: readonly ToldDividend[],
  meanings: Map<ToldSecurity, ToldSecurity[]>,
) {
  const dividends = ofDay.filter((entry) => !isTaxAlone(entry));
  const alone = ofDay.filter(isTaxAlone);
  // What the user has typed as withheld is all of it.
  if (dividends.length > 0 && dividends.every(hasOwnTaxes)) {
    for (const entry of alone) meanings.set(entry, []);
    return;
  }
  const all = ofDay.flatMap(taxesOf);
  const isWithheld = ({ amount, rank }: TaxRow) =>
    amount < 0 || all.some((one) => isSameTax(one, { amount: -amount, rank }));
  const counted: TaxRow[] = [];
  const isCounted = (tax: TaxRow) => counted.some((one) => isSameTax(one, tax));
  const read = [...dividends, ...alone].map((entry) => {
    const taxes = taxesOf(entry).filter((tax) => !isTaxAlone(entry) || isWithheld(tax));
    const news = taxes.filter((tax) => !isCounted(tax));
    counted.push(...news);
    return { entry, taxes, news: new Set(news) };
  });
  // A tax may be given back and withheld anew more than once: in the end there is one for each dividend.
  const left = (taxes: readonly TaxRow[]) => sum(taxes.map(({ amount }) => -Math.sign(amount)));
  const paid = sum(dividends.map(({ amountLocal }) => Math.sign(amountLocal)));
  for (const { taxes, news } of read) {
    for (const tax of taxes) {
      const alike = counted.filter(({ amount }) => Math.abs(amount) === Math.abs(tax.amount));
      const isMissing =
        tax.amount > 0 ? left(counted) > paid && left(alike) > 0 : left(counted) < paid;
      if (news.has(tax) || !isMissing) continue;
      news.add(tax);
      counted.push(tax);
    }
  }
  const isSumStored = dividends.some(({ taxRows }) => !taxRows);
  for (const { entry, taxes, news } of read) {
    if (!entry.taxRows || hasOwnTaxes(entry) || news.size === entry.taxRows.length) continue;
    const isNothing = isTaxAlone(entry) && news.size === 0;
    const isUntold = taxes.length === 0 && !isSumStored;
    if (isNothing) meanings.set(entry, isUntold ? [inDoubt(entry)] : []);
    else meanings.set(entry, [withTaxRows(entry, [...news])]);
  }
}

export function readDividendTaxes(securities: readonly Security[]): RowMeanings {
  const meanings = new Map<ToldSecurity, ToldSecurity[]>();
  for (const { told } of securities) {
    const dividends = told.filter(isDividend).filter(isToldByBroker);
    if (!dividends.some(({ taxRows }) => taxRows)) continue;
    const byDay = groupBy(dividends, (one) =>
      [tellerOf(one), dayOfEntry(one), one.deviseInstrument].join(" "),
    );
    for (const ofDay of byDay.values()) readTaxesOnce(ofDay, meanings);
  }
  return meanings;
}
