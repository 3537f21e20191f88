/*
 * Decides whether the onboarding tour opens by itself, and hands its caller the tour, a banner
 * that offers it and a function that starts it. The stores supply settings, positions, journal
 * entries, wealth and liabilities; the two rules turn them into one answer for the banner and a
 * stricter one for the automatic opening. Every way to open ends in the same isOpen flag, so the
 * caller has to render the returned tour for any of them to show something.
 */
import { Compass, X } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { transactionStore } from "../../core/journal/transactionStore";
import { keepSettings } from "../../core/portfolio/keepSettings";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useReading } from "../../core/storage/useReading";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import { wealthStore } from "../../core/wealth/wealthStore";
import { Button } from "../../ui/Button";
import { IconButton } from "../../ui/IconButton";
import { lazy } from "../../ui/lazy";
import { RichText } from "../../ui/RichText";
import { openScreenshotImport } from "../requests/openers";
import { shouldAutoOpenTour, shouldShowTourBanner } from "./tourRules";

const OnboardingWizard = lazy(() =>
  import("./OnboardingWizard").then((module) => ({
    default: module.OnboardingWizard,
  })),
);

const AUTO_OPEN_MS = 500;

interface Tour {
  tour: ReactNode;
  /** Offers the tour to whoever has left it closed. */
  banner: ReactNode;
  startTour: () => void;
}

export function useTour(accountCount: number): Tour {
  const [isOpen, setIsOpen] = useState(false);
  // While this is false neither the banner nor the automatic opening is possible: wizardSeen may
  // be undefined merely because the settings haven't been read.
  const isLoaded = useStore(portfolioStore, (state) => state._settingsLoaded);
  const isDemoMode = useStore(portfolioStore, (state) => state.isDemoMode);
  const storedPositions = useStore(portfolioStore, (state) => state.positions.length);
  const { wizardSeen, wizardSkipped } = useStore(portfolioStore, (state) => state.settings);
  const entries = useStore(transactionStore, (state) => state.transactions.size);
  const readings = [useReading(wealthStore), useReading(liabilitiesStore)];
  const items = useStore(wealthStore, (state) => state.items.length);
  const debts = useStore(liabilitiesStore, (state) => state.liabilities.length);

  const state = { isLoaded, wizardSeen, wizardSkipped };
  // Empty lists count only after both stores report "read"; before that, somebody with stored
  // wealth could pass for a newcomer. One account is tolerated: with no items, debts or entries, a
  // count of 1 leaves hasOtherData false and a count of 2 makes it true.
  const isNewcomer =
    readings.every((reading) => reading === "read") &&
    shouldAutoOpenTour({
      ...state,
      storedPositions,
      isDemoMode,
      hasOtherData: items + debts + entries > 0 || accountCount > 1,
    });
  // If isNewcomer turns false within the delay, the cleanup cancels the timer and nothing opens.
  // Once the tour is open such a change no longer closes it, and closing it doesn't run the effect
  // again, so it stays closed while isNewcomer remains true.
  useEffect(() => {
    if (!isNewcomer) return;
    const timer = setTimeout(() => setIsOpen(true), AUTO_OPEN_MS);
    return () => clearTimeout(timer);
  }, [isNewcomer]);

  return {
    tour: isOpen && (
      <OnboardingWizard
        open
        onClose={() => setIsOpen(false)}
        onOpenAIImport={openScreenshotImport}
        onLaunchDemo={() => void portfolioStore.getState().enterDemoMode()}
      />
    ),
    banner: shouldShowTourBanner(state) && <TourBanner onStart={() => setIsOpen(true)} />,
    startTour: () => setIsOpen(true),
  };
}

/**
 * Hiding the banner stores wizardSeen, which rules out a later automatic opening as well, since
 * that builds on the banner's rule.
 */
function TourBanner({ onStart }: { onStart: () => void }) {
  const { t } = useTranslation();
  return (
    <div className="flex flex-wrap items-center gap-3 rounded-lg border border-border bg-card px-4 py-2">
      <Compass aria-hidden size={18} className="text-brand max-sm:hidden" />
      <p className="min-w-0 flex-1 basis-56">
        <RichText i18nKey="synthese.onboardingBanner.text" />
      </p>
      <Button size="sm" onClick={onStart}>
        {t("synthese.startTour")}
      </Button>
      <IconButton
        label={t("synthese.hideTourBanner.aria")}
        title={t("synthese.hideTourBanner.tooltip")}
        onClick={() => void keepSettings({ wizardSeen: true })}
      >
        <X aria-hidden size={16} />
      </IconButton>
    </div>
  );
}
