/*
 * Picks the lines of a contract that its money can lie in, and turns a payment into the journal
 * entry of the fund it went to. That entry takes its day, account, notes and answers from the
 * payment and carries the opposite amount, so that the two cancel out as cash.
 */
import type { Account } from "../../core/accounts/records";
import { isContract, positionsOfAccount } from "../../core/accounts/rules";
import { namedAs } from "../../core/journal/families";
import { tradeIdOf } from "../../core/journal/manualEntries";
import type { CashEntry, TradeEntry } from "../../core/journal/records";
import { requireRateOfDay } from "../../core/portfolio/entering/moneyMoved";
import { nameOfLine } from "../../core/portfolio/lines/lines";
import type { Position } from "../../core/portfolio/records";
import type { ValuedPosition } from "../../core/valuation/valuation";

/** Where the money of a contract lies. */
export function fundsOfContract(
  account: Pick<Account, "id" | "type"> | undefined,
  positions: readonly ValuedPosition[],
): ValuedPosition[] {
  // Neither a missing account nor one that isn't a contract has funds, so callers may pass
  // undefined.
  if (!account || !isContract(account)) return [];
  return positionsOfAccount(positions, account.id).filter(({ type }) => type !== "METAL");
}

/** What a payment has bought, or what was sold for it: as many units as the money was worth on its day. */
export async function tradeInUnits(
  fund: Position,
  payment: CashEntry,
  priceLocal: number,
): Promise<TradeEntry> {
  const { devise } = fund;
  const { date, accountId, amountEur, notes, answers, onTopOf } = payment;
  const type = amountEur > 0 ? "BUY" : "SELL";
  // The rate is that of the payment's day, not of today, and is in euros for one unit of the
  // fund's currency. At a rate of 0.8 and a price of 250, a payment of 100 € is 125 in that
  // currency and buys 0.5 units. The price must not be zero. The quantity stays positive in a sale
  // too, as the type tells the direction.
  const fxRate = await requireRateOfDay(devise, date.slice(0, 10));
  return {
    id: tradeIdOf(payment),
    date,
    accountId,
    source: "manual",
    type,
    ...namedAs(nameOfLine(fund)),
    quantity: Math.abs(amountEur) / fxRate / priceLocal,
    priceLocal,
    deviseInstrument: devise,
    fxRate,
    amountEur: -amountEur,
    ...(notes && { notes }),
    ...(answers && { answers }),
    ...(onTopOf && { onTopOf }),
  };
}
