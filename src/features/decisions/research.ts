import { ownValue } from "../../core/format/ownValue";
import { fetchQuotes, fetchTickerInfo } from "../../core/market/marketData";
import type { InstrumentType } from "../../core/portfolio/records";
import { CRYPTO_SECTOR_ID, isCryptoAsset } from "../../core/reference/cryptos";
import { isMetalTicker } from "../../core/reference/metals";
import { assetClassOf, UNCATEGORIZED_SECTOR_ID } from "../../core/reference/sectors";
import {
  type ResearchedInstrument,
  syntheticPositionFromQuote,
  syntheticPositionWithoutQuote,
} from "../../core/valuation/researchPositions";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { instrumentResearchStore, openInstrumentResearch } from "../requests/openers";

function sectorOrUndefined(sector: string | undefined): string | undefined {
  return sector && sector !== UNCATEGORIZED_SECTOR_ID ? sector : undefined;
}

/** What an instrument is, as far as its ticker, its sector and a search tell. */
export function instrumentTypeOf({
  ticker,
  secteur,
  type,
}: {
  ticker: string;
  secteur?: string | undefined;
  type?: string | null | undefined;
}): InstrumentType {
  if (isMetalTicker(ticker)) return "METAL";
  const isCrypto = type === "CRYPTO" || secteur === CRYPTO_SECTOR_ID || isCryptoAsset({ ticker });
  if (isCrypto) return "CRYPTO";
  return type === "ETF" || assetClassOf({ secteur }) === "etf" ? "ETF" : "ACTION";
}

/** The record of an instrument at today's price; none when nobody quotes it. Raises when nobody answers. */
export async function lookUpInstrument(
  instrument: ResearchedInstrument,
): Promise<ValuedPosition | undefined> {
  const { ticker, nom } = instrument;
  const [{ quotes, fxRates }, info] = await Promise.all([
    fetchQuotes([ticker]),
    fetchTickerInfo(ticker).catch(() => undefined),
  ]);
  const quote = ownValue(quotes, ticker);
  if (!quote) return undefined;
  const secteur = sectorOrUndefined(info?.secteur) ?? sectorOrUndefined(instrument.secteur);
  const named = info?.type === "ETF" ? "ETF" : instrument.type;
  const type = instrumentTypeOf({ ticker, secteur, type: named });
  return syntheticPositionFromQuote({ ticker, nom, quote, fxRates, secteur, type });
}

/** Shows at once what is known of it, and its price when that has come. */
export async function researchInstrument(instrument: ResearchedInstrument): Promise<void> {
  const known = syntheticPositionWithoutQuote(instrument);
  openInstrumentResearch(known);
  const priced = await lookUpInstrument(instrument).catch(() => undefined);
  // Closed meanwhile, or another one was opened: a late answer changes nothing.
  const isStillShown = instrumentResearchStore.getState().shown?.instrument === known;
  if (priced && isStillShown) openInstrumentResearch(priced);
}
