/*
 * What really happened in an account, and a plain ledger that says what it then holds. Tests tell
 * it to the application in many ways; nothing here knows how the application works.
 */

export interface Security {
  /** Without its legal form, which some brokers add. */
  name: string;
  legalForm: string;
  isin: string;
  /** As the market knows it: a bare one is listed in America. */
  symbol: string;
  place: string;
  currency: "EUR" | "USD";
  /** Where the same share is listed too. */
  elsewhere?: Listing;
  /** The company has taken another name since: some brokers go on calling it so. */
  formerly?: Listing & { name: string };
  /** What the market's search calls it, where its brokers don't. */
  foundAs?: string;
  /** As somebody types it who has found its symbol by a search. */
  isListed?: true;
}

interface Listing {
  symbol: string;
  place: string;
}

function security(
  [name, legalForm]: [name: string, legalForm: string],
  isin: string,
  symbol: string,
  place: string,
  others: Pick<Security, "elsewhere" | "formerly" | "foundAs"> = {},
): Security {
  const currency = symbol.includes(".") ? "EUR" : "USD";
  return { name, legalForm, isin, symbol, place, currency, ...others };
}

export const SECURITIES = {
  alphabetA: security(["Alphabet", "Inc."], "US02079K3059", "GOOGL", "xnas"),
  alphabetC: security(["Alphabet", "Inc."], "US02079K1079", "GOOG", "xnas"),
  total: security(["TotalEnergies", "SE"], "FR0000120271", "TTE.PA", "xpar"),
  totalInNewYork: security(["TotalEnergies", "SE"], "US89151E1091", "TTE", "xnys"),
  michelin: security(["Michelin", "SCA"], "FR001400AJ45", "ML.PA", "xpar"),
  moneyLion: security(["MoneyLion", "Inc."], "US60938K3041", "ML", "xnys"),
  airLiquide: security(["Air Liquide", "SA"], "FR0000120073", "AI.PA", "xpar"),
  c3: security(["C3.ai", "Inc."], "US12468P1049", "AI", "xnys"),
  bnp: security(["BNP Paribas", "SA"], "FR0000131104", "BNP.PA", "xpar"),
  fundOfBnp: security(["BNP Paribas Easy S&P 500", ""], "FR0011550185", "ESE.PA", "xpar"),
  worldAcc: security(["Vanguard FTSE All-World Acc", ""], "IE00BK5BQT80", "VWCE.DE", "xetr"),
  worldDist: security(["Vanguard FTSE All-World", ""], "IE00B3RBWM25", "VWRL.AS", "xams"),
  airbus: security(["Airbus", "SE"], "NL0000235190", "AIR.PA", "xpar", {
    elsewhere: { symbol: "AIR.DE", place: "xetr" },
  }),
  essilor: security(["EssilorLuxottica", "SA"], "FR0000121667", "EL.PA", "xpar"),
  esteeLauder: security(["Estee Lauder", "Companies Inc."], "US5184391044", "EL", "xnys", {
    foundAs: "The Estée Lauder Companies Inc.",
  }),
  tsmc: security(["TSMC (ADR)", ""], "US8740391003", "TSM", "xnys", {
    foundAs: "Taiwan Semiconductor Manufacturing Company Limited",
  }),
  world: security(["Core MSCI World USD (Acc)", ""], "IE00B4L5Y983", "IWDA.AS", "xams", {
    elsewhere: { symbol: "EUNL.DE", place: "xetr" },
    foundAs: "iShares Core MSCI World UCITS ETF USD (Acc)",
  }),
  engie: security(["Engie", "SA"], "FR0010208488", "ENGI.PA", "xpar", {
    formerly: { symbol: "GSZ.PA", place: "xpar", name: "GDF Suez" },
  }),
  bitcoin: security(["Bitcoin", ""], "XF000BTC0017", "BTC-USD", ""),
};

export const isCrypto = ({ isin }: Pick<Security, "isin">) => isin.startsWith("XF000");

/** Those of one group are easily taken for one another. */
const LOOKALIKES: readonly (readonly Security[])[] = [
  [SECURITIES.alphabetA, SECURITIES.alphabetC],
  [SECURITIES.total, SECURITIES.totalInNewYork],
  [SECURITIES.michelin, SECURITIES.moneyLion],
  [SECURITIES.airLiquide, SECURITIES.c3, SECURITIES.airbus],
  [SECURITIES.bnp, SECURITIES.fundOfBnp],
  [SECURITIES.worldAcc, SECURITIES.worldDist],
];

/** With those that people call otherwise than their brokers do. */
export const OF_MANY_NAMES: readonly (readonly Security[])[] = [
  ...LOOKALIKES,
  [SECURITIES.essilor, SECURITIES.esteeLauder],
  [SECURITIES.tsmc, SECURITIES.world],
  [SECURITIES.engie, SECURITIES.world],
];

export type Broker = "tradeRepublic" | "trading212" | "fortuneo" | "saxo";
export const BROKERS: readonly Broker[] = ["tradeRepublic", "trading212", "fortuneo", "saxo"];

interface OperationBase {
  id: number;
  day: string;
  /** A split happens at all of them. */
  broker?: Broker;
  /** What reached the account, or left it. */
  amountEur: number;
}

interface Payment extends OperationBase {
  type: "CASH_DEPOSIT" | "CASH_WITHDRAWAL";
}
interface Dividend extends OperationBase {
  type: "DIVIDEND";
  security: Security;
}
export interface Trade extends OperationBase {
  type: "BUY" | "SELL";
  security: Security;
  quantity: number;
  priceEur: number;
  feeEur: number;
  /** The parts of one order share it. */
  order: number;
}
export interface Split extends OperationBase {
  type: "SPLIT";
  security: Security;
  from: number;
  to: number;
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
export type Operation = Payment | Dividend | Trade | Split | Move;

export const isMove = (operation: Operation): operation is Move =>
  operation.type === "LEAVING" || operation.type === "ARRIVAL";

export const isPayment = (operation: Operation): operation is Payment =>
  operation.type === "CASH_DEPOSIT" || operation.type === "CASH_WITHDRAWAL";

export const securitiesOf = (history: readonly Operation[]) => [
  ...new Set(history.flatMap((operation) => (isPayment(operation) ? [] : [operation.security]))),
];

let lastId = 0;
const base = (day: string) => {
  lastId += 1;
  return { id: lastId, day };
};
const toCents = (amount: number) => Math.round(amount * 100) / 100;

export function pay(day: string, amountEur: number): Payment {
  const type = amountEur > 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL";
  return { ...base(day), type, amountEur };
}

function dividend(day: string, security: Security, amountEur: number): Dividend {
  return { ...base(day), type: "DIVIDEND", security, amountEur };
}

function trade(
  type: Trade["type"],
  day: string,
  security: Security,
  [quantity, priceEur, feeEur = 0]: readonly [quantity: number, priceEur: number, feeEur?: number],
): Trade {
  const value = quantity * priceEur;
  const amountEur = toCents(type === "BUY" ? -value - feeEur : value - feeEur);
  const named = { ...base(day), type, security };
  return { ...named, quantity, priceEur, feeEur, amountEur, order: named.id };
}

type TradeBuilder = (
  day: string,
  security: Security,
  figures: Parameters<typeof trade>[3],
) => Trade;
export const buy: TradeBuilder = (...about) => trade("BUY", ...about);
export const sell: TradeBuilder = (...about) => trade("SELL", ...about);

/** After the split every `from` shares are `to` shares. */
type Ratio = readonly [from: number, to: number];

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

export interface Truth {
  shares: Map<Security, { quantity: number; costEur: number }>;
  cashEur: number;
  contributionsEur: number;
  /** By the id of the sale. */
  gains: Map<number, number>;
}

/**
 * The shares of all brokers of an account have one average cost. Those that leave it take along what
 * was paid for them, and those that arrive bring it.
 */
export function truthOf(history: readonly Operation[]): Truth {
  const truth: Truth = { shares: new Map(), cashEur: 0, contributionsEur: 0, gains: new Map() };
  let underwayEur: number | undefined;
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
    } else if (operation.type === "SELL") {
      const costEur = (held.costEur * operation.quantity) / held.quantity;
      truth.gains.set(operation.id, amountEur - costEur);
      held.quantity -= operation.quantity;
      held.costEur -= costEur;
    } else if (operation.type === "SPLIT") {
      held.quantity *= operation.to / operation.from;
    } else if (operation.type === "LEAVING") {
      underwayEur = (held.costEur * operation.quantity) / held.quantity;
      held.quantity -= operation.quantity;
      held.costEur -= underwayEur;
      truth.contributionsEur -= underwayEur;
    } else if (operation.type === "ARRIVAL") {
      const costEur = underwayEur ?? operation.costEur;
      held.quantity += operation.quantity;
      held.costEur += costEur;
      truth.contributionsEur += costEur;
    }
    if (held.quantity > 0) truth.shares.set(security, held);
    else truth.shares.delete(security);
  }
  return truth;
}

export type Random = (below: number) => number;

/** The same numbers for the same seed: a failure can be looked at again. */
export function randomOf(seed: number): Random {
  let state = seed * 7919 + 17;
  return (below) => {
    state = (state * 48_271) % 2_147_483_647;
    return Math.floor((state / 2_147_483_647) * below);
  };
}

export function pick<Item>(random: Random, items: readonly Item[]): Item {
  return items[random(items.length)] as Item;
}

export function shuffled<Item>(random: Random, items: readonly Item[]): Item[] {
  const left = [...items];
  return items.flatMap(() => left.splice(random(left.length), 1));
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

const TELLS_SPLITS: readonly Broker[] = ["tradeRepublic", "saxo"];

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
  const atAnother = { ...again, broker: pick(random, brokers) };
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
): Split[] {
  const telling = holdings.filter(([broker]) => TELLS_SPLITS.includes(broker)).length;
  if (telling > 0 && telling < holdings.length) return [];
  const canHalve = holdings.every(([, quantity]) => quantity % 4 === 0);
  const ratio = pick<Ratio>(random, [[1, 2], [1, 4], canHalve ? [2, 1] : [1, 3]]);
  return [split(day, security, ratio, Object.fromEntries(holdings))];
}

const isSplitLately = (history: readonly Operation[], security: Security, day: string) =>
  history.some(
    (operation) =>
      operation.type === "SPLIT" &&
      operation.security === security &&
      Date.parse(day) - Date.parse(operation.day) < 20 * 86_400_000,
  );

/** Half of what a broker holds of a share, or all of it, goes to another one. */
function moves(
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
  holdsCrypto?: boolean;
}

/**
 * Operations of about eight months at some brokers, whose shares lie in one account.
 *
 * Left out is what nobody could know afterwards: the order of a purchase and a sale of one share
 * on one day, as most files have no time; a split that one broker tells by the shares that he
 * added, and another who held some not at all; and a second split of one share within a fortnight,
 * which can't be told from one that is booked twice.
 */
export function makeHistory(
  random: Random,
  brokers: readonly Broker[],
  options: HistoryOptions,
): Operation[] {
  const { sellsOut, groups = LOOKALIKES, hasSplits = true, movesTo, holdsCrypto = false } = options;
  lastId = 0; // references of the brokers are made of it: the same for the same seed
  const securities = [...new Set(shuffled(random, groups).slice(0, 2).flat())];
  if (holdsCrypto) securities.push(SECURITIES.bitcoin);
  const history: Operation[] = [];
  const heldAt = (broker: Broker, security: Security) =>
    truthOf(knownTo(broker, history)).shares.get(security)?.quantity ?? 0;

  function makeOperations(day: string): Operation[] {
    const security = pick(random, securities);
    const trading = brokers.filter((one) => isTradedAt(one, security));
    const holdings = trading.map((one) => [one, heldAt(one, security)] as const);
    const holders = holdings.filter(([, quantity]) => quantity > 0);
    const kind = random(12);
    if (kind < 6 && trading.length > 0) return purchases(random, day, security, trading);
    if (kind === 10) return [{ ...pay(day, -(100 + random(300))), broker: pick(random, brokers) }];
    if (kind === 11 && movesTo) {
      const from = holders.find(([one]) => one !== movesTo)?.[0];
      return from ? moves(random, day, history, { security, from, to: movesTo }) : [];
    }
    if (kind === 11 || holders.length === 0) return [];
    if (kind === 9) {
      const isSplit = hasSplits && !isSplitLately(history, security, day);
      return isSplit ? splits(random, day, security, holders) : [];
    }
    const [broker, held] = pick(random, holders);
    if (kind === 8) return [{ ...dividend(day, security, toCents(held * 0.37)), broker }];
    if (held <= 2) return [];
    return sales(random, day, security, held, sellsOut).map((sale) => ({ ...sale, broker }));
  }

  let dayIndex = 0;
  for (let step = 0; step < 36; step += 1) {
    const day = dayAt(dayIndex);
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
