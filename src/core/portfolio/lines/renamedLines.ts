import { foldText } from "../../format/text";
import { isinOf } from "../../reference/securities";
import { isManualTicker } from "../../reference/tickerKinds";
import type { Position } from "../records";
import { positionKey } from "./lines";
import { matchSnapshot, type SnapshotLine } from "./snapshotImport";

/*
 * People call the funds of a contract otherwise than their insurer does: "Fonds euros" is his "Fonds
 * Euro Nouvelle Génération". Nothing but the names could tell, so the user is asked.
 */

/** A line that the user typed, and that a list of positions doesn't name. */
export interface UnnamedLine {
  stored: Position;
  /** What it may be called there. */
  candidates: readonly SnapshotLine[];
  /** The one that counts as the same, unless the user chooses another one, or none. */
  same: SnapshotLine | undefined;
}

/** By the keys of the typed lines: the ticker that their position has in the file, or nothing for none. */
export type SameLines = ReadonlyMap<string, string>;

const wordsOf = (name: string) =>
  new Set(
    foldText(name.replaceAll("€", " euro "))
      .split(/[^a-z0-9]+/)
      .map((word) => word.replace(/[sx]$/, ""))
      .filter(Boolean),
  );

/** How much of the typed name the file says. */
function likeness({ nom, libelle }: Position, { line }: SnapshotLine): number {
  const typed = wordsOf(libelle || nom);
  // Most insurers give theirs a name of its own.
  const kind = line.secteur === "fonds_euro" ? " fonds euro" : "";
  const listed = wordsOf(line.nom + kind);
  return [...typed].filter((word) => listed.has(word)).length / (typed.size || 1);
}

const worthOf = ({ quantite, coursManuel = 0 }: Position) => quantite * coursManuel;

function likeliest(stored: Position, candidates: readonly SnapshotLine[]) {
  const distance = ({ line }: SnapshotLine) => Math.abs(worthOf(line) - worthOf(stored));
  return candidates
    .filter((candidate) => likeness(stored, candidate) > 0.5)
    .toSorted((a, b) => likeness(stored, b) - likeness(stored, a) || distance(a) - distance(b))[0];
}

/** What the account's typed lines are in the file, as far as their names leave it open. */
export function findUnnamed(
  held: readonly Position[],
  snapshot: readonly SnapshotLine[],
  chosen: SameLines = new Map(),
): UnnamedLine[] {
  const { updates, news } = matchSnapshot(held, snapshot);
  const open = held.filter((line) => isManualTicker(line.ticker) && !updates.has(line));
  const taken = new Set(open.map((line) => chosen.get(positionKey(line))));
  const left = new Set(news);
  return open.flatMap((stored): UnnamedLine[] => {
    const isin = isinOf(stored);
    const candidates = news.filter(({ line }) => !isin || !isinOf(line) || isinOf(line) === isin);
    if (candidates.length === 0) return [];
    const choice = chosen.get(positionKey(stored));
    const free = candidates.filter((one) => left.has(one));
    const same =
      choice === undefined
        ? likeliest(
            stored,
            free.filter(({ given }) => !taken.has(given.ticker)),
          )
        : free.find(({ given }) => given.ticker === choice);
    if (same) left.delete(same);
    return [{ stored, candidates, same }];
  });
}

/** The list with the lines whose place its positions take. */
export function withSameLines(
  snapshot: readonly SnapshotLine[],
  unnamed: readonly UnnamedLine[],
): readonly SnapshotLine[] {
  return snapshot.map((one) => {
    const found = unnamed.find(({ same }) => same === one);
    return found ? { ...one, sameAs: positionKey(found.stored) } : one;
  });
}
