import type { InstrumentType } from "../../core/portfolio/records";
import { assetClassOf } from "../../core/reference/sectors";
import { isQuotableTicker } from "../../core/reference/tickerKinds";

interface Instrument {
  ticker: string;
  type: InstrumentType;
  secteur?: string | undefined;
  valorisationManuelle?: boolean | undefined;
}

/** What can be said of an instrument: a gram of gold has no balance sheet. */
export interface Concerns {
  /** The market gives it a price. */
  quotation: boolean;
  /** It publishes accounts, and analysts follow it. */
  company: boolean;
  fundProfile: boolean;
  analysis: boolean;
  sectorAnalysis: boolean;
}

/** `symbol` is what the market is asked for; an AI may have told that a share is a fund. */
export function concernsOf(
  instrument: Instrument,
  symbol: string,
  analysedClass?: "etf" | "action",
): Concerns {
  const hasPrice = isQuotableTicker(symbol, instrument.type);
  const isFund = assetClassOf(instrument) === "etf" || analysedClass === "etf";
  const isFollowed = instrument.valorisationManuelle !== true;
  return {
    quotation: hasPrice,
    company: isFollowed && hasPrice && !isFund && instrument.type === "ACTION",
    fundProfile: isFollowed && hasPrice && isFund,
    analysis: isFollowed,
    sectorAnalysis: isFollowed && !isFund,
  };
}
