import { useEffect } from "react";
import { useTranslation } from "react-i18next";
import { formatDate } from "../../core/format/dates";
import { showToast } from "../../ui/Toast";

const RESTORED_KEY = "kvn.restored";

/** A restore ends with a reload: the page that comes then says that it worked. */
export function announceAfterReload(exported: string): void {
  try {
    sessionStorage.setItem(RESTORED_KEY, exported);
  } catch {
    // Only the message is lost.
  }
}

function takeAnnouncement(): string | null {
  try {
    const exported = sessionStorage.getItem(RESTORED_KEY);
    sessionStorage.removeItem(RESTORED_KEY);
    return exported;
  } catch {
    return null;
  }
}

export function RestoredNotice() {
  const { t } = useTranslation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page has come back
  useEffect(() => {
    const exported = takeAnnouncement();
    if (exported !== null)
      showToast({ title: t("openedBackup.restored", { date: formatDate(exported) }) });
  }, []);
  return null;
}
