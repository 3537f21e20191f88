/*
 * Writes a day out in the formatter's long date style.
 */
import { formatDateAs } from "../../core/format/dates";

export function formatLongDay(day: string): string {
  return formatDateAs(day, { dateStyle: "long" });
}
