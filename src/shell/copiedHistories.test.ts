/*
 * Tells seeded histories in which a user reads some files, moves to a copy made by codes, types a
 * few operations and then reads more files. Each step goes through the application as a user would
 * take it, and symbols may be changed in between. At the end the holdings, gains and annual boxes
 * must match the true history, as far back as the files read after the copy reach.
 */
import { afterEach, test, vi } from "vitest";
import { addDays, latestDay } from "../core/format/calendar";
import { expectAnnualBoxes } from "../testing/annualBoxes";
import { brokerTells, download, formsOf } from "../testing/brokerFiles";
import { copyByCodes } from "../testing/copiedByCodes";
import { chooseAnySource, correctAnyRow } from "../testing/correctedSymbols";
import { setKnownSplits, setMarketReachable } from "../testing/knownMarket";
import { typedSplit } from "../testing/secondThoughts";
import {
  addPurchase,
  enter,
  expectShown,
  readFile,
  startWithEmptyAccount,
  typedEntry,
} from "../testing/tellApplication";
import {
  type Broker,
  dayAt,
  isCorporateAction,
  LAST_DAY,
  LOOKALIKES,
  makeHistory,
  OF_MANY_NAMES,
  type Operation,
  pick,
  randomOf,
  securitiesOf,
  shuffled,
  truthOf,
} from "../testing/trueHistory";

/*
 * People go on from a copy by codes: the figures of a day without what led there. The next files, or older
 * ones, must join it, whatever has happened to the shares, and whatever symbols they have been given since.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

const BROKERS: readonly Broker[] = [
  "degiro",
  "fortuneo",
  "interactiveBrokers",
  "saxo",
  "trading212",
  "tradeRepublic",
];

async function tellCopied(seed: number): Promise<void> {
  const random = randomOf(seed);
  // The seed chooses the broker, so six seeds in a row cover them all: seed 1 is fortuneo, seed 6
  // degiro, and so is 910284.
  const broker = BROKERS[seed % BROKERS.length] as Broker;
  const history = makeHistory(random, [broker], {
    sellsOut: true,
    tells: brokerTells,
    groups: pick(random, [LOOKALIKES, OF_MANY_NAMES]),
  });
  const splits = history.filter((operation) => operation.type === "SPLIT");
  setKnownSplits(splits);
  const story: string[] = [broker];
  let typed: readonly Operation[] = [];

  /** Now and then, with the market or without. */
  const changeSymbols = async () => {
    setMarketReachable(random(3) > 0);
    if (random(2) === 0) story.push(await correctAnyRow(random));
    if (random(2) === 0) story.push(await chooseAnySource(random, securitiesOf(history)));
    // The market is reachable again before the next step, so an outage touches only the changes of
    // symbols.
    setMarketReachable(true);
  };

  const read = async (first: string, last: string) => {
    const rows = history.filter(({ day }) => day >= first && day <= last);
    for (const form of shuffled(random, formsOf(broker))) {
      const file = download(form, rows);
      if (file) await readFile(file);
      story.push(`${form} ${first}…${last}`);
      await changeSymbols();
    }
    // A broker who doesn't tell splits leaves the shares wrong after one, so the user enters those
    // of the period himself.
    if (brokerTells(broker, "SPLIT")) return;
    const isLacking = (split: Operation) => rows.includes(split) && !typed.includes(split);
    for (const split of splits.filter(isLacking))
      await enter(typedSplit(split, { isMarkets: true }));
  };

  await startWithEmptyAccount();
  const days = history.map(({ day }) => day);
  const copiedAfter = days[8 + random(days.length - 12)] ?? "";
  await read("", copiedAfter);
  // The old device needn't know the last operations.
  const unknown = random(2) === 0 ? random(6) : 0;
  // The copy is dated the day after an operation up to five places further on, so it may hold less
  // than its date suggests. Past the end of the history, the last day read is used instead.
  const copiedOn = addDays(days[days.indexOf(copiedAfter) + unknown] ?? copiedAfter, 1);
  await copyByCodes(copiedOn);
  story.push(`copied on ${copiedOn}`);
  await changeSymbols();
  // Of two purchases of one day nobody could say which was typed.
  typed = history.filter(
    (one) =>
      one.day > copiedOn &&
      !isCorporateAction(one) &&
      history.filter(({ day, type }) => day === one.day && type === one.type).length === 1 &&
      random(6) === 0,
  );
  for (const operation of typed) {
    const isAdded = operation.type === "BUY" && random(2) === 0;
    story.push(`${isAdded ? "added" : "typed"}: ${operation.type} of ${operation.day}`);
    await (isAdded ? addPurchase(operation) : enter(typedEntry(operation)));
    await changeSymbols();
  }
  const isWhole = random(2) === 0;
  // Either the whole history is read again, or only what follows the last day read before the
  // copy.
  const from = isWhole ? "" : addDays(copiedAfter, 1);
  const between = dayAt(150 + random(60));
  // The second piece starts at the same day as the first or 20 days before its end, so the two
  // overlap, and they may be read in either order.
  const pieces: [string, string][] =
    random(2) === 0 || between <= from
      ? [[from, LAST_DAY]]
      : shuffled(random, [
          [from, between],
          [pick(random, [from, addDays(between, -20)]), LAST_DAY],
        ]);
  // Going back 20 days may lead to before the first day wanted, so the later of the two days
  // counts.
  for (const [first, last] of pieces) await read(latestDay([first, from]) ?? "", last);

  // A copy has figures but not the sales behind them, so gains are expected only from the day the
  // later files start.
  const isKnown = ({ day }: Operation) => day >= from;
  const { shares, gains, ...money } = truthOf(history);
  const held = [...shares].map(([{ symbol }, { quantity }]) => `${quantity} ${symbol}`);
  const text = [...story, `true: ${held.join(", ")}`, ""].join("\n");
  expectShown(
    {
      ...money,
      shares: [...shares.values()].map(({ quantity, costEur }) => [quantity, costEur]),
      gains: history
        .filter((one) => gains.has(one.id) && isKnown(one))
        .map(({ id }) => gains.get(id) ?? 0),
    },
    text,
  );
  expectAnnualBoxes(history, isKnown, text);
}

/**
 * More seeds can be run without changing the code: SEEDS=50 with START=100 runs 100 to 149. By
 * default it is 1 to 12, each broker twice.
 */
const COUNT = Number(process.env.SEEDS ?? 12);
const START = Number(process.env.START ?? 1);
test.each(Array.from({ length: COUNT }, (_, index) => START + index))("seed %i", tellCopied);

/** A dividend is typed, and told under an ISIN of which only a later file says whose it is. */
test("seed 910284", () => tellCopied(910284));
