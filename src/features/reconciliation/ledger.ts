import { addMonths, currentMonth } from "../../core/format/calendar";
import { newId } from "../../core/format/newId";
import type { FxRates } from "../../core/market/records";
import { convertToEur } from "../../core/reference/currencies";
import { eurToDisplay } from "../../core/valuation/displayCurrency";
import { isCashCategory } from "../../core/wealth/categories";
import { reconcileAnchorMonth } from "../../core/wealth/months";
import { withPatch } from "../../core/wealth/recordLists";
import type { Liability, WealthItem } from "../../core/wealth/records";
import { i18n } from "../../i18n/i18n";
import { accountValue, chainOpenings, closingBalance, monthsOfAccount, round2 } from "./balances";
import { type Conversion, generateMonthEntries } from "./entries";
import type { ReconciliationEntry, ReconciliationMonth, RecurringTemplate } from "./records";

/**
 * The bank accounts and what their months are made of.
 *
 * An account's value is the closing of the current month. So its months have no gaps, the due
 * ones open by themselves, and an opened month changes only by what the user does: whatever he
 * looks at, in whatever order, today's balance is the same.
 */
export interface Ledger {
  templates: RecurringTemplate[];
  months: ReconciliationMonth[];
  items: WealthItem[];
  liabilities: Liability[];
  /** For the payments of loans in another currency than their account. */
  readonly fxRates: FxRates | null;
}

export type MonthChange = (month: ReconciliationMonth) => Partial<ReconciliationMonth> | null;

/** The kind first, so that an entry's id says where it came from. */
export const newPrefixedId = (prefix: string) => `${prefix}-${newId("id")}`;

export const nowIso = () => new Date().toISOString();

export function findMonthSheet(
  months: readonly ReconciliationMonth[],
  accountId: string,
  month: string,
): ReconciliationMonth | undefined {
  return months.find((record) => record.accountId === accountId && record.month === month);
}

export const isMonthLocked = (record: ReconciliationMonth | undefined) => Boolean(record?.lockedAt);

export function itemOf({ items }: Ledger, accountId: string): WealthItem | undefined {
  return items.find(({ id }) => id === accountId);
}

/** From any currency into that of the account, at today's rate. */
export function conversionTo(ledger: Ledger, accountId: string): Conversion {
  const { fxRates } = ledger;
  const devise = itemOf(ledger, accountId)?.devise;
  return (amount, currency) =>
    !devise || currency === devise
      ? amount
      : eurToDisplay(convertToEur(amount, currency, fxRates), devise, fxRates);
}

/**
 * Restores the chain of openings and brings the account's value after it. The very same
 * ledger when both are right.
 */
export function rechainOpenings(ledger: Ledger, accountId: string): Ledger {
  const item = itemOf(ledger, accountId);
  const anchorMonth = item && reconcileAnchorMonth(item);
  const months = chainOpenings(ledger.months, accountId, anchorMonth);
  const value = accountValue(months, accountId, currentMonth(), anchorMonth);
  const isFollowed = item && isCashCategory(item.category);
  const isValueRight = !isFollowed || value === undefined || item.value === value;
  if (isValueRight) return months === ledger.months ? ledger : { ...ledger, months };
  const items = withPatch(ledger.items, accountId, { value, updatedAt: nowIso() });
  return { ...ledger, months, items };
}

function createReconciliationMonth(
  ledger: Ledger,
  item: WealthItem,
  month: string,
): ReconciliationMonth {
  // Its loans may have been debited from another account then.
  const paidElsewhere = new Set(
    ledger.months
      .filter((record) => record.month === month && record.accountId !== item.id)
      .flatMap(({ entries }) => entries.map(({ liabilityId }) => liabilityId)),
  );
  return {
    accountId: item.id,
    month,
    openingBalance: 0, // until the months are chained
    entries: generateMonthEntries(
      item.id,
      month,
      ledger.templates,
      ledger.liabilities.filter(({ id }) => !paidElsewhere.has(id)),
      conversionTo(ledger, item.id),
    ),
    realBankBalance: null,
    updatedAt: nowIso(),
  };
}

/** Until months are known, the stored balance is the one with which the current one begins. */
function firstMonth(ledger: Ledger, item: WealthItem, anchorMonth: string): ReconciliationMonth {
  const now = currentMonth();
  const created = createReconciliationMonth(ledger, item, now > anchorMonth ? now : anchorMonth);
  return { ...created, openingBalance: round2(item.value) };
}

/**
 * A month before the first known one ends with that one's opening. What it holds was in the
 * bank's balance already, and so it is ticked.
 */
function earlierMonth(
  ledger: Ledger,
  item: WealthItem,
  next: ReconciliationMonth,
): ReconciliationMonth {
  const created = createReconciliationMonth(ledger, item, addMonths(next.month, -1));
  const entries = created.entries.map((entry) => ({ ...entry, pointed: true }));
  const openingBalance = round2(next.openingBalance - closingBalance({ ...created, entries }));
  return { ...created, entries, openingBalance };
}

/**
 * Opens a month of an account, and those between it and the known ones. None is opened before
 * the start of the account, nor for one that was deleted meanwhile.
 */
export function withMonthOpened(ledger: Ledger, accountId: string, month: string): Ledger {
  const item = itemOf(ledger, accountId);
  const anchorMonth = item && reconcileAnchorMonth(item);
  if (!item || !anchorMonth || month < anchorMonth) return ledger;

  const known = monthsOfAccount(ledger.months, accountId, anchorMonth);
  const first = known[0] ?? firstMonth(ledger, item, anchorMonth);
  const opened = known.length === 0 ? [first] : [];
  for (let earliest = first; earliest.month > month; ) {
    earliest = earlierMonth(ledger, item, earliest);
    opened.push(earliest);
  }
  const isKnown = new Set(known.map((record) => record.month));
  const lastKnown = known.at(-1)?.month ?? first.month;
  const end = month > lastKnown ? month : lastKnown;
  for (let next = addMonths(first.month, 1); next <= end; next = addMonths(next, 1)) {
    if (!isKnown.has(next)) opened.push(createReconciliationMonth(ledger, item, next));
  }
  if (opened.length === 0) return ledger;
  return rechainOpenings({ ...ledger, months: [...ledger.months, ...opened] }, accountId);
}

/** Every bank account with its months up to the current one, and worth what they say. */
export function withDueMonthsOpened(ledger: Ledger): Ledger {
  return ledger.items
    .filter(({ category }) => isCashCategory(category))
    .reduce(
      (opened, { id }) => rechainOpenings(withMonthOpened(opened, id, currentMonth()), id),
      ledger,
    );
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
    const reason = i18n.t(`reconcile.${record ? "lockedBanner" : "monthNotOpened"}`);
    throw new Error([itemOf(ledger, accountId)?.label, reason].filter(Boolean).join(" — "));
  }
  const changes = update(record);
  if (!changes) return ledger;
  const changed = { ...record, ...changes, updatedAt: nowIso() };
  const months = ledger.months.map((kept) => (kept === record ? changed : kept));
  return rechainOpenings({ ...ledger, months }, accountId);
}

export type NewEntry = Pick<
  ReconciliationEntry,
  "label" | "amount" | "date" | "transferId" | "otherItemId"
>;

export function withManualEntry(
  ledger: Ledger,
  accountId: string,
  month: string,
  { amount, date, ...fields }: NewEntry,
): Ledger {
  const entry: ReconciliationEntry = {
    id: newPrefixedId("manual"),
    ...fields,
    amount: round2(amount),
    ...(date && { date }),
    pointed: false,
    source: "manual",
  };
  return withMonthChanged(ledger, accountId, month, ({ entries }) => ({
    entries: [...entries, entry],
  }));
}

/** Where an entry stands. */
interface EntryPlace {
  accountId: string;
  month: string;
  entryId: string;
}

function withEntryReplaced(
  ledger: Ledger,
  { accountId, month, entryId }: EntryPlace,
  replace: (entry: ReconciliationEntry) => ReconciliationEntry[],
): Ledger {
  return withMonthChanged(ledger, accountId, month, ({ entries }) => ({
    entries: entries.flatMap((entry) => (entry.id === entryId ? replace(entry) : entry)),
  }));
}

export function withoutEntry(ledger: Ledger, place: EntryPlace): Ledger {
  return withEntryReplaced(ledger, place, () => []);
}

/** With the other side of a transfer, as money that leaves one place arrives in another. */
export function withEntryChanged(
  ledger: Ledger,
  place: EntryPlace,
  changes: Partial<ReconciliationEntry>,
): Ledger {
  const { accountId, month, entryId } = place;
  const before = findMonthSheet(ledger.months, accountId, month)?.entries.find(
    ({ id }) => id === entryId,
  );
  const changed = withEntryReplaced(ledger, place, (entry) => [{ ...entry, ...changes }]);
  return before ? withOtherSide(changed, before, { ...before, ...changes }) : changed;
}

/** The item on the other side of a transfer, and its entry there when it has one. */
export function otherSideOf(
  { months, items }: Pick<Ledger, "months" | "items">,
  { id, transferId, otherItemId }: ReconciliationEntry,
): { item: WealthItem; place?: EntryPlace } | undefined {
  for (const { accountId, month, entries } of transferId ? months : []) {
    const other = entries.find((each) => each.transferId === transferId && each.id !== id);
    const item = other && items.find((each) => each.id === accountId);
    if (item) return { item, place: { accountId, month, entryId: other.id } };
  }
  const item = items.find((each) => each.id === otherItemId);
  return item && { item };
}

/** Brings the other side of a transfer after the one that was changed, or deleted. */
export function withOtherSide(
  ledger: Ledger,
  before: ReconciliationEntry,
  after: ReconciliationEntry | undefined,
): Ledger {
  const other = otherSideOf(ledger, before);
  if (!other) return ledger;
  const { item, place } = other;
  const isMoved = after?.amount !== before.amount;
  if (!isMoved && after?.date === before.date) return ledger;
  const changed = place
    ? withEntryReplaced(ledger, place, (entry) => {
        if (!after) return [];
        const { date = entry.date } = after;
        const amount = isMoved ? -after.amount : entry.amount;
        return [{ ...entry, amount, ...(date && { date }) }];
      })
    : ledger;
  const hasItsMonths = place && isCashCategory(item.category);
  const gained = before.amount - (after?.amount ?? 0);
  return hasItsMonths ? changed : withValueAdded(changed, item.id, gained);
}

/** Raises what an item is worth: a bank account by what it had at the start of its months. */
export function withValueAdded(ledger: Ledger, itemId: string, amount: number): Ledger {
  const item = itemOf(ledger, itemId);
  if (!item || amount === 0) return ledger;
  const [first] = isCashCategory(item.category)
    ? monthsOfAccount(ledger.months, itemId, reconcileAnchorMonth(item))
    : [];
  if (!first) {
    const changes = { value: round2(item.value + amount), updatedAt: nowIso() };
    return { ...ledger, items: withPatch(ledger.items, itemId, changes) };
  }
  const openingBalance = round2(first.openingBalance + amount);
  const months = ledger.months.map((record) =>
    record === first ? { ...record, openingBalance } : record,
  );
  return rechainOpenings({ ...ledger, months }, itemId);
}
