import { currentMonth, monthsBetween } from "../../core/format/calendar";
import { newId } from "../../core/format/newId";
import { hasFields, readRecords } from "../../core/settings/storedRecords";
import { isRecord } from "../../core/settings/storedValues";
import { DOCUMENT_NOT_LOADED } from "../../core/storage/documentLife";
import { createDocumentStore } from "../../core/storage/documentStore";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import { reconcileAnchorMonth } from "../../core/wealth/months";
import { wealthStore } from "../../core/wealth/wealthStore";
import { i18n } from "../../i18n/i18n";
import { accountValue, chainOpenings, closingBalance, monthsOfAccount, round2 } from "./balances";
import { generateMonthEntries, resyncGeneratedEntries } from "./entries";
import type {
  ReconciliationData,
  ReconciliationEntry,
  ReconciliationMonth,
  RecurringTemplate,
} from "./records";

type NewEntry = Pick<ReconciliationEntry, "label" | "amount" | "date">;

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
  /** Changes a template and its entries from a month on; locked months keep theirs. */
  setRecurringFrom: (
    accountId: string,
    firstMonth: string,
    templateId: string,
    changes: Pick<RecurringTemplate, "label" | "amount">,
  ) => Promise<void>;
  togglePointed: (accountId: string, month: string, entryId: string) => Promise<void>;
  setRealBankBalance: (accountId: string, month: string, balance: number | null) => Promise<void>;
  setOpeningBalance: (accountId: string, month: string, balance: number) => Promise<void>;
  setAllPointed: (accountId: string, month: string, pointed: boolean) => Promise<void>;
  setMonthLocked: (accountId: string, month: string, isLocked: boolean) => Promise<void>;
  clearAccount: (accountId: string) => Promise<void>;
}

const nowIso = () => new Date().toISOString();

function anchorOf(accountId: string): string | undefined {
  const item = wealthStore.getState().getWealthItem(accountId);
  return item && reconcileAnchorMonth(item);
}

/** Restores the chain of openings and brings the account's value after it. */
function rechain(months: ReconciliationMonth[], accountId: string): ReconciliationMonth[] {
  const anchorMonth = anchorOf(accountId);
  const chained = chainOpenings(months, accountId, anchorMonth);
  const value = accountValue(chained, accountId, currentMonth(), anchorMonth);
  const { getWealthItem, updateWealthItem } = wealthStore.getState();
  const item = getWealthItem(accountId);
  if (item && value !== undefined && item.value !== value) {
    updateWealthItem(accountId, { value }).catch((error) =>
      console.error("[reconciliationStore] Valeur du compte non enregistrée", error),
    );
  }
  return chained;
}

/** A month generated against loans that aren't loaded yet would lose their payments. */
async function loadNeighbours(): Promise<void> {
  const neighbours = [wealthStore, liabilitiesStore];
  await Promise.all(neighbours.map((store) => store.getState().init()));
  if (neighbours.some((store) => !store.getState().hydrated)) throw new Error(DOCUMENT_NOT_LOADED);
}

/** Earlier templates don't name their rhythm. */
const MONTHLY = { frequency: "monthly" } as const;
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

type MonthChange = (month: ReconciliationMonth) => Partial<ReconciliationMonth> | null;

export const reconciliationStore = createDocumentStore<ReconciliationData, ReconciliationActions>({
  key: "reconciliation",
  name: "reconciliationStore",
  whenWriteFails: "raise",
  empty: () => ({ templates: [], months: [], unreadable: { templates: [], months: [] } }),
  read: (stored) => {
    const document = isRecord(stored) ? stored : {};
    const templates = readRecords(document.templates, isTemplate, "reconciliationStore");
    const months = readRecords(document.months, isMonth, "reconciliationStore");
    return {
      data: {
        templates: templates.records.map((template) => ({ ...MONTHLY, ...template })),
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
    const find = (accountId: string, month: string) =>
      get().months.find((record) => record.accountId === accountId && record.month === month);

    /** Changes an open month. `isRefusalShown`: what the user typed must not vanish silently. */
    async function changeMonth(
      accountId: string,
      month: string,
      update: MonthChange,
      { isRefusalShown = false } = {},
    ): Promise<void> {
      await change(({ months }) => {
        const record = find(accountId, month);
        if (!record || record.lockedAt) {
          if (!isRefusalShown) return null;
          throw new Error(i18n.t(`reconcile.${record ? "lockedBanner" : "monthNotOpened"}`));
        }
        const changes = update(record);
        if (!changes) return null;
        const changed = { ...record, ...changes, updatedAt: nowIso() };
        const next = months.map((kept) => (kept === record ? changed : kept));
        return { months: rechain(next, accountId) };
      });
    }

    const changeEntries = (
      accountId: string,
      month: string,
      update: (entries: ReconciliationEntry[]) => ReconciliationEntry[],
    ) =>
      changeMonth(accountId, month, ({ entries }) => ({ entries: update(entries) }), {
        isRefusalShown: true,
      });

    return {
      ensureMonth: async (accountId, month) => {
        await loadNeighbours();
        const { liabilities } = liabilitiesStore.getState();
        await change(({ templates, months }) => {
          const anchorMonth = anchorOf(accountId);
          if (anchorMonth && monthsBetween(anchorMonth, month) < 0) return null;
          const record = find(accountId, month);
          const next = record
            ? refreshed(months, record, templates, liabilities)
            : [...months, opened(months, accountId, month, templates, liabilities)];
          const chained = rechain(next, accountId);
          return chained === months ? null : { months: chained };
        });
      },
      getMonth: find,
      addTemplate: async (template) => {
        const added = { ...template, id: `rtpl-${newId("id")}`, createdAt: nowIso() };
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
      addManualEntry: (accountId, month, { label, amount, date }) =>
        changeEntries(accountId, month, (entries) => [
          ...entries,
          {
            id: `manual-${newId("id")}`,
            label,
            amount,
            ...(date && { date }),
            pointed: false,
            source: "manual",
          },
        ]),
      updateEntry: (accountId, month, entryId, changes) =>
        changeEntries(accountId, month, (entries) =>
          entries.map((entry) => (entry.id === entryId ? { ...entry, ...changes } : entry)),
        ),
      deleteEntry: (accountId, month, entryId) =>
        changeEntries(accountId, month, (entries) => entries.filter(({ id }) => id !== entryId)),
      setRecurringFrom: (accountId, firstMonth, templateId, changes) =>
        change(({ templates, months }) => {
          const entryId = `tpl:${templateId}`;
          const changed = months.map((record) => {
            const isConcerned =
              record.accountId === accountId && record.month >= firstMonth && !record.lockedAt;
            if (!isConcerned || !record.entries.some(({ id }) => id === entryId)) return record;
            const entries = record.entries.map((entry) =>
              entry.id === entryId ? { ...entry, ...changes } : entry,
            );
            return { ...record, entries, updatedAt: nowIso() };
          });
          return {
            templates: templates.map((kept) =>
              kept.id === templateId ? { ...kept, ...changes } : kept,
            ),
            months: rechain(changed, accountId),
          };
        }),
      togglePointed: (accountId, month, entryId) =>
        changeMonth(accountId, month, ({ entries }) => ({
          entries: entries.map((entry) =>
            entry.id === entryId ? { ...entry, pointed: !entry.pointed } : entry,
          ),
        })),
      setRealBankBalance: (accountId, month, realBankBalance) =>
        changeMonth(accountId, month, () => ({ realBankBalance })),
      setOpeningBalance: (accountId, month, balance) =>
        changeMonth(accountId, month, (record) => {
          const openingBalance = round2(balance);
          return record.openingBalance === openingBalance ? null : { openingBalance };
        }),
      setAllPointed: (accountId, month, pointed) =>
        changeMonth(accountId, month, ({ entries }) =>
          entries.every((entry) => entry.pointed === pointed)
            ? null
            : { entries: entries.map((entry) => ({ ...entry, pointed })) },
        ),
      setMonthLocked: (accountId, month, isLocked) =>
        change(({ months }) => {
          const record = find(accountId, month);
          if (!record || Boolean(record.lockedAt) === isLocked) return null;
          const { lockedAt: _, ...unlocked } = record;
          const now = nowIso();
          const changed = { ...unlocked, updatedAt: now, ...(isLocked && { lockedAt: now }) };
          return { months: months.map((kept) => (kept === record ? changed : kept)) };
        }),
      clearAccount: (accountId) =>
        change(({ templates, months }) => ({
          templates: templates.filter((template) => template.accountId !== accountId),
          months: months.filter((record) => record.accountId !== accountId),
        })),
    };
  },
});

function refreshed(
  months: ReconciliationMonth[],
  record: ReconciliationMonth,
  ...sources: [readonly RecurringTemplate[], Parameters<typeof generateMonthEntries>[3]]
): ReconciliationMonth[] {
  if (record.lockedAt) return months;
  const entries = resyncGeneratedEntries(record, ...sources);
  if (entries === record.entries) return months;
  const updated = { ...record, entries, updatedAt: nowIso() };
  return months.map((kept) => (kept === record ? updated : kept));
}

function opened(
  months: readonly ReconciliationMonth[],
  accountId: string,
  month: string,
  ...sources: [readonly RecurringTemplate[], Parameters<typeof generateMonthEntries>[3]]
): ReconciliationMonth {
  return {
    accountId,
    month,
    openingBalance: openingOf(months, accountId, month),
    entries: generateMonthEntries(accountId, month, ...sources),
    realBankBalance: null,
    updatedAt: nowIso(),
  };
}

/**
 * The closing of the closest earlier month. Looking back before the first month starts from that
 * month's own opening: taking today's value there would add money to every later month.
 */
function openingOf(
  months: readonly ReconciliationMonth[],
  accountId: string,
  month: string,
): number {
  const followed = monthsOfAccount(months, accountId, anchorOf(accountId));
  const earlier = followed.findLast((record) => record.month < month);
  if (earlier) return round2(closingBalance(earlier));
  const later = followed.find((record) => record.month > month);
  return (
    later?.openingBalance ?? round2(wealthStore.getState().getWealthItem(accountId)?.value ?? 0)
  );
}
