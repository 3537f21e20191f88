import type { RowOutcome } from "../../toolbox/collector";
import { booked, orderReference, securityOf, valuedOn } from "./bookedRow";
import { type ActionKind, corporateActionOf } from "./corporateActions";
import type { SaxoJoinIndex } from "./joinIndex";
import type { DatedRow } from "./saxoRow";

/** They leave the shares as they are, or add some of another company. */
const OTHERS: readonly ActionKind[] = ["dividend", "dividend-drip", "corp-distribution"];
/** Before and after it the shares are those of one company. */
const SPLITS: readonly ActionKind[] = ["split", "reverse-split"];

/**
 * Shares that became others, or money. The sheet of operations tells which went and which came, the
 * transactions what was paid, perhaps in several rows. Nothing where it doesn't tell enough.
 */
export function exchangedShares(
  row: DatedRow,
  index: SaxoJoinIndex,
  consumedActions: Set<string>,
): RowOutcome[] | undefined {
  const { date, symbol, amount = 0, corporateActionId } = row;
  const kind = corporateActionOf(row);
  const moved = index.movedShares.get(corporateActionId);
  if (!corporateActionId || !moved || (kind && OTHERS.includes(kind))) return undefined;
  const isOfOne = (kind && SPLITS.includes(kind)) || moved.every(({ quantity }) => quantity < 0);
  const isNamed = moved.every(({ ticker }) => ticker !== "");
  if (!moved.some(({ quantity }) => quantity < 0) || !(isNamed || isOfOne)) return undefined;

  const isFirst = !consumedActions.has(corporateActionId);
  consumedActions.add(corporateActionId);
  const shares = (isFirst ? moved : []).map((one) =>
    booked({
      kind: one.quantity < 0 ? "shares-gone" : "shares-received",
      reference: undefined,
      content: [date, symbol, amount],
      entry: {
        type: "MERGER",
        ...valuedOn(row),
        ...securityOf(one.ticker ? one : row),
        quantity: one.quantity,
        brokerCorporateActionId: corporateActionId,
      },
    }),
  );
  if (amount === 0) return shares;
  // The plain file has this row too: both are to give one entry.
  const payment = booked({
    kind: kind ?? "merger",
    reference: orderReference(row),
    content: [date, symbol],
    entry: {
      type: "MERGER",
      ...valuedOn(row),
      ...securityOf(row),
      quantity: 0,
      amountEur: amount,
      brokerCorporateActionId: corporateActionId,
      ...row.money,
    },
  });
  return [...shares, payment];
}
