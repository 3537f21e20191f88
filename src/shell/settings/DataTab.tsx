/*
 * Lays out the data tab and holds its handlers for the demonstration, the reset of the portfolio
 * and the clearing of caches. The handlers run inside useSubmitOnce, whose busy flag feeds the
 * loading state of the button. All but the clearing of quotes ask for confirmation first, then
 * call a store and wait for it before they announce anything. A store can refuse in demonstration
 * mode without throwing, so some handlers look at the mode again after the call. Failures go to an
 * alert beside the reset button or to the shared dialog for failed saves.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { recordError } from "../../core/errors/errorJournal";
import { mergeClassNames } from "../../core/format/classNames";
import { messageOf } from "../../core/format/messageOf";
import { isDemoActive } from "../../core/portfolio/demo/demoGuards";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { openConfirm } from "../../core/requests/dialogs";
import { alertSaveFailure } from "../../core/requests/saveFailure";
import { useEnrichedPositions } from "../../core/valuation/hooks";
import { analysisStore } from "../../features/ai/analysis/analysisStore";
import { BackupCard } from "../../features/backup/BackupCard";
import { VaultSettingsCard } from "../../features/vault/settings/VaultSettingsCard";
import { Button } from "../../ui/Button";
import { Card, CardContent, CardHeader, CardTitle } from "../../ui/Card";
import { DisabledReason } from "../../ui/DisabledReason";
import { postNotice } from "../../ui/NoticeLine";
import { bold, RichText } from "../../ui/RichText";
import { usePassingMessage } from "../../ui/usePassingMessage";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import { confirmExitDemo } from "../layout/DemoModeBanner";
import { ExpertHistorySettings } from "./ExpertCards";

/**
 * Prefix of the tab's translation keys; each component appends its own group, such as `demo` or
 * `danger`.
 */
const TEXTS = "parametres.data";

export function DataTab() {
  return (
    <div className="space-y-6">
      <VaultSettingsCard />
      <ExpertHistorySettings />
      <BackupCard>
        <DemoSection />
        <DangerZone />
      </BackupCard>
      <MaintenanceCard />
    </div>
  );
}

/**
 * Offers the way into the demonstration or out of it, depending on the current mode, with one
 * button and one frame for both.
 */
function DemoSection() {
  const { t } = useTranslation();
  const isDemoMode = useStore(portfolioStore, (state) => state.isDemoMode);
  // Counts the enriched positions and not those of the portfolio record, so someone whose holdings
  // exist in the transaction journal alone is also told that they will come back.
  const count = useEnrichedPositions().length;

  const { submit: enter, busy: isEntering } = useSubmitOnce(async () => {
    // The count chooses the text: with 1 position the message mentions it, with 0 the variant for
    // an empty portfolio is used.
    const isConfirmed = await openConfirm({
      title: t(`${TEXTS}.demo.enterConfirmTitle`),
      message:
        count > 0
          ? t(`${TEXTS}.demo.enterConfirmMessage`, { count })
          : t(`${TEXTS}.demo.enterConfirmMessageEmpty`),
      confirmLabel: t(`${TEXTS}.demo.enterConfirmLabel`),
    });
    if (!isConfirmed) return;
    // Returning normally does not prove that the mode was entered. The store is therefore asked
    // again below, since `isDemoMode` in this closure still has the value of the render that
    // created it.
    await portfolioStore.getState().enterDemoMode();
    // A refusal has told its own story already.
    if (!isDemoActive()) return;
    postNotice(t(`${TEXTS}.demo.demoLoaded`), 3000);
  });

  // confirmExitDemo covers both the question and the return to the real data. A false answer ends
  // the handler without a word, so "restored" is not claimed after a cancelled or failed return.
  const { submit: exit, busy: isLeaving } = useSubmitOnce(async () => {
    if (!(await confirmExitDemo())) return;
    postNotice(t(`${TEXTS}.demo.realRestored`), 3000);
  });

  // One button serves both directions, so its loading state joins both flags: the mode may already
  // have changed, and with it the button's label, while the handler that changed it is still
  // finishing.
  return (
    <section
      id="demo"
      className={mergeClassNames(
        "space-y-3 rounded-lg border border-border p-4",
        isDemoMode && "border-warning bg-warning-tint",
      )}
    >
      <h3 className="font-semibold">
        🎭 {t(`${TEXTS}.demo.title`)} {isDemoMode && t(`${TEXTS}.demo.activeSuffix`)}
      </h3>
      <p className="text-muted">
        <RichText i18nKey={`${TEXTS}.demo.${isDemoMode ? "activeIntro" : "loadIntro"}`} />{" "}
        {!isDemoMode && count > 0 && (
          <RichText i18nKey={`${TEXTS}.demo.loadSavedFragment`} count={count} />
        )}
      </p>
      <Button onClick={isDemoMode ? exit : enter} loading={isEntering || isLeaving}>
        {t(`${TEXTS}.demo.${isDemoMode ? "exitButton" : "loadButton"}`)}
      </Button>
    </section>
  );
}

/**
 * Resets the portfolio after a confirmation. In the demonstration the button is disabled, and its
 * `aria-describedby` points to the reason shown below, an element that exists in that mode alone.
 */
function DangerZone() {
  const { t } = useTranslation();
  const isDemoMode = useStore(portfolioStore, (state) => state.isDemoMode);
  // Success and failure are kept apart: the success message passes by itself, while an error stays
  // until the next confirmed attempt.
  const [done, showDone] = usePassingMessage(4000);
  const [error, setError] = useState("");

  const { submit: reset, busy } = useSubmitOnce(async () => {
    // The dialog's promise gives just yes or no, so the state of the checkbox is carried out
    // through this variable. It starts at false, which is also what counts if the box is never
    // touched, and it is new for each run.
    let toutEffacer = false;
    const isConfirmed = await openConfirm({
      tone: "danger",
      title: t(`${TEXTS}.danger.resetConfirmTitle`),
      message: t(`${TEXTS}.danger.resetConfirmMessage`),
      warning: t(`${TEXTS}.danger.resetConfirmWarning`),
      confirmLabel: t(`${TEXTS}.danger.resetConfirmLabel`),
      checkboxLabel: t(`${TEXTS}.danger.resetAlsoWealth`),
      // Called on each change, so the last state before the confirmation is the one that is used.
      onCheckbox: (isChecked) => {
        toutEffacer = isChecked;
      },
    });
    // Leaves before the error is cleared: cancelling keeps the message of an earlier failure in
    // view.
    if (!isConfirmed) return;
    // Cleared before the attempt, or an old alert would stand beside the message of a reset that
    // worked.
    setError("");
    try {
      await portfolioStore.getState().resetPortfolio({ toutEffacer });
      // Inside the `try` and after the `await`, so it is reached only when the reset has resolved.
      showDone(t(`${TEXTS}.danger.resetDone`));
    } catch (failure) {
      // Noted in the error journal as well as shown, because the alert on screen vanishes with the
      // tab. The context is a fixed text and does not follow the interface language.
      recordError(failure, { source: "application", contexte: "réinitialisation du portefeuille" });
      // A message found in the failure is quoted: an error saying "Stockage plein" becomes "Erreur
      // : Stockage plein". Without one, the general text is shown in place of a sentence with a
      // gap.
      const reason = messageOf(failure, "");
      setError(
        reason
          ? t(`${TEXTS}.danger.resetError`, { error: reason })
          : t(`${TEXTS}.danger.resetErrorUnknown`),
      );
    }
  });

  return (
    <section className="space-y-3 rounded-lg border border-loss/40 p-4">
      <h3 className="font-semibold">{t(`${TEXTS}.danger.title`)}</h3>
      <p className="text-muted">
        <RichText i18nKey={`${TEXTS}.danger.erasesNote`} tags={BOLD} />
      </p>
      <p className="text-muted">
        <RichText i18nKey={`${TEXTS}.danger.preservedNote`} tags={BOLD} />
      </p>
      <div className="flex flex-wrap items-center gap-3">
        <Button
          variant="danger"
          onClick={reset}
          loading={busy}
          disabled={isDemoMode}
          aria-describedby={isDemoMode ? "reset-blocked" : undefined}
        >
          {t(`${TEXTS}.danger.resetButton`)}
        </Button>
        <span role="status" className="font-medium text-gain">
          {done}
        </span>
        {error && (
          <span role="alert" className="font-medium text-loss">
            {error}
          </span>
        )}
      </div>
      {isDemoMode && (
        <DisabledReason id="reset-blocked">{t(`${TEXTS}.danger.resetBlockedDemo`)}</DisabledReason>
      )}
      <p className="text-sm text-muted">
        <RichText i18nKey={`${TEXTS}.danger.exportTip`} tags={BOLD} />
      </p>
    </section>
  );
}

/**
 * Both actions report through the same status line, so the later message takes the place of the
 * earlier one.
 */
function MaintenanceCard() {
  const { t } = useTranslation();
  const [done, showDone] = usePassingMessage(4000);
  // Runs without a confirmation, unlike the clearing of analyses.
  const { submit: clearQuotes, busy: isClearingQuotes } = useSubmitOnce(async () => {
    const clearing = portfolioStore.getState().clearQuotesCache();
    // The failure handler is the second argument of `then`, so it receives a rejected clearing but
    // not an error raised by the success handler. Awaiting the chain keeps the button busy until
    // one of the two has run.
    await clearing.then(() => showDone(t(`${TEXTS}.maintenance.quotesCleared`)), alertSaveFailure);
  });
  const { submit: clearAnalyses, busy: isClearingAnalyses } = useSubmitOnce(async () => {
    // Asked before the store is touched, in the demonstration too; there the refusal comes from
    // the store after the confirmation.
    const isConfirmed = await openConfirm({
      tone: "danger",
      title: t(`${TEXTS}.maintenance.clearAnalysesConfirmTitle`),
      message: t(`${TEXTS}.maintenance.clearAnalysesConfirmMessage`),
      warning: t(`${TEXTS}.maintenance.clearAnalysesConfirmWarning`),
      confirmLabel: t(`${TEXTS}.maintenance.clearAnalysesConfirmLabel`),
    });
    if (!isConfirmed) return;
    const clearing = analysisStore.getState().clearAnalyses();
    // A refused clearing resolves like a successful one, hence the look at the mode before success
    // is announced. A rejection goes to alertSaveFailure instead.
    await clearing.then(() => {
      // In the demonstration the store has refused, and said so.
      if (!isDemoActive()) showDone(t(`${TEXTS}.maintenance.analysesCleared`));
    }, alertSaveFailure);
  });
  return (
    <Card>
      <CardHeader>
        <CardTitle>{t(`${TEXTS}.maintenance.title`)}</CardTitle>
      </CardHeader>
      <CardContent className="flex flex-wrap items-center gap-3">
        <Button onClick={clearQuotes} loading={isClearingQuotes}>
          {t(`${TEXTS}.maintenance.clearQuotesCache`)}
        </Button>
        <Button
          data-testid="clear-analyses"
          variant="danger"
          onClick={clearAnalyses}
          loading={isClearingAnalyses}
        >
          {t(`${TEXTS}.maintenance.clearAnalyses`)}
        </Button>
        <span role="status" data-testid="maintenance-msg" className="font-medium text-gain">
          {done}
        </span>
      </CardContent>
    </Card>
  );
}

/**
 * Both tag names that the texts may use, `span` and `1`, lead to the same bold renderer. Standing
 * below the components does no harm, as they read it when they render, after the module has been
 * evaluated.
 */
const BOLD = { span: bold, 1: bold };
