/*
 * Measures how far a written day lies from today, and words days and day counts for display.
 */
import { dayKey, dayOf, daysBetween } from "../../core/format/calendar";
import { formatDateAs } from "../../core/format/dates";
import { getFormatLocale } from "../../core/format/locale";

/** Whole days from today, negative in the past. */
export function daysUntil(text: string | null | undefined, now = new Date()): number | null {
  const day = dayOf(text);
  return day ? daysBetween(dayKey(now), day) : null;
}

/** "demain", "dans 12 jours". */
export function relativeDayText(days: number): string {
  return new Intl.RelativeTimeFormat(getFormatLocale(), { numeric: "auto" }).format(days, "day");
}

export function formatLongDate(text: string | null | undefined): string {
  const day = dayOf(text);
  // Text that holds no day is shown as it is; only an empty or missing one becomes a dash.
  if (!day) return text || "—";
  return formatDateAs(day, { day: "numeric", month: "long", year: "numeric" });
}
