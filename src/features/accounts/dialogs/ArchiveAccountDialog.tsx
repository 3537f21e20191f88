/*
 * Asks for confirmation before an account is archived or reopened, and shows what it contains.
 * Whether archivedAt is set decides everything: the texts, the button's colour, the store call and
 * the follow-up. On confirmation the store is awaited first, and only its success closes the
 * dialog; a failure raises an alert and leaves the dialog open for another try.
 */
import { useTranslation } from "react-i18next";
import type { Account } from "../../../core/accounts/records";
import {
  accountDisplayLabel,
  plainBrokerName,
  positionsOfAccount,
} from "../../../core/accounts/rules";
import { formatDateAs } from "../../../core/format/dates";
import { formatNumber } from "../../../core/format/numbers";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { usePositionsWithQuotes } from "../../../core/valuation/hooks";
import { useJournalCount } from "../../../core/valuation/useAccountContents";
import { DialogFrame } from "../../../ui/DialogFrame";
import { Notice } from "../../../ui/Notice";
import { bold, RichText } from "../../../ui/RichText";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";

interface ArchiveAccountDialogProps {
  /**
   * Its archivedAt picks the direction: unset means that confirming archives, set means that it
   * reopens.
   */
  account: Account;
  open: boolean;
  onClose: () => void;
  /** After an archive, not after a reopening. */
  onArchived?: (() => void) | undefined;
}

/** Archives an account, or reopens an archived one. */
export function ArchiveAccountDialog({ open, ...props }: ArchiveAccountDialogProps) {
  // The inner component exists only while the dialog is open, so its hooks, which count positions
  // and journal entries, don't run for a closed dialog.
  return open ? <OpenDialog {...props} /> : null;
}

function OpenDialog({ account, onClose, onArchived }: Omit<ArchiveAccountDialogProps, "open">) {
  const { t } = useTranslation();
  // Counts the lines of this account alone, out of the positions of the whole portfolio.
  const lineCount = positionsOfAccount(usePositionsWithQuotes(), account.id).length;
  const journalCount = useJournalCount(account.id);
  // Read at render time and captured by the submit callback below. The store call may change the
  // account, but the running callback still knows which way it was asked to go.
  const isArchived = Boolean(account.archivedAt);

  const { submit, busy } = useSubmitOnce(async () => {
    const store = portfolioStore.getState();
    try {
      if (isArchived) await store.unarchiveAccount(account.id);
      else await store.archiveAccount(account.id);
    } catch (error) {
      // Returning here skips both callbacks, so the parent never hears of an archive that wasn't
      // saved.
      await alertSaveFailure(error);
      return;
    }
    // The dialog closes before onArchived runs, so whatever the parent does next, such as leaving
    // the page, happens after the close was requested.
    onClose();
    if (!isArchived) onArchived?.();
  });

  // The first entry is there even with zero lines, since it also tells the cash. The journal entry
  // becomes false when the count is 0, and the filter before the join drops it, so no stray
  // separator is left behind. With 3 lines and 12 transactions, two texts are joined by " · ";
  // with no transactions, the first stands alone.
  const contents = [
    t("dialogs.archiveAccount.positionsAndCash", {
      count: lineCount,
      cash: formatNumber(account.liquidites),
    }),
    journalCount > 0 && t("dialogs.archiveAccount.transactionsInJournal", { count: journalCount }),
  ];
  return (
    <DialogFrame
      open
      onClose={onClose}
      size="sm"
      title={t(
        isArchived ? "dialogs.archiveAccount.reopenTitle" : "dialogs.archiveAccount.archiveTitle",
      )}
      description={t(
        isArchived
          ? "dialogs.archiveAccount.reopenDescription"
          : "dialogs.archiveAccount.archiveDescription",
      )}
      onSubmit={submit}
      submitLabel={t(
        isArchived ? "dialogs.archiveAccount.reopenAction" : "dialogs.archiveAccount.archiveAction",
      )}
      submitVariant={isArchived ? "primary" : "danger"}
      busy={busy}
    >
      <div className="space-y-4">
        <div className="rounded-lg border border-border bg-background px-4 py-3">
          <p className="text-xs text-muted">{t("dialogs.archiveAccount.accountConcerned")}</p>
          <p className="font-semibold">
            {[accountDisplayLabel(account), plainBrokerName(account.broker)]
              .filter(Boolean)
              .join(" · ")}
          </p>
          <p className="mt-1 text-sm text-muted">{contents.filter(Boolean).join(" · ")}</p>
        </div>
        {isArchived ? (
          <p>
            <RichText
              i18nKey="dialogs.archiveAccount.archivedOn"
              values={{ date: formatDateAs(account.archivedAt, { dateStyle: "short" }) }}
              tags={{ 1: bold }}
            />
          </p>
        ) : (
          <Notice tone="warning">
            <p>
              <strong>{t("dialogs.archiveAccount.noDataLostLead")}</strong>{" "}
              {t("dialogs.archiveAccount.noDataLostBody")}
            </p>
            {lineCount > 0 && (
              <p className="mt-2">
                {t("dialogs.archiveAccount.positionsHidden", { count: lineCount })}
              </p>
            )}
            {journalCount > 0 && (
              <p className="mt-2">
                {t("dialogs.archiveAccount.journalPreserved", { count: journalCount })}
              </p>
            )}
          </Notice>
        )}
      </div>
    </DialogFrame>
  );
}
