/*
 * Frames the markets page with a header and two tabs, and owns the market snapshot that the macro
 * tab displays. The snapshot hook is called here because two places need it: the header shows its
 * age and reloads it, the tab draws its content. The investors tab takes nothing from it and has
 * its code loaded separately.
 */
import { RefreshCw } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "../../ui/Button";
import { lazy } from "../../ui/lazy";
import { PageHeader } from "../../ui/PageHeader";
import { Spinner } from "../../ui/Spinner";
import { Tabs } from "../../ui/Tabs";
import { MacroTab } from "./MacroTab";
import { useMarketSnapshot } from "./useMarketSnapshot";

/**
 * The import is wrapped in a function so that it need not run with this module. The named export
 * is passed on as default, and the spinner stands in meanwhile.
 */
const InvestorsTab = lazy(
  () => import("./investors/InvestorsTab").then((module) => ({ default: module.InvestorsTab })),
  <Spinner />,
);

/** What surrounds the portfolio, and what known managers hold. */
export function MarketsPage() {
  const { t } = useTranslation();
  // The header actions depend on it too: the age and the refresh button concern the macro tab
  // alone.
  const [tab, setTab] = useState<"macro" | "investisseurs">("macro");
  // Held above the tabs, so the snapshot outlives a visit to the investors tab, which unmounts the
  // macro one. The age in the header is the figure that came with the snapshot; it does not count
  // up between loads.
  const { load, ...market } = useMarketSnapshot();
  return (
    <div className="space-y-6">
      <PageHeader
        title={t("marches.title")}
        subtitle={t("marches.subtitle")}
        actions={
          tab === "macro" && (
            <>
              {market.received && (
                <span className="text-sm text-muted tabular-nums">
                  {t("marches.updatedAgo", {
                    seconds: market.received.snapshot.cache_age_seconds,
                  })}
                </span>
              )}
              <Button
                variant="ghost"
                size="sm"
                title={t("marches.refreshTooltip")}
                disabled={market.isLoading}
                onClick={load}
              >
                <RefreshCw
                  aria-hidden
                  size={16}
                  className={market.isLoading ? "animate-spin" : undefined}
                />
                {t("marches.refresh")}
              </Button>
            </>
          )
        }
      />
      <Tabs
        label={t("marches.title")}
        tabs={[
          {
            value: "macro",
            label: <span data-testid="marches-tab-macro">{t("marches.tab.macro")}</span>,
          },
          {
            value: "investisseurs",
            label: (
              <span data-testid="marches-tab-investisseurs">{t("marches.tab.investors")}</span>
            ),
          },
        ]}
        value={tab}
        onChange={setTab}
      >
        {tab === "macro" ? <MacroTab {...market} /> : <InvestorsTab />}
      </Tabs>
    </div>
  );
}
