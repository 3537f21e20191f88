/** Months are "YYYY-MM" texts and days "YYYY-MM-DD": both sort as they read. */

const DAY_MS = 86_400_000;

const twoDigits = (value: number) => String(value).padStart(2, "0");

function monthIndex(month: string): number {
  const [year = 0, number = 1] = month.split("-").map(Number);
  return year * 12 + number - 1;
}

/** The month of an instant where the user is. */
export function monthKey(instant: Date): string {
  return `${instant.getFullYear()}-${twoDigits(instant.getMonth() + 1)}`;
}

/** The day of an instant where the user is. */
export function dayKey(instant: Date): string {
  return `${monthKey(instant)}-${twoDigits(instant.getDate())}`;
}

/** The last of several days, of which some may be unknown. */
export function latestDay(days: Iterable<string | undefined>): string | undefined {
  let latest: string | undefined;
  for (const day of days) if (day && !(latest && latest >= day)) latest = day;
  return latest;
}

export function earliestDay(days: Iterable<string | undefined>): string | undefined {
  let earliest: string | undefined;
  for (const day of days) if (day && !(earliest && earliest <= day)) earliest = day;
  return earliest;
}

/** A day that somebody typed is kept without a time, or as midnight UTC. */
export const isTypedDay = (text: string) => Date.parse(text) % DAY_MS === 0;

/**
 * The day that a stored text names, or on which its instant lies where the user is; "" when it is
 * none. Midnight UTC, as a typed day is kept, is still the evening before in Martinique.
 */
export function dayOf(text: string | null | undefined): string {
  const instant = new Date(text ?? "");
  if (Number.isNaN(instant.getTime())) return "";
  return isTypedDay(text ?? "") ? instant.toISOString().slice(0, 10) : dayKey(instant);
}

/** Between two days of the calendar, however long they are; negative when the second is the earlier one. */
export function daysBetween(first: string, second: string): number {
  return (Date.parse(second) - Date.parse(first)) / DAY_MS;
}

export function addDays(day: string, count: number): string {
  return new Date(Date.parse(day) + count * DAY_MS).toISOString().slice(0, 10);
}

/** A day that lies this far ahead was most likely typed with a wrong year. */
export function isAfterTomorrow(day: string, now: Date = new Date()): boolean {
  const tomorrow = new Date(now);
  tomorrow.setDate(tomorrow.getDate() + 1);
  return day > dayKey(tomorrow);
}

export function currentMonth(now: Date = new Date()): string {
  return monthKey(now);
}

export function addMonths(month: string, count: number): string {
  const index = monthIndex(month) + count;
  return `${Math.floor(index / 12)}-${twoDigits((((index % 12) + 12) % 12) + 1)}`;
}

/** Positive when the second month is the later one. */
export function monthsBetween(first: string, second: string): number {
  return monthIndex(second) - monthIndex(first);
}

export function monthOfTimestamp(text: string | null | undefined): string {
  const stored = typeof text === "string" ? text : ""; // a damaged record may hold anything
  const instant = /\d{2}:\d{2}/.test(stored) ? new Date(stored) : undefined;
  return instant && !Number.isNaN(instant.getTime()) ? monthKey(instant) : stored.slice(0, 7);
}

export function daysInMonth(month: string): number {
  const [year = 0, number = 1] = month.split("-").map(Number);
  return new Date(Date.UTC(year, number, 0)).getUTCDate();
}

/** A month that is too short uses its last day. */
export function dateInMonth(month: string, day: number): string {
  const held = Math.min(Math.max(1, Math.floor(day)), daysInMonth(month));
  return `${month}-${twoDigits(held)}`;
}

export function monthLabel(month: string, locale = "fr-FR"): string {
  const noon = new Date(`${month}-01T12:00:00.000Z`);
  return noon.toLocaleDateString(locale, { month: "long", year: "numeric" });
}
