/*
 * Shows the heading whose translation key it is given, above a notice that is the same for
 * whichever page uses it.
 */
import { useTranslation } from "react-i18next";
import { EmptyState } from "../../ui/EmptyState";
import { PageHeader } from "../../ui/PageHeader";

/** A page whose content isn't built yet. */
export function TitlePage({ titleKey }: { titleKey: string }) {
  const { t } = useTranslation();
  return (
    <div className="space-y-6">
      <PageHeader title={t(titleKey)} />
      <EmptyState title={t("common.notBuiltTitle")}>{t("common.notBuiltMessage")}</EmptyState>
    </div>
  );
}
