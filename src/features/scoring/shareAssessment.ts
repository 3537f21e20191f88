/*
 * Runs the separate rules on one share and gathers their results. The junior flag and the maturity
 * score come first, because the later verdicts depend on them: maturity weighs valuation and risk,
 * and the flag selects the factual criterion. The user's expert settings feed the classification,
 * the maturity model and the factual criterion.
 */
import type { Fundamentals } from "../../core/market/fundamentals";
import type { ExpertSettings } from "../../core/settings/records";
import { consensusCriterion } from "./consensusCriterion";
import { selectFactualCriterion } from "./factualCriterion";
import { type QuotedPosition, withDebtRatio } from "./figures";
import type { FundamentalVerdict } from "./fundamentalVerdict";
import { classifyJunior } from "./juniorClassification";
import {
  computeMaturityScore,
  type MaturityScore,
  normalizedMaturity,
  resolveMaturityConfig,
} from "./maturityScore";
import type { LatestAverages } from "./movingAverages";
import { computeRiskVerdict } from "./riskVerdict";
import { computeValuationVerdict } from "./valuationVerdict";
import { criterionOfVerdict, type VerdictCriterion } from "./verdictCriterion";

export interface ShareAssessment {
  isJunior: boolean;
  maturity: MaturityScore;
  valuation: FundamentalVerdict;
  risk: FundamentalVerdict;
  /** Factual, valuation, risk and consensus. No overall verdict is drawn from them. */
  criteria: VerdictCriterion[];
}

/** Everything that the rules say of one share; the texts are in the language of the moment. */
export function assessShare(
  position: QuotedPosition,
  fundamentals: Fundamentals | null | undefined,
  averages: LatestAverages,
  expertSettings: ExpertSettings,
): ShareAssessment {
  const { isJunior } = classifyJunior(position, fundamentals, expertSettings.juniorThresholds);
  // Maturity and risk compare debt to equity with bounds such as 0.3 and 3, so they get the
  // converted figures. Valuation and the factual criterion receive the fundamentals as they came;
  // mixing the two up would shift the ratio's scale.
  const ratioFundamentals = withDebtRatio(fundamentals);
  const maturity = computeMaturityScore(
    position,
    ratioFundamentals,
    resolveMaturityConfig(expertSettings.maturityScoring),
  );
  // The flag matters here only for a position without a maturity score, such as a fund: 0 for a
  // junior, otherwise 1.
  const maturityShare = normalizedMaturity(maturity, isJunior);
  const valuation = computeValuationVerdict(fundamentals, maturityShare);
  const risk = computeRiskVerdict(ratioFundamentals, maturityShare);
  // The flag and the maturity tier are returned side by side and may disagree, since they follow
  // different rules.
  return {
    isJunior,
    maturity,
    valuation,
    risk,
    criteria: [
      selectFactualCriterion(isJunior, fundamentals, averages, expertSettings),
      criterionOfVerdict("valuation", valuation),
      criterionOfVerdict("risk", risk),
      consensusCriterion(fundamentals?.analystConsensus),
    ],
  };
}
