import type { Account } from "../../core/accounts/records";
import { isContract, positionsOfAccount } from "../../core/accounts/rules";
import { roundCents } from "../../core/format/numbers";
import { namedAs } from "../../core/journal/families";
import { manualTransactionId } from "../../core/journal/manualEntries";
import type { CashEntry, TradeEntry } from "../../core/journal/records";
import { requireRateOfDay } from "../../core/portfolio/entering/moneyMoved";
import { nameOfLine } from "../../core/portfolio/lines/lines";
import type { Position } from "../../core/portfolio/records";
import type { ValuedPosition } from "../../core/valuation/valuation";

/** The funds of a contract that hold anything: a withdrawal may come out of each. */
export function fundsOfContract(
  account: Pick<Account, "id" | "type"> | undefined,
  positions: readonly ValuedPosition[],
): ValuedPosition[] {
  if (!account || !isContract(account)) return [];
  return positionsOfAccount(positions, account.id).filter(
    ({ type, valeurTotaleEUR }) => type !== "METAL" && roundCents(valeurTotaleEUR) > 0,
  );
}

/** The sale that pays for a withdrawal: of as many units as the money was worth on its day. */
export async function soldForWithdrawal(
  fund: Position,
  { date, accountId, amountEur, notes, answers, onTopOf }: CashEntry,
  priceLocal: number,
): Promise<TradeEntry> {
  const { devise } = fund;
  const fxRate = await requireRateOfDay(devise, date.slice(0, 10));
  return {
    id: manualTransactionId("SELL"),
    date,
    accountId,
    source: "manual",
    type: "SELL",
    ...namedAs(nameOfLine(fund)),
    quantity: -amountEur / fxRate / priceLocal,
    priceLocal,
    deviseInstrument: devise,
    fxRate,
    amountEur: -amountEur,
    ...(notes && { notes }),
    ...(answers && { answers }),
    ...(onTopOf && { onTopOf }),
  };
}
