/*
 * Grades four signs of fragility: beta, debt to equity, cash runway and yearly dilution. Each
 * becomes a measure with a raw value, a note and a text, and the shared weighing turns them into
 * one verdict according to maturity. Texts are translated at the time of the call, so a verdict
 * keeps the language it was made in.
 */
import { i18n } from "../../i18n/i18n";
import {
  cashRunwayMonths,
  finiteOrNull,
  type RatioFundamentals,
  yearlyDilutionPct,
} from "./figures";
import {
  type FundamentalVerdict,
  type GradingRule,
  noteOf,
  weighMeasures,
} from "./fundamentalVerdict";

type RiskCriterion = "beta" | "debtEquity" | "runway" | "dilution";

/**
 * Bounds run from best to worst, so they rise where low is best and fall for the runway. Each
 * weight column adds up to 100: runway dominates for a junior with 40, debt for a mature company
 * with 40.
 */
const riskVerdictConfig: Readonly<Record<RiskCriterion, GradingRule>> = {
  beta: { bounds: [0.7, 1, 1.4, 1.9], best: "low", juniorWeight: 15, matureWeight: 30 },
  debtEquity: { bounds: [0.3, 0.7, 1.5, 3], best: "low", juniorWeight: 20, matureWeight: 40 },
  runway: { bounds: [36, 24, 12, 6], best: "high", juniorWeight: 40, matureWeight: 10 },
  dilution: { bounds: [-3, 3, 12, 25], best: "low", juniorWeight: 25, matureWeight: 20 },
};

/** How fragile the company and its share are, for a maturity from 0 (junior) to 1 (mature). */
export function computeRiskVerdict(
  fundamentals: RatioFundamentals | null,
  maturity: number,
  config = riskVerdictConfig,
): FundamentalVerdict {
  // Separates a missing figure from one that can't be graded. A debt to equity of -2 keeps its
  // value and its text, but gets no note, as negative equity would otherwise pass for very low
  // debt.
  const measure = (
    criterion: RiskCriterion,
    rawValue: number | null,
    describe: (value: number) => string,
    missingText: string,
    isGradable: (value: number) => boolean = () => true,
  ) => ({
    criterion,
    rawValue,
    note: rawValue !== null && isGradable(rawValue) ? noteOf(rawValue, config[criterion]) : null,
    detail: rawValue === null ? i18n.t(`riskVerdict.detail.${missingText}`) : describe(rawValue),
  });

  // Positive EBITDA replaces the runway measure with a fixed note of 5 and no raw value, so a null
  // raw value doesn't imply a null note in that row.
  const isProfitable = (fundamentals?.ebitda ?? 0) > 0;
  const measures = [
    measure(
      "beta",
      finiteOrNull(fundamentals?.beta),
      (beta) => `β ${beta.toFixed(2)}`,
      "betaUnavailable",
      (beta) => beta > 0,
    ),
    measure(
      "debtEquity",
      finiteOrNull(fundamentals?.debtToEquity),
      (debtToEquity) => `D/E ${debtToEquity.toFixed(2)}`,
      "deUnavailable",
      (debtToEquity) => debtToEquity >= 0,
    ),
    isProfitable
      ? {
          criterion: "runway" as const,
          rawValue: null,
          note: 5,
          detail: i18n.t("riskVerdict.detail.cashFlowPositive"),
        }
      : measure(
          "runway",
          cashRunwayMonths(fundamentals),
          (months) => i18n.t("riskVerdict.detail.runwayMonths", { months: Math.round(months) }),
          "runwayUnavailable",
        ),
    measure(
      "dilution",
      yearlyDilutionPct(fundamentals),
      (changePct) => `${changePct >= 0 ? "+" : ""}${changePct.toFixed(1)}% y/y`,
      "sharesHistoryUnavailable",
    ),
  ];
  return weighMeasures(measures, config, maturity, {
    namespace: "riskVerdict",
    // Joins the details of the rows it is given, including the texts for unavailable figures.
    summary: (rows) => rows.map((row) => row.detail).join(" · "),
  });
}
