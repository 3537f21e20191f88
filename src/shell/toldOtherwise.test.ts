/*
 * Checks that an event counts once when a broker's file tells it and the user types it too,
 * perhaps as another kind of entry or some days off. From a seed, makeEvents builds a true history
 * in which each event carries its operations and the forms that a user could type. tell makes
 * files of the operations, mixes typed forms among them, feeds it all to an empty account and
 * compares the outcome with the history. The choices share one random generator, so changing the
 * order of its calls changes the story of a seed.
 */
import { afterEach, describe, test, vi } from "vitest";
import { addDays } from "../core/format/calendar";
import { expectTold } from "../testing/annualBoxes";
import { brokerTells, download, formsOf } from "../testing/brokerFiles";
import { setKnownSplits } from "../testing/knownMarket";
import { readFile, startWithEmptyAccount } from "../testing/tellApplication";
import {
  type Broker,
  buy,
  dayAt,
  dividend,
  exchange,
  LAST_DAY,
  move,
  type Operation,
  pay,
  pick,
  type Random,
  type Ratio,
  randomOf,
  restartIds,
  SECURITIES,
  type Security,
  SUCCESSORS,
  sell,
  shuffled,
  split,
  takeover,
  toCents,
  truthOf,
} from "../testing/trueHistory";
import {
  enterForms,
  formsOfArrival,
  formsOfDividend,
  formsOfExchange,
  formsOfReinvested,
  formsOfSplit,
  formsOfTakeover,
  formsOfTrade,
  type TypedForm,
} from "../testing/typedForms";

/*
 * The user types what happens, in any form that the dialog allows, and a broker's file tells it in its own.
 * Each event counts once.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  // Imported in here because vi.mock is lifted above the imports of the file. The exports of
  // knownMarket replace those of the same name, and the rest of the module stays real.
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

/** Something that happens to the shares of which so many are held. */
interface Happening {
  day: string;
  security: Security;
  held: number;
}

/**
 * The operations are what truly happened; files and expected result both come from them. The forms
 * are alternatives: one is picked, and it may have several entries.
 */
interface TrueEvent {
  operations: Operation[];
  forms: TypedForm[];
  /** No file tells all of it. */
  isAlwaysTyped?: true;
  /** So many days may lie between it and the day that the user gives it. */
  daysApart: number;
}

type MakeEvent = (random: Random, happening: Happening) => TrueEvent;

const priceOf = (random: Random) => 20 + random(8000) / 100;

/** The same kind of entry is compared by its day; one of another kind may lie some days apart. */
const inAnyForm = (random: Random, forms: TypedForm[], operations: Operation[]): TrueEvent => {
  // The form of the event's own kind has to come first, since index 0 alone demands the exact day.
  const form = random(forms.length);
  return { operations, forms: [forms[form] ?? []], daysApart: form === 0 ? 0 : 4 };
};

const EVENTS: Record<string, MakeEvent> = {
  purchase: (random, { day, security }) => {
    const bought = buy(day, security, [2 * (1 + random(10)), priceOf(random), 1]);
    return inAnyForm(random, formsOfTrade(bought), [bought]);
  },
  sale: (random, { day, security, held }) => {
    const sold = sell(day, security, [toCents(held / 2), priceOf(random), 1]);
    return inAnyForm(random, formsOfTrade(sold), [sold]);
  },
  dividend: (random, { day, security, held }) => {
    const paid = dividend(day, security, toCents(held * 0.37));
    return inAnyForm(random, formsOfDividend(paid), [paid]);
  },
  savingsPlan: (random, { day, security }) => {
    const priceEur = priceOf(random);
    // The plan spends 100 and buys fractions: at a price of 30 the file tells 3.3333 shares and
    // the user types 3.33. The amount is set outright, as quantity times price would give 99.999.
    const quantity = Number((100 / priceEur).toFixed(4));
    const bought = { ...buy(day, security, [quantity, priceEur]), amountEur: -100 };
    const rounded = { ...bought, quantity: toCents(quantity) };
    // Of so many whole shares there may be another purchase.
    const daysApart = Number.isInteger(quantity) ? 0 : 1;
    return { operations: [bought], forms: formsOfTrade(rounded), daysApart };
  },
  reinvested: (random, { day, security, held }) => {
    const amountEur = toCents(held * 0.37);
    const priceEur = priceOf(random);
    const quantity = Number((amountEur / priceEur).toFixed(4));
    const paid = dividend(day, security, amountEur);
    const bought = { ...buy(day, security, [quantity, priceEur]), amountEur: -amountEur };
    return { operations: [paid, bought], forms: formsOfReinvested(paid, bought), daysApart: 0 };
  },
  arrival: (random, { day, security }) => {
    const quantity = 2 * (1 + random(10));
    const [, arrived] = move(day, security, [quantity, toCents(quantity * priceOf(random))]);
    return {
      operations: [arrived],
      forms: formsOfArrival(arrived),
      isAlwaysTyped: true,
      daysApart: 4,
    };
  },
  split: (random, { day, security, held }) => {
    // A ratio is old shares to new ones. Two are merged into one only where the holding divides by
    // four, so 20 become 10, still whole and even; otherwise that choice is one into three.
    const ratio = pick<Ratio>(random, [[1, 2], [1, 10], held % 4 === 0 ? [2, 1] : [1, 3]]);
    const happened = split(day, security, ratio, {});
    const forms = formsOfSplit(happened, held);
    return { operations: [happened], forms, daysApart: 4 };
  },
  bonus: (_random, { day, security, held }) => {
    // One free share for each full ten: 25 held become 27, a true ratio of 25 to 27. The user
    // types 10 to 11, which taken literally would give 27.5.
    const given = held + Math.floor(held / 10);
    const happened = { ...split(day, security, [held, given], {}), isBonus: true as const };
    const forms = formsOfSplit(happened, held, [10, 11]);
    return { operations: [happened], forms, daysApart: 4 };
  },
  exchange: (random, { day, security, held }) => {
    const successor = SUCCESSORS.get(security) ?? security;
    const ratio = pick<Ratio>(random, [[1, 1], [1, 3], held % 2 === 0 ? [2, 1] : [1, 2]]);
    const figures = { quantity: held, ratio, priceEur: priceOf(random) };
    const happened = exchange(day, [security, successor], figures);
    return { operations: [happened], forms: formsOfExchange(happened), daysApart: 4 };
  },
  takeover: (random, { day, security, held }) => {
    const happened = takeover(day, security, [held, priceOf(random)]);
    return { operations: [happened], forms: formsOfTakeover(happened), daysApart: 4 };
  },
};

const BROKERS: readonly Broker[] = [
  "degiro",
  "fortuneo",
  "interactiveBrokers",
  "saxo",
  "tradeRepublic",
  "trading212",
];

/**
 * What brokerTells is asked for a kind of event. A kind that isn't listed passes without this
 * question.
 */
const TOLD: Partial<Record<string, Parameters<typeof brokerTells>[1]>> = {
  split: "SPLIT",
  bonus: "BONUS",
  exchange: "EXCHANGE",
  takeover: "TAKEOVER",
};

interface Typed extends TrueEvent {
  name: string;
  day: string;
}

function makeEvents(random: Random, broker: Broker): Typed[] {
  restartIds();
  const securities = [SECURITIES.peugeot, SECURITIES.total, SECURITIES.michelin];
  const start = dayAt(0);
  const bought = securities.map((security) =>
    buy(start, security, [20 + 4 * random(10), priceOf(random)]),
  );
  // Without forms the beginning is never typed, so the files have to tell it. The money suffices
  // for what follows: three holdings of up to 56 shares at 99.99 cost less than 17,000, and six
  // later purchases about 12,000 at most.
  const events: Typed[] = [
    {
      name: "beginning",
      day: start,
      operations: [pay(start, 50_000), ...bought],
      forms: [],
      daysApart: 0,
    },
  ];
  const kinds = Object.keys(EVENTS).filter((kind) => {
    // Of shares that come from another broker this one tells nothing.
    if (kind === "arrival") return broker !== "degiro";
    const told = TOLD[kind];
    return !told || brokerTells(broker, told);
  });
  for (let step = 1; step <= 6; step += 1) {
    // Events fall on days 30 to 37, 60 to 67 and so on, at least 23 days apart. An entry typed
    // four days off therefore stays far from the neighbouring event.
    const day = dayAt(30 * step + random(8));
    const { shares } = truthOf(events.flatMap(({ operations }) => operations));
    const [security, { quantity: held }] = pick(
      random,
      [...shares].filter(([, { quantity }]) => quantity > 1),
    );
    const isSuccessor = [...SUCCESSORS.values()].includes(security);
    const possible = kinds.filter((kind) => {
      if (kind === "exchange") return SUCCESSORS.has(security);
      if (kind === "bonus") return held >= 10;
      // A takeover takes the whole holding away, so another security has to remain for the next
      // step.
      return kind !== "takeover" || (!isSuccessor && shares.size > 1);
    });
    const name = pick(random, possible);
    const event = EVENTS[name]?.(random, { day, security, held });
    if (!event) continue;
    // The splits above are made with an empty held, as they don't know the broker; its holding
    // before the split is filled in here.
    const operations = event.operations.map((operation) =>
      operation.type === "SPLIT" ? { ...operation, held: { [broker]: held } } : operation,
    );
    events.push({ ...event, name: `${name} of ${security.symbol}`, day, operations });
  }
  return events;
}

async function tell(broker: Broker, seed: number): Promise<void> {
  const random = randomOf(seed);
  const events = makeEvents(random, broker);
  const history = events.flatMap(({ operations }) => operations);
  setKnownSplits(history.filter((operation) => operation.type === "SPLIT"));

  const files = formsOf(broker).flatMap((form) => {
    // Both halves have the days from early to late. As early is at most day 89 and late at least
    // day 100, the event of the third step, on day 90 to 97, is within both.
    const [early, late] = [dayAt(50 + random(40)), dayAt(100 + random(60))];
    const halves = [
      ["", late],
      [early, LAST_DAY],
    ] as const;
    return pick(random, [[["", LAST_DAY] as const], halves]).flatMap(([first, last]) => {
      const rows = history.filter(({ day }) => day >= first && day <= last);
      const file = download(form, rows);
      const name = `${form} ${first}…${last}`;
      return file ? [{ name, first, last, tell: () => readFile(file) }] : [];
    });
  });
  const steps: { name: string; first?: string; last?: string; tell: () => Promise<void> }[] =
    shuffled(random, files);
  for (const { name, day, forms, daysApart, isAlwaysTyped } of events) {
    if (forms.length === 0 || (!isAlwaysTyped && random(3) === 0)) continue;
    const form = pick(random, forms);
    // Trading 212 calls it a sale too: of two on different days both may be real.
    const isOfDay = broker === "trading212" && form[0]?.type === "SELL" && form.length === 1;
    const apart = isOfDay ? 0 : daysApart;
    // Four days apart give a shift of -4 to 4; with none, random(1) - 0 leaves the true day.
    const typedOn = addDays(day, random(2 * apart + 1) - apart);
    // The first step whose period has the day. Typed steps have no period, and their default "9"
    // sorts after dates that begin with 20, so they never match.
    const told = steps.findIndex(({ first = "9", last = "" }) => first <= day && day <= last);
    const place = random(steps.length + 1);
    const types = form.map(({ type, quantity = "" }) => `${type} ${quantity}`).join(", ");
    steps.splice(place, 0, {
      name: `typed: ${name} of ${day} on ${typedOn} as ${types}`,
      // An entry placed at the index of the file pushes the file behind it, so only a greater
      // index means that the file was read before. Later insertions keep the order of the two.
      tell: () => enterForms(form, typedOn, place > told),
    });
  }

  await startWithEmptyAccount();
  // Files that are read again change nothing.
  for (const step of [...steps, ...files]) await step.tell();
  expectTold(
    history,
    steps.map(({ name }) => name),
  );
}

const START = Number(process.env.START ?? 1);
/**
 * START=7 SEEDS=1 runs seed 7 alone, at each broker.
 */
const COUNT = Number(process.env.SEEDS ?? 12);
const SEEDS = Array.from({ length: COUNT }, (_, index) => START + index);

describe.each(BROKERS)("typed in any form, and told by %s", (broker) => {
  test.each(SEEDS)("seed %i", (seed) => tell(broker, seed));
});
