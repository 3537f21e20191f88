import { daysInMonth } from "../../../core/format/calendar";

/** Day, month and year, in this order. */
export const RECEIPT_DATE_PATTERN = /\b(\d{1,2})[/.-](\d{1,2})[/.-](\d{2,4})\b/g;

/** Misread perhaps, but no amount: "31.02.2024". */
export function isPlausibleDate(day: string, month: string): boolean {
  return Number(day) >= 1 && Number(day) <= 31 && Number(month) >= 1 && Number(month) <= 12;
}

/** The first day that the calendar knows. */
export function extractReceiptDate(text: string): string | undefined {
  for (const [, day = "", month = "", year = ""] of text.matchAll(RECEIPT_DATE_PATTERN)) {
    const fullYear = Number(year) < 100 ? 2000 + Number(year) : Number(year);
    if (!isPlausibleDate(day, month) || fullYear < 2000 || fullYear > 2099) continue;
    const found = `${fullYear}-${month.padStart(2, "0")}`;
    if (Number(day) <= daysInMonth(found)) return `${found}-${day.padStart(2, "0")}`;
  }
  return undefined;
}
