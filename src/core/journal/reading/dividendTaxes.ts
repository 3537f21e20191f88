import { groupBy } from "../../format/groupBy";
import { roundCents } from "../../format/numbers";
import { isDividend } from "../families";
import type { DividendEntry, TaxRow } from "../records";
import { isSameTax, withTaxRows } from "../taxRows";
import type { RowMeanings } from "./rowMeanings";
import type { Security, ToldSecurity } from "./securityNames";
import { dayOfEntry, isToldByBroker, tellerOf } from "./told";

type ToldDividend = ToldSecurity & DividendEntry;

const isTaxAlone = ({ amountLocal, taxRows }: DividendEntry) =>
  amountLocal === 0 && taxRows !== undefined;

/** Earlier versions have stored no more than the sum. */
function taxesOf({ taxRows, withholdingTaxEur = 0, fxRate }: DividendEntry): readonly TaxRow[] {
  return taxRows ?? [{ amount: -roundCents(withholdingTaxEur / fxRate), rank: 1 }];
}

/**
 * Which of a day's dividends a tax belongs to depends on what else its file tells: it counts once for all of
 * them. What is given back of a tax that none of them has is part of an earlier sum.
 */
function readTaxesOnce(
  ofDay: readonly ToldDividend[],
  meanings: Map<ToldSecurity, ToldSecurity[]>,
) {
  const dividends = ofDay.filter((entry) => !isTaxAlone(entry));
  const alone = ofDay.filter(isTaxAlone);
  const all = ofDay.flatMap(taxesOf);
  const isWithheld = ({ amount, rank }: TaxRow) =>
    amount < 0 || all.some((one) => isSameTax(one, { amount: -amount, rank }));
  const known: TaxRow[] = [];
  for (const entry of [...dividends, ...alone]) {
    const left = taxesOf(entry).filter(
      (tax) =>
        !known.some((one) => isSameTax(one, tax)) &&
        (!isTaxAlone(entry) || dividends.length === 0 || isWithheld(tax)),
    );
    known.push(...left);
    if (!entry.taxRows || entry.userEdited || left.length === entry.taxRows.length) continue;
    const isNothing = isTaxAlone(entry) && left.length === 0;
    meanings.set(entry, isNothing ? [] : [withTaxRows(entry, left)]);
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
