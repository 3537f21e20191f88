import { signedAmountEur } from "../engine";
import { isDividend, isMerger, isSecurityEntry, namedAs, securityOf } from "../families";
import { LONGEST_WAIT_DAYS } from "../reading/findExchanges";
import type { ToldSecurity } from "../reading/securityNames";
import { daysApart } from "../reading/told";
import type { ToldEntry } from "../records";
import type { IsSameSecurity } from "./importedRows";
import type { TypedTwice } from "./typedDecision";

/*
 * The user enters at once what a broker tells in several rows, perhaps of several files: a dividend and what
 * it has bought, or shares that left and the money for them. What no row tells yet stays as he typed it.
 */

/** What a part has of the entry that it is one of. */
function sharedBy(typed: ToldSecurity) {
  const { id, date, accountId, source, onTopOf } = typed;
  const named = namedAs(securityOf(typed));
  return { id, date, accountId, source, ...(onTopOf && { onTopOf }), ...named };
}

/** Each with the id of the entry that it is a part of. */
export function partsOf(typed: ToldEntry): readonly ToldEntry[] {
  if (typed.type !== "DIVIDEND_DRIP") return [typed];
  const { drippedQuantity: quantity = 0, ...reinvested } = typed;
  const { amountEur, fxRate, deviseInstrument } = typed;
  const dividend: ToldEntry = { ...reinvested, type: "DIVIDEND" };
  if (quantity <= 0) return [dividend];
  const purchase: ToldEntry = {
    ...sharedBy(typed),
    type: "BUY",
    quantity,
    priceLocal: amountEur / fxRate / quantity,
    deviseInstrument,
    fxRate,
    amountEur: -amountEur,
  };
  return [dividend, purchase];
}

/** The money for shares that a broker's row only takes away, unless he has told it, or what came for them. */
function moneyLeft(
  { typed, row }: TypedTwice,
  ofBroker: readonly ToldEntry[],
  isSame: IsSameSecurity,
): ToldEntry[] {
  const amountEur = signedAmountEur(typed);
  const isPaidApart = isMerger(row) && row.quantity !== 0 && signedAmountEur(row) === 0;
  if (!isPaidApart || (row.quantity ?? -1) > 0 || amountEur <= 0 || !isSecurityEntry(typed))
    return [];
  const { brokerCorporateActionId: action } = row;
  const isTold = ofBroker.filter(isMerger).some((other) => {
    const isOfAction = action !== undefined && other.brokerCorporateActionId === action;
    if ((other.quantity ?? 0) > 0) return isOfAction;
    const isPayment = other.quantity === 0 && isSame(other as ToldEntry, row);
    return isPayment && daysApart(other, row) <= LONGEST_WAIT_DAYS;
  });
  if (isTold) return [];
  const shared = sharedBy(typed);
  return [{ ...shared, id: `${shared.id}:money`, type: "MERGER", quantity: 0, amountEur }];
}

/** What stays of entries that rows tell only in part. */
export function leftOf(
  twice: readonly TypedTwice[],
  parts: readonly ToldEntry[],
  ofBroker: readonly ToldEntry[],
  isSame: IsSameSecurity,
): ToldEntry[] {
  const told = new Set(twice.map(({ typed }) => typed));
  const ids = new Set(twice.map(({ typed }) => typed.id));
  const untold = parts.filter((part) => ids.has(part.id) && !told.has(part));
  return [
    ...untold.map((part) => ({
      ...part,
      id: `${part.id}:${isDividend(part) ? "paid" : "bought"}`,
    })),
    ...twice.flatMap((one) => moneyLeft(one, ofBroker, isSame)),
  ];
}
