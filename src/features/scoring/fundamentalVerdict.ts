import { i18n } from "../../i18n/i18n";
import type { Verdict } from "./verdicts";

export interface FundamentalVerdict {
  signal: "acheter" | Verdict | "unknown";
  /** From 1 (worst) to 5 (best); null when the signal is unknown. */
  rawNote: number | null;
  /** Every sub-criterion, graded or not. */
  breakdown: VerdictRow[];
  rationale: string;
}

interface VerdictRow extends Measure {
  label: string;
  /** In percent of the graded rows. */
  weight: number;
}

interface Measure {
  criterion: string;
  rawValue: number | null;
  /** From 1 to 5; null when the figure can't be graded. */
  note: number | null;
  detail: string;
}

export interface GradingRule {
  /** The bounds of the notes 5, 4, 3 and 2; a value that passes none gets a 1. */
  bounds: readonly [number, number, number, number];
  /** A low figure passes below a bound, a high one from the bound on. */
  best: "low" | "high";
  juniorWeight: number;
  matureWeight: number;
}

export function noteOf(value: number, { bounds, best }: GradingRule): number {
  const passed = bounds.findIndex((bound) => (best === "low" ? value < bound : value >= bound));
  return passed === -1 ? 1 : 5 - passed;
}

/** Weighs the notes by the company's maturity, from 0 for a junior to 1 for a mature one. */
export function weighMeasures<Criterion extends string>(
  measures: readonly (Measure & { criterion: Criterion })[],
  rules: Readonly<Record<Criterion, GradingRule>>,
  maturity: number,
  texts: { namespace: "valuationVerdict" | "riskVerdict"; summary: (rows: VerdictRow[]) => string },
): FundamentalVerdict {
  const { namespace, summary } = texts;
  const share = Math.min(Math.max(maturity, 0), 1);
  const rows = measures.map((measure) => {
    const { juniorWeight, matureWeight } = rules[measure.criterion];
    const weight = measure.note === null ? 0 : juniorWeight + (matureWeight - juniorWeight) * share;
    return { ...measure, label: i18n.t(`${namespace}.sub.${measure.criterion}`), weight };
  });
  const graded = rows.filter((row) => row.note !== null);
  const totalWeight = graded.reduce((sum, row) => sum + row.weight, 0);

  if (graded.length < 2 || !(totalWeight > 0)) {
    const [only] = graded;
    return {
      signal: "unknown",
      rawNote: null,
      breakdown: rows.map((row) => ({ ...row, weight: 0 })),
      rationale: only
        ? i18n.t(`${namespace}.rationale.single`, { label: only.label })
        : i18n.t(`${namespace}.rationale.none`),
    };
  }

  const rawNote = graded.reduce((sum, row) => sum + (row.note ?? 0) * row.weight, 0) / totalWeight;
  const heaviest = graded.toSorted((a, b) => b.weight - a.weight).slice(0, 2);
  return {
    signal: signalOf(rawNote),
    rawNote,
    breakdown: rows.map((row) => ({ ...row, weight: (row.weight * 100) / totalWeight })),
    rationale: i18n.t(`${namespace}.rationale.main`, { top: summary(heaviest) }),
  };
}

function signalOf(rawNote: number): FundamentalVerdict["signal"] {
  if (rawNote >= 4.5) return "acheter";
  if (rawNote >= 3.5) return "renforcer";
  if (rawNote >= 2.5) return "conserver";
  return rawNote >= 1.5 ? "alleger" : "vendre";
}
