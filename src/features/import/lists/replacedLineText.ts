/*
 * Picks the sentence for a replaced line: it keeps its figure, takes a new value, or changes its
 * number of shares.
 */
import { formatCurrency, formatQuantity } from "../../../core/format/numbers";
import { isOneSum } from "../../../core/portfolio/lines/playSaid";
import type { Position } from "../../../core/portfolio/records";
import { i18n } from "../../../i18n/i18n";
import { isKept, type ReplacedLine } from "./forecastList";

/** What happens to a line whose place an imported one takes. */
export function replacedLineText(replaced: ReplacedLine): string {
  const { stored, line, listed } = replaced;
  const isSum = isOneSum(line);
  // The new line alone decides whether values or shares are shown, so the three figures are of one
  // kind.
  const figureOf = ({ quantite, coursManuel, devise }: Position) =>
    isSum ? formatCurrency(coursManuel, devise) : formatQuantity(quantite);
  const [held, quantity] = [figureOf(stored), figureOf(line)];
  const values = { name: stored.nom, held, quantity, value: quantity, listed: figureOf(listed) };
  if (isKept(replaced)) return i18n.t("txDialogs.importBroker.snapshot.kept", values);
  if (isSum) return i18n.t("txDialogs.importBroker.snapshot.newValue", values);
  // Formatted texts are compared, so a difference too small to be shown reads as alike.
  return i18n.t(`imageImport.replacesLine${held === quantity ? "Alike" : ""}`, values);
}
