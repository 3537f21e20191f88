/*
 * Shows that a newer version is available, with a link that opens in a new tab and a button to
 * dismiss it. It keeps no state: dismissing only calls onDismiss, and the banner stays until its
 * parent stops rendering it. Its status role lets screen readers announce it without moving the
 * focus.
 */
import { Download, X } from "lucide-react";
import { useTranslation } from "react-i18next";
import { IconButton } from "../../ui/IconButton";

interface UpdateBannerProps {
  version: string;
  notesUrl: string;
  onDismiss: () => void;
}

export function UpdateBanner({ version, notesUrl, onDismiss }: UpdateBannerProps) {
  const { t } = useTranslation();
  return (
    <div
      role="status"
      data-testid="update-banner"
      className="flex items-center gap-3 border-b border-border bg-brand-tint px-4 py-1 print:hidden"
    >
      <Download aria-hidden size={16} className="shrink-0 text-brand" />
      <p className="min-w-0 flex-1">{t("update.available", { version })}</p>
      <a
        href={notesUrl}
        target="_blank"
        rel="noopener noreferrer"
        data-testid="update-download"
        className="inline-flex min-h-10 items-center font-medium text-brand hover:underline"
      >
        {t("update.download")}
      </a>
      <IconButton label={t("update.dismiss")} data-testid="update-dismiss" onClick={onDismiss}>
        <X aria-hidden size={16} />
      </IconButton>
    </div>
  );
}
