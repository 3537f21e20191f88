import { useTranslation } from "react-i18next";
import { PageHeader } from "../ui/PageHeader";

/** A page whose content isn't built yet. */
export function TitlePage({ titleKey }: { titleKey: string }) {
  const { t } = useTranslation();
  return <PageHeader title={t(titleKey)} />;
}
