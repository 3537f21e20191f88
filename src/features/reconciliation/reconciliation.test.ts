/*
 * Checks how the months of an account are opened, filled and carried forward when templates,
 * loans, the account itself or single entries change. Most tests load the stores through start,
 * act through the store or the item and loan functions, and then compare the months with the
 * account's value, which has to follow the current month's closing balance while the item is a
 * reconciled account. Months are counted from today, so the tests hold on whatever day they run.
 * The stores are shared by all tests, which is why each scenario replaces their contents first.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { addMonths, currentMonth } from "../../core/format/calendar";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import type { Liability } from "../../core/wealth/records";
import { wealthStore } from "../../core/wealth/wealthStore";
import { installLocalStorage } from "../../testing/browserStorage";
import { closingBalance, cumulativePointedBalance, isReconciled, round2 } from "./balances";
import { generateMonthEntries, templateDueInMonth } from "./entries";
import { changeItem, deleteItem } from "./items";
import { addLoan, changeLoan, deleteLoan } from "./loans";
import { changeLedger, reconciliationStore } from "./reconciliationStore";
import type { ReconciliationMonth, RecurringTemplate } from "./records";

const createdAt = "2024-01-05T10:00:00.000Z";
const template = (fields: Partial<RecurringTemplate>): RecurringTemplate => ({
  id: "t",
  accountId: "a",
  label: "Salaire",
  amount: 200,
  frequency: "monthly",
  createdAt,
  ...fields,
});
/**
 * Without interest, 960 over 12 months is 80 a month. The start on the 31st also tries the shorter
 * months.
 */
const loan = {
  id: "l",
  label: "Voiture",
  type: "auto",
  principal: 960,
  annualRatePct: 0,
  termMonths: 12,
  startDate: "2024-01-31",
  debitedFromAccountId: "a",
  devise: "EUR",
  createdAt,
} as Liability;

const monthlyCost = { id: "m", label: "Loyer", pointed: false, source: "manual" } as const;

describe("generated entries", () => {
  // A quarterly entry anchored in month 2 falls in months 2, 5, 8 and 11 of any year, even one
  // before the template was created. Without an anchor, the bimonthly one falls in the odd months
  // here.
  it.each([
    ["quarterly", 2, ["2024-02", "2023-05", "2030-11"], ["2024-03", "2024-01"]],
    ["bimonthly", undefined, ["2024-01", "2024-03", "2023-11"], ["2024-02"]],
    ["annual", 10, ["2024-10"], ["2024-04"]],
  ] as const)("come back %s", (frequency, anchorMonth, due, notDue) => {
    const recurring = template({ frequency, ...(anchorMonth && { anchorMonth }) });
    for (const month of due) expect(templateDueInMonth(recurring, month)).toBe(true);
    for (const month of notDue) expect(templateDueInMonth(recurring, month)).toBe(false);
  });

  it("are dated within the month, and loans end with their term", () => {
    // Day 31 doesn't exist in February 2024, so both entries move to the 29th.
    const monthly = template({ dayOfMonth: 31 });
    const entries = generateMonthEntries("a", "2024-02", [monthly], [loan]);
    expect(entries).toMatchObject([
      { id: "tpl:t", amount: 200, date: "2024-02-29" },
      { id: "loan:l", amount: -80, date: "2024-02-29" },
    ]);
    // January 2025 is the thirteenth month from the loan's start, one past its term. The next line
    // asks for another account, which gets neither entry.
    expect(generateMonthEntries("a", "2025-01", [], [loan])).toEqual([]);
    expect(generateMonthEntries("b", "2024-02", [monthly], [loan])).toEqual([]);
  });
});

describe("the months of an account", () => {
  const now = currentMonth();
  const at = (offset: number) => addMonths(now, offset);
  const store = () => reconciliationStore.getState();
  // Throws for a month that isn't open, so a test fails with the month's name and not on a
  // property of undefined.
  const monthOf = (month: string) => {
    const record = store().getMonth("a", month);
    if (!record) throw new Error(`no ${month}`);
    return record;
  };
  // Read from the wealth store and not from the months, so it shows whether the ledger has passed
  // its result on.
  const balance = () => wealthStore.getState().getWealthItem("a")?.value;
  const account = {
    id: "a",
    label: "Compte",
    category: "checking",
    devise: "EUR",
    value: 100,
    createdAt,
    updatedAt: createdAt,
    reconcileStartMonth: "2024-01",
  };
  const month = (offset: number, fields: Partial<ReconciliationMonth>): ReconciliationMonth => ({
    accountId: "a",
    month: at(offset),
    openingBalance: 0,
    entries: [],
    realBankBalance: null,
    updatedAt: createdAt,
    ...fields,
  });
  /** What lies on the device when the application starts. */
  const start = async (data: {
    months?: ReconciliationMonth[];
    templates?: RecurringTemplate[];
    loans?: Liability[];
    item?: object;
  }) => {
    // The account and its loans go in before the ledger, which needs both to fill its months. The
    // last call changes nothing itself but sends the ledger through its usual path of change once
    // everything is in place.
    const { months = [], templates = [], loans = [], item = {} } = data;
    await wealthStore.getState().replaceAll([{ ...account, ...item }]);
    await liabilitiesStore.getState().replaceAll(loans);
    await store().replaceAll({ templates, months });
    await changeLedger((ledger) => ledger);
  };
  // Day 28 exists in every month, so the date never has to be moved.
  const salary = template({ dayOfMonth: 28 });
  // 960 over 24 months is 40 a month. Having started six months ago, the loan is running in every
  // month from then to 17 months ahead.
  const current = { ...loan, startDate: `${at(-6)}-05`, termMonths: 24 };

  beforeEach(() => void installLocalStorage());
  afterEach(() => vi.restoreAllMocks());

  it("that have begun open without a visit, after two months away too", async () => {
    // The stored month has no entries and closes at 1000. The one after it adds 200 - 40, which
    // gives the current month an opening of 1160 and a closing of 1320.
    const known = month(-2, { openingBalance: 1000 });
    await start({ months: [known], templates: [salary], loans: [current] });
    expect(store().months).toHaveLength(3);
    expect(monthOf(now)).toMatchObject({ openingBalance: 1160, entries: [{}, {}] });
    expect(balance()).toBe(1320);
  });

  it("that can't be read are left where they are, and the others work", async () => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    // The broken month is set apart under unreadable. The current month then opens with the stored
    // 100, and the salary brings it to 300.
    await start({ months: [month(0, { month: "soon" })], templates: [salary] });
    expect(store().months).toHaveLength(1);
    expect(store().unreadable.months).toMatchObject([{ month: "soon" }]);
    expect(balance()).toBe(300);
  });

  it("open for the first time with the balance that is stored", async () => {
    // No month is known, so the stored 100 becomes the opening and the loan's 40 leaves 60.
    await start({ loans: [current] });
    expect(store().months).toMatchObject([{ month: now, openingBalance: 100 }]);
    expect(balance()).toBe(60);
  });

  it("change nothing of today by being looked at, in any order", async () => {
    const quarterly = template({ id: "q", amount: -33.33, frequency: "quarterly" });
    const contents = new Set<string>();
    let seed = 20_261_223;
    // A fixed seed makes the visits random in order but the same on each run. The product stays
    // well below 2^53, so the arithmetic is exact. The seed isn't reset between rounds, which
    // gives each round another order.
    const random = (count: number) => {
      seed = (seed * 48_271) % 2_147_483_647;
      return seed % count;
    };
    for (let round = 0; round < 12; round += 1) {
      await start({ templates: [salary, quarterly], loans: [current] });
      // A ticked entry and a lock are set first, so that the visits are checked against these too.
      await store().togglePointed("a", now, "tpl:t");
      await store().setMonthLocked("a", now, true);
      // The rounding drops the binary remainders that sums with -33.33 can leave.
      const today = () => [
        balance(),
        monthOf(now),
        round2(cumulativePointedBalance(store().months, "a", now) ?? 0),
      ];
      const before = today();
      for (let visit = 0; visit < 12; visit += 1) {
        // The offsets run from -18 to 11, both included.
        await store().ensureMonth("a", at(random(30) - 18));
        expect(today()).toEqual(before);
      }
      // Both ends are visited last, so every round covers the same range whatever the random
      // visits left out.
      for (const offset of [-18, 11]) await store().ensureMonth("a", at(offset));
      // Times differ from round to round and are blanked. The sort makes the text independent of
      // the order of opening.
      const seen = store().months.map((record) => ({ ...record, updatedAt: "", lockedAt: "" }));
      contents.add(JSON.stringify(seen.sort((a, b) => a.month.localeCompare(b.month))));
    }
    // Twelve rounds in different orders must end in one and the same text.
    expect(contents.size).toBe(1);
  });

  it("before the first known one end with its opening, and none is before the start", async () => {
    // The current month opens at 100. Going back, the month before must close at 100 and so opens
    // at -100, and the one before that opens at -300. Their entries come ticked, as already part
    // of the known balance.
    await start({ templates: [salary], item: { reconcileStartMonth: at(-2) } });
    await store().ensureMonth("a", at(-3));
    expect(store().months).toHaveLength(1);
    await store().ensureMonth("a", at(-2));
    expect(monthOf(at(-2))).toMatchObject({ openingBalance: -300, entries: [{ pointed: true }] });
    // An entry added to a past month moves the ones after it: 300 - 50.5 is 249.5.
    await store().addManualEntry("a", at(-1), { label: "Loyer", amount: -50.5 });
    expect(balance()).toBe(249.5);
  });

  it("take a new or changed recurring entry from the month on show", async () => {
    // The stored month opens at 0, and the months take precedence over the account's value of 100.
    await start({ months: [month(-2, {})] });
    const { id } = await store().addTemplate(salary, at(-1));
    const amounts = () => [-2, -1, 0].map((offset) => closingBalance(monthOf(at(offset))));
    expect(amounts()).toEqual([0, 200, 400]);
    // Once ticked, the entry keeps day 28 while the later one moves to day 3.
    await store().togglePointed("a", at(-1), `tpl:${id}`);
    await store().setRecurringFrom(at(-1), id, { dayOfMonth: 3 });
    expect([-1, 0].map((offset) => monthOf(at(offset)).entries[0]?.date?.slice(8))).toEqual([
      "28",
      "03",
    ]);
    await store().setRecurringFrom(now, id, { label: "Salaire", amount: 250 });
    expect(amounts()).toEqual([0, 200, 450]);
    expect(balance()).toBe(450);
    // Deleting the template takes its entries out of all open months, the ticked one included.
    await store().deleteTemplate(id);
    expect(amounts()).toEqual([0, 0, 0]);
    expect(balance()).toBe(0);
  });

  it("keep their amounts when a name or a day is changed while an old month is on show", async () => {
    await start({ months: [month(-3, {})] });
    const closings = () => [-3, -2, -1, 0].map((offset) => closingBalance(monthOf(at(offset))));
    const { id } = await store().addTemplate(salary, at(-2));
    // The current month differs from the ones before it: 400 + 250 - 40 gives 610. Changing only
    // labels and days from an older month on must not spread either month's amount to the other.
    await store().setRecurringFrom(now, id, { amount: 250 });
    const { id: _, createdAt: __, ...fields } = current;
    await addLoan(fields, now);
    expect(closings()).toEqual([0, 200, 400, 610]);
    const [added] = liabilitiesStore.getState().liabilities;
    await changeLoan(added?.id ?? "", { label: "Auto", dayOfMonth: 9 }, at(-3));
    await store().setRecurringFrom(at(-3), id, { label: "Paie", dayOfMonth: 3 });
    expect(closings()).toEqual([0, 200, 400, 610]);
    expect(monthOf(now).entries).toMatchObject([
      { label: "Paie", date: `${now}-03` },
      { label: "Auto", date: `${now}-09` },
    ]);
  });

  it("get the entries of a new rhythm, also before an old template was typed", async () => {
    // An annual entry due two months ago isn't due now, hence 200. Made monthly from that month
    // on, it is added to the two later months for 600, although the template's creation date lies
    // in the current month.
    const anchorMonth = Number(at(-2).slice(5));
    const known = { id: "tpl:t", label: "Salaire", amount: 200, pointed: false } as const;
    await start({
      months: [month(-2, { entries: [{ ...known, source: "template" }] }), month(-1, {})],
      templates: [template({ frequency: "annual", anchorMonth, createdAt: `${now}-02` })],
    });
    expect(balance()).toBe(200);
    await store().setRecurringFrom(at(-2), "t", { frequency: "monthly" });
    expect(balance()).toBe(600);
  });

  it("take a loan at once, and a ticked payment keeps its amount and its day", async () => {
    await start({ months: [month(-1, {})] });
    const { id: _, createdAt: __, ...fields } = current;
    await addLoan({ ...fields, dayOfMonth: 5 }, now);
    const [added] = liabilitiesStore.getState().liabilities;
    if (!added) throw new Error("no loan");
    expect(balance()).toBe(-40);
    // Ticked before the terms change, this payment stays at 40 on the 5th, and only the open month
    // after it takes 90 on the 7th.
    await store().togglePointed("a", now, `loan:${added.id}`);
    await store().ensureMonth("a", at(1));
    await changeLoan(added.id, { monthlyPaymentOverride: 90, dayOfMonth: 7 }, now);
    expect([0, 1].map((offset) => monthOf(at(offset)).entries)).toMatchObject([
      [{ amount: -40, date: `${now}-05`, pointed: true }],
      [{ amount: -90, date: `${at(1)}-07` }],
    ]);
    // A deleted loan takes its ticked payment along, which brings the balance back to 0.
    await deleteLoan(added.id);
    expect(balance()).toBe(0);
  });

  it.each([false, true])(
    "keep what a loan cost before its new terms, ticked: %s",
    async (isTicked) => {
      await start({ loans: [current] });
      if (isTicked) await store().togglePointed("a", now, "loan:l");
      await store().ensureMonth("a", at(1));
      // The new terms would cost 600 / 20 = 30 from next month on, and the fixed 35 then replaces
      // that. This month lies before their start and stays at 40, ticked or not.
      const terms = { principal: 600, termMonths: 20, startDate: `${at(1)}-05` };
      await changeLoan("l", terms, now);
      await changeLoan("l", { monthlyPaymentOverride: 35 }, now);
      const payments = [0, 1].map((offset) => monthOf(at(offset)).entries);
      expect(payments).toMatchObject([[{ amount: -40, date: `${now}-05` }], [{ amount: -35 }]]);
      expect(balance()).toBe(60);
    },
  );

  it("keep the last payment of the old terms, on whose day the new ones begin", async () => {
    await start({ loans: [current] });
    // The new terms start on the very day of this month's payment. That day still belongs to the
    // old ones, so 40 stays and 30 follows next month.
    const startDate = monthOf(now).entries[0]?.date ?? "";
    await changeLoan("l", { principal: 600, termMonths: 20, startDate }, now);
    await store().ensureMonth("a", at(1));
    const payments = [0, 1].map((offset) => monthOf(at(offset)).entries);
    expect(payments).toMatchObject([[{ amount: -40 }], [{ amount: -30 }]]);
  });

  it("keep a later rise when an earlier amount is corrected, and not a single bonus", async () => {
    await start({ months: [month(-5, {})] });
    const { id } = await store().addTemplate(template({ amount: 2000 }), at(-5));
    const paid = () =>
      [-5, -4, -3, -2, -1, 0].map((offset) => monthOf(at(offset)).entries[0]?.amount);
    await store().setRecurringFrom(at(-2), id, { amount: 2200 });
    // The correction stops at the rise to 2200, so only two months take 2010 and the template
    // keeps its latest amount.
    await store().setRecurringFrom(at(-4), id, { amount: 2010 });
    expect(paid()).toEqual([2000, 2010, 2010, 2200, 2200, 2200]);
    expect(store().templates).toMatchObject([{ amount: 2200 }]);
    // A single entry changed by hand is no rise of the template: the next change from that month
    // on replaces the 3000 and goes on to the current month.
    await store().updateEntry("a", at(-1), `tpl:${id}`, { amount: 3000 });
    await store().setRecurringFrom(at(-1), id, { amount: 2300 });
    expect(paid()).toEqual([2000, 2010, 2010, 2200, 2300, 2300]);
    expect(store().templates).toMatchObject([{ amount: 2300 }]);
  });

  it("opened late don't repeat what another account has paid", async () => {
    // The stored month is empty, so this account has paid only the month after it and the current
    // one. The new account gets the payment of the first month, none for the second, and the
    // current one, which has moved over to it.
    await start({ months: [month(-2, {})], loans: [current] });
    const { id } = await wealthStore
      .getState()
      .addWealthItem({ ...account, category: "checking", reconcileStartMonth: at(-2) });
    await changeLoan("l", { debitedFromAccountId: id }, now);
    await store().ensureMonth(id, at(-2));
    const payments = [-2, -1, 0].map((offset) => store().getMonth(id, at(offset))?.entries);
    expect(payments).toMatchObject([[{ amount: -40 }], [], [{ amount: -40 }]]);
  });

  it("of an account that is none for a while don't touch what it is worth", async () => {
    await start({ months: [month(-1, { openingBalance: 50 })], templates: [salary] });
    // As "other", the item's value is its own: deleting a template mustn't lower the 8000. Back as
    // savings, the months take that value up, and the next entry brings it to 7950.
    await changeItem("a", { category: "other", value: 8000 });
    await store().deleteTemplate("t");
    expect(balance()).toBe(8000);
    await changeItem("a", { category: "savings", reconcileStartMonth: at(-1) });
    expect(balance()).toBe(8000);
    await store().addManualEntry("a", now, { label: "Loyer", amount: -50 });
    expect(balance()).toBe(7950);
    await changeItem("a", { category: "other" });
    // The months go with the item even though it is no account at that moment.
    await deleteItem("a");
    expect(store().months).toEqual([]);
  });

  it("hold a payment to the cent, in the account's currency, at the rate of its making", async () => {
    // The loan is in euros and the account in francs at 1.25 to the euro: 10,000 / 37 is 270.27,
    // which makes 216.22.
    portfolioStore.setState({ fxRates: { timestamp: "", EUR: 1, CHF: 1.25 } });
    await start({
      item: { devise: "CHF" },
      loans: [{ ...current, principal: 10_000, termMonths: 37 }],
      months: [month(-1, { entries: [{ ...monthlyCost, amount: -273.806 }] })],
    });
    expect(monthOf(at(-1)).entries[0]?.amount).toBe(-273.81);
    expect(monthOf(now)).toMatchObject({ openingBalance: -273.81, entries: [{ amount: -216.22 }] });
    portfolioStore.setState({ fxRates: { timestamp: "", EUR: 1, CHF: 1 } });
    // The rate has changed meanwhile, but a new label doesn't convert the payment again. A change
    // of the account's currency does, while the opening balance keeps its figure.
    await changeLoan("l", { label: "Auto" }, now);
    expect(monthOf(now).entries).toMatchObject([{ label: "Auto", amount: -216.22 }]);
    await changeItem("a", { devise: "EUR" });
    expect(monthOf(now)).toMatchObject({ openingBalance: -273.81, entries: [{ amount: -270.27 }] });
  });

  it("have a payment monthly that was stored without a rhythm", async () => {
    const { frequency: _, ...stored } = salary;
    await start({ templates: [stored as RecurringTemplate] });
    expect(store().templates).toMatchObject([{ frequency: "monthly" }]);
  });

  it("refuse an entry once locked, and say so", async () => {
    await start({ templates: [salary] });
    // A locked month and one that was never opened refuse an entry with different messages.
    // Setting the bank balance or deleting the template doesn't raise, yet leaves the locked month
    // as it was.
    await store().setMonthLocked("a", now, true);
    const entry = { label: "Loyer", amount: -1 };
    await expect(store().addManualEntry("a", now, entry)).rejects.toThrow(/verrouillé/);
    await expect(store().addManualEntry("a", at(-1), entry)).rejects.toThrow(/ouvert/);
    await store().setRealBankBalance("a", now, 5);
    await store().deleteTemplate("t");
    expect(monthOf(now)).toMatchObject({ realBankBalance: null, entries: [{ id: "tpl:t" }] });
  });
});

// A difference below one cent is accepted, so 10.009 matches 10. A full cent isn't, even where
// binary arithmetic makes it slightly less. Without a statement nothing counts as reconciled.
it.each([
  { statement: 1234.56, pointed: 1234.55, reconciled: false }, // in binary 0.00999…
  { statement: 0.3, pointed: 0.1 + 0.2, reconciled: true },
  { statement: 10.009, pointed: 10, reconciled: true },
  { statement: null, pointed: 10, reconciled: false },
])("$statement on the statement and $pointed pointed: $reconciled", (row) => {
  const month = { realBankBalance: row.statement } as ReconciliationMonth;
  expect(isReconciled(month, row.pointed)).toBe(row.reconciled);
});
