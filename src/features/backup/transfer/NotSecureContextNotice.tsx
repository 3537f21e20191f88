/*
 * Explains why the transfer can't work on this page and lists three ways out. The caller's mode
 * chooses the heading and the words put in for the blocked functions, while the other texts are
 * the same for both. The page's own host name is shown so that the user sees which address is
 * meant.
 */
import { Link } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Notice } from "../../../ui/Notice";
import { RichText } from "../../../ui/RichText";

const REFERENCE = "https://developer.mozilla.org/docs/Web/Security/Secure_Contexts";

interface NotSecureContextNoticeProps {
  /** What the user is about to do: only receiving needs the camera. */
  mode: "import" | "export";
}

/** Browsers keep encryption and the camera from pages that came over plain HTTP. */
export function NotSecureContextNotice({ mode }: NotSecureContextNoticeProps) {
  const { t } = useTranslation();
  // Completes two translation keys: "import" leads to headerImport and blockedImport, so both
  // endings must exist for each of them.
  const suffix = mode === "import" ? "Import" : "Export";
  // A page without a host name, such as one opened from a file, shows a question mark instead.
  return (
    <Notice tone="warning" title={t(`notSecureContext.header${suffix}`)}>
      <p className="mt-1">
        <RichText
          i18nKey="notSecureContext.bodyPre"
          values={{ apis: t(`notSecureContext.blocked${suffix}`) }}
        />
        <code>{location.hostname || "?"}</code>
        {t("notSecureContext.bodyPost")}
      </p>
      <p className="mt-2">{t("notSecureContext.optionsLabel")}</p>
      <ol className="list-decimal space-y-1 pl-5">
        {["opt1", "opt2", "opt3"].map((option) => (
          <li key={option}>
            <RichText i18nKey={`notSecureContext.${option}`} />
          </li>
        ))}
      </ol>
      <p className="mt-2 text-sm">
        <Link aria-hidden size={14} className="mr-1 inline align-[-0.125em]" />
        {t("notSecureContext.refPrefix")}
        <a href={REFERENCE} target="_blank" rel="noopener noreferrer" className="underline">
          {t("notSecureContext.refLink")}
        </a>
      </p>
    </Notice>
  );
}
