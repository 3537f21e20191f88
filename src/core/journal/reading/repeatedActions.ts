import { isCorporateAction, isSplit } from "../families";
import type { MergerEntry, SplitEntry } from "../records";
import type { ToldSecurity } from "./securityNames";
import { dayOfEntry } from "./told";

type Action = ToldSecurity & (MergerEntry | SplitEntry);

const FORTNIGHT_MS = 14 * 86_400_000;

const isNear = (one: Action, other: Action) =>
  Math.abs(Date.parse(dayOfEntry(one)) - Date.parse(dayOfEntry(other))) <= FORTNIGHT_MS;

const cashOf = ({ amountEur = 0 }: Action) => Math.round(amountEur * 100);

/** How much an entry says of the size of a split; the day comes from the market. */
function knowledgeOf(entry: Action): number {
  if (!isSplit(entry)) return 0;
  return (entry.ratio ? 2 : 0) + (entry.splitDay ? 2 : 0) + (entry.addedShares ? 1 : 0);
}

/**
 * Each broker of an account books a split of its own shares, and a merger in two steps. Two equal
 * splits within a fortnight can both be real: only the market's day, or one that says less than the
 * other, makes them one. A merger happens once, and its cash counts once.
 */
function isRepeated(known: Action, entry: Action): boolean {
  if (!isNear(known, entry)) return false;
  if (!isSplit(known) || !isSplit(entry)) {
    return known.type === entry.type && cashOf(known) === cashOf(entry);
  }
  if (known.splitDay && entry.splitDay) return known.splitDay === entry.splitDay;
  if (known.type !== entry.type && known.ratio && entry.ratio) return false;
  // A bonus issue of unknown size counts no shares, but its cash is nobody else's.
  if (entry.isBonusIssue && cashOf(entry) !== 0) return false;
  return known.ratio !== undefined && entry.ratio === undefined;
}

export function withoutRepeatedActions(entries: readonly ToldSecurity[]): readonly ToldSecurity[] {
  const actions = entries.filter((entry): entry is Action => isCorporateAction(entry));
  if (actions.length < 2) return entries;
  const kept: Action[] = [];
  const repeated = new Set<ToldSecurity>();
  for (const entry of actions.toSorted((a, b) => knowledgeOf(b) - knowledgeOf(a))) {
    if (kept.some((known) => isRepeated(known, entry))) repeated.add(entry);
    else kept.push(entry);
  }
  return repeated.size === 0 ? entries : entries.filter((entry) => !repeated.has(entry));
}
