/*
 * Grades how expensive a share is from five measures, each read against its own four bounds. The
 * figures pass through finiteOrNull, and measure gives each one a note and a text, or a null note
 * and the reason why it can't be used. The rows then go to weighMeasures with the weights and the
 * maturity, and the verdict comes from there.
 */
import type { Fundamentals } from "../../core/market/fundamentals";
import { i18n } from "../../i18n/i18n";
import { finiteOrNull } from "./figures";
import {
  type FundamentalVerdict,
  type GradingRule,
  noteOf,
  weighMeasures,
} from "./fundamentalVerdict";

type ValuationCriterion = "per" | "priceToBook" | "evEbitda" | "peg" | "fcfYield";

/**
 * Bounds rise where a low figure is best and fall where a high one is, as for fcfYield. Neither
 * column of weights adds up to 100: the junior one gives 110, the mature one 130.
 */
const valuationVerdictConfig: Readonly<Record<ValuationCriterion, GradingRule>> = {
  per: { bounds: [8, 15, 22, 35], best: "low", juniorWeight: 10, matureWeight: 35 },
  priceToBook: { bounds: [0.8, 1.5, 3, 6], best: "low", juniorWeight: 30, matureWeight: 25 },
  evEbitda: { bounds: [6, 12, 18, 28], best: "low", juniorWeight: 20, matureWeight: 30 },
  peg: { bounds: [0.8, 1.2, 1.7, 2.5], best: "low", juniorWeight: 40, matureWeight: 10 },
  fcfYield: { bounds: [8, 5, 3, 1.5], best: "high", juniorWeight: 10, matureWeight: 30 },
};

/** How expensive the share is, for a maturity from 0 (junior) to 1 (mature). */
export function computeValuationVerdict(
  fundamentals: Fundamentals | null | undefined,
  maturity: number,
  config = valuationVerdictConfig,
): FundamentalVerdict {
  const read = (field: "trailingPE" | "priceToBook" | "pegRatio" | "ebitda") =>
    finiteOrNull(fundamentals?.[field]);
  const trailingPE = read("trailingPE");
  const ebitda = read("ebitda");

  /** A ratio of zero or less has lost its meaning: nothing is cheap because it makes a loss. */
  const measure = (
    criterion: ValuationCriterion,
    rawValue: number | null,
    format: { digits: number; unit?: string },
    reason = "unavailable",
  ) => {
    const isUsable = rawValue !== null && rawValue > 0;
    return {
      criterion,
      rawValue,
      note: isUsable ? noteOf(rawValue, config[criterion]) : null,
      detail: isUsable
        ? `${rawValue.toFixed(format.digits)}${format.unit ?? ""}`
        : i18n.t(`valuationVerdict.detail.${reason}`),
    };
  };

  // The last argument shows up when the value can't be used. A trailingPE of -4 is a known figure,
  // so it reads as negative earnings, while null reads as unavailable.
  const measures = [
    measure(
      "per",
      trailingPE,
      { digits: 1 },
      trailingPE === null ? "unavailable" : "negativeEarnings",
    ),
    measure("priceToBook", read("priceToBook"), { digits: 2, unit: "x" }),
    measure(
      "evEbitda",
      ratio(fundamentals?.enterpriseValue, ebitda),
      { digits: 1, unit: "x" },
      ebitda !== null && ebitda <= 0 ? "ebitdaNegative" : "unavailable",
    ),
    measure("peg", read("pegRatio"), { digits: 2 }),
    measure("fcfYield", freeCashFlowYieldPct(fundamentals), { digits: 1, unit: " %" }),
  ];
  return weighMeasures(measures, config, maturity, {
    namespace: "valuationVerdict",
    summary: (rows) =>
      rows.map(({ label, rawValue }) => `${label} ${rawValue?.toFixed(1)}`).join(", "),
  });
}

/**
 * A negative value over a positive divisor still gives a ratio below zero, and measure is what
 * turns that down.
 */
function ratio(value: number | null | undefined, divisor: number | null): number | null {
  const dividend = finiteOrNull(value);
  return dividend === null || divisor === null || divisor <= 0 ? null : dividend / divisor;
}

function freeCashFlowYieldPct(fundamentals: Fundamentals | null | undefined): number | null {
  const freeCashFlow = finiteOrNull(fundamentals?.freeCashFlow);
  if (freeCashFlow === null || freeCashFlow <= 0) return null;
  // In percent, like the bounds: a cash flow of 6 on a capitalisation of 100 gives 6, between the
  // bounds 8 and 5.
  return ratio(freeCashFlow * 100, finiteOrNull(fundamentals?.marketCapInAccountsCurrency));
}
