import { dayOf, daysBetween } from "../../core/format/calendar";
import { formatDateAs } from "../../core/format/dates";
import { MISSING } from "../../core/format/locale";

/** As the field for a date takes it. */
export const toDateInputValue = (createdAt: string | undefined) => dayOf(createdAt);

export function formatOpeningDate(createdAt: string | undefined): string {
  const day = dayOf(createdAt);
  return day ? formatDateAs(day, { dateStyle: "short" }) : MISSING;
}

/** Written out; a text that is no date stays as it is. */
export function formatLongOpeningDate(createdAt: string): string {
  return formatDateAs(dayOf(createdAt) || createdAt, { dateStyle: "long" });
}

const NOTICEABLE_GAP_DAYS = 90;

interface EarlierOpening {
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
  const gapDays = daysBetween(day, dayOf(createdAt));
  return gapDays >= NOTICEABLE_GAP_DAYS ? { day, gapDays } : null;
}
