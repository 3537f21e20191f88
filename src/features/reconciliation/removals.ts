/*
 * Asks before anything is removed from the reconciliation, then hands the removal to the store or
 * module that owns the thing. Loans and templates share `removeRecurring`, which may offer to keep
 * the entries of earlier months. `removeEntry` picks the way for a single line: by its loan, by
 * its template, or alone with an optional other side. Each path ends in `removeOnceConfirmed`,
 * which also reports a failed save.
 */
import { monthLabel } from "../../core/format/calendar";
import { getFormatLocale } from "../../core/format/locale";
import { type ConfirmFields, openConfirm } from "../../core/requests/dialogs";
import { alertSaveFailure } from "../../core/requests/saveFailure";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import type { WealthItem } from "../../core/wealth/records";
import { i18n } from "../../i18n/i18n";
import { loanEntryId, templateEntryId } from "./entries";
import { deleteItem } from "./items";
import { isMonthLocked, withOtherSide, withoutEntry } from "./ledger";
import { deleteLoan } from "./loans";
import { changeLedger, otherSideNow, reconciliationStore } from "./reconciliationStore";
import type { ReconciliationEntry } from "./records";

const t = (key: string, values: Record<string, unknown> = {}) => i18n.t(`reconcile.${key}`, values);

/**
 * Resolves without an error both when the user declines and when the removal rejects, since that
 * failure is shown as an alert. Callers can't tell from the promise whether anything was removed.
 */
async function removeOnceConfirmed(
  question: ConfirmFields,
  remove: () => Promise<void>,
): Promise<void> {
  const isConfirmed = await openConfirm({
    ...question,
    tone: "danger",
    confirmLabel: t("delete"),
  });
  if (isConfirmed) await remove().catch(alertSaveFailure);
}

/**
 * What comes back was either typed by mistake, or has ended: a loan that is paid off, a cancelled
 * subscription. Then the bank did book what came before the month on show.
 */
async function removeRecurring(
  question: Pick<ConfirmFields, "title" | "message">,
  entryId: string,
  month: string,
  remove: (firstMonth?: string) => Promise<void>,
): Promise<void> {
  // Months as "YYYY-MM" sort as text in order of time: "2023-12" comes before "2024-01". Locked
  // months don't count, as their entries stay whatever the user picks; with no others, the
  // checkbox would decide nothing.
  const hasEarlier = reconciliationStore
    .getState()
    .months.some(
      (record) =>
        record.month < month &&
        !isMonthLocked(record) &&
        record.entries.some(({ id }) => id === entryId),
    );
  // Set by the checkbox while the dialog is open and read after the confirmation. Left unticked,
  // or not offered, the line goes from the earlier months too.
  let isEnding = false;
  const choice = {
    checkboxLabel: t("keepEarlierEntries", { month: monthLabel(month, getFormatLocale()) }),
    onCheckbox: (isChecked: boolean) => {
      isEnding = isChecked;
    },
  };
  // With "2024-05" on show and the box ticked, entries from May on go and April keeps its own.
  // Undefined sets no first month.
  await removeOnceConfirmed({ ...question, ...(hasEarlier && choice) }, () =>
    remove(isEnding ? month : undefined),
  );
}

interface Named {
  id: string;
  label: string;
}

/** It leaves the net worth too. */
export function removeLoan(
  { id, label }: Named,
  month: string,
  title = t("deleteLoanTitle"),
): Promise<void> {
  const message = `${t("quoted", { label })} — ${t("deleteLoanMessage")}`;
  return removeRecurring({ title, message }, loanEntryId(id), month, (firstMonth) =>
    deleteLoan(id, firstMonth),
  );
}

export function removeTemplate({ id, label }: Named, month: string): Promise<void> {
  const title = t("deleteRecurringTitle");
  const message = `${t("quoted", { label })} — ${t("deleteRecurringMessage")}`;
  return removeRecurring({ title, message }, templateEntryId(id), month, (firstMonth) =>
    reconciliationStore.getState().deleteTemplate(id, firstMonth),
  );
}

/** An entry that comes back goes with what brings it, unless that has ended. */
export function removeEntry(
  accountId: string,
  month: string,
  entry: ReconciliationEntry,
): Promise<void> {
  // An entry without a loan or template id matches none below. The same holds when its loan or
  // template is already gone: it is then removed as a single line.
  const { id, label, liabilityId, templateId } = entry;
  const loan = liabilitiesStore.getState().liabilities.find((debt) => debt.id === liabilityId);
  if (loan) return removeLoan(loan, month);
  const { templates } = reconciliationStore.getState();
  const template = templates.find((order) => order.id === templateId);
  if (template) return removeTemplate(template, month);
  // Looked up before asking, since the question depends on it: a known other side gets a checkbox,
  // while a transfer whose other side can't be found gets a warning in the message.
  const other = otherSideNow(entry);
  const isOtherUnknown = entry.transferId && !other;
  let isOtherRemoved = false;
  const question = {
    title: t("deleteEntryTitle"),
    message: [t("quoted", { label }), isOtherUnknown && t("otherSideUnknown")]
      .filter(Boolean)
      .join(" — "),
    ...(other && {
      checkboxLabel: t("deleteOtherSide", { account: other.item.label }),
      onCheckbox: (isChecked: boolean) => {
        isOtherRemoved = isChecked;
      },
    }),
  };
  return removeOnceConfirmed(question, () =>
    changeLedger((ledger) => {
      // The other side is sought with the `entry` from before, because `left` no longer holds it.
      // Both steps belong to one change, so they are saved together.
      const left = withoutEntry(ledger, { accountId, month, entryId: id });
      return isOtherRemoved ? withOtherSide(left, entry, undefined) : left;
    }),
  );
}

/**
 * The warning about loans is added only when there are some; with a count of 0 the question is its
 * title alone.
 */
export function removeBankAccount({ id, label }: WealthItem, loanCount: number): Promise<void> {
  const title = i18n.t("patrimoine.assetDeleteConfirm", { label });
  const message = loanCount > 0 && t("deleteAccountLoanWarning", { count: loanCount });
  return removeOnceConfirmed({ title, ...(message && { message }) }, () => deleteItem(id));
}
