import { hasFields, readRecords } from "../../core/settings/storedRecords";
import { isRecord } from "../../core/settings/storedValues";
import { changeTogether } from "../../core/storage/changeTogether";
import { DOCUMENT_NOT_LOADED } from "../../core/storage/documentLife";
import { createDocumentStore, type DocumentStore } from "../../core/storage/documentStore";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import type { Liability } from "../../core/wealth/records";
import { wealthStore } from "../../core/wealth/wealthStore";
import { round2 } from "./balances";
import {
  findMonthSheet,
  isMonthLocked,
  type Ledger,
  type MonthChange,
  type NewEntry,
  newPrefixedId,
  nowIso,
  type TemplateChanges,
  withManualEntry,
  withMonthChanged,
  withMonthOpened,
  withTemplateChangedFrom,
} from "./ledger";
import type {
  ReconciliationData,
  ReconciliationEntry,
  ReconciliationMonth,
  RecurringTemplate,
} from "./records";

interface ReconciliationActions {
  /** Opens a month, or brings it up to date with its templates and loans. */
  ensureMonth: (accountId: string, month: string) => Promise<void>;
  getMonth: (accountId: string, month: string) => ReconciliationMonth | undefined;
  addTemplate: (
    template: Omit<RecurringTemplate, "id" | "createdAt">,
  ) => Promise<RecurringTemplate>;
  updateTemplate: (id: string, changes: Partial<RecurringTemplate>) => Promise<void>;
  deleteTemplate: (id: string) => Promise<void>;
  templatesForAccount: (accountId: string) => RecurringTemplate[];
  /** The three entry actions raise when the month is locked or was never opened. */
  addManualEntry: (accountId: string, month: string, entry: NewEntry) => Promise<void>;
  updateEntry: (
    accountId: string,
    month: string,
    entryId: string,
    changes: Partial<ReconciliationEntry>,
  ) => Promise<void>;
  deleteEntry: (accountId: string, month: string, entryId: string) => Promise<void>;
  /** Changes a template, and its entries from a month on; locked months keep theirs. */
  setRecurringFrom: (
    accountId: string,
    firstMonth: string,
    templateId: string,
    changes: TemplateChanges,
  ) => Promise<void>;
  togglePointed: (accountId: string, month: string, entryId: string) => Promise<void>;
  setRealBankBalance: (accountId: string, month: string, balance: number | null) => Promise<void>;
  setOpeningBalance: (accountId: string, month: string, balance: number) => Promise<void>;
  setAllPointed: (accountId: string, month: string, pointed: boolean) => Promise<void>;
  setMonthLocked: (accountId: string, month: string, isLocked: boolean) => Promise<void>;
  clearAccount: (accountId: string) => Promise<void>;
}

/** A month generated against loans that aren't loaded yet would lose their payments. */
async function loadLoans(): Promise<readonly Liability[]> {
  await liabilitiesStore.getState().init();
  const { hydrated, liabilities } = liabilitiesStore.getState();
  if (!hydrated) throw new Error(DOCUMENT_NOT_LOADED);
  return liabilities;
}

/**
 * Changes the months and the accounts whose values follow them, in one write. An update that
 * answers with the ledger it was given changes nothing.
 */
export async function changeLedger(update: (ledger: Ledger) => Ledger): Promise<void> {
  let changed: Ledger | undefined;
  await changeTogether([
    reconciliationStore.changing(({ templates, months }) => {
      const ledger = { templates, months, items: wealthStore.getState().items };
      changed = update(ledger);
      const isSame = changed.templates === templates && changed.months === months;
      return isSame ? null : { templates: changed.templates, months: changed.months };
    }),
    wealthStore.changing(({ items }) =>
      changed && changed.items !== items ? { items: changed.items } : null,
    ),
  ]);
}

/** Earlier templates don't name their rhythm. */
const withDefaultFrequency = (template: RecurringTemplate): RecurringTemplate => ({
  ...template,
  frequency: template.frequency ?? "monthly",
});
const isTemplate = hasFields<RecurringTemplate>({
  id: "text",
  accountId: "text",
  label: "text",
  amount: "amount",
});
const isMonth = hasFields<ReconciliationMonth>({
  accountId: "text",
  month: "text",
  openingBalance: "amount",
  entries: Array.isArray,
});

export const reconciliationStore: DocumentStore<ReconciliationData, ReconciliationActions> =
  createDocumentStore<ReconciliationData, ReconciliationActions>({
    key: "reconciliation",
    name: "reconciliationStore",
    empty: () => ({ templates: [], months: [], unreadable: { templates: [], months: [] } }),
    read: (stored) => {
      const document = isRecord(stored) ? stored : {};
      const templates = readRecords(document.templates, isTemplate, "reconciliationStore");
      const months = readRecords(document.months, isMonth, "reconciliationStore");
      return {
        data: {
          templates: templates.records.map(withDefaultFrequency),
          months: months.records,
          unreadable: { templates: templates.unreadable, months: months.unreadable },
        },
      };
    },
    write: ({ templates, months, unreadable }) => ({
      templates: [...templates, ...unreadable.templates],
      months: [...months, ...unreadable.months],
    }),
    actions: ({ get, change }) => {
      /** What the user typed must not vanish silently: a locked month says so. */
      const changeEntries = (
        accountId: string,
        month: string,
        update: (entries: ReconciliationEntry[]) => ReconciliationEntry[],
      ) =>
        changeLedger((ledger) =>
          withMonthChanged(ledger, accountId, month, ({ entries }) => ({
            entries: update(entries),
          })),
        );

      const changeOpenMonth = (accountId: string, month: string, update: MonthChange) =>
        changeLedger((ledger) => withMonthChanged(ledger, accountId, month, update, "leave"));

      return {
        ensureMonth: async (accountId, month) => {
          const loans = await loadLoans();
          await changeLedger((ledger) => withMonthOpened(ledger, accountId, month, loans));
        },
        getMonth: (accountId, month) => findMonthSheet(get().months, accountId, month),
        addTemplate: async (template) => {
          const added = { ...template, id: newPrefixedId("rtpl"), createdAt: nowIso() };
          await change(({ templates }) => ({ templates: [...templates, added] }));
          return added;
        },
        updateTemplate: (id, changes) =>
          change(({ templates }) => ({
            templates: templates.map((kept) => (kept.id === id ? { ...kept, ...changes } : kept)),
          })),
        deleteTemplate: (id) =>
          change(({ templates }) => ({ templates: templates.filter((kept) => kept.id !== id) })),
        templatesForAccount: (accountId) =>
          get().templates.filter((template) => template.accountId === accountId),
        addManualEntry: (accountId, month, entry) =>
          changeLedger((ledger) => withManualEntry(ledger, accountId, month, entry)),
        updateEntry: (accountId, month, entryId, changes) =>
          changeEntries(accountId, month, (entries) =>
            entries.map((entry) => (entry.id === entryId ? { ...entry, ...changes } : entry)),
          ),
        deleteEntry: (accountId, month, entryId) =>
          changeEntries(accountId, month, (entries) => entries.filter(({ id }) => id !== entryId)),
        setRecurringFrom: (accountId, firstMonth, templateId, changes) =>
          changeLedger((ledger) =>
            withTemplateChangedFrom(ledger, accountId, firstMonth, templateId, changes),
          ),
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
            const openingBalance = round2(balance);
            return record.openingBalance === openingBalance ? null : { openingBalance };
          }),
        setAllPointed: (accountId, month, pointed) =>
          changeOpenMonth(accountId, month, ({ entries }) =>
            entries.every((entry) => entry.pointed === pointed)
              ? null
              : { entries: entries.map((entry) => ({ ...entry, pointed })) },
          ),
        setMonthLocked: (accountId, month, isLocked) =>
          change(({ months }) => {
            const record = findMonthSheet(months, accountId, month);
            if (!record || isMonthLocked(record) === isLocked) return null;
            const { lockedAt: _, ...unlocked } = record;
            const now = nowIso();
            const changed = { ...unlocked, updatedAt: now, ...(isLocked && { lockedAt: now }) };
            return { months: months.map((kept) => (kept === record ? changed : kept)) };
          }),
        clearAccount: (accountId) => change((data) => withoutAccount(data, accountId)),
      };
    },
  });

/** Also when the account itself goes, in the same change. */
export function withoutAccount<Data extends Pick<ReconciliationData, "templates" | "months">>(
  { templates, months }: Data,
  accountId: string,
) {
  return {
    templates: templates.filter((template) => template.accountId !== accountId),
    months: months.filter((record) => record.accountId !== accountId),
  };
}
