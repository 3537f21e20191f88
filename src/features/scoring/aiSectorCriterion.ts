/*
 * Turns an optional line of sector analysis into one criterion of a verdict; without a line the
 * signal is "unknown" and a translated notice replaces the justification.
 */
import { i18n } from "../../i18n/i18n";
import type { VerdictCriterion } from "./verdictCriterion";
import type { Verdict } from "./verdicts";

const RATIONALE_LENGTH = 100;

/** What the analysis of its sector says of an instrument, if it names it. */
export function aiSectorCriterion(
  line: { signal: Verdict; justification: string } | null | undefined,
): VerdictCriterion {
  return {
    id: "ai_sector",
    label: i18n.t("verdictAggregation.criterion.ai_sector"),
    emoji: "✨",
    signal: line?.signal ?? "unknown",
    rationale: line
      ? truncateText(line.justification, RATIONALE_LENGTH)
      : i18n.t("verdictAggregation.ai.sectorNotRun"),
  };
}

function truncateText(text: string, length: number): string {
  // The ellipsis counts towards the length: with a limit of 100, a text of 101 characters keeps 99
  // and gains "…".
  return text.length <= length ? text : `${text.slice(0, length - 1)}…`;
}
