import { parseAmount } from "../../../core/format/parseAmount";
import { isPlausibleDate, RECEIPT_DATE_PATTERN } from "./receiptDates";

type AmountTag = "target" | "foreign";

interface TaggedAmount {
  value: number;
  /** "target" is marked with the account's currency, "foreign" with another one. */
  tag?: AmountTag;
}

const RECEIPT_CURRENCY_MARKS: Record<string, RegExp> = {
  EUR: /€|\beur\b/i,
  USD: /\$|\busd\b/i,
  GBP: /£|\bgbp\b/i,
  CHF: /\bchf\b/i,
};

/** Of the Pacific, and from before the euro. */
const FOREIGN_CURRENCY_MARKS = /\b(?:xpf|cfp|frf|francs?|f)\b/i;

/**
 * Two decimals, and thousands in groups of three: in "2 12,50" the 2 counts articles, and in
 * "0,250 12,50" the first number is a weight.
 */
const RECEIPT_AMOUNT_PATTERN =
  /(?<!\d|\d[.,])(?:\d{1,3}([\s.,])\d{3}(?:\1\d{3})*|\d+)[.,]\d{2}(?!\d|\s*%)/g;

const RECEIPT_TOTAL_PATTERN = /total|[àa]\s*payer|montant\s*d[ûu]/i;
const RECEIPT_TOTAL_EXCLUDE_PATTERN =
  /sous[\s-]*total|t\.?v\.?a|rendu|monnaie|esp[èe]ces|remise|acompte/i;

/** Says by itself what leaves the account, whatever other totals there are. */
const DUE_PATTERN = /[àa]\s*payer|montant\s*d[ûu]/i;

/** Neither a tax nor what a customer card holds was paid for something. */
const NOT_SPENT_PATTERN = /\bt\.?v\.?a\b|fid[ée]lit[ée]|cagnotte|\bpoints\b/i;

function classifyAmountCurrency(context: string, currency: string): AmountTag | undefined {
  if (RECEIPT_CURRENCY_MARKS[currency]?.test(context)) return "target";
  const marks = [...Object.values(RECEIPT_CURRENCY_MARKS), FOREIGN_CURRENCY_MARKS];
  return marks.some((mark) => mark.test(context)) ? "foreign" : undefined;
}

/** Undefined for a text that holds no amount above zero. */
function parseReceiptAmount(text: string): number | undefined {
  return parseAmount(text) || undefined;
}

function extractTaggedAmounts(line: string, currency: string): TaggedAmount[] {
  const withoutDates = line.replace(RECEIPT_DATE_PATTERN, (text, day, month) =>
    isPlausibleDate(day, month) ? "/".repeat(text.length) : text,
  );
  return Array.from(withoutDates.matchAll(RECEIPT_AMOUNT_PATTERN)).flatMap((found) => {
    const value = parseReceiptAmount(found[0]);
    if (!value) return [];
    const end = found.index + found[0].length;
    const context = `${withoutDates.charAt(found.index - 1)} ${withoutDates.slice(end, end + 8)}`;
    const tag = classifyAmountCurrency(context, currency);
    return [tag ? { value, tag } : { value }];
  });
}

export function extractAmounts(line: string): number[] {
  return extractTaggedAmounts(line, "").map(({ value }) => value);
}

/** The largest amount of what is to pay, else of the totals, else of all that was spent. */
export function extractPaidAmount(lines: readonly string[], currency: string): number | undefined {
  const amountsOf = (some: readonly string[]) => {
    const amounts = some.flatMap((line) => extractTaggedAmounts(line, currency));
    const own = amounts.filter(({ tag }) => tag !== "foreign");
    return (own.length > 0 ? own : amounts).map(({ value }) => value);
  };
  const spent = lines.filter((line) => !NOT_SPENT_PATTERN.test(line));
  const totals = spent.filter(
    (line) => RECEIPT_TOTAL_PATTERN.test(line) && !RECEIPT_TOTAL_EXCLUDE_PATTERN.test(line),
  );
  const due = totals.filter((line) => DUE_PATTERN.test(line));
  const candidates = [due, totals, spent, lines].map(amountsOf).find(({ length }) => length > 0);
  return candidates && Math.max(...candidates);
}
