/*
 * Turns an account into the title, icon and subtitle of the shared portfolio header, and adds the
 * rename button with its dialog. An archived account gets a suffix on its title and a disabled
 * rename button. The actions come ready-made from the parent and pass straight into the right
 * slot.
 */
import { Landmark, Pencil, Shield, Sunset, Wallet } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import type { Account, AccountType } from "../../../core/accounts/records";
import { accountDisplayLabel, openingDayOf } from "../../../core/accounts/rules";
import { IconButton } from "../../../ui/IconButton";
import { PortfolioHeader } from "../../positions/PortfolioHeader";
import { RenameAccountDialog } from "../dialogs/RenameAccountDialog";
import { formatOpeningDate } from "../openingDay";

/**
 * The Record type asks for a key per account type; the cto entry also serves as the fallback for a
 * type value that turns up at runtime without being listed here.
 */
const SUBTITLES: Record<AccountType, string> = {
  pea: "accountDetail.subtitle.pea",
  "pea-pme": "accountDetail.subtitle.peaPme",
  av: "accountDetail.subtitle.av",
  per: "accountDetail.subtitle.per",
  metaux: "accountDetail.subtitle.metaux",
  crypto: "accountDetail.subtitle.crypto",
  cto: "accountDetail.subtitle.cto",
  pee: "accountDetail.subtitle.pee",
};

/**
 * Types without an entry, such as crypto, get Wallet at the point of use. The cast there only
 * satisfies the compiler; the lookup can still give undefined.
 */
const ICONS = { pea: Landmark, "pea-pme": Landmark, av: Shield, per: Sunset } as const;

interface AccountHeaderProps {
  account: Account;
  /** Of every line, closed ones included: all of them get a new quote. */
  tickers: string[];
  actions: ReactNode;
}

export function AccountHeader({ account, tickers, actions }: AccountHeaderProps) {
  const { t } = useTranslation();
  const [isRenaming, setIsRenaming] = useState(false);
  const isArchived = Boolean(account.archivedAt);
  const openingDay = openingDayOf(account);
  // Stays undefined when no opening day is known; the ?? in the subtitle then keeps the word
  // "undefined" out of the text.
  const openedOn =
    openingDay && t("accountDetail.openedOn", { date: formatOpeningDate(openingDay) });
  return (
    <>
      <PortfolioHeader
        title={accountDisplayLabel(account) + (isArchived ? t("accountDetail.archivedSuffix") : "")}
        Icone={ICONS[account.type as keyof typeof ICONS] ?? Wallet}
        subtitle={t(SUBTITLES[account.type] ?? SUBTITLES.cto) + (openedOn ?? "")}
        tickers={tickers}
        rightSlot={actions}
        titleAffix={
          <IconButton
            label={t("accountDetail.rename.ariaLabel")}
            title={t(
              isArchived ? "accountDetail.rename.lockedTooltip" : "accountDetail.rename.tooltip",
            )}
            disabled={isArchived}
            onClick={() => setIsRenaming(true)}
          >
            <Pencil aria-hidden size={16} />
          </IconButton>
        }
      />
      <RenameAccountDialog
        account={account}
        open={isRenaming}
        onClose={() => setIsRenaming(false)}
      />
    </>
  );
}
