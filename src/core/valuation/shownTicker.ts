import { isIsin } from "../reference/tickerKinds";
import type { EffectivePosition } from "./effectivePositions";

type Named = Pick<EffectivePosition, "ticker" | "nom" | "marketSymbol">;

/** What lists and headings call a security: a bare ISIN tells people nothing. */
export function shownTicker({ ticker, nom, marketSymbol }: Named): string {
  return marketSymbol ?? ((isIsin(ticker) && nom) || ticker);
}
