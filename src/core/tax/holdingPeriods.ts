import type { AccountType } from "../accounts/records";
import { isPeaTypeAccount } from "../accounts/rules";
import { dayKey, dayOf, daysBetween } from "../format/calendar";

const IMMINENT_WINDOW_DAYS = 30;
export const PEA_HOLDING_YEARS = 5;
export const AV_HOLDING_YEARS = 8;

/** Whether what leaves such an account is taxed by its age. */
export function isTaxedByAge(type: AccountType): boolean {
  return type === "av" || isPeaTypeAccount({ type });
}

export interface HoldingPeriodStatus {
  status: "eligible" | "imminent" | "en-cours";
  /** The midnight where the anniversary begins; the opening text itself when it is no date. */
  dateEligibilite: string;
  /** Zero or negative once the anniversary is reached. */
  joursRestants: number;
}

function holdingStatus(openedAt: string, years: number, now: Date): HoldingPeriodStatus {
  const openingDay = dayOf(openedAt);
  if (!openingDay) {
    return {
      status: "en-cours",
      dateEligibilite: openedAt,
      joursRestants: Number.POSITIVE_INFINITY,
    };
  }
  const anniversary = new Date(`${openingDay}T00:00`);
  anniversary.setFullYear(anniversary.getFullYear() + years);
  const joursRestants = daysBetween(dayKey(now), dayKey(anniversary));
  const status =
    joursRestants <= 0
      ? "eligible"
      : joursRestants <= IMMINENT_WINDOW_DAYS
        ? "imminent"
        : "en-cours";
  return { status, dateEligibilite: anniversary.toISOString(), joursRestants };
}

/** After five years a withdrawal no longer closes the plan and bears social levies alone. */
export function peaEligibilityStatus(
  openedAt: string,
  now: Date = new Date(),
): HoldingPeriodStatus {
  return holdingStatus(openedAt, PEA_HOLDING_YEARS, now);
}

/** After eight years a life insurance has its yearly allowance and reduced rate. */
export function avEligibilityStatus(openedAt: string, now: Date = new Date()): HoldingPeriodStatus {
  return holdingStatus(openedAt, AV_HOLDING_YEARS, now);
}
