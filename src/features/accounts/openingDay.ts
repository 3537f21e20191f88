import { dayKey } from "../../core/format/calendar";
import { formatDateAs } from "../../core/format/dates";
import { MISSING } from "../../core/format/locale";

const DAY_MS = 86_400_000;

/**
 * The calendar day ("YYYY-MM-DD") of a stored opening date, "" when it is none. A day that
 * was typed is kept as midnight UTC, which is still the evening before in Martinique.
 */
export function toDateInputValue(createdAt: string | undefined): string {
  const instant = new Date(createdAt ?? "");
  if (Number.isNaN(instant.getTime())) return "";
  const isTypedDay = instant.getTime() % DAY_MS === 0;
  return isTypedDay ? instant.toISOString().slice(0, 10) : dayKey(instant);
}

export function formatOpeningDate(createdAt: string | undefined): string {
  const day = toDateInputValue(createdAt);
  return day ? formatDateAs(day, { dateStyle: "short" }) : MISSING;
}

/** Written out; a text that is no date stays as it is. */
export function formatLongOpeningDate(createdAt: string): string {
  return formatDateAs(toDateInputValue(createdAt) || createdAt, { dateStyle: "long" });
}

const NOTICEABLE_GAP_DAYS = 90;

export interface EarlierOpening {
  /** Of the first deposit, "YYYY-MM-DD". */
  day: string;
  gapDays: number;
}

/** Money was there long before the account is said to have been opened. */
export function findEarlierOpening(
  firstDeposit: string | undefined,
  createdAt: string,
): EarlierOpening | null {
  const day = (firstDeposit ?? "").slice(0, 10);
  const gapDays = (Date.parse(toDateInputValue(createdAt)) - Date.parse(day)) / DAY_MS;
  return gapDays >= NOTICEABLE_GAP_DAYS ? { day, gapDays } : null;
}
