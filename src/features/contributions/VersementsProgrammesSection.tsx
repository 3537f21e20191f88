/*
 * Lists the scheduled contributions of one account, and lets its user add, edit, suspend or delete
 * them. The section itself holds no copy of the programmes: they come with the account prop, and
 * the rows write their changes to the portfolio store. Its one piece of state says what the dialog
 * is open for. The supports of the account are looked up here once and handed to the rows, which
 * need them to name the funds of a programme and to notice one that is gone.
 */
import { Pause, Pencil, Play, Plus, Trash2 } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { Account, ScheduledContribution } from "../../core/accounts/records";
import { formatCurrency } from "../../core/format/numbers";
import { amountToText } from "../../core/format/parseAmount";
import type { ContributionLists } from "../../core/portfolio/accounts/accountActions";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { findSecurity } from "../../core/reference/securities";
import { openConfirm } from "../../core/requests/dialogs";
import { alertSaveFailure } from "../../core/requests/saveFailure";
import { Badge } from "../../ui/Badge";
import { Button } from "../../ui/Button";
import { Card } from "../../ui/Card";
import { IconButton } from "../../ui/IconButton";
import { EcheancesPendingBanner } from "./EcheancesPendingBanner";
import { formatLongDay } from "./formatLongDay";
import { ProgrammeVersementDialog } from "./ProgrammeVersementDialog";
import { deleteProgramme, nextInstalmentDate } from "./schedule";
import { type AccountSupport, useAccountSupports } from "./useContributions";

/**
 * Root of the translation keys. Full keys are put together when they are used, so a text search
 * for a whole key doesn't lead here.
 */
const TEXTS = "versementsProgrammes";

/** The regular contributions to a contract. An archived contract only shows them. */
export function VersementsProgrammesSection({
  account,
  onAddSupport,
}: {
  account: Account;
  onAddSupport: () => void;
}) {
  const { t } = useTranslation();
  const supports = useAccountSupports(account.id);
  // Null keeps the dialog closed, "new" opens it without a programme, and a programme opens it for
  // editing that one. Both null and "new" reach the dialog as undefined, so it is the open flag
  // that tells them apart.
  const [edited, setEdited] = useState<ScheduledContribution | "new" | null>(null);
  // An account that has no list yet counts as one with an empty list, and gets the text for that.
  const { versementsProgrammes: programmes = [], archivedAt } = account;
  return (
    <Card className="space-y-4 p-4" data-testid="versements-programmes-section">
      <header className="flex flex-wrap items-start justify-between gap-3">
        <div className="min-w-0 flex-1 basis-64">
          <h2 className="text-lg font-semibold">{t(`${TEXTS}.title`)}</h2>
          <p className="text-sm text-muted">{t(`${TEXTS}.subtitle`)}</p>
        </div>
        {!archivedAt && (
          <Button data-testid="programme-ajouter" onClick={() => setEdited("new")}>
            <Plus aria-hidden size={16} />
            {t(`${TEXTS}.add`)}
          </Button>
        )}
      </header>
      <EcheancesPendingBanner account={account} />
      {programmes.length === 0 ? (
        <p className="text-muted">{t(`${TEXTS}.empty`)}</p>
      ) : (
        <ul className="divide-y divide-border">
          {programmes.map((programme) => (
            <ProgrammeRow
              key={programme.id}
              account={account}
              programme={programme}
              supports={supports}
              onEdit={() => setEdited(programme)}
            />
          ))}
        </ul>
      )}
      <ProgrammeVersementDialog
        open={edited !== null}
        onClose={() => setEdited(null)}
        account={account}
        onAddSupport={onAddSupport}
        programme={edited === "new" || edited === null ? undefined : edited}
      />
    </Card>
  );
}

/**
 * The row gets the whole account, as it needs its currency for the amount, its id for writing and
 * its archived state to hide the buttons.
 */
interface ProgrammeRowProps {
  account: Account;
  programme: ScheduledContribution;
  supports: readonly AccountSupport[];
  onEdit: () => void;
}

/**
 * Shows one programme and changes it in the store directly; only editing goes back to the section,
 * which owns the dialog.
 */
function ProgrammeRow({ account, programme, supports, onEdit }: ProgrammeRowProps) {
  const { t } = useTranslation();
  // The name of the line that is held comes first, then the name kept in the share, then the
  // ticker. A fund that was renamed thus shows its present name, and a deleted one still has a
  // name. The no-break space keeps the percent sign beside its number.
  const split = programme.repartition.map((share) => {
    const name = findSecurity(supports, share)?.nom ?? share.nom ?? share.ticker;
    return `${name} ${amountToText(share.partPct)}\u00a0%`;
  });
  // One share without its line is enough for the warning, even if the other funds of the programme
  // are still held.
  const isOrphan = programme.repartition.some((share) => !findSecurity(supports, share));
  const summary = t(`${TEXTS}.summary`, {
    montant: formatCurrency(programme.montant, account.currency),
    frequence: t(`${TEXTS}.frequencyLabel.${programme.frequency}`),
    jour: programme.dayOfMonth,
  });

  // Takes a function of the stored lists instead of finished lists, so toggle and remove needn't
  // rely on what was last rendered. A failed save goes to alertSaveFailure here, which spares both
  // of them a catch of their own.
  const write = (change: (lists: ContributionLists) => Partial<ContributionLists>) =>
    portfolioStore.getState().changeContributions(account.id, change).catch(alertSaveFailure);
  const toggle = () =>
    write(({ programmes }) => ({
      programmes: programmes.map((stored) => {
        // The other programmes go back as they are, because the whole list is replaced.
        if (stored.id !== programme.id) return stored;
        // The flag is taken out of the record instead of being set to false, so a programme that
        // runs again looks like one that was never suspended.
        const { suspendu, ...running } = stored;
        // Decides by the stored flag, not by the one the row was rendered with.
        return suspendu ? running : { ...running, suspendu: true };
      }),
    }));
  const remove = async () => {
    const isConfirmed = await openConfirm({
      title: t(`${TEXTS}.deleteConfirmTitle`),
      message: t(`${TEXTS}.deleteConfirmMessage`),
      confirmLabel: t(`${TEXTS}.delete`),
      tone: "danger",
    });
    // Until the user has agreed, nothing has been written, so leaving here needs no undoing.
    if (!isConfirmed) return;
    // Hands over the answered instalments along with the programmes, so that whatever has to
    // change in either list is written as one change.
    await write(({ programmes, traitees }) => deleteProgramme(programmes, traitees, programme.id));
  };

  return (
    <li
      className="flex flex-wrap items-center gap-2 py-3 first:pt-0 last:pb-0"
      data-testid="programme-ligne"
    >
      <div className="min-w-0 flex-1 basis-60">
        <p className="flex flex-wrap items-center gap-2 font-medium">
          {summary}
          {programme.suspendu && <Badge variant="gray">{t(`${TEXTS}.suspended`)}</Badge>}
        </p>
        <p className="text-sm text-muted">{split.join(" · ")}</p>
        {!programme.suspendu && (
          <p className="text-sm text-muted">
            <NextDate programme={programme} />
          </p>
        )}
        {isOrphan && <p className="text-sm text-warning">{t(`${TEXTS}.orphan`)}</p>}
      </div>
      {!account.archivedAt && (
        <div className="flex">
          <IconButton label={t(`${TEXTS}.edit`)} onClick={onEdit}>
            <Pencil aria-hidden size={16} />
          </IconButton>
          <IconButton
            label={t(`${TEXTS}.${programme.suspendu ? "resume" : "suspend"}`)}
            onClick={toggle}
          >
            {programme.suspendu ? <Play aria-hidden size={16} /> : <Pause aria-hidden size={16} />}
          </IconButton>
          <IconButton label={t(`${TEXTS}.delete`)} onClick={remove}>
            <Trash2 aria-hidden size={16} />
          </IconButton>
        </div>
      )}
    </li>
  );
}

/**
 * Without a next date, as after the last month of a programme, it says that the programme has
 * ended. The row leaves this out for a suspended programme, whose next date would promise an
 * instalment that isn't proposed.
 */
function NextDate({ programme }: { programme: ScheduledContribution }) {
  const { t } = useTranslation();
  const date = nextInstalmentDate(programme);
  return date ? t(`${TEXTS}.next`, { date: formatLongDay(date) }) : t(`${TEXTS}.ended`);
}
