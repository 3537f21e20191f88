import type { Fundamentals } from "../core/market/fundamentals";
import type { QuotedPosition } from "../features/scoring/figures";

export function share(fields: Partial<QuotedPosition> = {}): QuotedPosition {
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

/** A record in which only the given figures are known. */
export function company(figures: Partial<Fundamentals>): Fundamentals {
  return figures as Fundamentals;
}
