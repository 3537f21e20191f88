/*
 * Random stories are played against the real stores, while a small ledger works out beside them
 * what the account should show. An act does something in the application and returns the change it
 * expects in the ledger; after each one that took place, both sides are compared. The day, its
 * exchange rate and the answer to the question about a deletion are shared variables that the
 * mocks read when they are called. A table of fixed stories follows, with figures that can be
 * checked by hand. A story has to begin by emptying the stores, as they outlive it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Account } from "../core/accounts/records";
import { hasKnownContributions } from "../core/accounts/rules";
import type { ToldEntry } from "../core/journal/records";
import { transactionStore } from "../core/journal/transactionStore";
import { deriveAccountsFromJournal } from "../core/portfolio/accounts/derivedAccounts";
import { enteringInJournal, leavingJournal } from "../core/portfolio/entering/enteringInJournal";
import { readHoldings } from "../core/portfolio/holdings/readJournal";
import { currentEntries } from "../core/portfolio/journal";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import type { Position } from "../core/portfolio/records";
import type { ConfirmFields } from "../core/requests/dialogs";
import { changeTogether } from "../core/storage/changeTogether";
import { deriveEffectivePositions } from "../core/valuation/effectivePositions";
import { purgeJournal } from "../features/accounts/dialogs/accountOperations";
import { recordVersements } from "../features/contributions/recordVersements";
import { deletePosition } from "../features/positions/deletePosition";
import { addBoughtLine, paymentChosen } from "../features/positions/enterPurchase";
import { account } from "../testing/accounts";
import { installLocalStorage } from "../testing/browserStorage";
import { setDay } from "../testing/clock";
import { copyByCodes } from "../testing/copiedByCodes";
import { buy, cash } from "../testing/entries";
import { enterMoney } from "../testing/fundMoney";
import { importIntoJournal } from "../testing/importRows";
import { position } from "../testing/positions";
import { pick, type Random, randomOf } from "../testing/trueHistory";

/*
 * An account whose figures are typed, with a journal now and then: lines are typed and deleted,
 * deposits entered and taken back, currencies move. "Apports nets" must be what a plain ledger has:
 * what the user typed, and what was paid in since.
 */

const ACCOUNT = "cto";
/**
 * Days are counted from 1 January 2026 in UTC, and an index past the end of the month runs on: 31
 * gives 2026-02-01.
 */
const dayAt = (index: number) => new Date(Date.UTC(2026, 0, 1 + index)).toISOString().slice(0, 10);
/**
 * The rate depends on the day of the month alone, so the ledger can work it out again. It moves
 * between 0.80 and 0.92: the 10th gives 0.8 + 3 / 50 = 0.86.
 */
const rateOn = (day: string) => 0.8 + (Number(day.slice(-2)) % 7) / 50;
let today = dayAt(0);
/** How the user answers the question before a line is deleted. */
let isMistake = false;

const ratesOf = (day: string) => ({ EUR: 1, USD: rateOn(day), timestamp: day });
// The functions read the day when they are called, not when the mock is made. Without this, the
// rates would stay at those of the first day.
vi.mock(import("../core/market/marketData"), async (importOriginal) => ({
  ...(await importOriginal()),
  fetchFxRates: async () => ratesOf(today),
  fetchHistory: async (ticker) => {
    // Histories end with the current day, so no later rate can be used by accident. Comparing the
    // strings works because ISO days sort by date.
    const days = Array.from({ length: 400 }, (_, index) => dayAt(index)).filter(
      (day) => day <= today,
    );
    return { ticker, history: days.map((date) => ({ date, prix: rateOn(date) })), lastUpdate: "" };
  },
  fetchTickerInfoBatch: async () => ({}),
  fetchQuotes: async () => ({ quotes: {}, fxRates: ratesOf(today), timestamp: "" }),
  searchTickers: async (query) => ({ query, results: [], rewrites: [] }),
}));
vi.mock(import("../core/requests/dialogs"), async (importOriginal) => ({
  ...(await importOriginal()),
  openAlert: async () => true,
  // The question is always answered with yes. Its checkbox, where it has one, is first set to what
  // the act has drawn.
  openConfirm: async ({ onCheckbox }: ConfirmFields) => {
    onCheckbox?.(isMistake);
    return true;
  },
}));

const { getState } = portfolioStore;
const format = (amountEur: number) => amountEur.toFixed(2);

/**
 * The mocks, the clock and the rates in the store have to move together. Otherwise a purchase in
 * dollars would be converted at another rate than the ledger's.
 */
function startDay(day: string): void {
  today = day;
  setDay(day);
  portfolioStore.setState({ fxRates: ratesOf(day) });
}

beforeEach(() => {
  // Only Date is faked. Real timers go on, so code that waits for one doesn't hang.
  vi.useFakeTimers({ toFake: ["Date"] });
  vi.spyOn(console, "info").mockReturnValue();
  installLocalStorage();
});
afterEach(() => vi.useRealTimers());

/**
 * Called by the stories themselves, because one test plays many of them and beforeEach runs just
 * once for it.
 */
async function begin(): Promise<void> {
  await transactionStore.getState().clearAll();
  portfolioStore.setState({
    hydrated: true,
    positions: [],
    accounts: [account(ACCOUNT)],
    marketSymbols: {},
  });
  startDay(dayAt(0));
}

/**
 * Much depends on this answer, and an act can change it. Acts that need the state from before ask
 * first and then change something.
 */
const hasJournal = () => transactionStore.getState().transactions.size > 0;

/**
 * A line as the ledger sees it. Its cost is in euros at the rate of the day it was entered, and
 * doesn't follow the dollar later.
 */
interface Held {
  ticker: string;
  costEur: number;
  /** Bought with a deposit, in the journal. */
  isTold: boolean;
  /** What had been paid in before, and had bought nothing yet. */
  unspentEur?: number;
  /** Its cost, had the journal's withdrawals left it alone. */
  wholeEur?: number;
}

/**
 * Money beside the journal and money told by the journal are kept apart, because a purge takes
 * away the second and leaves the first.
 */
interface Ledger {
  /** What the user typed, and what he paid in beside the journal since. */
  typedEur: number | undefined;
  /**
   * Cash beside the journal, typed or corrected.
   */
  cashEur: number;
  /**
   * Contributions that the journal tells: deposits and purchases paid for there, less withdrawals.
   */
  toldEur: number;
  /**
   * The part of the journal's deposits that is in cash. A share bought with its own deposit adds
   * nothing here.
   */
  toldCashEur: number;
  held: Held[];
  /**
   * Deposits entered by an act, which can be deleted again. Those that came with a purchase aren't
   * among them.
   */
  deposits: { id: string; eur: number }[];
}

const ledgerOf = (held: Held[]): Ledger => ({
  typedEur: undefined,
  cashEur: 0,
  toldEur: 0,
  toldCashEur: 0,
  held,
  deposits: [],
});

/** Positions that were added to a journal are the user's own, without it too. */
const asTyped = (held: readonly Held[]): Held[] =>
  held.map(({ wholeEur: _, ...one }) => ({ ...one, isTold: false }));

/** And what the journal has taken out of them is in them again. */
const withoutJournal = (held: readonly Held[]) =>
  asTyped(held.map((one) => ({ ...one, costEur: one.wholeEur ?? one.costEur })));

const costOf = (held: readonly Held[]) => held.reduce((sum, { costEur }) => sum + costEur, 0);
/**
 * Lines bought in the journal are left out, as their cost is in toldEur already and would count
 * twice.
 */
const costBesideJournal = ({ held }: Ledger) => costOf(held.filter(({ isTold }) => !isTold));

/**
 * With nothing typed, a fund of 1000 and a deposit of 200, contributions are 1000 + 0 + 200 =
 * 1200. Without a journal the same fund alone gives undefined, as nobody has said what was paid
 * in. The precision of 1 allows a difference of less than 0.05.
 */
function expected(ledger: Ledger) {
  const { typedEur, cashEur, toldEur, toldCashEur, held } = ledger;
  // Where he never said so, all that the account holds was paid for.
  const isKnown = typedEur !== undefined || hasJournal();
  return {
    cashEur: expect.closeTo(cashEur + toldCashEur, 1),
    paidInEur: isKnown
      ? expect.closeTo((typedEur ?? costBesideJournal(ledger) + cashEur) + toldEur, 1)
      : undefined,
    lines: held.length,
  };
}

/**
 * Reads the figures from the two stores afresh, in the same shape as the expected ones.
 * Contributions that aren't known become undefined here too, whatever number the account carries.
 */
function shown() {
  const holdings = readHoldings(transactionStore.getState(), getState());
  const [account] = deriveAccountsFromJournal(holdings);
  const isKnown = account && (hasKnownContributions(account) || hasJournal());
  return {
    cashEur: account?.liquidites,
    paidInEur: isKnown ? account.apportsNets : undefined,
    lines: deriveEffectivePositions(holdings).length,
  };
}

/**
 * The share costs 700 and the others 1000, in the line's own currency. The quantity of 1 has a
 * meaning for the acts below: they recognise a fund by it, which keeps them from paying into the
 * unlisted line.
 */
const KINDS: Record<string, Partial<Position>> = {
  fund: { valorisationManuelle: true, quantite: 1, prixRevient: 1000, coursManuel: 1100 },
  unlisted: { valorisationManuelle: true, quantite: 20, prixRevient: 50, coursManuel: 60 },
  gold: { type: "METAL", quantite: 10, prixRevient: 100 },
  share: { quantite: 10, prixRevient: 70 },
};

/** Each piece of gold has the same ticker, and on another device another id. */
const nameOf = ({ type, nom, ticker }: Position) => (type === "METAL" ? nom : ticker);

/**
 * Not reset between stories, so names stay unique over the whole run.
 */
let lastId = 0;
function makeLine(random: Random): Position {
  lastId += 1;
  const kind = pick(random, Object.keys(KINDS));
  const ticker = { fund: "manual:", unlisted: "manual:", gold: "GOLD", share: "SHARE" }[kind] ?? "";
  const names = { ticker: ticker + lastId, nom: `${kind} ${lastId}` };
  // The order of the spreads matters: gold has to replace the ticker made from its kind with the
  // common one, and gets an id of its own instead.
  return position({
    ...names,
    ...KINDS[kind],
    ...(kind === "gold" && { ticker: "XAU", id: `metal-${lastId}` }),
    devise: pick(random, ["EUR", "USD"]),
    compte: "CTO",
    compteId: ACCOUNT,
  });
}

/**
 * An act returns the fields that change. It returns undefined when it wasn't possible at that
 * point, and then doesn't count as a part of the story.
 */
type Act = (ledger: Ledger, random: Random) => Promise<Partial<Ledger> | undefined>;

const ACTS: Record<string, Act> = {
  "a line is added": async (ledger, random) => {
    const line = makeLine(random);
    const costEur = line.quantite * line.prixRevient * (line.devise === "USD" ? rateOn(today) : 1);
    const isShare = line.ticker.startsWith("SHARE");
    // Asked before the purchase, which may itself change the journal. A share that joins a journal
    // is an entry with its own deposit; other lines stay beside it.
    const isTold = isShare && hasJournal();
    await addBoughtLine(line, getState().addPosition, { isPaidIn: true });
    const held = [...ledger.held, { ticker: nameOf(line), costEur, isTold }];
    // The cost goes to one side or the other. Where nothing was typed, typedEur stays undefined,
    // and the new line counts through its cost in expected().
    if (isTold) return { held, toldEur: ledger.toldEur + costEur };
    return {
      held,
      typedEur: ledger.typedEur === undefined ? undefined : ledger.typedEur + costEur,
    };
  },
  "a line is added, as its form proposes": async (ledger, random) => {
    if (hasJournal() || ledger.typedEur === undefined) return undefined;
    const line = makeLine(random);
    const costEur = line.quantite * line.prixRevient * (line.devise === "USD" ? rateOn(today) : 1);
    // What was paid in and is neither in a line nor in cash. With 1500 typed, lines for 700 and no
    // cash, 800 are left: a line for 1000 then raises the contributions by 200 and remembers the
    // 800.
    const unspentEur = Math.max(0, ledger.typedEur - costOf(ledger.held) - ledger.cashEur);
    await addBoughtLine(line, getState().addPosition, paymentChosen(ACCOUNT, true));
    return {
      held: [
        ...ledger.held,
        {
          ticker: nameOf(line),
          costEur,
          isTold: false,
          unspentEur: Math.min(unspentEur, costEur),
        },
      ],
      typedEur: ledger.typedEur + Math.max(0, costEur - unspentEur),
    };
  },
  "a list of positions is imported": async (ledger, random) => {
    // makeLine has to be spread first, because it raises lastId, which the ticker then uses. The
    // share's values replace those of whichever kind was drawn, hence the fixed cost of 10 × 70 =
    // 700.
    const line = { ...makeLine(random), ...KINDS.share, id: undefined, ticker: `SHARE${lastId}` };
    // The three keys are taken out altogether, not just set to undefined.
    const { id: _, valorisationManuelle: __, coursManuel: ___, ...share } = line;
    const given = { ...share, type: "ACTION" as const };
    const costEur = 700 * (given.devise === "USD" ? rateOn(today) : 1);
    await getState().addSnapshot([{ given, line: given }]);
    // An import leaves typed contributions as they are. The whole cost is noted as unspent, so
    // deleting the line as a mistake later takes nothing off them.
    const unspentEur = ledger.typedEur === undefined ? 0 : costEur;
    return {
      held: [...ledger.held, { ticker: given.ticker, costEur, isTold: false, unspentEur }],
    };
  },
  "a line goes": async (ledger, random) => {
    // Lines bought in the journal aren't deleted by this act.
    const kept = ledger.held.filter(({ isTold }) => !isTold);
    if (kept.length === 0) return undefined;
    const gone = pick(random, kept);
    // Has to be set before the deletion, as the mocked question reads it.
    isMistake = random(2) === 0;
    const holdings = readHoldings(transactionStore.getState(), getState());
    const line = deriveEffectivePositions(holdings).find((one) => nameOf(one) === gone.ticker);
    if (!line) throw new Error(`no line ${gone.ticker}`);
    await deletePosition(line, format, async () => {});
    const { typedEur } = ledger;
    const held = ledger.held.filter((other) => other !== gone);
    // A mistake takes back what the line had added to the contributions: a cost of 1000 that used
    // 800 of unspent money lowers them by 200. Otherwise the money had really been paid in, and
    // they stay.
    const lessEur = isMistake ? Math.max(0, gone.costEur - (gone.unspentEur ?? 0)) : 0;
    return { held, typedEur: typedEur === undefined ? undefined : typedEur - lessEur };
  },
  "a deposit is entered": async (ledger, random) => {
    const eur = 50 + random(500);
    const deposit = cash("CASH_DEPOSIT", eur, {
      accountId: ACCOUNT,
      date: `${today}T23:59:39.000Z`,
    });
    await changeTogether(await enteringInJournal([deposit]));
    const deposits = [...ledger.deposits, { id: deposit.id, eur }];
    const { toldEur, toldCashEur } = ledger;
    return { deposits, toldEur: toldEur + eur, toldCashEur: toldCashEur + eur };
  },
  "a deposit is deleted": async (ledger, random) => {
    const { deposits, toldEur, toldCashEur } = ledger;
    if (deposits.length === 0) return undefined;
    const gone = pick(random, deposits);
    // Deletes by the id that was noted when the deposit was entered.
    await changeTogether(leavingJournal(gone.id));
    return {
      deposits: deposits.filter((other) => other !== gone),
      toldEur: toldEur - gone.eur,
      toldCashEur: toldCashEur - gone.eur,
    };
  },
  "the contributions are typed": async ({ held }, random) => {
    if (hasJournal()) return undefined;
    const typedEur = 1000 + random(9000);
    await getState().setAccountApportsNets(ACCOUNT, typedEur);
    // The new total covers everything held at that moment, so no line keeps unspent money from
    // before.
    return { typedEur, held: held.map((one) => ({ ...one, unspentEur: 0 })) };
  },
  "the cash is typed": async (_, random) => {
    if (hasJournal()) return undefined;
    // The first factor is 0 or 1, so typed cash is often zero, a case that differs from cash that
    // was never typed.
    const cashEur = random(2) * random(900);
    await getState().setAccountLiquidites(ACCOUNT, cashEur);
    return { cashEur };
  },
  "the account is archived and opened again": async (ledger) => {
    await getState().archiveAccount(ACCOUNT);
    // The figures must also hold while the account is archived, so they are compared in between.
    expect(shown()).toEqual(expected(ledger));
    await getState().unarchiveAccount(ACCOUNT);
    // An empty change and not undefined: the act took place and has to be checked.
    return {};
  },
  "money is paid into a fund": async (ledger, random) => {
    const fund = pick(
      random,
      getState().positions.filter((line) => line.valorisationManuelle && line.quantite === 1),
    );
    if (!fund) return undefined;
    const montant = 10 + random(90);
    const eur = montant * (fund.devise === "USD" ? rateOn(today) : 1);
    const form = { montant: `${montant}`, prixPart: "", date: today };
    expect(await recordVersements([{ line: fund, form }])).toEqual({ ok: true });
    // The cost before withdrawals grows by the same amount where there is one, so that a later
    // purge restores this payment too.
    const held = ledger.held.map((one) =>
      one.ticker === fund.ticker
        ? {
            ...one,
            costEur: one.costEur + eur,
            ...(one.wholeEur && { wholeEur: one.wholeEur + eur }),
          }
        : one,
    );
    const { typedEur } = ledger;
    return { held, typedEur: typedEur === undefined ? undefined : typedEur + eur };
  },
  "money is taken out of a fund": async (ledger, random) => {
    const fund = pick(
      random,
      getState().positions.filter((line) => line.valorisationManuelle && line.quantite === 1),
    );
    if (!fund) return undefined;
    const eur = 10 + random(90);
    // The part of the fund that remains, by its current value. Taking 55 out of 1100 leaves 0.95,
    // which lowers a cost of 1000 to 950.
    const left = 1 - eur / ((fund.coursManuel ?? 0) * (fund.devise === "USD" ? rateOn(today) : 1));
    if (left <= 0) return undefined;
    // Nobody knows what had been paid in: it has a test of its own.
    if (ledger.typedEur === undefined && !hasJournal()) return undefined;
    // Contributions from before have to be fixed now. The withdrawal lowers the cost of the line,
    // and a sum worked out from costs later would be too small.
    const typedEur = ledger.typedEur ?? costBesideJournal(ledger) + ledger.cashEur;
    await enterMoney("CASH_WITHDRAWAL", fund, eur, { date: today });
    // wholeEur keeps the cost from before the first withdrawal. Later ones lower costEur further
    // and leave it alone.
    const held = ledger.held.map((one) =>
      one.ticker === fund.ticker
        ? { ...one, costEur: one.costEur * left, wholeEur: one.wholeEur ?? one.costEur }
        : one,
    );
    // The money leaves the account, so the contributions fall and the cash doesn't change.
    return { held, typedEur, toldEur: ledger.toldEur - eur };
  },
  "what was paid in before is corrected in the journal": async (ledger, random) => {
    const entry = currentEntries().find(({ id }) => id.startsWith("typed:paid-in"));
    // The entry may not exist. The check of its type also lets amountEur be used below.
    if (entry?.type !== "CASH_DEPOSIT") return undefined;
    // From -100 to 399, so a correction can go either way.
    const changeEur = random(500) - 100;
    await changeTogether(
      await enteringInJournal([{ ...entry, amountEur: entry.amountEur + changeEur }]),
    );
    return {
      typedEur: (ledger.typedEur ?? costBesideJournal(ledger) + ledger.cashEur) + changeEur,
    };
  },
  "the cash is corrected in the journal": async ({ cashEur }, random) => {
    const entry = currentEntries().find(({ id }) => id.startsWith("typed:cash"));
    if (entry?.type !== "CORRECTION") return undefined;
    const changeEur = random(500) - 100;
    await changeTogether(
      await enteringInJournal([{ ...entry, amountEur: entry.amountEur + changeEur }]),
    );
    return { cashEur: cashEur + changeEur };
  },
  "a line goes while the account is archived": async (ledger, random) => {
    await getState().archiveAccount(ACCOUNT);
    // The deletion may turn out to be impossible. The account is opened again all the same, before
    // the result is returned.
    const change = await ACTS["a line goes"]?.(ledger, random);
    await getState().unarchiveAccount(ACCOUNT);
    return change;
  },
  "the journal is purged while the account is archived": async (ledger) => {
    if (!hasJournal()) return undefined;
    await getState().archiveAccount(ACCOUNT);
    await purgeJournal(getState().accounts[0] as Account);
    await getState().unarchiveAccount(ACCOUNT);
    // What had paid for the lines is forgotten too.
    return ledgerOf(withoutJournal(ledger.held).map((one) => ({ ...one, unspentEur: 0 })));
  },
  "codes copy it to another device": async (ledger) => {
    const { typedEur, cashEur, toldEur, toldCashEur, held } = ledger;
    // Asked before the copy, which changes the stores that hasJournal reads.
    const isKnown = typedEur !== undefined || hasJournal();
    await copyByCodes(today);
    // The figures arrive without the entries behind them. What the journal told is added to the
    // typed sums, the lines become the user's own, and there are no deposits left to delete.
    return {
      ...ledgerOf(asTyped(held)),
      cashEur: cashEur + toldCashEur,
      typedEur: isKnown ? (typedEur ?? costBesideJournal(ledger) + cashEur) + toldEur : undefined,
    };
  },
  "the journal is purged": async (ledger) => {
    if (!hasJournal()) return undefined;
    await purgeJournal(getState().accounts[0] as Account);
    const { typedEur, cashEur, held } = ledger;
    // Shares that were bought in the journal outlive it as positions, so their cost joins the
    // typed contributions. The deposits that were entered go with the journal.
    const addedEur = costOf(ledger.held.filter(({ isTold }) => isTold));
    return {
      ...ledgerOf(withoutJournal(held)),
      cashEur,
      typedEur: typedEur === undefined ? undefined : typedEur + addedEur,
    };
  },
};

/**
 * A story ends after 14 acts that took place. Days pass by one to five at a time, also when an act
 * wasn't possible, so rates change between the acts.
 */
async function tell(seed: number): Promise<void> {
  const random = randomOf(seed);
  await begin();
  let ledger = ledgerOf([]);
  const story: string[] = [];
  for (let day = 1; story.length < 14; day += 1 + random(5)) {
    startDay(dayAt(day));
    const act = pick(random, Object.keys(ACTS));
    const change = await ACTS[act]?.(ledger, random);
    // Nothing has changed, so there is nothing to compare or to write into the story.
    if (!change) continue;
    ledger = { ...ledger, ...change };
    story.push(
      `${today} ${act}${act.startsWith("a line goes") && isMistake ? " as a mistake" : ""}`,
    );
    // The message holds the seed and the acts so far. As the randomness comes from the seed, a
    // failure can be played again.
    expect(shown(), `seed ${seed}\n${story.join("\n")}`).toEqual(expected(ledger));
  }
}

test("contributions are what was typed and what was paid in since", async () => {
  // The variable SEEDS sets another number of stories than 60.
  for (let seed = 1; seed <= Number(process.env.SEEDS ?? 60); seed += 1) await tell(seed);
});

const FUND = position({
  ticker: "manual:fund",
  nom: "Fonds euros",
  quantite: 1,
  prixRevient: 5000,
  valorisationManuelle: true,
  coursManuel: 5000,
  compte: "CTO",
  compteId: ACCOUNT,
});
const SHARES = position({ quantite: 20, prixRevient: 50, compte: "CTO", compteId: ACCOUNT });

/**
 * The line counts as paid for with new money, so contributions that are known rise by its cost.
 */
const add = (line: Position) => addBoughtLine(line, getState().addPosition, { isPaidIn: true });
const typePaidIn = (eur: number) => getState().setAccountApportsNets(ACCOUNT, eur);
const typeCash = (eur: number) => getState().setAccountLiquidites(ACCOUNT, eur);
/**
 * Returns the id, which a story needs to delete the deposit again.
 */
async function enter(amountEur: number): Promise<string> {
  const deposit = cash("CASH_DEPOSIT", amountEur, {
    accountId: ACCOUNT,
    date: `${today}T23:59:39.000Z`,
  });
  await changeTogether(await enteringInJournal([deposit]));
  return deposit.id;
}
/**
 * The id is built from the type, the account and the row's own id, and the day isn't a part of it.
 */
const readOf = (day: string, ...rows: ToldEntry[]) =>
  importIntoJournal(
    rows.map((row) => ({
      ...row,
      id: `tr:${row.type}:${ACCOUNT}:ref-${row.id}`,
      accountId: ACCOUNT,
      date: `${day}T10:00:00.000Z`,
      source: "broker_import",
    })),
    ACCOUNT,
    { typed: "typed", figures: "included" },
  );
/**
 * The day lies before the first day of the stories, so such a file tells of the time before
 * anything was typed.
 */
const read = (...rows: ToldEntry[]) => readOf("2025-12-01", ...rows);

/** After the cash and the contributions were typed. */
async function addLater(line: Position): Promise<void> {
  // Shares for 1000 and cash of 500 make the 1500 that are typed. A line added on a later day for
  // 500 then brings the contributions to 2000, from which the stories below start.
  await add(SHARES);
  await typeCash(500);
  await typePaidIn(1500);
  startDay(dayAt(3));
  await add(line);
}

test.each<[name: string, tell: () => Promise<unknown>, cashEur: number, paidInEur: number]>([
  [
    "a second fund stays paid for when a deposit is deleted",
    async () => {
      await add(FUND);
      await typePaidIn(5000);
      const deposit = await enter(300);
      await add({ ...FUND, ticker: "manual:second", prixRevient: 1000 });
      // The second fund was added while the deposit was there. Its 1000 must stay when the deposit
      // goes: 5000 + 1000 = 6000.
      await changeTogether(leavingJournal(deposit));
    },
    0,
    6000,
  ],
  [
    "contributions that are typed hold what was paid for until then",
    async () => {
      await add(FUND);
      await typePaidIn(5000);
      const deposit = await enter(300);
      await add({ ...FUND, ticker: "manual:second", prixRevient: 1000 });
      await changeTogether(leavingJournal(deposit));
      // The typed 6000 include the second fund, so just the new deposit of 50 is added to them.
      await typePaidIn(6000);
      await enter(50);
    },
    50,
    6050,
  ],
  [
    "a fund in dollars leaves them alone when the dollar moves",
    async () => {
      // The rate rises from 0.82 on the first day to 0.88 and then 0.92, which moves the cost from
      // 41,000 to 46,000 euros. The typed 42,000 must not follow it.
      await add({ ...FUND, devise: "USD", prixRevient: 50_000 });
      await typePaidIn(42_000);
      startDay(dayAt(3));
      await enter(50);
      startDay(dayAt(5));
    },
    50,
    42_050,
  ],
  [
    "a file that tells the purchase of typed shares, and no payment",
    async () => {
      await add(SHARES);
      await typePaidIn(1000);
      // These are the typed shares themselves. They must neither be held twice nor push the cash
      // below zero.
      await read(buy(20, 1000));
    },
    0,
    1000,
  ],
  [
    "no cash that was typed pays for them too",
    async () => {
      await add(SHARES);
      // Typed cash of zero is a figure too: the purchase came before it and must not be taken from
      // it.
      await typeCash(0);
      await read(buy(20, 1000));
    },
    0,
    1000,
  ],
  [
    "a file of orders alone that tells a purchase paid for since",
    async () => {
      await addLater({ ...SHARES, ticker: "AIR.PA", nom: "Airbus", quantite: 10 });
      const airbus = { ticker: "AIR.PA", instrumentName: "Airbus", isWithoutPayments: true };
      // The file gives 503 for what was typed as 500. The 3 more come out of the cash, 500 - 3 =
      // 497, and the contributions stay.
      await readOf(dayAt(3), buy(10, 503, airbus));
    },
    497,
    2000,
  ],
  [
    "and one that tells more shares of a security that was typed before",
    async () => {
      await addLater({ ...SHARES, quantite: 10 });
      await readOf(dayAt(3), buy(10, 503, { isWithoutPayments: true }));
    },
    497,
    2000,
  ],
  [
    "a file that tells the payment for it, too",
    async () => {
      await addLater({ ...SHARES, quantite: 10 });
      // Here the file names the payment, so its 600 take the place of the 500 assumed before: 1500
      // + 600 = 2100, and 500 + 600 - 503 = 597 in cash.
      await readOf(dayAt(3), cash("CASH_DEPOSIT", 600), buy(10, 503));
    },
    597,
    2100,
  ],
  [
    "a file of the last months, where no cash was typed",
    async () => {
      await typePaidIn(20_000);
      // The deposit lies within the 20,000 typed. As no cash was typed, it follows from the file:
      // 6000 - 1000 = 5000.
      await read(cash("CASH_DEPOSIT", 6000), buy(20, 1000));
    },
    5000,
    20_000,
  ],
  [
    "a file that lacks card payments",
    async () => {
      await typeCash(1505);
      await typePaidIn(2505);
      // The file knows of 2505 paid in but lacks what was spent, so the typed cash of 1505 must
      // win over its sum.
      await read({ ...cash("CASH_DEPOSIT", 2505), isOfPartialFile: true });
    },
    1505,
    2505,
  ],
])("%s", async (_name, tell, cashEur, paidInEur) => {
  await begin();
  await tell();
  // Compares the two amounts and leaves out the number of lines.
  expect(shown()).toMatchObject({ cashEur, paidInEur });
});
