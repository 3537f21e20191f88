import { isCorrection, isSplit } from "../families";
import { compareInstants } from "../order";
import type { SplitEntry } from "../records";
import { sharesAfter } from "../sharesBefore";
import type { ToldSecurity } from "./securityNames";
import { dayOfEntry, daysApart, isToldByBroker, tellerOf } from "./told";

/*
 * One teller knows a split, and another one the shares that came with it: a broker that books new shares
 * alone, or a user who enters them as a purchase that cost nothing.
 */

type ToldSplit = ToldSecurity & SplitEntry;

export const FORTNIGHT_DAYS = 14;

/** Came without money, or went so where there are less than none. */
function sharesAlone(entry: ToldSecurity): number {
  // Those of a broker came from another one. Of his own the user needn't say what they cost.
  if (entry.amountEur !== 0 || (entry.isCostUnknown && isToldByBroker(entry))) return 0;
  if (isCorrection(entry)) {
    const isTakenBack = entry.reason === "cancel" && isToldByBroker(entry);
    return isTakenBack ? 0 : (entry.quantity ?? 0);
  }
  return entry.type === "BUY" && !entry.isReceived ? entry.quantity : 0;
}

/** How many came or went, where somebody has counted them. */
const countedBy = ({ addedShares, isOfShares, ratio }: ToldSplit) =>
  addedShares ?? (isOfShares && ratio ? ratio.to - ratio.from : undefined);

/** Whether a split brings so many on any number of shares. Of a fraction most brokers give none. */
export function canBring(
  { from, to }: NonNullable<SplitEntry["ratio"]>,
  quantity: number,
): boolean {
  const perShare = to / from - 1;
  const fewest = Math.ceil(quantity / perShare - 1e-6);
  return !Number.isInteger(quantity) || Math.floor(fewest * perShare + 1e-6) === quantity;
}

/**
 * Shares that left may also lie at another broker now: only as many as the other teller has counted are
 * those of a split. Fewer than a split brings on what was held are another gift.
 */
function areOf(
  split: ToldSplit,
  shares: ToldSecurity,
  /** Asked for where the split is near: there may be thousands. */
  counted: () => readonly ToldSecurity[],
): boolean {
  if (tellerOf(split) === tellerOf(shares) || daysApart(split, shares) > FORTNIGHT_DAYS)
    return false;
  const quantity = sharesAlone(shares);
  const told = countedBy(split);
  if (told !== undefined) return Math.abs(quantity - told) < (quantity > 0 ? 1 : 1e-6);
  if (quantity < 0) return false;
  const { ratio } = split;
  if (!ratio) return split.type === "SPLIT";
  if (ratio.to <= ratio.from || !canBring(ratio, quantity)) return false;
  const days = [dayOfEntry(split), dayOfEntry(shares)];
  const others = counted().filter((entry) => entry !== split && entry !== shares);
  const held = days.map(
    (day) => sharesAfter(others.filter((entry) => dayOfEntry(entry) < day)).quantity,
  );
  return quantity > Math.min(...held) * (ratio.to / ratio.from - 1) - 1;
}

/** What is meant by splits and by shares that belong to one: nothing where the other entry tells it. */
export function readSharesOfSplits(
  entries: readonly ToldSecurity[],
): ReadonlyMap<ToldSecurity, ToldSecurity | undefined> {
  const meanings = new Map<ToldSecurity, ToldSecurity | undefined>();
  const splits = entries.filter((entry): entry is ToldSplit => isSplit(entry));
  if (splits.length === 0) return meanings;
  // An earlier split that counted twice would seem to bring more shares with the next one.
  const inTurn = entries.filter(sharesAlone).sort((a, b) => compareInstants(a.date, b.date));
  for (const shares of inTurn) {
    const counted = () => entries.filter((entry) => !meanings.has(entry) || meanings.get(entry));
    const [split] = splits
      .filter((one) => !meanings.has(one) && areOf(one, shares, counted))
      .sort((a, b) => daysApart(a, shares) - daysApart(b, shares));
    if (!split) continue;
    // The broker has counted them. Of a split of unknown size nobody else knows it.
    const isOfUser = !isToldByBroker(split);
    const isSized = split.ratio || split.addedShares;
    meanings.set(
      split,
      isOfUser ? undefined : isSized ? split : { ...split, addedShares: sharesAlone(shares) },
    );
    if (!isOfUser) meanings.set(shares, undefined);
  }
  return meanings;
}
