import { countryOfListing } from "../reference/exchanges";
import { isinOf, type SecurityName } from "../reference/securities";

/** What the tax treaties let France credit, by the country of the company. */
const TREATY_WITHHOLDING_RATES: ReadonlyMap<string, number> = new Map([
  ["FR", 0], // a French company withholds no foreign tax
  ["IE", 0],
  ["CN", 0.1],
  ["CZ", 0.1],
  ["HK", 0.1],
  ["IN", 0.1],
  ["JP", 0.1],
  ["SK", 0.1],
  ["TW", 0.1],
  ["MY", 0.15],
]);

const DEFAULT_TREATY_RATE = 0.15;

/** Seats without a treaty: what is due on a dividend follows the place where the share is listed. */
const TAX_HAVENS = new Set(["KY", "BM", "VG"]);

function countryOf(security: SecurityName): string | undefined {
  const seat = isinOf(security)?.slice(0, 2);
  return seat && !TAX_HAVENS.has(seat) ? seat : countryOfListing(security.ticker);
}

function treatyRateFor(security: SecurityName): number {
  return TREATY_WITHHOLDING_RATES.get(countryOf(security) ?? "") ?? DEFAULT_TREATY_RATE;
}

/** A French or Irish company's dividend has none that France would credit. */
export const canHoldForeignTax = (security: SecurityName) => treatyRateFor(security) > 0;

/** By its ISIN alone: what is listed in Paris may have its seat abroad. */
export const isFrenchCompany = (security: SecurityName) =>
  isinOf(security)?.startsWith("FR") === true;

/** The part of a dividend's foreign tax that lowers the French one. */
export function foreignTaxCredit(
  withheldEur: number,
  grossEur: number,
  security: SecurityName,
): number {
  // A reversed dividend takes back what was credited for it.
  if (withheldEur < 0 && grossEur < 0) return -foreignTaxCredit(-withheldEur, -grossEur, security);
  if (withheldEur <= 0 || grossEur <= 0) return 0;
  return Math.min(withheldEur, grossEur * treatyRateFor(security));
}
