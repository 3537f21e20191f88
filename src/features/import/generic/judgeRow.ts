import { i18n } from "../../../i18n/i18n";
import { isGivenBack, isReinvested, isTax, NOTHING, type Operation } from "./operationWords";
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
interface FileSigns {
  usual: ReadonlyMap<Operation, { money: number; shares: number }>;
  /** Shares that left are negative, and no money ever is. */
  areOfSharesAlone: boolean;
}

export function signsOf(rows: readonly ToldRow[]): FileSigns {
  const usual = new Map<Operation, { money: number; shares: number }>();
  for (const { operation, amount = 0, quantity = 0 } of rows) {
    if (!operation || operation === NOTHING) continue;
    const sum = usual.get(operation) ?? { money: 0, shares: 0 };
    sum.money += Math.sign(amount);
    sum.shares += Math.sign(quantity);
    usual.set(operation, sum);
  }
  const areOfSharesAlone =
    rows.some(({ quantity = 0 }) => quantity < 0) && !rows.some(({ amount = 0 }) => amount < 0);
  return { usual, areOfSharesAlone };
}

function hasUsualSigns(operation: Operation, row: ToldRow, { usual }: FileSigns): boolean {
  const direction = DIRECTIONS[operation];
  if (!direction || !row.typeText) return true;
  const { money = 0, shares = 0 } = usual.get(operation) ?? {};
  const expected = row.isDirectionTold ? direction : money || direction;
  return (row.amount ?? 0) * expected >= 0 && (row.quantity ?? 0) * (shares || 1) >= 0;
}

/** No dividend is half of what its share has cost. */
const isPriceOfShare = ({ price = 0, cost = 0 }: ToldRow) => cost > 0 && price >= cost / 2;

/** Money that leaves for shares buys them, and shares that leave for money are sold. */
function operationOfSigns(row: ToldRow, { areOfSharesAlone }: FileSigns): Operation | undefined {
  const { ticker, quantity = 0, amount = 0 } = row;
  if (!ticker) return amount === 0 ? undefined : "transfer";
  if (amount < 0 && quantity >= 0) return "BUY";
  if (amount > 0 && quantity < 0) return "SELL";
  return areOfSharesAlone && quantity > 0 && isPriceOfShare(row) ? "BUY" : undefined;
}

/** What a row is, if its word, its shares, its money and their signs agree; else why nobody knows. */
export function judgeRow(
  row: ToldRow,
  signs: FileSigns,
): { operation: Operation } | { unclear: string } {
  const { typeText: type, ticker, quantity, amount } = row;
  const operation = type ? row.operation : operationOfSigns(row, signs);
  if (!operation || operation === NOTHING) {
    const reason = type ? "unknownType" : amount === undefined ? "unknownTypeNoAmount" : "untold";
    return { unclear: i18n.t(`${TEXTS}.${reason}`, { type: type ?? "" }) };
  }
  const hasShares = Boolean(ticker && quantity);
  const isAgreed =
    hasUsualSigns(operation, row, signs) &&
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
