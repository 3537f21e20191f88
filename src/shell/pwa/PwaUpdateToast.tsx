/*
 * Starts the offline worker on mount and shows a toast while the store says a new version is
 * ready. The toast ends by the user's choice or after its time in view, and both ways set the same
 * flag back, so a later announcement can show it again.
 */
import { X } from "lucide-react";
import { useEffect, useEffectEvent, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { Button } from "../../ui/Button";
import { IconButton } from "../../ui/IconButton";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import { acceptNewVersion, newVersionStore, startOfflineWorker } from "./offlineWorker";

const SHOWN_AT_MOST_MS = 30_000;

/** Keeps the application usable without a network, and offers a new version once it is ready. */
export function PwaUpdateToast() {
  const isReady = useStore(newVersionStore, (state) => state.isReady);
  useEffect(() => {
    // A repeated mount does no harm: once started, the function returns early.
    void startOfflineWorker();
  }, []);
  return (
    isReady && <NewVersionToast onClose={() => newVersionStore.setState({ isReady: false })} />
  );
}

function NewVersionToast({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation();
  const [isUpdating, setIsUpdating] = useState(false);
  const { submit: update } = useSubmitOnce(async () => {
    // Not set back here, so the button keeps its loading state while the new worker takes over.
    setIsUpdating(true); // until the page reloads
    await acceptNewVersion();
  });
  useTimeInView(SHOWN_AT_MOST_MS, onClose);

  return (
    <div
      role="status"
      data-testid="pwa-toast"
      className="fixed inset-x-4 top-[max(1rem,env(safe-area-inset-top))] z-30 mx-auto flex max-w-lg animate-pop-in items-center gap-3 rounded-xl border border-border bg-card py-2 pr-2 pl-4 text-text shadow-xl print:hidden"
    >
      <div className="min-w-0 flex-1">
        <p className="font-medium">{t("pwaToast.title")}</p>
        <p className="text-sm text-muted">{t("pwaToast.body")}</p>
      </div>
      <Button variant="primary" size="sm" loading={isUpdating} onClick={update}>
        {t(isUpdating ? "pwaToast.updating" : "pwaToast.update")}
      </Button>
      <IconButton label={t("pwaToast.later")} onClick={onClose}>
        <X aria-hidden size={18} />
      </IconButton>
    </div>
  );
}

/** Counts only while the page is in view: most updates arrive while the user is elsewhere. */
function useTimeInView(durationMs: number, onEnd: () => void) {
  // Calls the latest onEnd without making it a dependency. The parent passes a new function on
  // each render, which would otherwise restart the count.
  const end = useEffectEvent(onEnd);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const count = () => {
      // Each change of visibility drops the running timer, and coming back starts the full
      // duration again: after 20 seconds in view and a switch away, the toast stays another 30.
      clearTimeout(timer);
      if (document.visibilityState === "visible") timer = setTimeout(end, durationMs);
    };
    count();
    document.addEventListener("visibilitychange", count);
    return () => {
      clearTimeout(timer);
      document.removeEventListener("visibilitychange", count);
    };
  }, [durationMs]);
}
