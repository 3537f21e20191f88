import { withPatch } from "../../core/wealth/recordLists";
import type { Liability } from "../../core/wealth/records";
import {
  entryOfLoan,
  entryOfTemplate,
  loanActiveInMonth,
  loanEntryId,
  loanPaymentOfLine,
  templateDueInMonth,
  templateEntryId,
} from "./entries";
import { conversionTo, isMonthLocked, type Ledger, nowIso, rechainOpenings } from "./ledger";
import type { ReconciliationEntry, ReconciliationMonth, RecurringTemplate } from "./records";

/*
 * What a recurring entry or a loan brings into the months that are open already, at once when
 * the user changes it. Locked months keep what they hold.
 */

type Entry = ReconciliationEntry | undefined;

/** Generated entries stand before the user's own. */
function withEntry(entries: ReconciliationEntry[], id: string, renewed: Entry) {
  const place = entries.findIndex((entry) => entry.id === id);
  const firstOwn = entries.findIndex(({ source }) => source === "manual");
  const newPlace = firstOwn < 0 ? entries.length : firstOwn;
  return entries.toSpliced(
    place < 0 ? newPlace : place,
    place < 0 ? 0 : 1,
    ...(renewed ? [renewed] : []),
  );
}

/** Lets `renew` decide about the entry with that id in each open month. */
function withEntryRenewed(
  ledger: Ledger,
  id: string,
  renew: (record: ReconciliationMonth, current: Entry) => Entry,
): Ledger {
  const accountIds = new Set<string>();
  const months = ledger.months.map((record) => {
    const current = record.entries.find((entry) => entry.id === id);
    const renewed = isMonthLocked(record) ? current : renew(record, current);
    if (renewed === current) return record;
    accountIds.add(record.accountId);
    return { ...record, entries: withEntry(record.entries, id, renewed), updatedAt: nowIso() };
  });
  if (accountIds.size === 0) return ledger;
  return [...accountIds].reduce(rechainOpenings, { ...ledger, months });
}

export function withTemplateAdded(
  ledger: Ledger,
  template: RecurringTemplate,
  firstMonth: string,
): Ledger {
  const { id, accountId } = template;
  const added = { ...ledger, templates: [...ledger.templates, template] };
  return withEntryRenewed(added, templateEntryId(id), ({ month, ...record }, current) => {
    const isConcerned = record.accountId === accountId && month >= firstMonth;
    return isConcerned && templateDueInMonth(template, month)
      ? entryOfTemplate(template, month)
      : current;
  });
}

export type TemplateChanges = Partial<Omit<RecurringTemplate, "id" | "accountId" | "createdAt">>;

/** Changes a template, and its entries from a month on. */
export function withTemplateChangedFrom(
  ledger: Ledger,
  firstMonth: string,
  templateId: string,
  changes: TemplateChanges,
): Ledger {
  const before = ledger.templates.find(({ id }) => id === templateId);
  if (!before) return ledger;
  const template = { ...before, ...changes };
  const { accountId, label, amount } = template;
  const isRetyped = label !== before.label || amount !== before.amount;
  const changed = { ...ledger, templates: withPatch(ledger.templates, templateId, changes) };
  return withEntryRenewed(changed, templateEntryId(templateId), ({ month, ...record }, current) => {
    if (record.accountId !== accountId || month < firstMonth) return current;
    if (current?.pointed) {
      // The bank has booked it so. Only the one that the user sees takes what he has just typed.
      return isRetyped && month === firstMonth ? { ...current, label, amount } : current;
    }
    return templateDueInMonth(template, month) ? entryOfTemplate(template, month) : undefined;
  });
}

export function withoutTemplate(ledger: Ledger, templateId: string): Ledger {
  const templates = ledger.templates.filter(({ id }) => id !== templateId);
  return withEntryRenewed({ ...ledger, templates }, templateEntryId(templateId), () => undefined);
}

/** Puts the payments of a new or changed loan right, from a month on. */
export function withLoanPayments(
  ledger: Ledger,
  loan: Liability,
  before: Liability | undefined,
  firstMonth: string,
): Ledger {
  const entryId = loanEntryId(loan.id);
  const isPaymentSame =
    before?.devise === loan.devise && loanPaymentOfLine(before) === loanPaymentOfLine(loan);
  // A payment that another account has made isn't made again.
  const isPaidElsewhere = ({ accountId, month }: ReconciliationMonth) =>
    ledger.months.some(
      (other) =>
        other.month === month &&
        other.accountId !== accountId &&
        other.entries.some(({ id, pointed }) => id === entryId && (pointed || other.lockedAt)),
    );
  return withEntryRenewed(ledger, entryId, (record, current) => {
    const { accountId, month } = record;
    if (month < firstMonth) return current;
    if (current?.pointed) {
      return current.label === loan.label ? current : { ...current, label: loan.label };
    }
    const isDue = loan.debitedFromAccountId === accountId && loanActiveInMonth(loan, month);
    if (!isDue || isPaidElsewhere(record)) return undefined;
    const entry = entryOfLoan(loan, month, conversionTo(ledger, accountId));
    // Once converted, a payment keeps its amount whatever the exchange rate does.
    return current && isPaymentSame ? { ...entry, amount: current.amount } : entry;
  });
}

export function withoutLoan(ledger: Ledger, loanId: string): Ledger {
  const liabilities = ledger.liabilities.filter(({ id }) => id !== loanId);
  return withEntryRenewed({ ...ledger, liabilities }, loanEntryId(loanId), () => undefined);
}
