import { afterEach, describe, test, vi } from "vitest";
import { expectTold } from "../testing/annualBoxes";
import { brokerTells, download, formsOf } from "../testing/brokerFiles";
import { setKnownSplits } from "../testing/knownMarket";
import { enterRatio, readFile, startWithEmptyAccount } from "../testing/tellApplication";
import {
  type Broker,
  dayAt,
  LAST_DAY,
  makeHistory,
  pick,
  randomOf,
  shuffled,
} from "../testing/trueHistory";

/*
 * Shares are split, become others or are taken over, and there are taxes: all as the files of a broker
 * tell it. These come whole or in overlapping pieces, in any order, and some of them twice.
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
];
const SEEDS = Array.from({ length: 12 }, (_, index) => index + 1);

async function tellByFiles(broker: Broker, seed: number): Promise<void> {
  const random = randomOf(seed);
  const history = makeHistory(random, [broker], { sellsOut: true, tells: brokerTells });
  const splits = history.filter((operation) => operation.type === "SPLIT");
  setKnownSplits(splits);
  const files = formsOf(broker).flatMap((form) => {
    const [early, late] = [dayAt(50 + random(40)), dayAt(90 + random(60))];
    const pieces = [
      ["", late],
      [early, LAST_DAY],
    ] as const;
    return pick(random, [[["", LAST_DAY] as const], pieces]).flatMap(([first, last]) => {
      const rows = history.filter(({ day }) => day >= first && day <= last);
      const file = download(form, rows);
      return file ? [{ name: `${form} ${first}…${last}`, file }] : [];
    });
  });
  const told = shuffled(random, files);
  if (random(3) === 0) told.push(pick(random, files));

  await startWithEmptyAccount();
  for (const { file } of told) await readFile(file);
  // Who isn't told of them enters them.
  const untold = brokerTells(broker, "SPLIT") ? [] : splits;
  for (const split of untold) await enterRatio(split);
  expectTold(
    history,
    told.map(({ name }) => name),
  );
}

describe.each(BROKERS)("what happens to shares, as %s tells it", (broker) => {
  test.each(SEEDS)("seed %i", (seed) => tellByFiles(broker, seed));
});
