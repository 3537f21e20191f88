/*
 * Shows the market snapshot that its caller has loaded, as a grid of widgets preceded by notes on
 * what is missing or old. Loading, failure and content are separate conditions, not exclusive
 * states. Which widgets are folded lives in the portfolio store's settings: the grid reads it
 * there, and a toggle writes it back through keepSettings.
 */
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { keepSettings } from "../../core/portfolio/keepSettings";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { Card } from "../../ui/Card";
import { Notice } from "../../ui/Notice";
import { RichText } from "../../ui/RichText";
import { Spinner } from "../../ui/Spinner";
import { Tip } from "../../ui/Tip";
import { SnapshotGaps } from "./SnapshotGaps";
import type { useMarketSnapshot } from "./useMarketSnapshot";
import { CentralBankCalendarWidget } from "./widgets/CentralBankCalendarWidget";
import { CentralBanksWidget } from "./widgets/CentralBanksWidget";
import { CommoditiesWidget } from "./widgets/CommoditiesWidget";
import { CurrenciesWidget } from "./widgets/CurrenciesWidget";
import { IndicesWidget } from "./widgets/IndicesWidget";
import { RiskIndicatorsWidget } from "./widgets/RiskIndicatorsWidget";

/**
 * Everything the snapshot hook returns except its reload function, which the tab has no use for.
 */
type MacroTabProps = Omit<ReturnType<typeof useMarketSnapshot>, "load">;

/**
 * The waiting card appears just while nothing has been received. A reload keeps the earlier
 * widgets on screen, and an error can stand above them if a snapshot is still held.
 */
export function MacroTab({ received, isLoading, error }: MacroTabProps) {
  const { t } = useTranslation();
  return (
    <div className="space-y-4">
      {isLoading && !received && (
        <Card
          role="status"
          className="flex min-h-80 flex-col items-center justify-center gap-3 text-muted"
        >
          <Spinner />
          {t("marches.loading")}
        </Card>
      )}
      {error && (
        <Notice tone="error" title={t("marches.unavailable")}>
          <p>{error}</p>
          <p className="mt-1 text-sm text-muted">
            <RichText i18nKey="marches.errorHint" tags={{ 1: (text) => <code>{text}</code> }} />
          </p>
        </Notice>
      )}
      {received && (
        <>
          <SnapshotGaps snapshot={received.snapshot} receivedAt={received.at} />
          <Widgets {...received} />
          <Tip tailleIcone={11}>{t("marches.footer")}</Tip>
        </>
      )}
    </div>
  );
}

/**
 * Mounted once a snapshot exists, so its fields can be read without a check. Risk is the
 * exception: it may be absent or empty, and its widget is then left out.
 */
function Widgets({ snapshot }: NonNullable<MacroTabProps["received"]>) {
  const fold = useFoldedWidgets();
  const { fx, indices, commodities, central_banks: centralBanks, yields, risk } = snapshot;
  return (
    <div className="grid grid-cols-1 items-start gap-4 xl:grid-cols-2">
      <CurrenciesWidget fx={fx} {...fold("fx")} />
      <IndicesWidget indices={indices} {...fold("indices")} />
      <CommoditiesWidget commodities={commodities} {...fold("commodities")} />
      <CentralBanksWidget centralBanks={centralBanks} yields={yields} {...fold("banks")} />
      {risk && risk.length > 0 && <RiskIndicatorsWidget risk={risk} {...fold("risk")} />}
      <CentralBankCalendarWidget {...fold("cbcalendar")} />
    </div>
  );
}

/** Remembered in the settings: a widget that someone folded stays folded. */
function useFoldedWidgets() {
  // May be undefined when nothing was ever folded; every widget then counts as open.
  const folded = useStore(portfolioStore, (state) => state.settings.marchesCollapsed);
  // The ids given to this function are what the settings store. Renaming one would make a widget
  // forget that it was folded.
  return (id: string) => ({
    collapsed: folded?.includes(id) ?? false,
    onToggle: () => {
      // Read from the store at the time of the click, not from the render, so that a second toggle
      // starts from the latest list. With ["fx"] stored, toggling "risk" gives ["fx", "risk"], and
      // toggling "fx" then leaves ["risk"].
      const { settings } = portfolioStore.getState();
      const current = settings.marchesCollapsed ?? [];
      void keepSettings({
        marchesCollapsed: current.includes(id)
          ? current.filter((each) => each !== id)
          : [...current, id],
      });
    },
  });
}
