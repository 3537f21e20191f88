/*
 * Builds the actions of an account page in two layouts, a single menu for narrow screens and a row
 * of buttons with two menus from the lg breakpoint on, and lets CSS show one of them. One hook
 * turns the account and its listed lines into action records, so both layouts share labels, locks
 * and export state. Archiving, purging and deleting are separate menu items, shaped by counts of
 * what the account still holds. The archive dialog and its open state sit beside the layouts, so
 * either can open it.
 */
import {
  Archive,
  ArchiveRestore,
  Download,
  Ellipsis,
  Eraser,
  FileDown,
  FileSpreadsheet,
  FileText,
  History,
  PenLine,
  Plus,
  ReceiptText,
  RotateCcw,
  Sheet,
  Trash2,
} from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import type { Account } from "../../../core/accounts/records";
import { envelopeOfDefaultAccount } from "../../../core/accounts/rules";
import { hasStoredAmounts } from "../../../core/portfolio/accounts/storedAmounts";
import { useJournalCount, useStoredLineCount } from "../../../core/valuation/useAccountContents";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Badge } from "../../../ui/Badge";
import { Button } from "../../../ui/Button";
import { IconButton } from "../../../ui/IconButton";
import { Menu, MenuItem, MenuLabel, MenuSeparator } from "../../../ui/Menu";
import { saySaved } from "../../../ui/saySaved";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { openBrokerImport, openTaxSummary } from "../../requests/openers";
import { ArchiveAccountDialog } from "../dialogs/ArchiveAccountDialog";
import {
  deleteAccount,
  purgeJournal,
  purgeStoredLines,
  resetOrphanSnapshot,
} from "../dialogs/accountOperations";
import { type ExportKind, exportAccountLines } from "./exportAccountLines";

/**
 * heldCount and listedLines cannot replace each other. With 10 open lines and a filter that leaves
 * 3, deletion is told 10 while an export is given 3.
 */
interface AccountActionsProps {
  account: Account;
  /** Open lines, whatever the filters show. */
  heldCount: number;
  /** What the page lists at the moment: the exports hold the same. */
  listedLines: ValuedPosition[];
  onAdd: () => void;
  onAddManual: () => void;
}

/** Everything that can be done with the account. */
export function AccountActions(props: AccountActionsProps) {
  // Called once, above both layouts. A call in each would give each its own exporting state, and
  // an export started in one would leave the other enabled.
  const actions = useAccountActions(props);
  const [isArchiving, setIsArchiving] = useState(false);
  const navigate = useNavigate();
  // The same element goes to both layouts, and its archive item only raises the flag here. The
  // dialog is rendered outside the menus, so it does not depend on a menu staying open.
  const manageItems = <ManageItems {...props} onArchive={() => setIsArchiving(true)} />;
  return (
    <>
      <div className="lg:hidden">
        <ActionsMenu actions={actions} manageItems={manageItems} />
      </div>
      <div className="hidden flex-wrap gap-2 lg:flex">
        <ActionButtons actions={actions} manageItems={manageItems} />
      </div>
      <ArchiveAccountDialog
        account={props.account}
        open={isArchiving}
        onClose={() => setIsArchiving(false)}
        onArchived={() => navigate("/comptes")}
      />
    </>
  );
}

/**
 * The menu shows label, the button row shortLabel, and both use title as the tooltip. A locked
 * action stays in the list with disabled set and a title that tells why, rather than being left
 * out.
 */
interface AccountAction {
  key: string;
  icon: ReactNode;
  /** In the menu of a phone. */
  label: string;
  /** On its button. */
  shortLabel: string;
  title: string;
  disabled: boolean;
  run: () => void;
}

function useAccountActions({ account, listedLines, onAdd, onAddManual }: AccountActionsProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const journalCount = useJournalCount(account.id);
  const [exporting, setExporting] = useState<ExportKind | null>(null);
  // The kind is stored before the work starts, which turns canExport false in both layouts and
  // gives the export button its busy label. The finally clears it on success and failure alike, so
  // a failed export does not leave the menus locked. saySaved is reached only when the export
  // resolves.
  const { submit: startExport } = useSubmitOnce(async (kind: ExportKind) => {
    setExporting(kind);
    const saving = exportAccountLines(kind, listedLines, account);
    saySaved(await saving.finally(() => setExporting(null)));
  });

  const isArchived = Boolean(account.archivedAt);
  const add: AccountAction = {
    key: "add",
    icon: <Plus aria-hidden size={16} />,
    label: t("accountDetail.addPosition.label"),
    shortLabel: t("accountDetail.addPosition.label"),
    title: t(
      isArchived ? "accountDetail.addPosition.lockedTooltip" : "accountDetail.addPosition.label",
    ),
    disabled: isArchived,
    run: onAdd,
  };
  // Array order is display order in both layouts. The journal entry stays enabled on an archived
  // account, as it only leads to another page; adding and importing are locked.
  const others: AccountAction[] = [
    {
      key: "manual",
      icon: <PenLine aria-hidden size={16} />,
      label: t("accountDetail.manualSupport.label"),
      shortLabel: t("accountDetail.manualSupport.label"),
      title: t(
        isArchived
          ? "accountDetail.manualSupport.lockedTooltip"
          : "accountDetail.manualSupport.tooltip",
      ),
      disabled: isArchived,
      run: onAddManual,
    },
    {
      key: "import",
      icon: <FileDown aria-hidden size={16} />,
      label: t("accountDetail.importBroker.label"),
      shortLabel: t("accountDetail.importBroker.label"),
      title: t(
        isArchived
          ? "accountDetail.importBroker.lockedTooltip"
          : "accountDetail.importBroker.tooltip",
      ),
      disabled: isArchived,
      run: () => openBrokerImport({ accountId: account.id, thenShowJournal: true }),
    },
    {
      key: "journal",
      icon: <History aria-hidden size={16} />,
      label: t("accountDetail.journal.menuLabel"),
      shortLabel: t("accountDetail.journal.label"),
      title: t("accountDetail.journal.tooltip"),
      disabled: false,
      // Encoding keeps an id that contains & or # inside this one query parameter.
      run: () => navigate(`/transactions?accountId=${encodeURIComponent(account.id)}`),
    },
  ];
  // The tax entry is absent while the journal is empty, and present but disabled when an archived
  // account has entries.
  if (journalCount > 0) {
    others.push({
      key: "tax",
      icon: <ReceiptText aria-hidden size={16} />,
      label: t("accountDetail.ifu.label"),
      shortLabel: t("accountDetail.ifu.shortLabel"),
      title: t(isArchived ? "accountDetail.ifu.lockedTooltip" : "accountDetail.ifu.tooltip"),
      disabled: isArchived,
      run: () => openTaxSummary(account.id),
    });
  }
  // An empty list cannot be exported, and neither can a second file while one is under way: 3
  // listed lines during a csv export give false, then true again once exporting is back to null.
  const canExport = listedLines.length > 0 && exporting === null;
  return {
    add,
    others,
    lockedReason: isArchived ? add.title : "",
    exporting,
    canExport,
    isEmpty: listedLines.length === 0,
    startExport,
  };
}

interface ActionsProps {
  actions: ReturnType<typeof useAccountActions>;
  manageItems: ReactNode;
}

/**
 * On an archived account lockedReason is written out as a label at the top, because the tooltips
 * of the disabled items need a pointer to hover with.
 */
function ActionsMenu({ actions, manageItems }: ActionsProps) {
  const { t } = useTranslation();
  return (
    <Menu
      className="max-w-[calc(100vw-1rem)]"
      trigger={
        <Button
          aria-label={t("accountDetail.actions.menuTooltip")}
          title={t("accountDetail.actions.menuTooltip")}
        >
          <Ellipsis aria-hidden size={16} />
          {t("accountDetail.actions.menuLabel")}
        </Button>
      }
    >
      {actions.lockedReason && <MenuLabel>{actions.lockedReason}</MenuLabel>}
      {[actions.add, ...actions.others].map(({ key, icon, label, title, disabled, run }) => (
        <MenuItem key={key} icon={icon} title={title} disabled={disabled} onSelect={run}>
          {label}
        </MenuItem>
      ))}
      <MenuSeparator />
      <MenuLabel>{t("accountDetail.export.sectionLabel")}</MenuLabel>
      <ExportItems actions={actions} />
      <MenuSeparator />
      <MenuLabel>{t("accountDetail.manage.sectionLabel")}</MenuLabel>
      {manageItems}
    </Menu>
  );
}

/**
 * These are translation keys, resolved at render. The Record type makes the compiler ask for a
 * busy label when ExportKind gains a kind.
 */
const BUSY_LABELS: Record<ExportKind, string> = {
  csv: "accountDetail.export.busyCsv",
  excel: "accountDetail.export.busyExcel",
  pdf: "accountDetail.export.busyPdf",
};

/**
 * The export trigger is disabled both for an empty list and during an export: isEmpty picks the
 * tooltip that explains the first case, and the busy label tells the second.
 */
function ActionButtons({ actions, manageItems }: ActionsProps) {
  const { t } = useTranslation();
  const { add, others, exporting, canExport, isEmpty } = actions;
  return (
    <>
      <Button variant="primary" title={add.title} disabled={add.disabled} onClick={add.run}>
        {add.icon}
        {add.shortLabel}
      </Button>
      {others.map(({ key, icon, shortLabel, title, disabled, run }) => (
        <Button key={key} title={title} disabled={disabled} onClick={run}>
          {icon}
          {shortLabel}
        </Button>
      ))}
      <Menu
        trigger={
          <Button
            disabled={!canExport}
            title={t(
              isEmpty ? "accountDetail.export.emptyTooltip" : "accountDetail.export.tooltip",
            )}
          >
            <Download aria-hidden size={16} />
            {t(exporting ? BUSY_LABELS[exporting] : "accountDetail.export.button")}
          </Button>
        }
      >
        <ExportItems actions={actions} />
      </Menu>
      <Menu
        trigger={
          <IconButton label={t("accountDetail.manage.menuTooltip")}>
            <Ellipsis aria-hidden size={18} />
          </IconButton>
        }
      >
        {manageItems}
      </Menu>
    </>
  );
}

/**
 * With as const each kind stays a literal, which startExport accepts and from which the
 * translation keys are built: "csv" gives accountDetail.export.csv and
 * accountDetail.export.csvHint. Array order is menu order.
 */
const EXPORTS = [
  { kind: "csv", Icon: FileText },
  { kind: "excel", Icon: FileSpreadsheet },
  { kind: "pdf", Icon: Sheet },
] as const;

/**
 * Each item checks canExport itself, because the narrow menu opens even when nothing can be
 * exported; its trigger, unlike the wide export button, is not disabled.
 */
function ExportItems({ actions }: Pick<ActionsProps, "actions">) {
  const { t } = useTranslation();
  return EXPORTS.map(({ kind, Icon }) => (
    <MenuItem
      key={kind}
      icon={<Icon aria-hidden size={16} />}
      disabled={!actions.canExport}
      onSelect={() => void actions.startExport(kind)}
    >
      <span>
        {t(`accountDetail.export.${kind}`)}
        <span className="block text-xs text-muted">{t(`accountDetail.export.${kind}Hint`)}</span>
      </span>
    </MenuItem>
  ));
}

interface ManageItemsProps extends Pick<AccountActionsProps, "account" | "heldCount"> {
  onArchive: () => void;
}

/**
 * Whether deletion is offered depends on remaining. A default account with 3 stored lines and 2
 * journal entries gets 5: the delete item is disabled, loses its danger tone, shows the count in a
 * badge and is followed by an explanation. Any other account gets 0, so its delete item stays
 * enabled whatever it holds.
 */
function ManageItems({ account, heldCount, onArchive }: ManageItemsProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const journalCount = useJournalCount(account.id);
  const storedCount = useStoredLineCount(account.id);
  const isArchived = Boolean(account.archivedAt);
  // Stored amounts count as orphans once the account is archived and no journal entry is left. A
  // single remaining entry hides the reset item and shows the journal purge instead.
  const hasOrphanAmounts = isArchived && journalCount === 0 && hasStoredAmounts(account);
  // Lines entered before accounts existed name no account and hang on the default ones.
  const remaining = envelopeOfDefaultAccount(account.id) ? storedCount + journalCount : 0;
  // The page is left only when deleteAccount resolves to a truthy value; otherwise the user stays
  // on the account.
  const removeAccount = async () => {
    if (await deleteAccount(account, heldCount, "page")) navigate("/comptes");
  };
  // The capital letter matters, since JSX takes a lowercase tag for an HTML element.
  const ArchiveIcon = isArchived ? ArchiveRestore : Archive;
  return (
    <>
      <MenuItem icon={<ArchiveIcon aria-hidden size={16} />} onSelect={onArchive}>
        {t(isArchived ? "accountDetail.manage.reopen" : "accountDetail.manage.archive")}
      </MenuItem>
      {journalCount > 0 && (
        <MenuItem
          icon={<Eraser aria-hidden size={16} />}
          title={t("accountDetail.purgeJournal.itemTooltip")}
          onSelect={() => void purgeJournal(account)}
        >
          {t("accountDetail.purgeJournal.itemLabel", { count: journalCount })}
        </MenuItem>
      )}
      {storedCount > 0 && (
        <MenuItem
          icon={<Eraser aria-hidden size={16} />}
          title={t("accountDetail.purgePositions.itemTooltip")}
          onSelect={() => void purgeStoredLines(account)}
        >
          {t("accountDetail.purgePositions.itemLabel", { count: storedCount })}
        </MenuItem>
      )}
      {hasOrphanAmounts && (
        <MenuItem
          icon={<RotateCcw aria-hidden size={16} />}
          title={t("accountDetail.resetSnapshot.itemTooltip")}
          onSelect={() => void resetOrphanSnapshot(account)}
        >
          {t("accountDetail.resetSnapshot.itemLabel")}
        </MenuItem>
      )}
      <MenuSeparator />
      <MenuItem
        tone={remaining > 0 ? undefined : "danger"}
        disabled={remaining > 0}
        icon={<Trash2 aria-hidden size={16} />}
        title={t("accountDetail.delete.tooltip")}
        onSelect={() => void removeAccount()}
      >
        {t("accountDetail.delete.label")}
        {remaining > 0 && (
          <Badge>{t("accountDetail.delete.defaultBadge", { count: remaining })}</Badge>
        )}
      </MenuItem>
      {remaining > 0 && <DeleteDefaultExplanation remaining={remaining} />}
    </>
  );
}

function DeleteDefaultExplanation({ remaining }: { remaining: number }) {
  const { t } = useTranslation();
  return (
    <p data-testid="delete-default-explication" className="max-w-80 px-3 pb-2 text-xs text-muted">
      {t("accountDetail.delete.defaultTooltip", { count: remaining })}
    </p>
  );
}
