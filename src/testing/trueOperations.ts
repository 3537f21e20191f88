import type { Security } from "./trueSecurities";

/*
 * What can happen in an account.
 */

export type Broker =
  | "tradeRepublic"
  | "trading212"
  | "fortuneo"
  | "saxo"
  | "degiro"
  | "interactiveBrokers"
  | "boursobank";
/** Those of the histories without corporate actions. Who adds one changes them all. */
export const BROKERS: readonly Broker[] = ["tradeRepublic", "trading212", "fortuneo", "saxo"];

interface OperationBase {
  id: number;
  day: string;
  /** A split happens at all of them. */
  broker?: Broker;
  /** What reached the account, or left it. */
  amountEur: number;
}

export interface Payment extends OperationBase {
  type: "CASH_DEPOSIT" | "CASH_WITHDRAWAL";
}
export interface Dividend extends OperationBase {
  type: "DIVIDEND";
  security: Security;
  /** What was withheld of it. */
  taxEur: number;
}
/** Some brokers tell a dividend twice: when it is announced, and when it is paid. */
export interface Announcement extends OperationBase {
  type: "ANNOUNCEMENT";
  security: Security;
  grossEur: number;
}
export interface Trade extends OperationBase {
  type: "BUY" | "SELL";
  security: Security;
  quantity: number;
  priceEur: number;
  feeEur: number;
  /** On a purchase. Where there is one, the broker tells it in a row of its own. */
  taxEur: number;
  /** The parts of one order share it. */
  order: number;
}
export interface Split extends OperationBase {
  type: "SPLIT";
  security: Security;
  from: number;
  to: number;
  /** New shares were given beside the old ones: brokers tell how many, and no ratio. */
  isBonus?: true;
  /** What each broker held before. */
  held: Partial<Record<Broker, number>>;
}
/** Shares that go from one broker to another: each tells his half of it, if he tells any. */
export interface Move extends OperationBase {
  type: "LEAVING" | "ARRIVAL";
  security: Security;
  quantity: number;
  costEur: number;
}
/** All shares of a broker become those of another security, or fewer of their own. */
export interface Exchange extends OperationBase {
  type: "EXCHANGE";
  security: Security;
  successor: Security;
  quantity: number;
  received: number;
  /** What one of the new shares is worth. */
  priceEur: number;
  /** Of a new share, what was paid out in its place: that is the amount. */
  fraction: number;
}
/** All shares of a broker leave for money. */
export interface Takeover extends OperationBase {
  type: "TAKEOVER";
  security: Security;
  quantity: number;
}
export type CorporateAction = Announcement | Exchange | Takeover;
export type Operation = Payment | Dividend | Trade | Split | Move | CorporateAction;

export const isCorporateAction = (operation: Operation): operation is CorporateAction =>
  ["ANNOUNCEMENT", "EXCHANGE", "TAKEOVER"].includes(operation.type);

export const isMove = (operation: Operation): operation is Move =>
  operation.type === "LEAVING" || operation.type === "ARRIVAL";

export const isPayment = (operation: Operation): operation is Payment =>
  operation.type === "CASH_DEPOSIT" || operation.type === "CASH_WITHDRAWAL";

export const securitiesOf = (history: readonly Operation[]) => [
  ...new Set(history.flatMap((operation) => (isPayment(operation) ? [] : [operation.security]))),
];

let lastId = 0;
/** References of the brokers are made of the ids: the same for the same seed. */
export function restartIds(): void {
  lastId = 0;
}
const base = (day: string) => {
  lastId += 1;
  return { id: lastId, day };
};
export const toCents = (amount: number) => Math.round(amount * 100) / 100;

export function pay(day: string, amountEur: number): Payment {
  const type = amountEur > 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL";
  return { ...base(day), type, amountEur };
}

/** The amount is what was received, after the tax. */
export function dividend(day: string, security: Security, amountEur: number, taxEur = 0): Dividend {
  return { ...base(day), type: "DIVIDEND", security, amountEur, taxEur };
}

export function announcement(day: string, security: Security, grossEur: number): Announcement {
  return { ...base(day), type: "ANNOUNCEMENT", security, grossEur, amountEur: 0 };
}

function trade(
  type: Trade["type"],
  day: string,
  security: Security,
  [quantity, priceEur, feeEur = 0, taxEur = 0]: readonly [
    quantity: number,
    priceEur: number,
    feeEur?: number,
    taxEur?: number,
  ],
): Trade {
  const value = quantity * priceEur;
  const costsEur = feeEur + taxEur;
  const amountEur = toCents(type === "BUY" ? -value - costsEur : value - costsEur);
  const named = { ...base(day), type, security };
  return { ...named, quantity, priceEur, feeEur, taxEur, amountEur, order: named.id };
}

type TradeBuilder = (
  day: string,
  security: Security,
  figures: Parameters<typeof trade>[3],
) => Trade;
export const buy: TradeBuilder = (...about) => trade("BUY", ...about);
export const sell: TradeBuilder = (...about) => trade("SELL", ...about);

/** Every `from` shares become `to` shares. */
export type Ratio = readonly [from: number, to: number];

export function split(
  day: string,
  security: Security,
  [from, to]: Ratio,
  held: Split["held"],
): Split {
  return { ...base(day), type: "SPLIT", security, from, to, held, amountEur: 0 };
}

export function move(
  day: string,
  security: Security,
  [quantity, costEur]: readonly [quantity: number, costEur: number],
): [leaving: Move, arrival: Move] {
  const moved = { security, quantity, costEur, amountEur: 0 };
  return [
    { ...base(day), type: "LEAVING", ...moved },
    { ...base(day), type: "ARRIVAL", ...moved },
  ];
}

interface ExchangeFigures {
  quantity: number;
  ratio: Ratio;
  /** What one of the new shares is worth. */
  priceEur: number;
  /** Whole shares come, and money for the rest. */
  isWhole?: boolean;
}

export function exchange(
  day: string,
  [security, successor]: readonly [Security, Security],
  { quantity, ratio: [from, to], priceEur, isWhole = false }: ExchangeFigures,
): Exchange {
  const due = (quantity * to) / from;
  const received = isWhole ? Math.floor(due + 1e-9) : due;
  const amountEur = toCents((due - received) * priceEur);
  // The money alone tells how much of a share it was.
  const figures = { quantity, received, priceEur, fraction: amountEur / priceEur };
  return { ...base(day), type: "EXCHANGE", security, successor, ...figures, amountEur };
}

export function takeover(
  day: string,
  security: Security,
  [quantity, priceEur]: readonly [quantity: number, priceEur: number],
): Takeover {
  const amountEur = toCents(quantity * priceEur);
  return { ...base(day), type: "TAKEOVER", security, quantity, amountEur };
}
