import { latestDay } from "../../format/calendar";
import { groupBy } from "../../format/groupBy";
import { sum } from "../../format/numbers";
import { isMerger } from "../families";
import type { MergerEntry } from "../records";
import { sharesAfter, sharesBefore } from "../sharesBefore";
import { type RowMeanings, withMeanings } from "./rowMeanings";
import type { Security, ToldSecurity } from "./securityNames";
import { dayOfEntry } from "./told";

/*
 * Some files tell of an exchange that so many shares became so many, but not which of them were there
 * before: that stands in another file, or the user has typed it.
 */

interface Side {
  security: Security;
  entry: ToldSecurity & MergerEntry;
}

const isOf = (quantity: number, { entry }: Side) =>
  Math.abs(quantity - Math.abs(entry.quantity ?? 0)) < 1e-6;

/** By all that is told of the days before, and by what was typed last of them. */
function heldBefore({ security, entry }: Side, decided: RowMeanings): number {
  const day = dayOfEntry(entry);
  const typed = security.typed.filter((line) => line.day < day);
  const typedOn = latestDay(typed.map((line) => line.day)) ?? "";
  const { told } = withMeanings(security, decided);
  const since = told.filter((other) => dayOfEntry(other) < day && dayOfEntry(other) > typedOn);
  return sum(typed.map(({ quantity }) => quantity)) + sharesAfter(since).quantity;
}

/** By what was typed after it. */
function heldAfter({ security, entry }: Side): number {
  const day = dayOfEntry(entry);
  const typed = security.typed.filter((line) => line.day >= day);
  const typedOn = latestDay(typed.map((line) => line.day));
  if (typedOn === undefined) return 0;
  const quantity = sum(typed.map((line) => line.quantity));
  const since = security.told.filter(
    (other) => dayOfEntry(other) > day && dayOfEntry(other) <= typedOn,
  );
  return sharesBefore({ quantity, costEur: 0 }, since).quantity;
}

/** The only one of two that fits. */
function onlyOne(sides: readonly Side[], fits: (side: Side) => boolean): Side | undefined {
  const [found, ...others] = sides.filter(fits);
  return others.length === 0 ? found : undefined;
}

function findDeparture(sides: readonly Side[], decided: RowMeanings): Side | undefined {
  const other = (side: Side | undefined) => side && sides.find((one) => one !== side);
  const isHeld = (side: Side) => heldBefore(side, decided) > 1e-6;
  return (
    // The user has said it.
    onlyOne(sides, ({ entry }) => (entry.quantity ?? 0) < 0) ??
    // Files may lack purchases, but who types what he holds knows all of it.
    other(onlyOne(sides, (side) => isOf(heldAfter(side), side))) ??
    onlyOne(sides, (side) => isOf(heldBefore(side, decided), side)) ??
    onlyOne(sides, isHeld)
  );
}

/** What the rows of such exchanges mean, oldest first: a later one may be of the shares that came. */
export function readExchangedSides(securities: readonly Security[]): RowMeanings {
  const decided = new Map<ToldSecurity, readonly ToldSecurity[]>();
  const open = securities.flatMap((security) =>
    security.told
      .filter(isMerger)
      .filter(({ isSideUntold }) => isSideUntold)
      .map((entry): Side => ({ security, entry })),
  );
  open.sort((a, b) => (dayOfEntry(a.entry) < dayOfEntry(b.entry) ? -1 : 1));
  for (const sides of groupBy(open, ({ entry }) => entry.brokerCorporateActionId).values()) {
    const went = sides.length === 2 ? findDeparture(sides, decided) : undefined;
    for (const side of sides) {
      const { entry } = side;
      const quantity = Math.abs(entry.quantity ?? 0) * (side === went ? -1 : 1);
      const meaning = went ? { ...entry, quantity } : { ...entry, quantity: 0, doubt: "side" };
      decided.set(entry, [meaning as ToldSecurity]);
    }
  }
  return decided;
}
