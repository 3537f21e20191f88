/*
 * Measures the journal's computations at three journal sizes and prints them as a table. For each
 * size a household is generated and loaded into the transaction store, then every task runs in
 * alternation with a plain parse of the same journal text, and the two medians give the share.
 * Tasks take the household and return an array, whose length shows that something was computed. A
 * projection of many random trajectories is timed separately at the end.
 */
import { derivePositionsFromJournal } from "../src/core/journal/engine";
import { untoldOrders } from "../src/core/journal/orderOfDay";
import { computeRealizedGains, type GainMethod } from "../src/core/journal/realizedGains";
import type { ToldEntry, Transaction } from "../src/core/journal/records";
import { emptyJournal } from "../src/core/journal/storedJournal";
import { transactionStore } from "../src/core/journal/transactionStore";
import { readHoldings, readJournal } from "../src/core/portfolio/holdings/readJournal";
import { emptyPortfolio } from "../src/core/portfolio/state";
import { deriveEffectivePositions } from "../src/core/valuation/effectivePositions";
import { valuePosition } from "../src/core/valuation/valuation";
import { simulateMonteCarlo } from "../src/features/projection/engine/monteCarlo";
import { installLocalStorage } from "../src/testing/browserStorage";
import { type Household, LAST_YEAR, makeHousehold } from "./household";

/**
 * Times what every change of the journal computes anew. Each time stands beside the one
 * that this machine needs to parse the same journal, so that it means the same anywhere.
 */
const ENTRY_COUNTS = [1_000, 10_000, 100_000];
/**
 * This is the time for a task and its parses together, not for each of them.
 */
const MEASURED_MS = 1_500;

/**
 * A portfolio without own entries; the tasks lay the household's accounts and positions over it.
 */
const NOTHING_TYPED = { ...emptyPortfolio(), fxRates: null };

/**
 * Binds the method and leaves a task that takes the household. The period is the whole of the last
 * generated year in UTC, up to its final millisecond.
 */
const gainsBy = (method: GainMethod) => (household: Household) =>
  computeRealizedGains(household.journal.values(), {
    method,
    fromDate: `${LAST_YEAR}-01-01T00:00:00.000Z`,
    toDate: `${LAST_YEAR}-12-31T23:59:59.999Z`,
  });

/** As a form does it: the entry changes, the whole journal is written, memory follows. */
async function saveEntry({ journal }: Household): Promise<unknown[]> {
  const [entry] = journal.values();
  // The copy keeps id and values, so the edit replaces an entry by its equal and the journal does
  // not grow from run to run. The store must already hold this journal, which the main loop sees
  // to with `replaceAll`.
  if (entry) await transactionStore.getState().editTransaction({ ...entry });
  return [entry];
}

/** What the journal means when one more entry was told of it. */
function readOneMore({ journal, accounts, positions }: Household): unknown[] {
  const [entry] = journal.values();
  // The id is new on each run, such as "1000.37" for 1,000 entries, and cannot meet a generated
  // one, since those begin with "manual:" or "broker:".
  const id = String(journal.size + Math.random());
  // The entry goes into a copy of the map. Added to the household's own, it would make the journal
  // longer for every later run and task.
  const transactions = new Map<string, ToldEntry>(journal);
  if (entry) transactions.set(id, { ...entry, id });
  const typed = { ...NOTHING_TYPED, positions, accounts };
  return [...readJournal({ ...emptyJournal(), transactions }, typed)];
}

function heldNow({
  journal,
  accounts,
  positions,
}: Pick<Household, "journal" | "accounts" | "positions">) {
  const told = { ...emptyJournal(), transactions: journal };
  const holdings = readHoldings(told, { ...NOTHING_TYPED, positions, accounts });
  // The journal is spread into an array, so walking through it counts towards the measured time.
  return { ...holdings, journal: [...holdings.journal] };
}

type Task = (household: Household) => unknown[] | Promise<unknown[]>;

const TASKS: Record<string, Task> = {
  "all holdings": ({ journal }) => derivePositionsFromJournal(journal.values()),
  "gains of one year, average cost": gainsBy("cmp"),
  "gains of one year, first in first out": gainsBy("fifo"),
  "orders within a day that nobody told": ({ journal }) => [
    untoldOrders([...journal.values()] as Transaction[], Number(LAST_YEAR)),
  ],
  "effective positions, valued": ({ positions, journal, accounts, quotes, fxRates }) =>
    deriveEffectivePositions(heldNow({ journal, accounts, positions })).map((position) =>
      valuePosition(position, quotes[position.ticker], fxRates),
    ),
  "an entry more, read": readOneMore,
  "an entry saved": saveEntry,
};

function median(times: number[]): number {
  return times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? Number.NaN;
}

async function timeOf(run: () => unknown[] | Promise<unknown[]>): Promise<number> {
  const start = performance.now();
  // Awaiting serves tasks that answer at once as well as those that return a promise.
  const answer = await run();
  const time = performance.now() - start;
  if (answer.length === 0) throw new Error("Nothing was computed: the time would mean nothing.");
  return time;
}

/** Takes turns, so that a machine that slows down slows both. */
async function compare(run: () => unknown[] | Promise<unknown[]>, parse: () => unknown[]) {
  const runs: number[] = [];
  const parses: number[] = [];
  const end = performance.now() + MEASURED_MS;
  // Both conditions must be met before it ends: at least 1.5 seconds and at least ten pairs. Pairs
  // of 5 ms give about 300 samples, while pairs of 400 ms go on for four seconds to reach ten.
  while (performance.now() < end || runs.length < 10) {
    runs.push(await timeOf(run));
    parses.push(await timeOf(parse));
  }
  return { run: median(runs), parse: median(parses) };
}

// Has to stand before the first call to the store below, as Node is not a browser with a storage
// of its own.
installLocalStorage();
const rows = [];
for (const entryCount of ENTRY_COUNTS) {
  const household = makeHousehold(entryCount);
  // The store gets freshly parsed records, so it shares no objects with the household that the
  // tasks read.
  await transactionStore.getState().replaceAll(JSON.parse(household.storedJournal));
  for (const [task, run] of Object.entries(TASKS)) {
    const times = await compare(
      () => run(household),
      () => JSON.parse(household.storedJournal),
    );
    // A task of 30 ms beside a parse of 12 ms shows a share of 250 %.
    rows.push({
      entries: entryCount,
      task,
      ms: times.run.toFixed(2),
      "JSON.parse ms": times.parse.toFixed(2),
      share: `${Math.round((100 * times.run) / times.parse)} %`,
    });
  }
}
console.table(rows);

const trajectoires = 1_000;
const simulation = { capitalInitial: 300_000, retraitMensuel: 1_500, rendementAnnuel: 0.05 };
const simulate = () =>
  simulateMonteCarlo({ ...simulation, inflation: 0.02, rendementVol: 0.15, trajectoires });
simulate(); // compiled by now
/**
 * Only this second run is timed, once and without a median, so the figure varies more than those
 * of the table.
 */
const start = performance.now();
simulate();
console.info(
  `${trajectoires} lives of a capital over 50 years: ${(performance.now() - start).toFixed(1)} ms`,
);
