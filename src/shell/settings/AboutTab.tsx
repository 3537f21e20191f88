/*
 * Shows the settings tab about the product: version, build, help and legal links, data sources,
 * privacy, and the diagnostic journal. Nothing is passed between the cards; each keeps the state
 * of its own dialogs and renders them inside itself. The privacy policy and the licences go
 * through useLateDialog, which leaves their code unloaded until a first click, while the changelog
 * and the tour are ordinary children with an open flag. What the tab changes outside itself are
 * the wizard's settings and, from the tour, the demo mode.
 */
import { BookOpen, Compass, ShieldCheck } from "lucide-react";
import { type ComponentType, useState } from "react";
import { useTranslation } from "react-i18next";
import { Link } from "react-router";
import { buildInfoString } from "../../core/errors/bugReport";
import { keepSettings } from "../../core/portfolio/keepSettings";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useHasUnseenChanges } from "../../core/settings/whatsNew";
import { DataSourcesCard } from "../../features/ai/settings/DataSourcesCard";
import { OnboardingWizard } from "../../features/onboarding/OnboardingWizard";
import { APP_VERSION, LEGAL_PAGES } from "../../platform/product";
import { Badge } from "../../ui/Badge";
import { BrandLogo } from "../../ui/BrandLogo";
import { Button } from "../../ui/Button";
import { Card, CardContent, CardHeader, CardTitle } from "../../ui/Card";
import { lazy } from "../../ui/lazy";
import { bold, RichText } from "../../ui/RichText";
import { ChangelogDialog } from "../changelog/ChangelogDialog";
import { DiagnosticJournal, SupportContact } from "./SupportCards";

/**
 * The module exports the dialog by name, but a lazy component is taken from the default export,
 * hence the small object built here. It stays at module level: made during a render, it would be a
 * new component type each time and lose its state.
 */
const PrivacyDialog = lazy(() =>
  import("../../features/docs/privacy/PrivacyDialog").then((module) => ({
    default: module.PrivacyDialog,
  })),
);

const LicensesDialog = lazy(() =>
  import("../../features/docs/credits/LicensesDialog").then((module) => ({
    default: module.LicensesDialog,
  })),
);

const TEXTS = "parametres.about";

/**
 * The two numbered tags of the privacy texts both stand for bold. A text with a third tag would
 * need an entry here.
 */
const BOLD = { 0: bold, 1: bold };

export function AboutTab() {
  return (
    <div className="space-y-6">
      <ProductCard />
      <DataSourcesCard />
      <PrivacyCard />
      <DiagnosticJournal />
    </div>
  );
}

/**
 * The four rules are suffixes of translation keys: "NoTracking" is looked up as
 * parametres.about.privacyNoTracking. Searching the code for a full key therefore finds nothing,
 * and renaming one in the translations must be matched in the list.
 */
function PrivacyCard() {
  const { t } = useTranslation();
  // The first element is false until the button is pressed, which React renders as nothing, so it
  // can stand in the card from the start.
  const [policy, openPolicy] = useLateDialog(PrivacyDialog);
  return (
    <Card>
      <CardHeader>
        <CardTitle className="flex items-center gap-2">
          <ShieldCheck aria-hidden size={18} className="text-muted" />
          {t(`${TEXTS}.privacyTitle`)}
        </CardTitle>
      </CardHeader>
      <CardContent className="space-y-2 text-muted">
        <p>
          <RichText i18nKey={`${TEXTS}.privacyIntro`} tags={BOLD} />
        </p>
        <ul className="space-y-1">
          {["LocalStorage", "NoTracking", "Providers", "BugReports"].map((rule) => (
            <li key={rule} className="flex gap-2">
              <span aria-hidden className="text-gain">
                ✓
              </span>
              <span>
                <RichText i18nKey={`${TEXTS}.privacy${rule}`} tags={BOLD} />
              </span>
            </li>
          ))}
        </ul>
        <Button onClick={openPolicy}>{t(`${TEXTS}.privacyButton`)}</Button>
      </CardContent>
      {policy}
    </Card>
  );
}

/** Loaded when it is first asked for, and kept from then on with what was typed in it. */
function useLateDialog(Dialog: ComponentType<{ open: boolean; onClose: () => void }>) {
  // Three states and not a boolean, because "never opened" and "closed again" differ: the first
  // must not mount the dialog, the second must keep it mounted.
  const [state, setState] = useState<"unused" | "open" | "closed">("unused");
  // Mounting is what starts the loading. After a close the element stays with open set to false,
  // so the state inside it survives until the card itself is unmounted, for example when the user
  // leaves the tab.
  const dialog = state !== "unused" && (
    <Dialog open={state === "open"} onClose={() => setState("closed")} />
  );
  // Without "as const" the type would be an array of either element, and callers could not take
  // the dialog and its opener apart by position.
  return [dialog, () => setState("open")] as const;
}

/**
 * Holds three dialogs with separate states. Only the licences wait for a first click before they
 * are mounted; the changelog and the wizard are there from the first render and just get told
 * whether they are open.
 */
function ProductCard() {
  const { t, i18n } = useTranslation();
  const hasNews = useHasUnseenChanges();
  const [isChangelogOpen, setIsChangelogOpen] = useState(false);
  const [isTourOpen, setIsTourOpen] = useState(false);
  const [licenses, openLicenses] = useLateDialog(LicensesDialog);
  // The marks for a seen and a skipped wizard are taken back before it opens, and the call is
  // awaited. If keeping the settings fails, the tour does not open.
  const replayTour = async () => {
    await keepSettings({ wizardSeen: false, wizardSkipped: false });
    setIsTourOpen(true);
  };
  // The language may carry a region, so its beginning is compared: "en-GB" gives the English page.
  // Every other language gets the French one, "de" as well as "fr".
  const legalPage = LEGAL_PAGES[i18n.language.startsWith("en") ? "en" : "fr"];
  return (
    <Card>
      <CardHeader>
        <CardTitle>{t(`${TEXTS}.title`)}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-4">
        <div className="flex items-center gap-4">
          <BrandLogo size="lg" />
          <div>
            <p data-testid="about-product-name" className="text-xl font-semibold">
              Kestrovane
            </p>
            <button
              type="button"
              title={t(`${TEXTS}.versionHistoryTitle`)}
              onClick={() => setIsChangelogOpen(true)}
              className="inline-flex min-h-10 items-center gap-2 font-medium text-brand hover:underline"
            >
              v{APP_VERSION}
              {hasNews && (
                <Badge data-testid="nouveautes-a-voir-apropos" variant="blue">
                  {t("changelog.nouveautes")}
                </Badge>
              )}
            </button>
            <p
              title={t(`${TEXTS}.buildInfoTitle`)}
              className="text-xs whitespace-nowrap text-muted uppercase sm:tracking-wide"
            >
              {t(`${TEXTS}.buildLabel`, { info: buildInfoString() })}
            </p>
          </div>
        </div>
        <p className="text-sm text-muted">
          TypeScript · React · Vite · Tailwind CSS
          <br />
          {t(`${TEXTS}.dataSourcesLine`)}
        </p>
        <div data-testid="about-actions" className="flex flex-wrap gap-2">
          <Button title={t(`${TEXTS}.replayTourTitle`)} onClick={replayTour}>
            <Compass aria-hidden size={16} />
            {t(`${TEXTS}.replayTourButton`)}
          </Button>
          <Link
            to="/aide"
            title={t(`${TEXTS}.docLinkTitle`)}
            className="inline-flex min-h-10 items-center gap-2 px-4 font-medium text-brand hover:underline"
          >
            <BookOpen aria-hidden size={16} />
            {t(`${TEXTS}.docLinkButton`)}
          </Link>
        </div>
        <div className="border-t border-border pt-4">
          <SupportContact />
        </div>
        <div className="space-y-1 border-t border-border pt-4 text-sm text-muted">
          <p>{t(`${TEXTS}.copyright`, { year: new Date().getFullYear() })}</p>
          <p>{t(`${TEXTS}.trademarks`)}</p>
          <p data-testid="about-legal-links">
            <a
              href={legalPage}
              target="_blank"
              rel="noopener noreferrer"
              className="inline-flex min-h-10 items-center text-brand hover:underline"
            >
              {t(`${TEXTS}.legalLink`)}
            </a>
            <span aria-hidden> · </span>
            <button
              type="button"
              onClick={openLicenses}
              className="inline-flex min-h-10 items-center text-brand hover:underline"
            >
              {t(`${TEXTS}.licensesLink`)}
            </button>
          </p>
        </div>
      </CardContent>
      <ChangelogDialog open={isChangelogOpen} onClose={() => setIsChangelogOpen(false)} />
      {licenses}
      <OnboardingWizard
        open={isTourOpen}
        onClose={() => setIsTourOpen(false)}
        onLaunchDemo={() => void portfolioStore.getState().enterDemoMode()}
      />
    </Card>
  );
}
