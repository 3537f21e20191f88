/** Where the strength of the recent rises stands, from 0 to 100. */
interface RsiResult {
  value: number;
  zone: "surachat" | "survente" | "neutre";
}

interface MacdResult {
  macd: number;
  signal: number;
  histogram: number;
  trend: "haussier" | "baissier";
}

interface BollingerResult {
  upper: number;
  middle: number;
  lower: number;
  close: number;
  /** 0 on the lower band, 1 on the upper one. */
  percentB: number;
  position: "au-dessus" | "en-dessous" | "dans";
}

/** Null where the history is too short. */
interface TechnicalIndicators {
  rsi: RsiResult | null;
  macd: MacdResult | null;
  bollinger: BollingerResult | null;
}

/** Days without a usable close are left out, not filled in. */
const usable = (closes: readonly number[]) =>
  closes.filter((close) => Number.isFinite(close) && close > 0);

/**
 * An empty list gives 0 / 0, not a number, so the length has to be checked before calling.
 */
const mean = (values: readonly number[]) =>
  values.reduce((sum, value) => sum + value, 0) / values.length;

/** Not a number until a whole period has passed. */
function computeEma(values: readonly number[], period: number): number[] {
  if (period <= 0 || values.length < period) return values.map(() => Number.NaN);
  const factor = 2 / (period + 1);
  // The plain mean of the first period stands at index period - 1 and starts off the smoothing.
  let average = mean(values.slice(0, period));
  return values.map((value, index) => {
    if (index < period - 1) return Number.NaN;
    // The average is carried from one index to the next, so the values must run from oldest to
    // newest. With period 3 the factor is 0.5: for 1, 2, 3, 5 the mean 2 stands at index 2, and
    // index 3 gets 5 * 0.5 + 2 * 0.5 = 3.5.
    if (index >= period) average = value * factor + average * (1 - factor);
    return average;
  });
}

/** With Wilder's smoothing. */
export function computeRsi(closes: readonly number[], period = 14): RsiResult | null {
  const prices = usable(closes);
  // Changes lie between prices, so 14 of them take 15 prices.
  if (prices.length < period + 1) return null;
  const changes = prices.slice(1).map((price, index) => price - (prices[index] ?? price));
  const first = changes.slice(0, period);
  let gain = mean(first.map((change) => Math.max(change, 0)));
  let loss = mean(first.map((change) => Math.max(-change, 0)));
  for (const change of changes.slice(period)) {
    gain = (gain * (period - 1) + Math.max(change, 0)) / period;
    loss = (loss * (period - 1) + Math.max(-change, 0)) / period;
  }
  // Without losses the ratio would divide by zero, so the value is set to 100. An average gain of
  // 2 against a loss of 1 gives 100 - 100 / 3, about 66.7, which is "neutre".
  const value = loss === 0 ? 100 : 100 - 100 / (1 + gain / loss);
  return { value, zone: value >= 70 ? "surachat" : value <= 30 ? "survente" : "neutre" };
}

export function computeMacd(
  closes: readonly number[],
  fastPeriod = 12,
  slowPeriod = 26,
  signalPeriod = 9,
): MacdResult | null {
  const prices = usable(closes);
  if (prices.length < slowPeriod + signalPeriod) return null;
  const slow = computeEma(prices, slowPeriod);
  // Both averages run over the same prices, so their indexes match. The leading gaps must go, or
  // they would spoil the mean that starts the signal: 35 prices leave a line of 10 values for a
  // signal over 9.
  const line = computeEma(prices, fastPeriod)
    .map((fast, index) => fast - (slow[index] ?? Number.NaN))
    .filter(Number.isFinite);
  const macd = line.at(-1);
  const signal = computeEma(line, signalPeriod).at(-1);
  if (macd === undefined || signal === undefined || !Number.isFinite(signal)) return null;
  const histogram = macd - signal;
  return { macd, signal, histogram, trend: histogram >= 0 ? "haussier" : "baissier" };
}

export function computeBollinger(
  closes: readonly number[],
  period = 20,
  width = 2,
): BollingerResult | null {
  const prices = usable(closes).slice(-period);
  const close = prices.at(-1);
  if (close === undefined || prices.length < period) return null;
  const middle = mean(prices);
  // Divides by the period itself, not by one less. Closes of 1 and 3 over a period of 2 give a
  // middle of 2, a deviation of 1, bands at 0 and 4, and a percentB of 0.75.
  const deviation = Math.sqrt(mean(prices.map((price) => (price - middle) ** 2)));
  const upper = middle + width * deviation;
  const lower = middle - width * deviation;
  // Equal closes make the bands coincide, and percentB is then 0.5 instead of 0 / 0. Outside the
  // bands it falls below 0 or exceeds 1.
  return {
    upper,
    middle,
    lower,
    close,
    percentB: upper === lower ? 0.5 : (close - lower) / (upper - lower),
    position: close > upper ? "au-dessus" : close < lower ? "en-dessous" : "dans",
  };
}

/**
 * Each one has its own minimum: 20 usable closes give an RSI and bands, while the MACD stays null
 * below 35.
 */
export function computeTechnicalIndicators(closes: readonly number[]): TechnicalIndicators {
  return {
    rsi: computeRsi(closes),
    macd: computeMacd(closes),
    bollinger: computeBollinger(closes),
  };
}
