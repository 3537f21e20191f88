import { afterEach, describe, test, vi } from "vitest";
import { addDays } from "../core/format/calendar";
import { expectAnnualBoxes } from "../testing/annualBoxes";
import { brokerFile, brokerTells, formsOf, tellsMove } from "../testing/brokerFiles";
import { isKnownSplit, setKnownSplits } from "../testing/knownMarket";
import { saveFormsUntouched } from "../testing/openedForms";
import { enterCosts, withSecondThoughts, withTypedSplits } from "../testing/secondThoughts";
import {
  bareSymbol,
  enter,
  enterRatio,
  enterUntold,
  expectShown,
  readFile,
  remove,
  startWithEmptyAccount,
  type TickerOf,
  turnTo,
  typedEntry,
  typeFigures,
} from "../testing/tellApplication";
import {
  BROKERS,
  type Broker,
  buy,
  dayAt,
  isCorporateAction,
  isMove,
  knownTo,
  LAST_DAY,
  makeHistory,
  move,
  type Operation,
  pay,
  pick,
  type Random,
  randomOf,
  type Security,
  type Split,
  securitiesOf,
  shuffled,
  toCents,
  truthOf,
} from "../testing/trueHistory";

/*
 * Securities with difficult names are bought and sold at several brokers. What happened reaches the
 * application in pieces, as it does with people: files that overlap, in any order, entries and
 * figures that were typed before, mistakes that are put right, rows that the user enters anew. Each
 * time it must end with the shares, the cash, the contributions, the gains and the tax return that
 * are true.
 *
 * Only what somebody can know is asked for. So figures are typed on a day without operations, files
 * have whole days and reach the present without a gap, and what is corrected was typed and not told
 * by a file yet.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

interface Telling {
  brokers: 1 | 2;
  /** The user has a table of his purchases and sales, without what they have cost beside the price. */
  hasOwnTable?: boolean;
  /** So many operations are typed, and told by a file later. */
  typedOperations?: number;
  /** What the account held on a day between, before anything else is told. */
  hasTypedFigures?: boolean;
  /** An entry with a wrong amount is corrected, and one of nothing is deleted. */
  hasMistakes?: boolean;
  /** Rows get notes, or are deleted and entered again, and splits are entered too. */
  hasSecondThoughts?: boolean;
  /** Shares go from one broker to the other, and some are crypto-assets. */
  changesBroker?: boolean;
  /** They go from any of them to any other. */
  movesAmongAll?: boolean;
  /** All that these brokers tell of happens: exchanges, takeovers, taxes. */
  at?: readonly Broker[];
  /** Of each security some shares are always left. */
  keepsSome?: boolean;
}

const TELLINGS: Record<string, Telling> = {
  "by the files of a broker": { brokers: 1 },
  "by the files of two brokers": { brokers: 2 },
  "by entries and files": { brokers: 2, typedOperations: 8 },
  "by figures and files": { brokers: 1, hasTypedFigures: true },
  "by all of them, with mistakes": {
    brokers: 2,
    typedOperations: 4,
    hasTypedFigures: true,
    hasMistakes: true,
    keepsSome: true,
  },
  "by files, with second thoughts": { brokers: 2, hasSecondThoughts: true },
  "by files and a table of his own, while shares go to any broker": {
    brokers: 2,
    hasOwnTable: true,
    movesAmongAll: true,
  },
  "after a change of broker": { brokers: 2, changesBroker: true },
  "while shares go from any broker to any other": { brokers: 2, movesAmongAll: true },
  "by figures, entries and files, while shares go to any broker": {
    brokers: 2,
    typedOperations: 4,
    hasTypedFigures: true,
    movesAmongAll: true,
  },
  "by all of them, after a change of broker": {
    brokers: 2,
    typedOperations: 4,
    hasTypedFigures: true,
    hasSecondThoughts: true,
    changesBroker: true,
  },
};

const TELLING_ARRIVALS: readonly Broker[] = [
  "tradeRepublic",
  "trading212",
  "fortuneo",
  "saxo",
  "interactiveBrokers",
  "boursobank",
];

/** At each of them, and at two. */
const TELLING_ACTIONS: readonly (readonly Broker[])[] = [
  ["tradeRepublic"],
  ["trading212"],
  ["fortuneo"],
  ["degiro"],
  ["interactiveBrokers"],
  ["boursobank"],
  ["trading212", "interactiveBrokers"],
];

const MOVING_BROKERS: readonly Broker[] = [
  ...BROKERS,
  "degiro",
  "interactiveBrokers",
  "boursobank",
];

const ACTIONS: Record<string, Omit<Telling, "brokers">> = {
  "by files": {},
  "by entries, figures and files": { typedOperations: 4, hasTypedFigures: true },
  "by files, with second thoughts": { hasSecondThoughts: true },
};

interface Step {
  name: string;
  tell: () => Promise<void>;
}

/** Between two steps the user looks into a form, and saves it as it is. */
async function tellAll(steps: readonly Step[], seed: number): Promise<void> {
  const random = randomOf(seed);
  for (const { tell } of steps) {
    await tell();
    await saveFormsUntouched(random);
  }
}

type Days = readonly [from: string, to: string];

/** One file, one for each month, or two that overlap. */
function periodsFrom(random: Random, from: string): Days[] {
  const months = Array.from({ length: 13 }, (_, index) =>
    new Date(Date.UTC(2024, 6 + index, 1)).toISOString().slice(0, 7),
  );
  const monthly = months
    .filter((month) => month >= from.slice(0, 7))
    .map((month): Days => [`${month}-01` > from ? `${month}-01` : from, `${month}-31`]);
  const [early, late] = [dayAt(70 + random(30)), dayAt(110 + random(30))];
  const halves: Days[] = [
    [from, late],
    [from > early ? from : early, LAST_DAY],
  ];
  return pick(random, [[[from, LAST_DAY]], monthly, halves]);
}

function filesOf(
  random: Random,
  history: readonly Operation[],
  brokers: readonly Broker[],
  from: string,
  areArrivalsOnTop?: boolean,
): Step[] {
  const withoutIsin = random(2) === 0;
  return brokers.flatMap((broker) => {
    const own = knownTo(broker, history);
    const isToldTwice = broker === "tradeRepublic" && random(3) === 0;
    const files = [
      ...formsOf(broker).flatMap((form) => {
        // Some customers have the plain one alone.
        if (form === "saxoDetailed") return [];
        return periodsFrom(random, from).map((days) => ({ form, days }));
      }),
      ...(isToldTwice
        ? [{ form: "tradeRepublicStatement" as const, days: [from, LAST_DAY] as const }]
        : []),
    ];
    return files.flatMap(({ form, days: [first, last] }) => {
      const rows = own.filter(({ day }) => day >= first && day <= last);
      const text = brokerFile(form, rows, { withoutIsin });
      return text
        ? [
            {
              name: `${form} ${first}…${last}`,
              tell: () => readFile(text, "typed", areArrivalsOnTop),
            },
          ]
        : [];
    });
  });
}

/** He reads it each time that it has grown. */
function ownTablesOf(random: Random, history: readonly Operation[], from: string): Step[] {
  return [dayAt(70 + random(100)), LAST_DAY].flatMap((last) => {
    const rows = history.filter(({ day }) => day >= from && day <= last);
    const text = brokerFile("ownTable", rows);
    return text ? [{ name: `ownTable …${last}`, tell: () => readFile(text) }] : [];
  });
}

function entriesOf(operations: readonly Operation[], tickerOf: TickerOf): Step[] {
  return operations.map((operation) => {
    const tell = () => enter(typedEntry(operation, tickerOf));
    return { name: `typed: ${operation.type} of ${operation.day}`, tell };
  });
}

/** Typed with a wrong amount at first. */
function mistyped(operation: Operation, tickerOf: TickerOf): Step {
  const wrong = { ...operation, amountEur: operation.amountEur * 10 };
  const tell = async () => {
    await enter(typedEntry(wrong, tickerOf));
    await enter({ ...typedEntry(operation, tickerOf), userEdited: true });
  };
  return { name: `typed wrong, and corrected: ${operation.type} of ${operation.day}`, tell };
}

/** The steps with a purchase somewhere between that never was, and its deletion later. */
function withInvention(random: Random, steps: readonly Step[], security: Security): Step[] {
  const day = dayAt(1 + random(200));
  const invention = typedEntry(buy(day, security, [97, 13.37]));
  const place = random(steps.length + 1);
  const end = place + random(steps.length - place + 1);
  return [
    ...steps.slice(0, place),
    { name: `typed: a purchase of ${day} that never was`, tell: () => enter(invention) },
    ...steps.slice(place, end),
    { name: "its deletion", tell: () => remove(invention) },
    ...steps.slice(end),
  ];
}

/** "AI" alone could be either of two. */
function tickersOfUser(random: Random, history: readonly Operation[]): TickerOf {
  const traded = securitiesOf(history);
  const isShort = random(3) === 0;
  return (security) => {
    const alike = traded.filter((one) => bareSymbol(one) === bareSymbol(security));
    return isShort && alike.length === 1 ? bareSymbol(security) : security.symbol;
  };
}

const isTold = (move: Operation | undefined) =>
  move !== undefined && isMove(move) && tellsMove(move.broker as Broker, move);

const isSplit = (operation: Operation): operation is Split => operation.type === "SPLIT";
/** Neither the brokers nor the market tell its ratio. */
const isOfUnknownSize = (split: Split) =>
  !split.held.tradeRepublic && !(split.held.saxo && isKnownSplit(split));

function brokersOf(random: Random, telling: Telling): readonly Broker[] {
  const { brokers, changesBroker, movesAmongAll, at } = telling;
  if (at) return at;
  if (movesAmongAll) return shuffled(random, MOVING_BROKERS).slice(0, brokers);
  const all = shuffled(random, BROKERS);
  if (!changesBroker) return all.slice(0, brokers);
  return [...all.filter((broker) => broker !== "tradeRepublic").slice(0, 1), "tradeRepublic"];
}

/**
 * Sales of shares that were there before a file begins, and all gone before the figures were typed:
 * nobody could tell their cost. Nothing where a security wasn't typed any more: what it had before
 * isn't known at all.
 */
function salesWithoutCost(history: readonly Operation[], from: string, typedOn: string) {
  const heldOn = (isPast: (operation: Operation) => boolean) =>
    truthOf(history.filter(isPast)).shares;
  const typed = heldOn(({ day }) => day <= typedOn);
  const without = new Set<number>();
  for (const security of heldOn(({ day }) => day < from).keys()) {
    const sales = history.filter(
      (operation) =>
        (operation.type === "SELL" || operation.type === "TAKEOVER") &&
        operation.security === security &&
        operation.day >= from &&
        operation.day <= typedOn,
    );
    const isLast = ({ id }: Operation) => !heldOn((other) => other.id <= id).has(security);
    const last = sales.findIndex(isLast);
    if (last >= 0 && !typed.has(security)) return undefined;
    for (const { id } of sales.slice(0, last + 1)) without.add(id);
  }
  return without;
}

async function tellHistory(seed: number, telling: Telling): Promise<void> {
  const { hasTypedFigures = false, typedOperations = 0, hasMistakes = false } = telling;
  const random = randomOf(seed);
  const { hasSecondThoughts = false, changesBroker = false, movesAmongAll = false } = telling;
  const { hasOwnTable = false } = telling;
  const brokers = brokersOf(random, telling);
  const history = makeHistory(random, brokers, {
    sellsOut: !telling.keepsSome,
    movesTo: changesBroker ? "tradeRepublic" : undefined,
    moves: movesAmongAll ? "once" : undefined,
    holdsCrypto: changesBroker,
    ...(telling.at && { tells: brokerTells }),
  });
  const splits = history.filter(isSplit);
  const isTwiceTold = ({ held }: Split) => held.tradeRepublic && held.saxo;
  setKnownSplits(splits.filter((split) => isTwiceTold(split) || random(4) > 0));
  const tickerOf = tickersOfUser(random, history);

  const days = history.map(({ day }) => day);
  const lastTyped = hasTypedFigures ? 6 + random(days.length - 12) : -1;
  const typedOn = days[lastTyped] ?? "";
  const startsLate = hasTypedFigures && random(2) === 0 && !telling.at;
  const firstOfFile = (startsLate && days[random(lastTyped)]) || dayAt(0);
  const withoutCost = salesWithoutCost(history, firstOfFile, typedOn);
  const from = withoutCost ? firstOfFile : dayAt(0);
  const steps: Step[] = [];
  if (hasTypedFigures) {
    const truth = truthOf(history.filter(({ day }) => day <= typedOn));
    const nextDay = addDays(typedOn, 1);
    const tell = () => typeFigures(truth, nextDay, tickerOf);
    steps.push({ name: `typed: the figures of ${nextDay}`, tell });
  }
  const typed = history
    .filter(
      (operation) => operation.day > typedOn && !isMove(operation) && !isCorporateAction(operation),
    )
    .slice(0, typedOperations);
  const [first, ...others] = typed;
  if (first && hasMistakes) steps.push(mistyped(first, tickerOf), ...entriesOf(others, tickerOf));
  else steps.push(...entriesOf(typed, tickerOf));

  const ownTable = hasOwnTable ? ownTablesOf(random, history, from) : [];
  const files = shuffled(random, [...filesOf(random, history, brokers, from), ...ownTable]);
  // One broker tells that they have left. That they have come, the user enters: also where the other one
  // tells it too, in a file that is read later.
  const arrivals = history.filter((arrival) => {
    const leaving = history.find(({ id }) => id === arrival.id - 1);
    return arrival.type === "ARRIVAL" && arrival.day >= from && isTold(leaving);
  });
  for (const arrival of arrivals.filter((one) => !isTold(one) || one.id % 2 === 0)) {
    const name = `typed: ${arrival.type} of ${arrival.day}`;
    const tell = () => enterUntold(typedEntry(arrival, tickerOf));
    files.splice(arrival.id % (files.length + 1), 0, { name, tell });
  }
  const isTyped = (split: Split) => typed.includes(split);
  const typedSplits = splits.filter(
    (split) => hasSecondThoughts && split.day > typedOn && !isTyped(split) && random(2) === 0,
  );
  const bought = pick(random, securitiesOf(history));
  steps.push(...(hasMistakes ? withInvention(random, files, bought) : files));
  const isLacking = (split: Split) => !isTyped(split) && !typedSplits.includes(split);
  const incomplete = splits.filter(
    (split) => isOfUnknownSize(split) && split.day >= from && isLacking(split),
  );
  for (const split of incomplete) {
    steps.push({ name: `typed: the ratio of ${split.day}`, tell: () => enterRatio(split) });
  }
  if (random(3) === 0) steps.push(pick(random, files));

  const told = hasSecondThoughts
    ? withSecondThoughts(
        random,
        withTypedSplits(random, steps, typedSplits, hasTypedFigures ? 1 : 0),
        history,
      )
    : steps;

  await startWithEmptyAccount();
  await tellAll(told, seed);
  const isKnown = ({ id, day }: Operation) => day >= from && !withoutCost?.has(id);
  expectTruth(history, isKnown, told);
}

/** What the account that is told of shows: the gains of those sales that somebody can know. */
function expectTruth(
  history: readonly Operation[],
  isKnown: (operation: Operation) => boolean,
  told: readonly Step[],
): void {
  const { shares, gains, ...money } = truthOf(history);
  const names = [...shares].map(([{ symbol }, { quantity }]) => `${quantity} ${symbol}`);
  const sales = history.filter((operation) => gains.has(operation.id) && isKnown(operation));
  const story = [...told.map(({ name }) => name), `true: ${names.join(", ")}`, ""].join("\n");
  expectShown(
    {
      ...money,
      shares: [...shares.values()].map(({ quantity, costEur }) => [quantity, costEur]),
      gains: sales.map(({ id }) => gains.get(id) ?? 0),
    },
    story,
  );
  expectAnnualBoxes(history, isKnown, story);
}

/** Each of two brokers has an account of its own, and shares go from the one to the other. */
async function tellOfTwoAccounts(seed: number, isAnyBroker = false): Promise<void> {
  const random = randomOf(seed);
  const brokers = brokersOf(random, {
    brokers: 2,
    changesBroker: !isAnyBroker,
    movesAmongAll: isAnyBroker,
  });
  const history = makeHistory(random, brokers, {
    sellsOut: true,
    holdsCrypto: true,
    ...(isAnyBroker ? { moves: "often" } : { movesTo: "tradeRepublic" }),
  });
  const splits = history.filter(isSplit);
  setKnownSplits(splits);
  const from = dayAt(0);
  const stepsOf = (broker: Broker): Step[] => [
    ...filesOf(random, history, [broker], from),
    ...entriesOf(
      knownTo(broker, history).filter((one) => isMove(one) && !tellsMove(broker, one)),
      ({ symbol }) => symbol,
    ),
  ];
  const inAccount = (broker: Broker, steps: readonly Step[]) =>
    steps.map(({ name, tell }) => {
      const tellThere = () => {
        turnTo(broker);
        return tell();
      };
      return { name: `${broker}: ${name}`, tell: tellThere };
    });
  const steps = shuffled(
    random,
    brokers.flatMap((broker) => inAccount(broker, stepsOf(broker))),
  );
  for (const broker of brokers) {
    const untold = splits.filter(
      ({ held }) => held[broker] && !["saxo", "tradeRepublic"].includes(broker),
    );
    const ratios = untold.map((split) => ({
      name: `typed: the ratio of ${split.day}`,
      tell: () => enterRatio(split),
    }));
    steps.push(...inAccount(broker, ratios));
  }
  if (!isAnyBroker)
    steps.push({ name: "typed: what arrived had cost", tell: () => enterCosts(history) });

  await startWithEmptyAccount(...brokers);
  await tellAll(steps, seed);
  for (const broker of brokers) {
    turnTo(broker);
    expectTruth(knownTo(broker, history), () => true, steps);
  }
}

/**
 * All that the user has entered or typed of an account goes to a broker whose file tells it, or as much comes from
 * elsewhere.
 */
async function tellOfNewBroker(seed: number): Promise<void> {
  const random = randomOf(seed);
  const isMore = random(2) === 0;
  // What has come from elsewhere had a cost, which he can say of these alone.
  const broker = isMore ? "tradeRepublic" : pick(random, TELLING_ARRIVALS);
  // A split of what lies at two brokers nobody could tell.
  const history = makeHistory(random, [broker], { sellsOut: true, hasSplits: !isMore });
  setKnownSplits(history.filter(isSplit));
  const until = (day: string) => history.filter((operation) => operation.day <= day);
  const isHolding = ({ day }: Operation) => truthOf(until(day)).shares.size > 0;
  const { day } = shuffled(random, history).find(isHolding) ?? { day: LAST_DAY };
  const before = until(day);
  const after = history.filter((operation) => operation.day > day);
  const { shares, cashEur } = truthOf(before);
  const movedOn = addDays(day, 1);
  const arrived: Operation[] = [...shares].map(([security, { quantity, costEur }]) => {
    const [, arrival] = move(movedOn, security, [quantity, costEur]);
    return { ...arrival, broker };
  });
  if (arrived.length > 0 && cashEur > 0)
    arrived.push({ ...pay(movedOn, toCents(cashEur)), broker });

  const isTyped = random(2) === 0;
  const typed = {
    name: `typed: the figures of ${day}`,
    tell: () => typeFigures(truthOf(before), day),
  };
  const steps = [
    ...(isTyped ? [typed] : entriesOf(before, ({ symbol }) => symbol)),
    ...shuffled(
      random,
      filesOf(random, [...arrived, ...after], [broker], movedOn, isMore || undefined),
    ),
  ];
  if (isMore) steps.push({ name: "typed: what arrived had cost", tell: () => enterCosts(arrived) });
  for (const split of after.filter(isSplit).filter(isOfUnknownSize)) {
    steps.push({ name: `typed: the ratio of ${split.day}`, tell: () => enterRatio(split) });
  }
  await startWithEmptyAccount();
  await tellAll(steps, seed);
  const isKnown = (operation: Operation) => !isTyped || operation.day > day;
  expectTruth(isMore ? [...before, ...arrived, ...after] : history, isKnown, steps);
}

const COUNT = Number(process.env.SEEDS ?? 20);
const START = Number(process.env.START ?? 1);
const SEEDS = [
  ...Array.from({ length: COUNT }, (_, index) => START + index),
  50_255, // what was missing when files were read one by one confirmed itself
];

describe.each(Object.entries(TELLINGS))("a true history is told %s", (_name, telling) => {
  test.each(SEEDS)("seed %i", (seed) => tellHistory(seed, telling));
});

describe.each(Object.entries(ACTIONS))("shares become others, told %s", (_name, telling) => {
  test.each(SEEDS)("seed %i", (seed) => {
    const at = TELLING_ACTIONS[seed % TELLING_ACTIONS.length] ?? [];
    return tellHistory(seed, { ...telling, at, brokers: at.length > 1 ? 2 : 1 });
  });
});

describe("shares go from one account to another", () => {
  // 70019: a price that was entered beside the cost that the other account knew left shares without any.
  test.each([...SEEDS, 70_019])("seed %i", (seed) => tellOfTwoAccounts(seed));
});

describe("shares go from any broker to any other, and take their cost along", () => {
  test.each(SEEDS)("seed %i", (seed) => tellOfTwoAccounts(seed, true));
});

describe("an account goes to a broker who tells what arrives", () => {
  test.each(SEEDS)("seed %i", tellOfNewBroker);
});
