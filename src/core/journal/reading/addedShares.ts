import { addDays } from "../../format/calendar";
import { sum } from "../../format/numbers";
import { changesShares, type SecurityEntry } from "../families";
import { SHARE_TOLERANCE } from "../order";
import { isRounding } from "../sharesBefore";
import { DAYS_TYPED_APART, dayOfEntry, isToldByBroker } from "./told";
import type { AddedShares, TypedShares } from "./typedAccount";

/*
 * Shares that were added to typed ones come on top of them, unless a broker's file tells that purchase.
 * What it tells of the day alone proves nothing: 10 shares typed on 1 March and 10 more on 2 March may
 * all be older than the file.
 */

/**
 * Who types more shares of a security on a later day, under another name perhaps, adds them to the first.
 * Those that he had bought by then were among what he held.
 */
function onTopOfFirst(lines: readonly TypedShares[]): readonly TypedShares[] {
  const [first] = lines.toSorted((a, b) => (typedOnOf(a) < typedOnOf(b) ? -1 : 1));
  if (!first || lines.every((line) => typedOnOf(line) === typedOnOf(first))) return lines;
  const { day, typedOn } = first;
  return lines.map((line) => {
    if (typedOnOf(line) === typedOnOf(first)) return line;
    const { boughtOn = line.day, added } = line;
    if (boughtOn <= typedOnOf(first)) return { ...line, day, typedOn };
    const own: AddedShares = {
      day: line.day,
      quantity: line.quantity - sum(added.map(({ quantity }) => quantity)),
      costEur: line.costEur - sum(added.map(({ costEur }) => costEur)),
      isLine: true,
    };
    return { ...line, day, typedOn, added: [own, ...added] };
  });
}

interface Came extends AddedShares {
  left: number;
}

const cameWith = (entry: SecurityEntry): Came[] => {
  const day = dayOfEntry(entry);
  if (entry.type === "BUY") {
    const { quantity } = entry;
    return [{ day, quantity, costEur: -entry.amountEur, left: quantity }];
  }
  if (entry.type !== "DIVIDEND_DRIP" || !entry.drippedQuantity) return [];
  const { drippedQuantity: quantity, amountEur: costEur } = entry;
  return [{ day, quantity, costEur, left: quantity }];
};

const isClose = (one: number, other: number) => Math.abs(one - other) <= 0.02 * Math.abs(other);

/** How many of them the purchases tell, which tell no others then. */
function takeTold({ day, quantity, costEur }: AddedShares, came: readonly Came[]): number {
  const isSame = (one: Came) => one.left === one.quantity && isClose(one.quantity, quantity);
  const isNear = (one: Came) => one.day >= addDays(day, -DAYS_TYPED_APART);
  // Typed weeks later, it is known by what it has cost.
  const whole =
    came.findLast((one) => isSame(one) && isNear(one)) ??
    came.findLast((one) => isSame(one) && isClose(one.costEur, costEur));
  const parts = whole ? [whole] : came.filter((one) => isNear(one) && one.day <= day);
  let missing = quantity;
  for (const part of parts) {
    const taken = Math.min(part.left, missing);
    part.left -= taken;
    missing -= taken;
  }
  return whole || isRounding(missing, quantity) ? quantity : quantity - missing;
}

/** What was told until then was part of the shares that others were added to. */
const typedOnOf = ({ day, typedOn = day }: TypedShares) => typedOn;

/** Of what was added, the part that no file tells. */
function withoutTold(line: TypedShares, came: readonly Came[]): TypedShares {
  const added = line.added.flatMap((one): AddedShares[] => {
    const known = came.filter(
      ({ day }) => day > typedOnOf(line) && day <= addDays(one.day, DAYS_TYPED_APART),
    );
    const left = one.quantity - takeTold(one, known);
    return left > 0
      ? [{ ...one, quantity: left, costEur: (one.costEur * left) / one.quantity }]
      : [];
  });
  return withAdded(line, added);
}

function withAdded(line: TypedShares, added: readonly AddedShares[]): TypedShares {
  const less = (amount: (shares: AddedShares) => number) =>
    sum(line.added.map(amount)) - sum(added.map(amount));
  return {
    ...line,
    added,
    quantity: line.quantity - less(({ quantity }) => quantity),
    costEur: line.costEur - less(({ costEur }) => costEur),
  };
}

/** Shares that were added to a line after something had happened to those that it held. */
export interface LaterShares extends AddedShares {
  line: TypedShares;
}

interface SettledShares {
  lines: readonly TypedShares[];
  /** These have a day of their own: what was sold before was none of them. */
  later: readonly LaterShares[];
}

export function settleAdded(
  typed: readonly TypedShares[],
  told: readonly SecurityEntry[],
): SettledShares {
  const lines = onTopOfFirst(typed);
  if (lines.every(({ added }) => added.length === 0)) return { lines, later: [] };
  const came = told.filter(isToldByBroker).flatMap(cameWith);
  const settled = lines.map((line) => {
    const left = withoutTold(line, came);
    const isLater = ({ day }: AddedShares) =>
      told.some(
        (entry) =>
          changesShares(entry) && dayOfEntry(entry) > typedOnOf(line) && dayOfEntry(entry) <= day,
      );
    const later = left.added.filter(isLater).map((added) => ({ ...added, line }));
    return {
      line: withAdded(
        left,
        left.added.filter((one) => !isLater(one)),
      ),
      later,
    };
  });
  return {
    // One that holds nothing else has no part in the opening.
    lines: settled.map(({ line }) => line).filter(({ quantity }) => quantity > SHARE_TOLERANCE),
    later: settled.flatMap(({ later }) => later),
  };
}
