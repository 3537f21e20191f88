/*
 * Follows a contribution from the typed form to the stored figures, and a programme from its form
 * to the instalments that are due. The tests of recording fill the portfolio and journal stores,
 * call recordVersements and read the stores again, so each has to set up the state it relies on.
 * Whether a payment changes a figure depends on which was typed later, which is why the days of
 * payments and of typed figures are chosen against each other. The tests of the schedule are pure:
 * they pass the present day in and touch no store.
 */
import { beforeAll, describe, expect, it, vi } from "vitest";
import type { ContributionInstalment, ScheduledContribution } from "../../core/accounts/records";
import { roundCents } from "../../core/format/numbers";
import type { JournalEntry } from "../../core/journal/records";
import { transactionStore } from "../../core/journal/transactionStore";
import { withSaid } from "../../core/portfolio/lines/saidOfLine";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Position } from "../../core/portfolio/records";
import { i18n } from "../../i18n/i18n";
import { account } from "../../testing/accounts";
import { installLocalStorage } from "../../testing/browserStorage";
import { buy } from "../../testing/entries";
import { position } from "../../testing/positions";
import { EUR_PER_USD } from "../../testing/trueHistory";
import { validateVersement } from "./contribution";
import { applyProgrammeEdit, type ProgrammeForm, validateProgramme } from "./programme";
import { changeTotals, recordVersements } from "./recordVersements";
import {
  dueDatesOfProgramme,
  listDueInstalments,
  nextInstalmentDate,
  paidLinesOfInstalment,
  recordInstalment,
  splitInstalmentAmount,
} from "./schedule";
import { dayTypedSince, typedSince } from "./typedSince";

// Replaces just what knownMarket defines; everything else in the module stays the real one.
vi.mock(import("../../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
beforeAll(() => i18n.changeLanguage("fr"));

/**
 * Months count from zero, so this is 15 June, a day on which the programme below falls due.
 */
const NOW = new Date(2026, 5, 15, 10);

/**
 * Has no last month, so it runs on; the tests derive their variants from it by spreading.
 */
const monthly: ScheduledContribution = {
  id: "p1",
  createdAt: "2026-01-01T00:00:00.000Z",
  montant: 100,
  frequency: "monthly",
  dayOfMonth: 15,
  startMonth: "2026-04",
  repartition: [{ ticker: "FR01", partPct: 100 }],
};

// The 100 € are added to contributions that are known: 900 becomes 1000 and -300 becomes -200. A
// zero with a day is a known zero and becomes 100. A zero without a day means that nobody has
// said, and it stays 0, since 100 would pass for the whole sum.
it.each<[string, number, string | undefined, number]>([
  ["known", 900, undefined, 1000],
  ["of which more was taken out than paid in", -300, undefined, -200],
  ["that cancel out", 0, "2026-05-01", 100],
  ["unknown", 0, undefined, 0],
])(
  "a contribution to a line beside the journal, with contributions %s",
  async (_, apportsNets, apportsNetsAsOf, expected) => {
    installLocalStorage();
    const line = position({ compteId: "av" });
    const account = { id: "av", type: "av", label: "", currency: "EUR", createdAt: "" } as const;
    // Without a day the key is left out altogether, so that the account looks like one whose
    // contributions were never typed.
    const typed = { liquidites: 0, apportsNets, ...(apportsNetsAsOf && { apportsNetsAsOf }) };
    portfolioStore.setState({
      hydrated: true,
      positions: [line],
      accounts: [{ ...account, ...typed }],
    });
    const form = { montant: "100", prixPart: "50", date: "2026-06-10" };
    expect(await recordVersements([{ line, form }])).toEqual({ ok: true });
    expect(portfolioStore.getState().accounts[0]?.apportsNets).toBe(expected);
  },
);

// The line was typed on 20 March, so its 10 units hold the instalment of 15 March already. The
// three later ones buy 100 / 50 = 2 units each, which makes 16, and raise the contributions from
// 500 to 800.
it("counts every instalment that waited since the line was typed", async () => {
  installLocalStorage();
  const [typedOn, account] = ["2026-03-20", { id: "av", type: "av", label: "" } as const];
  const amounts = { liquidites: 0, apportsNets: 500, apportsNetsAsOf: typedOn };
  portfolioStore.setState({
    hydrated: true,
    positions: [position({ compteId: "av", asOf: typedOn })],
    accounts: [{ ...account, currency: "EUR", createdAt: "", ...amounts }],
  });
  const { getState } = portfolioStore;
  for (const date of ["2026-03-15", "2026-04-15", "2026-05-15", "2026-06-15"]) {
    // Read again in each pass, as the recording before has changed the stored line.
    const [line = position()] = getState().positions;
    const isIncluded = dayTypedSince(line, date) !== undefined; // as the dialog proposes
    await recordVersements([{ line, form: { montant: "100", prixPart: "50", date, isIncluded } }]);
  }
  expect(getState().positions[0]?.quantite).toBe(16);
  expect(getState().accounts[0]?.apportsNets).toBe(800);
});

// The payment is five days older than the typed figures, so whether these hold it already is what
// the cases below are about.
describe("an instalment of 15 March", () => {
  const [date, typedOn] = ["2026-03-15", "2026-03-20"];
  // Followed as one sum: a single unit whose price is the whole value, so a contribution raises
  // the price and not the quantity.
  const fund = position({
    ticker: "manual:euros",
    nom: "Fonds en euros",
    compteId: "av",
    quantite: 1,
    prixRevient: 500,
    valorisationManuelle: true,
    coursManuel: 500,
    asOf: typedOn,
  });
  const form = { montant: "100", prixPart: "50", date };
  const { getState } = portfolioStore;

  // Puts both stores into a known state. Unless a case says otherwise, the contributions were
  // typed on the same day as the line and the journal is empty.
  function hold(positions: Position[], { paidInAsOf = typedOn, told = [] as JournalEntry[] } = {}) {
    installLocalStorage();
    const amounts = { liquidites: 0, apportsNets: 500, apportsNetsAsOf: paidInAsOf };
    const account = { id: "av", type: "av", label: "", currency: "EUR", createdAt: "" } as const;
    portfolioStore.setState({ hydrated: true, positions, accounts: [{ ...account, ...amounts }] });
    const transactions = new Map(told.map((entry) => [entry.id, entry]));
    transactionStore.setState({ hydrated: true, transactions });
  }

  // The second confirmation must succeed without adding anything. By hand, 500 becomes 600 and not
  // 700, and the journal stays empty. In the journal, one earlier purchase grows to three entries:
  // itself, the money and the new purchase. No position is stored in that case, hence the value 0.
  it.each([
    ["by hand", [fund], [], 600],
    ["in the journal", [], [buy(4, 200, { accountId: "av", ticker: "FR0010315770" })], 0],
  ])("counts once when two windows confirm it, %s", async (_where, lines, told, value) => {
    hold(lines, { told });
    // Where the journal alone knows the fund, the line is made up from its ticker, as the store
    // has none to offer.
    const line = lines[0] ?? position({ ticker: "FR0010315770", compteId: "av" });
    // The programme and the day together name the instalment, and both passes carry the same pair.
    // Both also use the line as it was before the first pass, like two windows that were opened
    // side by side.
    const answered = { accountId: "av", instalment: { programmeId: monthly.id, date } };
    for (const _window of ["first", "second"]) {
      expect(await recordVersements([{ line, form }], answered)).toEqual({ ok: true });
    }
    expect(getState().positions[0]?.coursManuel ?? 0).toBe(value);
    // Money and what it buys.
    expect(transactionStore.getState().transactions.size).toBe(told.length * 3);
  });

  it("is 150 € after the third time, in a fund of 60,000 € a unit", async () => {
    // Typed before the payment, so none of the three payments is held by the figures yet.
    const dear = { quantite: 2, prixRevient: 60_000, coursManuel: 60_000, asOf: "2026-01-01" };
    hold([{ ...fund, ...dear }]);
    for (const _time of [1, 2, 3]) {
      const [line = fund] = getState().positions;
      // One payment buys 50 / 60,000 = 0.00083333 units. Cut to the millionth that would be worth
      // 49.98 €, and three of them 149.94 €; the finer rounding for prices above 1000 keeps the
      // cents right.
      await recordVersements([{ line, form: { ...form, montant: "50", prixPart: "60000" } }]);
    }
    const { quantite = 0, coursManuel = 0 } = getState().positions[0] ?? {};
    expect(quantite * coursManuel).toBeCloseTo(120_150, 2);
  });

  // What counts is the day of the statement, not that of its import. It therefore holds a payment
  // of 15 February but not one of 15 March, for which only the contributions, typed on 20 March,
  // are newer.
  it("comes on top of a statement of February that is imported today", async () => {
    hold([]);
    const row = { ...fund, asOf: "2026-02-28", coursManuelDate: "2026-02-28T00:00:00.000Z" };
    await getState().addSnapshot([{ given: row, line: row }]);
    const [line = fund] = getState().positions;
    expect(typedSince(line, "2026-02-15").map(({ figure }) => figure)).toContain("value");
    expect(typedSince(line, date)).toEqual([{ figure: "contributions", day: typedOn }]);
  });

  const units = position({ ticker: "FR0010315770", compteId: "av", asOf: typedOn });
  const bought = buy(4, 200, { accountId: "av", ticker: units.ticker, date: "2026-01-05" });
  // A payment that is said to be included still has to reach the figures that are older than it.
  // If the units, cost, value and contributions are all newer, nothing changes; one older figure
  // among them is enough for a change. In the last case no units were typed at all, so the journal
  // has to be told of the purchase.
  it.each<[string, Position, Parameters<typeof hold>[1], boolean]>([
    ["all was typed since", fund, {}, false],
    ["the contributions are older", fund, { paidInAsOf: "2026-01-01" }, true],
    [
      "the cost is older",
      withSaid({ ...fund, asOf: "2026-01-01" }, { date: typedOn, coursManuel: 650 }),
      {},
      true,
    ],
    ["the units were typed beside a journal", units, { told: [bought] }, false],
    ["the journal alone tells the units", { ...units, quantite: 0 }, { told: [bought] }, true],
  ])("that is said to be included, where %s", (_name, line, others, isChange) => {
    hold([line], others);
    expect(changeTotals([{ line, form: { ...form, isIncluded: true } }])).toBe(isChange);
  });
});

describe("a contribution", () => {
  // Typed the French way, with a space between the thousands and a decimal comma; it stands for
  // 1250.5.
  const form = { montant: "1 250,50", prixPart: "100", date: "2026-06-10" };

  // Zero is refused just like text that is no number, both as an amount and as a price. The amount
  // is checked first, then the date, then the price, so each row leaves the earlier fields valid.
  it.each([
    [{ ...form, montant: "abc" }, "parts", "amountInvalid"],
    [{ ...form, montant: "0" }, "parts", "amountInvalid"],
    [{ ...form, date: "" }, "parts", "dateRequired"],
    [{ ...form, prixPart: "0" }, "parts", "unitPriceInvalid"],
  ] as const)("is refused with %o", (refused, mode, reason) => {
    const error = i18n.t(`versement.validation.${reason}`);
    expect(validateVersement(refused, mode)).toEqual({ ok: false, error });
  });

  it.each([
    ["EUR", 1],
    ["USD", EUR_PER_USD],
  ])(
    "enters the journal as money and a purchase of the same amount, in %s",
    async (devise, rate) => {
      installLocalStorage();
      // The position has no units of its own and the journal holds a purchase of it, which makes
      // the contribution go to the journal instead of onto the line.
      const line = position({ ticker: "FR01", compteId: "av", devise, quantite: 0 });
      const told = buy(4, 200, { accountId: "av", ticker: "FR01", date: "2026-01-05" });
      transactionStore.setState({ hydrated: true, transactions: new Map([[told.id, told]]) });
      portfolioStore.setState({ hydrated: true, positions: [line], accounts: [account("av")] });
      // 1250.5 / 3 is 416.8333…, kept to the millionth as 416.833333. The quantity is the same in
      // both currencies, because the form names none and its amount is then in that of the line.
      expect(await recordVersements([{ line, form: { ...form, prixPart: "3" } }])).toEqual({
        ok: true,
      });
      // Only the euro amount depends on the rate, and it is rounded to the cent.
      const amountEur = roundCents(1250.5 * rate);
      // A Map keeps the order of insertion, so slicing drops the purchase that was there before.
      // The two new entries have opposite amounts and leave no cash behind.
      expect([...transactionStore.getState().transactions.values()].slice(1)).toMatchObject([
        { type: "CASH_DEPOSIT", amountEur, date: "2026-06-10T23:59:38.000Z" },
        { type: "BUY", amountEur: -amountEur, quantity: 416.833333, priceLocal: 3, fxRate: rate },
      ]);
    },
  );
});

// All of these pass the present day in, so the results don't depend on when the tests run.
describe("the schedule", () => {
  it("is due on its day, on the last day of a shorter month, within its bounds", () => {
    // The day itself counts as due, so 15 June is in the list, and the next date is the one after
    // it.
    expect(dueDatesOfProgramme(monthly, NOW)).toEqual(["2026-04-15", "2026-05-15", "2026-06-15"]);
    expect(nextInstalmentDate(monthly, NOW)).toBe("2026-07-15");
    // The 31st becomes 30 April in the shorter month but is 31 May again in the next one. May is
    // the last month, so nothing follows.
    const onThe31st = { ...monthly, dayOfMonth: 31, endMonth: "2026-05" };
    expect(dueDatesOfProgramme(onThe31st, NOW)).toEqual(["2026-04-30", "2026-05-31"]);
    expect(nextInstalmentDate(onThe31st, NOW)).toBeUndefined();
    // Started in 2010, yet only the two latest dates are proposed, so that an old start month
    // doesn't bring up a long row of instalments.
    const old = { ...monthly, frequency: "annual", startMonth: "2010-02" } as const;
    expect(dueDatesOfProgramme(old, NOW)).toEqual(["2025-02-15", "2026-02-15"]);
    // Before its start, a programme already names its first date.
    expect(nextInstalmentDate({ ...old, startMonth: "2030-02" }, NOW)).toBe("2030-02-15");
  });

  it("proposes an instalment until it is answered, and no line twice", () => {
    const [first] = listDueInstalments([monthly], [], NOW);
    if (!first) throw new Error("nothing due");
    // An instalment that was broken off after one line was paid. That line is recorded as FR01.PA,
    // while the programme calls it FR01.
    const stopped = { ...first, traiteeLe: "", lignesVersees: ["FR01.PA"] };
    const partial: ContributionInstalment[] = [{ ...stopped, statut: "partielle" }];
    expect(paidLinesOfInstalment(partial, first)).toEqual([{ ticker: "FR01.PA" }]);
    // A partial answer leaves the instalment due, so all three are still listed, and the lines
    // already paid are what keeps them from being paid twice.
    expect(listDueInstalments([monthly], partial, NOW)).toHaveLength(3);
    const confirmed = recordInstalment(partial, first, "confirmee");
    // The final answer takes the place of the partial one instead of standing beside it.
    expect(confirmed).toHaveLength(1);
    expect(listDueInstalments([monthly], confirmed, NOW).map(({ date }) => date)).toEqual([
      "2026-05-15",
      "2026-06-15",
    ]);
    expect(listDueInstalments([{ ...monthly, suspendu: true }], [], NOW)).toEqual([]);
  });

  // The parts add up to the whole amount, whatever the rounding. One cent over two halves can't be
  // split and goes to the first; 100 over three shares of 33.33 leaves a cent over, which the
  // first gets as well.
  it.each([
    [10, [33.33, 33.33, 33.34], [3.33, 3.33, 3.34]],
    [0.01, [50, 50], [0.01, 0]],
    [10, [14.1, 85.9], [1.41, 8.59]],
    [100, [33.33, 33.33, 33.33], [33.34, 33.33, 33.33]],
  ])("splits %d over %j to the cent", (amount, shares, expected) => {
    const entries = shares.map((partPct, index) => ({ ticker: `F${index}`, partPct }));
    expect(splitInstalmentAmount(amount, entries).map(({ montant }) => montant)).toEqual(expected);
  });
});

describe("a programme", () => {
  // A valid form from which the cases below deviate. Shares may be typed with a comma or a point;
  // the three that are filled in make 100, and the empty one of D is to be ignored.
  const form: ProgrammeForm = {
    montant: "150",
    frequency: "monthly",
    dayOfMonth: "5",
    startMonth: "2026-07",
    endMonth: "",
    repartition: [
      { ticker: "A", nom: "A", partPct: "33,33" },
      { ticker: "B", nom: "B", partPct: "33.33" },
      { ticker: "C", nom: "C", partPct: "33,34" },
      { ticker: "D", nom: "D", partPct: "" },
    ],
  };
  // Builds shares for the funds F0, F1 and so on, in the order of the texts.
  const shares = (...texts: string[]) =>
    texts.map((partPct, index) => ({ ticker: `F${index}`, nom: "", partPct }));

  it("keeps the lines that have a share", () => {
    // Ending in the month it starts is allowed, so a programme may last a single month.
    const valid = validateProgramme({ ...form, endMonth: "2026-07" });
    expect(valid).toMatchObject({ ok: true, programme: { montant: 150, endMonth: "2026-07" } });
    expect(valid.ok && valid.programme.repartition).toHaveLength(3);
  });

  // Each row spoils one field of the valid form. The duplicate is written f0.PA against F0, so
  // neither the case nor the suffix of the exchange makes it another fund. An empty share and a
  // zero both count as none.
  it.each<[string, Partial<ProgrammeForm>]>([
    ["amountInvalid", { montant: "" }],
    ["dayInvalid", { dayOfMonth: "" }],
    ["dayInvalid", { dayOfMonth: "32" }],
    ["startRequired", { startMonth: "" }],
    ["endBeforeStart", { endMonth: "2026-06" }],
    ["noSupport", { repartition: shares("", "0") }],
    [
      "duplicateSupport",
      { repartition: [...shares("50"), { ticker: "f0.PA", nom: "", partPct: "50" }] },
    ],
    ["sharesNot100", { repartition: shares("33", "33", "33") }],
  ])("is refused with %s", (reason, changes) => {
    // The total is meant for the shares, 33 + 33 + 33; a text without a place for it ignores it.
    const error = i18n.t(`versementsProgrammes.validation.${reason}`, { total: 99 });
    expect(validateProgramme({ ...form, ...changes })).toEqual({ ok: false, error });
  });

  // The 15 June was answered. Moving the day to the 10th would make 10 June look like a new
  // instalment, so the edited programme has to remember from when on it may propose. Raising the
  // amount shifts no date and leaves no such mark.
  it("never proposes again what was answered before its day changed", () => {
    const answered: ContributionInstalment[] = recordInstalment(
      [],
      { programmeId: "p1", date: "2026-06-15" },
      "ignoree",
    );
    const moved = applyProgrammeEdit(monthly, { ...monthly, dayOfMonth: 10 }, answered);
    expect(dueDatesOfProgramme(moved, NOW)).toEqual([]);
    const raised = applyProgrammeEdit(monthly, { ...monthly, montant: 200 }, answered);
    expect(raised).not.toHaveProperty("proposerApres");
  });
});
