import type { Cell } from "../records";
import { cellText } from "../toolbox/cells";
import { readInstant } from "../toolbox/dates";
import { readLocaleNumber } from "../toolbox/numbers";

/** How a file writes figures and days: one cell alone may leave it open. */
export interface Writing {
  /** Nothing where each cell tells it for itself. */
  decimalMark?: "." | "," | undefined;
  isMonthFirst?: boolean;
}

/** The currency may stand beside the amount: "12,50 EUR". */
const withoutCurrency = (text: string) =>
  text.replace(/^\s*[A-Z]{3}\b|\b[A-Z]{3}\s*$|[€$£¥\s'’]/g, "");

/** "2,000" is two, or two thousand. */
const OPEN = /^[-+\u2212]?[1-9]\d{0,2}([.,])\d{3}$/;
const ONLY_THOUSANDS = /^[-+\u2212]?\d{1,3}(?:(?:,\d{3}){2,}|(?:\.\d{3}){2,})$/;

export function readNumber(cell: Cell, { decimalMark }: Writing): number | undefined {
  if (typeof cell !== "string") return readLocaleNumber(cell);
  const text = withoutCurrency(cell);
  const mark = OPEN.exec(text)?.[1];
  const isGrouped = mark !== undefined && decimalMark !== undefined && mark !== decimalMark;
  return readLocaleNumber(
    isGrouped || ONLY_THOUSANDS.test(text) ? text.replace(/[.,]/g, "") : text,
  );
}

function markIn(text: string): "." | "," | undefined {
  if (OPEN.test(text)) return undefined;
  const marks = text.match(/[.,]/g) ?? [];
  const last = marks.at(-1) as "." | "," | undefined;
  if (!ONLY_THOUSANDS.test(text)) return last;
  return last === "," ? "." : ",";
}

const SIGN_FIRST = /^\s*[-+\u2212]?\s*([€$£]|[A-Z]{3}\b)\s*\d/;

/**
 * The marks that the file's figures may have, the likeliest first. Only those that leave it open need one:
 * the others are read as they stand.
 */
export function possibleMarks(cells: readonly Cell[]): Writing["decimalMark"][] {
  const texts = cells.flatMap((cell) => (typeof cell === "string" && cell.trim() ? [cell] : []));
  const figures = texts.map(withoutCurrency);
  if (!figures.some((text) => OPEN.test(text))) return [undefined];
  const marks = new Set(figures.flatMap((text) => markIn(text) ?? []));
  const [told] =
    marks.size === 1 ? marks : texts.some((text) => SIGN_FIRST.test(text)) ? ["." as const] : [];
  return [told, undefined, ".", ","];
}

const TWO_NUMBERS_FIRST = /^(\d{1,2})([-/.])(\d{1,2})\2/;

/** A spreadsheet may have lost the form of its dates: what is left is the count of their days. */
export function readDate(date: Cell, time: Cell, { isMonthFirst }: Writing): string | undefined {
  if (typeof date === "number" && date > 0 && date < 1_000_000) {
    return new Date(Math.round((date - DAYS_BEFORE_1970) * SECONDS_IN_DAY) * 1000).toISOString();
  }
  const text = cellText(date);
  return readInstant(isMonthFirst ? text?.replace(TWO_NUMBERS_FIRST, "$3$2$1$2") : text, time);
}

const DAYS_BEFORE_1970 = 25_569;
const SECONDS_IN_DAY = 86_400;

/** No year has a 13th month. Where all days are early ones, dollars tell an American file. */
export function isMonthWrittenFirst(dates: readonly Cell[], amounts: readonly Cell[]): boolean {
  const found = dates.flatMap((date) => {
    const [, first, , second] = TWO_NUMBERS_FIRST.exec(cellText(date) ?? "") ?? [];
    return first && second ? [[Number(first), Number(second)] as const] : [];
  });
  if (found.some(([first]) => first > 12)) return false;
  return (
    found.some(([, second]) => second > 12) ||
    (found.length > 0 && amounts.some((cell) => /^\s*[-+\u2212]?\s*\$/.test(cellText(cell) ?? "")))
  );
}

const CURRENCY_SIGNS = new Map([
  ["€", "EUR"],
  ["$", "USD"],
  ["£", "GBP"],
]);

/** The currency that stands beside a figure, or in a header. */
export function currencyIn(cell: Cell): string | undefined {
  const [found] = /\b(EUR|USD|GBP|CHF)\b|[€$£]/.exec(cellText(cell) ?? "") ?? [];
  return found && (CURRENCY_SIGNS.get(found) ?? found);
}
