/*
 * Greets a user without positions and offers the ways to begin, from a broker file to the demo.
 * What is already known shapes the page: wealth or liabilities change the title and move the net
 * worth above the start section, and a cash balance brings up the account cards. The stored
 * onboarding choice decides which start card leads. A file dropped on the section goes to the same
 * import that the broker card opens.
 */
import { FileDown, House, type LucideIcon, PencilLine, ScanText, Sparkles } from "lucide-react";
import { type DragEvent, useState } from "react";
import { useTranslation } from "react-i18next";
import { Link, useNavigate } from "react-router";
import { useStore } from "zustand";
import type { Account } from "../../core/accounts/records";
import { mergeClassNames } from "../../core/format/classNames";
import { roundCents } from "../../core/format/numbers";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useReading } from "../../core/storage/useReading";
import { useScopedLiabilities, useScopedWealthItems } from "../../core/valuation/hooks";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import { wealthStore } from "../../core/wealth/wealthStore";
import { BrandLogo } from "../../ui/BrandLogo";
import { Button } from "../../ui/Button";
import { RichText } from "../../ui/RichText";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import { AccountCardsGrid } from "../accounts/AccountCardsGrid";
import { CreateAccountDialog } from "../accounts/dialogs/CreateAccountDialog";
import { IMPORT_BACKUP_ID } from "../backup/importButton";
import { NetWorthSection } from "../networth/NetWorthSection";
import { openBrokerImport, openScreenshotImport } from "../requests/openers";

const TEXTS = "synthese.empty";

interface WelcomeProps {
  accounts: readonly Account[];
  /**
   * The overview passes only the accounts' cash, as there are no positions to add to it.
   */
  financialAssetsEur: number;
  onTour: () => void;
}

/** The ways to start, for whoever holds no position yet. */
export function Welcome({ accounts, financialAssetsEur, onTour }: WelcomeProps) {
  const { t } = useTranslation();
  // Only "running" holds the page back. After a failed reading it is still drawn, so that the ways
  // to start stay within reach.
  const readings = [useReading(wealthStore), useReading(liabilitiesStore)];
  // A debt counts like an asset: one liability and no item gives 0 + 1 > 0. The flag also picks
  // the intro and drops the logo.
  const hasWealth = useScopedWealthItems().length + useScopedLiabilities().length > 0;
  const title = t(hasWealth ? `${TEXTS}.addPositionsTitle` : "synthese.welcome");
  // Rounded first, so that a remainder of 0.004 doesn't bring up the account cards. A negative
  // balance does, since the test is for a difference from zero.
  const hasMoney = roundCents(financialAssetsEur) !== 0;
  // One element for two places, of which exactly one is drawn because their conditions are
  // opposite.
  const netWorth = <NetWorthSection financialAssetsEur={financialAssetsEur} />;
  // The result of enterDemoMode is returned to the hook, not dropped. While busy, the button shows
  // as loading and gives up its own icon.
  const { submit: enterDemo, busy } = useSubmitOnce(() =>
    portfolioStore.getState().enterDemoMode(),
  );
  // The hooks all stand above this return, because React needs them called in the same order on
  // each render.
  if (readings.includes("running")) return null; // what comes first depends on them
  return (
    <>
      {hasMoney && <AccountCardsGrid positions={[]} accounts={accounts} />}
      {hasWealth && netWorth}
      <section
        aria-label={title}
        className="space-y-6 rounded-xl border border-border bg-card p-4 sm:p-8"
        onDragOver={(event) => event.preventDefault()}
        onDrop={importDropped}
      >
        <header className="flex flex-col items-center gap-3 text-center">
          {!hasWealth && <BrandLogo size="lg" />}
          <h2 className="text-xl font-semibold">{title}</h2>
          <p className="max-w-prose text-muted">
            {t(`${TEXTS}.${hasWealth ? "addPositionsIntro" : "intro"}`)}
          </p>
        </header>
        <StartCards />
        <div className="flex flex-wrap justify-center gap-2">
          <Button loading={busy} onClick={enterDemo}>
            {!busy && <Sparkles aria-hidden size={16} className="shrink-0" />}
            {t(`${TEXTS}.demoCta`)}
          </Button>
          <Button onClick={onTour}>{t("synthese.startTour")}</Button>
        </div>
        <p className="text-center text-sm text-muted">
          <RichText
            i18nKey={`${TEXTS}.backupImport`}
            tags={{
              // The translated sentence marks the words of the link with this tag, so each
              // language can place the link where its grammar wants it.
              backupLink: (text) => (
                <Link
                  to={`/parametres?tab=data#${IMPORT_BACKUP_ID}`}
                  className="text-brand underline"
                >
                  {text}
                </Link>
              ),
            }}
          />
        </p>
      </section>
      {!hasWealth && netWorth}
    </>
  );
}

/** Without this the browser would leave the application to show the file. */
function importDropped(event: DragEvent): void {
  // The section also prevents the default of dragover: otherwise browsers refuse the drop and this
  // handler isn't called.
  event.preventDefault();
  // Only the first file is taken. Dragged text brings no file, so nothing opens, yet the browser's
  // own reaction is prevented all the same.
  const [file] = event.dataTransfer.files;
  if (file) openBrokerImport({ file, thenShowJournal: true });
}

function StartCards() {
  const navigate = useNavigate();
  // For "patrimoine" the wealth card comes first, highlighted, and is the only one with a call.
  // For any other value, a missing one included, the broker file leads, it and the manual card
  // show a call, and wealth moves to the end.
  const isWealthPath = useStore(
    portfolioStore,
    ({ settings }) => settings.onboardingVoie === "patrimoine",
  );
  // Opens the dialog of the manual card. Once the account exists, the user is taken to its page
  // with add=1 in the query.
  const [isCreating, setIsCreating] = useState(false);
  const wealthCard = (
    <StartCard
      name="patrimoine"
      icon={House}
      isFirst={isWealthPath}
      hasCall={isWealthPath}
      onClick={() => void navigate("/comptes")}
    />
  );
  return (
    <div className="grid grid-cols-1 gap-3 sm:grid-cols-2 xl:grid-cols-4">
      {isWealthPath && wealthCard}
      <StartCard
        name="brokerFile"
        icon={FileDown}
        isFirst={!isWealthPath}
        hasCall={!isWealthPath}
        onClick={() => openBrokerImport({ thenShowJournal: true })}
      />
      <StartCard name="screenshots" icon={ScanText} onClick={openScreenshotImport} />
      <StartCard
        name="manual"
        icon={PencilLine}
        hasCall={!isWealthPath}
        onClick={() => setIsCreating(true)}
      />
      {!isWealthPath && wealthCard}
      <CreateAccountDialog
        open={isCreating}
        onClose={() => setIsCreating(false)}
        onCreated={(id) => void navigate(`/comptes/${id}?add=1`)}
      />
    </div>
  );
}

interface StartCardProps {
  /**
   * Part of the translation keys, not a visible text: "manual" reads synthese.empty.manual.title
   * and .desc, and .cta if hasCall is set. A new name needs these texts.
   */
  name: string;
  icon: LucideIcon;
  isFirst?: boolean;
  /** Says for whom this way is. */
  hasCall?: boolean;
  onClick: () => void;
}

function StartCard(props: StartCardProps) {
  // The icon is renamed with a capital because JSX takes a lowercase tag for an HTML element.
  const { name, icon: Icon, isFirst = false, hasCall = false, onClick } = props;
  const { t } = useTranslation();
  return (
    <button
      type="button"
      onClick={onClick}
      className={mergeClassNames(
        "flex flex-col gap-2 rounded-lg border p-4 text-left transition-colors",
        isFirst ? "border-brand bg-brand-tint" : "border-border hover:border-field",
      )}
    >
      <span className="flex items-center gap-2 font-semibold">
        <Icon aria-hidden size={18} className="text-brand" />
        {t(`${TEXTS}.${name}.title`)}
      </span>
      <span className="text-sm text-muted">{t(`${TEXTS}.${name}.desc`)}</span>
      {hasCall && (
        <span className="mt-auto text-sm font-medium text-brand">{t(`${TEXTS}.${name}.cta`)}</span>
      )}
    </button>
  );
}
