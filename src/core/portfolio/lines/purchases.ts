import { isSameSecurity } from "../../reference/securities";
import type { Position } from "../records";
import { dayOfLine, hasShares, isSameLine, nameOfLine, withIdAmong } from "./lines";
import { withSaid } from "./saidOfLine";

function canJoin(held: Position, bought: Position): boolean {
  const isValuedByHand = held.valorisationManuelle || bought.valorisationManuelle;
  const isSame = isSameSecurity(nameOfLine(held), nameOfLine(bought)); // "ML" may be either of two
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
 * The lines with one that was bought. More shares of a security that was typed join its line; where
 * the journal has their purchase the line brings its words alone.
 */
export function withPurchase(lines: readonly Position[], bought: Position): Position[] {
  const held = lines.find((line) => !line.id && isSameLine(line, bought));
  if (!held || !(!hasShares(bought) || !hasShares(held) || canJoin(held, bought))) {
    return [...lines, withIdAmong(lines, bought)];
  }
  const line = joined(held, bought);
  return lines.map((other) => (other === held ? line : other));
}
