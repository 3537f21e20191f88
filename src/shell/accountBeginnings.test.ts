/*
 * Checks the journal, the import and the derived accounts against invented histories. A seed gives
 * a history, truthOf works out its result with plain arithmetic, typeFigures enters the state
 * after the first operations, and one of the WAYS tells the rest. Then shown reads what the
 * application derives and expected what it should hold. All of it goes through the shared
 * portfolioStore and transactionStore under a faked date, so the stores must be emptied between
 * stories.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { computeRealizedGains } from "../core/journal/realizedGains";
import type { Transaction } from "../core/journal/records";
import { transactionStore } from "../core/journal/transactionStore";
import { deriveAccountsFromJournal } from "../core/portfolio/accounts/derivedAccounts";
import { enteringInJournal, leavingJournal } from "../core/portfolio/entering/enteringInJournal";
import type { FiguresChoice } from "../core/portfolio/entering/importingRows";
import { currentEntries } from "../core/portfolio/journal";
import { withSaid } from "../core/portfolio/lines/saidOfLine";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import type { Position } from "../core/portfolio/records";
import { changeTogether } from "../core/storage/changeTogether";
import { deriveEffectivePositions } from "../core/valuation/effectivePositions";
import type { ParseResult } from "../features/import/records";
import { account } from "../testing/accounts";
import { installLocalStorage } from "../testing/browserStorage";
import { setDay } from "../testing/clock";
import { currentHoldings } from "../testing/holdings";
import { importResult } from "../testing/importResult";
import { saveFormsUntouched } from "../testing/openedForms";
import { position } from "../testing/positions";
import type { Random } from "../testing/trueHistory";

/*
 * A true history of two accounts is told to the application in every way and order in which
 * people tell it. Each time it must hold the shares, the cash, the contributions and the gains
 * that the history ends with.
 */

const USD = 0.9;
// Vitest lifts this call above the imports and constants. That works because USD, DAYS and
// SECURITIES are read only inside the functions, which run after the constants exist.
vi.mock(import("../core/market/marketData"), async (importOriginal) => ({
  ...(await importOriginal()),
  fetchFxRates: async () => ({ EUR: 1, USD, timestamp: "" }),
  // One price for every day, beginning long before the first operation, so the rate of a day is
  // the same 0.9 whichever day is looked up, and converted amounts can be compared with the truth.
  fetchHistory: async (ticker) => ({
    ticker,
    history: [{ date: "2020-01-01", prix: USD }, ...DAYS.map((date) => ({ date, prix: USD }))],
    lastUpdate: "",
  }),
  fetchQuotes: async () => ({ quotes: {}, fxRates: { EUR: 1, USD, timestamp: "" }, timestamp: "" }),
  // Only the ISINs of SECURITIES are found. The rewrite entry tells which symbol an ISIN stands
  // for, which the rows that carry the ISIN alone depend on.
  searchTickers: async (isin) => {
    const found = SECURITIES.find((security) => security.isin === isin);
    if (!found) return { query: isin, results: [], rewrites: [] };
    const { symbol: ticker, name: nom } = found;
    return {
      query: isin,
      results: [{ ticker, nom, exchange: "", type: "", industry: null }],
      rewrites: [{ reason: "isin_to_yahoo", from: isin, to: found.symbol }],
    };
  },
}));

/**
 * Consecutive calendar days from 2025-01-02 to 2025-10-28, weekends included. Date.UTC carries a
 * day number beyond the month's end into the next month, and working in UTC keeps the machine's
 * time zone from shifting a date.
 */
const DAYS = Array.from({ length: 300 }, (_, index) =>
  new Date(Date.UTC(2025, 0, 2 + index)).toISOString().slice(0, 10),
);

const SECURITIES = [
  { symbol: "MC.PA", isin: "FR0000121014", name: "LVMH", currency: "EUR" },
  { symbol: "TTE.PA", isin: "FR0000120271", name: "TotalEnergies", currency: "EUR" },
  { symbol: "AAPL", isin: "US0378331005", name: "Apple", currency: "USD" },
];
type Security = (typeof SECURITIES)[number];

/** One operation as it happened, with its amounts in EUR. */
interface Operation {
  /**
   * The seed times 1000 plus the place in the history. Ids therefore grow with time, and comparing
   * them compares the order of operations.
   */
  id: number;
  day: string;
  type: "CASH_DEPOSIT" | "CASH_WITHDRAWAL" | "BUY" | "SELL" | "DIVIDEND" | "SPLIT";
  /**
   * Signed as the cash sees it: negative for a purchase or a withdrawal, positive for a deposit, a
   * sale or a dividend, zero for a split.
   */
  amountEur: number;
  /**
   * Positive for purchases and sales alike, and zero for the other types.
   */
  quantity: number;
  /**
   * For a cash movement it is just the first security of the account and has no meaning, so the
   * type must be looked at first.
   */
  security: Security;
}

interface Truth {
  shares: Map<Security, { quantity: number; costEur: number }>;
  cashEur: number;
  contributionsEur: number;
  /** By the id of the sale. */
  gains: Map<number, number>;
}

/**
 * Replays the operations with an average cost. Buying 10 for 1000 and 10 for 1200 gives 20 shares
 * that cost 2200. Selling 5 for 650 takes 2200 × 5 / 20 = 550 of the cost, which makes a gain of
 * 100 and leaves 15 shares at 1650. A split doubles the quantity and leaves the cost alone.
 */
function truthOf(history: readonly Operation[]): Truth {
  const truth: Truth = { shares: new Map(), cashEur: 0, contributionsEur: 0, gains: new Map() };
  for (const { id, type, amountEur, quantity, security } of history) {
    truth.cashEur += amountEur;
    if (type === "CASH_DEPOSIT" || type === "CASH_WITHDRAWAL") truth.contributionsEur += amountEur;
    const held = truth.shares.get(security) ?? { quantity: 0, costEur: 0 };
    if (type === "BUY") {
      const costEur = held.costEur - amountEur;
      truth.shares.set(security, { quantity: held.quantity + quantity, costEur });
    } else if (type === "SPLIT") {
      truth.shares.set(security, { ...held, quantity: held.quantity * 2 });
    } else if (type === "SELL") {
      const costEur = (held.costEur * quantity) / held.quantity;
      truth.gains.set(id, amountEur - costEur);
      const left = { quantity: held.quantity - quantity, costEur: held.costEur - costEur };
      // A security that is sold out leaves the map, so the keys are what is still held and a later
      // purchase starts with a fresh cost. Quantities are whole numbers here, which makes the
      // comparison with zero exact.
      if (left.quantity === 0) truth.shares.delete(security);
      else truth.shares.set(security, left);
    }
  }
  return truth;
}

/** The tax summary asks for the cost. */
const UNKNOWN = "unknown";

/**
 * The sales whose gain nobody can know: of shares that were there before what is told, and all gone
 * before the figures were typed. Of a security that wasn't typed only the last one is sure to lack
 * shares.
 */
function salesWithoutCost({ history, typedAfter }: Story, firstTold: number, isCorrected: boolean) {
  const without = new Map<number, unknown>();
  // What was held on the day the figures were typed. A security that is in here although it was
  // once sold out has been bought again since.
  const typed = truthOf(history.slice(0, typedAfter)).shares;
  for (const security of truthOf(history.slice(0, firstTold)).shares.keys()) {
    const sales = history
      .slice(firstTold, typedAfter)
      .filter((operation) => operation.security === security && operation.type === "SELL");
    // Replays everything up to and including this sale, and asks whether it emptied the holding.
    const isLast = ({ id }: Operation) =>
      !truthOf(history.filter((operation) => operation.id <= id)).shares.has(security);
    // Takes the sales up to the first one that emptied the holding. If none did, findIndex gives
    // -1 and the slice is empty, so no gain counts as unknowable.
    for (const sale of sales.slice(0, sales.findIndex(isLast) + 1)) {
      const isTyped = typed.has(security);
      if (isTyped && isCorrected) continue;
      // An earlier sale of a security that wasn't typed may or may not find enough shares, so any
      // gain passes for it. The emptying sale has to be reported as unknown.
      without.set(sale.id, isTyped || isLast(sale) ? UNKNOWN : expect.anything());
    }
  }
  return without;
}

/** The same numbers for the same seed: a failure can be looked at again. */
function randomOf(seed: number) {
  // Needs a seed above zero, since zero would yield nothing but zeros; the callers pass at least
  // 1. The product stays far below the largest exact integer, so no digit is lost. With seed 1 the
  // first state is 48271, and random(5) gives 1.
  let state = seed;
  return (below: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
}

function makeHistory(
  seed: number,
  securities: readonly Security[],
  { sellsOut = false } = {},
): Operation[] {
  const random = randomOf(seed);
  const history: Operation[] = [];
  // The operation at place n falls on one of the days 6n to 6n + 4. Days therefore rise strictly
  // with at least one free day between two operations, and the fortieth reaches index 238 at most,
  // well inside DAYS.
  const add = (
    type: Operation["type"],
    amountEur: number,
    quantity = 0,
    security = securities[0],
  ) =>
    history.push({
      id: seed * 1000 + history.length,
      day: DAYS[history.length * 6 + random(5)] ?? "",
      type,
      amountEur,
      quantity,
      security: security as Security,
    });
  add("CASH_DEPOSIT", 5000 + random(50) * 100);
  // Each round adds exactly one operation, because a kind whose condition isn't met ends as a
  // deposit. The truth is worked out anew each time, so nothing is sold that isn't held.
  while (history.length < 40) {
    const { cashEur, shares } = truthOf(history);
    const security = securities[random(securities.length)] as Security;
    const held = shares.get(security)?.quantity ?? 0;
    const price = 40 + random(4000) / 100;
    const kind = random(11);
    if (kind < 5 && cashEur > 500) {
      // Spends at most half of the cash. With 1000 in cash and a price of 50 the bound is 10, and
      // 1 + random(10) gives 1 to 10 shares. The cash therefore can't go below zero.
      const quantity = 1 + random(Math.floor(cashEur / price / 2));
      add("BUY", -quantity * price, quantity, security);
    } else if (kind < 7 && held > 2) {
      const isAll = sellsOut && random(2) === 0;
      // Unless all is sold on purpose, the most that can go is held - 1, so at least one share
      // stays.
      const quantity = isAll ? held : 1 + random(held - 1);
      add("SELL", quantity * price, quantity, security);
    } else if (kind === 7 && held > 0) add("DIVIDEND", held * 0.5, 0, security);
    else if (kind === 10 && held > 0) add("SPLIT", 0, 0, security);
    else if (kind === 8 && cashEur > 1000) add("CASH_WITHDRAWAL", -(100 + random(300)));
    else add("CASH_DEPOSIT", 200 + random(20) * 50);
  }
  return history;
}

/**
 * The first account leaves out Apple and so stays wholly in EUR; the second mixes both currencies.
 */
const ACCOUNTS = [
  { id: "pea", securities: SECURITIES.slice(0, 2) },
  { id: "cto", securities: SECURITIES },
];

/** How an operation is entered: typed by its symbol, or as a row of a file that may know the ISIN alone. */
function entryOf(
  operation: Operation,
  accountId: string,
  by: "typed" | "symbol" | "isin",
): Transaction {
  const { id, day, type, amountEur, quantity, security } = operation;
  const isTyped = by === "typed";
  // The same operation gets another id and another time of day when typed than when read from a
  // file, so a way that tells it twice can't rely on equal ids. Both forms of the id end with the
  // operation's own id, which expected reads back.
  const base = {
    id: isTyped ? `manual:${id}` : `tr:${type}:${accountId}:ref-${id}`,
    date: isTyped ? `${day}T23:59:39.000Z` : `${day}T09:30:00.000Z`,
    accountId,
    source: isTyped ? ("manual" as const) : ("broker_import" as const),
  };
  // Cash movements return before anything about a security is added, since theirs is only a
  // placeholder.
  if (type === "CASH_DEPOSIT" || type === "CASH_WITHDRAWAL") return { ...base, type, amountEur };
  const { isin, symbol, name, currency } = security;
  const fxRate = currency === "USD" ? USD : 1;
  // A row that knows only the ISIN carries it as its ticker too, as a file would before the symbol
  // has been looked up.
  const named = {
    ticker: by === "isin" ? isin : symbol,
    ...(by === "isin" && { isin }),
    instrumentName: name,
    deviseInstrument: currency,
    fxRate,
  };
  if (type === "SPLIT") {
    const { ticker, instrumentName } = named;
    return { ...base, type, ticker, instrumentName, ratio: { from: 1, to: 2 } };
  }
  if (type === "DIVIDEND") {
    return { ...base, type, ...named, amountEur, amountLocal: amountEur / fxRate };
  }
  // The amount is in EUR and the price in the security's currency: 10 shares for -900 EUR at 0.9
  // give 900 / 10 / 0.9 = 100 USD each.
  const priceLocal = Math.abs(amountEur) / quantity / fxRate;
  return { ...base, type, ...named, quantity, priceLocal, amountEur };
}

/**
 * No operation falls on the day after another one, since makeHistory leaves a day free between
 * them. A state dated so lies after all that is told and before what follows.
 */
const dayAfter = (day: string) => DAYS[DAYS.indexOf(day) + 1] ?? "";

const { getState } = portfolioStore;

const BROKER = { brokerId: "tr", brokerDisplayName: "Trade Republic" };

interface Story {
  accountId: string;
  history: readonly Operation[];
  /** The day on which the state was typed lies behind so many operations. */
  typedAfter: number;
  /** Forms that are opened before a file is read, and saved as they are. */
  forms: Random;
}

/** Types what the account holds after its first operations, or imports a list of its positions. */
async function typeFigures(
  { accountId, history, typedAfter }: Story,
  isStatement: boolean,
): Promise<void> {
  const told = history.slice(0, typedAfter);
  const { shares, cashEur, contributionsEur } = truthOf(told);
  // The day must be set before anything is entered, so that the figures count from the day after
  // the last operation they include.
  setDay(dayAfter(told.at(-1)?.day ?? ""));
  // The cost per share is turned into the security's currency, as a user would type it. A
  // statement names the security by its ISIN, a typed line by its symbol.
  const positions = [...shares].map(([{ symbol, isin, name, currency }, held]) => ({
    ticker: isStatement ? isin : symbol,
    nom: name,
    quantite: held.quantity,
    prixRevient: held.costEur / held.quantity / (currency === "USD" ? USD : 1),
    devise: currency,
  }));
  if (isStatement) {
    const statement = { kind: "positions_snapshot", ...BROKER, positions, transactions: [] };
    await importResult(statement as Partial<ParseResult> as ParseResult, accountId);
  } else {
    const compte = accountId === "pea" ? "PEA" : "CTO";
    for (const line of positions) {
      await getState().addPosition(position({ ...line, compte, compteId: accountId }));
    }
  }
  // Typed in both cases, because the list of positions holds neither cash nor contributions.
  await getState().setAccountLiquidites(accountId, cashEur);
  await getState().setAccountApportsNets(accountId, contributionsEur);
}

async function type({ accountId }: Story, operations: readonly Operation[]): Promise<void> {
  for (const operation of operations) {
    // Each operation is entered on the day it happened, and stored before the next one is worked
    // out.
    setDay(operation.day);
    const entry = entryOf(operation, accountId, "typed");
    await changeTogether(await enteringInJournal([entry]));
  }
}

async function importFile(
  { accountId, history, forms }: Story,
  operations: readonly Operation[],
  by: "symbol" | "isin" = "isin",
  figures: FiguresChoice = "included",
  errors: ParseResult["errors"] = [],
): Promise<void> {
  // The file is read on the history's last day, however old its rows are. The forms are saved on
  // that day too, before the import, and must change nothing.
  setDay(history.at(-1)?.day ?? "");
  await saveFormsUntouched(forms);
  const result = {
    kind: "transactions",
    ...BROKER,
    transactions: operations.map((operation) => entryOf(operation, accountId, by)),
    errors,
  } as Partial<ParseResult> as ParseResult;
  await importResult(result, accountId, { figures });
}

/** Makes every opening what was there before the operation of that place. */
async function correctOpenings({ accountId, history }: Story, firstTold: number): Promise<void> {
  // The state just before the first operation that was told, which is what an opening purchase has
  // to stand for.
  const { shares } = truthOf(history.slice(0, firstTold));
  for (const entry of currentEntries()) {
    if (!entry.opening || entry.accountId !== accountId || entry.type !== "BUY") continue;
    const held = [...shares].find(([{ symbol }]) => symbol === entry.ticker);
    // An opening for something that wasn't held at that point has no true figures to take, so it
    // leaves the journal.
    if (!held) {
      await changeTogether(leavingJournal(entry.id));
      continue;
    }
    const [, { quantity, costEur }] = held;
    const priceLocal = costEur / quantity / entry.fxRate;
    const corrected = { ...entry, quantity, priceLocal, amountEur: -costEur };
    await changeTogether(await enteringInJournal([corrected]));
  }
}

const CORRECTED = "wrong figures are corrected where a file that begins later shows them";

/** Each goes on from what was typed at first. */
const WAYS: Record<string, (story: Story) => Promise<void>> = {
  "the rest is typed": async (story) => {
    await type(story, story.history.slice(story.typedAfter));
  },
  "the rest comes in a file": async (story) => {
    await importFile(story, story.history.slice(story.typedAfter));
  },
  "a whole file follows": (story) => importFile(story, story.history),
  "a whole file with symbols follows": (story) => importFile(story, story.history, "symbol"),
  "a file follows that begins before that day": (story) =>
    importFile(story, story.history.slice(story.typedAfter - 8)),
  "a file of the last weeks comes before the older one": async (story) => {
    // The two files share the three operations from typedAfter - 5 to typedAfter - 3, which must
    // count once.
    await importFile(story, story.history.slice(story.typedAfter - 5));
    await importFile(story, story.history.slice(0, story.typedAfter - 2));
  },
  "an older file comes before that of the rest": async (story) => {
    // Here the files share two operations, at typedAfter - 9 and typedAfter - 8, and both reach
    // behind the day of the typed figures.
    await importFile(story, story.history.slice(0, story.typedAfter - 7));
    await importFile(story, story.history.slice(story.typedAfter - 9));
  },
  "the first operations are typed, then a whole file follows": async (story) => {
    // These six come again in the file under other ids and at another time of day.
    await type(story, story.history.slice(story.typedAfter, story.typedAfter + 6));
    await importFile(story, story.history);
  },
  "older operations are typed as part of it, then the rest": async (story) => {
    const { history, typedAfter } = story;
    // The six operations are already contained in the typed figures, so they may not change the
    // totals. They are entered newest first, which also sets the clock back each time.
    await type(story, history.slice(typedAfter - 6, typedAfter).toReversed());
    await type(story, history.slice(typedAfter));
  },
  "two brokers tell one half each": async (story) => {
    await importFile(story, story.history.slice(story.typedAfter), "isin");
    await importFile(story, story.history.slice(0, story.typedAfter), "symbol");
  },
  "wrong figures give way to a whole file": async (story) => {
    const { accountId, history } = story;
    // Both amounts are far from the truth, and the choice "fileAlone" asks for the file's figures
    // instead of them.
    await getState().setAccountLiquidites(accountId, 12_345);
    await getState().setAccountApportsNets(accountId, 54_321);
    await importFile(story, history, "isin", "fileAlone");
  },
  "only the shares were kept, and a whole file follows": async (story) => {
    const { history } = story;
    // Drops the dates on which cash and contributions were stated and sets both to zero, so only
    // the positions are left as typed.
    const accounts = getState().accounts.map((account) => {
      const { liquiditesAsOf: _cash, apportsNetsAsOf: _paidIn, ...others } = account;
      return { ...others, liquidites: 0, apportsNets: 0 };
    });
    portfolioStore.setState({ accounts });
    await importFile({ ...story, typedAfter: 0 }, history);
  },
  "a whole file follows, of which some rows can't be read": async ({ accountId, ...story }) => {
    const { history, typedAfter } = story;
    // What nobody typed can't hold against the file.
    const left = new Set(truthOf(history.slice(0, typedAfter)).shares.keys());
    // A row is left out only if it lies before the typed figures, has an id divisible by 3,
    // changes shares, and is the first such row of a security still held on that day. The delete
    // changes the set and so must come last: its first call for a security returns true and drops
    // the row, later calls return false and keep theirs.
    const isReadable = ({ id, security, type }: Operation, index: number) =>
      index >= typedAfter ||
      id % 3 > 0 ||
      !["BUY", "SELL", "SPLIT"].includes(type) ||
      !left.delete(security);
    const errors = [{ row: 7, reason: "Date illisible" }];
    await importFile(
      { accountId, ...story },
      history.filter(isReadable),
      "isin",
      "included",
      errors,
    );
  },
  [CORRECTED]: async (story) => {
    const { history, typedAfter } = story;
    for (const { ticker, compte, compteId, quantite, prixRevient } of getState().positions) {
      // Three shares too many at half the cost, stated for the same day on which the right figures
      // were typed.
      const wrong = { date: dayAfter(history[typedAfter - 1]?.day ?? ""), quantite: quantite + 3 };
      const mistype = (line: Position) =>
        withSaid(line, { ...wrong, prixRevient: prixRevient / 2 });
      await getState().updatePosition(ticker, compte, mistype, compteId);
    }
    await importFile(story, history.slice(typedAfter - 8));
    // The same place at which the file begins, because the openings stand for what was held before
    // its first row.
    await correctOpenings(story, typedAfter - 8);
  },
  "a later list of positions counts on its day, and then a file that spans it": async (story) => {
    const { accountId, history } = story;
    // Changes the story itself, since typeFigures and later expected read the day from it. With 18
    // it becomes 24, and the file below begins at place 15, before both lists of positions.
    story.typedAfter += 6;
    await typeFigures(story, true);
    const held = new Set([...truthOf(history.slice(0, story.typedAfter)).shares.keys()]);
    // Securities that the later list doesn't name. A line may still carry the ISIN when the first
    // figures came from a statement, so both names are compared below.
    const sold = SECURITIES.filter((security) => !held.has(security));
    // The preview names them.
    for (const { ticker, compte } of getState().positions) {
      const isSold = sold.some(({ symbol, isin }) => ticker === symbol || ticker === isin);
      if (isSold) await getState().removePosition(ticker, compte, accountId);
    }
    await importFile(story, history.slice(story.typedAfter - 9));
  },
  "a whole file is read twice": async (story) => {
    await importFile(story, story.history);
    await importFile(story, story.history);
  },
};

beforeEach(async () => {
  // Only Date is faked; real timers keep running, so asynchronous work that waits for one still
  // ends.
  vi.useFakeTimers({ toFake: ["Date"] });
  vi.spyOn(console, "info").mockReturnValue();
  installLocalStorage();
  await transactionStore.getState().clearAll();
  const accounts = ACCOUNTS.map(({ id }) => account(id, { type: id === "pea" ? "pea" : "cto" }));
  portfolioStore.setState({
    hydrated: true,
    positions: [],
    accounts,
    marketSymbols: {},
    fxRates: { EUR: 1, USD, timestamp: "" },
  });
});
afterEach(() => vi.useRealTimers());

/** Within a cent: two ways of adding up differ by less. */
const near = (amount: number) => expect.closeTo(amount, 1);

function shown(accountId: string) {
  const holdings = currentHoldings();
  const account = deriveAccountsFromJournal(holdings).find(({ id }) => id === accountId);
  const held = deriveEffectivePositions(holdings)
    .filter(({ compteId }) => compteId === accountId)
    .map(({ nom, quantite, prixRevient }) => [nom, quantite, prixRevient] as const);
  // A sale that lacks shares or whose cost isn't known is reduced to one word, so its computed
  // gain isn't compared.
  const gains = computeRealizedGains(holdings.journal, { accountId }).map(
    ({ gainEur, oversoldQty, isCostUnknown }) => (oversoldQty || isCostUnknown ? UNKNOWN : gainEur),
  );
  // Shares are sorted by name on both sides, so their order doesn't matter. Gains keep the order
  // in which they were computed, which has to be that of the sales.
  return {
    shares: held.sort(([a], [b]) => a.localeCompare(b)),
    cashEur: account?.liquidites,
    contributionsEur: account?.apportsNets,
    gains,
  };
}

function expected(story: Story, way: string) {
  const { history, accountId, typedAfter } = story;
  const { shares, cashEur, contributionsEur, gains } = truthOf(history);
  const entries = currentEntries().filter((entry) => entry.accountId === accountId);
  // Takes the digits at the end of each entry's id, so "manual:10003" and "tr:BUY:pea:ref-10003"
  // both give 10003. An id that doesn't end in digits gives NaN, which matches no operation.
  const told = new Set(entries.map(({ id }) => Number(/(\d+)$/.exec(id)?.[1])));
  // The place of the earliest operation that the journal knows. Shares held before it can have
  // come in only through the typed figures.
  const firstTold = history.findIndex(({ id }) => told.has(id));
  const withoutCost = salesWithoutCost(story, firstTold, way === CORRECTED);
  // Rows that couldn't be read may have changed the cost of what was sold before the figures were typed.
  const isWhole = history.slice(firstTold).every(({ id }) => told.has(id));
  if (!isWhole) {
    // Ids of operations that aren't sales end up in the map as well, which does no harm because
    // only the ids of gains are looked up.
    for (const { id } of history.slice(0, typedAfter)) withoutCost.set(id, expect.anything());
  }
  // Shares, cash and contributions must match the whole history, but gains only the sales that
  // were told: one that is merely contained in the typed figures leaves no entry to compute from.
  return {
    shares: [...shares]
      .map(([{ name, currency }, { quantity, costEur }]) => {
        const cost = costEur / quantity / (currency === "USD" ? USD : 1);
        return [name, near(quantity), near(cost)] as const;
      })
      .sort(([a], [b]) => a.localeCompare(b)),
    cashEur: near(cashEur),
    contributionsEur: near(contributionsEur),
    gains: [...gains]
      .filter(([id]) => told.has(id))
      .map(([id, gainEur]) => withoutCost.get(id) ?? near(gainEur)),
  };
}

async function tell(way: string, seed: number, sellsOut: boolean): Promise<void> {
  for (const [index, { id: accountId, securities }] of ACCOUNTS.entries()) {
    // One test runs through several seeds and both accounts, while beforeEach runs only once for
    // it, so each story empties the journal itself.
    await transactionStore.getState().clearAll();
    const history = makeHistory(seed * 10 + index, securities, { sellsOut });
    const forms = randomOf(seed + index);
    // Lies between 15 and 33. The ways reach from 9 operations before it to 6 after it, so their
    // slices stay within the 40 of a history.
    const story = { accountId, history, typedAfter: 15 + (seed % 7) * 3, forms };
    // Seeds divisible by 3 begin with a list of positions, the others with typed lines.
    await typeFigures(story, seed % 3 === 0);
    await WAYS[way]?.(story);
    // The seed and account are on both sides, so a failure names the story that can be run again.
    expect({ seed, accountId, ...shown(accountId) }).toEqual({
      seed,
      accountId,
      ...expected(story, way),
    });
    // The journal is emptied at the next start, but positions, cash and contributions would carry
    // over into the next story.
    portfolioStore.setState({ positions: [], marketSymbols: {} });
    await getState().setAccountLiquidites(accountId, 0);
    await getState().setAccountApportsNets(accountId, 0);
  }
}

const SEEDS = [1, 2, 3, 4, 5, 6, 7, 8];

test.each(Object.keys(WAYS))("typed at first: %s", async (way) => {
  // Here each sale leaves at least one share, so salesWithoutCost finds no emptied holding and
  // names no sale.
  for (const seed of SEEDS) await tell(way, seed, false);
});

test.each(Object.keys(WAYS))("all is sold and bought again: %s", async (way) => {
  // About half of the sales empty a holding, which brings in sales without a known cost and
  // securities that are bought anew.
  for (const seed of SEEDS) await tell(way, seed, true);
});
