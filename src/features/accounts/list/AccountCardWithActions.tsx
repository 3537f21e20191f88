/*
 * Shows one account as a card with a menu for renaming, archiving or reopening, and deleting it.
 * The figures flow from the scoped positions, narrowed to this account, through
 * computeAccountStats to the card. Rename and archive only set a local state that opens the
 * matching dialog, while delete goes straight to deleteAccount, which asks its own question.
 */
import { Archive, ArchiveRestore, EllipsisVertical, Pencil, Trash2 } from "lucide-react";
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../../core/accounts/records";
import {
  accountDisplayLabel,
  envelopeOfDefaultAccount,
  positionsOfAccount,
} from "../../../core/accounts/rules";
import { useFiscalRates } from "../../../core/tax/useFiscalRates";
import { useScopedPositions } from "../../../core/valuation/hooks";
import { IconButton } from "../../../ui/IconButton";
import { Menu, MenuItem, MenuSeparator } from "../../../ui/Menu";
import { useNoonToday } from "../../../ui/useToday";
import { AccountCard } from "../AccountCard";
import { computeAccountStats } from "../accountStats";
import { ArchiveAccountDialog } from "../dialogs/ArchiveAccountDialog";
import { deleteAccount } from "../dialogs/accountOperations";
import { RenameAccountDialog } from "../dialogs/RenameAccountDialog";

interface AccountCardWithActionsProps {
  account: Account;
  compact?: boolean | undefined;
}

/**
 * Delete hands over the number of scoped positions, which deleteAccount raises to the stored count
 * when that is larger. Its answer is dropped, as the card has nowhere to navigate afterwards.
 */
export function AccountCardWithActions({ account, compact }: AccountCardWithActionsProps) {
  const { t } = useTranslation();
  const allPositions = useScopedPositions();
  // Keeps the same array between renders until its inputs change. A new array on each render would
  // defeat the memo on the stats below.
  const positions = useMemo(
    () => positionsOfAccount(allPositions, account.id),
    [allPositions, account.id],
  );
  const rates = useFiscalRates();
  const now = useNoonToday();
  const stats = useMemo(
    () => computeAccountStats(positions, account, rates, now),
    [positions, account, rates, now],
  );
  // One value serves both dialogs, so they can't be open together; null closes both.
  const [dialog, setDialog] = useState<"rename" | "archive" | null>(null);
  const close = () => setDialog(null);

  // The archive entry opens the same dialog in both directions; this flag only swaps its icon and
  // label.
  const isArchived = Boolean(account.archivedAt);
  // An account id that maps to a default envelope gets neither the separator nor the delete entry.
  const isDefault = envelopeOfDefaultAccount(account.id) !== undefined;
  const ArchiveIcon = isArchived ? ArchiveRestore : Archive;
  return (
    <>
      <AccountCard
        to={`/comptes/${account.id}`}
        account={account}
        stats={stats}
        compact={compact}
        actions={
          <Menu
            trigger={
              <IconButton
                label={`${t("accountDetail.manage.menuTooltip")} (${accountDisplayLabel(account)})`}
                title={t("accountDetail.manage.menuTooltip")}
              >
                <EllipsisVertical aria-hidden size={18} />
              </IconButton>
            }
          >
            <MenuItem icon={<Pencil aria-hidden size={16} />} onSelect={() => setDialog("rename")}>
              {t("comptes.card.rename")}
            </MenuItem>
            <MenuItem
              icon={<ArchiveIcon aria-hidden size={16} />}
              onSelect={() => setDialog("archive")}
            >
              {t(isArchived ? "comptes.card.reopen" : "comptes.card.archive")}
            </MenuItem>
            {!isDefault && (
              <>
                <MenuSeparator />
                <MenuItem
                  tone="danger"
                  icon={<Trash2 aria-hidden size={16} />}
                  onSelect={() => void deleteAccount(account, positions.length, "card")}
                >
                  {t("comptes.card.hardDelete")}
                </MenuItem>
              </>
            )}
          </Menu>
        }
      />
      <RenameAccountDialog account={account} open={dialog === "rename"} onClose={close} />
      <ArchiveAccountDialog account={account} open={dialog === "archive"} onClose={close} />
    </>
  );
}
