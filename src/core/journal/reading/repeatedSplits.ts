import { isSplit } from "../families";
import type { SplitEntry } from "../records";
import type { ToldSecurity } from "./securityNames";
import { dayOfEntry, isToldByBroker, tellerOf } from "./told";

type ToldSplit = ToldSecurity & SplitEntry;

const FORTNIGHT_MS = 14 * 86_400_000;

const distance = (day: string, other: string) => Math.abs(Date.parse(day) - Date.parse(other));
const isApart = (day: string, other: string) => distance(day, other) > FORTNIGHT_MS;

const centsOf = ({ amountEur = 0 }: ToldSplit) => Math.round(amountEur * 100);

/** The ratio, and the day that the market gives it. That of a split weeks away was a guess. */
function ratioOf(entry: ToldSplit): Pick<SplitEntry, "ratio" | "splitDay"> {
  const { ratio, splitDay } = entry;
  const isGuess = splitDay && isApart(splitDay, dayOfEntry(entry));
  return isGuess ? {} : { ...(ratio && { ratio }), ...(splitDay && { splitDay }) };
}

/** How much an entry says of the size of a split. */
function knowledgeOf(entry: ToldSplit): number {
  const { ratio, splitDay } = ratioOf(entry);
  return (
    (entry.isOfShares ? 5 : 0) + (ratio ? 2 : 0) + (splitDay ? 2 : 0) + (entry.addedShares ? 1 : 0)
  );
}

/** 25 shares have become 2 where ten become one: the rest was paid out. */
function isOneRatio(one: ToldSplit, other: ToldSplit): boolean {
  const [a, b] = [ratioOf(one).ratio, ratioOf(other).ratio];
  if (!a || !b) return true;
  const isRounded = (shares: typeof a, { from, to }: typeof a) =>
    Math.abs((shares.from * to) / from - shares.to) < 1;
  return (
    a.from * b.to === b.from * a.to ||
    (one.isOfShares === true && isRounded(a, b)) ||
    (other.isOfShares === true && isRounded(b, a))
  );
}

/**
 * Whether two entries may tell one split. Each teller has a day of his own for it, but tells it once:
 * two equal splits of one broker within a fortnight are real. Only the market's day makes them one, or
 * that he books it again, with the cash for fractions of shares or without its size.
 */
export function mayBeOneSplit(one: ToldSplit, other: ToldSplit): boolean {
  if (isApart(dayOfEntry(one), dayOfEntry(other))) return false;
  const [a, b] = [ratioOf(one), ratioOf(other)];
  if (a.splitDay && b.splitDay) return a.splitDay === b.splitDay;
  if (!isOneRatio(one, other)) return false;
  if (tellerOf(one) !== tellerOf(other)) return true;
  const isPaidLater = (centsOf(one) === 0) !== (centsOf(other) === 0);
  // He has a short file that tells no size, which then is the market's, and a long one with the shares.
  const isInBothFiles = Boolean(one.isOfShares ? b.splitDay : other.isOfShares && a.splitDay);
  const isOfUnknownSize = [one, other].some((entry) => !ratioOf(entry).ratio && !entry.addedShares);
  return isPaidLater || isInBothFiles || isOfUnknownSize;
}

/** Shares that brokers have added add up, as long as nobody knows the ratio. */
const isToldBy = (telling: readonly ToldSplit[], entry: ToldSplit) =>
  telling.every((one) => mayBeOneSplit(one, entry)) &&
  telling.some((one) => ratioOf(one).ratio || tellerOf(one) === tellerOf(entry));

/** All that is told of each split, the one that says most of its size first. */
function tellingsOf(splits: readonly ToldSplit[]): ToldSplit[][] {
  const tellings: ToldSplit[][] = [];
  for (const entry of splits.toSorted((a, b) => knowledgeOf(b) - knowledgeOf(a))) {
    const distanceTo = ([first = entry]: readonly ToldSplit[]) =>
      distance(dayOfEntry(first), dayOfEntry(entry));
    const [nearest] = tellings
      .filter((telling) => isToldBy(telling, entry))
      .sort((a, b) => distanceTo(a) - distanceTo(b));
    if (nearest) nearest.push(entry);
    else tellings.push([entry]);
  }
  return tellings;
}

/** The cash for fractions of shares alone. */
function cashOf({ addedShares: _, isBonusIssue: __, splitDay: ___, ...entry }: ToldSplit) {
  return { ...entry, ratio: { from: 1, to: 1 } };
}

type Meanings = Map<ToldSecurity, ToldSecurity | undefined>;

/** The broker knows the day, and whoever knows it the size. */
function readSplit(telling: readonly ToldSplit[], meanings: Meanings): void {
  const [best] = telling;
  const counted = telling.find(isToldByBroker) ?? best;
  if (!best || !counted) return;
  if (counted !== best) meanings.set(counted, { ...counted, ...ratioOf(best) });
  const paid = new Set([`${tellerOf(counted)}|${centsOf(counted)}`]);
  for (const entry of telling) {
    const cash = `${tellerOf(entry)}|${centsOf(entry)}`;
    if (entry === counted) continue;
    meanings.set(entry, centsOf(entry) === 0 || paid.has(cash) ? undefined : cashOf(entry));
    paid.add(cash);
  }
}

/** A company gives away a part of itself: the shares of it stay as many as they were. */
const isSpinoff = ({ ratio }: SplitEntry) => ratio !== undefined && ratio.from === ratio.to;

/**
 * What is meant by the entries of a split that several of them tell: nothing where one adds nothing.
 * Each broker of an account books it for his own shares, and the user may enter it too.
 */
export function readRepeatedSplits(
  entries: readonly ToldSecurity[],
): ReadonlyMap<ToldSecurity, ToldSecurity | undefined> {
  const meanings: Meanings = new Map();
  const splits = entries.filter((entry): entry is ToldSplit => isSplit(entry) && !isSpinoff(entry));
  if (splits.length < 2) return meanings;
  for (const telling of tellingsOf(splits)) readSplit(telling, meanings);
  return meanings;
}
