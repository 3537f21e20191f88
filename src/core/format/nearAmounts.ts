import { groupBy } from "./groupBy";

/**
 * Finds the items whose amount is less than a step away, and some others: for lists that are so long that
 * comparing each with all others would take minutes.
 */
export function nearAmounts<Item>(
  items: Iterable<Item>,
  amountOf: (item: Item) => number,
  step: number,
): (amount: number) => Item[] {
  const placeOf = (amount: number) => Math.round(amount / step);
  const byPlace = groupBy(items, (item) => placeOf(amountOf(item)));
  return (amount) => {
    const place = placeOf(amount);
    // Of a very large amount the places beside it may be one and the same number.
    const places = new Set([place - 1, place, place + 1]);
    return [...places].flatMap((one) => byPlace.get(one) ?? []);
  };
}
