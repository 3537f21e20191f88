import { pick, type Random, shuffled } from "./random";
import { makeCorporateAction, stillTraded, type Tells, withTransactionTax } from "./trueActions";
import {
  announcement,
  type Broker,
  buy,
  type Dividend,
  dividend,
  type Exchange,
  isPayment,
  type Move,
  move,
  type Operation,
  pay,
  type Ratio,
  restartIds,
  type Split,
  sell,
  split,
  type Trade,
  toCents,
} from "./trueOperations";
import { isCrypto, LOOKALIKES, SECURITIES, type Security, SUCCESSORS } from "./trueSecurities";

/*
 * What really happened in an account, and a plain ledger that says what it then holds. Tests tell
 * it to the application in many ways; nothing here knows how the application works.
 */

export * from "./random";
export * from "./trueOperations";
export * from "./trueSecurities";

export interface Truth {
  shares: Map<Security, Held>;
  cashEur: number;
  contributionsEur: number;
  /** By the id of the operation that sold something. */
  gains: Map<number, number>;
}

type Held = { quantity: number; costEur: number };

/** The cost goes along, but for that of a fraction that was paid out. */
function exchangeShares(truth: Truth, held: Held, exchange: Exchange): void {
  const { id, quantity, received, fraction, successor, amountEur } = exchange;
  const wentEur = (held.costEur * quantity) / held.quantity;
  const soldEur = (wentEur * fraction) / (received + fraction);
  if (amountEur > 0) truth.gains.set(id, amountEur - soldEur);
  held.quantity -= quantity;
  held.costEur -= wentEur;
  const others = truth.shares.get(successor) ?? { quantity: 0, costEur: 0 };
  others.quantity += received;
  others.costEur += wentEur - soldEur;
  truth.shares.set(successor, others);
}

/**
 * The shares of all brokers of an account have one average cost. Those that leave it take along what
 * was paid for them, and those that arrive bring it.
 */
export function truthOf(history: readonly Operation[]): Truth {
  const truth: Truth = { shares: new Map(), cashEur: 0, contributionsEur: 0, gains: new Map() };
  /** By the id of the arrival, where the shares have left this very account. */
  const underwayEur = new Map<number, number>();
  for (const operation of history) {
    const { amountEur } = operation;
    truth.cashEur += amountEur;
    if (isPayment(operation)) {
      truth.contributionsEur += amountEur;
      continue;
    }
    const { security } = operation;
    const held = truth.shares.get(security) ?? { quantity: 0, costEur: 0 };
    if (operation.type === "BUY") {
      held.quantity += operation.quantity;
      held.costEur -= amountEur;
    } else if (operation.type === "SELL" || operation.type === "TAKEOVER") {
      const costEur = (held.costEur * operation.quantity) / held.quantity;
      truth.gains.set(operation.id, amountEur - costEur);
      held.quantity -= operation.quantity;
      held.costEur -= costEur;
    } else if (operation.type === "SPLIT") {
      held.quantity *= operation.to / operation.from;
    } else if (operation.type === "EXCHANGE") {
      exchangeShares(truth, held, operation);
    } else if (operation.type === "LEAVING") {
      const costEur = (held.costEur * operation.quantity) / held.quantity;
      underwayEur.set(operation.id + 1, costEur);
      held.quantity -= operation.quantity;
      held.costEur -= costEur;
      truth.contributionsEur -= costEur;
    } else if (operation.type === "ARRIVAL") {
      const costEur = underwayEur.get(operation.id) ?? operation.costEur;
      held.quantity += operation.quantity;
      held.costEur += costEur;
      truth.contributionsEur += costEur;
    }
    if (held.quantity > 1e-9) truth.shares.set(security, held);
    else truth.shares.delete(security);
  }
  return truth;
}

/** No history reaches it. */
export const LAST_DAY = "2026-01-31";

/** "YYYY-MM-DD", counted from the first day of all histories: most reach into the next year. */
export const dayAt = (index: number) =>
  new Date(Date.UTC(2024, 6, 2 + index)).toISOString().slice(0, 10);

/** Fortuneo tells names alone: of two American shares called "Alphabet" nobody could say which. */
const isTradedAt = (broker: Broker, security: Security) =>
  isCrypto(security)
    ? broker === "tradeRepublic"
    : broker !== "fortuneo" || security.currency === "EUR";

const TELLS_SPLITS: readonly Broker[] = ["tradeRepublic", "saxo", "degiro", "interactiveBrokers"];

/** What one broker knows of a history. */
export const knownTo = (broker: Broker, history: readonly Operation[]) =>
  history.filter((operation) => (operation.broker ?? broker) === broker);

/** Alone, as an order in two parts, twice as a savings plan does it, or at another broker too. */
function purchases(random: Random, day: string, security: Security, brokers: readonly Broker[]) {
  const broker = pick(random, brokers);
  const quantity = 2 * (1 + random(10));
  const [priceEur, feeEur] = [makePrice(random), makeFee(random)];
  const purchase = { ...buy(day, security, [quantity, priceEur, feeEur]), broker };
  const again = buy(day, security, [quantity, priceEur, feeEur]);
  const otherPart = { ...buy(day, security, [4, priceEur]), broker, order: purchase.order };
  const other = pick(random, brokers);
  // No importer knows BoursoBank: its row could be that of the other one.
  const isAlike = other !== broker && [broker, other].includes("boursobank");
  const atAnother = { ...again, broker: isAlike ? broker : other };
  const more: Trade[][] = [[otherPart], [{ ...again, broker }], [atAnother]];
  return [purchase, ...(more[random(8)] ?? [])];
}

const makePrice = (random: Random) => 20 + random(8000) / 100;
const makeFee = (random: Random) => pick(random, [0, 1, 1.95]);

/** Some shares or all of them, perhaps in two parts. */
function sales(random: Random, day: string, security: Security, held: number, sellsOut: boolean) {
  const isAll = sellsOut && random(4) === 0;
  const quantity = isAll ? held : 2 * (1 + random(held / 2 - 1));
  const parts = quantity > 2 && random(4) === 0 ? [2, quantity - 2] : [quantity];
  const [priceEur, feeEur] = [makePrice(random), makeFee(random)];
  const sold = parts.map((part) => sell(day, security, [part, priceEur, feeEur]));
  return sold.map((sale) => ({ ...sale, order: sold[0]?.order ?? sale.order }));
}

function splits(
  random: Random,
  day: string,
  security: Security,
  holdings: readonly (readonly [broker: Broker, quantity: number])[],
  tells: Tells = (broker) => TELLS_SPLITS.includes(broker),
): Split[] {
  const telling = holdings.filter(([broker]) => tells(broker, "SPLIT")).length;
  if (telling > 0 && telling < holdings.length) return [];
  const canHalve = holdings.every(([, quantity]) => quantity % 4 === 0);
  const ratio = pick<Ratio>(random, [[1, 2], [1, 4], canHalve ? [2, 1] : [1, 3]]);
  return [split(day, security, ratio, Object.fromEntries(holdings))];
}

const isSplitLately = (history: readonly Operation[], security: Security, day: string) =>
  history.some(
    (operation) =>
      ((operation.type === "SPLIT" && operation.security === security) ||
        (operation.type === "EXCHANGE" && operation.successor === security)) &&
      isWithinWeeks(operation, day),
  );

const isWithinWeeks = ({ day }: Operation, today: string) =>
  Date.parse(today) - Date.parse(day) < 20 * 86_400_000;

const isMovedLately = (history: readonly Operation[], security: Security, day: string) =>
  history.some(
    (operation) =>
      operation.type === "LEAVING" &&
      operation.security === security &&
      isWithinWeeks(operation, day),
  );

const isArrivalOf = (security: Security, broker: Broker) => (operation: Operation) =>
  operation.type === "ARRIVAL" && operation.security === security && operation.broker === broker;

/** Half of what a broker holds of a share, or all of it, goes to another one. */
function makeMoves(
  random: Random,
  day: string,
  history: readonly Operation[],
  { security, from, to }: { security: Security; from: Broker; to: Broker },
): Move[] {
  const held = truthOf(knownTo(from, history)).shares.get(security);
  if (!held) return [];
  const part = held.quantity % 4 === 0 && random(2) === 0 ? 2 : 1;
  const [leaving, arrival] = move(day, security, [held.quantity / part, held.costEur / part]);
  return [
    { ...leaving, broker: from },
    { ...arrival, broker: to },
  ];
}

interface HistoryOptions {
  sellsOut: boolean;
  /** Two of them are taken. */
  groups?: readonly (readonly Security[])[];
  hasSplits?: boolean;
  /** Shares go from the other brokers to this one. */
  movesTo?: Broker | undefined;
  /** They go from any of them to any other, "once": and none on from where they have come. */
  moves?: "often" | "once" | undefined;
  holdsCrypto?: boolean;
  /**
   * Shares become others or leave for money, dividends are announced, and there are taxes: each as far as
   * the brokers tell it.
   */
  tells?: Tells;
}

/**
 * Operations of about eight months at some brokers, whose shares lie in one account.
 *
 * Left out is what nobody could know afterwards: the order of a purchase and a sale of one share
 * on one day, as most files have no time; a split that one broker tells by the shares that he
 * added, and another who held some not at all; a second split of one share within a fortnight, which
 * can't be told from one that is booked twice; and shares that leave then, perhaps as many as it took.
 */
export function makeHistory(
  random: Random,
  brokers: readonly Broker[],
  options: HistoryOptions,
): Operation[] {
  const {
    sellsOut,
    groups = LOOKALIKES,
    hasSplits = true,
    movesTo,
    moves,
    holdsCrypto = false,
    tells,
  } = options;
  restartIds();
  const chosen = [...new Set(shuffled(random, groups).slice(0, 2).flat())];
  if (holdsCrypto) chosen.push(SECURITIES.bitcoin);
  if (tells) chosen.push(pick(random, [...SUCCESSORS.keys()]));
  const history: Operation[] = [];
  const heldAt = (broker: Broker, security: Security) =>
    truthOf(knownTo(broker, history)).shares.get(security)?.quantity ?? 0;

  /** Announced, and not paid yet. */
  let due: Dividend | undefined;

  function payDividend(day: string, security: Security, [broker, held]: readonly [Broker, number]) {
    const grossEur = toCents(held * 0.37);
    const taxEur = tells?.(broker, "DIVIDEND_TAX") ? toCents(grossEur * 0.15) : 0;
    const paid = { ...dividend(day, security, toCents(grossEur - taxEur), taxEur), broker };
    if (!tells?.(broker, "ANNOUNCEMENT")) return [paid];
    due = paid;
    return [{ ...announcement(day, security, grossEur), broker }];
  }

  function makeOperations(day: string): Operation[] {
    const traded = stillTraded(chosen, history);
    if (traded.length === 0) return [];
    const security = pick(random, traded);
    const trading = brokers.filter((one) => isTradedAt(one, security));
    const holdings = trading.map((one) => [one, heldAt(one, security)] as const);
    const holders = holdings.filter(([, quantity]) => quantity > 0);
    if (tells && holders.length > 0 && !isCrypto(security) && random(6) === 0) {
      const isLately = isSplitLately(history, security, day);
      return isLately ? [] : makeCorporateAction(random, { day, security, holders, tells });
    }
    const kind = random(12);
    if (kind < 6 && trading.length > 0) {
      return purchases(random, day, security, trading).map((purchase) =>
        purchase.broker && tells?.(purchase.broker, "TRANSACTION_TAX")
          ? withTransactionTax(purchase)
          : purchase,
      );
    }
    if (kind === 10) return [{ ...pay(day, -(100 + random(300))), broker: pick(random, brokers) }];
    if (kind === 11 && movesTo) {
      const from = holders.find(([one]) => one !== movesTo)?.[0];
      return from ? makeMoves(random, day, history, { security, from, to: movesTo }) : [];
    }
    if (kind === 11 && moves && !isSplitLately(history, security, day)) {
      const hasCome = (one: Broker) => history.some(isArrivalOf(security, one));
      const from = holders.find(([one]) => moves === "often" || !hasCome(one))?.[0];
      const to = trading.find((one) => one !== from);
      return from && to ? makeMoves(random, day, history, { security, from, to }) : [];
    }
    if (kind === 11 || holders.length === 0) return [];
    if (kind === 9) {
      const isSplit =
        hasSplits &&
        !isSplitLately(history, security, day) &&
        !(moves && isMovedLately(history, security, day));
      return isSplit ? splits(random, day, security, holders, tells) : [];
    }
    const [broker, held] = pick(random, holders);
    if (kind === 8) return payDividend(day, security, [broker, held]);
    if (held <= 2) return [];
    return sales(random, day, security, held, sellsOut).map((sale) => ({ ...sale, broker }));
  }

  let dayIndex = 0;
  for (let step = 0; step < 36; step += 1) {
    const day = dayAt(dayIndex);
    if (due) history.push({ ...due, day });
    due = undefined;
    const operations = makeOperations(day);
    const isPaidFor = brokers.every(
      (broker) => truthOf(knownTo(broker, [...history, ...operations])).cashEur >= 0,
    );
    const payment = { ...pay(day, 1000 + random(30) * 100), broker: pick(random, brokers) };
    const again = { ...pay(day, payment.amountEur), broker: payment.broker };
    if (operations.length > 0 && isPaidFor) history.push(...operations);
    else history.push(payment, ...(random(6) === 0 ? [again] : []));
    // The day after is free: figures may be typed on it.
    dayIndex += 2 + random(9);
  }
  return history;
}
