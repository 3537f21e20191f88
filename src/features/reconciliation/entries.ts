import { dateInMonth, monthOfTimestamp, monthsBetween } from "../../core/format/calendar";
import { loanMonthlyPayment } from "../../core/wealth/loans";
import { FREQUENCY_STEP_MONTHS } from "../../core/wealth/months";
import type { Liability, WealthCategory } from "../../core/wealth/records";
import { round2 } from "./balances";
import type { ReconciliationEntry, RecurringTemplate } from "./records";

export { FREQUENCY_STEP_MONTHS as RECURRENCE_STEPS };

const isMonthNumber = (value: number | undefined): value is number =>
  value !== undefined && value >= 1 && value <= 12;

export function templateAnchorMonth({ anchorMonth, createdAt }: RecurringTemplate): number {
  if (isMonthNumber(anchorMonth)) return anchorMonth;
  const month = Number(monthOfTimestamp(createdAt).slice(5, 7));
  return isMonthNumber(month) ? month : 1;
}

/**
 * The first month that has its entries. A template may be stored without it, and it may lie before the
 * day on which the template was typed: then the first month that has one says so.
 */
export function templateStartMonth(
  { startMonth, createdAt }: RecurringTemplate,
  firstKnown?: string,
): string {
  const typedIn = monthOfTimestamp(createdAt);
  return startMonth ?? (firstKnown && firstKnown < typedIn ? firstKnown : typedIn);
}

/** Only the month of the year counts: a template is due in months before its creation too. */
export function templateDueInMonth(template: RecurringTemplate, month: string): boolean {
  const step = FREQUENCY_STEP_MONTHS[template.frequency] ?? 1;
  return (Number(month.slice(5, 7)) - templateAnchorMonth(template)) % step === 0;
}

export function loanActiveInMonth({ startDate, termMonths }: Liability, month: string): boolean {
  const passed = monthsBetween(startDate.slice(0, 7), month);
  return passed >= 0 && passed < termMonths;
}

export const templateEntryId = (templateId: string) => `tpl:${templateId}`;
export const loanEntryId = (loanId: string) => `loan:${loanId}`;

export function entryOfTemplate(template: RecurringTemplate, month: string): ReconciliationEntry {
  const { id, label, amount, dayOfMonth } = template;
  return {
    id: templateEntryId(id),
    label,
    amount,
    pointed: false,
    source: "template",
    templateId: id,
    ...(dayOfMonth !== undefined && { date: dateInMonth(month, dayOfMonth) }),
  };
}

/** What leaves an account each month: money, and so to the cent. */
export function loanPaymentOfLine(loan: Liability): number {
  return round2(loanMonthlyPayment(loan));
}

/** From the currency that it names into the account's. */
export type Conversion = (amount: number, currency: string) => number;

export function entryOfLoan(
  loan: Liability,
  month: string,
  convert: Conversion,
): ReconciliationEntry {
  const day = loan.dayOfMonth ?? Number(loan.startDate.slice(8, 10));
  const payment = round2(convert(loanPaymentOfLine(loan), loan.devise));
  return {
    id: loanEntryId(loan.id),
    label: loan.label,
    amount: payment === 0 ? 0 : -payment,
    pointed: false,
    source: "loan",
    liabilityId: loan.id,
    ...(day >= 1 && { date: dateInMonth(month, day) }),
  };
}

/** What the templates and the loans debited from the account bring into a month. */
export function generateMonthEntries(
  accountId: string,
  month: string,
  templates: readonly RecurringTemplate[],
  loans: readonly Liability[],
  convert: Conversion = (amount) => amount,
): ReconciliationEntry[] {
  return [
    ...templates
      .filter((template) => template.accountId === accountId && templateDueInMonth(template, month))
      .map((template) => entryOfTemplate(template, month)),
    ...loans
      .filter((loan) => loan.debitedFromAccountId === accountId && loanActiveInMonth(loan, month))
      .map((loan) => entryOfLoan(loan, month, convert)),
  ];
}

/** The bank's view of a new entry: money mostly leaves an account and first comes into savings. */
export function defaultEntrySign(
  balance: number | null,
  category: WealthCategory,
): "debit" | "credit" {
  return category === "checking" || balance ? "debit" : "credit";
}

export function savingsWouldGoNegative(
  category: WealthCategory,
  balance: number,
  amount: number,
): boolean {
  return category === "savings" && round2(balance + amount) < 0;
}

/** Entries without a date first. */
export function sortEntriesByDate(entries: readonly ReconciliationEntry[]): ReconciliationEntry[] {
  return entries.toSorted((a, b) => {
    const [dayA, dayB] = [a.date ?? "", b.date ?? ""];
    return dayA < dayB ? -1 : Number(dayA > dayB);
  });
}
