/*
 * Turns dates and instants into text for the reader, in the locale that holds at the moment of the
 * call. Absent and unreadable values are dealt with before a formatter is asked for, and
 * formatters are kept in one map for reuse. Recent instants are worded through i18n; from seven
 * days on they fall back to the plain date.
 */
import { i18n } from "../../i18n/i18n";
import { getFormatLocale, MISSING } from "./locale";

type DateValue = string | number | Date | null | undefined;

const formatters = new Map<string, Intl.DateTimeFormat>();

function formatterOf(options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const locale = getFormatLocale();
  // The locale is part of the key, so a change of language or override takes effect at the next
  // call without emptying the map.
  const key = `${locale}|${JSON.stringify(options)}`;
  let formatter = formatters.get(key);
  if (!formatter) {
    formatter = new Intl.DateTimeFormat(locale, options);
    formatters.set(key, formatter);
  }
  return formatter;
}

/** A day without a time is that day everywhere, also west of Greenwich. */
function isBareDay(value: DateValue): boolean {
  return typeof value === "string" && /^\d{4}-\d{2}-\d{2}$/.test(value);
}

/** For the screens that need another form than the two below. */
export function formatDateAs(value: DateValue, options: Intl.DateTimeFormatOptions): string {
  if (value === null || value === undefined || value === "") return MISSING;
  const instant = new Date(value);
  if (Number.isNaN(instant.getTime())) return String(value);
  // A bare day is parsed as midnight UTC, so it must be written in UTC too; spread last, this zone
  // wins over one in the options.
  const zone = isBareDay(value) ? ({ timeZone: "UTC" } as const) : {};
  return formatterOf({ ...options, ...zone }).format(instant);
}

export function formatDate(value: DateValue): string {
  return formatDateAs(value, { dateStyle: "medium" });
}

export function formatDateTime(value: DateValue): string {
  return formatDateAs(value, { dateStyle: "short", timeStyle: "short" });
}

export function formatRelativeTime(value: DateValue, now: Date = new Date()): string {
  const instant = value ? new Date(value).getTime() : Number.NaN;
  if (Number.isNaN(instant)) return MISSING;
  // Negative for an instant still to come, which therefore reads as "now".
  const seconds = Math.round((now.getTime() - instant) / 1000);
  if (seconds < 5) return i18n.t("utils.relativeTime.now");
  if (seconds < 60) return i18n.t("utils.relativeTime.seconds", { n: seconds });
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return i18n.t("utils.relativeTime.minutes", { n: minutes });
  const hours = Math.round(minutes / 60);
  if (hours < 24) return i18n.t("utils.relativeTime.hours", { n: hours });
  const days = Math.round(hours / 24);
  return days < 7 ? i18n.t("utils.relativeTime.days", { n: days }) : formatDate(value);
}
