/*
 * Plays sixty random stories against the real stores and compares where they end with figures
 * worked out independently. Payments and typings come in a shuffled order on rising days. The
 * ledger is computed from the payments alone, while lastValue and lastPrice follow which typed
 * figure should stand at the end. A typing therefore has to change both sides: the store through
 * its public actions, and the expectation through valueIsKnown or priceIsKnown. Every story is
 * drawn from its seed, and its steps are printed when it fails. A last test covers a payment in
 * another currency than the line's.
 */
import { afterEach, expect, test, vi } from "vitest";
import { dayKey } from "../../core/format/calendar";
import { roundCents } from "../../core/format/numbers";
import { amountToText } from "../../core/format/parseAmount";
import { withLessPaidIn } from "../../core/portfolio/accounts/contributions";
import { currentFacts } from "../../core/portfolio/journal";
import { withSaid, withValueOfDay } from "../../core/portfolio/lines/saidOfLine";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Position, SaidFigures } from "../../core/portfolio/records";
import { installLocalStorage } from "../../testing/browserStorage";
import { setDay } from "../../testing/clock";
import { position } from "../../testing/positions";
import { EUR_PER_USD, pick, randomOf, shuffled } from "../../testing/trueHistory";
import { addBoughtLine } from "../positions/enterPurchase";
import { changeTotals, recordVersements } from "./recordVersements";
import { showTheSame } from "./showTheSame";
import { dayTypedSince, needsPrice } from "./typedSince";

/*
 * A life insurance without a journal: a fund in euros that is followed as one sum, and one whose
 * units are counted, at a price that changes every day. Money is paid in on some days and recorded on
 * any later one; in between its owner types what he knows of that day or of an earlier one, puts
 * right what he mistyped, and imports statements. All of it must come to what a plain ledger has.
 */

vi.mock(import("../../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
// Gives the clock back, so that the day one story ended on isn't the present of the next test.
afterEach(() => vi.useRealTimers());

const ACCOUNT = "av";
const LAST_DAY = 60;
/**
 * The fund in euros is worth 1000 as a whole, the other one 10 × 50 = 500, so 1500 were paid in at
 * the start.
 */
const START = { euros: 1000, units: 10, price: 50 };
/**
 * Index 0 is 1 January 2026 and index 60 is 2 March. UTC keeps the day text the same in every time
 * zone, and indexOf turns it back into the index.
 */
const dayAt = (index: number) => new Date(Date.UTC(2026, 0, 1 + index)).toISOString().slice(0, 10);
const indexOf = (day: string) => (Date.parse(day) - Date.parse(dayAt(0))) / 86_400_000;
/**
 * Runs between 50 and 72 and depends on the day alone, so the story and the ledger agree on it
 * without sharing state. On index 20 it is 50 + 140 % 23 = 52.
 */
const priceOn = (day: string) => START.price + ((indexOf(day) * 7) % 23);

/**
 * Both amounts are in euros, also the one that buys units.
 */
interface Payment {
  day: string;
  toEuros: number;
  toUnits: number;
  /** Its owner doesn't know of it before he records it: what he types until then doesn't hold it. */
  isForgotten?: boolean;
}

const { getState } = portfolioStore;
/**
 * Reads the store on each call, because every recording or typing may have replaced the line.
 */
const lineOf = (id: string) => getState().positions.find((line) => line.id === id) ?? position();

async function start(): Promise<void> {
  // Only the date is faked; timers stay real, so whatever the stores wait for can still finish.
  vi.useFakeTimers({ toFake: ["Date"] });
  installLocalStorage();
  setDay(dayAt(1));
  const asOf = dayAt(1);
  // All figures start out as typed on day 1, and payments begin on day 2, so the start holds none
  // of them.
  const shared = { compteId: ACCOUNT, asOf, devise: "EUR", valorisationManuelle: true };
  const euros = { ticker: "manual:euros", nom: "euros", quantite: 1, prixRevient: START.euros };
  const units = { ticker: "manual:units", nom: "units", quantite: START.units };
  portfolioStore.setState({
    hydrated: true,
    positions: [
      position({ ...shared, ...euros, id: "euros", coursManuel: START.euros }),
      position({
        ...shared,
        ...units,
        id: "units",
        prixRevient: START.price,
        coursManuel: START.price,
      }),
    ],
    accounts: [
      {
        id: ACCOUNT,
        type: "av",
        label: "",
        currency: "EUR",
        liquidites: 0,
        apportsNets: START.euros + START.units * START.price,
        apportsNetsAsOf: asOf,
        createdAt: "",
      },
    ],
  });
}

/** What there is on a day with these payments; the fund in euros earns one euro a day. */
function ledgerOn(day: string, paid: readonly Payment[]) {
  const sum = (amountOf: (payment: Payment) => number) =>
    paid.reduce((total, payment) => total + amountOf(payment), 0);
  const costOfEuros = START.euros + sum(({ toEuros }) => toEuros);
  const costOfUnits = START.units * START.price + sum(({ toUnits }) => toUnits);
  // Each payment buys at the price of its own day, however late it is recorded: 104 € on index 20,
  // at 52, are 2 units.
  const units = START.units + sum(({ toUnits, day: paidOn }) => toUnits / priceOn(paidOn));
  // The euro a day is counted from day 1, when the fund was typed: without payments, index 31
  // gives 1000 + 30.
  return {
    costOfEuros,
    valueOfEuros: costOfEuros + indexOf(day) - 1,
    units,
    unitCost: costOfUnits / units,
    contributions: costOfEuros + costOfUnits,
  };
}

/** As the dialog does it: the payment counts as included wherever it may be. Answers whether a price was asked. */
async function record({ day, toEuros, toUnits, isForgotten = false }: Payment): Promise<boolean> {
  // A fund that gets nothing is left out, since a contribution of zero would be refused.
  const shares = [
    { line: lineOf("euros"), amount: toEuros },
    { line: lineOf("units"), amount: toUnits },
  ].filter(({ amount }) => amount > 0);
  // There is one answer for the whole payment: it is enough that one of its lines was typed since.
  // A forgotten payment is in no figure, whatever the days say.
  const isIncluded =
    !isForgotten && shares.some(({ line }) => dayTypedSince(line, day) !== undefined);
  const versements = shares.map(({ line, amount }) => {
    const answer = { date: day, isIncluded };
    // The price is filled in only where the dialog would ask for it, so the other cases also prove
    // that it can be done without.
    const prixPart = needsPrice(line, answer) ? amountToText(priceOn(day)) : "";
    return { line, form: { ...answer, montant: amountToText(amount), prixPart } };
  });
  // Has to be asked before recording, as it judges by the figures that the recording then changes.
  const willChange = changeTotals(versements);
  const before = currentFacts();
  expect(await recordVersements(versements)).toEqual({ ok: true });
  // The forecast and the outcome must agree: the totals look the same afterwards exactly when no
  // change was foretold.
  expect(showTheSame(before, currentFacts(), ACCOUNT)).toBe(!willChange);
  return versements.some(({ form }) => form.prixPart !== "");
}

/**
 * The figures are spread last, so a date among them replaces that of today; typeValue relies on
 * this to speak of an earlier day.
 */
const typeFigures = (id: string, figures: Partial<SaidFigures>) =>
  getState().updatePositionById(id, (line) =>
    withSaid(line, { date: dayKey(new Date()), ...figures }),
  );
const typeValue = (id: string, coursManuel: number, date: string) =>
  typeFigures(id, { date, coursManuel });
const correctDay = (id: string, day: string) =>
  getState().updatePositionById(id, (line) => withValueOfDay(line, day));

/**
 * The ticker contains the day and so differs from that of the held line, while the name is the
 * same. The import has to find the line by its name, or a second one would appear.
 */
function statementRow(name: string, day: string, figures: Partial<Position>) {
  const row = position({
    ticker: `manual:${name}-${day}`,
    nom: name,
    compteId: ACCOUNT,
    valorisationManuelle: true,
    coursManuelDate: `${day}T00:00:00.000Z`,
    asOf: day,
    ...figures,
  });
  return { given: row, line: row };
}

test.each(Array.from({ length: 60 }, (_, index) => index + 1))("ledger %i", async (seed) => {
  // The only source of chance, so running one ledger again by its number repeats the same story.
  const random = randomOf(seed);
  await start();
  const payments: Payment[] = Array.from({ length: 6 }, () => ({
    day: dayAt(2 + random(LAST_DAY - 2)),
    toEuros: 10 + random(90),
    toUnits: 50 * random(3),
    isForgotten: random(4) === 0,
  }));
  const story: string[] = [];
  // Holds the payment objects themselves, so two payments with equal figures still count as two.
  const recorded = new Set<Payment>();
  /** Nobody can know which came first on one day: a payment that is recorded later came later. */
  const paidBy = (day: string) =>
    payments.filter((payment) =>
      payment.day === day || payment.isForgotten
        ? payment.day <= day && recorded.has(payment)
        : payment.day < day,
    );
  // A payment of an earlier day is part of the truth even before it is recorded, since the owner
  // knows of it when he types. One of the same day, or a forgotten one, joins only once it has
  // been recorded.
  const truthOf = (day: string) => ledgerOn(day, paidBy(day));
  // Keeps, beside the value, which payments it contains. The rest must have been added on top by
  // the end, and the final check relies on that.
  let lastValue = { day: dayAt(1), value: START.euros, paid: [] as readonly Payment[] };
  let lastPrice = { day: dayAt(1), price: START.price };
  const valueIsKnown = (day: string) => {
    // A value of an earlier day doesn't replace a later one; one of the same day does.
    if (day < lastValue.day) return;
    lastValue = { day, value: truthOf(day).valueOfEuros, paid: paidBy(day) };
  };
  const priceIsKnown = (day: string) => {
    if (day >= lastPrice.day) lastPrice = { day, price: priceOn(day) };
  };
  const someDayUntil = (today: string) => dayAt(1 + random(indexOf(today)));

  // Each entry types something into the stores and notes what should follow from it. The steps
  // draw them by their key, which also goes into the story.
  const typings: Record<string, (today: string) => Promise<void>> = {
    "the value of a day": async (today) => {
      const day = someDayUntil(today);
      story.push(`  of ${day}`);
      await typeValue("euros", truthOf(day).valueOfEuros, day);
      valueIsKnown(day);
    },
    "the value under a wrong day, and puts that right": async (today) => {
      const day = someDayUntil(today);
      story.push(`  of ${day}`);
      const { valueOfEuros } = truthOf(day);
      // The figure wouldn't change, so there is no new value whose day could be put right.
      if (valueOfEuros === lineOf("euros").coursManuel) return;
      await typeValue("euros", valueOfEuros, today);
      // The value has stood under today for a moment; afterwards everything has to be as if it had
      // been typed under the right day at once.
      await correctDay("euros", day);
      valueIsKnown(day);
    },
    "no other value, but a later day for it": async (today) => {
      const { coursManuelDate = "" } = lineOf("euros");
      const days = Array.from({ length: indexOf(today) }, (_, index) => dayAt(index + 1));
      // The day may only move between that of the last known value and today.
      const day = pick(random, [...days.filter((one) => one >= lastValue.day), today]);
      story.push(`  ${day}`);
      await correctDay("euros", day);
      // Same day as before, so the expectation stays as it is.
      if (day === coursManuelDate.slice(0, 10)) return;
      // Payments that were recorded up to the new day had been added to the value, and now become
      // part of it. A value of 1000 from day 1 and a recorded payment of 40 from day 10, moved to
      // day 20, make 1040 of day 20. Unrecorded ones that the owner knows of also count as held
      // from then on, without raising the figure.
      const since = [...recorded].filter(
        (payment) => payment.day <= day && !lastValue.paid.includes(payment),
      );
      const value = since.reduce((sum, { toEuros }) => sum + toEuros, lastValue.value);
      lastValue = { day, value, paid: paidBy(day) };
    },
    "the price of a day": async (today) => {
      const day = someDayUntil(today);
      story.push(`  of ${day}`);
      await typeValue("units", priceOn(day), day);
      priceIsKnown(day);
    },
    "the cost": async (today) => {
      const { costOfEuros, unitCost } = truthOf(today);
      await typeFigures("euros", { prixRevient: costOfEuros });
      await typeFigures("units", { prixRevient: unitCost });
    },
    "the units": async (today) => {
      await typeFigures("units", { quantite: truthOf(today).units });
    },
    "the contributions": async (today) => {
      await getState().setAccountApportsNets(ACCOUNT, truthOf(today).contributions);
    },
    "a payment ten times too high, and then the true figures": async (today) => {
      const day = someDayUntil(today);
      story.push(`  of ${day}`);
      // This payment goes neither into payments nor into recorded, so the ledger knows nothing of
      // it. The figures typed below must wipe out every trace of it.
      const isPriced = await record({ day, toEuros: 1000, toUnits: 1000 });
      const { costOfEuros, unitCost, units, valueOfEuros, contributions } = truthOf(today);
      await typeFigures("euros", { prixRevient: costOfEuros });
      await typeFigures("units", { prixRevient: unitCost, quantite: units });
      await getState().setAccountApportsNets(ACCOUNT, contributions);
      await typeValue("euros", valueOfEuros, today);
      valueIsKnown(today);
      // The amount was wrong but the price was that of the day, so it remains known.
      if (isPriced) priceIsKnown(day);
    },
    "a statement of the insurer": async (today) => {
      const day = someDayUntil(today);
      story.push(`  of ${day}`);
      const { costOfEuros, unitCost, units, valueOfEuros } = truthOf(day);
      // The statement may be older than what was typed since. Then the newer figures must survive
      // the import, as valueIsKnown and priceIsKnown also expect.
      await getState().addSnapshot([
        statementRow("euros", day, {
          quantite: 1,
          prixRevient: costOfEuros,
          coursManuel: valueOfEuros,
        }),
        statementRow("units", day, {
          quantite: units,
          prixRevient: unitCost,
          coursManuel: priceOn(day),
        }),
      ]);
      valueIsKnown(day);
      priceIsKnown(day);
    },
    "a fund that never was, and its deletion": async () => {
      const mistake = position({ ticker: "manual:mistake", id: "mistake", compteId: ACCOUNT });
      const { addPosition, removePositionById } = getState();
      await addBoughtLine(mistake, addPosition, { isPaidIn: true });
      // Takes the 500 off the contributions together with the deletion, so the mistaken fund needs
      // no place in the ledger.
      const less = portfolioStore.changing((state) =>
        withLessPaidIn(state, ACCOUNT, 500, ["mistake"]),
      );
      await removePositionById("mistake", [less]);
    },
  };

  const tell = async (payment: Payment, today: string) => {
    story.push(`${today} records ${JSON.stringify(payment)}`);
    const isPriced = await record(payment);
    recorded.add(payment);
    // Of the value of that very day the dialog asks, and its owner leaves the answer that is proposed.
    const isInValue = payment.day === lastValue.day && !payment.isForgotten;
    // The value holds this payment without having grown, so it only joins the list; otherwise the
    // final check would add it once more.
    if (isInValue) lastValue = { ...lastValue, paid: [...lastValue.paid, payment] };
    // A price that was asked for becomes the known price of that day, unless a later one is known.
    if (isPriced) priceIsKnown(payment.day);
  };
  const steps = shuffled(random, [
    ...payments,
    ...Array.from({ length: 7 }, () => pick(random, Object.keys(typings))),
  ]);
  // The days are sorted and then dealt out to the shuffled steps, so the clock doesn't run
  // backwards although payments may be recorded in any order.
  const days = steps.map(() => dayAt(1 + random(LAST_DAY))).sort();
  // Nobody records a payment before its day; those whose step comes too early wait for the last
  // day.
  const waiting: Payment[] = [];
  for (const [index, step] of steps.entries()) {
    const today = days[index] ?? "";
    setDay(today);
    if (typeof step === "string") {
      story.push(`${today} types ${step}`);
      await typings[step]?.(today);
    } else if (step.day > today) waiting.push(step);
    else await tell(step, today);
  }
  setDay(dayAt(LAST_DAY));
  for (const payment of waiting) await tell(payment, dayAt(LAST_DAY));

  // By now all payments are recorded, forgotten or not, so the ledger takes the full list.
  const truth = ledgerOn(dayAt(LAST_DAY), payments);
  // Those the last typed value didn't hold have to be on top of it. Interest earned since then
  // isn't expected, as no one has typed it.
  const paidSince = payments.filter((payment) => !lastValue.paid.includes(payment));
  const [euros, units] = [lineOf("euros"), lineOf("units")];
  // The units are compared with a tolerance, because each purchase is rounded to the millionth
  // while the ledger isn't. The story goes along as the message, so a failure shows its steps.
  expect(
    {
      value: roundCents(euros.coursManuel ?? 0),
      cost: roundCents(euros.prixRevient),
      price: roundCents(units.coursManuel ?? 0),
      units: units.quantite,
      unitCost: units.prixRevient,
      contributions: roundCents(getState().accounts[0]?.apportsNets ?? 0),
    },
    story.join("\n"),
  ).toEqual({
    value: lastValue.value + paidSince.reduce((sum, { toEuros }) => sum + toEuros, 0),
    cost: truth.costOfEuros,
    price: lastPrice.price,
    units: expect.closeTo(truth.units, 4),
    unitCost: expect.closeTo(truth.unitCost, 3),
    contributions: truth.contributions,
  });
});

test("euros that are paid into a line in dollars buy what they were worth on their day", async () => {
  await start();
  const line = position({ ticker: "AAPL", id: "dollars", devise: "USD", compteId: ACCOUNT });
  portfolioStore.setState({ positions: [{ ...line, asOf: dayAt(1) }] });
  // The amount is in euros but the price in dollars, that of the line. The 100 € are turned into
  // dollars first and then divided by 250.
  const form = { montant: "100", devise: "EUR", prixPart: "250", date: dayAt(20) };
  // Recorded ten days after the payment, so its own day and the present differ.
  setDay(dayAt(30));
  expect(await recordVersements([{ line, form }])).toEqual({ ok: true });
  expect(lineOf("dollars").quantite).toBeCloseTo(10 + 100 / EUR_PER_USD / 250, 4);
  const { apportsNets } = getState().accounts[0] ?? {};
  // Contributions are kept in the euros of the account, so they rise by exactly 100, from 1500 to
  // 1600, without any conversion.
  expect(apportsNets).toBe(START.euros + START.units * START.price + 100);
});
