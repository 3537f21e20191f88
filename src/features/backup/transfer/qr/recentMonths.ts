import { currentMonth } from "../../../../core/format/calendar";
import { roundCents } from "../../../../core/format/numbers";
import { hasFields } from "../../../../core/storage/storedRecords";
import { isRecord } from "../../../../core/storage/storedValues";
import { reconcileAnchorMonth } from "../../../../core/wealth/months";
import type { WealthItem } from "../../../../core/wealth/records";
import { i18n } from "../../../../i18n/i18n";
import { monthsOfAccount, pointedSum, unpointedSum } from "../../../reconciliation/balances";
import { reconciliationStore } from "../../../reconciliation/reconciliationStore";
import type { ReconciliationEntry, ReconciliationMonth } from "../../../reconciliation/records";

const SNAPSHOT_RECONCILIATION_MONTHS = 24;

interface SlimOptions {
  months?: number;
  /** What was pending in the months left out becomes one amount. */
  withPendingSummedUp?: boolean;
}

const isItem = hasFields<WealthItem>({ id: "text", createdAt: "text" });
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/**
 * The two stored documents with the latest months of each bank account. The first of them is
 * where the other device starts: it opens with what had been cleared, and what was still
 * pending waits in it, so that every later balance is the same.
 */
export function slimReconciliationHistory(
  reconciliation: unknown,
  wealthItems: unknown,
  { months = SNAPSHOT_RECONCILIATION_MONTHS, withPendingSummedUp = false }: SlimOptions = {},
): { reconciliation: unknown; wealth_items: unknown } {
  if (!isRecord(reconciliation)) return { reconciliation, wealth_items: wealthItems };
  const { templates, months: known, unreadable } = reconciliationStore.read(reconciliation);
  const items = listOf(wealthItems);
  const starts = new Map<string, ReconciliationMonth>();
  for (const accountId of new Set(known.map((record) => record.accountId))) {
    const item = items.filter(isItem).find(({ id }) => id === accountId);
    const followed = monthsOfAccount(known, accountId, item && reconcileAnchorMonth(item));
    // Months to come may be open already, and none of them can be the start.
    const current = followed.findLastIndex(({ month }) => month <= currentMonth());
    const startIndex = Math.min(followed.length - months, current);
    const start = followed[startIndex];
    if (!start || startIndex === 0) continue;
    const left = followed.slice(0, startIndex);
    starts.set(accountId, startingMonth(start, left, withPendingSummedUp));
  }
  const kept = known.flatMap((record) => {
    const start = starts.get(record.accountId);
    if (start && record.month < start.month) return [];
    const month = record.month === start?.month ? start : record;
    const { updatedAt } = month;
    return [{ ...month, ...(updatedAt && { updatedAt: String(updatedAt).slice(0, 10) }) }]; // the day is enough
  });
  if (kept.length < known.length) {
    console.info(
      `[exportSnapshot] Historique de pointage tronqué à ${months} mois/compte pour le QR (${known.length - kept.length} mois antérieur(s) omis ; le backup fichier .kvnbackup les conserve).`,
    );
  }
  return {
    reconciliation: {
      templates: [...templates, ...unreadable.templates],
      months: [...kept, ...unreadable.months],
    },
    wealth_items:
      wealthItems &&
      items.map((item) => {
        const start = isItem(item) && starts.get(item.id);
        return start ? { ...item, reconcileStartMonth: start.month } : item;
      }),
  };
}

function startingMonth(
  start: ReconciliationMonth,
  left: readonly ReconciliationMonth[],
  isSummedUp: boolean,
): ReconciliationMonth {
  const cleared = left.reduce(
    (balance, month) => balance + pointedSum(month),
    left[0]?.openingBalance ?? 0,
  );
  const pending = isSummedUp ? summedUp(left) : left.flatMap(pendingOf);
  return {
    ...start,
    openingBalance: roundCents(cleared),
    entries: [...pending, ...start.entries],
  };
}

/** Entries of their own, which no schedule or loan brings up to date. */
function pendingOf({ month, entries }: ReconciliationMonth): ReconciliationEntry[] {
  return entries
    .filter(({ pointed }) => !pointed)
    .map(({ id, label, amount, date }) => ({
      id: `${month}:${id}`,
      label,
      amount,
      ...(date && { date }),
      pointed: false,
      source: "manual",
    }));
}

function summedUp(left: readonly ReconciliationMonth[]): ReconciliationEntry[] {
  const amount = roundCents(left.reduce((sum, month) => sum + unpointedSum(month), 0));
  const label = i18n.t("qrExport.pendingBefore");
  if (amount === 0) return [];
  return [{ id: "pending", label, amount, pointed: false, source: "manual" }];
}
