/*
 * Holds the templates of repeating lines and the monthly sheets of the accounts in one stored
 * document. Actions that may reach beyond it pass a function to `changeLedger`, which joins this
 * document with the wealth items, the liabilities and the exchange rates, runs the function on the
 * result and writes back the parts that changed. Locking a month and clearing an account concern
 * this document alone and go through its own `change`. On load, records that fail their check are
 * kept aside in `unreadable`, and each save puts them back so that they aren't lost.
 */
import { currentMonth } from "../../core/format/calendar";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { changeTogether, changingAll } from "../../core/storage/changeTogether";
import { createDocumentStore, type DocumentStore } from "../../core/storage/documentStore";
import { hasFields, readRecords } from "../../core/storage/storedRecords";
import { isRecord } from "../../core/storage/storedValues";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import { wealthStore } from "../../core/wealth/wealthStore";
import { round2 } from "./balances";
import {
  type TemplateChanges,
  withoutTemplate,
  withTemplateAdded,
  withTemplateChangedFrom,
} from "./generated";
import {
  findMonthSheet,
  isMonthLocked,
  type Ledger,
  type MonthChange,
  type NewEntry,
  newPrefixedId,
  nowIso,
  otherSideOf,
  withDueMonthsOpened,
  withEntryChanged,
  withManualEntry,
  withMonthChanged,
  withMonthOpened,
} from "./ledger";
import type {
  ReconciliationData,
  ReconciliationEntry,
  ReconciliationMonth,
  RecurringTemplate,
} from "./records";

interface ReconciliationActions {
  /** Opens a month, which changes no balance of today. */
  ensureMonth: (accountId: string, month: string) => Promise<void>;
  /**
   * Opens nothing: a month without a sheet gives undefined.
   */
  getMonth: (accountId: string, month: string) => ReconciliationMonth | undefined;
  addTemplate: (
    template: Omit<RecurringTemplate, "id" | "createdAt" | "startMonth">,
    /** Without it the current one. */
    startMonth?: string,
  ) => Promise<RecurringTemplate>;
  /** The change counts from the current month on. */
  updateTemplate: (id: string, changes: TemplateChanges) => Promise<void>;
  /** Its entries leave all months but the locked ones, or those from a month on. */
  deleteTemplate: (id: string, firstMonth?: string) => Promise<void>;
  templatesForAccount: (accountId: string) => RecurringTemplate[];
  /** Both entry actions raise when the month is locked or was never opened. */
  addManualEntry: (accountId: string, month: string, entry: NewEntry) => Promise<void>;
  /** The other side of a transfer follows. */
  updateEntry: (
    accountId: string,
    month: string,
    entryId: string,
    changes: Partial<ReconciliationEntry>,
  ) => Promise<void>;
  /** Changes a template, and its entries from a month on: the past stays as it is. */
  setRecurringFrom: (
    firstMonth: string,
    templateId: string,
    changes: TemplateChanges,
  ) => Promise<void>;
  togglePointed: (accountId: string, month: string, entryId: string) => Promise<void>;
  /**
   * Null takes the balance back to not entered.
   */
  setRealBankBalance: (accountId: string, month: string, balance: number | null) => Promise<void>;
  setOpeningBalance: (accountId: string, month: string, balance: number) => Promise<void>;
  setAllPointed: (accountId: string, month: string, pointed: boolean) => Promise<void>;
  setMonthLocked: (accountId: string, month: string, isLocked: boolean) => Promise<void>;
  clearAccount: (accountId: string) => Promise<void>;
}

/**
 * Changes the months, what they are made of and the accounts whose values follow them, in one
 * write. The due months are opened first. An update that answers with the ledger it was given
 * changes nothing.
 */
export async function changeLedger(update: (ledger: Ledger) => Ledger): Promise<void> {
  await changeTogether([
    changingAll(
      [reconciliationStore.document, wealthStore.document, liabilitiesStore.document],
      ({ templates, months }, { items }, { liabilities }) => {
        // The rates are input for the update: their store isn't among the documents above, so
        // nothing writes them here.
        const { fxRates } = portfolioStore.getState();
        const ledger = { templates, months, items, liabilities, fxRates };
        // The results below are compared with the arrays as they were read, not with the ledger
        // that `update` receives. Months that were opened here are therefore saved even when
        // `update` changes nothing.
        const changed = update(withDueMonthsOpened(ledger));
        // Compared by reference, so an update has to build new arrays for what it changes: an
        // entry altered in place would go unnoticed and unsaved. Templates and months share a
        // document, so a change of either one writes both.
        const isSame = changed.templates === templates && changed.months === months;
        // In the order of the documents above, with null for one that stays as it is. Pointing an
        // entry, for instance, gives new months but the same items and liabilities, so the answer
        // is the first part and two nulls.
        return [
          isSame ? null : { templates: changed.templates, months: changed.months },
          changed.items === items ? null : { items: changed.items },
          changed.liabilities === liabilities ? null : { liabilities: changed.liabilities },
        ];
      },
    ),
  ]);
}

/** Earlier templates don't name their rhythm. */
const withDefaultFrequency = (template: RecurringTemplate): RecurringTemplate => ({
  ...template,
  frequency: template.frequency ?? "monthly",
});

/** Templates are also stored as they were typed, with fractions of a cent, which no bank books. */
const inCents = <Line extends { amount: number }>(line: Line): Line => ({
  ...line,
  amount: round2(line.amount),
});

/**
 * A missing frequency is no reason to refuse a template: `withDefaultFrequency` fills it in
 * afterwards.
 */
const isTemplate = hasFields<RecurringTemplate>({
  id: "text",
  accountId: "text",
  label: "text",
  amount: "amount",
});
const hasAmount = hasFields<ReconciliationEntry>({ amount: "amount" });
/**
 * A month passes or fails as a whole: "2024-09" is accepted, while "2024-9" and "2024-13" are not,
 * and one bad entry sets aside the entire sheet.
 */
const isMonth = hasFields<ReconciliationMonth>({
  accountId: "text",
  // The months between two are counted out: one that is none would never be reached.
  month: (month) => typeof month === "string" && /^\d{4}-(0[1-9]|1[0-2])$/.test(month),
  openingBalance: "amount",
  // One line without an amount leaves the balance of the month unknown.
  entries: (entries) => Array.isArray(entries) && entries.every(hasAmount),
});

export const reconciliationStore: DocumentStore<ReconciliationData, ReconciliationActions> =
  createDocumentStore<ReconciliationData, ReconciliationActions>({
    key: "reconciliation",
    name: "reconciliationStore",
    empty: () => ({ templates: [], months: [], unreadable: { templates: [], months: [] } }),
    // A stored value that isn't a record counts as an empty one. Defaults and rounding come after
    // the checks, so they run on accepted records and leave the unreadable ones exactly as they
    // were found.
    read: (stored) => {
      const document = isRecord(stored) ? stored : {};
      const templates = readRecords(document.templates, isTemplate, "reconciliationStore");
      const months = readRecords(document.months, isMonth, "reconciliationStore");
      return {
        data: {
          templates: templates.records.map(withDefaultFrequency).map(inCents),
          months: months.records.map((record) => ({
            ...record,
            entries: record.entries.map(inCents),
          })),
          unreadable: { templates: templates.unreadable, months: months.unreadable },
        },
      };
    },
    // The unreadable records go behind the good ones in the same two lists. The next load checks
    // them again and sorts them out again, so they survive any number of saves.
    write: ({ templates, months, unreadable }) => ({
      templates: [...templates, ...unreadable.templates],
      months: [...months, ...unreadable.months],
    }),
    actions: ({ get, change }) => {
      // The update gets the sheet of the month and answers with just the fields to replace, or
      // with null when there is nothing to do.
      const changeOpenMonth = (accountId: string, month: string, update: MonthChange) =>
        changeLedger((ledger) => withMonthChanged(ledger, accountId, month, update, "leave"));

      return {
        ensureMonth: (accountId, month) =>
          changeLedger((ledger) => withMonthOpened(ledger, accountId, month)),
        getMonth: (accountId, month) => findMonthSheet(get().months, accountId, month),
        // The caller gets the template as it was added, with its id and rounded amount, but only
        // once the write has succeeded. If that fails, the promise rejects.
        addTemplate: async (template, startMonth = currentMonth()) => {
          const id = newPrefixedId("rtpl");
          const added = inCents({ ...template, id, startMonth, createdAt: nowIso() });
          await changeLedger((ledger) => withTemplateAdded(ledger, added));
          return added;
        },
        // The same change as `setRecurringFrom`, with the current month as the first one.
        updateTemplate: (id, changes) =>
          changeLedger((ledger) => withTemplateChangedFrom(ledger, currentMonth(), id, changes)),
        deleteTemplate: (id, firstMonth) =>
          changeLedger((ledger) => withoutTemplate(ledger, id, firstMonth)),
        // Builds a new array on each call, so two results are never equal by reference.
        templatesForAccount: (accountId) =>
          get().templates.filter((template) => template.accountId === accountId),
        addManualEntry: (accountId, month, entry) =>
          changeLedger((ledger) => withManualEntry(ledger, accountId, month, entry)),
        updateEntry: (accountId, month, entryId, changes) =>
          changeLedger((ledger) =>
            withEntryChanged(ledger, { accountId, month, entryId }, changes),
          ),
        setRecurringFrom: (firstMonth, templateId, changes) =>
          changeLedger((ledger) =>
            withTemplateChangedFrom(ledger, firstMonth, templateId, changes),
          ),
        // Works from the flag in the ledger at the time of the change, not from what the screen
        // showed, so two calls in a row cancel each other out.
        togglePointed: (accountId, month, entryId) =>
          changeOpenMonth(accountId, month, ({ entries }) => ({
            entries: entries.map((entry) =>
              entry.id === entryId ? { ...entry, pointed: !entry.pointed } : entry,
            ),
          })),
        setRealBankBalance: (accountId, month, realBankBalance) =>
          changeOpenMonth(accountId, month, () => ({ realBankBalance })),
        setOpeningBalance: (accountId, month, balance) =>
          changeOpenMonth(accountId, month, (record) => {
            // Rounded before the comparison: with 100 stored, typing 100.004 gives 100 and counts
            // as no change.
            const openingBalance = round2(balance);
            return record.openingBalance === openingBalance ? null : { openingBalance };
          }),
        // A month without entries passes `every` too, and so stays untouched.
        setAllPointed: (accountId, month, pointed) =>
          changeOpenMonth(accountId, month, ({ entries }) =>
            entries.every((entry) => entry.pointed === pointed)
              ? null
              : { entries: entries.map((entry) => ({ ...entry, pointed })) },
          ),
        // The lock is a field of the sheet itself, so no other document takes part, and due months
        // aren't opened on the way.
        setMonthLocked: (accountId, month, isLocked) =>
          change(({ months }) => {
            const record = findMonthSheet(months, accountId, month);
            // Locking a locked month again changes nothing, which keeps the time of the first
            // lock.
            if (!record || isMonthLocked(record) === isLocked) return null;
            // The old `lockedAt` is taken out first, so that an unlocked sheet lacks the field
            // altogether. Spreading `false` below adds nothing; locking adds the field with the
            // same time as `updatedAt`.
            const { lockedAt: _, ...unlocked } = record;
            const now = nowIso();
            const changed = { ...unlocked, updatedAt: now, ...(isLocked && { lockedAt: now }) };
            // Finds the sheet by identity, which works because `record` was looked up in this same
            // array.
            return { months: months.map((kept) => (kept === record ? changed : kept)) };
          }),
        clearAccount: (accountId) => change((data) => withoutAccount(data, accountId)),
      };
    },
  });

/**
 * Looks at the state in memory, for a question to the user before a change. Inside a change, work
 * from the ledger given there, which may be newer.
 */
export function otherSideNow(entry: ReconciliationEntry) {
  const { months } = reconciliationStore.getState();
  return otherSideOf({ months, items: wealthStore.getState().items }, entry);
}

/** Also when the account itself goes, in the same change. */
export function withoutAccount<Data extends Pick<ReconciliationData, "templates" | "months">>(
  { templates, months }: Data,
  accountId: string,
) {
  // Goes by the account of the sheet alone: the other side of a transfer stays in the sheet of its
  // own account. The answer holds just these two lists, so it says nothing about `unreadable`.
  return {
    templates: templates.filter((template) => template.accountId !== accountId),
    months: months.filter((record) => record.accountId !== accountId),
  };
}
