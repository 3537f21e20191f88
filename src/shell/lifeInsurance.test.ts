/*
 * Compares the application with a small model of an insurance contract. Each seed draws a story:
 * `fundOn` and `paidInBy` work out from its events what the insurer would show, while `tell`,
 * `takeStatement` and `putRight` enter them into the real stores, late and shuffled. At the end
 * both sides must agree, and the story is the failure message. A second random test adds new funds
 * while cash waits, and a fixed one purges the journal. The stores are shared, so each test begins
 * with `start`, which sets them back.
 */
import { afterEach, expect, test, vi } from "vitest";
import { dayKey } from "../core/format/calendar";
import { roundCents } from "../core/format/numbers";
import { amountToText } from "../core/format/parseAmount";
import type { JournalEntry } from "../core/journal/records";
import { requireEntry, transactionStore } from "../core/journal/transactionStore";
import { deriveAccountsFromJournal } from "../core/portfolio/accounts/derivedAccounts";
import { leavingJournal } from "../core/portfolio/entering/enteringInJournal";
import { withoutJournalOf } from "../core/portfolio/entering/purgedJournal";
import { withSaid } from "../core/portfolio/lines/saidOfLine";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import type { Position } from "../core/portfolio/records";
import { changeTogether } from "../core/storage/changeTogether";
import { deriveEffectivePositions } from "../core/valuation/effectivePositions";
import { type ValuedPosition, valuePosition } from "../core/valuation/valuation";
import { fundsOfContract } from "../features/contributions/contractFunds";
import { recordVersements } from "../features/contributions/recordVersements";
import { contributionModeOf, dayTypedSince } from "../features/contributions/typedSince";
import { correctable } from "../features/journal/form/editedEntry";
import { addBoughtLine, paymentChosen } from "../features/positions/enterPurchase";
import { account } from "../testing/accounts";
import { installLocalStorage } from "../testing/browserStorage";
import { setDay } from "../testing/clock";
import { correctMoney, enterMoney } from "../testing/fundMoney";
import { currentHoldings } from "../testing/holdings";
import { position } from "../testing/positions";
import { pick, type Random, randomOf, shuffled } from "../testing/random";

/*
 * A household near retirement keeps a life insurance: two funds in euros and one in units, into which it pays,
 * between which it moves money, and out of which it lives. It enters all of that, but late and in any order,
 * and takes in statements in between, as lists or by hand. In the end the application shows what the insurer
 * does.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  // Vitest hoists `vi.mock` above the imports, so the replacement is imported inside the factory.
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

const { getState } = portfolioStore;
/**
 * Later than any event, as these end on day 61 at the latest; what is entered or listed on this
 * day covers the whole story.
 */
const LAST_DAY = 80;
/**
 * Index 0 is 2025-01-01 and index 31 is 2025-02-01, since `Date.UTC` carries surplus days over
 * into the next month.
 */
const dayAt = (index: number) => new Date(Date.UTC(2025, 0, 1 + index)).toISOString().slice(0, 10);

const FUNDS = ["Fonds euros", "Fonds euros 2", "Immobilier"] as const;
type Fund = (typeof FUNDS)[number];
/**
 * A sum is one unit whose price is all it is worth; the other fund is counted in units of 50
 * euros.
 */
const isSum = (fund: Fund) => fund !== "Immobilier";
const PRICE = 50;
const START: Record<Fund, number> = {
  "Fonds euros": 80_000,
  "Fonds euros 2": 5_000,
  Immobilier: 100 * PRICE,
};
/**
 * It equals what the three funds cost at the start: 0.9 × (80,000 + 5,000 + 5,000).
 */
const PAID_IN = 81_000;

/** Money that came into funds, or went out of them. */
interface Event {
  day: number;
  type: "premium" | "withdrawal" | "interest" | "fee" | "switch" | "sale" | "purchase";
  fund: Fund;
  to: Fund;
  /**
   * The amount is positive for every type; `changeOf` gives it its sign.
   */
  eur: number;
  /** Its owner never enters it: the next statement holds it. */
  isUntold: boolean;
  /** A premium that is entered on its fund, and not in the journal. */
  isByFund?: boolean;
}

/**
 * What an event does to one fund. A switch of 350 gives +350 for `to`, -350 for `fund` and 0 for
 * the third one; the other types touch `fund` alone.
 */
const changeOf = ({ type, fund, to, eur }: Event, asked: Fund): number => {
  if (type === "switch") return (asked === to ? eur : 0) - (asked === fund ? eur : 0);
  if (asked !== fund) return 0;
  return ["withdrawal", "fee", "sale"].includes(type) ? -eur : eur;
};

/** What leaves takes its part of the cost along; interest has cost nothing, and a fee leaves a sum's cost alone. */
function fundOn(day: number, fund: Fund, events: readonly Event[]) {
  let [value, cost] = [START[fund], 0.9 * START[fund]];
  // The order matters, because a withdrawal takes a share of the cost as it stands on that day.
  for (const event of events.toSorted((a, b) => a.day - b.day)) {
    // Events of the asked day itself still count.
    if (event.day > day) break;
    const eur = changeOf(event, fund);
    const isByItself = event.type === "interest" || (event.type === "fee" && isSum(fund));
    // `value` must still be the one from before the event. With a value of 5,000 and a cost of
    // 4,500, a withdrawal of 400 leaves 4,500 × 4,600 / 5,000 = 4,140.
    if (!isByItself) cost = eur < 0 ? (cost * (value + eur)) / value : cost + eur;
    value += eur;
  }
  return { value, cost };
}

/**
 * Only premiums and withdrawals move the contributions: a premium of 400 and a withdrawal of 150
 * make 81,250. Switches, trades, interest and fees leave them alone.
 */
const paidInBy = (events: readonly Event[]) =>
  events.reduce((sum, { type, eur }) => {
    if (type === "premium") return sum + eur;
    return type === "withdrawal" ? sum - eur : sum;
  }, PAID_IN);

/**
 * Reads the line with the journal's effects on it, not the stored one, and throws when no line has
 * the fund's name, so that a lost fund fails the test at once.
 */
function lineOf(fund: Fund): ValuedPosition {
  const line = deriveEffectivePositions(currentHoldings()).find(({ nom }) => nom === fund);
  if (!line) throw new Error(`${fund} is gone`);
  return valuePosition(line, undefined, null);
}

/**
 * The units fund starts with 100 units at 50 that cost 45 each, the first sum with one unit at
 * 80,000 that cost 72,000.
 */
function startLine(nom: Fund): Position {
  const quantite = isSum(nom) ? 1 : START[nom] / PRICE;
  const price = START[nom] / quantite;
  return position({
    ticker: `manual:${nom}`,
    nom,
    quantite,
    prixRevient: 0.9 * price,
    coursManuel: price,
    coursManuelDate: `${dayAt(0)}T00:00:00.000Z`,
    valorisationManuelle: true,
    devise: "EUR",
    compte: "PEA",
    compteId: "av",
    asOf: dayAt(0),
  });
}

async function start(isPaidInKnown: boolean): Promise<void> {
  // Only `Date` is faked. Real timers keep running, so the stores' asynchronous work can finish.
  vi.useFakeTimers({ toFake: ["Date"] });
  vi.spyOn(console, "info").mockReturnValue();
  installLocalStorage();
  await transactionStore.getState().clearAll();
  setDay(dayAt(0));
  // Without these two fields the account has no typed contributions, and the test compares none at
  // the end.
  const paidIn = { apportsNets: PAID_IN, apportsNetsAsOf: dayAt(0) };
  portfolioStore.setState({
    hydrated: true,
    positions: FUNDS.map(startLine),
    accounts: [account("av", { type: "av", ...(isPaidInKnown && paidIn) })],
    fxRates: null,
  });
}

/** What was entered with a slip: it is put right later, or deleted and entered again. */
interface Slip {
  id: string;
  /**
   * The event as it truly was; the journal entry holds three times its amount until it is put
   * right.
   */
  event: Event;
}

/**
 * A switch has no type of its own here, as it is entered as a sale and a purchase.
 */
const ENTERED = {
  premium: "CASH_DEPOSIT",
  withdrawal: "CASH_WITHDRAWAL",
  interest: "INTEREST",
  fee: "FEE",
  sale: "SELL",
  purchase: "BUY",
} as const;

const told = () => transactionStore.getState().transactions;

/** By the fund's own dialog. Answers with the id of its entry, where the journal has one. */
async function payInto(fund: Fund, eur: number, date: string): Promise<string | undefined> {
  const line = lineOf(fund);
  // The dialog's result doesn't name the new entry, so it is found as the one id that wasn't there
  // before. Nothing is found when the payment went onto the line alone.
  const before = new Set(told().keys());
  // If `dayTypedSince` finds a day for this date, the payment is entered as one that the line's
  // figures already include.
  const isIncluded = dayTypedSince(line, date) !== undefined;
  const prixPart = isSum(fund) ? "" : `${PRICE}`;
  const form = { montant: amountToText(eur), prixPart, date, isIncluded };
  expect(await recordVersements([{ line, form }])).toEqual({ ok: true });
  return [...told().keys()].find((id) => !before.has(id));
}

/**
 * Either changes the amount of the entry in its place, or takes the entry out of the journal and
 * tells the event once more with its true amount. The second way reads the fund's line anew, after
 * the removal.
 */
async function putRight({ id, event }: Slip, isDeleted: boolean): Promise<void> {
  if (!isDeleted) return correctMoney(id, event.eur);
  const entry = requireEntry({ transactions: told() }, id) as JournalEntry;
  await changeTogether(leavingJournal(correctable(entry, told()).id));
  await tell(event);
}

/**
 * Enters one event the way a user could: a premium through the fund's dialog, a switch as two
 * trades, everything else as a single entry. The answer is the id that a slip needs later, and
 * undefined for a switch.
 */
async function tell({ type, fund, to, eur, day, isByFund }: Event): Promise<string | undefined> {
  const date = dayAt(day);
  const line = lineOf(fund);
  const money = { date, price: PRICE };
  if (type === "premium" && isByFund) return payInto(fund, eur, date);
  if (type !== "switch") {
    const [contract] = getState().accounts;
    // Holds the contract's own choice of funds to account on the way: the line must be among those
    // it offers.
    expect(fundsOfContract(contract, [line])).toEqual([line]);
    return enterMoney(ENTERED[type], line, eur, money);
  }
  const paidIn = () => deriveAccountsFromJournal(currentHoldings())[0]?.apportsNets ?? 0;
  const before = paidIn();
  // Asked before the trades are entered, so that it tells how the contributions were known when
  // `before` was read.
  const isTold = getState().accounts[0]?.apportsNetsAsOf !== undefined;
  // The sale comes first, so its cash is there for the purchase, and `lineOf(to)` then reads the
  // other fund after the sale. Together they must leave the contributions as they were, to within
  // 0.05.
  await enterMoney("SELL", line, eur, money);
  await enterMoney("BUY", lineOf(to), eur, money);
  // Else it was made of what the lines have cost, of which the user tells here.
  if (isTold) expect(paidIn()).toBeCloseTo(before, 1);
  return undefined;
}

/** What the insurer says of a day. */
async function takeStatement(day: number, events: readonly Event[], isList: boolean) {
  const asOf = dayAt(day);
  for (const fund of FUNDS) {
    // The statement comes from all events up to its day, also from those the user has not entered
    // yet or never will.
    const { value, cost } = fundOn(day, fund, events);
    // At 50 a unit, a value of 5,350 makes 107 units; a sum stays at one unit and its price
    // carries the value.
    const quantite = isSum(fund) ? 1 : value / PRICE;
    const figures = { quantite, prixRevient: cost / quantite };
    const coursManuel = value / quantite;
    if (isList) {
      const row = { ...startLine(fund), ...figures, coursManuel, asOf };
      const given = { ...row, coursManuelDate: `${asOf}T00:00:00.000Z` };
      // Each fund goes in as a snapshot of its own, so the three follow one another and don't
      // arrive as one list.
      await getState().addSnapshot([{ given, line: given }]);
    } else if (isSum(fund)) {
      // By hand only the sums get a new value; the units fund is passed over.
      const stored = getState().positions.find(({ nom }) => nom === fund);
      if (!stored) throw new Error("There is no line");
      // The stored line is found again by identity, which holds because nothing is awaited between
      // the reading and this update.
      portfolioStore.setState(({ positions }) => ({
        positions: positions.map((line) =>
          line === stored ? withSaid(line, { date: asOf, coursManuel }) : line,
        ),
      }));
    }
  }
}

/**
 * Draws an event that the later checks can cope with: interest on the units fund becomes a
 * premium, and what touches units moves to an odd day, so 4 becomes 5 while 5 stays.
 */
function someEvent(random: Random, day: number): Event {
  const fund = pick(random, FUNDS);
  const to = pick(
    random,
    FUNDS.filter((other) => other !== fund),
  );
  // Premiums and switches stand here twice, which makes each of them twice as likely as another
  // type.
  const type = pick(random, [
    "premium",
    "premium",
    "withdrawal",
    "interest",
    "fee",
    "switch",
    "switch",
  ] as const);
  const eur = 50 * (1 + random(8));
  // True when no units are touched, on either side of a switch. Only such an event may stay untold
  // or keep an even day.
  const isOfSums = isSum(fund) && (type !== "switch" || isSum(to));
  const isUntold = isOfSums && random(5) === 0;
  return {
    // A statement may be of any even day: what is said of units on that very day would come on top.
    day: isOfSums ? day : day + 1 - (day % 2),
    type: type === "interest" && !isSum(fund) ? "premium" : type,
    fund,
    to,
    eur,
    isUntold,
    isByFund: random(2) === 0,
  };
}

// Runs 40 seeds unless SEEDS asks for another number; the seed is in the test's name, so a failing
// story can be found again.
test.each(Array.from({ length: Number(process.env.SEEDS ?? 40) }, (_, index) => index + 1))(
  "contract %i",
  async (seed) => {
    // Every choice comes from this one source. Adding or moving a draw changes the rest of the
    // story for each seed.
    const random = randomOf(seed);
    const isPaidInKnown = random(4) > 0;
    await start(isPaidInKnown);
    const story: string[] = [];
    const days = shuffled(
      random,
      Array.from({ length: 60 }, (_, index) => 1 + index),
    );
    // The first seven shuffled days serve these events and the next two the sale and the purchase.
    const events = days.slice(0, 7).map((day) => someEvent(random, day));
    // What is sold may wait as cash before it buys another fund.
    const [soldOn = 1, boughtOn = 1] = days
      .slice(7, 9)
      .map((day) => day - 1 + (day % 2))
      .sort((a, b) => a - b);
    // The first two of a shuffled list differ, so the money really changes funds. The fallbacks
    // are there for the type checker.
    const [from, to] = shuffled(random, FUNDS);
    const moved = { fund: from ?? "Immobilier", to: to ?? "Immobilier", eur: 350, isUntold: false };
    events.push({ ...moved, type: "sale", day: soldOn });
    events.push({ ...moved, type: "purchase", day: boughtOn, fund: moved.to });
    // The model keeps the untold events in `events`; only the user's steps leave them out.
    const entered = events.filter(({ isUntold }) => !isUntold);
    const steps = shuffled(random, [
      ...entered,
      ...Array.from({ length: 4 }, () => "statement" as const),
    ]);
    let today = 0;
    // With -1 no event lies before it, so untold premiums and withdrawals aren't expected in the
    // contributions until the user has typed these.
    let typedUntil = -1;
    const typeContributions = async () => {
      // Nobody could say whether what happens on that day is in them.
      if (!isPaidInKnown || events.some(({ day }) => day === today)) return;
      story.push(`${dayAt(today)} types the contributions`);
      // The typed figure covers everything before today, also what is untold or entered only
      // later. Entering such a payment afterwards must not count it twice.
      const until = events.filter(({ day }) => day < today);
      await getState().setAccountApportsNets("av", paidInBy(until));
      typedUntil = today;
    };
    const waiting: Event[] = [];
    const slips: Slip[] = [];
    const putSomeRight = async () => {
      const slip = slips.shift();
      // Drawn before the early return, so the random sequence doesn't depend on whether a slip was
      // left.
      const isDeleted = random(2) === 0;
      if (!slip) return;
      story.push(`puts ${slip.event.type} right, ${isDeleted ? "by deleting it" : "in its place"}`);
      await putRight(slip, isDeleted);
    };
    for (const step of steps) {
      // The clock stands still or moves on, never back, and stops at the last day.
      today = Math.min(LAST_DAY, today + random(14));
      setDay(dayAt(today));
      if (step === "statement") {
        // An even day up to today: on day 7 it is 0, 2, 4 or 6. It may lie before an earlier
        // statement, so lists also arrive out of order.
        const day = 2 * random(Math.floor(today / 2) + 1);
        const isList = random(2) === 0;
        story.push(`${dayAt(today)} ${isList ? "list" : "values"} of ${dayAt(day)}`);
        await takeStatement(day, events, isList);
      } else if (step.day > today) waiting.push(step);
      else {
        // A premium that `contributionModeOf` puts on the line leaves no journal entry, so it
        // could not be put right by id and must not be mistyped.
        const isOnLine =
          step.isByFund &&
          !["journal", "valeurAuJournal"].includes(contributionModeOf(lineOf(step.fund)));
        const canSlip = !["switch", "sale", "purchase"].includes(step.type) && !isOnLine;
        const isSlip = canSlip && random(2) === 0;
        const event = JSON.stringify({ ...step, day: dayAt(step.day) });
        story.push(`${dayAt(today)} ${isSlip ? "mistypes " : ""}${event}`);
        // An event of 100 is entered as 300 and stays wrong until its slip is taken up.
        const id = await tell(isSlip ? { ...step, eur: 3 * step.eur } : step);
        if (isSlip && id) slips.push({ id, event: step });
      }
      if (random(3) === 0) await putSomeRight();
      if (random(9) === 0) await typeContributions();
    }
    setDay(dayAt(LAST_DAY));
    for (const event of waiting) {
      story.push(`at last ${JSON.stringify({ ...event, day: dayAt(event.day) })}`);
      await tell(event);
    }
    // Each round takes one slip off and adds none, so the loop ends with all amounts put right.
    while (slips.length > 0) await putSomeRight();
    // Untold events can only reach the application through a statement, so a last list must follow
    // when there are some.
    if (entered.length < events.length) await takeStatement(LAST_DAY, events, true);
    const [contract] = deriveAccountsFromJournal(currentHoldings());
    const shown = {
      funds: FUNDS.map(lineOf).map(({ valeurTotaleEUR, plusValueEUR }) => ({
        value: roundCents(valeurTotaleEUR),
        cost: roundCents(valeurTotaleEUR - plusValueEUR),
      })),
      cashEur: roundCents(contract?.liquidites ?? 0),
      ...(isPaidInKnown && { paidInEur: contract?.apportsNets }),
    };
    // Values may differ by less than 0.05, costs by less than 5. The cash is 0 because the sale
    // and the purchase have the same amount. Untold events count as contributions only if the user
    // typed a total after them.
    expect(shown, story.join("\n")).toEqual({
      funds: FUNDS.map((fund) => fundOn(LAST_DAY, fund, events)).map(({ value, cost }) => ({
        value: expect.closeTo(value, 1),
        // What is entered late took its part of another cost along.
        cost: expect.closeTo(cost, -1),
      })),
      cashEur: 0,
      ...(isPaidInKnown && {
        paidInEur: paidInBy(events.filter(({ day, isUntold }) => !isUntold || day < typedUntil)),
      }),
    });
  },
);

/** A new fund: its form is asked for, or a statement tells it. Answers with what was paid in for it. */
async function addFund(nom: string, eur: number, from: "cash" | "new" | "list"): Promise<number> {
  // Read before the fund is added, because adding it spends this cash.
  const { cashEur } = contractShown();
  // Amounts are multiples of 50, so both kinds occur: 300 becomes one sum, 350 becomes 7 units at
  // 50.
  const isSumAdded = eur % 100 === 0;
  const quantite = isSumAdded ? 1 : eur / PRICE;
  const price = eur / quantite;
  const line = { ...startLine("Fonds euros"), ticker: `manual:${nom}`, nom, quantite };
  const asOf = dayKey(new Date());
  const valued = { coursManuelDate: `${asOf}T00:00:00.000Z`, coursManuel: price };
  const added = {
    ...line,
    ...valued,
    prixRevient: price,
    asOf,
    createdAt: new Date().toISOString(),
  };
  // A listed fund counts as bought from the cash, so nothing new was paid in. The caller chooses
  // this way only when the cash is enough.
  if (from === "list") {
    await getState().addSnapshot([{ given: added, line: added }]);
    return 0;
  }
  const payment = paymentChosen("av", from === "new" || undefined);
  await addBoughtLine(added, getState().addPosition, payment);
  // What the cash can't cover counts as paid in: a fund of 500 with 350 in cash adds 150.
  return from === "new" ? eur : Math.max(0, eur - cashEur);
}

function contractShown() {
  const [contract] = deriveAccountsFromJournal(currentHoldings());
  return { cashEur: contract?.liquidites ?? 0, paidInEur: contract?.apportsNets ?? 0 };
}

test.each(Array.from({ length: Number(process.env.SEEDS ?? 40) }, (_, index) => index + 1))(
  "funds that are added while money waits %i",
  async (seed) => {
    const random = randomOf(seed);
    await start(true);
    const funds = new Map<string, { value: number; cost: number }>(
      FUNDS.map((fund) => [fund, { value: START[fund], cost: 0.9 * START[fund] }]),
    );
    // The model's cash and contributions, carried along event by event and compared after each
    // round.
    const truth = { cashEur: 0, paidInEur: PAID_IN };
    const story: string[] = [];
    let today = 2;
    for (let round = 0; round < 3; round += 1) {
      // Before a fund is added, what happened is entered, in any order.
      const entries = Array.from({ length: 1 + random(3) }, () => {
        const fund = pick(random, FUNDS);
        const eur = 50 * (2 + random(8));
        const type = pick(random, ["sale", "sale", "purchase", "withdrawal", "premium"] as const);
        today += 2;
        // Each event gets an odd day of its own, the first one day 3, before the day on which they
        // are entered.
        return { ...someEvent(random, today - 1), fund, eur, type, day: today - 1 };
      }).filter((event) => {
        const { value, cost } = funds.get(event.fund) ?? { value: 0, cost: 0 };
        // The filter also keeps the books, in the order of the days. A purchase beyond the cash of
        // its day is dropped from both sides.
        if (event.type === "purchase" && event.eur > truth.cashEur) return false;
        const eur = changeOf(event, event.fund);
        const left = eur < 0 ? (cost * (value + eur)) / value : cost + eur;
        funds.set(event.fund, { value: value + eur, cost: left });
        // For a sale `eur` is negative, so subtracting it raises the cash; premiums and
        // withdrawals go to the contributions instead.
        if (event.type === "sale" || event.type === "purchase") truth.cashEur -= eur;
        else truth.paidInEur += eur;
        return true;
      });
      today += 2;
      setDay(dayAt(today));
      // A purchase may thus be entered before the sale that paid for it.
      for (const event of shuffled(random, entries)) {
        story.push(`${dayAt(today)} ${JSON.stringify({ ...event, day: dayAt(event.day) })}`);
        await tell(event);
      }
      today += random(2);
      setDay(dayAt(today));
      const eur = 50 * (2 + random(12));
      // Without enough cash the list is replaced by a purchase from cash.
      const from = pick(random, ["cash", "new", eur <= truth.cashEur ? "list" : "cash"] as const);
      story.push(`${dayAt(today)} adds a fund of ${eur} from ${from}`);
      const paidInEur = await addFund(`Nouveau ${round}`, eur, from);
      funds.set(`Nouveau ${round}`, { value: eur, cost: eur });
      // The cash pays only the part that wasn't paid in: 500 less 150 takes 350.
      truth.cashEur -= eur - paidInEur;
      truth.paidInEur += paidInEur;
      const { cashEur } = truth;
      expect(contractShown(), story.join("\n")).toEqual({
        cashEur: expect.closeTo(cashEur, 1),
        paidInEur: expect.closeTo(truth.paidInEur, 1),
      });
    }
    const shown = deriveEffectivePositions(currentHoldings())
      .map((line) => valuePosition(line, undefined, null))
      .map(({ nom, valeurTotaleEUR: value, plusValueEUR }) => [nom, value, value - plusValueEUR]);
    // As maps by name, the lines may come in any order, but a missing or additional fund fails.
    expect(new Map(shown.map(([nom, ...held]) => [nom, held])), story.join("\n")).toEqual(
      new Map(
        Array.from(funds, ([nom, { value, cost }]) => [
          nom,
          [expect.closeTo(value, 1), expect.closeTo(cost, -1)],
        ]),
      ),
    );
  },
);

test("a purged journal gives the fund back what was sold of it", async () => {
  await start(true);
  await enterMoney("SELL", lineOf("Fonds euros"), 10_000, { date: dayAt(3) });
  expect(lineOf("Fonds euros").valeurTotaleEUR).toBe(70_000);
  const { positions } = withoutJournalOf(new Set(["av"]), getState(), transactionStore.getState());
  // The sale had brought the shown value down to 70,000; without the journal the price is 80,000
  // again, and the other two are as at the start.
  expect(positions.map(({ coursManuel }) => coursManuel)).toEqual([80_000, 5000, PRICE]);
});
