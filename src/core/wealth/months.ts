import type { ProgrammeFrequency } from "../accounts/records";
import { monthOfTimestamp } from "../format/calendar";

export const FREQUENCY_STEP_MONTHS: Record<ProgrammeFrequency, number> = {
  monthly: 1,
  bimonthly: 2,
  quarterly: 3,
  semiannual: 6,
  annual: 12,
};

/** The first month that the reconciliation of a checking or savings item follows. */
export function reconcileAnchorMonth(item: {
  reconcileStartMonth?: string | undefined;
  createdAt: string;
}): string {
  const { reconcileStartMonth, createdAt } = item;
  return /^\d{4}-\d{2}$/.test(reconcileStartMonth ?? "")
    ? (reconcileStartMonth as string)
    : monthOfTimestamp(createdAt);
}
