import { readdirSync, readFileSync } from "node:fs";
import { beforeEach, expect, test, vi } from "vitest";
import type { ToldEntry } from "../../core/journal/records";
import { transactionStore } from "../../core/journal/transactionStore";
import { figuresOf, importWholeFile, startWithAccount } from "../importedFiles";

/*
 * Journals as the first importers wrote them, one entry a line, beside the files that they came from.
 * Users have such journals, and no file of theirs may double or remove a row when it is read again.
 */

vi.mock("../../core/market/rateOfDay", () => ({ fetchRateOfDay: async () => 0.8 }));
vi.mock(import("../../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../knownMarket");
  const split = { date: "2026-03-10", numerator: 1, denominator: 2, direction: "reverse" as const };
  return {
    ...{ ...(await importOriginal()), ...knownMarket },
    fetchSplits: async (ticker) => ({ ticker, splits: ticker === "EXM" ? [split] : [] }),
  };
});

const ACCOUNT = "cto-default";

const contentOf = (name: string) => readFileSync(new URL(name, import.meta.url));
const BROKERS = readdirSync(new URL(".", import.meta.url)).flatMap((name) =>
  name.endsWith(".csv") ? name.slice(0, -".csv".length) : [],
);

const firstJournal = (broker: string): ToldEntry[] =>
  contentOf(`${broker}.jsonl`)
    .toString()
    .trim()
    .split("\n")
    .map((line) => JSON.parse(line));

const readFileOf = (broker: string) =>
  importWholeFile(new File([contentOf(`${broker}.csv`)], `${broker}.csv`), ACCOUNT);

const stored = () => [...transactionStore.getState().transactions.values()];
const shown = () => ({ rows: stored().length, ...figuresOf(ACCOUNT, 2026) });

async function readAnew(broker: string) {
  await readFileOf(broker);
  const fresh = shown();
  await transactionStore.getState().clearAll();
  return fresh;
}

beforeEach(() => startWithAccount(ACCOUNT));

test.each(BROKERS)(
  "%s: the same file again gives the figures of a first reading",
  async (broker) => {
    const fresh = await readAnew(broker);
    await transactionStore.getState().replaceAll(firstJournal(broker));
    await readFileOf(broker);
    expect(shown()).toEqual(fresh);
    await readFileOf(broker);
    expect(shown()).toEqual(fresh);
  },
);
