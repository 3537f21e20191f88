import { DEFAULT_ETF_WEIGHTS } from "../../core/settings/expert";
import type { ExpertSettings } from "../../core/settings/records";
import type { CriterionId } from "./verdictCriterion";

/*
 * How much each criterion counts in a verdict drawn from several, and how far that verdict
 * can be relied on.
 */

interface VerdictConfidence {
  multiplier: number;
  level: "high" | "medium" | "low" | "very_low";
}

/** `coverage` is the share of the weights, 0 to 1, whose criteria have data. */
export function confidenceFromCoverage(coverage: number): VerdictConfidence {
  if (coverage >= 0.8) return { multiplier: 1, level: "high" };
  if (coverage >= 0.6) return { multiplier: 0.97, level: "medium" };
  if (coverage >= 0.4) return { multiplier: 0.9, level: "low" };
  return { multiplier: 0.8, level: "very_low" };
}

/** Grows with the number of analysts, up to 31 of them. */
export function consensusWeight(
  analystCount: number | null,
  isJunior: boolean,
  maxWeight = isJunior ? 20 : 30,
): number {
  if (!analystCount || analystCount <= 0) return 0;
  const floor = isJunior ? 5 : 8;
  if (maxWeight <= floor) return Math.max(0, maxWeight);
  const share = Math.min(Math.log2(analystCount + 1), 5) / 5;
  return floor + share * (maxWeight - floor);
}

/** A fund has no company behind it: what concerns one counts nothing. */
export function etfCriterionWeights({
  factual,
  cost,
  exposure,
  ai_etf,
}: ExpertSettings["etfWeights"] = DEFAULT_ETF_WEIGHTS): Record<CriterionId, number> {
  return {
    factual,
    cost,
    exposure,
    ai_etf,
    valuation: 0,
    consensus: 0,
    risk: 0,
    ai_sector: 0,
    ai_stock: 0,
  };
}
