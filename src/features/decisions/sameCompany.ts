import { foldText, normalizeTicker } from "../../core/format/text";
import type { Position } from "../../core/portfolio/records";

type NamedCompany = Pick<Position, "ticker" | "nom">;

const firstWord = (name: string) =>
  foldText(name)
    .split(/[^\p{L}\p{N}]+/u)
    .find(Boolean);

/** "AIR.DE" is the Airbus that one holds as "AIR.PA"; "SAN.MC" is a bank, and "SAN.PA" is not. */
export function isSameCompany(held: NamedCompany, other: NamedCompany): boolean {
  if (normalizeTicker(held.ticker) !== normalizeTicker(other.ticker)) return false;
  const isUnnamed = [held, other].some(({ nom, ticker }) => !nom || nom === ticker);
  return isUnnamed || firstWord(held.nom) === firstWord(other.nom);
}
