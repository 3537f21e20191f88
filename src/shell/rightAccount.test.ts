/*
 * Checks with random histories for which account the import proposes a broker's file. Each seed
 * makes two histories of one broker form, cuts them into files of overlapping periods and reads
 * these in mixed order. Before a file is read, proposedAccountFor runs the steps from opening it
 * to the proposal without importing anything. Reading it then changes the journal that the next
 * proposal is judged by, so the files have to go one after another.
 */
import { afterEach, expect, test, vi } from "vitest";
import { ALL_TITULAIRES } from "../core/accounts/records";
import { currentFacts } from "../core/portfolio/journal";
import { deriveEffectivePositions } from "../core/valuation/effectivePositions";
import { readParts } from "../features/import/dialog/fileParts";
import { knownOfPart } from "../features/import/dialog/knownOfFile";
import { proposedFor } from "../features/import/dialog/proposedFor";
import { createImportTasks } from "../features/import/reader/importTasks";
import { findImporter } from "../features/import/registry";
import { brokerFile } from "../testing/brokerFiles";
import { currentHoldings } from "../testing/holdings";
import { setKnownSplits } from "../testing/knownMarket";
import { readFile, startWithEmptyAccount, turnTo } from "../testing/tellApplication";
import {
  dayAt,
  knownTo,
  LAST_DAY,
  makeHistory,
  type Operation,
  pick,
  randomOf,
  shuffled,
} from "../testing/trueHistory";

/*
 * Two accounts at one broker, of a couple or of one person, who buys some shares for both on one day. Each
 * has got a file already. Whatever file comes next, in whatever order, it is proposed for its own account or
 * for none, and for its own where that has some of it.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  // Only the exports that knownMarket also has are replaced; the rest of the module stays real.
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

const FORMS = ["degiro", "fortuneo", "tradeRepublic", "trading212", "boursobank"] as const;
const ACCOUNTS = ["one", "other"] as const;

/**
 * Journal and holdings are read anew at each call, as every file read before may have changed
 * them. The result is the id of an account, or an empty text where none is proposed.
 */
async function proposedAccountFor(text: string): Promise<string> {
  const tasks = createImportTasks();
  const overview = await tasks.open(new File([text], "export.csv"));
  const importer = findImporter(overview.importerId);
  if (!importer) throw new Error("Nobody reads the file");
  const parts = await readParts(tasks, overview, {});
  const facts = currentFacts();
  const held = deriveEffectivePositions(currentHoldings());
  const known = new Map(parts.map((part) => [part.sourceId, knownOfPart(part, facts, held)]));
  const household = { titulaires: [], holderId: ALL_TITULAIRES, begunAt: undefined };
  return proposedFor({ importer, parts, overview }, known, facts, household).target;
}

/**
 * Seeds count from 1, so 15 gives 1 to 15. The SEEDS variable sets how many there are, not which
 * one, and the seed in a test's name is enough to get its histories again.
 */
const SEEDS = Array.from({ length: Number(process.env.SEEDS ?? 15) }, (_, index) => index + 1);

/** No two orders have one number. */
const renumbered = (history: readonly Operation[], from: number): Operation[] =>
  history.map((operation) => ({ ...operation, id: operation.id + from }));

test.each(SEEDS)("a file is never proposed for the other account: seed %i", async (seed) => {
  const random = randomOf(seed);
  const form = pick(random, FORMS);
  const [own = [], ofOther = []] = ACCOUNTS.map(() =>
    knownTo(form, makeHistory(random, [form], { sellsOut: false })),
  );
  // The third and fourth purchase of the first account, where there are so many, are put into the
  // other one too: same day, same share, same figures. They are what could mislead the proposal.
  const boughtForBoth = own.filter(({ type }) => type === "BUY").slice(2, 4);
  // The offsets keep the numbers apart: order 3 of the first account becomes 2003 as the copy in
  // the other, whose own order 3 is 1003.
  const all = [...renumbered(ofOther, 1000), ...renumbered(boughtForBoth, 2000)];
  const histories = { one: own, other: all.toSorted((a, b) => (a.day < b.day ? -1 : 1)) };
  setKnownSplits([]);
  await startWithEmptyAccount(...ACCOUNTS);
  const ends = [dayAt(60), dayAt(110 + random(20)), dayAt(200), LAST_DAY];
  const filesOf = (account: (typeof ACCOUNTS)[number]) =>
    ends.flatMap((end, place) => {
      // Many a customer downloads the last months again.
      const from = ends[place - 1 - random(2)] ?? "";
      // The start is excluded and the end included, so a file that starts at the end before it
      // repeats no row. One that starts an end earlier overlaps its predecessor.
      const rows = histories[account].filter(({ day }) => day > from && day <= end);
      const text = brokerFile(form, rows);
      // A period for which brokerFile gives no text yields no file, so an account may have fewer
      // than four.
      return text ? [{ account, text }] : [];
    });
  const [[first, ...others], [second, ...rest]] = [filesOf("one"), filesOf("other")];
  if (!first || !second) throw new Error("Somebody has no files");
  // The first file of each account is read before the shuffled rest, because an empty account has
  // nothing by which a file could be known as its own.
  for (const file of [first, second, ...shuffled(random, [...others, ...rest])]) {
    const { account, text } = file;
    const isFirst = file === first || file === second;
    // Asked before turnTo, while the file's own account has not yet been chosen for it.
    if (!isFirst) expect(["", account]).toContain(await proposedAccountFor(text));
    turnTo(account);
    await readFile(text);
    expect(await proposedAccountFor(text), "the file once more").toBe(account);
  }
});
