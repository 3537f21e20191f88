/*
 * Estimates the return on invested capital when equity isn't given directly. Equity is derived
 * from debt and its ratio, or else from market cap and price to book; together with the debt it
 * forms the capital that the taxed operating profit is divided by. If a needed figure is absent,
 * the result is the shared empty estimate.
 */
import type { Fundamentals } from "../../core/market/fundamentals";
import { finiteOrNull } from "./figures";

interface RoicEstimate {
  /** A fraction: 0.1 is 10 %. */
  roic: number | null;
  reliable: boolean;
  /** The figure from which the equity was drawn. */
  equitySource: "debtToEquity" | "priceToBook" | null;
  ebit: number | null;
  investedCapital: number | null;
}

const ROIC_TAX_RATE = 0.25;
/** A higher return mostly shows that the equity was misjudged. */
const ROIC_RELIABLE_MAX = 0.8;

const EMPTY_ROIC: RoicEstimate = {
  roic: null,
  reliable: false,
  equitySource: null,
  ebit: null,
  investedCapital: null,
};

/** Return on invested capital, drawn from the few figures that the finance data have. */
export function estimateRoic(fundamentals: Fundamentals | null | undefined): RoicEstimate {
  const operatingMargin = finiteOrNull(fundamentals?.operatingMargins);
  const revenue = finiteOrNull(fundamentals?.totalRevenue);
  if (!fundamentals || operatingMargin === null || revenue === null) return EMPTY_ROIC;

  const { equity, equitySource } = estimateEquity(fundamentals);
  // Unknown debt counts as 0 here; that can only happen when the equity came from price to book.
  const investedCapital = (finiteOrNull(fundamentals.totalDebt) ?? 0) + equity;
  if (equity <= 0 || investedCapital <= 0) return EMPTY_ROIC;

  const ebit = operatingMargin * revenue;
  // A margin of 0.2 on revenue of 100 gives an EBIT of 20, or 15 after tax. With a debt of 50 and
  // equity of 100, the return is 15 / 150 = 0.1.
  const roic = (ebit * (1 - ROIC_TAX_RATE)) / investedCapital;
  // Only high returns are doubted; a negative one still counts as reliable.
  return { roic, reliable: roic <= ROIC_RELIABLE_MAX, equitySource, ebit, investedCapital };
}

/** Of 0 when nothing tells it. */
function estimateEquity(
  fundamentals: Fundamentals,
): Pick<RoicEstimate, "equitySource"> & { equity: number } {
  const debt = finiteOrNull(fundamentals.totalDebt);
  const debtToEquityPct = finiteOrNull(fundamentals.debtToEquity);
  if (debt !== null && debtToEquityPct !== null && debtToEquityPct > 0) {
    // The ratio is in percent: a debt of 50 at 25 % means equity of 200.
    return { equity: (debt * 100) / debtToEquityPct, equitySource: "debtToEquity" };
  }
  const marketCap = finiteOrNull(fundamentals.marketCapInAccountsCurrency);
  const priceToBook = finiteOrNull(fundamentals.priceToBook);
  if (marketCap === null || priceToBook === null || priceToBook <= 0) {
    return { equity: 0, equitySource: null };
  }
  return { equity: marketCap / priceToBook, equitySource: "priceToBook" };
}
