import { withoutRoundingNoise } from "./figures";
import type { FundamentalVerdict } from "./fundamentalVerdict";
import type { Verdict } from "./verdicts";

/** What one axis says of a share; "unknown" when it can't be judged. */
export interface VerdictCriterion {
  id: "factual" | "valuation" | "risk" | "consensus";
  signal: Verdict | "unknown";
}

/** Of a score from −2 to 2. */
export function verdictFromScore(score: number): Verdict {
  const exact = withoutRoundingNoise(score);
  if (exact <= -1.4) return "vendre";
  if (exact <= -0.4) return "alleger";
  return exact < 0.7 ? "conserver" : "renforcer";
}

/** The criteria have no word above "renforcer". */
export function criterionOfVerdict(
  id: "valuation" | "risk",
  { signal }: FundamentalVerdict,
): VerdictCriterion {
  return { id, signal: signal === "acheter" ? "renforcer" : signal };
}
