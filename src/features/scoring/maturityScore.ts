/*
 * Scores from 0 to 100 how established a company is, and sorts it into a tier. Each criterion
 * turns raw figures into its own score or null; the weighted mean of these is shifted by a sector
 * offset, capped when too much is unknown, and clamped. The user's settings are first merged into
 * a model, which the scoring then takes as an argument. Funds and securities other than common
 * shares leave early with a result marked as not applicable. A last helper reduces the result to a
 * share from 0 to 1 for other verdicts.
 */
import { DEFAULT_MATURITY_SCORING, SEVERITY_MULTIPLIERS } from "../../core/settings/expert";
import type { ExpertSettings } from "../../core/settings/records";
import {
  cashRunwayMonths,
  finiteOrNull,
  priceOf,
  type QuotedPosition,
  type RatioFundamentals,
  withoutRoundingNoise,
  yearlyDilutionPct,
} from "./figures";

type MaturityCriterion =
  | "marketCap"
  | "revenue"
  | "profitability"
  | "stability"
  | "analystCoverage"
  | "liquidity"
  | "volatility"
  | "dilution"
  | "ipoAge";

interface MaturityModel {
  /**
   * The sum need not be 1, since the score is divided by the total weight.
   */
  weights: Readonly<Record<MaturityCriterion, number>>;
  /** Points by sector id; a sector without entry has none. */
  sectorOffsets: Readonly<Record<string, number>>;
  /** The scores at which a company is no longer junior, and no longer in between. */
  juniorMax: number;
  midMax: number;
}

export interface MaturityScore {
  /** From 0 to 100. */
  value: number;
  /**
   * "na" goes together with applicable being false and a value of 0, which must not be read as a
   * very junior company.
   */
  tier: "junior" | "mid" | "mature" | "na";
  applicable: boolean;
}

/**
 * These weights add up to 1, so a criterion of weight 0.05 moves the score by at most 5 points.
 * Beta counts twice: alone as volatility, and as one part of stability.
 */
export const MATURITY_MODEL: MaturityModel = {
  weights: {
    marketCap: 0.25,
    revenue: 0.1,
    profitability: 0.15,
    stability: 0.15,
    analystCoverage: 0.1,
    liquidity: 0.05,
    volatility: 0.05,
    dilution: 0.1,
    ipoAge: 0.05,
  },
  sectorOffsets: {
    juniors_tech: -15,
    uranium: -10,
    terres_rares: -10,
    tech_quantique: -10,
    sante: -10,
    or: -8,
    argent: -8,
    cuivre: -5,
    tech_memoire: -5,
    robotique: -5,
  },
  juniorMax: DEFAULT_MATURITY_SCORING.juniorMax,
  midMax: DEFAULT_MATURITY_SCORING.midMax,
};

/** A score that rests on too few figures can't call a company established. */
const MISSING_CRITERIA_LIMIT = 3;
const POORLY_KNOWN_MAX = 50;

const YEAR_MS = 365.25 * 24 * 3_600_000;

/** Values in rising order, each with its score. */
type Anchors = readonly (readonly [value: number, score: number])[];

/**
 * Bounds must be above zero and rising, because the interpolation takes logarithms of their ratios
 * and stops at the first bound that is large enough.
 */
const MARKET_CAP_ANCHORS: Anchors = [
  [100e6, 0],
  [500e6, 25],
  [2e9, 50],
  [10e9, 75],
  [50e9, 90],
  [100e9, 100],
];
const REVENUE_ANCHORS: Anchors = [
  [100e6, 0],
  [500e6, 30],
  [2e9, 60],
  [10e9, 90],
  [50e9, 100],
];
const DAILY_TRADE_ANCHORS: Anchors = [
  [100e3, 0],
  [1e6, 30],
  [10e6, 60],
  [100e6, 85],
  [1e9, 100],
];

/**
 * Interpolates between the two anchors around the value, by ratio and not by difference. For a
 * market cap of 1e9, between 500e6 (25) and 2e9 (50), progress is log 2 / log 4 = 0.5 and the
 * score 37.5.
 */
export function interpolateLogAnchors(value: number, anchors: Anchors): number {
  // NaN and infinities are sent to the first anchor and get its score.
  const next = Number.isFinite(value) ? anchors.findIndex(([bound]) => value <= bound) : 0;
  const upper = anchors[next];
  // Above the last bound findIndex gives -1, no anchor is found, and the last score holds.
  if (!upper) return anchors.at(-1)?.[1] ?? 0;
  const lower = anchors[next - 1];
  // At or below the first bound there is nothing to interpolate from. Leaving here also keeps zero
  // and negative values out of the logarithm.
  if (!lower) return upper[1];
  const progress = Math.log(value / lower[0]) / Math.log(upper[0] / lower[0]);
  return lower[1] + progress * (upper[1] - lower[1]);
}

/** The four bounds, best first, give 100, 75, 50 and 25 to a value below them. */
function scoreBelow(value: number, bounds: readonly [number, number, number, number]): number {
  // A value on a bound falls into the worse class: 0.7 against 0.3, 0.7, 1.5 and 3 first passes at
  // 1.5, index 2, and scores 50.
  const passed = bounds.findIndex((bound) => value < bound);
  return passed === -1 ? 0 : 100 - 25 * passed;
}

const scoreBeta = (beta: number) => scoreBelow(beta, [0.8, 1.2, 1.5, 2]);

function scoreRunway(fundamentals: RatioFundamentals): number | null {
  // A company with positive EBITDA isn't living off its cash, so the months left don't matter.
  if ((fundamentals.ebitda ?? 0) > 0) return 100;
  const months = cashRunwayMonths(fundamentals);
  if (months === null) return null;
  if (months > 36) return 100;
  if (months > 24) return 80;
  if (months > 12) return 50;
  return months > 6 ? 25 : 0;
}

function mean(scores: readonly (number | null)[]): number | null {
  // Unknown parts are left out rather than counted as 0, so a criterion is null only when all its
  // parts are.
  const known = scores.filter((score) => score !== null);
  if (known.length === 0) return null;
  return known.reduce((sum, score) => sum + score, 0) / known.length;
}

/** From 0 to 100; null when the data are missing. */
const CRITERION_SCORES: Record<
  MaturityCriterion,
  (fundamentals: RatioFundamentals, position: QuotedPosition, now: Date) => number | null
> = {
  marketCap: (fundamentals) => {
    const marketCap = finiteOrNull(fundamentals.marketCap);
    return marketCap === null ? null : interpolateLogAnchors(marketCap, MARKET_CAP_ANCHORS);
  },
  revenue: (fundamentals) => {
    const revenue = finiteOrNull(fundamentals.totalRevenue);
    return revenue === null ? null : interpolateLogAnchors(revenue, REVENUE_ANCHORS);
  },
  profitability: ({ ebitda, freeCashFlow, profitMargins }) => {
    const test = (figure: number | null, floor: number) => {
      const value = finiteOrNull(figure);
      // The floor itself fails: a profit margin of exactly 5 % scores 0.
      return value === null ? null : value > floor ? 100 : 0;
    };
    return mean([test(ebitda, 0), test(freeCashFlow, 0), test(profitMargins, 0.05)]);
  },
  stability: (fundamentals) => {
    const debtToEquity = finiteOrNull(fundamentals.debtToEquity);
    const beta = finiteOrNull(fundamentals.beta);
    // Below zero the equity is used up: the ratio then says nothing about the debt.
    const hasDebtRatio = debtToEquity !== null && debtToEquity >= 0;
    return mean([
      hasDebtRatio ? scoreBelow(debtToEquity, [0.3, 0.7, 1.5, 3]) : null,
      scoreRunway(fundamentals),
      beta === null ? null : scoreBeta(beta),
    ]);
  },
  analystCoverage: ({ analystConsensus }) => {
    const analysts = finiteOrNull(analystConsensus?.numberOfAnalysts);
    if (analysts === null) return null;
    if (analysts <= 2) return 0;
    if (analysts <= 5) return 30;
    if (analysts <= 10) return 60;
    return analysts <= 20 ? 85 : 100;
  },
  liquidity: ({ averageVolume }, position) => {
    const volume = finiteOrNull(averageVolume);
    const price = priceOf(position);
    // No trading volume is treated as missing data, not as the worst liquidity; it therefore
    // counts towards the cap for poorly known companies.
    if (volume === null || volume <= 0 || price === null) return null;
    // The scale is for money traded per day, so the share count is multiplied by the price.
    return interpolateLogAnchors(volume * price, DAILY_TRADE_ANCHORS);
  },
  volatility: (fundamentals) => {
    const beta = finiteOrNull(fundamentals.beta);
    return beta === null ? null : scoreBeta(beta);
  },
  dilution: (fundamentals) => {
    const dilutionPct = yearlyDilutionPct(fundamentals);
    if (dilutionPct === null) return null;
    if (dilutionPct > 30) return 0;
    if (dilutionPct > 15) return 25;
    if (dilutionPct > 5) return 50;
    // A stable share count earns 75; full marks take a count that shrinks by 5 % or more a year.
    return dilutionPct > -5 ? 75 : 100;
  },
  ipoAge: ({ firstTradeDate }, _position, now) => {
    // A missing date becomes an empty string, which parses to NaN and so ends as null below.
    const years = (now.getTime() - Date.parse(firstTradeDate ?? "")) / YEAR_MS;
    if (Number.isNaN(years)) return null;
    if (years <= 2) return 0;
    if (years <= 5) return 25;
    if (years <= 10) return 50;
    return years <= 20 ? 75 : 100;
  },
};

/**
 * The record type demands an entry for every criterion, so a new one is scored as soon as it
 * compiles; it also needs a weight in the model.
 */
const CRITERIA = Object.keys(CRITERION_SCORES) as MaturityCriterion[];

/** The model with the tiers and the sector severity that the user chose. */
export function resolveMaturityConfig(
  settings: Partial<ExpertSettings["maturityScoring"]> = DEFAULT_MATURITY_SCORING,
  model: MaturityModel = MATURITY_MODEL,
): MaturityModel {
  const severity = settings.sectorOffsetSeverity ?? DEFAULT_MATURITY_SCORING.sectorOffsetSeverity;
  // Stored settings may hold a severity that the table doesn't know; the standard one then
  // applies.
  const multiplier = SEVERITY_MULTIPLIERS[severity] ?? SEVERITY_MULTIPLIERS.standard;
  const offsets = Object.entries(model.sectorOffsets).map(([sector, points]) => [
    sector,
    Math.round(points * multiplier),
  ]);
  return {
    ...model,
    sectorOffsets: Object.fromEntries(offsets),
    juniorMax: finiteOrNull(settings.juniorMax) ?? DEFAULT_MATURITY_SCORING.juniorMax,
    midMax: finiteOrNull(settings.midMax) ?? DEFAULT_MATURITY_SCORING.midMax,
  };
}

/** How established a company is. Funds and securities that aren't common shares have no score. */
export function computeMaturityScore(
  position: QuotedPosition,
  fundamentals: RatioFundamentals | null,
  model: MaturityModel = MATURITY_MODEL,
  now: Date = new Date(),
): MaturityScore {
  if (!isCommonShare(position, fundamentals)) return { value: 0, tier: "na", applicable: false };

  let weighted = 0;
  let totalWeight = 0;
  let missing = 0;
  for (const criterion of CRITERIA) {
    // Without fundamentals each criterion is null, so all count as missing and the mean is 0.
    const score = fundamentals && CRITERION_SCORES[criterion](fundamentals, position, now);
    if (score === null) missing += 1;
    // Unlike inside a criterion, a missing score costs points here: it adds 0 while its weight
    // still counts in the total.
    weighted += (score ?? 0) * model.weights[criterion];
    totalWeight += model.weights[criterion];
  }
  const raw = totalWeight > 0 ? weighted / totalWeight : 0;
  const offset = model.sectorOffsets[position.secteur ?? ""] ?? 0;
  const highest = missing >= MISSING_CRITERIA_LIMIT ? POORLY_KNOWN_MAX : 100;
  // The cap comes after the offset, so a company with three gaps can't exceed 50 in any sector.
  // Noise is removed before the tier is chosen, as a tiny error could push a score across a limit.
  const value = withoutRoundingNoise(Math.min(Math.max(raw + offset, 0), highest));
  // Limits belong to the higher tier. The unrounded value decides, so 39.96 can be shown as 40 and
  // still fall below a limit of 40.
  const tier = value < model.juniorMax ? "junior" : value < model.midMax ? "mid" : "mature";
  return { value: Math.round(value * 10) / 10, tier, applicable: true };
}

function isCommonShare(position: QuotedPosition, fundamentals: RatioFundamentals | null): boolean {
  if (position.isWarrant || position.isReit || position.isPreferred) return false;
  // The finance data's own type is checked as well, in any letter case, since a fund may be
  // recorded under another type in the portfolio.
  const quoteType = fundamentals?.quoteType?.toUpperCase() ?? "";
  return position.type !== "ETF" && !["ETF", "MUTUALFUND"].includes(quoteType);
}

/** From 0 for a junior to 1 for a mature company: what weighs the valuation and risk verdicts. */
export function normalizedMaturity({ applicable, value }: MaturityScore, isJunior: boolean) {
  // Without a score the junior flag alone picks one of the two extremes.
  if (applicable) return value / 100;
  return isJunior ? 0 : 1;
}
