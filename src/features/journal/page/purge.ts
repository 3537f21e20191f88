/*
 * Deletes journal entries, for the whole household or for one account. Both ways first check that
 * there is something to delete, then ask for two confirmations, and only then change the stores. A
 * failure of the change itself ends in an alert instead of a rejected promise. The dialogs spell
 * out beforehand which accounts are concerned.
 */
import type { Account } from "../../../core/accounts/records";
import { positionsOfAccount } from "../../../core/accounts/rules";
import { messageOf } from "../../../core/format/messageOf";
import { formatNumber } from "../../../core/format/numbers";
import { transactionStore } from "../../../core/journal/transactionStore";
import { hasShares } from "../../../core/portfolio/lines";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { withoutJournalOf } from "../../../core/portfolio/purgedJournal";
import { keepsFigures, withoutStoredAmounts } from "../../../core/portfolio/storedAmounts";
import { openAlert, openConfirm } from "../../../core/requests/dialogs";
import { changeTogether, changingAll } from "../../../core/storage/changeTogether";
import { replacingDocument } from "../../../core/storage/keepers";
import { i18n } from "../../../i18n/i18n";

/**
 * The second dialog opens only after the first was accepted, and its answer is the result.
 * Refusing either one gives false, and callers stop there with nothing changed.
 */
async function confirmTwice(
  first: { title: string; message: string },
  last: { message: string; confirmLabel: string },
): Promise<boolean> {
  const tone = "danger";
  const confirmLabel = i18n.t("transactions.purgeConfirmLabel");
  if (!(await openConfirm({ ...first, tone, confirmLabel }))) return false;
  return openConfirm({ title: i18n.t("transactions.purgeFinalTitle"), ...last, tone });
}

/**
 * Takes a function rather than a promise, so that an error thrown while the purge is being started
 * is caught as well.
 */
async function reportFailure(purge: () => Promise<void>): Promise<void> {
  try {
    await purge();
  } catch (error) {
    const message = messageOf(error);
    await openAlert({ title: i18n.t("transactions.purgeFailed"), message, tone: "danger" });
  }
}

export async function purgeWholeJournal(): Promise<void> {
  const entries = [...transactionStore.getState().transactions.values()];
  if (entries.length === 0) return;
  // Taken from the entries and not from the accounts, so it also holds ids that no account bears
  // any more.
  const withEntries = new Set(entries.map((entry) => entry.accountId));
  const accounts = portfolioStore.getState().accounts.filter(({ id }) => withEntries.has(id));
  const active = accounts.filter((account) => !account.archivedAt);
  const archived = accounts.filter(keepsFigures);
  // Gives a list of one line or of none, so that spreading it into the message leaves no blank
  // line when no account is concerned.
  const impact = (key: string, concerned: Account[]) => {
    const labels = concerned.map((account) => account.label).join(", ");
    return concerned.length > 0 ? [i18n.t(key, { count: concerned.length, labels })] : [];
  };
  const isConfirmed = await confirmTwice(
    {
      title: i18n.t("transactions.purgeAllTitle", { count: entries.length }),
      message: [
        i18n.t("transactions.purgeConsequences"),
        ...impact("transactions.purgeActiveImpact", active),
        ...impact("transactions.purgeArchivedImpact", archived),
        "",
        i18n.t("transactions.purgeManualIntact"),
      ].join("\n"),
    },
    {
      message: i18n.t("transactions.purgeAllFinalMsg"),
      confirmLabel: i18n.t("transactions.purgeAllFinalConfirm"),
    },
  );
  if (!isConfirmed) return;
  const archivedIds = archived.map(({ id }) => id);
  // The portfolio is adjusted and the journal emptied in one joint change, as the accounts'
  // figures and the entries depend on each other.
  await reportFailure(() =>
    changeTogether([
      changingAll([portfolioStore.document, transactionStore.document], (state, told) => {
        // The stored amounts are removed from `left`, not from `state`, and spread over it, so the
        // second step builds on the first.
        const left = withoutJournalOf(withEntries, state, told);
        return [{ ...left, ...withoutStoredAmounts(left, archivedIds) }];
      }),
      replacingDocument("transactions", null),
    ]),
  );
}

/** Removes the account's journal entries and its stored lines. */
export async function purgeOneAccount(accountId: string): Promise<void> {
  const { accounts, positions, purgeAccount } = portfolioStore.getState();
  const account = accounts.find(({ id }) => id === accountId);
  if (!account) return;
  const entries = [...transactionStore.getState().transactions.values()];
  // Adds entries and lines that still have shares: 4 entries and 2 such lines are announced as 6.
  // An account without entries can thus still be purged of its lines; at 0 no dialog opens.
  const count =
    entries.filter((entry) => entry.accountId === accountId).length +
    positionsOfAccount(positions, accountId).filter(hasShares).length;
  if (count === 0) return;
  const { label, liquidites, apportsNets } = account;
  // Formatted for the extra notice, which appears only for an account that keepsFigures accepts.
  const figures = { liquidites: formatNumber(liquidites), apportsNets: formatNumber(apportsNets) };
  const isArchived = keepsFigures(account);
  const isConfirmed = await confirmTwice(
    {
      title: i18n.t("transactions.purgeAccountTitle", { count, label }),
      message:
        i18n.t("transactions.purgeAccountMsg") +
        (isArchived ? i18n.t("transactions.purgeAccountArchivedNotice", figures) : ""),
    },
    {
      message: i18n.t("transactions.purgeAccountFinalMsg", { label }),
      confirmLabel: i18n.t("transactions.purgeConfirmLabel"),
    },
  );
  if (!isConfirmed) return;
  // Awaiting inside the wrapper lets a rejection of purgeAccount reach the alert.
  await reportFailure(async () => {
    await purgeAccount(accountId);
  });
}
