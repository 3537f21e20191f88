import { sum } from "../../../../core/format/numbers";
import type { TaxRow } from "../../../../core/journal/records";
import { i18n } from "../../../../i18n/i18n";
import type { AboutRow } from "../../records";
import { singleSpaced } from "../../toolbox/cells";
import { type Collector, passedOver, type RowOutcome } from "../../toolbox/collector";
import { notedCurrency } from "../../toolbox/trades";
import { type NamedSecurity, securityFields } from "./securities";
import { contentKeyOf } from "./statementRecords";

/** A dividend, or the tax on one: they stand in rows of their own. */
export interface DividendRow {
  row: number;
  key: string;
  /** "YYYY-MM-DD" */
  date: string;
  description: string;
  amount: number;
  /** Of the amount. */
  currency: string;
  security: NamedSecurity;
}

/** "Cash Dividend USD 0.25 per Share", which the dividend and its tax have in common. */
const paymentOf = ({ description }: DividendRow) =>
  singleSpaced(description.slice(description.indexOf(")") + 1))
    .toLowerCase()
    .replace(/ - [a-z]{2} tax\b.*$/, "")
    .replace(/ \([^()]*\)$/, "");

interface Taxed {
  dividend: DividendRow;
  taxes: TaxRow[];
}

/**
 * A broker may give a tax back, and withhold as much once more. What is given back was withheld before,
 * though perhaps another file tells it.
 */
function withRanks(taxes: readonly DividendRow[]): [DividendRow, TaxRow][] {
  const counts = new Map<string, number>();
  return taxes.map((tax) => {
    const { date, amount, currency, security } = tax;
    const keyOf = (figure: number) =>
      [date, security.isin || security.symbol, currency, figure].join("|");
    const rank = (counts.get(keyOf(amount)) ?? 0) + 1;
    counts.set(keyOf(amount), rank);
    if (amount > 0) counts.set(keyOf(-amount), Math.max(rank, counts.get(keyOf(-amount)) ?? 0));
    return [tax, { amount, rank }];
  });
}

function findTaxed(tax: DividendRow, dividends: readonly Taxed[]): Taxed | undefined {
  const ofDay = dividends.filter(({ dividend }) => dividend.date === tax.date);
  const { isin, symbol } = tax.security;
  const ofIsin = ofDay.filter(({ dividend }) => isin && dividend.security.isin === isin);
  const ofSymbol = ofDay.filter(
    ({ dividend }) =>
      symbol && dividend.security.symbol === symbol && dividend.currency === tax.currency,
  );
  const ofSecurity = ofIsin.length > 0 ? ofIsin : ofSymbol;
  const ofPayment = ofSecurity.filter(({ dividend }) => paymentOf(dividend) === paymentOf(tax));
  const all = ofPayment.length > 0 ? ofPayment : ofSecurity;
  // What is given back is that of a dividend that was taken back, or corrects an earlier row.
  const isOwn = ({ dividend, taxes }: Taxed) =>
    taxes.length === 0 && dividend.amount * tax.amount < 0;
  return (
    all.find(isOwn) ??
    all.find(({ taxes }) => taxes.some((one) => one.amount === -tax.amount)) ??
    all[0]
  );
}

function aboutTax({ date, amount, security }: DividendRow): AboutRow {
  const { isin, symbol } = security;
  return { date, key: contentKeyOf(isin || symbol, date, amount), ...securityFields(security) };
}

/** Its dividend stands in another file. Nothing where the row names no security. */
function taxAlone(tax: DividendRow, row: TaxRow): RowOutcome | undefined {
  const { date, amount, currency, security } = tax;
  const about = aboutTax(tax);
  if (!security.isin && !security.symbol) return undefined;
  return {
    key: about.key,
    idKind: "tax",
    entry: {
      type: "DIVIDEND",
      date,
      ...securityFields(security),
      amountLocal: 0,
      amountEur: amount,
      deviseInstrument: currency || "EUR",
      fxRate: 1,
      withholdingTaxEur: -amount,
      taxRows: [row],
      ...notedCurrency(currency || "EUR"),
    },
  };
}

function addDividend({ dividend, taxes }: Taxed, collector: Collector): void {
  const { row, key, date, amount, currency, security, description } = dividend;
  const withheld = -sum(taxes.map((tax) => tax.amount));
  const named = { date, ...securityFields(security) };
  const notes = notedCurrency(currency || "EUR");
  if (/return of capital/i.test(description)) {
    const correction = { type: "CORRECTION", ...named, reason: "other" } as const;
    const paid = { ...correction, amountEur: amount, isCapitalPaidBack: true, ...notes };
    collector.add(row, { key, entry: paid });
    if (withheld === 0) return;
    // No credit is due for it, as there is no income.
    const tax = { ...correction, amountEur: -withheld, ...notedCurrency(currency || "EUR") };
    collector.add(row, { key: `${key}-tax`, entry: tax });
    return;
  }
  const entry = {
    type: "DIVIDEND" as const,
    ...named,
    amountLocal: amount,
    amountEur: amount - withheld,
    fxRate: 1,
    deviseInstrument: currency || "EUR",
    ...(taxes.length > 0 && { withholdingTaxEur: withheld }),
    taxRows: taxes,
    ...notes,
  };
  collector.add(row, { key, entry });
}

/** Each with the tax that was withheld of it. */
export function addDividends(
  dividends: readonly DividendRow[],
  taxes: readonly DividendRow[],
  collector: Collector,
): void {
  const all = dividends.map((dividend): Taxed => ({ dividend, taxes: [] }));
  for (const [tax, row] of withRanks(taxes)) {
    const taxed = findTaxed(tax, all);
    if (taxed) {
      taxed.taxes.push(row);
      continue;
    }
    const { description } = tax;
    const text = i18n.t("brokerImport.ibkr.orphanWithholding", { description });
    collector.add(tax.row, taxAlone(tax, row) ?? passedOver(text, aboutTax(tax)));
  }
  for (const one of all) addDividend(one, collector);
}
