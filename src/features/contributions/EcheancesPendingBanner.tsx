/*
 * Shows a banner for each contract with instalments to confirm and opens the dialog that answers
 * them. The list component picks the contracts that have programmes; each banner then counts what
 * is due and hides itself at zero. Both banner and dialog compute that count from the account, so
 * it drops as answers are recorded.
 */
import { CalendarClock } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../core/accounts/records";
import { useScopedAccounts } from "../../core/valuation/hooks";
import { Button } from "../../ui/Button";
import { lazy } from "../../ui/lazy";
import { listDueInstalments } from "./schedule";

/**
 * The dialog's code is fetched through a dynamic import, and its named export is handed on as the
 * default one.
 */
const ConfirmEcheancesDialog = lazy(() =>
  import("./ConfirmEcheancesDialog").then((module) => ({
    default: module.ConfirmEcheancesDialog,
  })),
);

/** Counts the instalments of a contract that wait for the user's answer. */
export function EcheancesPendingBanner({ account }: { account: Account }) {
  const { t } = useTranslation();
  const [isConfirming, setIsConfirming] = useState(false);
  // An archived account counts as having nothing due, also when the banner is used outside the
  // list below.
  const count = account.archivedAt
    ? 0
    : listDueInstalments(account.versementsProgrammes, account.echeancesVersement).length;
  // This removes an open dialog together with the banner, so it must stay after the hooks.
  if (count === 0) return null;
  return (
    <>
      <div
        data-testid="echeances-a-confirmer"
        className="flex flex-wrap items-center gap-3 rounded-lg border border-info/40 bg-info-tint px-4 py-3"
      >
        <CalendarClock aria-hidden size={18} className="shrink-0 text-info" />
        <p className="min-w-0 flex-1 basis-44">
          {t("versementsProgrammes.pending.banner", { count })} · {account.label}
        </p>
        <Button variant="primary" onClick={() => setIsConfirming(true)}>
          {t("versementsProgrammes.pending.open")}
        </Button>
      </div>
      {isConfirming && (
        <ConfirmEcheancesDialog
          open
          onClose={() => setIsConfirming(false)}
          accountId={account.id}
        />
      )}
    </>
  );
}

/** One banner for each life insurance or pension contract that has something to confirm. */
export function VersementsPendingBanners() {
  // A contract without the programmes field is treated as having an empty list. Having a programme
  // is enough to pass; whether something is due is left to the banner.
  const contracts = useScopedAccounts().filter(
    ({ type, archivedAt, versementsProgrammes = [] }) =>
      (type === "av" || type === "per") && !archivedAt && versementsProgrammes.length > 0,
  );
  return contracts.map((account) => <EcheancesPendingBanner key={account.id} account={account} />);
}
