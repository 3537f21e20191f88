import { i18n } from "../../../i18n/i18n";
import {
  isGivenBack,
  isReinvested,
  isTax,
  type Operation,
  operationNamedIn,
} from "./operationWords";
import type { ToldRow } from "./toldRow";

const TEXTS = "brokerImport.generic";

/** The sign of the money where a file tells its direction. */
const DIRECTIONS: Partial<Record<Operation, 1 | -1>> = {
  BUY: -1,
  SELL: 1,
  CASH_DEPOSIT: 1,
  CASH_WITHDRAWAL: -1,
};

/** Shares that came for nothing are no purchase, and no dividend in money. */
const isPaid = (operation: Operation) => !["SELL", "purchaseTax", "arrival"].includes(operation);

const isOfMoney = (operation: Operation) =>
  operation === "transfer" || operation === "CASH_DEPOSIT" || operation === "CASH_WITHDRAWAL";

/** The signs that a file gives to an operation's money and shares: some write none at all. */
type UsualSigns = ReadonlyMap<Operation, { money: number; shares: number }>;

const operationOf = ({ typeText }: ToldRow) => (typeText ? operationNamedIn(typeText) : undefined);

export function usualSigns(rows: readonly ToldRow[]): UsualSigns {
  const sums = new Map<Operation, { money: number; shares: number }>();
  for (const row of rows) {
    const operation = operationOf(row);
    if (!operation) continue;
    const sum = sums.get(operation) ?? { money: 0, shares: 0 };
    sum.money += Math.sign(row.amount ?? 0);
    sum.shares += Math.sign(row.quantity ?? 0);
    sums.set(operation, sum);
  }
  return sums;
}

function hasUsualSigns(operation: Operation, row: ToldRow, usual: UsualSigns): boolean {
  const direction = DIRECTIONS[operation];
  if (!direction || !row.typeText) return true;
  const { money = 0, shares = 0 } = usual.get(operation) ?? {};
  const expected = row.isDirectionTold ? direction : money || direction;
  return (row.amount ?? 0) * expected >= 0 && (row.quantity ?? 0) * (shares || 1) >= 0;
}

/** Money that leaves for shares buys them, and shares that leave for money are sold. */
function operationOfSigns({ ticker, quantity = 0, amount = 0 }: ToldRow): Operation | undefined {
  if (!ticker) return amount === 0 ? undefined : "transfer";
  if (amount < 0 && quantity >= 0) return "BUY";
  return amount > 0 && quantity < 0 ? "SELL" : undefined;
}

/** What a row is, if its word, its shares, its money and their signs agree; else why nobody knows. */
export function judgeRow(
  row: ToldRow,
  usual: UsualSigns,
): { operation: Operation } | { unclear: string } {
  const { typeText: type, ticker, quantity, amount } = row;
  const operation = type ? operationOf(row) : operationOfSigns(row);
  if (!operation) {
    const reason = type ? "unknownType" : amount === undefined ? "unknownTypeNoAmount" : "untold";
    return { unclear: i18n.t(`${TEXTS}.${reason}`, { type: type ?? "" }) };
  }
  const hasShares = Boolean(ticker && quantity);
  const isAgreed =
    hasUsualSigns(operation, row, usual) &&
    !(hasShares && isOfMoney(operation)) &&
    !(operation === "DIVIDEND" && type && (isTax(type) || (hasShares && isReinvested(type)))) &&
    !(hasShares && amount === 0 && isPaid(operation));
  return isAgreed
    ? { operation }
    : { unclear: i18n.t(`${TEXTS}.disagreeing`, { type: type ?? "" }) };
}

/** What left the account is negative. */
export function signedMoney(operation: Operation, row: ToldRow, amount: number): number {
  const { typeText = "", isDirectionTold } = row;
  const isCharge = operation === "FEE" || operation === "purchaseTax";
  if (isDirectionTold || operation === "transfer" || operation === "INTEREST") return amount;
  if (isCharge) return isGivenBack(typeText) ? Math.abs(amount) : -Math.abs(amount);
  return (DIRECTIONS[operation] ?? 1) * Math.abs(amount);
}
