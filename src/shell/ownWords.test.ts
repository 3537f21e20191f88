import { afterEach, describe, test, vi } from "vitest";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { brokerFile } from "../testing/brokerFiles";
import { setMarketReachable } from "../testing/knownMarket";
import {
  addWords,
  bareSymbol,
  enter,
  expectShown,
  readFile,
  startWithEmptyAccount,
  typedEntry,
  typeFigures,
} from "../testing/tellApplication";
import {
  BROKERS,
  type Broker,
  dayAt,
  isPayment,
  knownTo,
  LAST_DAY,
  makeHistory,
  OF_MANY_NAMES,
  type Operation,
  pick,
  type Random,
  randomOf,
  type Security,
  securitiesOf,
  shuffled,
  truthOf,
} from "../testing/trueHistory";

/*
 * People type a security as they have found it: by a search, from another exchange, under a former
 * symbol, with one symbol for two companies, in dollars or euros. They do so before their brokers'
 * files, between them and after them, and the market can't always be reached. Whatever the names,
 * the account must end with the shares, the cash and the gains that are true.
 *
 * Each security is called in a way by which somebody can know it. What a file tells of a day it tells
 * whole.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

type InOwnWords = (security: Security) => Security;

function ownWords(
  random: Random,
  history: readonly Operation[],
  told: readonly Operation[],
): InOwnWords {
  const traded = securitiesOf(history);
  const words = traded.map((security) => {
    const { symbol, name, elsewhere, formerly, foundAs = name } = security;
    const found: Security = { ...security, name: foundAs };
    const listed: Security = symbol.includes(".") ? found : { ...found, isListed: true };
    const ways: Security[] = [listed, { ...listed, currency: "EUR" }];
    const isAlike = (other: Security) =>
      other !== security && other.name === name && bareSymbol(other) === bareSymbol(security);
    if (!traded.some(isAlike)) {
      ways.push({ ...security, symbol: bareSymbol(security), currency: "EUR" });
    }
    const rows = told.filter((one) => !isPayment(one) && one.security === security);
    const isIsinTold = rows.some(({ broker }) => broker !== "fortuneo");
    const isToldAsFormerly = rows.some(({ broker, id }) => broker === "saxo" && id % 2 === 0);
    if (elsewhere && isIsinTold) ways.push({ ...found, ...elsewhere });
    if (formerly && isToldAsFormerly) ways.push({ ...found, ...formerly });
    return [security, pick(random, ways)] as const;
  });
  const known = new Map(words);
  return (security) => known.get(security) ?? security;
}

interface Step {
  name: string;
  /** Of a file. */
  rows?: readonly Operation[];
  tell: () => Promise<void>;
}

/** One file of a broker, two that overlap, or one for each month. */
function filesOf(random: Random, broker: Broker, told: readonly Operation[]): Step[] {
  const [early, late] = [dayAt(70 + random(30)), dayAt(110 + random(30))];
  const months = [...new Set(told.map(({ day }) => day.slice(0, 7)))];
  const periods = pick(random, [
    [["", LAST_DAY]],
    [
      ["", late],
      [early, LAST_DAY],
    ],
    months.map((month) => [month, `${month}-31`]),
  ]);
  return periods.flatMap(([from = "", to = ""]) => {
    const rows = knownTo(broker, told).filter(({ day }) => day >= from && day <= to);
    const text = brokerFile(broker, rows);
    if (!text) return [];
    const choice = pick(random, ["typed", "broker"] as const);
    const name = `${broker} ${from}…${to}, with figures of "${choice}"`;
    return [{ name, rows, tell: () => readFile(text, choice) }];
  });
}

/** An entry is typed somewhere before the first file that tells it. */
function withEntries(
  random: Random,
  files: readonly Step[],
  typed: readonly Operation[],
  inOwnWords: InOwnWords,
): Step[] {
  const steps = [...files];
  for (const operation of typed) {
    const called = isPayment(operation)
      ? operation
      : { ...operation, security: inOwnWords(operation.security) };
    const first = steps.findIndex(({ rows = [] }) => rows.includes(operation));
    steps.splice(random((first < 0 ? steps.length : first) + 1), 0, {
      name: `typed: ${operation.type} of ${operation.day}`,
      tell: () => enter(typedEntry(called)),
    });
  }
  return steps;
}

/** Some securities get a line of their own in the list of positions, for a note. */
function withWords(
  random: Random,
  steps: readonly Step[],
  securities: readonly Security[],
): Step[] {
  const noted = securities.filter(() => random(4) === 0);
  const words = noted.map((called) => {
    return { name: `a note on ${called.symbol}`, tell: () => addWords(called) };
  });
  return [...steps, ...words];
}

/** It answers only from one of the steps on. Each start of the application asks it again. */
function withMarketOutOfReach(random: Random, steps: readonly Step[]): Step[] {
  const place = random(2) * random(steps.length + 1);
  return [
    { name: "the market is out of reach", tell: async () => setMarketReachable(false) },
    ...steps.slice(0, place),
    { name: "the market can be reached", tell: async () => setMarketReachable(true) },
    ...steps.slice(place),
    {
      name: "the next start",
      tell: () => portfolioStore.getState().refreshQuotes(undefined, { background: true }),
    },
  ];
}

async function tellInOwnWords(seed: number, hasTypedFigures: boolean): Promise<void> {
  const random = randomOf(seed);
  const brokers = shuffled(random, BROKERS).slice(0, hasTypedFigures ? 1 : 2);
  const history = makeHistory(random, brokers, {
    sellsOut: !hasTypedFigures,
    groups: OF_MANY_NAMES,
    hasSplits: false,
  });
  const days = history.map(({ day }) => day);
  const typedOn = hasTypedFigures ? (days[6 + random(days.length - 12)] ?? "") : "";
  const later = history.filter(({ day }) => day > typedOn);
  const untoldFrom = random(2) === 0 ? (days.at(-1 - random(5)) ?? "") : LAST_DAY;
  const untold = later.filter(({ day }) => day >= untoldFrom);
  const told = history.filter((operation) => !untold.includes(operation));
  const inOwnWords = ownWords(random, history, told);
  const typed = [...new Set([...untold, ...shuffled(random, later).slice(0, 6)])];

  const files = brokers.flatMap((broker) => filesOf(random, broker, told));
  const entries = withEntries(random, shuffled(random, files), typed, inOwnWords);
  const steps = withWords(random, entries, securitiesOf(history).map(inOwnWords));
  if (hasTypedFigures) {
    const truth = truthOf(history.filter(({ day }) => day <= typedOn));
    const shares = new Map([...truth.shares].map(([one, held]) => [inOwnWords(one), held]));
    const nextDay = new Date(Date.parse(typedOn) + 86_400_000).toISOString().slice(0, 10);
    const tell = () => typeFigures({ ...truth, shares }, nextDay);
    steps.unshift({ name: `typed: the figures of ${nextDay}`, tell });
  }

  await startWithEmptyAccount();
  const story = withMarketOutOfReach(random, steps);
  for (const { tell } of story) await tell();
  const { shares, gains, ...money } = truthOf(history);
  const names = [...shares].map(([security, { quantity }]) => {
    const { symbol, name } = inOwnWords(security);
    return `true: ${quantity} ${security.symbol}, typed as ${symbol}, ${name}`;
  });
  expectShown(
    {
      ...money,
      shares: [...shares.values()].map(({ quantity, costEur }) => [quantity, costEur]),
      gains: [...gains.values()],
    },
    [...story.map(({ name }) => name), ...names, ""].join("\n"),
  );
}

const SEEDS = Array.from({ length: 20 }, (_, index) => index + 1);

describe.each([
  ["entries", false],
  ["figures and entries", true],
])("%s are typed in the user's own words", (_name, hasTypedFigures) => {
  test.each(SEEDS)("seed %i", (seed) => tellInOwnWords(seed, hasTypedFigures));
});
