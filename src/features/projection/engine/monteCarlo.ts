import { clamp, type ProjectionInputs, readPlan } from "./projection";

interface MonteCarloInputs extends ProjectionInputs {
  /** Standard deviation of the yearly log-return. */
  rendementVol: number;
  inflationVol?: number;
  trajectoires?: number;
  /** Years at which the chances of survival are told. */
  horizons?: readonly number[];
  seed?: number;
}

export interface MonteCarloResult {
  trajectoires: number;
  dureeMaxAnnees: number;
  /** The spread of the capital at the end of each year, counted from 1. */
  bands: { year: number; p10: number; p50: number; p90: number }[];
  survival: { year: number; probability: number }[];
  medianLongevity: number;
  longevityP10: number;
  longevityP90: number;
  successRate: number;
}

/** Fixed, so that the same assumptions always give the same figures. */
const MONTE_CARLO_SEED = 2654435769;

/** Uniform numbers in [0, 1). */
export function mulberry32(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (state + 1831565813) >>> 0;
    let t = Math.imul(state ^ (state >>> 15), state | 1);
    t = (t + Math.imul(t ^ (t >>> 7), t | 61)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296;
  };
}

/** Takes two uniform numbers for each draw. */
function normalDraw(next: () => number, mean: number, deviation: number): number {
  const radius = Math.sqrt(-2 * Math.log(Math.max(next(), 1e-12)));
  return mean + deviation * radius * Math.cos(2 * Math.PI * next());
}

/** Between the neighbours of an ascending list. */
export function percentile(sorted: ArrayLike<number>, fraction: number): number {
  if (sorted.length === 0) return 0;
  const position = fraction * (sorted.length - 1);
  const below = sorted[Math.floor(position)] ?? 0;
  const above = sorted[Math.ceil(position)] ?? 0;
  return below + (above - below) * (position - Math.floor(position));
}

/** The same plan over many lives of the markets: a crash in the first years can ruin what works on average. */
export function simulateMonteCarlo(inputs: MonteCarloInputs): MonteCarloResult {
  const { rendementAnnuel, inflation, inflationVol = 0.01, seed = MONTE_CARLO_SEED } = inputs;
  const plan = readPlan({ ...inputs, dureeMaxAnnees: Math.round(inputs.dureeMaxAnnees ?? 50) });
  const { horizon, independenceYear, withdrawal } = plan;
  const count = clamp(Math.round(inputs.trajectoires ?? 1_000), 1, 100_000);
  const logReturn = Math.log(Math.max(0.000001, 1 + rendementAnnuel));
  const volatility = Math.max(0, inputs.rendementVol);
  const years = Array.from({ length: horizon }, (_, year) => year);
  // The same in every trajectory: computed once.
  const contributions = years.map(plan.contributionIn);
  const passiveIncomes = years.map(plan.passiveIncomeIn);
  const events = years.map(plan.eventIn);

  const next = mulberry32(seed);
  const capitals = years.map(() => new Float64Array(count));
  const longevities = new Float64Array(count).fill(horizon);
  for (let trajectory = 0; trajectory < count; trajectory += 1) {
    let capital = plan.capital;
    let priceIndex = 1;
    let isDepleted = false;
    for (let year = 0; year < horizon; year += 1) {
      const yearInflation = normalDraw(next, inflation, inflationVol);
      const grown =
        capital * Math.exp(normalDraw(next, logReturn, volatility)) + (events[year] ?? 0);
      if (year < independenceYear) {
        capital = Math.max(0, grown + (contributions[year] ?? 0));
      } else {
        const net = Math.max(0, withdrawal * priceIndex - (passiveIncomes[year] ?? 0));
        // Who has nothing left can't wait for an inheritance.
        capital = isDepleted ? 0 : Math.max(0, grown - net);
        if (capital === 0 && !isDepleted) {
          isDepleted = true;
          longevities[trajectory] = year + 1;
        }
      }
      (capitals[year] as Float64Array)[trajectory] = capital;
      priceIndex *= 1 + yearInflation;
    }
  }

  for (const ofYear of capitals) ofYear.sort();
  longevities.sort();
  const shareAbove = (values: Float64Array, isCounted: (value: number) => boolean) =>
    values.reduce((found, value) => found + Number(isCounted(value)), 0) / count;
  return {
    trajectoires: count,
    dureeMaxAnnees: horizon,
    bands: capitals.map((ofYear, year) => ({
      year: year + 1,
      p10: percentile(ofYear, 0.1),
      p50: percentile(ofYear, 0.5),
      p90: percentile(ofYear, 0.9),
    })),
    survival: (inputs.horizons ?? [10, 20, 30]).flatMap((year) => {
      const ofYear = capitals[year - 1];
      return ofYear ? [{ year, probability: shareAbove(ofYear, (capital) => capital > 0) }] : [];
    }),
    medianLongevity: Math.round(percentile(longevities, 0.5)),
    longevityP10: Math.round(percentile(longevities, 0.1)),
    longevityP90: Math.round(percentile(longevities, 0.9)),
    successRate: shareAbove(longevities, (longevity) => longevity >= horizon),
  };
}
