const DAY_MS = 86_400_000;
const IMMINENT_WINDOW_DAYS = 30;
export const PEA_HOLDING_YEARS = 5;
export const AV_HOLDING_YEARS = 8;

export interface HoldingPeriodStatus {
  status: "eligible" | "imminent" | "en-cours";
  /** The anniversary; the opening text itself when it is no date. */
  dateEligibilite: string;
  /** Zero or negative once the anniversary is reached. */
  joursRestants: number;
}

function holdingStatus(openedAt: string, years: number, now: Date): HoldingPeriodStatus {
  const anniversary = new Date(openedAt);
  if (Number.isNaN(anniversary.getTime())) {
    return {
      status: "en-cours",
      dateEligibilite: openedAt,
      joursRestants: Number.POSITIVE_INFINITY,
    };
  }
  anniversary.setFullYear(anniversary.getFullYear() + years);
  const joursRestants = Math.ceil((anniversary.getTime() - now.getTime()) / DAY_MS);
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
