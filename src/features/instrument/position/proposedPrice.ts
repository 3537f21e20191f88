import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { priceInLineCurrency, type ValuedPosition } from "../../../core/valuation/valuation";

/**
 * What a form proposes as the line's price. It is asked once, when the form opens: new quotes
 * must not replace what is being typed.
 */
export function proposedPrice(line: ValuedPosition): number | undefined {
  if (line.valorisationManuelle) return line.coursManuel;
  if (!line.quoteDisponible) return undefined;
  return priceInLineCurrency(line, portfolioStore.getState().fxRates);
}
