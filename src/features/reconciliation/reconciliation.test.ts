import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { addMonths, currentMonth } from "../../core/format/calendar";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import type { Liability } from "../../core/wealth/records";
import { wealthStore } from "../../core/wealth/wealthStore";
import { installLocalStorage } from "../../testing/browserStorage";
import { closingBalance, cumulativePointedBalance } from "./balances";
import { generateMonthEntries, templateDueInMonth } from "./entries";
import { reconciliationStore } from "./reconciliationStore";
import type { RecurringTemplate } from "./records";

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

describe("generated entries", () => {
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
    const monthly = template({ dayOfMonth: 31 });
    const entries = generateMonthEntries("a", "2024-02", [monthly], [loan]);
    expect(entries).toMatchObject([
      { id: "tpl:t", amount: 200, date: "2024-02-29" },
      { id: "loan:l", amount: -80, date: "2024-02-29" },
    ]);
    expect(generateMonthEntries("a", "2025-01", [], [loan])).toEqual([]);
    expect(generateMonthEntries("b", "2024-02", [monthly], [loan])).toEqual([]);
  });
});

describe("the months of an account", () => {
  const now = currentMonth();
  const before = addMonths(now, -1);
  const store = () => reconciliationStore.getState();
  const monthOf = (month: string) => {
    const record = store().getMonth("a", month);
    if (!record) throw new Error(`no ${month}`);
    return record;
  };

  beforeEach(async () => {
    installLocalStorage();
    const item = { id: "a", label: "Compte", category: "checking", devise: "EUR", value: 100 };
    const anchor = { createdAt, updatedAt: createdAt, reconcileStartMonth: "2024-01" };
    await wealthStore.getState().replaceAll([{ ...item, ...anchor }]);
    await liabilitiesStore.getState().replaceAll([]);
    await store().replaceAll({ templates: [template({})], months: [] });
  });
  afterEach(() => vi.restoreAllMocks());

  it("open with the closing before them, and give the account its value", async () => {
    await Promise.all([store().ensureMonth("a", before), store().ensureMonth("a", before)]);
    await store().ensureMonth("a", now);
    expect(store().months).toHaveLength(2);
    expect(monthOf(now).openingBalance).toBe(300);
    await store().addManualEntry("a", before, { label: "Loyer", amount: -50.5 });
    expect(closingBalance(monthOf(now))).toBe(449.5);
    await vi.waitFor(() => expect(wealthStore.getState().items[0]?.value).toBe(449.5));
  });

  it("start from the first one's opening when the user looks back", async () => {
    await store().ensureMonth("a", now);
    const opening = monthOf(now).openingBalance;
    await store().ensureMonth("a", addMonths(now, -3));
    expect(monthOf(addMonths(now, -3)).openingBalance).toBe(opening);
    await store().ensureMonth("a", "2023-12");
    expect(store().getMonth("a", "2023-12")).toBeUndefined();
  });

  it("refuse an entry once locked, and say so", async () => {
    await store().ensureMonth("a", now);
    await store().setMonthLocked("a", now, true);
    const entry = { label: "Loyer", amount: -1 };
    await expect(store().addManualEntry("a", now, entry)).rejects.toThrow(/verrouillé/);
    await expect(store().addManualEntry("a", before, entry)).rejects.toThrow(/ouvert/);
    await store().setRealBankBalance("a", now, 5);
    expect(monthOf(now)).toMatchObject({ realBankBalance: null, entries: [{ id: "tpl:t" }] });
  });

  it("follow a loan's new payment and keep its mark, and drop a deleted template", async () => {
    await liabilitiesStore.getState().replaceAll([{ ...loan, startDate: `${now}-05` }]);
    await store().ensureMonth("a", now);
    await store().togglePointed("a", now, "loan:l");
    await liabilitiesStore.getState().updateLiability("l", { monthlyPaymentOverride: 90 });
    await store().deleteTemplate("t");
    await store().ensureMonth("a", now);
    expect(monthOf(now).entries).toMatchObject([{ id: "loan:l", amount: -90, pointed: true }]);
    expect(cumulativePointedBalance(store().months, "a", now)).toBe(10);
  });
});
