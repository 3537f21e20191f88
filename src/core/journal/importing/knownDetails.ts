import { hasKnownSize, isDeposit, isDividend, isMerger, isSplit, isTrade } from "../families";
import { isWithoutTime } from "../order";
import type { ToldEntry } from "../records";
import { hasOwnTaxes, isSameTax, withTaxRows } from "../taxRows";
import { withNamesOf } from "./namesOfBoth";
import { withCostsOf } from "./toldOtherwise";

/** A row that a whole file has told stays one of that. */
export function ofWholeFile(entry: ToldEntry, other: ToldEntry): ToldEntry {
  if (!entry.isOfPartialFile || other.isOfPartialFile) return entry;
  const { isOfPartialFile: _, ...whole } = entry;
  return whole;
}

/** Each of two files may tell some of the taxes on a dividend. */
function withTaxesOf(known: ToldEntry, row: ToldEntry): ToldEntry {
  if (!isDividend(known) || !isDividend(row) || !row.taxRows || !known.taxRows) return row;
  const { taxRows, deviseInstrument, timesTakenBack } = row;
  if (deviseInstrument !== known.deviseInstrument || known.timesTakenBack !== timesTakenBack) {
    return row;
  }
  const others = known.taxRows.filter((tax) => !taxRows.some((one) => isSameTax(one, tax)));
  return others.length === 0 ? row : withTaxRows(row, [...taxRows, ...others]);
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

/** What the user has edited stays so, but for taxes and costs that he has left to the broker. */
export function editedRow(stored: ToldEntry, entry: ToldEntry): ToldEntry {
  const edited = withTaxOf(entry, withCostsOf(entry, ofWholeFile(stored, entry)));
  if (!isDividend(edited) || hasOwnTaxes(edited)) return edited;
  // The first importers had no place for the rows of taxes that other files tell.
  const untaxed = isDividend(entry) && entry.taxRows ? { taxRows: [], ...edited } : edited;
  const taxed = withTaxesOf(entry, untaxed) as typeof edited;
  const { asRead, amountEur } = taxed;
  if (taxed === untaxed || asRead?.amountEur === undefined) return taxed;
  return { ...taxed, asRead: { ...asRead, amountEur } };
}

/** The gain of a sale may hang on the order within its day, and not every file of a broker has a time. */
const withTimeOf = (known: ToldEntry, row: ToldEntry): ToldEntry =>
  isWithoutTime(row.date) && known.date.startsWith(row.date.slice(0, 10))
    ? { ...row, date: known.date }
    : row;

/** Some brokers have a short file and a detailed one: what only the latter tells stays. */
function withDetailsOf(known: ToldEntry, row: ToldEntry): ToldEntry {
  if (isDividend(row)) return withTaxOf(known, row);
  const trade = withCostsOf(known, row);
  if (!isTrade(trade) || !isTrade(known) || !known.executionDate || trade.executionDate) {
    return trade;
  }
  const { executionDate, feeEur } = known;
  return { ...trade, executionDate, ...(feeEur !== undefined && { feeEur }) };
}

/** What an earlier file has told, and this one leaves out: names, a size, or how the user counts it. */
export function withKnownDetails(imported: ToldEntry, known: ToldEntry): ToldEntry {
  const entry = withTaxesOf(known, ofWholeFile(imported, known));
  const { onTopOf, asRead } = known;
  const isReceived = isDeposit(known) && known.isReceived && { isReceived: true as const };
  const counted = {
    ...entry,
    ...isReceived,
    ...(onTopOf && { onTopOf }),
    ...(asRead && { asRead }),
  } as ToldEntry;
  const row = withDetailsOf(known, withNamesOf(withTimeOf(known, counted), known));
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
  return { ...row, ratio, ...(splitDay && { splitDay }) };
}
