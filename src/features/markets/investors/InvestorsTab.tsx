import { useTranslation } from "react-i18next";
import { EmptyState } from "../../../ui/EmptyState";

/** What known managers hold, from their quarterly filings. */
export function InvestorsTab() {
  const { t } = useTranslation();
  return <EmptyState title={t("common.notBuiltTitle")}>{t("common.notBuiltMessage")}</EmptyState>;
}
