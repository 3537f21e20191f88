import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { analysisStore } from "../../ai/analysis/analysisStore";
import { isDemoActive } from "../../core/files/demoGuards";
import { messageOf } from "../../core/format/messageOf";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { BackupCard } from "../../vault/backup/BackupCard";
import { VaultSettingsCard } from "../../vault/settings/VaultSettingsCard";
import { openConfirm } from "../dialogs/requests";
import { recordError } from "../errors/journal";
import { confirmExitDemo } from "../layout/DemoModeBanner";
import { Button } from "../ui/Button";
import { Card, CardContent, CardHeader, CardTitle } from "../ui/Card";
import { Notice } from "../ui/Notice";
import { RichText } from "../ui/RichText";
import { showToast } from "../ui/Toast";
import { useSubmitOnce } from "../ui/useSubmitOnce";
import { ExpertHistorySettings } from "./ExpertCards";

const TEXTS = "parametres.data";

export function DataTab() {
  return (
    <div className="space-y-6">
      <VaultSettingsCard />
      <BackupCard />
      <DemoCard />
      <ExpertHistorySettings />
      <MaintenanceCard />
      <DangerCard />
    </div>
  );
}

function DemoCard() {
  const { t } = useTranslation();
  const isDemoMode = useStore(portfolioStore, (state) => state.isDemoMode);
  const count = useStore(portfolioStore, (state) => state.positions.length);

  const { submit: enter, busy } = useSubmitOnce(async () => {
    const isConfirmed = await openConfirm({
      title: t(`${TEXTS}.demo.enterConfirmTitle`),
      message:
        count > 0
          ? t(`${TEXTS}.demo.enterConfirmMessage`, { count })
          : t(`${TEXTS}.demo.enterConfirmMessageEmpty`),
      confirmLabel: t(`${TEXTS}.demo.enterConfirmLabel`),
    });
    if (!isConfirmed) return;
    await portfolioStore.getState().enterDemoMode();
    // A refusal has told its own story already.
    if (portfolioStore.getState().isDemoMode) showToast({ title: t(`${TEXTS}.demo.demoLoaded`) });
  });

  return (
    <Card id="demo" className={isDemoMode ? "border-warning" : undefined}>
      <CardHeader>
        <CardTitle>
          🎭 {t(`${TEXTS}.demo.title`)} {isDemoMode && t(`${TEXTS}.demo.activeSuffix`)}
        </CardTitle>
      </CardHeader>
      <CardContent className="space-y-4">
        <p className="text-muted">
          <RichText i18nKey={`${TEXTS}.demo.${isDemoMode ? "activeIntro" : "loadIntro"}`} />{" "}
          {!isDemoMode && count > 0 && (
            <RichText i18nKey={`${TEXTS}.demo.loadSavedFragment`} count={count} />
          )}
        </p>
        {isDemoMode ? (
          <Button onClick={confirmExitDemo}>{t(`${TEXTS}.demo.exitButton`)}</Button>
        ) : (
          <Button onClick={enter} loading={busy}>
            {t(`${TEXTS}.demo.loadButton`)}
          </Button>
        )}
      </CardContent>
    </Card>
  );
}

function MaintenanceCard() {
  const { t } = useTranslation();
  const { submit: clearQuotes, busy } = useSubmitOnce(async () => {
    await portfolioStore.getState().clearQuotesCache();
    showToast({ title: t(`${TEXTS}.maintenance.quotesCleared`) });
  });
  const { submit: clearAnalyses, busy: isClearing } = useSubmitOnce(async () => {
    const isConfirmed = await openConfirm({
      tone: "danger",
      title: t(`${TEXTS}.maintenance.clearAnalysesConfirmTitle`),
      message: t(`${TEXTS}.maintenance.clearAnalysesConfirmMessage`),
      warning: t(`${TEXTS}.maintenance.clearAnalysesConfirmWarning`),
      confirmLabel: t(`${TEXTS}.maintenance.clearAnalysesConfirmLabel`),
    });
    if (!isConfirmed) return;
    await analysisStore.getState().clearAnalyses();
    // In the demonstration the store has refused, and said so.
    if (!isDemoActive()) showToast({ title: t(`${TEXTS}.maintenance.analysesCleared`) });
  });
  return (
    <Card>
      <CardHeader>
        <CardTitle>{t(`${TEXTS}.maintenance.title`)}</CardTitle>
      </CardHeader>
      <CardContent className="flex flex-wrap gap-2">
        <Button onClick={clearQuotes} loading={busy}>
          {t(`${TEXTS}.maintenance.clearQuotesCache`)}
        </Button>
        <Button
          id="clear-analyses"
          className="text-loss"
          onClick={clearAnalyses}
          loading={isClearing}
        >
          {t(`${TEXTS}.maintenance.clearAnalyses`)}
        </Button>
      </CardContent>
    </Card>
  );
}

function DangerCard() {
  const { t } = useTranslation();
  const isDemoMode = useStore(portfolioStore, (state) => state.isDemoMode);
  const [error, setError] = useState<string>();

  const { submit: reset, busy } = useSubmitOnce(async () => {
    let toutEffacer = false;
    const isConfirmed = await openConfirm({
      tone: "danger",
      title: t(`${TEXTS}.danger.resetConfirmTitle`),
      message: t(`${TEXTS}.danger.resetConfirmMessage`),
      warning: t(`${TEXTS}.danger.resetConfirmWarning`),
      confirmLabel: t(`${TEXTS}.danger.resetConfirmLabel`),
      checkboxLabel: t(`${TEXTS}.danger.resetAlsoWealth`),
      onCheckbox: (isChecked) => {
        toutEffacer = isChecked;
      },
    });
    if (!isConfirmed) return;
    setError(undefined);
    try {
      await portfolioStore.getState().resetPortfolio({ toutEffacer });
      showToast({ title: t(`${TEXTS}.danger.resetDone`) });
    } catch (failure) {
      recordError(failure, { source: "application", contexte: "réinitialisation du portefeuille" });
      const reason = messageOf(failure, "");
      setError(
        reason
          ? t(`${TEXTS}.danger.resetError`, { error: reason })
          : t(`${TEXTS}.danger.resetErrorUnknown`),
      );
    }
  });

  return (
    <Card className="border-loss/40">
      <CardHeader>
        <CardTitle>{t(`${TEXTS}.danger.title`)}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-3">
        <p className="text-muted">
          <RichText i18nKey={`${TEXTS}.danger.erasesNote`} tags={BOLD} />
        </p>
        <p className="text-muted">
          <RichText i18nKey={`${TEXTS}.danger.preservedNote`} tags={BOLD} />
        </p>
        <p className="text-sm text-muted">
          <RichText i18nKey={`${TEXTS}.danger.exportTip`} tags={BOLD} />
        </p>
        <Button
          variant="danger"
          onClick={reset}
          loading={busy}
          disabled={isDemoMode}
          title={isDemoMode ? t(`${TEXTS}.danger.resetBlockedDemo`) : undefined}
        >
          {t(`${TEXTS}.danger.resetButton`)}
        </Button>
        {isDemoMode && (
          <p className="text-sm text-muted">{t(`${TEXTS}.danger.resetBlockedDemo`)}</p>
        )}
        {error && <Notice tone="error">{error}</Notice>}
      </CardContent>
    </Card>
  );
}

const bold = (text: React.ReactNode) => <strong className="font-semibold text-text">{text}</strong>;
const BOLD = { span: bold, 1: bold };
