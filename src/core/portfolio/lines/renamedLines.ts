import { foldText } from "../../format/text";
import { hasOtherIsin, plainName } from "../../reference/securities";
import { isManualTicker } from "../../reference/tickerKinds";
import type { Position } from "../records";
import { positionKey } from "./lines";
import { matchSnapshot, type SnapshotLine } from "./snapshotImport";

/*
 * People call the funds of a contract otherwise than their insurer does: "Fonds euros" is his "Fonds
 * Euro Nouvelle Génération". And a picture may be read with another symbol each month. Nothing but the
 * names could tell, so the user is asked.
 */

/** A line of the account that a list of positions doesn't name. */
export interface UnnamedLine {
  stored: Position;
  /** What it may be called there. */
  candidates: readonly SnapshotLine[];
  /** The one that counts as the same, unless the user chooses another one, or none. */
  same: SnapshotLine | undefined;
}

/** By the keys of the lines: the ticker that their position has in the file, or nothing for none. */
export type SameLines = ReadonlyMap<string, string>;

const wordsOf = (name: string) =>
  new Set(
    foldText(name.replaceAll("€", " euro "))
      .split(/[^a-z0-9]+/)
      .map((word) => word.replace(/[sx]$/, ""))
      .filter(Boolean),
  );

const shareOf = (words: ReadonlySet<string>, others: ReadonlySet<string>) =>
  [...words].filter((word) => others.has(word)).length / (words.size || 1);

/** "LVMH" is a part of "LVMH Moët Hennessy", and "Total" of "TotalEnergies". */
export function isPartOfOther(name: string, other: string): boolean {
  const [short = "", long = ""] = [plainName(name), plainName(other)].toSorted(
    (a, b) => a.length - b.length,
  );
  return short === long ? short !== "" : short.length > 2 && long.includes(short);
}

/** How much of its name the file says. */
function likeness({ ticker, nom, libelle }: Position, { line }: SnapshotLine): number {
  const typed = wordsOf(libelle || nom);
  if (!isManualTicker(ticker)) {
    const listed = wordsOf(line.nom);
    if (isPartOfOther(nom, line.nom)) return 1;
    return Math.max(shareOf(typed, listed), shareOf(listed, typed));
  }
  // Most insurers give theirs a name of its own.
  const kind = line.secteur === "fonds_euro" ? " fonds euro" : "";
  return shareOf(typed, wordsOf(line.nom + kind));
}

/** A symbol tells securities apart: what is called quite otherwise is no question. */
function mayBe(stored: Position, candidate: SnapshotLine): boolean {
  if (hasOtherIsin(stored, candidate.line)) return false;
  return isManualTicker(stored.ticker) || likeness(stored, candidate) > 0.5;
}

/**
 * Whether the names alone propose it: "MSCI World" and "MSCI Europe" have two symbols for a reason. A fund in
 * euros keeps none of its own when the insurer renames it, and beside the new one its money would count twice.
 */
function isProposed(stored: Position, candidate: SnapshotLine): boolean {
  if (stored.secteur === "fonds_euro" && candidate.line.secteur === "fonds_euro") return true;
  const found = likeness(stored, candidate);
  return isManualTicker(stored.ticker) ? found > 0.5 : found === 1;
}

const worthOf = ({ quantite, coursManuel = 0 }: Position) => quantite * coursManuel;

function likeliest(stored: Position, candidates: readonly SnapshotLine[]) {
  const distance = ({ line }: SnapshotLine) => Math.abs(worthOf(line) - worthOf(stored));
  return candidates
    .filter((candidate) => isProposed(stored, candidate))
    .toSorted((a, b) => likeness(stored, b) - likeness(stored, a) || distance(a) - distance(b))[0];
}

/** What the account's lines are in the file, as far as their names leave it open. */
export function findUnnamed(
  held: readonly Position[],
  snapshot: readonly SnapshotLine[],
  chosen: SameLines = new Map(),
): UnnamedLine[] {
  const { updates, news } = matchSnapshot(held, snapshot);
  const open = held.filter((line) => line.type !== "METAL" && !updates.has(line));
  const taken = new Set(open.map((line) => chosen.get(positionKey(line))));
  const left = new Set(news);
  return open.flatMap((stored): UnnamedLine[] => {
    const candidates = news.filter((candidate) => mayBe(stored, candidate));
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
