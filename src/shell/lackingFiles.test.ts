/*
 * Draws a true history, types its figures into an empty account, reads files that tell part of it,
 * and compares what is shown with the truth. `tell` reads one file that ends before the figures
 * were typed; `typeBetweenFiles` reads two, with a list of lines typed between them. Expected
 * figures come from `truthOf` over the operations that happened, not over the rows that a file
 * tells.
 */
import { afterEach, test, vi } from "vitest";
import { addDays } from "../core/format/calendar";
import type { ToldEntry } from "../core/journal/records";
import { currentEntries } from "../core/portfolio/journal";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import type { ConfirmFields } from "../core/requests/dialogs";
import { deleteTypedShares } from "../features/journal/deletingShares";
import { addBoughtLine } from "../features/positions/enterPurchase";
import { setDay } from "../testing/clock";
import { cash } from "../testing/entries";
import { importIntoJournal } from "../testing/importRows";
import { RATES } from "../testing/knownMarket";
import { position } from "../testing/positions";
import {
  enter,
  expectShown,
  startWithEmptyAccount,
  typedEntry,
  typeFigures,
} from "../testing/tellApplication";
import {
  makeHistory,
  type Operation,
  pay,
  type Random,
  randomOf,
  truthOf,
} from "../testing/trueHistory";

/*
 * The user has typed what his account holds, and then reads a file of his broker's that doesn't tell
 * all of it. What the file lacks is no news: cash and contributions stay as they were typed.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  // Imported inside the factory because `vi.mock` is hoisted above the imports of the file.
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket, fetchTickerInfoBatch: async () => ({}) };
});
vi.mock(import("../core/requests/dialogs"), async (importOriginal) => ({
  ...(await importOriginal()),
  // Confirms at once and sets the checkbox to `isMistake`, which is read at the time of the call,
  // so it must be set before a line is deleted.
  openConfirm: async ({ onCheckbox }: ConfirmFields) => {
    onCheckbox?.(isMistake);
    return true;
  },
}));
afterEach(() => vi.useRealTimers());
/** What the user says of a line that he deletes. */
let isMistake = false;

const isTrade = ({ type }: Operation) => type === "BUY" || type === "SELL" || type === "SPLIT";

/** What a file tells of the time until the figures were typed, and whether it says that it lacks rows. */
const FILES: Record<string, { tells: (operation: Operation) => boolean; isPartial?: true }> = {
  "trades alone": { tells: isTrade },
  "no card payments": { tells: ({ type }) => type !== "CASH_WITHDRAWAL", isPartial: true },
  "no deposits": { tells: ({ type }) => type !== "CASH_DEPOSIT", isPartial: true },
  "no dividends": { tells: ({ type }) => type !== "DIVIDEND", isPartial: true },
  "all of it": { tells: () => true },
};

/**
 * The id is made of the operation's own reference, so the same operation has the same id in each
 * file that tells it.
 */
const rowOf = (operation: Operation, isOfPartialFile = false): ToldEntry => ({
  ...typedEntry(operation),
  id: `tr:${operation.type}:cto:ref-${operation.id}`,
  date: `${operation.day}T09:30:00.000Z`,
  source: "broker_import",
  ...(isOfPartialFile && { isOfPartialFile }),
});

/**
 * Buys gold that no file tells of. It counts as paid in, so contributions rise by its cost and the
 * cash stays. Returned are the quantity and the cost, as `expectShown` takes them: at a price of
 * 60 that is 10 and 600.
 */
async function addGold(random: Random, day: string, id: string) {
  setDay(day);
  const prixRevient = 50 + random(50);
  const gold = { ticker: "XAU", nom: "Or", id: `metal-${id}`, type: "METAL" as const };
  const place = { compte: "CTO" as const, compteId: "cto" };
  const line = position({ ...gold, ...place, quantite: 10, prixRevient });
  await addBoughtLine(line, portfolioStore.getState().addPosition, { isPaidIn: true });
  return [10, 10 * prixRevient] as const;
}

async function tell(file: string, seed: number): Promise<void> {
  const random = randomOf(seed);
  await startWithEmptyAccount();
  const history = makeHistory(random, ["tradeRepublic"], { sellsOut: false });
  // At least twelve operations have happened when the figures are typed; the last ones of the
  // history are left out.
  const told = history.slice(0, 12 + random(history.length - 14));
  const isWithoutCash = random(2) === 0;
  const lastDay = told.at(-1)?.day ?? "";
  const { cashEur } = truthOf(told);
  // An account whose cash isn't typed must truly hold none, or there would be cash that nobody
  // told of. With 340 left, 340 is paid out on the last day, and the truth is then reckoned again.
  if (isWithoutCash && cashEur > 0)
    told.push({ ...pay(lastDay, -cashEur), broker: "tradeRepublic" });
  const truth = truthOf(told);
  await typeFigures(truth, addDays(lastDay, 1), ({ symbol }) => symbol);
  if (isWithoutCash) {
    // Without its day the cash counts as not typed, while contributions and lines stay typed.
    const accounts = portfolioStore
      .getState()
      .accounts.map(({ liquiditesAsOf: _, ...others }) => others);
    portfolioStore.setState({ accounts });
  }
  // In half the seeds gold is bought before the file is read, and further down, again in half of
  // them, after it.
  const gold = random(2) === 0 ? [await addGold(random, addDays(lastDay, 1), "a")] : [];
  const { tells, isPartial } = FILES[file] ?? { tells: () => true };
  const rows = told.filter(tells).map((operation) => rowOf(operation, isPartial));
  const choices = { typed: "typed", figures: "included" } as const;
  await importIntoJournal(rows, "cto", choices);
  if (random(2) === 0) gold.push(await addGold(random, addDays(lastDay, 2), "b"));
  // A deposit after the typed figures has to count in full: 70 more in cash and in contributions.
  await enter(cash("CASH_DEPOSIT", 70, { accountId: "cto", date: "2026-01-20T23:59:39.000Z" }));

  const goldEur = gold.reduce((sum, [, costEur]) => sum + costEur, 0);
  // The gains can be expected in full, because each kind of file in `FILES` tells all buys, sales
  // and splits.
  const gains = [...truth.gains].map(([, gainEur]) => gainEur);
  expectShown(
    {
      shares: [
        ...[...truth.shares.values()].map((held) => [held.quantity, held.costEur] as const),
        ...gold,
      ],
      cashEur: truth.cashEur + 70,
      contributionsEur: truth.contributionsEur + goldEur + 70,
      gains,
    },
    `seed ${seed}${isWithoutCash ? ", without cash" : ""}`,
  );
}

test.each(Object.keys(FILES))("a file with %s", async (file) => {
  for (let seed = 1; seed <= 20; seed += 1) await tell(file, seed);
});

/** Lines that are typed between two files: the second may tell of them, or can't, or they never were. */
async function typeBetweenFiles(seed: number): Promise<void> {
  const random = randomOf(seed);
  await startWithEmptyAccount();
  // The last row comes after whatever is typed.
  const history = [
    ...makeHistory(random, ["tradeRepublic"], { sellsOut: false }),
    pay("2026-01-30", 100),
  ];
  // Cuts after a whole day, not at an index, so operations of the same day stay together.
  const upTo = (index: number) => history.filter(({ day }) => day <= (history[index]?.day ?? ""));
  const told = upTo(4 + random(history.length - 14));
  // Reaches at least to the next operation after those told, so the list is later than the first
  // file.
  const listed = upTo(told.length + random(6));
  const truth = truthOf(told);
  await typeFigures(truth, addDays(told.at(-1)?.day ?? "", 1), ({ symbol }) => symbol);
  const choices = { typed: "typed", figures: "included" } as const;
  const read = (operations: readonly Operation[]) =>
    importIntoJournal(
      operations.map((operation) => rowOf(operation)),
      "cto",
      choices,
    );
  await read(told);

  const listDay = addDays(listed.at(-1)?.day ?? "", 1);
  const gold = await addGold(random, listDay, "a");
  // The second pair is the OWN line, 10 shares for 500, which no file tells of and which has to
  // stay.
  const beside = [gold, [10, 500] as const];
  const place = { compte: "CTO", compteId: "cto" } as const;
  const gone = position({ ...place, ticker: "GONE", nom: "Gone" });
  const unknownToBroker = position({ ...place, ticker: "OWN", nom: "Own" });
  // Only securities that weren't held at the first file are listed. The price is per share in the
  // security's currency: 900 euros for 10 shares at a rate of 0.9 give 100.
  const inList = [...truthOf(listed).shares]
    .filter(([security]) => !truth.shares.has(security))
    .map(([{ symbol, isin, name, currency }, { quantity, costEur }]) =>
      position({
        ticker: symbol,
        isin,
        nom: name,
        devise: currency,
        quantite: quantity,
        prixRevient: costEur / quantity / RATES[currency],
        ...place,
      }),
    );
  await portfolioStore
    .getState()
    .addSnapshot([...inList, gone, unknownToBroker].map((line) => ({ given: line, line })));
  const shown = currentEntries().find((entry) => "ticker" in entry && entry.ticker === "GONE");
  if (shown?.type !== "BUY") throw new Error("no shares to delete");
  // Whether the user calls the line a mistake or not, it must be gone in the end and leave nothing
  // in cash, contributions or gains.
  isMistake = random(2) === 0;
  await deleteTypedShares(shown, String);

  // The second file tells everything from the start. Rows already read must not count twice, and
  // the listed shares have to give way to the purchases that brought them.
  await read(history);
  const { shares, cashEur, contributionsEur, gains } = truthOf(history);
  expectShown(
    {
      shares: [
        ...[...shares.values()].map((held) => [held.quantity, held.costEur] as const),
        ...beside,
      ],
      cashEur,
      // A list doesn't tell what has paid for its shares: the typed contributions hold it.
      contributionsEur: contributionsEur + gold[1],
      gains: [...gains.values()],
    },
    `seed ${seed}`,
  );
}

test("a file that spans the day on which lines were typed", async () => {
  for (let seed = 1; seed <= 20; seed += 1) await typeBetweenFiles(seed);
});
