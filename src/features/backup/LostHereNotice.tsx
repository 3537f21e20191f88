import { useTranslation } from "react-i18next";
import { Notice } from "../../ui/Notice";
import type { Lost } from "./lostHere";

/** What this device has alone, and what a restore would remove. */
export function LostHereNotice({ lost }: { lost: readonly Lost[] }) {
  const { t } = useTranslation();
  if (lost.length === 0) return null;
  return (
    <Notice tone="error" title={t("parametres.importDialog.lostHere")}>
      <ul className="mt-1 space-y-1">
        {lost.map((one) => (
          <li key={one.label}>{t("common.labelled", { ...one })}</li>
        ))}
      </ul>
    </Notice>
  );
}
