/*
 * Carries out the destructive account actions as one sequence: read the stores for what the
 * account holds, put the counts into translated questions, wait for the answer, then write. The
 * question texts are built before the first dialog opens, so they describe the account as it was
 * when the action began. Emptying the journal changes the portfolio and journal documents
 * together, while the other actions go through portfolioStore alone. A write that throws ends in
 * alertSaveFailure instead of reaching the caller, and deleteAccount also answers whether the
 * account is gone.
 */
import type { Account } from "../../../core/accounts/records";
import { accountDisplayLabel, positionsOfAccount } from "../../../core/accounts/rules";
import { formatNumber } from "../../../core/format/numbers";
import { transactionStore, withoutAccountEntries } from "../../../core/journal/transactionStore";
import {
  hasStoredAmounts,
  keepsFigures,
  withoutStoredAmounts,
} from "../../../core/portfolio/accounts/storedAmounts";
import { withoutJournalOf } from "../../../core/portfolio/entering/purgedJournal";
import { hasShares } from "../../../core/portfolio/lines/lines";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { openAlert, openConfirm } from "../../../core/requests/dialogs";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { changeTogether, changingAll } from "../../../core/storage/changeTogether";
import { i18n } from "../../../i18n/i18n";

/*
 * What empties or removes an account. Each asks first and tells the outcome; the two
 * purges ask twice, since nothing brings the data back.
 */

function journalCountOf(accountId: string): number {
  // values() yields an iterator, which has no length, so it is spread into an array before
  // counting. The count covers the whole journal and is 0 for an account without entries.
  const journal = transactionStore.getState().transactions.values();
  return [...journal].filter((entry) => entry.accountId === accountId).length;
}

/**
 * The keys are the interpolation names handed to the messages, so apportsNets goes out as apports.
 * Renaming a key here means renaming it in the translated texts too.
 */
function amountsAsText({ liquidites, apportsNets }: Account) {
  return { liquidites: formatNumber(liquidites), apports: formatNumber(apportsNets) };
}

/**
 * Texts for both rounds of a purge; the confirm label is shared by the two dialogs.
 */
interface PurgeQuestion {
  title: string;
  message: string;
  finalTitle: string;
  finalMessage: string;
  confirmLabel: string;
}

/**
 * Resolves to true only when both dialogs are accepted. A refusal in the first returns at once, so
 * the second never opens.
 */
async function confirmPurge(question: PurgeQuestion): Promise<boolean> {
  const { title, message, finalTitle, finalMessage, confirmLabel } = question;
  // The const assertion keeps tone as the literal "danger" instead of widening it to string.
  const rest = { confirmLabel, tone: "danger" } as const;
  if (!(await openConfirm({ title, message, ...rest }))) return false;
  return openConfirm({ title: finalTitle, message: finalMessage, ...rest });
}

/**
 * Describes the change for changeTogether to carry out, which lets it join the journal purge in
 * one call or stand alone in resetOrphanSnapshot. It works by id on the state it is given, not on
 * the figures of the account object passed in.
 */
const clearingAmounts = ({ id }: Account) =>
  portfolioStore.changing((state) => withoutStoredAmounts(state, id));

/**
 * With no entries it returns without a dialog. With 12 entries on an account that keepsFigures
 * accepts, the question names 12 and quotes both amounts, and the closing alert repeats 12 with
 * the reset notice added.
 */
export async function purgeJournal(account: Account): Promise<void> {
  const count = journalCountOf(account.id);
  if (count === 0) return;
  const label = accountDisplayLabel(account);
  // Decided once, before the question, so that the notice in the message, the extra change and the
  // closing title agree even if the store moves while a dialog is open.
  const clearsAmounts = keepsFigures(account);
  const isConfirmed = await confirmPurge({
    title: i18n.t("accountDetail.purgeJournal.title", { count, label }),
    message:
      i18n.t("accountDetail.purgeJournal.message") +
      (clearsAmounts
        ? i18n.t("accountDetail.purgeJournal.archivedSnapshotNotice", amountsAsText(account))
        : ""),
    finalTitle: i18n.t("accountDetail.purgeJournal.finalTitle"),
    finalMessage: i18n.t("accountDetail.purgeJournal.finalMessage", { label }),
    confirmLabel: i18n.t("accountDetail.purgeJournal.confirm"),
  });
  if (!isConfirmed) return;
  try {
    // Documents, callback parameters and returned pair share one order, portfolio first and
    // journal second; reorder one and the others must follow. withoutJournalOf receives the
    // journal with the account's entries still in it, since the filtered journal is only built for
    // the second result.
    await changeTogether([
      changingAll([portfolioStore.document, transactionStore.document], (state, told) => [
        withoutJournalOf(new Set([account.id]), state, told),
        withoutAccountEntries(told, account.id),
      ]),
      ...(clearsAmounts ? [clearingAmounts(account)] : []),
    ]);
    // Reached only after the changes have resolved; the number told is the one the user agreed to.
    await openAlert({
      title:
        i18n.t("accountDetail.purgeJournal.done", { count }) +
        (clearsAmounts ? i18n.t("accountDetail.purgeJournal.snapshotReset") : ""),
    });
  } catch (error) {
    await alertSaveFailure(error);
  }
}

/**
 * Counts only the lines that pass hasShares, so an account whose lines all fail that test returns
 * without a question.
 */
export async function purgeStoredLines(account: Account): Promise<void> {
  const { positions, clearAllPositionsForAccount } = portfolioStore.getState();
  const count = positionsOfAccount(positions, account.id).filter(hasShares).length;
  if (count === 0) return;
  const label = accountDisplayLabel(account);
  const isConfirmed = await confirmPurge({
    title: i18n.t("accountDetail.purgePositions.title", { count, label }),
    message: i18n.t("accountDetail.purgePositions.message"),
    finalTitle: i18n.t("accountDetail.purgePositions.finalTitle"),
    finalMessage: i18n.t("accountDetail.purgePositions.finalMessage", { label }),
    confirmLabel: i18n.t("accountDetail.purgePositions.confirm"),
  });
  if (!isConfirmed) return;
  try {
    // The closing alert tells the number the store reports as removed, which may differ from the
    // count in the question because that one was filtered by hasShares.
    const removed = await clearAllPositionsForAccount(account.id);
    await openAlert({ title: i18n.t("accountDetail.purgePositions.done", { count: removed }) });
  } catch (error) {
    await alertSaveFailure(error);
  }
}

/** For an archived account whose journal is gone while its last figures stayed. */
export async function resetOrphanSnapshot(account: Account): Promise<void> {
  // Without stored amounts there is nothing to reset, so no question is asked.
  if (!hasStoredAmounts(account)) return;
  const isConfirmed = await openConfirm({
    title: i18n.t("accountDetail.resetOrphanSnapshot.title", {
      label: accountDisplayLabel(account),
    }),
    message: i18n.t("accountDetail.resetOrphanSnapshot.message", amountsAsText(account)),
    confirmLabel: i18n.t("accountDetail.resetOrphanSnapshot.confirm"),
    tone: "danger",
  });
  // One confirmation is enough here, and success shows no alert. A failed save is caught on the
  // promise itself, so the caller gets no rejection.
  if (isConfirmed) await changeTogether([clearingAmounts(account)]).catch(alertSaveFailure);
}

/**
 * Both places carry the same keys, because deleteAccount picks one set and reads it by role. Its
 * place parameter takes its type from these names, so a new place needs a complete set.
 */
const DELETE_TEXTS = {
  card: {
    title: "comptes.delete.title",
    positions: "comptes.delete.positions",
    transactions: "comptes.delete.transactions",
    join: "comptes.delete.partsJoin",
    messageNonEmpty: "comptes.delete.messageNonEmpty",
    messageEmpty: "comptes.delete.messageEmpty",
    warning: "comptes.delete.warning",
    confirmAll: "comptes.delete.confirmAll",
    confirm: "comptes.delete.confirm",
    failed: "comptes.delete.failedTitle",
  },
  page: {
    title: "accountDetail.deleteAccount.title",
    positions: "accountDetail.deleteAccount.positionsCount",
    transactions: "accountDetail.deleteAccount.transactionsCount",
    join: "accountDetail.deleteAccount.partsJoiner",
    messageNonEmpty: "accountDetail.deleteAccount.messageNonEmpty",
    messageEmpty: "accountDetail.deleteAccount.messageEmpty",
    warning: "accountDetail.deleteAccount.warning",
    confirmAll: "accountDetail.deleteAccount.confirmAll",
    confirm: "accountDetail.deleteAccount.confirm",
    failed: "accountDetail.deleteAccount.errorTitle",
  },
};

/** Removes the account with all that it holds, whatever the screen's filters show of it. */
export async function deleteAccount(
  account: Account,
  heldCount: number,
  place: keyof typeof DELETE_TEXTS,
): Promise<boolean> {
  const texts = DELETE_TEXTS[place];
  const lines = positionsOfAccount(portfolioStore.getState().positions, account.id);
  const storedCount = lines.filter(hasShares).length;
  // The caller's count may come from a filtered view, and the stored one leaves out lines that
  // fail hasShares. The larger is told so that the question doesn't understate the loss: 3 held
  // and 5 stored gives 5.
  const positionCount = Math.max(heldCount, storedCount);
  const journalCount = journalCountOf(account.id);
  // A zero count yields false and is filtered out, so the joining text appears only when both
  // parts are there. Two positions and no journal entries give a single part.
  const parts = [
    positionCount > 0 && i18n.t(texts.positions, { count: positionCount }),
    journalCount > 0 && i18n.t(texts.transactions, { count: journalCount }),
  ].filter((part) => part !== false);
  // Chooses the wording and is also passed to the store's deleteAccount, so the call matches the
  // question that was accepted.
  const isFilled = parts.length > 0;
  const isConfirmed = await openConfirm({
    title: i18n.t(texts.title, { label: accountDisplayLabel(account) }),
    message: isFilled
      ? i18n.t(texts.messageNonEmpty, { parts: parts.join(i18n.t(texts.join)) })
      : i18n.t(texts.messageEmpty),
    warning: i18n.t(texts.warning),
    confirmLabel: i18n.t(isFilled ? texts.confirmAll : texts.confirm),
    tone: "danger",
  });
  if (!isConfirmed) return false;
  try {
    const result = await portfolioStore.getState().deleteAccount(account.id, isFilled);
    // The store can refuse by returning a result with an error text, shown under the title of the
    // place; a thrown error takes the catch path instead. Both answer false, so true means that
    // the store reported success.
    if (!result.ok) {
      await openAlert({ title: i18n.t(texts.failed), message: result.error });
    }
    return result.ok;
  } catch (error) {
    await alertSaveFailure(error);
    return false;
  }
}
