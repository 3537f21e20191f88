import { getFormatLocale, MISSING } from "./locale";

const formatters = new Map<string, Intl.NumberFormat>();

/** Making a formatter costs far more than using it, and a table shows thousands of figures. */
function formatterOf(
  options: Intl.NumberFormatOptions,
  locale = getFormatLocale(),
): Intl.NumberFormat {
  const key = `${locale}|${Object.values(options).join("|")}`;
  let formatter = formatters.get(key);
  if (!formatter) {
    // What rounds to nothing has no sign: "-0.00" reads like a loss.
    formatter = new Intl.NumberFormat(locale, { signDisplay: "negative", ...options });
    formatters.set(key, formatter);
  }
  return formatter;
}

function isShown(value: unknown): value is number {
  return typeof value === "number" && Number.isFinite(value);
}

type Value = number | null | undefined;

function formatAmount(
  value: Value,
  currency: string | null | undefined,
  options: Intl.NumberFormatOptions,
  fallbackDigits: number,
): string {
  if (!isShown(value)) return MISSING;
  const code = currency || "EUR";
  try {
    return formatterOf({ style: "currency", currency: code, ...options }).format(value);
  } catch {
    return `${formatNumber(value, fallbackDigits)} ${code}`; // a code that the platform refuses
  }
}

export function formatCurrency(value: Value, currency?: string | null, maxDigits = 2): string {
  const minimumFractionDigits = Math.min(2, maxDigits);
  const options = { minimumFractionDigits, maximumFractionDigits: maxDigits };
  return formatAmount(value, currency, options, 2);
}

/** In thousands, millions… for places where only the size matters. */
export function formatCurrencyCompact(
  value: Value,
  currency?: string | null,
  maxDigits = 1,
): string {
  const options = { notation: "compact", maximumFractionDigits: maxDigits } as const;
  if (isShown(value) && Math.abs(value) >= 999.5e9 && getFormatLocale().startsWith("fr")) {
    // French has "Bn" for 10¹², which reads as an English billion: thousands of "Md" don't.
    const one = formatAmount(1e9, currency, { ...options, maximumFractionDigits: 0 }, 0);
    return one.replace("1", formatNumber(value / 1e9, 0));
  }
  return formatAmount(value, currency, options, 0);
}

/** With the shortest sign of the currency. */
export function formatCurrencyNarrow(value: Value, currency?: string | null, digits = 2): string {
  const options = {
    currencyDisplay: "narrowSymbol",
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  } as const;
  return formatAmount(value, currency, options, digits);
}

/** What costs little moves in fractions of a cent. */
function priceDigits(price: Value): number {
  const size = isShown(price) ? Math.abs(price) : 0;
  if (size === 0 || size >= 10) return 2;
  return Math.min(10, Math.max(4, 2 - Math.floor(Math.log10(size))));
}

/** For files: with so many decimals, and with more of what costs a fraction of a cent. */
export function priceToFixed(price: number, decimals: number): string {
  const isLost = Math.abs(price) * 10 ** decimals < 100;
  return price.toFixed(isLost ? Math.max(decimals, priceDigits(price)) : decimals);
}

/** Of one share or one gram. */
export function formatPrice(price: Value, currency?: string | null): string {
  const digits = priceDigits(price);
  const options = {
    currencyDisplay: "narrowSymbol",
    minimumFractionDigits: 2,
    maximumFractionDigits: digits,
  } as const;
  return formatAmount(price, currency, options, digits);
}

/** The same where a text names the currency. */
export function formatBarePrice(price: Value): string {
  const options = { minimumFractionDigits: 2, maximumFractionDigits: priceDigits(price) };
  return isShown(price) ? formatterOf(options).format(price) : MISSING;
}

export function formatNumber(value: Value, digits = 2): string {
  if (!isShown(value)) return MISSING;
  const options = { minimumFractionDigits: digits, maximumFractionDigits: digits };
  return formatterOf(options).format(value);
}

/** With no more decimals than the number has. */
export function formatShortNumber(value: Value, maxDigits: number, locale?: string): string {
  const options = { maximumFractionDigits: maxDigits };
  return isShown(value) ? formatterOf(options, locale).format(value) : MISSING;
}

export function formatQuantity(value: Value): string {
  return formatShortNumber(value, 4);
}

/** Of a value in percent: 1.5 is 1.5 %. */
export function formatPercent(value: Value, signed = true, digits = 2): string {
  if (!isShown(value)) return MISSING;
  const number = formatterOf({
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
    ...(signed && { signDisplay: "exceptZero" }),
  }).format(value);
  return getFormatLocale().startsWith("fr") ? `${number}\u00a0%` : `${number}%`;
}

/** An amount of change always shows its sign, unless it reads as nothing. */
export function withSign(amountEur: number | null, format: (amountEur: number) => string): string {
  if (amountEur === null) return MISSING;
  const text = format(amountEur);
  return amountEur > 0 && /[1-9]/.test(text) ? `+${text}` : text;
}

/** What sums of binary fractions leave behind is no part of a quantity: 0.1 + 0.2 is 0.3. */
export function withoutBinaryTail(value: number): number {
  return Number(value.toPrecision(13));
}

export const sum = (amounts: readonly number[]) =>
  amounts.reduce((total, amount) => total + amount, 0);

export function roundCents(amount: number): number {
  return Math.round(amount * 100) / 100 + 0; // -0 + 0 is 0: there is no less than nothing
}

/**
 * What one sum of money is of another, in percent; null where there is none to compare with. What
 * binary fractions leave of sums that cancel out is no money either.
 */
export function percentOfMoney(partEur: number, wholeEur: number): number | null {
  return roundCents(wholeEur) > 0 ? (partEur / wholeEur) * 100 : null;
}
