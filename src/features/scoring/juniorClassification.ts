/*
 * Decides whether a position counts as a junior by going through rules in a fixed order, where the
 * first one that applies wins. Sector and instrument type come first, then market cap against a
 * limit that depends on the sector, and at last low revenue for tech and health. Price is
 * consulted only when no market cap is known.
 */
import type { Fundamentals } from "../../core/market/fundamentals";
import type { InstrumentType } from "../../core/portfolio/records";
import { DEFAULT_JUNIOR_THRESHOLDS } from "../../core/settings/expert";
import type { ExpertSettings } from "../../core/settings/records";
import { finiteOrNull, priceOf, type QuotedPosition } from "./figures";

const TECH_AND_HEALTH_SECTORS = ["tech_quantique", "tech_memoire", "robotique", "sante"];
const RESOURCE_SECTORS = ["uranium", "or", "argent", "cuivre", "terres_rares", "energie"];

/** A gram of silver or a coin is cheap without being a young company. */
const NOT_COMPANIES: readonly InstrumentType[] = ["ETF", "METAL", "CRYPTO", "SCPI", "OBLIGATION"];

type JuniorThresholds = ExpertSettings["juniorThresholds"];

/** A junior is a small company, or one that hardly sells anything yet. */
export function classifyJunior(
  position: QuotedPosition,
  fundamentals: Fundamentals | null | undefined,
  thresholds: JuniorThresholds = DEFAULT_JUNIOR_THRESHOLDS,
): { isJunior: boolean } {
  return { isJunior: isJunior(position, fundamentals, thresholds) };
}

function isJunior(
  position: QuotedPosition,
  fundamentals: Fundamentals | null | undefined,
  thresholds: JuniorThresholds,
): boolean {
  const { type, secteur = "" } = position;
  // Must stay ahead of the type check: a fund filed under this sector is a junior, while other
  // funds are not.
  if (secteur === "juniors_tech") return true;
  if (NOT_COMPANIES.includes(type)) return false;

  // The fundamentals take precedence; the position's own market cap fills in when theirs is null
  // or not finite.
  const marketCap = finiteOrNull(fundamentals?.marketCap) ?? finiteOrNull(position.marketCap);
  if (marketCap === null) {
    const price = priceOf(position);
    // The bound is exclusive, and a share without a usable price is not a junior.
    return price !== null && price < thresholds.fallbackPriceUsd;
  }
  if (marketCap < capLimit(secteur, thresholds)) return true;

  // A dear biotech or a quantum start-up may still sell next to nothing.
  const revenue = finiteOrNull(fundamentals?.totalRevenue);
  // A cap of 0 turns this rule off, and unknown revenue never makes a junior.
  const { juniorRevenueCapUsd } = thresholds;
  return (
    TECH_AND_HEALTH_SECTORS.includes(secteur) &&
    juniorRevenueCapUsd > 0 &&
    revenue !== null &&
    revenue < juniorRevenueCapUsd
  );
}

/**
 * A sector in neither list, the empty default included, gets the general limit.
 */
function capLimit(secteur: string, thresholds: JuniorThresholds): number {
  if (TECH_AND_HEALTH_SECTORS.includes(secteur)) return thresholds.techCapUsd;
  if (RESOURCE_SECTORS.includes(secteur)) return thresholds.miningCapUsd;
  return thresholds.defaultCapUsd;
}
