import { getFormatLocale } from "./locale";

/** A group of thousands never begins with a zero: "0,125" is a part of one. */
const GROUPED = /^[1-9]\d{0,2}(\D)\d{3}(?:\1\d{3})*$/;

/**
 * Reads an amount as people type it: "1 234,56", "1234.56", "1.234,56", "1'234.56", "-12,5".
 * Null for anything else: a figure is never guessed.
 */
export function parseAmount(text: string): number | null {
  const plain = text.replace(/\s/g, "").replaceAll("\u2019", "'");
  const [, sign, digits] = /^([-+\u2212]?)([\d.,']+)$/.exec(plain) ?? [];
  if (!digits || !/\d/.test(digits)) return null;
  const number = readUnsigned(digits);
  if (number === null || !Number.isFinite(number)) return null;
  return sign && sign !== "+" ? -number || 0 : number;
}

function readUnsigned(digits: string): number | null {
  const marks = digits.replace(/\d/g, "");
  const decimalMark = marks.at(-1);
  if (!decimalMark) return Number(digits);
  if (decimalMark === "'") return GROUPED.test(digits) ? withoutMarks(digits) : null;
  const isOnlyMark = marks === decimalMark;
  if (isOnlyMark) return isEnglishThousand(digits) ? withoutMarks(digits) : toDecimal(digits);
  // "1,234,567" has no decimals at all.
  if (new Set(marks).size === 1) return GROUPED.test(digits) ? withoutMarks(digits) : null;
  const position = digits.lastIndexOf(decimalMark);
  const whole = digits.slice(0, position);
  if (!GROUPED.test(whole)) return null;
  return Number(`${withoutMarks(whole)}.${digits.slice(position + 1) || "0"}`);
}

/** "1,234" is one thousand to an English reader, and a little more than one to a French one. */
function isEnglishThousand(digits: string): boolean {
  return getFormatLocale().startsWith("en") && /^[1-9]\d{0,2},\d{3}$/.test(digits);
}

function withoutMarks(digits: string): number {
  return Number(digits.replace(/\D/g, ""));
}

function toDecimal(digits: string): number {
  return Number(`0${digits.replace(",", ".")}`);
}

/** The shortest text that `parseAmount` reads as the same number, with the reader's own decimal mark. */
export function amountToText(amount: number | null | undefined, decimals?: number): string {
  if (amount === null || amount === undefined || !Number.isFinite(amount)) return "";
  const digits = decimals === undefined ? shortestDigits(amount) : amount.toFixed(decimals);
  return withOwnDecimalMark(digits);
}

/** "150.50" as the reader writes it, for examples too. */
export function withOwnDecimalMark(digits: string): string {
  const [mark, other] = getFormatLocale().startsWith("fr") ? [",", "."] : [".", ","];
  return digits.replace(other, mark);
}

function shortestDigits(amount: number): string {
  const digits = String(amount);
  // 1e-7 is no text that a person types.
  return digits.includes("e") ? amount.toFixed(12).replace(/\.?0+$/, "") : digits;
}
