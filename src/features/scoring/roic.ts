import type { Fundamentals } from "../../core/market/fundamentals";
import { finiteOrNull } from "./figures";

export interface RoicEstimate {
  /** A fraction: 0.1 is 10 %. */
  roic: number | null;
  reliable: boolean;
}

export const ROIC_TAX_RATE = 0.25;
/** A higher return mostly shows that the equity was misjudged. */
export const ROIC_RELIABLE_MAX = 0.8;

const NO_ESTIMATE: RoicEstimate = { roic: null, reliable: false };

/** Return on invested capital, drawn from the few figures that the finance data have. */
export function estimateRoic(fundamentals: Fundamentals | null | undefined): RoicEstimate {
  const operatingMargin = finiteOrNull(fundamentals?.operatingMargins);
  const revenue = finiteOrNull(fundamentals?.totalRevenue);
  if (!fundamentals || operatingMargin === null || revenue === null) return NO_ESTIMATE;

  const equity = estimateEquity(fundamentals);
  const investedCapital = (finiteOrNull(fundamentals.totalDebt) ?? 0) + (equity ?? 0);
  if (equity === null || equity <= 0 || investedCapital <= 0) return NO_ESTIMATE;

  const roic = (operatingMargin * revenue * (1 - ROIC_TAX_RATE)) / investedCapital;
  return { roic, reliable: roic <= ROIC_RELIABLE_MAX };
}

function estimateEquity(fundamentals: Fundamentals): number | null {
  const debt = finiteOrNull(fundamentals.totalDebt);
  const debtToEquityPct = finiteOrNull(fundamentals.debtToEquity);
  if (debt !== null && debtToEquityPct !== null && debtToEquityPct > 0) {
    return (debt * 100) / debtToEquityPct;
  }
  const marketCap = finiteOrNull(fundamentals.marketCap);
  const priceToBook = finiteOrNull(fundamentals.priceToBook);
  if (marketCap === null || priceToBook === null || priceToBook <= 0) return null;
  return marketCap / priceToBook;
}
