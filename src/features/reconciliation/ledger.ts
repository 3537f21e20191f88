import { currentMonth, monthsBetween } from "../../core/format/calendar";
import { newId } from "../../core/format/newId";
import { reconcileAnchorMonth } from "../../core/wealth/months";
import { withPatch } from "../../core/wealth/recordLists";
import type { Liability, WealthItem } from "../../core/wealth/records";
import { i18n } from "../../i18n/i18n";
import { accountValue, chainOpenings, closingBalance, monthsOfAccount, round2 } from "./balances";
import { generateMonthEntries, resyncGeneratedEntries } from "./entries";
import type { ReconciliationEntry, ReconciliationMonth, RecurringTemplate } from "./records";

/** The months, and the accounts whose values follow them. */
export interface Ledger {
  templates: RecurringTemplate[];
  months: ReconciliationMonth[];
  items: WealthItem[];
}

export type MonthChange = (month: ReconciliationMonth) => Partial<ReconciliationMonth> | null;

/** The kind first, so that an entry's id says where it came from. */
export const newPrefixedId = (prefix: string) => `${prefix}-${newId("id")}`;

export const nowIso = () => new Date().toISOString();

function itemOf({ items }: Ledger, accountId: string): WealthItem | undefined {
  return items.find(({ id }) => id === accountId);
}

function anchorOf(ledger: Ledger, accountId: string): string | undefined {
  const item = itemOf(ledger, accountId);
  return item && reconcileAnchorMonth(item);
}

export function findMonthSheet(
  months: readonly ReconciliationMonth[],
  accountId: string,
  month: string,
): ReconciliationMonth | undefined {
  return months.find((record) => record.accountId === accountId && record.month === month);
}

export const isMonthLocked = (record: ReconciliationMonth | undefined) => Boolean(record?.lockedAt);

/**
 * Restores the chain of openings and brings the account's value after it. The very same
 * ledger when both are right.
 */
export function rechainOpenings(ledger: Ledger, accountId: string): Ledger {
  const anchorMonth = anchorOf(ledger, accountId);
  const months = chainOpenings(ledger.months, accountId, anchorMonth);
  const value = accountValue(months, accountId, currentMonth(), anchorMonth);
  const item = itemOf(ledger, accountId);
  const isValueRight = !item || value === undefined || item.value === value;
  if (isValueRight) return months === ledger.months ? ledger : { ...ledger, months };
  const items = withPatch(ledger.items, accountId, { value, updatedAt: nowIso() });
  return { ...ledger, months, items };
}

/** Changes a month that isn't locked; any other is told, or left as it is with `orElse` "leave". */
export function withMonthChanged(
  ledger: Ledger,
  accountId: string,
  month: string,
  update: MonthChange,
  orElse: "raise" | "leave" = "raise",
): Ledger {
  const record = findMonthSheet(ledger.months, accountId, month);
  if (!record || isMonthLocked(record)) {
    if (orElse === "leave") return ledger;
    throw new Error(i18n.t(`reconcile.${record ? "lockedBanner" : "monthNotOpened"}`));
  }
  const changes = update(record);
  if (!changes) return ledger;
  const changed = { ...record, ...changes, updatedAt: nowIso() };
  const months = ledger.months.map((kept) => (kept === record ? changed : kept));
  return rechainOpenings({ ...ledger, months }, accountId);
}

export type NewEntry = Pick<ReconciliationEntry, "label" | "amount" | "date">;

export function withManualEntry(
  ledger: Ledger,
  accountId: string,
  month: string,
  { label, amount, date }: NewEntry,
): Ledger {
  const entry: ReconciliationEntry = {
    id: newPrefixedId("manual"),
    label,
    amount,
    ...(date && { date }),
    pointed: false,
    source: "manual",
  };
  return withMonthChanged(ledger, accountId, month, ({ entries }) => ({
    entries: [...entries, entry],
  }));
}

export type TemplateChanges = Pick<RecurringTemplate, "label" | "amount"> &
  Partial<Pick<RecurringTemplate, "frequency" | "dayOfMonth" | "anchorMonth">>;

/**
 * Changes a template, and the label and amount of its entries from a month on; locked months
 * keep theirs. A new rhythm reaches a month when it is next brought up to date.
 */
export function withTemplateChangedFrom(
  ledger: Ledger,
  accountId: string,
  firstMonth: string,
  templateId: string,
  changes: TemplateChanges,
): Ledger {
  const entryId = `tpl:${templateId}`;
  const { label, amount } = changes;
  const months = ledger.months.map((record) => {
    const isConcerned =
      record.accountId === accountId && record.month >= firstMonth && !isMonthLocked(record);
    if (!isConcerned || !record.entries.some(({ id }) => id === entryId)) return record;
    const entries = record.entries.map((entry) =>
      entry.id === entryId ? { ...entry, label, amount } : entry,
    );
    return { ...record, entries, updatedAt: nowIso() };
  });
  const templates = ledger.templates.map((kept) =>
    kept.id === templateId ? { ...kept, ...changes } : kept,
  );
  return rechainOpenings({ ...ledger, templates, months }, accountId);
}

/** Opens a month, or brings it up to date with its templates and loans. */
export function withMonthOpened(
  ledger: Ledger,
  accountId: string,
  month: string,
  loans: readonly Liability[],
): Ledger {
  const anchorMonth = anchorOf(ledger, accountId);
  // A month asked for while its account was being deleted would come back with nothing to it.
  if (!anchorMonth || monthsBetween(anchorMonth, month) < 0) return ledger;
  const record = findMonthSheet(ledger.months, accountId, month);
  const months = record
    ? refreshed(ledger, record, loans)
    : [...ledger.months, createReconciliationMonth(ledger, accountId, month, loans)];
  return rechainOpenings(months === ledger.months ? ledger : { ...ledger, months }, accountId);
}

function refreshed(
  { months, templates }: Ledger,
  record: ReconciliationMonth,
  loans: readonly Liability[],
): ReconciliationMonth[] {
  if (isMonthLocked(record)) return months;
  const entries = resyncGeneratedEntries(record, templates, loans);
  if (entries === record.entries) return months;
  const updated = { ...record, entries, updatedAt: nowIso() };
  return months.map((kept) => (kept === record ? updated : kept));
}

function createReconciliationMonth(
  ledger: Ledger,
  accountId: string,
  month: string,
  loans: readonly Liability[],
): ReconciliationMonth {
  return {
    accountId,
    month,
    openingBalance: openingOf(ledger, accountId, month),
    entries: generateMonthEntries(accountId, month, ledger.templates, loans),
    realBankBalance: null,
    updatedAt: nowIso(),
  };
}

/**
 * The closing of the closest earlier month. Looking back before the first month starts from that
 * month's own opening: taking today's value there would add money to every later month.
 */
function openingOf(ledger: Ledger, accountId: string, month: string): number {
  const followed = monthsOfAccount(ledger.months, accountId, anchorOf(ledger, accountId));
  const earlier = followed.findLast((record) => record.month < month);
  if (earlier) return round2(closingBalance(earlier));
  const later = followed.find((record) => record.month > month);
  return later?.openingBalance ?? round2(itemOf(ledger, accountId)?.value ?? 0);
}
