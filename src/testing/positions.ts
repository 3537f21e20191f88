import type { Position } from "../core/portfolio/records";
import type { ValuedPosition } from "../core/valuation/valuation";

/** Ten shares of TotalEnergies in a PEA, but for what a case is about. */
export function position(fields: Partial<Position> = {}): Position {
  return {
    ticker: "TTE.PA",
    nom: "TotalEnergies",
    quantite: 10,
    prixRevient: 50,
    stopLoss: null,
    devise: "EUR",
    type: "ACTION",
    compte: "PEA",
    ...fields,
  };
}

/** The same with a price of 60 €. What a case changes isn't reckoned again into the other figures. */
export function valuedPosition(fields: Partial<ValuedPosition> = {}): ValuedPosition {
  return {
    ...position(),
    coursActuel: 60,
    coursActuelDevise: "EUR",
    coursActuelEUR: 60,
    quoteDisponible: true,
    valeurTotale: 600,
    valeurTotaleEUR: 600,
    plusValue: 100,
    plusValueEUR: 100,
    plusValuePct: 20,
    signal: "gain",
    lastUpdate: "",
    ...fields,
  };
}
