import { dayKey } from "../../../core/format/calendar";
import { amountToText, parseAmount } from "../../../core/format/parseAmount";
import { round2 } from "../balances";
import { templateAnchorMonth } from "../entries";
import type { ReconciliationEntry, RecurrenceFrequency, RecurringTemplate } from "../records";

/** An entry, or one that comes back, as typed. */
export interface EntryForm {
  label: string;
  direction: "debit" | "credit";
  amount: string;
  /** Of an entry of one month. */
  date: string;
  /** The rest is that of a recurring one. */
  frequency: RecurrenceFrequency;
  dayOfMonth: number;
  anchorMonth: number;
}

function defaultEntryDate(month: string, today = dayKey(new Date())): string {
  return today.startsWith(`${month}-`) ? today : `${month}-01`;
}

export function newEntryForm(month: string, direction: EntryForm["direction"]): EntryForm {
  const date = defaultEntryDate(month);
  return {
    label: "",
    direction,
    amount: "",
    date,
    frequency: "monthly",
    dayOfMonth: Number(date.slice(8)),
    anchorMonth: Number(month.slice(5)),
  };
}

/** As a field takes it, to the cent. */
export const formatAmountComma = (amount: number | null) =>
  amountToText(amount === null ? null : round2(amount), 2);

/** The sign is carried by the direction, never by the text. */
function amountFields(amount: number): Pick<EntryForm, "direction" | "amount"> {
  const text = formatAmountComma(Math.abs(amount));
  return { direction: amount < 0 ? "debit" : "credit", amount: text };
}

export function formOfEntry(entry: ReconciliationEntry, month: string): EntryForm {
  const { label, amount, date = defaultEntryDate(month) } = entry;
  return { ...newEntryForm(month, "debit"), label, date, ...amountFields(amount) };
}

export function formOfTemplate(template: RecurringTemplate, month: string): EntryForm {
  const form = { ...newEntryForm(month, "debit"), ...amountFields(template.amount) };
  const { label, frequency, dayOfMonth } = template;
  return {
    ...form,
    label,
    frequency,
    dayOfMonth: dayOfMonth ?? form.dayOfMonth,
    anchorMonth: templateAnchorMonth(template),
  };
}

/** Signed by the direction; null when the text isn't an amount above zero. */
export function signedAmount({ amount, direction }: EntryForm): number | null {
  const typed = parseAmount(amount);
  if (typed === null || typed <= 0) return null;
  return direction === "debit" ? -typed : typed;
}

export type EntryFault = "label" | "amount" | "date";

export function faultsOfEntry(form: EntryForm, month: string, isRecurring: boolean): EntryFault[] {
  const faults: EntryFault[] = [];
  if (form.label.trim() === "") faults.push("label");
  if (signedAmount(form) === null) faults.push("amount");
  if (!isRecurring && !form.date.startsWith(`${month}-`)) faults.push("date");
  return faults;
}

type Schedule = Pick<RecurringTemplate, "frequency" | "dayOfMonth" | "anchorMonth">;

/** What the form gives once it can be saved. */
export interface ReconcileEntryDraft {
  label: string;
  /** Signed by the direction. */
  amount: number;
  /** Of an entry of one month. */
  date: string;
  /** Of a recurring one. */
  schedule: Schedule;
}

/** Null while something is missing. */
export function draftOfForm(form: EntryForm): ReconcileEntryDraft | null {
  const { date, frequency, dayOfMonth, anchorMonth } = form;
  const label = form.label.trim();
  const amount = signedAmount(form);
  if (!label || amount === null) return null;
  // A monthly rhythm needs no month to count from.
  const schedule = { frequency, dayOfMonth, ...(frequency !== "monthly" && { anchorMonth }) };
  return { label, amount, date, schedule };
}
