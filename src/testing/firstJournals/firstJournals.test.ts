/*
 * Runs the same four checks for each broker's file in this folder. A fresh import of the file
 * gives the figures to expect; then the journal of the first importer takes its place, and the
 * file is read over it. Whatever the reading matches, adds or leaves alone must end in those
 * figures again.
 */
import { readdirSync, readFileSync } from "node:fs";
import { describe, expect, test, vi } from "vitest";
import type { ToldEntry } from "../../core/journal/records";
import { transactionStore } from "../../core/journal/transactionStore";
import { figuresOf, importWholeFile, startWithAccount } from "../importedFiles";

/*
 * Journals as the first importers wrote them, one entry a line, beside the files that they came from.
 * Users have such journals, and no file of theirs may double or remove a row when it is read again.
 */

vi.mock("../../core/market/rateOfDay", () => ({ fetchRateOfDay: async () => 0.8 }));
// Known prices lie over the real module, and the splits over both: EXM alone has one, in which two
// shares become one.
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
/**
 * A new pair of files is enough for a new broker: each .csv is found here by itself, and needs a
 * .jsonl of the same name beside it.
 */
const BROKERS = readdirSync(new URL(".", import.meta.url)).flatMap((name) =>
  name.endsWith(".csv") ? name.slice(0, -".csv".length) : [],
);

const firstJournal = (broker: string): ToldEntry[] =>
  contentOf(`${broker}.jsonl`)
    .toString()
    .trim()
    .split("\n")
    .map((line) => JSON.parse(line));

/**
 * The file is named after the broker even if lines were taken out of it.
 */
const readLines = (broker: string, lines: readonly string[]) =>
  importWholeFile(new File([lines.join("\n")], `${broker}.csv`), ACCOUNT);

const stored = () => [...transactionStore.getState().transactions.values()];
/**
 * The count of rows stands beside the sums, so a doubled row shows even where it moves no money.
 */
const shown = () => ({ rows: stored().length, ...figuresOf(ACCOUNT, 2026) });

/** What a first reading shows, and the journal of the first importer in its place. */
async function startWith(
  broker: string,
  change: (entry: ToldEntry) => ToldEntry = (entry) => entry,
) {
  await startWithAccount(ACCOUNT);
  const lines = contentOf(`${broker}.csv`).toString().trim().split("\n");
  await readLines(broker, lines);
  // Must be taken before `replaceAll`, which drops the rows that this reading has stored.
  const fresh = shown();
  const journal = firstJournal(broker).map(change);
  await transactionStore.getState().replaceAll(journal);
  return { lines, fresh, journal };
}

describe.each(BROKERS)("%s", (broker) => {
  test("the same file again gives the figures of a first reading", async () => {
    const { lines, fresh } = await startWith(broker);
    await readLines(broker, lines);
    expect(shown()).toEqual(fresh);
    // The second reading meets a journal that the first may already have changed, so it could
    // still double something.
    await readLines(broker, lines);
    expect(shown()).toEqual(fresh);
  });

  test("so does one with other rows before them", async () => {
    const { lines, fresh } = await startWith(broker);
    // The first line that mentions 2026 and has a digit right before a separator, which passes
    // over headings. The first reading lacks this row, and the second brings it.
    const first = lines.findIndex((line) => /\d,|\d;/.test(line) && /2026/.test(line));
    await readLines(broker, lines.toSpliced(first, 1));
    await readLines(broker, lines);
    expect(shown()).toEqual(fresh);
  });

  test("notes stay on their rows", async () => {
    const { lines, fresh, journal } = await startWith(broker, (entry) => {
      // Each entry carries its own id as its note, so that a lost or moved note can be told from
      // the others.
      return { ...entry, notes: entry.id, userEdited: true };
    });
    await readLines(broker, lines);
    const { rows, cashEur } = fresh;
    // Only rows and cash are compared here, as all entries count as edited by the user.
    expect(shown()).toMatchObject({ rows, cashEur });
    const notes = stored().flatMap((entry) => entry.notes ?? []);
    // Sorted lists of equal length: each note is there exactly once, neither lost nor copied to a
    // second row.
    expect(notes.sort()).toEqual(journal.map(({ id }) => id).sort());
  });

  test("an amount that the user has corrected stays", async () => {
    // The journal needs at least one sale or dividend; without any, no entry would be replaced and
    // the last check would fail.
    const edited = firstJournal(broker).findLast(
      ({ type }) => type === "SELL" || type === "DIVIDEND",
    );
    const corrected = { ...edited, amountEur: 1234, userEdited: true } as ToldEntry;
    const { lines, fresh } = await startWith(broker, (entry) =>
      entry.id === corrected.id ? corrected : entry,
    );
    await readLines(broker, lines);
    // The sums can't match with 1234 in place of the true amount, so just the number of rows is
    // compared, and the entry must be stored unchanged.
    expect(shown().rows).toBe(fresh.rows);
    expect(stored()).toContainEqual(corrected);
  });
});
