/*
 * Renders a fixed notice, a bold label followed by its text, both translated. The caller's
 * className is merged after the notice's own classes, so spacing can be set from outside.
 */
import { Info } from "lucide-react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../core/format/classNames";

/** Stands with every deep analysis. */
export function AiDisclaimer({ className }: { className?: string }) {
  const { t } = useTranslation();
  return (
    <p
      data-testid="avertissement-ia"
      className={mergeClassNames("flex gap-2 text-sm text-muted", className)}
    >
      <Info aria-hidden size={16} className="mt-0.5 shrink-0" />
      <span>
        <strong className="font-semibold text-text">{t("aiDisclaimer.label")}</strong>{" "}
        {t("aiDisclaimer.body")}
      </span>
    </p>
  );
}
