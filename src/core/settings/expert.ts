/*
 * Turns whatever was stored of the expert settings into a complete set of values, and reduces a
 * complete set to what is worth storing. Reading lays the stored fields over the defaults group by
 * group, then clamps, rescales or replaces the values that have rules of their own. Writing
 * compares the settings with the result of resolving an empty record, so a field left out on
 * saving comes back as its default on the next read. The default objects are shared constants and
 * must not be mutated.
 */
import { clamp, isRecord, readStoredNumber } from "../storage/storedValues";
import type { ExpertSettings, GlobalWeights, StoredExpertSettings } from "./records";

const DEFAULT_FACTUAL_COEFFICIENTS: ExpertSettings["factualCoefficients"] = {
  ma: 4,
  debt: 3,
  growth: 3,
  profit: 4,
};

/**
 * Nested one level deeper than the other groups, so ma, debt and profit are each overlaid
 * separately; a single overlay would let a partial debt group wipe out its other defaults.
 */
export const DEFAULT_FACTUAL_THRESHOLDS: ExpertSettings["factualThresholds"] = {
  ma: {
    daysBothAboveForNote4: 6,
    daysBothAboveForNote3: 2,
    daysAboveMA200BelowMA50ForNote2: 6,
    daysBelowMA200ForNote1: 3,
  },
  debt: { yearsForNote3: 2, yearsForNote1: 8 },
  profit: { pctForNote4: 0.1, pctForNote3: 0.05 },
};

export const DEFAULT_WEIGHTS_MATURE: GlobalWeights = {
  factual: 30,
  valuation: 25,
  consensusMax: 30,
  risk: 10,
  ai_sector: 5,
  ai_stock: 30,
};

const DEFAULT_WEIGHTS_JUNIOR: GlobalWeights = {
  factual: 20,
  valuation: 10,
  consensusMax: 20,
  risk: 25,
  ai_sector: 15,
  ai_stock: 30,
};

/**
 * These add up to 100, so normalizeEtfWeights passes them through unrounded. Keep that sum when
 * changing one.
 */
export const DEFAULT_ETF_WEIGHTS: ExpertSettings["etfWeights"] = {
  factual: 20,
  cost: 30,
  exposure: 20,
  ai_etf: 30,
};

export const DEFAULT_JUNIOR_THRESHOLDS: ExpertSettings["juniorThresholds"] = {
  techCapUsd: 1_000_000_000,
  miningCapUsd: 500_000_000,
  defaultCapUsd: 500_000_000,
  juniorRevenueCapUsd: 100_000_000,
  fallbackPriceUsd: 5,
};

export const DEFAULT_MATURITY_SCORING: ExpertSettings["maturityScoring"] = {
  juniorMax: 40,
  midMax: 70,
  sectorOffsetSeverity: "standard",
};

/** What the severity makes of the sector offsets of the maturity score. */
export const SEVERITY_MULTIPLIERS: Record<
  ExpertSettings["maturityScoring"]["sectorOffsetSeverity"],
  number
> = { permissive: 0.5, standard: 1, strict: 1.5 };

const DEFAULT_STOP_LOSS_SETTINGS: ExpertSettings["stopLossSettings"] = {
  bufferMatureBase: 0.1,
  bufferJuniorBase: 0.2,
  volMultiplierMin: 0.7,
  volMultiplierMax: 1.5,
  capMatureMax: 0.25,
  capJuniorMax: 0.35,
  maBufferMature: 0.03,
  maBufferJunior: 0.05,
  evalToleranceOk: 0.05,
  evalThresholdTooLow: 0.1,
  proximityWarningPct: 0.05,
  enableTrailingSuggestion: false,
  trailingPctMature: 0.1,
  trailingPctJunior: 0.15,
  enablePrRelativeSuggestion: false,
  prRelativePctMature: 0.1,
  prRelativePctJunior: 0.15,
};

export const DEFAULT_HISTORY_SETTINGS: ExpertSettings["historySettings"] = {
  analysisDepth: 3,
  comparisonsDepth: 20,
};

const DEFAULT_STRESS_TEST_SETTINGS: ExpertSettings["stressTestSettings"] = {
  drawdownPct: 50,
};

/**
 * isLevyTyped has no default here, so once set it counts as a difference and gets stored.
 */
const DEFAULT_FISCAL_SETTINGS: ExpertSettings["fiscalSettings"] = {
  prelevementsSociauxPct: 17.2,
  irPfuPct: 12.8,
};

/** Stored records may still hold this former default of the social levies. */
const FORMER_SOCIAL_LEVIES_PCT = 18.6;

/** The defaults with the stored fields on top; a field without value keeps its default. */
function overlay<Group extends object>(defaults: Group, ...storedGroups: unknown[]): Group {
  // Anything that isn't a record contributes no fields, which covers a missing group as well as a
  // damaged one.
  const fields = storedGroups.flatMap((group) => (isRecord(group) ? Object.entries(group) : []));
  // Filtering before the merge also means that a null in a later group can't hide a value from an
  // earlier one.
  const present = fields.filter(([, value]) => value !== null && value !== undefined);
  // The last entry of a name wins, so later groups take precedence. Names unknown to the defaults
  // are carried along.
  return { ...defaults, ...Object.fromEntries(present) };
}

function globalWeights(defaults: GlobalWeights, ...storedGroups: unknown[]): GlobalWeights {
  const weights = overlay(defaults, ...storedGroups);
  // Clamped after the overlay, so the limit holds whichever group supplied the value: 75 becomes
  // 60 and -5 becomes 0.
  return { ...weights, consensusMax: clamp(weights.consensusMax, 0, 60) };
}

/**
 * Brings the four weights to a total of about 100 while keeping their proportions.
 */
function normalizeEtfWeights(weights: ExpertSettings["etfWeights"]): ExpertSettings["etfWeights"] {
  const { factual, cost, exposure, ai_etf } = weights;
  const sum = factual + cost + exposure + ai_etf;
  // Written as a negation so that a NaN sum is caught too; it also keeps the division below away
  // from zero.
  if (!(sum > 0)) return DEFAULT_ETF_WEIGHTS;
  // A sum within 0.1 of 100 is left alone, which preserves decimals such as 20.05 that rescaling
  // would round away.
  if (Math.abs(sum - 100) < 0.1) return weights;
  // Each weight is rounded independently, so the total can miss 100: weights 1, 1, 1, 0 give 33,
  // 33, 33, 0.
  const rescale = (weight: number) => Math.round((weight * 100) / sum);
  return {
    factual: rescale(factual),
    cost: rescale(cost),
    exposure: rescale(exposure),
    ai_etf: rescale(ai_etf),
  };
}

/**
 * An unreadable value yields the fallback, whereas a readable one outside the range moves to the
 * nearest limit. Zero is a readable value and doesn't trigger the fallback.
 */
function percentage(value: unknown, fallback: number, min: number, max: number): number {
  const read = readStoredNumber(value);
  return Number.isFinite(read) ? clamp(read, min, max) : fallback;
}

/** The one way to read the expert settings: the stored record may be missing, partial or old. */
export function resolveExpertSettings(
  stored: StoredExpertSettings | null | undefined,
): ExpertSettings {
  const groups: StoredExpertSettings = stored ?? {};
  const thresholds = groups.factualThresholds;
  const fiscal = overlay(DEFAULT_FISCAL_SETTINGS, groups.fiscalSettings);
  // Marks a levy to be taken literally, which is how a rate equal to the former default can be
  // kept.
  const isLevyTyped = fiscal.isLevyTyped === true;
  // Without the mark, a stored 18.6 is read as 17.2, while 18.7 passes through.
  const socialLevies =
    !isLevyTyped && readStoredNumber(fiscal.prelevementsSociauxPct) === FORMER_SOCIAL_LEVIES_PCT
      ? DEFAULT_FISCAL_SETTINGS.prelevementsSociauxPct
      : fiscal.prelevementsSociauxPct;
  const stressTest = overlay(DEFAULT_STRESS_TEST_SETTINGS, groups.stressTestSettings);
  // Groups are picked by name, so unknown ones disappear. For the mature weights the former group
  // must come before the new one, because overlay lets the later group win. The levy mark is added
  // only when true, so that unmarked settings have the same shape as the defaults.
  return {
    factualCoefficients: overlay(DEFAULT_FACTUAL_COEFFICIENTS, groups.factualCoefficients),
    factualThresholds: {
      ma: overlay(DEFAULT_FACTUAL_THRESHOLDS.ma, thresholds?.ma),
      debt: overlay(DEFAULT_FACTUAL_THRESHOLDS.debt, thresholds?.debt),
      profit: overlay(DEFAULT_FACTUAL_THRESHOLDS.profit, thresholds?.profit),
    },
    globalWeightsMature: globalWeights(
      DEFAULT_WEIGHTS_MATURE,
      groups.globalWeightsStandard,
      groups.globalWeightsMature,
    ),
    globalWeightsJunior: globalWeights(DEFAULT_WEIGHTS_JUNIOR, groups.globalWeightsJunior),
    etfWeights: normalizeEtfWeights(overlay(DEFAULT_ETF_WEIGHTS, groups.etfWeights)),
    juniorThresholds: overlay(DEFAULT_JUNIOR_THRESHOLDS, groups.juniorThresholds),
    maturityScoring: overlay(DEFAULT_MATURITY_SCORING, groups.maturityScoring),
    stopLossSettings: overlay(DEFAULT_STOP_LOSS_SETTINGS, groups.stopLossSettings),
    historySettings: overlay(DEFAULT_HISTORY_SETTINGS, groups.historySettings),
    stressTestSettings: {
      ...stressTest,
      drawdownPct: percentage(
        stressTest.drawdownPct,
        DEFAULT_STRESS_TEST_SETTINGS.drawdownPct,
        10,
        100,
      ),
    },
    fiscalSettings: {
      prelevementsSociauxPct: percentage(
        socialLevies,
        DEFAULT_FISCAL_SETTINGS.prelevementsSociauxPct,
        0,
        60,
      ),
      irPfuPct: percentage(fiscal.irPfuPct, DEFAULT_FISCAL_SETTINGS.irPfuPct, 0, 60),
      ...(isLevyTyped && { isLevyTyped }),
    },
  };
}

/**
 * Recurses where both sides are records and compares other values strictly. With yearsForNote1
 * changed from 8 to 6, the result holds factualThresholds, debt and that one field.
 */
function fieldsThatDiffer(defaults: object, values: object): object {
  const usual = new Map<string, unknown>(Object.entries(defaults));
  const fields = Object.entries(values).flatMap(([name, value]): [string, unknown][] => {
    const normal = usual.get(name);
    // A name absent from the defaults has undefined as its normal value, so it is kept as soon as
    // it holds something.
    if (!isRecord(value) || !isRecord(normal)) return value === normal ? [] : [[name, value]];
    const group = fieldsThatDiffer(normal, value);
    // Groups without a difference are left out entirely instead of being stored empty.
    return Object.keys(group).length > 0 ? [[name, group]] : [];
  });
  return Object.fromEntries(fields);
}

/** What to store of them: a default that was stored too would outlive the next change of a tax rate. */
export function changedExpertSettings(settings: ExpertSettings): StoredExpertSettings {
  // Resolving undefined gives the defaults in the same shape as the settings, so the two can be
  // compared field by field.
  return fieldsThatDiffer(resolveExpertSettings(undefined), settings);
}
