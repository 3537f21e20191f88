import type { RowOutcome } from "../../toolbox/collector";
import { booked, securityOf, valuedOn } from "./bookedRow";
import { corporateActionOf } from "./corporateActions";
import type { SaxoJoinIndex } from "./joinIndex";
import type { DatedRow } from "./saxoRow";

/** They leave the shares as they are, or add some of another company. */
const OTHERS = ["dividend", "dividend-drip", "corp-distribution"];
/** Before and after it the shares are those of one company. */
const SPLITS = ["split", "reverse-split"];

/**
 * Shares that became others, or money. The sheet of operations tells which went and which came, the
 * transactions what was paid, perhaps in several rows. Nothing where it doesn't tell enough.
 */
export function exchangedShares(
  row: DatedRow,
  index: SaxoJoinIndex,
  consumedActions: Set<string>,
): RowOutcome[] | undefined {
  const { corporateActionId } = row;
  const kind = corporateActionOf(row) ?? "";
  const moved = index.movedShares.get(corporateActionId);
  if (!corporateActionId || !moved || OTHERS.includes(kind)) return undefined;
  const isOfOne = SPLITS.includes(kind) || moved.every(({ quantity }) => quantity < 0);
  const isNamed = moved.every(({ ticker }) => ticker !== "");
  const gone = moved.find(({ quantity }) => quantity < 0);
  if (!gone || !(isNamed || isOfOne)) return undefined;
  if (consumedActions.has(corporateActionId)) return [];
  consumedActions.add(corporateActionId);
  const total = index.actionTotals.get(corporateActionId) ?? 0;
  return moved.map((shares) => {
    const { quantity } = shares;
    return booked({
      kind: quantity < 0 ? "shares-gone" : "shares-received",
      reference: corporateActionId,
      content: [],
      entry: {
        type: "MERGER",
        ...valuedOn(row),
        ...securityOf(shares.ticker ? shares : row),
        quantity,
        brokerCorporateActionId: corporateActionId,
        ...(shares === gone && total !== 0 && { amountEur: total, ...row.money }),
      },
    });
  });
}
