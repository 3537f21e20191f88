import { pick, type Random } from "./random";
import {
  type Broker,
  type Exchange,
  exchange,
  type Operation,
  type Ratio,
  type Takeover,
  type Trade,
  takeover,
  toCents,
} from "./trueOperations";
import { SECURITIES, type Security, SUCCESSORS } from "./trueSecurities";

/*
 * What happens to shares without an order of their holder's, and the taxes that come with them.
 */

/**
 * What a broker's files tell. "FRACTION": money for a part of a share, and what the whole ones are worth.
 * "DIVIDEND_TAX": a dividend before and after tax. "TRANSACTION_TAX": that of a purchase, in its own row.
 */
export type Told =
  | "SPLIT"
  | "BONUS"
  | "EXCHANGE"
  | "FRACTION"
  | "TAKEOVER"
  | "ANNOUNCEMENT"
  | "DIVIDEND_TAX"
  | "TRANSACTION_TAX";

export type Tells = (broker: Broker, what: Told) => boolean;

type Holding = readonly [broker: Broker, quantity: number];

interface Happening {
  day: string;
  security: Security;
  holders: readonly Holding[];
  tells: Tells;
}

/** At all brokers that hold some, if all of them tell it. */
export function makeCorporateAction(
  random: Random,
  { day, security, holders, tells }: Happening,
): (Exchange | Takeover)[] {
  const isTold = (what: Told) => holders.every(([broker]) => tells(broker, what));
  const priceEur = 20 + random(8000) / 100;
  if (random(3) === 0) {
    if (!isTold("TAKEOVER")) return [];
    return holders.map(([broker, quantity]) => ({
      ...takeover(day, security, [quantity, priceEur]),
      broker,
    }));
  }
  if (!isTold("EXCHANGE")) return [];
  const successor = SUCCESSORS.get(security) ?? security;
  const isWhole = isTold("FRACTION") && holders.every(([, quantity]) => quantity >= 3);
  const others: Ratio[] = successor === security ? [] : [[1, 1]];
  const ratio = pick<Ratio>(random, [[1, 3], ...others, isWhole ? [3, 1] : [1, 2]]);
  return holders.map(([broker, quantity]) => ({
    ...exchange(day, [security, successor], { quantity, ratio, priceEur, isWhole }),
    broker,
  }));
}

/** What can still be bought after all that has happened. */
export function stillTraded(
  securities: readonly Security[],
  history: readonly Operation[],
): Security[] {
  return securities.flatMap((security) => {
    const happened = history.filter((one) => "security" in one && one.security === security);
    if (happened.some(({ type }) => type === "TAKEOVER")) return [];
    const exchanges = happened.filter((one) => one.type === "EXCHANGE");
    const successor = exchanges.find((one) => one.successor !== security)?.successor;
    return successor ? stillTraded([successor], history) : security;
  });
}

/** Due on shares of French companies. */
export function withTransactionTax(purchase: Trade): Trade {
  const { security, quantity, priceEur, amountEur } = purchase;
  if (!security.isin.startsWith("FR") || security === SECURITIES.fundOfBnp) return purchase;
  const taxEur = toCents(quantity * priceEur * 0.004);
  return { ...purchase, taxEur, amountEur: toCents(amountEur - taxEur) };
}
