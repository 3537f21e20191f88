/*
 * Shows as a small round dot how current the quotes are. The portfolio store's loading flag, last
 * error and last update are reduced to one of three states. That state picks both the colours and
 * the translated label, which serves as tooltip and as accessible name.
 */
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { mergeClassNames } from "../../core/format/classNames";
import { portfolioStore } from "../../core/portfolio/portfolioStore";

type Freshness = "syncing" | "live" | "idle";

const LOOKS: Record<Freshness, { className: string; labelKey: string }> = {
  syncing: {
    className: "animate-pulse bg-brand shadow-[0_0_8px] shadow-brand",
    labelKey: "mobileHeader.freshnessSyncing",
  },
  live: { className: "bg-brand", labelKey: "mobileHeader.freshnessLive" },
  idle: { className: "bg-muted", labelKey: "mobileHeader.freshnessIdle" },
};

interface QuoteState {
  loading: boolean;
  error: string | null;
  lastUpdate: string | null;
}

/** Quotes are live only when they were really fetched, and the last attempt did not fail. */
function quoteFreshness({ loading, error, lastUpdate }: QuoteState): Freshness {
  // Loading is asked first, so a new attempt after a failure pulses instead of staying idle.
  if (loading) return "syncing";
  return lastUpdate && !error ? "live" : "idle";
}

export function QuoteFreshnessDot() {
  const { t } = useTranslation();
  // The selector answers with a plain string, so other changes of the store don't render the dot
  // again.
  const freshness = useStore(portfolioStore, quoteFreshness);
  const { className, labelKey } = LOOKS[freshness];
  return (
    <span
      role="img"
      aria-label={t(labelKey)}
      title={t(labelKey)}
      className={mergeClassNames("size-2.5 shrink-0 rounded-full", className)}
    />
  );
}
