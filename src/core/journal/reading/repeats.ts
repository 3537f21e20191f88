import { signedAmountEur } from "../engine";
import { isSplit } from "../families";
import { mayBeOneRow } from "../rowOrigin";
import type { ToldSecurity } from "./securityNames";
import { dayOfEntry } from "./told";

/** The first importers told the rank of equal rows in the entry's id alone. */
const RANK = /#dup(\d+)$/;

/**
 * Two files may name a security in ways of their own, so that the same row was taken twice. Once
 * they are known to be one security the row counts once; two equal rows of one file are two.
 */
export function withoutRepeats(entries: readonly ToldSecurity[]): readonly ToldSecurity[] {
  const [first] = entries;
  if (!first || entries.every((entry) => isWrittenAlike(entry, first))) return entries;
  const known = new Map<string, ToldSecurity[]>();
  const kept = entries.filter((entry) => {
    if (entry.source !== "broker_import" || entry.userEdited) return true;
    const cents = Math.round(signedAmountEur(entry) * 100);
    const rank = entry.rank ?? RANK.exec(entry.id)?.[1] ?? 1;
    const figures = [entry.type, dayOfEntry(entry), sizeOf(entry), cents, rank];
    const key = [...figures, entry.timesTakenBack].join("|");
    const alike = known.get(key) ?? [];
    const isRepeat = alike.some((other) => isTold(other, entry));
    if (!isRepeat) known.set(key, [...alike, entry]);
    return !isRepeat;
  });
  return kept.length === entries.length ? entries : kept;
}

/** One file may tell how many shares a split made, and the other that there was one. */
function sizeOf(entry: ToldSecurity): string | number | undefined {
  if (!isSplit(entry)) return "quantity" in entry ? entry.quantity : undefined;
  const { ratio, addedShares } = entry;
  return [ratio?.from, ratio?.to, addedShares].join(":");
}

/** By the words alone: that they are one security is known already. */
const isWrittenAlike = (one: ToldSecurity, other: ToldSecurity) =>
  one.ticker === other.ticker && one.isin === other.isin;

/** Rows of one name were compared when they were imported: if both are here, they are two operations. */
const isTold = (known: ToldSecurity, entry: ToldSecurity) =>
  !isWrittenAlike(known, entry) && mayBeOneRow(known, entry);
