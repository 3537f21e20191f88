import { afterEach, expect, test, vi } from "vitest";
import { roundCents } from "../../core/format/numbers";
import { amountToText } from "../../core/format/parseAmount";
import { withLessPaidIn } from "../../core/portfolio/contributions";
import { parseManualValuation } from "../../core/portfolio/manualHoldings";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { EUR_PER_USD } from "../../testing/brokerFiles";
import { installLocalStorage } from "../../testing/browserStorage";
import { position } from "../../testing/positions";
import { pick, type Random, randomOf, shuffled } from "../../testing/trueHistory";
import { addBoughtLine } from "../positions/enterPurchase";
import { dayTypedAfterVersement, recordVersements } from "./recordVersements";

/*
 * A life insurance without a journal: a fund in euros that is followed as one sum, and one whose
 * units are counted. Money is paid in on some days and recorded on any later one; in between its
 * owner types what he reads on a statement, of that day or of an earlier one. All of it must come to
 * what a plain ledger has.
 */

vi.mock(import("../../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

const ACCOUNT = "av";
const UNIT_PRICE = 50;
const START = { euros: 1000, units: 10 };
const dayAt = (index: number) => new Date(Date.UTC(2026, 0, 1 + index)).toISOString().slice(0, 10);

interface Payment {
  day: string;
  toEuros: number;
  toUnits: number;
}

/** Even days have payments and odd ones statements: nobody can know which came first on one day. */
function makePayments(random: Random): Payment[] {
  return Array.from({ length: 8 }, () => ({
    day: dayAt(2 + 2 * random(100)),
    toEuros: 10 + random(90),
    toUnits: UNIT_PRICE * random(3),
  }));
}

const { getState } = portfolioStore;
const lineOf = (id: string) => getState().positions.find((line) => line.id === id) ?? position();
const setDay = (day: string) => vi.setSystemTime(`${day}T12:00:00.000Z`);

async function start(): Promise<void> {
  vi.useFakeTimers({ toFake: ["Date"] });
  installLocalStorage();
  setDay(dayAt(1));
  const asOf = dayAt(1);
  const shared = { compteId: ACCOUNT, asOf, devise: "EUR", valorisationManuelle: true };
  const euros = { ticker: "manual:euros", quantite: 1, prixRevient: START.euros };
  const units = { ticker: "manual:units", quantite: START.units, prixRevient: UNIT_PRICE };
  portfolioStore.setState({
    hydrated: true,
    positions: [
      position({ ...shared, ...euros, id: "euros", coursManuel: START.euros }),
      position({ ...shared, ...units, id: "units", coursManuel: UNIT_PRICE }),
    ],
    accounts: [
      {
        id: ACCOUNT,
        type: "av",
        label: "",
        currency: "EUR",
        liquidites: 0,
        apportsNets: START.euros + START.units * UNIT_PRICE,
        apportsNetsAsOf: asOf,
        createdAt: "",
      },
    ],
  });
}

/** What the ledger has until the end of a day; the fund in euros earns one euro a day. */
function ledgerOn(day: string, payments: readonly Payment[]) {
  const paid = payments.filter((payment) => payment.day <= day);
  const sum = (amountOf: (payment: Payment) => number) =>
    paid.reduce((total, payment) => total + amountOf(payment), 0);
  const interest = (Date.parse(day) - Date.parse(dayAt(1))) / 86_400_000;
  const cost = START.euros + sum(({ toEuros }) => toEuros);
  const units = START.units + sum(({ toUnits }) => toUnits) / UNIT_PRICE;
  return { cost, value: cost + interest, units, contributions: cost + units * UNIT_PRICE };
}

/** As the dialog does it: the payment counts as included wherever it may be. */
async function record({ day, toEuros, toUnits }: Payment): Promise<void> {
  const shares = [
    { line: lineOf("euros"), amount: toEuros },
    { line: lineOf("units"), amount: toUnits },
  ].filter(({ amount }) => amount > 0);
  const isIncluded = shares.some(({ line }) => dayTypedAfterVersement(line, day) !== undefined);
  const recorded = await recordVersements(
    shares.map(({ line, amount }) => ({
      line,
      form: { montant: amountToText(amount), prixPart: `${UNIT_PRICE}`, date: day, isIncluded },
    })),
  );
  expect(recorded).toEqual({ ok: true });
}

test.each(Array.from({ length: 40 }, (_, index) => index + 1))("ledger %i", async (seed) => {
  const random = randomOf(seed);
  await start();
  const payments = makePayments(random);
  const story: string[] = [];
  let valueDay = dayAt(1);

  const typings: Record<string, (today: string) => Promise<void>> = {
    "the value on a statement": async (today) => {
      const lastDay = (Date.parse(today) - Date.parse(dayAt(0))) / 86_400_000;
      valueDay = dayAt(1 + 2 * random(Math.floor((lastDay + 1) / 2)));
      const { value } = ledgerOn(valueDay, payments);
      const typed = parseManualValuation(amountToText(value), valueDay);
      await getState().updatePositionById("euros", typed.ok ? typed.updates : {});
      story.push(`  of ${valueDay}`);
    },
    "the cost": async (today) => {
      const { cost } = ledgerOn(today, payments);
      await getState().updatePositionById("euros", { prixRevient: cost });
    },
    "the units": async (today) => {
      const { units } = ledgerOn(today, payments);
      await getState().updatePositionById("units", { quantite: units });
    },
    "the contributions": async (today) => {
      await getState().setAccountApportsNets(ACCOUNT, ledgerOn(today, payments).contributions);
    },
    "a fund that never was, and its deletion": async () => {
      const mistake = position({ ticker: "manual:mistake", id: "mistake", compteId: ACCOUNT });
      const { addPosition, removePositionById } = getState();
      await addBoughtLine(mistake, addPosition, { isPaidIn: true });
      const less = portfolioStore.changingDated((state) =>
        withLessPaidIn(state, ACCOUNT, 500, ["mistake"]),
      );
      await removePositionById("mistake", [less]);
    },
  };

  const steps = shuffled(random, [
    ...payments,
    ...Array.from({ length: 5 }, () => pick(random, Object.keys(typings))),
  ]);
  const days = steps.map(() => dayAt(1 + 2 * random(101))).sort();
  const waiting: Payment[] = [];
  for (const [index, step] of steps.entries()) {
    const today = days[index] ?? "";
    setDay(today);
    if (typeof step === "string") {
      story.push(`${today} types ${step}`);
      await typings[step]?.(today);
    } else if (step.day > today) waiting.push(step);
    else {
      story.push(`${today} records ${JSON.stringify(step)}`);
      await record(step);
    }
  }
  const lastDay = dayAt(203);
  setDay(lastDay);
  for (const payment of waiting) {
    story.push(`${lastDay} records ${JSON.stringify(payment)}`);
    await record(payment);
  }

  const truth = ledgerOn(lastDay, payments);
  const later = payments.filter(({ day }) => day > valueDay);
  const paidSince = later.reduce((sum, { toEuros }) => sum + toEuros, 0);
  const [euros, units] = [lineOf("euros"), lineOf("units")];
  expect(
    {
      value: roundCents(euros.coursManuel ?? 0),
      cost: roundCents(euros.prixRevient),
      units: roundCents(units.quantite),
      contributions: roundCents(getState().accounts[0]?.apportsNets ?? 0),
    },
    story.join("\n"),
  ).toEqual({
    value: roundCents(ledgerOn(valueDay, payments).value + paidSince),
    cost: roundCents(truth.cost),
    units: roundCents(truth.units),
    contributions: roundCents(truth.contributions),
  });
});

test("euros that are paid into a line in dollars buy what they were worth on their day", async () => {
  await start();
  const line = position({ ticker: "AAPL", id: "dollars", devise: "USD", compteId: ACCOUNT });
  portfolioStore.setState({ positions: [{ ...line, asOf: dayAt(1) }] });
  const form = { montant: "100", devise: "EUR", prixPart: "250", date: dayAt(20) };
  setDay(dayAt(30));
  expect(await recordVersements([{ line, form }])).toEqual({ ok: true });
  expect(lineOf("dollars").quantite).toBeCloseTo(10 + 100 / EUR_PER_USD / 250, 4);
  const { apportsNets } = getState().accounts[0] ?? {};
  expect(apportsNets).toBe(START.euros + START.units * UNIT_PRICE + 100);
});
