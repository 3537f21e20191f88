import { dateInMonth, dayKey, monthsBetween } from "../format/calendar";
import type { Liability } from "./records";

/** A loan with a constant rate and monthly payments. Nothing here is rounded. */
export interface LoanTerms {
  principal: number;
  annualRatePct: number;
  termMonths: number;
  insuranceMonthly?: number | undefined;
  monthlyPaymentOverride?: number | undefined;
}

function isValidLoan({ principal, annualRatePct, termMonths }: LoanTerms): boolean {
  const areNumbers = [principal, annualRatePct, termMonths].every(Number.isFinite);
  return areNumbers && principal > 0 && annualRatePct >= 0 && termMonths > 0;
}

function paymentOverride({ monthlyPaymentOverride }: LoanTerms): number | undefined {
  const isUsable = Number.isFinite(monthlyPaymentOverride) && (monthlyPaymentOverride ?? 0) > 0;
  return isUsable ? monthlyPaymentOverride : undefined;
}

const monthlyRate = ({ annualRatePct }: LoanTerms) => annualRatePct / 100 / 12;

/** Interest and capital of one month, without insurance. */
function loanAnnuity(terms: LoanTerms): number {
  if (!isValidLoan(terms)) return 0;
  const { principal, termMonths } = terms;
  const rate = monthlyRate(terms);
  return rate === 0 ? principal / termMonths : (principal * rate) / (1 - (1 + rate) ** -termMonths);
}

export function loanMonthlyPayment(terms: LoanTerms): number {
  const annuity = loanAnnuity(terms);
  if (annuity === 0) return 0;
  return paymentOverride(terms) ?? annuity + Math.max(0, terms.insuranceMonthly ?? 0);
}

export function loanMonthlyInsurance(terms: LoanTerms): number {
  if (!isValidLoan(terms)) return 0;
  const override = paymentOverride(terms);
  const insurance = override === undefined ? terms.insuranceMonthly : override - loanAnnuity(terms);
  return Math.max(0, insurance ?? 0);
}

export function loanTotalInterest(terms: LoanTerms): number {
  return isValidLoan(terms) ? loanAnnuity(terms) * terms.termMonths - terms.principal : 0;
}

function loanTotalInsurance(terms: LoanTerms): number {
  return isValidLoan(terms) ? loanMonthlyInsurance(terms) * terms.termMonths : 0;
}

export function loanTotalCost(terms: LoanTerms): number {
  return loanTotalInterest(terms) + loanTotalInsurance(terms);
}

/** A payment above the annuity doesn't repay faster: the rest is insurance. */
export function remainingPrincipalAfter(terms: LoanTerms, paidMonths: number): number {
  if (!isValidLoan(terms)) return 0;
  const { principal, termMonths } = terms;
  if (paidMonths <= 0) return principal;
  if (paidMonths >= termMonths) return 0;
  const rate = monthlyRate(terms);
  if (rate === 0) return principal * (1 - paidMonths / termMonths);
  const growth = (1 + rate) ** paidMonths;
  const remaining = principal * growth - (loanAnnuity(terms) * (growth - 1)) / rate;
  return Math.min(Math.max(0, remaining), principal);
}

/** The day that the text names: a stored start is midnight UTC, still the day before in America. */
function startDayOf(start: string): string {
  return /^\d{4}-\d{2}-\d{2}/.exec(start)?.[0] ?? dayKey(new Date(start));
}

/** Where the user is: late in the evening in UTC, the day of a payment may already have begun. */
function dayOf(at: string | Date): string {
  const isPlainDay = typeof at === "string" && /^\d{4}-\d{2}-\d{2}$/.test(at);
  return isPlainDay ? at : dayKey(new Date(at));
}

/** Whole payments made: one counts once its day of the month is reached. */
export function elapsedLoanMonths(start: string, at: string | Date): number {
  if (Number.isNaN(Date.parse(start)) || Number.isNaN(new Date(at).getTime())) return 0;
  const startDay = startDayOf(start);
  const atDay = dayOf(at);
  if (atDay <= startDay) return 0;
  const months = monthsBetween(startDay.slice(0, 7), atDay.slice(0, 7));
  // A loan of the 31st is due on the last day of a shorter month.
  const dueDay = dateInMonth(atDay.slice(0, 7), Number(startDay.slice(8)));
  return Math.max(0, atDay < dueDay ? months - 1 : months);
}

export function remainingPrincipalAt(terms: LoanTerms, start: string, at: string | Date): number {
  return remainingPrincipalAfter(terms, elapsedLoanMonths(start, at));
}

export function liabilityRemainingAt(liability: Liability, at: string | Date): number {
  return remainingPrincipalAt(liability, liability.startDate, at);
}
