import { isSameSecurity } from "../reference/securities";
import { hasShares, isSameLine, withIdAmong } from "./lines";
import type { Position } from "./records";
import { withSaid } from "./saidOfLine";
import { dayOfLine } from "./typedFigures";

function canJoin(held: Position, bought: Position): boolean {
  const isValuedByHand = held.valorisationManuelle || bought.valorisationManuelle;
  const nameOf = (line: Position) => ({ ...line, name: line.nom });
  const isSame = isSameSecurity(nameOf(held), nameOf(bought)); // "ML" may be either of two
  return !isValuedByHand && held.devise === bought.devise && isSame;
}

function joined(held: Position, bought: Position): Position {
  if (!hasShares(held)) return { ...held, ...bought };
  const line = { ...bought, ...held, stopLoss: held.stopLoss ?? bought.stopLoss };
  if (!hasShares(bought)) return line;
  const { quantite: parts, prixRevient: prixPart } = bought;
  return withSaid(line, {
    date: dayOfLine(bought),
    montant: parts * prixPart,
    parts,
    prixPart,
  });
}

/**
 * The lines with one that was bought. Shares of a security that the account holds by hand join
 * its line; where the journal has their purchase the line brings its words alone.
 */
export function withPurchase(lines: readonly Position[], bought: Position): Position[] {
  const held = lines.find((line) => !line.id && isSameLine(line, bought));
  if (!held || !(!hasShares(bought) || !hasShares(held) || canJoin(held, bought))) {
    return [...lines, withIdAmong(lines, bought)];
  }
  const line = joined(held, bought);
  return lines.map((other) => (other === held ? line : other));
}
