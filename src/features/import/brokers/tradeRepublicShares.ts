import type { DraftEntry } from "../toolbox/collector";
import { namedSecurity } from "../toolbox/securities";
import { sharesReceived, sharesSent } from "../toolbox/shares";
import { tradeEntry } from "../toolbox/trades";

/*
 * What Trade Republic's own export tells of shares: trades, and what happens to them without an order.
 */

export interface Operation {
  row: number;
  category: string;
  type: string;
  date: string;
  reference: string | undefined;
  key: string;
  name: string | undefined;
  symbol: string | undefined;
  isCrypto: boolean;
  shares: number;
  price: number | undefined;
  /** 0 where the file gives none. */
  amount: number;
  hasAmount: boolean;
  /** Negative when they were charged, positive when given back. */
  costs: number;
  tax: number;
  /** What the account paid or received. */
  cash: number;
  currency: string;
}

export function securityOf({ symbol = "", name, isCrypto }: Operation) {
  const named = isCrypto ? { ticker: `${symbol}-USD` } : { ticker: symbol, isin: symbol };
  return namedSecurity({ ...named, instrumentName: name });
}

function trade(operation: Operation, type: "BUY" | "SELL"): DraftEntry {
  const { date, shares, price, amount, costs, cash, currency } = operation;
  const quantity = Math.abs(shares);
  return {
    ...tradeEntry({
      type,
      date,
      ...securityOf(operation),
      quantity,
      priceLocal: price ?? Math.abs(amount) / quantity,
      deviseInstrument: currency,
      amount: cash,
      amountIs: "withCosts",
      amountsIn: currency,
    }),
    ...(costs !== 0 && { feeEur: -costs }),
  };
}

/** Shares of an IPO or a private fund: their money left in a row of its own, weeks before. */
function prepaidPurchase(operation: Operation, price: number): DraftEntry {
  const { shares, costs, cash } = operation;
  const paid = { ...operation, amount: -shares * price, cash: costs - shares * price };
  return Object.assign(trade(paid, "BUY"), { paidEur: cash });
}

/** The file may begin later than the holding: only the journal knows how many there were before. */
function split(operation: Operation): DraftEntry {
  const { date, shares: addedShares } = operation;
  const type = addedShares > 0 ? "SPLIT" : "REVERSE_SPLIT";
  return { type, date, ...securityOf(operation), addedShares };
}

/** Some go, and others come for them at the same moment. */
const EXCHANGES = ["MERGER", "EXCHANGE", "REVERSE_SPLIT", "RIGHTS"];
/** Their money, if any, comes in a row of its own. */
const DEPARTURES = ["REDEMPTION", "WARRANT_EXERCISE", "LIQUIDATION", "WORTHLESS"];
const FREE_SHARES = ["BONUS_ISSUE", "STOCK_DIVIDEND"];
const SHARES_WITHOUT_COST = [
  "SPIN_OFF",
  "UNBUNDLING",
  "CAPITAL_INCR_CASH",
  "INTERMEDIATE_SECURITIES_DISTRIBUTION",
];
const CANCELLED = "_CANCELLED";

const dayOf = ({ date }: Operation) => date.slice(0, 10);
const distance = (one: Operation, other: Operation) =>
  Math.abs(Date.parse(one.date) - Date.parse(other.date));

const firstWordOf = ({ name = "" }: Operation) => name.toLowerCase().split(/[^\p{L}\p{N}]/u)[0];

/**
 * By what went and what came: the reference of what went. Several may happen at one moment, and a reverse
 * split that keeps its ISIN takes shares without giving any: a company's name then tells what is its own.
 */
export function findExchanges(operations: readonly Operation[]): ReadonlyMap<Operation, string> {
  const exchanges = new Map<Operation, string>();
  const moved = operations.filter(({ type, symbol }) => symbol && EXCHANGES.includes(type));
  const pairs = moved
    .filter(({ shares }) => shares > 0)
    .flatMap((came) =>
      moved
        .filter((one) => one.shares < 0 && one.type === came.type && dayOf(one) === dayOf(came))
        .map((went) => {
          const isOtherName = firstWordOf(went) !== firstWordOf(came);
          return { went, came, isOtherName, distance: distance(went, came) };
        }),
    )
    .sort((a, b) => a.distance - b.distance || Number(a.isOtherName) - Number(b.isOtherName));
  for (const { went, came } of pairs) {
    if (exchanges.has(went) || exchanges.has(came)) continue;
    exchanges.set(went, went.key).set(came, went.key);
  }
  return exchanges;
}

/** Nothing where the row isn't known. */
export function entryOfShares(
  operation: Operation,
  exchanges: ReadonlyMap<Operation, string>,
): DraftEntry | undefined {
  const { type, date, shares, cash, hasAmount, price } = operation;
  if (type === "BUY" && !hasAmount && price) return prepaidPurchase(operation, price);
  if (type === "SELL" && !hasAmount) return undefined;
  if (type === "BUY" || type === "PRIVATE_MARKET_BUY") return trade(operation, "BUY");
  if (type === "SELL") return trade(operation, "SELL");
  const moved = { date, ...securityOf(operation), quantity: shares };
  if (type === "FREE_RECEIPT") {
    if (shares < 0) return sharesSent(moved);
    return cash === 0 ? sharesReceived(moved, operation.currency) : trade(operation, "BUY");
  }

  const action = exchanges.get(operation);
  if (type === "SPLIT" || (type === "REVERSE_SPLIT" && !action)) return split(operation);
  if (EXCHANGES.includes(type) || (DEPARTURES.includes(type) && shares < 0)) {
    return {
      type: "MERGER",
      ...moved,
      ...(action && { brokerCorporateActionId: action }),
      ...(price && { valueEur: Math.abs(shares) * price }),
      ...(cash !== 0 && { amountEur: cash }),
    };
  }
  const correction = { type: "CORRECTION" as const, ...moved, amountEur: cash };
  const isFree = FREE_SHARES.includes(type);
  if (shares > 0 && (isFree || SHARES_WITHOUT_COST.includes(type))) {
    return { ...correction, reason: "other", ...(!isFree && { isCostUnknown: true }) };
  }
  if (!type.endsWith(CANCELLED)) return undefined;
  const quantity = type === `SELL${CANCELLED}` ? Math.abs(shares) : -Math.abs(shares);
  return { ...correction, quantity, reason: "cancel" };
}
