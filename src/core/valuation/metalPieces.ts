import { formatQuantity, roundCents, sum } from "../format/numbers";
import type { JournalPosition } from "../journal/engine";
import { isTrade } from "../journal/families";
import { hasShares } from "../portfolio/lines/lines";
import type { Position } from "../portfolio/records";
import { isOwnLabel, piecesLabel, sizeOfPiece } from "../reference/metalPresets";

/** Grams of each coin or bar, by its preset; "" for what is counted in grams. */
function gramsByKind({ entries }: JournalPosition, lines: readonly Position[]) {
  const kinds = new Map<string, number>();
  const add = (kind = "", grams: number) => kinds.set(kind, (kinds.get(kind) ?? 0) + grams);
  for (const { metalUnit, quantite } of lines) add(metalUnit?.presetId, quantite);
  for (const entry of entries) {
    if (!isTrade(entry) || entry.opening) continue;
    add(entry.metalPreset, entry.type === "BUY" ? entry.quantity : -entry.quantity);
  }
  return kinds;
}

/** Less than any coin: what is stored of them is rounded. */
const isNothing = (grams: number) => Math.abs(grams) < 0.01;

/**
 * The journal counts all the gold of an account as one. What is kept in coins and bars is called by how many
 * are left.
 */
export function piecesLeft(
  holding: JournalPosition,
  lines: readonly Position[],
): Pick<Position, "libelle" | "metalUnit"> {
  const typed = lines.filter(hasShares);
  const [only, another] = typed.length > 0 ? typed : lines;
  const ownLabel = !another && isOwnLabel(only?.libelle) ? only?.libelle : undefined;
  const kinds = gramsByKind(holding, typed);
  const pieces = [...kinds.keys()].filter((kind) => kind !== "");
  const [presetId, otherKind] = pieces;
  if (presetId && !otherKind && (kinds.get("") ?? 0) <= 0) {
    const count = roundCents(holding.quantity / sizeOfPiece(presetId));
    const libelle = ownLabel ?? piecesLabel(presetId, count);
    return { libelle, metalUnit: { presetId, count } };
  }
  if (ownLabel) return { libelle: ownLabel };
  const grams = [...kinds.values()];
  // What was bought before the lines were typed is part of them: nobody knows how much of each is left.
  const isKnown = isNothing(sum(grams) - holding.quantity) && !grams.some((left) => left < -0.01);
  const left =
    isKnown && pieces.length > 0 ? [...kinds].filter(([, held]) => !isNothing(held)) : [];
  const names = left.map(([kind, held]) =>
    kind ? piecesLabel(kind, held / sizeOfPiece(kind)) : `${formatQuantity(held)} g`,
  );
  return names.length > 0 ? { libelle: names.join(" + ") } : {};
}
