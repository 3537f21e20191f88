/*
 * Checks that a line's units, cost and value come out right whatever order things are said of it.
 * Lines are built as funds valued by hand, either one sum or counted units, and then told payments
 * and figures one after another, so each expectation is the outcome of replaying the whole list by
 * date. Later groups correct a figure, a day or a currency after the fact. The last ones start
 * from lines that have only their figures and payments, where a list must first be worked out
 * backwards from what they show.
 */
import { describe, expect, test } from "vitest";
import { position } from "../../../testing/positions";
import { randomOf } from "../../../testing/trueHistory";
import type { LinePayment, Position, SaidOfLine } from "../records";
import { withCorrected, withOtherCurrency, withSaid, withValueOfDay } from "./saidOfLine";

/**
 * Same form as the one outcomeOf builds. A stored list is compared with its line by strict
 * equality, so a day written in another form would make the list count as out of date.
 */
const instant = (day: string) => `${day}T00:00:00.000Z`;

/** A fund in euros: one sum, valued by hand. */
const fund = (value: number, day: string, fields: Partial<Position> = {}) =>
  position({
    ticker: "manual:euros",
    quantite: 1,
    prixRevient: value,
    valorisationManuelle: true,
    coursManuel: value,
    coursManuelDate: instant(day),
    asOf: day,
    ...fields,
  });

/** A fund whose units are counted, valued by hand too. */
const units = (fields: Partial<Position> = {}) =>
  fund(90, "2026-06-01", { quantite: 10, prixRevient: 80, ...fields });

/**
 * The arguments stand in the order in which things were said, which need not be that of their
 * dates. reduce also hands over an index and the array; withSaid takes two parameters and ignores
 * them, but a third one there would receive the index.
 */
const after = (line: Position, ...said: SaidOfLine[]) => said.reduce(withSaid, line);

/**
 * Units follow from the amount: 1000 at 100 makes 10 parts. Without a price neither field is set,
 * and the payment can't change the units.
 */
const paid = (date: string, montant: number, prixPart?: number): LinePayment => ({
  date,
  montant,
  ...(prixPart && { parts: montant / prixPart, prixPart }),
});

// The lines are worked out while the table is built, so an exception in withSaid stops the whole
// file and not a single row. Units bought at another price average the cost: 10 at 80 and 10 at
// 100 give 20 at 90. For December's statement, 15,400 holds on the 31st although it is said last,
// and the 100 of January makes 15,500.
test.each<[string, Position, object]>([
  [
    "a payment into a sum adds to cost and value alike",
    after(fund(1100, "2026-06-01", { prixRevient: 1000 }), paid("2026-06-10", 1250.5)),
    { prixRevient: 2250.5, coursManuel: 2350.5, coursManuelDate: instant("2026-06-10") },
  ],
  [
    "one that a later value didn't hold comes on top of it",
    after(fund(1100, "2026-06-12"), { ...paid("2026-06-10", 1250.5), onTopOf: "2026-06-12" }),
    { coursManuel: 2350.5, coursManuelDate: instant("2026-06-12") },
  ],
  [
    "a payment buys units, and says what one is worth",
    after(units(), paid("2026-06-10", 1000, 100)),
    { quantite: 20, prixRevient: 90, coursManuel: 100, coursManuelDate: instant("2026-06-10") },
  ],
  [
    "it leaves a later value alone",
    after(units({ coursManuelDate: instant("2026-06-11") }), paid("2026-06-10", 1000, 100)),
    { quantite: 20, prixRevient: 90, coursManuel: 90, coursManuelDate: instant("2026-06-11") },
  ],
  [
    "without a price it changes neither units nor cost",
    after(units(), paid("2026-06-10", 1000)),
    { quantite: 10, prixRevient: 80, coursManuel: 90 },
  ],
  [
    "a statement of December counts on its day, and January's instalment on top",
    after(fund(15_000, "2025-12-01"), paid("2026-01-05", 100), {
      date: "2025-12-31",
      quantite: 1,
      prixRevient: 15_000,
      coursManuel: 15_400,
    }),
    { coursManuel: 15_500, prixRevient: 15_100, coursManuelDate: instant("2026-01-05") },
  ],
  [
    "a value that is typed today holds the instalments that still wait",
    after(
      fund(10_000, "2026-01-01"),
      { date: "2026-12-24", coursManuel: 11_500 },
      ...Array.from({ length: 12 }, (_, month) =>
        paid(`2026-${String(month + 1).padStart(2, "0")}-05`, 100),
      ),
    ),
    { coursManuel: 11_500, prixRevient: 11_200, coursManuelDate: instant("2026-12-24") },
  ],
  [
    "a value of before the first figure is known of one share, too",
    after(position({ quantite: 1, valorisationManuelle: true, asOf: "2026-06-01" }), {
      date: "2025-12-31",
      coursManuel: 70,
    }),
    { quantite: 1, coursManuel: 70 },
  ],
  [
    "a corrected cost leaves the day of the units alone",
    after(units(), { date: "2026-07-01", prixRevient: 85 }, paid("2026-06-10", 1000, 100)),
    { quantite: 20, prixRevient: 85, asOf: "2026-06-01" },
  ],
  [
    "corrected units leave the day of the cost alone",
    after(units(), { date: "2026-07-01", quantite: 20 }, paid("2026-06-10", 1000, 100)),
    { quantite: 20, prixRevient: 90, asOf: "2026-07-01" },
  ],
  [
    "a payment that was put right by the true figures doesn't come back with an older statement",
    after(
      fund(10_000, "2026-01-01"),
      paid("2026-02-10", 5000),
      { date: "2026-02-11", prixRevient: 10_500 },
      { date: "2026-02-11", coursManuel: 10_500 },
      { date: "2026-01-31", quantite: 1, prixRevient: 10_000, coursManuel: 10_050 },
    ),
    { coursManuel: 10_500, prixRevient: 10_500 },
  ],
  [
    "dollars keep the rates of their days",
    after(units({ devise: "USD", eurRate: 0.8, valorisationManuelle: false }), {
      ...paid("2026-06-10", 800, 80),
      eurRate: 0.9,
    }),
    { quantite: 20, prixRevient: 80, eurRate: expect.closeTo(0.85, 10) },
  ],
])("%s", (_name, line, shown) => {
  // Only the fields that a row names are compared; a change in another one goes unnoticed here.
  expect(line).toMatchObject(shown);
});

describe("a value whose day was wrong", () => {
  const typed = after(fund(10_000, "2026-01-01"), paid("2026-01-05", 100), {
    date: "2026-01-10",
    coursManuel: 10_400,
  });
  // The 10,400 was typed for 10 January, after the payment of the 5th. Moved to the 2nd it can't
  // have held those 100 yet, so they come on top: 10,500. On the 7th or the 20th it holds them
  // already.
  test.each([
    ["before the payment", "2026-01-02", 10_500],
    ["after it", "2026-01-07", 10_400],
    ["later still", "2026-01-20", 10_400],
  ])("%s", (_name, day, value) => {
    expect(withValueOfDay(typed, day).coursManuel).toBe(value);
  });
});

// The withdrawal brings 10,000 down to 7400, cost and value alike. Confirming says only a value
// again, with no cost beside it, so the 7400 of the cost must stay.
test("a value that is confirmed after a withdrawal leaves the cost as it was", () => {
  const left = after(fund(10_000, "2026-01-01"), paid("2026-01-05", -2600));
  const confirmed = withValueOfDay(left, "2026-01-20");
  expect(confirmed).toMatchObject({ coursManuel: 7400, prixRevient: 7400 });
});

test("a corrected figure takes the place of the one that it was", () => {
  const held = after(units(), paid("2026-06-10", 1000, 100));
  // The 10 units of 1 June give way to 12 of 1 January, and the 10 bought on 10 June still come on
  // top: 22.
  const corrected = withCorrected(held, { date: "2026-01-01", quantite: 12 });
  expect(corrected).toMatchObject({ quantite: 22, asOf: "2026-01-01" });
  // Saying something more replays the list. Had the former 10 been left in it, their later day
  // would let them win over the 12.
  expect(withSaid(corrected, { date: "2026-06-01", prixRevient: 70 }).quantite).toBe(22);
});

test("the same money in another currency", () => {
  const held = after(units(), paid("2026-06-10", 1000, 100));
  // Prices and amounts double, while the 20 units are no money and stay.
  expect(withOtherCurrency(held, "USD", 2)).toMatchObject({
    devise: "USD",
    quantite: 20,
    prixRevient: 180,
    coursManuel: 200,
    versements: [{ montant: 2000 }],
  });
});

describe("what is stored without having been said", () => {
  /** As a code from another device brings it. */
  function storedLine(seed: number): Position {
    // The draws are taken in sequence, so adding or moving one changes the lines that the seeds
    // stand for.
    const random = randomOf(seed);
    const day = (below = 28) =>
      `2026-0${1 + random(6)}-${String(1 + random(below)).padStart(2, "0")}`;
    const isSum = random(2) === 0;
    const isByHand = isSum || random(2) === 0;
    // A sum has no parts, and some payments into units lack them too. Thirds, sevenths, ninths and
    // elevenths have no exact binary form, which puts the rounding to the test. A line may also
    // show fewer units than its payments bought; its figures then count from the last of these.
    const versements = Array.from({ length: random(4) }, () => ({
      date: day(),
      montant: 10 + random(200),
      ...(!isSum && random(4) > 0 && { parts: (1 + random(50)) / 7 }),
    }));
    return position({
      quantite: isSum ? 1 : random(80) / 3,
      prixRevient: random(2000) / 9,
      asOf: day(),
      ...(versements.length > 0 && { versements }),
      ...(isByHand && {
        valorisationManuelle: true,
        coursManuel: random(4000) / 11,
        coursManuelDate: instant(day()),
      }),
      ...(random(3) === 0 && { devise: "USD", eurRate: 0.9 }),
    });
  }
  // An absent value or rate becomes 0, as closeTo needs a number to compare.
  const figuresOf = ({ quantite, prixRevient, coursManuel, eurRate }: Position) => [
    quantite,
    prixRevient,
    coursManuel ?? 0,
    eurRate ?? 0,
  ];

  test("stays as it is when something older is said", () => {
    for (let seed = 1; seed <= 300; seed++) {
      const line = storedLine(seed);
      // Older than the days drawn above, so neither the 3 units nor the cost of 4 may show. The
      // figures are taken back to before the payments and played forward again, hence the
      // comparison to 8 digits.
      const told = withSaid(line, { date: "2020-01-01", quantite: 3, prixRevient: 4 });
      expect(figuresOf(told), `line ${seed}`).toEqual(
        figuresOf(line).map((amount) => expect.closeTo(amount, 8)),
      );
    }
  });

  test("forgets the value from before the market priced it", () => {
    const byHand = { ...units(), valorisationManuelle: true };
    const known = after(byHand, { date: "2026-06-10", coursManuel: 80 });
    // The list still tells 80 for 10 June, but the line shows no value any more. That mismatch
    // makes withSaid drop the list and begin anew from the figures; otherwise the 80 would outlast
    // the 60 of 5 June.
    const { coursManuel: _, coursManuelDate: __, ...priced } = known;
    const told = withSaid(priced, { date: "2026-06-05", coursManuel: 60 });
    expect(told.coursManuel).toBe(60);
  });
});

test.each([
  ["a sum", fund(1000, "2026-06-01", { prixRevient: 800 }), {}],
  ["units", units(), { parts: -2 }],
])(
  "%s of which only the payments are known keeps its cost after a withdrawal",
  (_, line, parts) => {
    const withdrawal = (date: string) => ({ date, montant: -180, ...parts });
    const first = after(line, withdrawal("2026-06-10"));
    // Without its list the line must be worked out from its figures. The sum's value goes back to
    // 820 + 180 = 1000 on 1 June, but the share of the cost that left can't be told, so the cost
    // counts from 10 June. Dated earlier, it would be cut by the first withdrawal twice.
    const { said: _said, ...copied } = first;
    const { prixRevient, quantite } = after(first, withdrawal("2026-06-20"));
    expect(after(copied, withdrawal("2026-06-20"))).toMatchObject({ prixRevient, quantite });
  },
);
