import { isIsin, isManualTicker } from "../reference/tickerKinds";
import type { EffectivePosition } from "./effectivePositions";

type Named = Pick<EffectivePosition, "ticker" | "nom" | "marketSymbol">;

/** What lists and headings call a security: a bare ISIN, or one made up for a fund, tells people nothing. */
export function shownTicker({ ticker, nom, marketSymbol }: Named): string {
  const isTelling = !isIsin(ticker) && !isManualTicker(ticker);
  return marketSymbol ?? (isTelling ? ticker : nom || ticker);
}
