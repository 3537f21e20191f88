/*
 * Checks the loan arithmetic, the month helpers and the wealth store. The loan cases mostly vary
 * one shared loan and compare it with fixed figures. The store cases go through the real store on
 * top of a substitute local storage, which is installed afresh before each of them, and read the
 * result from the store's state or from the stored text.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { installLocalStorage } from "../../testing/browserStorage";
import {
  addMonths,
  dateInMonth,
  monthLabel,
  monthOfTimestamp,
  monthsBetween,
} from "../format/calendar";
import {
  elapsedLoanMonths,
  loanMonthlyInsurance,
  loanMonthlyPayment,
  loanTotalCost,
  loanTotalInterest,
  remainingPrincipalAfter,
} from "./loans";
import { wealthStore } from "./wealthStore";

const LOAN = { principal: 200_000, annualRatePct: 3, termMonths: 300 };

describe("a loan", () => {
  test("costs what the bank's table says", () => {
    const insured = { ...LOAN, insuranceMonthly: 30 };
    // The monthly rate is 3 / 100 / 12 = 0.0025, so the annuity is 200,000 × 0.0025 / (1 −
    // 1.0025^−300), about 948.42.
    expect(loanMonthlyPayment(LOAN)).toBeCloseTo(948.42, 2);
    // 300 unrounded annuities come to 284,526.79, less the 200,000 borrowed. The insured loan adds
    // 300 × 30 = 9,000 to that.
    expect(loanTotalInterest(LOAN)).toBeCloseTo(84_526.79, 2);
    expect(loanTotalCost(insured)).toBeCloseTo(93_526.79, 2);
    expect(
      [0, 12, 120, 300].map((paid) => Math.round(remainingPrincipalAfter(LOAN, paid))),
    ).toEqual([200_000, 194_544, 137_337, 0]);
  });

  test("keeps the payment that the user typed, and repays no faster for it", () => {
    const typed = { ...LOAN, monthlyPaymentOverride: 1000 };
    expect(loanMonthlyPayment(typed)).toBe(1000);
    // What the typed payment leaves above the annuity counts as insurance: 1000 − 948.42 = 51.58.
    expect(loanMonthlyInsurance(typed)).toBeCloseTo(51.58, 2);
    // Exact equality holds because the remaining principal is worked out from the annuity and
    // never looks at the typed payment.
    expect(remainingPrincipalAfter(typed, 12)).toBe(remainingPrincipalAfter(LOAN, 12));
    // A loan without principal is invalid, and that is decided before the typed payment is
    // considered.
    expect(loanMonthlyPayment({ ...typed, principal: 0 })).toBe(0);
  });

  test("without interest is divided evenly", () => {
    const free = { principal: 12_000, annualRatePct: 0, termMonths: 24 };
    expect(loanMonthlyPayment(free)).toBe(500);
    // At a rate of zero the principal falls in a straight line: 12,000 × (1 − 6 / 24).
    expect(remainingPrincipalAfter(free, 6)).toBe(9000);
  });

  // A payment counts from its due day on. A loan of the 31st falls due on 29 February 2024, so the
  // 28th is still a day short. An end before the start and a start that can't be parsed both give
  // 0.
  test.each([
    ["2024-01-15T00:00:00.000Z", "2024-02-14", 0],
    ["2024-01-15T00:00:00.000Z", "2024-02-15", 1],
    ["2024-01-31T00:00:00.000Z", "2024-02-29", 1],
    ["2024-01-31T00:00:00.000Z", "2024-02-28", 0],
    ["2024-03-01", "2024-01-01", 0],
    ["unreadable", "2024-01-01", 0],
  ])("started on %s has made, by %s, %i payments", (start, at, payments) => {
    expect(elapsedLoanMonths(start, at)).toBe(payments);
  });

  test.each(["America/New_York", "Pacific/Auckland"])(
    "started on the day that its text names, paid by the day that it is, in %s",
    (zone) => {
      vi.stubEnv("TZ", zone);
      // Midnight UTC is still the evening of 14 January in New York, yet the due day has to stay
      // the 15th that the text names.
      const start = "2024-01-15T00:00:00.000Z";
      // Both instants are built from local time. In New York 23:59 on the 14th is already the 15th
      // in UTC; in Auckland 00:01 on the 15th is still the 14th there. Taking the UTC day would
      // fail one case in each zone.
      expect(elapsedLoanMonths(start, new Date(2024, 1, 14, 23, 59).toISOString())).toBe(0);
      expect(elapsedLoanMonths(start, new Date(2024, 1, 15, 0, 1).toISOString())).toBe(1);
      vi.unstubAllEnvs();
    },
  );
});

test("months step over the year and days stay inside the month", () => {
  expect([addMonths("2025-11", 3), addMonths("2024-01", -1)]).toEqual(["2026-02", "2023-12"]);
  expect([monthsBetween("2025-11", "2026-02"), monthsBetween("2026-02", "2025-11")]).toEqual([
    3, -3,
  ]);
  // Days are held between 1 and the month's last day, and fractions are cut off: 31 gives 29, 0
  // gives 1 and 15.7 gives 15.
  expect([31, 0, 15.7].map((day) => dateInMonth("2024-02", day))).toEqual([
    "2024-02-29",
    "2024-02-01",
    "2024-02-15",
  ]);
  expect(monthOfTimestamp("2024-03-15")).toBe("2024-03");
  expect(monthLabel("2024-03")).toBe("mars 2024");
});

describe("assets", () => {
  beforeEach(async () => {
    installLocalStorage();
    // The store lives as long as the module, so its items would otherwise carry over from one test
    // to the next.
    await wealthStore.getState().clearAll();
  });

  const add = (value: number) =>
    wealthStore.getState().addWealthItem({ label: "x", category: "savings", value, devise: "EUR" });
  const values = () => wealthStore.getState().items.map((item) => item.value);

  // The expected values list the receiving item first, since it is added last and new items go in
  // front.
  test.each([
    ["more than there is", 300, 500, [600, 0]],
    ["an overdrawn account is not raised", -200, 100, [200, -200]],
    ["nothing", 300, 0, [100, 300]],
    ["less than nothing", 300, -5, [100, 300]],
  ])("a transfer of %s", async (_name, held, amount, expected) => {
    const from = await add(held);
    const to = await add(100);
    await wealthStore.getState().transferBetweenItems(from.id, to.id, amount);
    expect(values()).toEqual(expected);
  });

  test("a field without a value leaves the stored record", async () => {
    const { id } = await add(1);
    await wealthStore.getState().updateWealthItem(id, { reconcileStartMonth: "2026-01" });
    await wealthStore.getState().updateWealthItem(id, { reconcileStartMonth: undefined });
    expect(localStorage.getItem("kvn:wealth_items")).not.toContain("reconcileStartMonth");
  });

  test("an addition that couldn't be written can be tried again without doubling it", async () => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    const full = installLocalStorage();
    full.isFull = true;
    await expect(add(5)).rejects.toThrow();
    full.isFull = false;
    await add(5);
    // An item left in memory by the failed write would make this [5, 5].
    expect(values()).toEqual([5]);
    vi.restoreAllMocks();
  });
});
