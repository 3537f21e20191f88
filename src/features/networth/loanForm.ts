/*
 * Holds the values of a loan being edited and converts them to and from a stored Liability. A form
 * begins with newLoanForm or loanFormOf, canSaveLoan judges it, and liabilityOf or
 * liabilityPatchOf builds the fields to store. The form keeps both the insurance and the total
 * payment whatever the mode; loanTermsOf picks one of them, so a record never gets both.
 */
import { amountToText, parseAmount } from "../../core/format/parseAmount";
import type { LoanTerms } from "../../core/wealth/loans";
import type { Liability, LiabilityType } from "../../core/wealth/records";

export interface LoanForm {
  label: string;
  type: LiabilityType;
  principal: number;
  annualRatePct: number;
  termMonths: number;
  /** Whether the user knows the insurance or the whole monthly payment. */
  mode: "insurance" | "payment";
  insuranceMonthly: number;
  totalMonthlyText: string;
  /** "YYYY-MM-DD", empty while the field is. */
  startDay: string;
  dayOfMonth: number;
  devise: string;
  ownerId: string | undefined;
  debitedFromAccountId: string | undefined;
}

/**
 * Cuts the day out of the text: "2026-03-05" gives "05", so 5. Empty text gives 0, which becomes
 * 1.
 */
const dayOfMonthOf = (day: string) => Number(day.slice(8, 10)) || 1;

export function newLoanForm(
  label: string,
  today: string,
  defaults: Pick<LoanForm, "devise" | "ownerId" | "debitedFromAccountId">,
): LoanForm {
  return {
    label,
    type: "mortgage",
    principal: 200_000,
    annualRatePct: 3,
    termMonths: 300,
    mode: "insurance",
    insuranceMonthly: 0,
    totalMonthlyText: "",
    startDay: today,
    dayOfMonth: dayOfMonthOf(today),
    ...defaults,
  };
}

export function loanFormOf(liability: Liability): LoanForm {
  const { monthlyPaymentOverride, insuranceMonthly, startDate, dayOfMonth } = liability;
  // Cut as text, without a Date, so the user's time zone can't shift the day.
  const startDay = startDate.slice(0, 10);
  // The mode isn't stored: it follows from whether the record has a payment override. A payment
  // day that is missing or 0 is taken from the start.
  return {
    label: liability.label,
    type: liability.type,
    principal: liability.principal,
    annualRatePct: liability.annualRatePct,
    termMonths: liability.termMonths,
    mode: monthlyPaymentOverride === undefined ? "insurance" : "payment",
    insuranceMonthly: insuranceMonthly ?? 0,
    totalMonthlyText: amountToText(monthlyPaymentOverride),
    startDay,
    dayOfMonth: dayOfMonth || dayOfMonthOf(startDay),
    devise: liability.devise,
    ownerId: liability.ownerId,
    debitedFromAccountId: liability.debitedFromAccountId,
  };
}

/** Payments fall on the day of the start, unless the user has chosen another. */
export function withStartDay(form: LoanForm, startDay: string): LoanForm {
  // Whether the user chose a day is not recorded but inferred: equal days count as following. With
  // start and payment on the 5th, a new start on the 12th moves the payment to 12.
  const followsStart = form.dayOfMonth === dayOfMonthOf(form.startDay);
  const dayOfMonth = startDay && followsStart ? dayOfMonthOf(startDay) : form.dayOfMonth;
  return { ...form, startDay, dayOfMonth };
}

export function loanTermsOf(form: LoanForm): LoanTerms {
  const { principal, annualRatePct, termMonths, insuranceMonthly } = form;
  const totalMonthly = form.mode === "payment" ? parseAmount(form.totalMonthlyText) : null;
  // In payment mode "1 000,50" gives an override of 1000.5. A total that is empty, unreadable or
  // not above zero falls back to the insurance amount.
  return totalMonthly !== null && totalMonthly > 0
    ? { principal, annualRatePct, termMonths, monthlyPaymentOverride: totalMonthly }
    : { principal, annualRatePct, termMonths, insuranceMonthly };
}

/** They count from the first day: whoever means them from today on would see a wrong debt. */
export function hasNewTerms(form: LoanForm, stored: Liability): boolean {
  // Changes to the insurance, the payment or the start day don't count here.
  return (["principal", "annualRatePct", "termMonths"] as const).some(
    (term) => form[term] !== stored[term],
  );
}

export function canSaveLoan(form: LoanForm): boolean {
  const { mode, totalMonthlyText, startDay } = form;
  const isTotalReadable =
    mode === "insurance" || !totalMonthlyText.trim() || parseAmount(totalMonthlyText) !== null;
  // Unreadable numbers arrive as NaN, and these comparisons are false for NaN, so they need no
  // test of their own. An empty total is allowed, as loanTermsOf then uses the insurance.
  return (
    form.label.trim() !== "" &&
    form.principal > 0 &&
    form.annualRatePct >= 0 &&
    form.termMonths > 0 &&
    isTotalReadable &&
    !Number.isNaN(Date.parse(startDay))
  );
}

type LiabilityFields = Omit<Liability, "id" | "createdAt">;

/** Fields without a value are left out. */
export function liabilityOf(form: LoanForm): LiabilityFields {
  const { principal, annualRatePct, termMonths, ownerId, debitedFromAccountId } = form;
  // With a payment override the terms carry no insurance, so it defaults to 0 and is left out
  // below.
  const { monthlyPaymentOverride, insuranceMonthly = 0 } = loanTermsOf(form);
  return {
    label: form.label.trim(),
    type: form.type,
    principal,
    annualRatePct,
    termMonths,
    startDate: `${form.startDay}T00:00:00.000Z`,
    dayOfMonth: form.dayOfMonth,
    devise: form.devise,
    ...(ownerId && { ownerId }),
    ...(monthlyPaymentOverride !== undefined && { monthlyPaymentOverride }),
    ...(insuranceMonthly > 0 && { insuranceMonthly }),
    ...(debitedFromAccountId && { debitedFromAccountId }),
  };
}

/** What an edited loan no longer has must leave the stored record. */
export function liabilityPatchOf(form: LoanForm) {
  // The order matters: the undefined keys come first and liabilityOf overwrites those that have a
  // value. Switching from a payment to an insurance of 20 yields insuranceMonthly 20 and
  // monthlyPaymentOverride undefined. Spread the other way round, all four would be cleared.
  return {
    ownerId: undefined,
    monthlyPaymentOverride: undefined,
    insuranceMonthly: undefined,
    debitedFromAccountId: undefined,
    ...liabilityOf(form),
  };
}
