import { groupBy } from "../../format/groupBy";
import { isMerger } from "../families";
import { compareInstants } from "../order";
import type { MergerEntry } from "../records";
import { findCancelled } from "./cancelledTrades";
import type { Security, ToldSecurity } from "./securityNames";
import { dayOfEntry, daysApart, tellerOf } from "./told";

/*
 * Shares that became others, or money. What went, what came and the money may each be told by a file
 * of its own, in any order: only here they meet.
 */

export type ToldMerger = ToldSecurity & MergerEntry;

interface Side {
  /** The ticker that its security is shown under. */
  ticker: string;
  entry: ToldMerger;
}

export interface Exchange {
  went: Side;
  came: Side | undefined;
  /** What was paid apart. */
  money: ToldMerger[];
}

export interface Exchanges {
  all: readonly Exchange[];
  /** Told by another row too, for which this one only brings money or nothing. */
  readings: ReadonlyMap<ToldSecurity, readonly ToldSecurity[]>;
}

/** A company may pay months after it has taken the shares. */
export const LONGEST_WAIT_DAYS = 120;

const centsOf = ({ amountEur = 0 }: MergerEntry) => Math.round(amountEur * 100);

const NONE: Exchanges = { all: [], readings: new Map() };

/**
 * Which rows belong together: what went and what came share the broker's name of the action, the oldest
 * first. A merger that names no number of shares happens once: another telling of it adds its money, if any.
 */
export function findExchanges(securities: readonly Security[]): Exchanges {
  const cancelled = securities
    .flatMap(({ told }) => findCancelled(told))
    .filter(([undone]) => isMerger(undone))
    .flat();
  const readings = new Map<ToldSecurity, readonly ToldSecurity[]>(
    cancelled.map((entry) => [entry, []]),
  );
  const sides = securities.flatMap(({ ticker, told }) =>
    told
      .filter(isMerger)
      .filter((entry) => !readings.has(entry) && !entry.doubt)
      .map((entry): Side => ({ ticker, entry })),
  );
  if (sides.length + readings.size === 0) return NONE;
  sides.sort((a, b) => compareInstants(a.entry.date, b.entry.date));
  const came = sides.filter(({ entry }) => (entry.quantity ?? 0) > 0);
  const money = sides.filter(({ entry }) => entry.quantity === 0);
  const all: Exchange[] = [];

  const comingBy = groupBy(came, ({ entry }) => entry.brokerCorporateActionId);
  comingBy.delete(undefined);
  const ofNumber = ({ entry }: Side) => entry.quantity !== undefined;
  /** Bought, or moved from another account. */
  const isAdding = (one: ToldSecurity) =>
    one.type === "BUY" || (one.type === "CORRECTION" && (one.quantity ?? 0) > 0);
  const isAddedBetween = ({ ticker, entry }: Side, later: ToldSecurity) =>
    securities
      .find((security) => security.ticker === ticker)
      ?.told.some((one) => isAdding(one) && one.date > entry.date && one.date < later.date);
  /** A merger takes all that are held: without others since, another row of it only pays for them. */
  const earlierOf = ({ entry, ticker }: Side) =>
    all.findLast(({ went }) => {
      if (went.ticker !== ticker) return false;
      const days = daysApart(went.entry, entry);
      if (days <= 14) return true;
      const isLater = dayOfEntry(entry) > dayOfEntry(went.entry);
      return isLater && days <= LONGEST_WAIT_DAYS && !isAddedBetween(went, entry);
    });
  const went = sides.filter(({ entry }) => entry.quantity === undefined || entry.quantity < 0);
  for (const side of [...went.filter(ofNumber), ...went.filter((one) => !ofNumber(one))]) {
    const { entry } = side;
    const came = comingBy.get(entry.brokerCorporateActionId)?.shift();
    const known = ofNumber(side) ? undefined : earlierOf(side);
    if (known) {
      const isTold = [known.went.entry, ...known.money].some(
        (one) => tellerOf(one) !== tellerOf(entry) && centsOf(one) === centsOf(entry),
      );
      const isNews = centsOf(entry) !== 0 && !isTold;
      readings.set(entry, isNews ? [{ ...entry, quantity: 0 }] : []);
      if (isNews) known.money.push(entry);
      if (came && known.came) readings.set(came.entry, []);
      known.came ??= came;
      continue;
    }
    all.push({ went: side, came, money: [] });
  }

  for (const { entry, ticker } of money) {
    const { brokerCorporateActionId: action } = entry;
    const isOfOther = ({ went }: Exchange) =>
      Number(action !== undefined && went.entry.brokerCorporateActionId !== action);
    const [nearest] = all
      .filter((one) => one.went.ticker === ticker || one.came?.ticker === ticker)
      .filter((one) => daysApart(one.went.entry, entry) <= LONGEST_WAIT_DAYS)
      .sort(
        (a, b) =>
          isOfOther(a) - isOfOther(b) ||
          daysApart(a.went.entry, entry) - daysApart(b.went.entry, entry),
      );
    if (nearest) nearest.money.push(entry);
    else readings.set(entry, [{ ...entry, doubt: "money" }]);
  }
  return { all, readings };
}
