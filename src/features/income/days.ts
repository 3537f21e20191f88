import { dayKey } from "../../core/format/calendar";
import { formatDateAs } from "../../core/format/dates";
import { getFormatLocale } from "../../core/format/locale";

const DAY_MS = 86_400_000;

/**
 * The calendar day that a text names. The data service gives days as midnight UTC, which
 * is still the day before in the Antilles.
 */
function dayOfText(text: string | null | undefined): string | undefined {
  if (!text) return undefined;
  const instant = new Date(text);
  if (Number.isNaN(instant.getTime())) return undefined;
  const day = /^(\d{4}-\d{2}-\d{2})(T00:00(:00(\.0+)?)?Z)?$/.exec(text)?.[1];
  return day ?? dayKey(instant);
}

/** Whole days from today, negative in the past. */
export function daysUntil(text: string | null | undefined, now = new Date()): number | null {
  const day = dayOfText(text);
  return day ? Math.round((Date.parse(day) - Date.parse(dayKey(now))) / DAY_MS) : null;
}

/** "demain", "dans 12 jours". */
export function relativeDayText(days: number): string {
  return new Intl.RelativeTimeFormat(getFormatLocale(), { numeric: "auto" }).format(days, "day");
}

export function formatLongDate(text: string | null | undefined): string {
  const day = dayOfText(text);
  if (!day) return text || "—";
  return formatDateAs(day, { day: "numeric", month: "long", year: "numeric" });
}
