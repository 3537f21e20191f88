import type { Cell } from "../records";
import { cellText } from "./cells";

const ISO =
  /^(\d{4})-(\d{2})-(\d{2})(?:[T ](\d{1,2}):(\d{2})(?::(\d{2}(?:\.\d+)?))?(Z|[+-]\d{2}:?\d{2})?)?/;
const DAY_FIRST = /^(\d{1,2})([-/.])(\d{1,2})\2(\d{4}|\d{2})(?!\d)(?:[ T]+(\d{1,2}:\d{2}\S*))?/;

/**
 * An instant in UTC, from "2024-03-15", "2024-03-15T10:30" or a day written first, "15/03/2024".
 * A time without offset counts as UTC, so that a file means the same everywhere. A day that no
 * calendar has is unreadable.
 */
export function readInstant(date: Cell, time?: Cell): string | undefined {
  const text = cellText(date) ?? "";
  const iso = ISO.exec(text);
  if (iso) {
    const [, year, month, day, hours, minutes = "0", seconds = "0", offset = "Z"] = iso;
    if (!isDay(year, month, day)) return undefined;
    const clock = hours ? [hours, minutes, seconds] : clockOf(time);
    const instant = `${year}-${month}-${day}T${clock.map((part) => part.padStart(2, "0")).join(":")}`;
    const millis = Date.parse(`${instant}${offset}`);
    return Number.isNaN(millis) ? undefined : new Date(millis).toISOString();
  }
  const [, day = "", , month = "", shortYear = "", clock = time] = DAY_FIRST.exec(text) ?? [];
  const year = shortYear.length === 2 ? `20${shortYear}` : shortYear;
  if (!isDay(year, month, day)) return undefined;
  const told = `${year}-${month.padStart(2, "0")}-${day.padStart(2, "0")}`;
  return readInstant(told, clock);
}

/** The day alone, "YYYY-MM-DD". */
export function readDay(date: Cell): string | undefined {
  return readInstant(date)?.slice(0, 10);
}

function clockOf(time: Cell): string[] {
  const [, hours = "0", minutes = "0", seconds = "0"] =
    /^(\d{1,2}):(\d{2})(?::(\d{2}(?:\.\d+)?))?/.exec(cellText(time) ?? "") ?? [];
  return [hours, minutes, seconds];
}

function isDay(year?: string, month?: string, day?: string): boolean {
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)));
  return date.getUTCMonth() === Number(month) - 1 && date.getUTCDate() === Number(day);
}
