/*
 * Turns a researched instrument into a valued position, so that it can be shown like a held one.
 * Both functions start from the same empty line, pass it through valuePosition and mark the result
 * with horsPortefeuille.
 */
import type { FxRates, Quote } from "../market/records";
import type { InstrumentType } from "../portfolio/records";
import { type ValuedPosition, valuePosition } from "./valuation";

/** What is known of an instrument before its price. */
export interface ResearchedInstrument {
  ticker: string;
  nom: string;
  secteur?: string | undefined;
  type?: InstrumentType | undefined;
}

function emptyLine({ ticker, nom, secteur, type = "ACTION" }: ResearchedInstrument) {
  return {
    ticker,
    nom,
    type,
    ...(secteur && { secteur }),
    quantite: 0,
    stopLoss: null,
    compte: "CTO" as const,
  };
}

/** An instrument that isn't held, in the shape of a position: never stored, worth nothing. */
export function syntheticPositionFromQuote({
  quote,
  fxRates,
  ...instrument
}: ResearchedInstrument & { quote: Quote; fxRates?: FxRates | null | undefined }): ValuedPosition {
  const { prix: prixRevient, devise } = quote;
  // The cost is the quoted price in the quote's own currency, so the line shows neither gain nor
  // loss.
  const line = { ...emptyLine(instrument), prixRevient, devise };
  return { ...valuePosition(line, quote, fxRates ?? null), horsPortefeuille: true };
}

export function syntheticPositionWithoutQuote(instrument: ResearchedInstrument): ValuedPosition {
  const line = { ...emptyLine(instrument), prixRevient: 0, devise: "EUR" };
  const unpriced = valuePosition(line, undefined, null);
  // valuePosition dates an unquoted line with the current time; the empty string keeps a price of
  // 0 from looking fresh.
  return { ...unpriced, lastUpdate: "", horsPortefeuille: true };
}
