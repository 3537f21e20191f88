import { formatQuantity } from "../../../core/format/numbers";
import type { Position } from "../../../core/portfolio/records";
import { i18n } from "../../../i18n/i18n";

/** What happens to a line whose place an imported one takes. */
export function replacedLineText({ nom, quantite }: Position, quantity: string): string {
  const held = formatQuantity(quantite);
  const text = `imageImport.replacesLine${held === quantity ? "Alike" : ""}`;
  return i18n.t(text, { name: nom, held, quantity });
}
