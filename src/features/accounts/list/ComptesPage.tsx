/*
 * Lays out the accounts page: account cards, cash, other assets, liabilities and a collapsible
 * section of archived accounts. The records come from the scoped hooks and are split into sections
 * here, and a section without records is left out. The page owns the state that several parts
 * share, namely whether the archived section is open and which asset or liability is being edited.
 * The header and the empty state receive what they need from it as props.
 */
import { FileDown, History, Landmark, Plus } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { type Account, CTO_DEFAULT_ACCOUNT_ID } from "../../../core/accounts/records";
import { positionsOfAccount } from "../../../core/accounts/rules";
import { transactionStore } from "../../../core/journal/transactionStore";
import { hasStoredAmounts } from "../../../core/portfolio/accounts/storedAmounts";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import {
  useScopedAccounts,
  useScopedLiabilities,
  useScopedPositions,
  useScopedWealthItems,
} from "../../../core/valuation/hooks";
import { useJournalCount } from "../../../core/valuation/useAccountContents";
import { isCashCategory, isOtherAssetCategory } from "../../../core/wealth/categories";
import type { Liability, WealthItem } from "../../../core/wealth/records";
import { Button } from "../../../ui/Button";
import { CollapsibleSectionCard } from "../../../ui/CollapsibleSectionCard";
import { EmptyState } from "../../../ui/EmptyState";
import { Tip } from "../../../ui/Tip";
import { useToday } from "../../../ui/useToday";
import { TitulairesPanel } from "../../household/TitulairesPanel";
import { AssetDialog } from "../../networth/AssetDialog";
import { CreditDialog } from "../../networth/CreditDialog";
import { PortfolioHeader } from "../../positions/PortfolioHeader";
import { openBrokerImport } from "../../requests/openers";
import { orderAccounts } from "../accountStats";
import { CreateAccountDialog } from "../dialogs/CreateAccountDialog";
import { AccountCardWithActions } from "./AccountCardWithActions";
import { AssetItemCard, CashItemCard, LiabilityCard } from "./WealthCards";

export function ComptesPage() {
  const { t } = useTranslation();
  const { active, archived } = orderAccounts(useScopedAccounts());
  // Only the active accounts pass through this filter; archived ones keep their own section
  // whatever the settings say.
  const visible = useVisibleAccounts(active);
  const items = useScopedWealthItems();
  const liabilities = useScopedLiabilities();
  const today = useToday();
  // Held by the page because two controls change it: the section's own toggle and the button in
  // the empty state, which can only open it.
  const [isArchivedOpen, setIsArchivedOpen] = useState(false);
  // Holds the clicked record itself. The dialog is mounted only while one is set, so its local
  // state starts anew at each opening.
  const [editedItem, setEditedItem] = useState<WealthItem | null>(null);
  // Kept apart from the edited item because a liability opens a different dialog.
  const [editedLiability, setEditedLiability] = useState<Liability | null>(null);

  // An item gets a card only in a section whose predicate accepts its category, so a new category
  // must be covered by one of these two tests to appear.
  const cashItems = items.filter((item) => isCashCategory(item.category));
  const otherAssets = items.filter((item) => isOtherAssetCategory(item.category));
  // Other assets, liabilities and archived accounts don't count here. With no visible account, no
  // cash and two loans, the empty state appears and the loan cards still follow below it.
  const isEmpty = visible.length === 0 && cashItems.length === 0;

  return (
    <div className="space-y-6">
      <AccountsHeader isEmpty={isEmpty} />
      <TitulairesPanel />
      {isEmpty && (
        <EmptyAccounts
          hasArchived={archived.length > 0}
          onShowArchived={() => setIsArchivedOpen(true)}
        />
      )}
      {visible.length > 0 && (
        <CardGrid>
          {visible.map((account) => (
            <AccountCardWithActions key={account.id} account={account} />
          ))}
        </CardGrid>
      )}
      {cashItems.length > 0 && (
        <TitledCards title={t("comptes.cashSection")}>
          {cashItems.map((item) => (
            <CashItemCard key={item.id} item={item} />
          ))}
        </TitledCards>
      )}
      {otherAssets.length > 0 && (
        <TitledCards title={t("comptes.assetsSection")}>
          {otherAssets.map((item) => (
            <AssetItemCard key={item.id} item={item} onEdit={() => setEditedItem(item)} />
          ))}
        </TitledCards>
      )}
      {liabilities.length > 0 && (
        <TitledCards title={t("comptes.liabilitiesSection")}>
          {liabilities.map((liability) => (
            <LiabilityCard
              key={liability.id}
              liability={liability}
              today={today}
              onEdit={() => setEditedLiability(liability)}
            />
          ))}
        </TitledCards>
      )}
      {archived.length > 0 && (
        <CollapsibleSectionCard
          title={
            <span>
              {t("comptes.archived.title")}{" "}
              <span className="font-normal text-muted">({archived.length})</span>
            </span>
          }
          collapsed={!isArchivedOpen}
          onToggle={() => setIsArchivedOpen(!isArchivedOpen)}
        >
          <p className="mb-4 text-sm text-muted">{t("comptes.archived.hint")}</p>
          <CardGrid>
            {archived.map((account) => (
              <AccountCardWithActions key={account.id} account={account} compact />
            ))}
          </CardGrid>
        </CollapsibleSectionCard>
      )}
      <Tip tailleIcone={12}>{t("comptes.multiAccountHint")}</Tip>

      {editedItem && <AssetDialog existing={editedItem} onClose={() => setEditedItem(null)} />}
      {editedLiability && (
        <CreditDialog existing={editedLiability} onClose={() => setEditedLiability(null)} />
      )}
    </div>
  );
}

/** Who came for his net worth alone needs no empty securities account on the page. */
function useVisibleAccounts(active: Account[]): Account[] {
  // All three hooks run before the early return, since React needs the same hooks in the same
  // order on each render.
  const path = useStore(portfolioStore, (state) => state.settings.onboardingVoie);
  const positions = useScopedPositions();
  const journalCount = useJournalCount(CTO_DEFAULT_ACCOUNT_ID);
  // Filtering applies only to this onboarding path and only while the default account's journal is
  // empty. A single entry keeps that account on the page even if it holds no position any more.
  if (path !== "patrimoine" || journalCount > 0) return active;
  // Only the default account can be dropped, as any other passes the first test. It stays if it
  // has stored amounts or at least one scoped position, so an empty default account beside one
  // other leaves just the other.
  return active.filter(
    (account) =>
      account.id !== CTO_DEFAULT_ACCOUNT_ID ||
      hasStoredAmounts(account) ||
      positionsOfAccount(positions, account.id).length > 0,
  );
}

/**
 * The isEmpty flag changes only the labels: on an empty page the import and create texts stay
 * visible on small screens, otherwise they are kept for screen readers alone.
 */
function AccountsHeader({ isEmpty }: { isEmpty: boolean }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // Size of the whole journal, not of the scoped accounts. At 0 the button to the transactions
  // page is left out.
  const journalSize = useStore(transactionStore, (state) => state.transactions.size);
  // Closing the dialog only resets this flag; after a creation the new id leads to that account's
  // own page.
  const [isCreating, setIsCreating] = useState(false);
  // On an empty page the first step must say what it is, on a phone too.
  const labelClass = isEmpty ? undefined : "max-sm:sr-only";
  // The journal button needs its aria-label because its text is removed altogether on small
  // screens. The other two hide theirs with sr-only, which still gives them a name.
  return (
    <>
      <PortfolioHeader
        title={t("comptes.title")}
        Icone={Landmark}
        subtitle={t("comptes.subtitle")}
        rightSlot={
          <>
            {journalSize > 0 && (
              <Button
                title={t("comptes.journalLink", { count: journalSize })}
                aria-label={t("comptes.journalLink", { count: journalSize })}
                onClick={() => navigate("/transactions")}
              >
                <History aria-hidden size={16} />
                <span className="max-sm:hidden">{t("comptes.journalLinkShort")}</span>
              </Button>
            )}
            <Button onClick={() => openBrokerImport({ thenShowJournal: true })}>
              <FileDown aria-hidden size={16} />
              <span className={labelClass}>{t("comptes.importBroker")}</span>
            </Button>
            <Button variant="primary" onClick={() => setIsCreating(true)}>
              <Plus aria-hidden size={16} />
              <span className={labelClass}>{t("comptes.newAccount")}</span>
            </Button>
          </>
        }
      />
      <CreateAccountDialog
        open={isCreating}
        onClose={() => setIsCreating(false)}
        onCreated={(id) => navigate(`/comptes/${id}`)}
      />
    </>
  );
}

/**
 * The callback is used only when hasArchived is true; otherwise there is nothing to reveal and no
 * button is drawn.
 */
interface EmptyAccountsProps {
  hasArchived: boolean;
  onShowArchived: () => void;
}

/**
 * Tells apart a page whose accounts are all archived, or hidden by the filter, from one with no
 * archived account, which gets the texts for a fresh start.
 */
function EmptyAccounts({ hasArchived, onShowArchived }: EmptyAccountsProps) {
  const { t } = useTranslation();
  return hasArchived ? (
    <EmptyState
      title={t("comptes.emptyActive.title")}
      action={<Button onClick={onShowArchived}>{t("comptes.emptyActive.showArchived")}</Button>}
    >
      {t("comptes.emptyActive.body")}
    </EmptyState>
  ) : (
    <EmptyState title={t("comptes.emptyActive.titleFresh")}>
      {t("comptes.emptyActive.bodyFresh")}
    </EmptyState>
  );
}

/**
 * The 40% minimum caps the grid at two columns, since three would need 120% of the width. The
 * 20rem floor brings it back to one column when two cards and the 1rem gap don't fit, that is
 * below 41rem. In 50rem, 40% is 20rem and two columns of 24.5rem result. With auto-fill a lone
 * card keeps to its column instead of stretching over the row.
 */
function CardGrid({ children }: { children: ReactNode }) {
  return (
    <div className="grid grid-cols-1 gap-4 sm:grid-cols-[repeat(auto-fill,minmax(max(20rem,40%),1fr))]">
      {children}
    </div>
  );
}

/**
 * Draws its heading even without children, so the callers render it only for a list that has
 * entries.
 */
function TitledCards({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h2 className="mb-3 text-lg font-semibold">{title}</h2>
      <CardGrid>{children}</CardGrid>
    </section>
  );
}
