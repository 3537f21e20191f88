/*
 * Turns the analysts' consensus into a signal. A mean given in the data comes first; the
 * distribution of opinions is averaged when that mean is missing or 0. Without both a mean and a
 * number of analysts the signal stays "unknown".
 */
import type { AnalystConsensus } from "../../core/market/fundamentalsRecord";
import { finiteOrNull } from "./figures";
import type { VerdictCriterion } from "./verdictCriterion";

/** From 1 for strong buy to 5 for strong sell; null when nobody gave an opinion. */
function consensusFromDistribution({
  strongBuy,
  buy,
  hold,
  sell,
  strongSell,
}: AnalystConsensus["distribution"]): { mean: number; total: number } | null {
  const total = strongBuy + buy + hold + sell + strongSell;
  if (total === 0) return null;
  return { mean: (strongBuy + 2 * buy + 3 * hold + 4 * sell + 5 * strongSell) / total, total };
}

export function consensusCriterion(
  consensus: AnalystConsensus | null | undefined,
): VerdictCriterion {
  return { id: "consensus", signal: consensus ? signalOf(consensus) : "unknown" };
}

function signalOf(consensus: AnalystConsensus): VerdictCriterion["signal"] {
  // A mean of 0 lies outside the scale: it stands for none.
  const givenMean = finiteOrNull(consensus.recommendationMean) || null;
  const counted = givenMean === null ? consensusFromDistribution(consensus.distribution) : null;
  const mean = givenMean ?? counted?.mean;
  // The total counted exists just when the distribution was used, so a given mean of 2 with 0
  // analysts ends as "unknown".
  const analysts = consensus.numberOfAnalysts || counted?.total;
  if (!mean || !analysts) return "unknown";
  // A bound belongs to the more cautious signal: 2.5 is already "conserver".
  if (mean < 2.5) return "renforcer";
  if (mean < 3.5) return "conserver";
  return mean < 4.5 ? "alleger" : "vendre";
}
