/*
 * Checks the loan form's conversions to and from a record, how the payment day follows the start
 * day, and which forms can be saved. The tests build on one proposed loan and change only the
 * fields they are about.
 */
import { describe, expect, test } from "vitest";
import type { Liability } from "../../core/wealth/records";
import {
  canSaveLoan,
  type LoanForm,
  liabilityOf,
  liabilityPatchOf,
  loanFormOf,
  newLoanForm,
  withStartDay,
} from "./loanForm";

/**
 * Starts on 2026-03-05, so the proposed payment day is 5.
 */
const form = (fields: Partial<LoanForm> = {}): LoanForm => ({
  ...newLoanForm("Prêt", "2026-03-05", {
    devise: "EUR",
    ownerId: undefined,
    debitedFromAccountId: undefined,
  }),
  ...fields,
});

test("a loan that went from a known payment to an insurance loses the payment", () => {
  const stored: Liability = {
    id: "l",
    createdAt: "",
    ...liabilityOf(form({ mode: "payment", totalMonthlyText: "1 000,50" })),
    debitedFromAccountId: "wi-1",
  };
  expect(stored).toMatchObject({
    monthlyPaymentOverride: 1000.5,
    startDate: "2026-03-05T00:00:00.000Z",
  });
  const edited = loanFormOf(stored);
  expect(edited.mode).toBe("payment");
  const patch = liabilityPatchOf({
    ...edited,
    mode: "insurance",
    insuranceMonthly: 20,
    debitedFromAccountId: undefined,
  });
  expect(patch).toMatchObject({ insuranceMonthly: 20 });
  // `toHaveProperty` also requires the key to exist. That matters here: a key that is present with
  // undefined clears the stored field, while an absent one would leave it.
  expect(patch).toHaveProperty("monthlyPaymentOverride", undefined);
  expect(patch).toHaveProperty("debitedFromAccountId", undefined);
});

test("payments follow the start day until the user chooses another", () => {
  expect(withStartDay(form(), "2026-03-12").dayOfMonth).toBe(12);
  // Day 1 differs from the start's day 5, so it counts as the user's own choice and stays.
  expect(withStartDay(form({ dayOfMonth: 1 }), "2026-03-12").dayOfMonth).toBe(1);
  // An emptied start gives no day to follow, so 5 is kept.
  expect(withStartDay(form(), "").dayOfMonth).toBe(5);
});

describe("a loan can be saved", () => {
  test.each<[string, Partial<LoanForm>, boolean]>([
    ["as it is proposed", {}, true],
    ["not without a name", { label: " " }, false],
    ["not without a start", { startDay: "" }, false],
    ["not with an amount that can't be read", { principal: Number.NaN }, false],
    ["not with a rate that can't be read", { annualRatePct: Number.NaN }, false],
    ["not with a payment that can't be read", { mode: "payment", totalMonthlyText: "12e" }, false],
  ])("%s", (_name, fields, expected) => {
    expect(canSaveLoan(form(fields))).toBe(expected);
  });
});
