import { roundCents } from "../../format/numbers";
import { hasKnownSize, isDividend, isMerger, isSplit, isTrade } from "../families";
import type { ToldEntry } from "../records";
import { hasOwnTaxes, isSameTax, withTaxRows } from "../taxRows";
import type { ImportedRow } from "./earlierReadings";
import { withNamesOf } from "./namesOfBoth";

/** A row that a whole file has told stays one of that. */
export function ofWholeFile(entry: ToldEntry, other: ToldEntry): ToldEntry {
  if (!entry.isOfPartialFile || other.isOfPartialFile) return entry;
  const { isOfPartialFile: _, ...whole } = entry;
  return whole;
}

/** Each of two files may tell some of the taxes on a dividend. */
function withTaxesOf(
  known: ToldEntry,
  row: ToldEntry,
  formerAmounts: readonly number[],
): ToldEntry {
  if (!isDividend(known) || !isDividend(row) || !row.taxRows) return row;
  const { taxRows, deviseInstrument, timesTakenBack, amountLocal } = row;
  if (deviseInstrument !== known.deviseInstrument || known.timesTakenBack !== timesTakenBack) {
    return row;
  }
  if (known.taxRows) {
    const others = known.taxRows.filter((tax) => !taxRows.some((one) => isSameTax(one, tax)));
    return others.length === 0 ? row : withTaxRows(row, [...taxRows, ...others]);
  }
  // Earlier versions have stored the sum alone: of more than one row, if it is another one.
  const { withholdingTaxEur, amountEur, fxRate } = known;
  const isSumOfOthers = formerAmounts.some(
    (amount) => roundCents(amount * fxRate) === roundCents(amountEur),
  );
  const isToldWhole = taxRows.length > 1 || timesTakenBack || amountLocal < 0 || isSumOfOthers;
  const isSame = roundCents(amountEur) === roundCents(row.amountEur);
  if (!withholdingTaxEur || isSame || isToldWhole) return row;
  const { taxRows: _, ...dividend } = row;
  return { ...dividend, withholdingTaxEur, amountEur };
}

/** What was withheld of a dividend that another file, or the user, has told after tax. */
function withTaxOf(known: ToldEntry, row: ToldEntry): ToldEntry {
  if (isDividend(row) && isDividend(known) && row.untoldTax === "amount") {
    const { withholdingTaxEur, socialTaxEur, advancedIncomeTaxEur, amountPerShareLocal } = known;
    const details = { withholdingTaxEur, socialTaxEur, advancedIncomeTaxEur, amountPerShareLocal };
    const told = Object.entries(details).filter(([, amount]) => amount !== undefined);
    if (told.length === 0) return row;
    const { untoldTax: _, ...dividend } = row;
    return { ...dividend, ...Object.fromEntries(told) };
  }
  return row;
}

/** What the user has edited stays so, but for taxes that he has left to the broker. */
export function editedRow(stored: ToldEntry, entry: ToldEntry): ToldEntry {
  const edited = withTaxOf(entry, ofWholeFile(stored, entry));
  if (!isDividend(edited) || hasOwnTaxes(edited)) return edited;
  const taxed = withTaxesOf(entry, edited, []) as typeof edited;
  const { asRead, amountEur } = taxed;
  if (taxed === edited || asRead?.amountEur === undefined) return taxed;
  return { ...taxed, asRead: { ...asRead, amountEur } };
}

/** Some brokers have a short file and a detailed one: what only the latter tells stays. */
function withDetailsOf(known: ToldEntry, row: ToldEntry): ToldEntry {
  if (isDividend(row)) return withTaxOf(known, row);
  if (!isTrade(row) || !isTrade(known) || !known.executionDate || row.executionDate) return row;
  const { executionDate, feeEur } = known;
  return { ...row, executionDate, ...(feeEur !== undefined && { feeEur }) };
}

/** What an earlier file has told, and this one leaves out: names, a size, or how the user counts it. */
export function withKnownDetails(
  imported: ToldEntry,
  known: ToldEntry,
  formerAmounts: ImportedRow["formerAmounts"] = [],
): ToldEntry {
  const entry = withTaxesOf(known, ofWholeFile(imported, known), formerAmounts);
  const { onTopOf, asRead } = known;
  const counted = { ...entry, ...(onTopOf && { onTopOf }), ...(asRead && { asRead }) };
  const row = withDetailsOf(known, withNamesOf(counted, known));
  if (isMerger(known) && isMerger(row))
    return known.quantity === undefined
      ? row
      : { ...row, quantity: row.quantity ?? known.quantity };
  if (!isSplit(known) || !isSplit(row)) return row;
  const { ratio, splitDay, addedShares } = known;
  if (addedShares && !hasKnownSize(row)) {
    return { ...row, addedShares, ...(ratio && { ratio }), ...(splitDay && { splitDay }) };
  }
  if (row.ratio || !ratio) return row;
  // Earlier versions made a ratio of the shares that the same file had told before, and 1:1 of a
  // bonus issue of unknown size.
  if (!splitDay && (row.addedShares || ratio.from === ratio.to)) return row;
  return { ...row, ratio, ...(splitDay && { splitDay }) };
}
