import { lazy, Suspense, useState } from "react";
import { useTranslation } from "react-i18next";
import { EmptyState } from "../../ui/EmptyState";
import { PageHeader } from "../../ui/PageHeader";
import { Spinner } from "../../ui/Spinner";
import { Tabs } from "../../ui/Tabs";

const InvestorsTab = lazy(() =>
  import("./investors/InvestorsTab").then((module) => ({ default: module.InvestorsTab })),
);

/** What surrounds the portfolio, and what known managers hold. */
export function MarketsPage() {
  const { t } = useTranslation();
  const [tab, setTab] = useState<"macro" | "investisseurs">("macro");
  return (
    <div className="space-y-6">
      <PageHeader title={t("marches.title")} subtitle={t("marches.subtitle")} />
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
        {tab === "macro" ? (
          <EmptyState title={t("common.notBuiltTitle")}>{t("common.notBuiltMessage")}</EmptyState>
        ) : (
          <Suspense fallback={<Spinner />}>
            <InvestorsTab />
          </Suspense>
        )}
      </Tabs>
    </div>
  );
}
