import { currentMonth, dateInMonth } from "../../core/format/calendar";
import { changedFields } from "../../core/format/changedFields";
import { withPatch } from "../../core/wealth/recordLists";
import type { Liability } from "../../core/wealth/records";
import { monthsOfAccount, round2 } from "./balances";
import {
  entryOfLoan,
  entryOfTemplate,
  loanActiveInMonth,
  loanEntryId,
  templateAnchorMonth,
  templateDueInMonth,
  templateEntryId,
  templateStartMonth,
} from "./entries";
import {
  conversionTo,
  findMonthSheet,
  isMonthLocked,
  itemOf,
  type Ledger,
  nowIso,
  rechainOpenings,
} from "./ledger";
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

export function withTemplateAdded(ledger: Ledger, template: RecurringTemplate): Ledger {
  const { id, accountId } = template;
  const added = { ...ledger, templates: [...ledger.templates, template] };
  return withEntryRenewed(added, templateEntryId(id), ({ month, ...record }, current) => {
    const isConcerned = record.accountId === accountId && month >= templateStartMonth(template);
    return isConcerned && templateDueInMonth(template, month)
      ? entryOfTemplate(template, month)
      : current;
  });
}

export type TemplateChanges = Partial<Omit<RecurringTemplate, "id" | "accountId" | "createdAt">>;

/**
 * Who corrects an earlier month may have typed a rise of later: that stays. A single month that differed,
 * as with a bonus, is none: there the order had its usual amount before and has it still.
 */
function amountsToChange(
  template: RecurringTemplate,
  known: readonly { month: string; entry: ReconciliationEntry }[],
  firstMonth: string,
): ReadonlySet<number> {
  const shown = known.find(({ month }) => month === firstMonth)?.entry.amount ?? template.amount;
  const before = known.findLast(({ month }) => month < firstMonth)?.entry.amount;
  return new Set(before === template.amount ? [shown, before] : [shown]);
}

/** Changes a template, and its entries from a month on: only in what `changes` names. */
export function withTemplateChangedFrom(
  ledger: Ledger,
  firstMonth: string,
  templateId: string,
  changes: TemplateChanges,
): Ledger {
  const before = ledger.templates.find(({ id }) => id === templateId);
  if (!before) return ledger;
  const entryId = templateEntryId(templateId);
  const known = monthsOfAccount(ledger.months, before.accountId).flatMap(({ month, entries }) =>
    entries.filter(({ id }) => id === entryId).map((entry) => ({ month, entry })),
  );
  const { label, amount, dayOfMonth } = changes;
  const changedAmounts = amountsToChange(before, known, firstMonth);
  const withTyped = <Line extends { label: string; amount: number }>(line: Line): Line => ({
    ...line,
    ...(label !== undefined && { label }),
    ...(amount !== undefined && changedAmounts.has(line.amount) && { amount }),
  });
  const template = withTyped({ ...before, ...changes, amount: before.amount });
  const { accountId, frequency } = template;
  const hasNewRhythm =
    frequency !== before.frequency || templateAnchorMonth(template) !== templateAnchorMonth(before);
  const startMonth = templateStartMonth(template, known[0]?.month);
  /** One that is missing comes to what the one before it did: today's amount may be higher. */
  const missingEntry = (month: string) => {
    const entry = entryOfTemplate(template, month);
    const model = known.findLast((other) => other.month <= month) ?? known[0];
    return model ? { ...entry, label: model.entry.label, amount: model.entry.amount } : entry;
  };

  const changed = { ...ledger, templates: withPatch(ledger.templates, templateId, template) };
  return withEntryRenewed(changed, entryId, ({ month, ...record }, current) => {
    if (record.accountId !== accountId || month < firstMonth) return current;
    if (current?.pointed) {
      // The bank has booked it so. Only the one that the user sees takes the amount that he typed.
      return amount !== undefined && month === firstMonth ? { ...current, amount } : current;
    }
    if (hasNewRhythm && !templateDueInMonth(template, month)) return undefined;
    if (!current) {
      const isMissing = hasNewRhythm && month >= startMonth;
      return isMissing ? withTyped(missingEntry(month)) : undefined;
    }
    const date = dayOfMonth !== undefined && dateInMonth(month, dayOfMonth);
    return { ...withTyped(current), ...(date && { date }) };
  });
}

/** With a first month it ends there, and what was paid before stays. */
export function withoutTemplate(ledger: Ledger, templateId: string, firstMonth = ""): Ledger {
  const templates = ledger.templates.filter(({ id }) => id !== templateId);
  return withEntryRenewed(
    { ...ledger, templates },
    templateEntryId(templateId),
    ({ month }, current) => (month < firstMonth ? current : undefined),
  );
}

const isSameTerm = (loan: Liability, before: Liability) =>
  loan.startDate.slice(0, 7) === before.startDate.slice(0, 7) &&
  loan.termMonths === before.termMonths;

/**
 * Whoever gives a loan a later start has new terms from then on: what was due until then was due. On the
 * day itself too, since what is owed at a start is first repaid a month later.
 */
function isOfEarlierTerms(
  { date = "" }: ReconciliationEntry,
  { startDate }: Liability,
  before: Liability | undefined,
): boolean {
  const startDay = startDate.slice(0, 10);
  const hasLaterStart = before !== undefined && before.startDate.slice(0, 10) < startDay;
  const isBefore = hasLaterStart ? date <= startDay : date.slice(0, 7) < startDay.slice(0, 7);
  return isBefore && date.slice(0, 7) <= currentMonth();
}

/** Puts the payments of a new or changed loan right, from a month on. */
export function withLoanPayments(
  ledger: Ledger,
  loan: Liability,
  before: Liability | undefined,
  firstMonth: string,
): Ledger {
  const entryId = loanEntryId(loan.id);
  const { debitedFromAccountId: payer = "" } = loan;
  const hasNewPayer = payer !== (before?.debitedFromAccountId ?? "");
  const hasNewTerm = !before || !isSameTerm(loan, before);
  const payments = new Map(
    ledger.months.flatMap((record) =>
      record.entries
        .filter(({ id }) => id === entryId)
        .map((entry) => [record.month, { entry, record }] as const),
    ),
  );
  /** The loan was due then, and the balance was right without its payment. */
  const wasLeftOut = (month: string) =>
    before?.debitedFromAccountId !== undefined &&
    loanActiveInMonth(before, month) &&
    findMonthSheet(ledger.months, before.debitedFromAccountId, month) !== undefined &&
    !payments.has(month);

  return withEntryRenewed(ledger, entryId, (record, current) => {
    const { accountId, month } = record;
    if (month < firstMonth || current?.pointed) return current;
    const payment = payments.get(month);
    const isKept = payment !== undefined && isOfEarlierTerms(payment.entry, loan, before);
    if (hasNewPayer || hasNewTerm) {
      // One that stays from before may still change its account.
      const isDue =
        isKept || loanActiveInMonth(loan, month) || (payment !== undefined && !hasNewTerm);
      if (!isDue || wasLeftOut(month)) return undefined;
      const isElsewhere = payment !== undefined && payment.record.accountId !== payer;
      // What another account has paid isn't paid again, and a locked month takes no payment over.
      const staysThere =
        isElsewhere &&
        (!hasNewPayer ||
          payment.entry.pointed ||
          isMonthLocked(payment.record) ||
          isMonthLocked(findMonthSheet(ledger.months, payer, month)));
      if (accountId !== (staysThere ? payment.record.accountId : payer)) return undefined;
    } else if (!current) return undefined;

    const convert = conversionTo(ledger, accountId);
    const entry = entryOfLoan(loan, month, convert);
    if (!before || !payment) return entry;
    const { devise = loan.devise } = itemOf(ledger, payment.record.accountId) ?? {};
    // What the user left alone stays as it was then, an amount at its rate of then too.
    return {
      ...payment.entry,
      amount: round2(convert(payment.entry.amount, devise)),
      ...(!isKept && changedFields(entryOfLoan(before, month, convert), entry)),
    };
  });
}

/** Balances and entries were meant in the new currency; only payments of loans were computed. */
export function withPaymentsConverted(ledger: Ledger, accountId: string): Ledger {
  const convert = conversionTo(ledger, accountId);
  return ledger.liabilities.reduce(
    (changed, loan) =>
      withEntryRenewed(changed, loanEntryId(loan.id), ({ month, ...record }, current) => {
        const isConcerned = record.accountId === accountId && month >= currentMonth();
        if (!current || current.pointed || !isConcerned) return current;
        return { ...current, amount: entryOfLoan(loan, month, convert).amount };
      }),
    ledger,
  );
}

/** With a first month it ends there, and what was paid before stays. */
export function withoutLoan(ledger: Ledger, loanId: string, firstMonth = ""): Ledger {
  const liabilities = ledger.liabilities.filter(({ id }) => id !== loanId);
  return withEntryRenewed({ ...ledger, liabilities }, loanEntryId(loanId), ({ month }, current) =>
    month < firstMonth ? current : undefined,
  );
}
