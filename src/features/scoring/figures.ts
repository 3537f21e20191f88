import type { Fundamentals } from "../../core/market/fundamentals";
import type { Position } from "../../core/portfolio/records";

/** A position, with its quote's figures where it has one. */
export type QuotedPosition = Position & {
  coursActuel?: number | undefined;
  /** False when `coursActuel` is only what the line has cost. */
  quoteDisponible?: boolean | undefined;
  marketCap?: number | undefined;
};

declare const debtAsRatio: unique symbol;

/** Debt to equity is a ratio here: 1.5 where the finance data say 150. */
export type RatioFundamentals = Fundamentals & { readonly [debtAsRatio]: true };

/** The maturity score and the risk verdict grade ratios; everything else reads the record as it is. */
export function withDebtRatio(fundamentals: Fundamentals | null | undefined) {
  if (!fundamentals) return null;
  const percent = finiteOrNull(fundamentals.debtToEquity);
  const debtToEquity = percent === null ? null : percent / 100;
  return { ...fundamentals, debtToEquity } as RatioFundamentals;
}

export function finiteOrNull(value: number | null | undefined): number | null {
  return typeof value === "number" && Number.isFinite(value) ? value : null;
}

/** Sums and quotients such as 2 × (1.8 − 2) miss the bound that they stand for by a hair. */
export function withoutRoundingNoise(value: number): number {
  return Math.round(value * 1e9) / 1e9;
}

export function priceOf(position: QuotedPosition): number | null {
  const { coursActuel, prixRevient, quoteDisponible } = position;
  if (quoteDisponible === false) return null;
  const price = finiteOrNull(coursActuel ?? prixRevient);
  return price !== null && price > 0 ? price : null;
}

/** How long the cash lasts at the current loss; null for a company that makes none. */
export function cashRunwayMonths(fundamentals: Fundamentals | null | undefined): number | null {
  const cash = finiteOrNull(fundamentals?.totalCash);
  const ebitda = finiteOrNull(fundamentals?.ebitda);
  if (cash === null || cash < 0 || ebitda === null || ebitda >= 0) return null;
  return (cash * 12) / -ebitda;
}

/** Change of the shares outstanding over the latest year, in percent. */
export function yearlyDilutionPct(fundamentals: Fundamentals | null | undefined): number | null {
  const [newest, previous] = (fundamentals?.sharesOutstandingHistory ?? []).map(finiteOrNull);
  if (newest === null || newest === undefined || !previous || previous < 0) return null;
  return ((newest - previous) * 100) / previous;
}
