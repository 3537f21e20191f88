/*
 * Shows a banner with one install button that takes one of two routes. With a browser offer in the
 * store, the button uses it up; otherwise it opens the written steps. Closing the banner hides it
 * at once and leaves a mark in localStorage that is read at the next mount.
 */
import { Download, X } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { isDesktopShell, isIos, isNativePlatform } from "../../platform/shells";
import { Button } from "../../ui/Button";
import { IconButton } from "../../ui/IconButton";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import { IosInstallInstructions } from "./IosInstallInstructions";
import { acceptInstallOffer, installStore } from "./installOffer";

const DISMISSED_KEY = "kvn:install-prompt-dismissed";

/** Offers the installation where the browser allows it, and explains it on iOS. */
export function InstallPrompt() {
  const { t } = useTranslation();
  const { offer, isInstalled } = useStore(installStore);
  // Passed as a function, so storage is read at the first render only.
  const [isDismissed, setIsDismissed] = useState(wasDismissed);
  const [showsInstructions, setShowsInstructions] = useState(false);
  const { submit: install } = useSubmitOnce(async () => {
    // Using the offer also clears it from the store, so outside iOS the banner goes away even if
    // the user declines in the browser's prompt.
    if (offer) await acceptInstallOffer(offer);
    else setShowsInstructions(true);
  });

  const isShell = isNativePlatform() || isDesktopShell();
  const canInstall = offer !== null || isIos();
  // This return has to stay below all the hooks, which must run in the same order on each render.
  if (isShell || isInstalled || isDismissed || !canInstall) return null;

  const dismiss = () => {
    setIsDismissed(true);
    rememberDismissal();
  };
  return (
    <>
      <section
        aria-label={t("installPrompt.bannerTitle")}
        data-testid="install-prompt"
        className="flex shrink-0 items-center gap-3 border-t border-border bg-card py-2 pr-2 pl-4 text-text md:pb-[max(0.5rem,env(safe-area-inset-bottom))] print:hidden"
      >
        <Download aria-hidden size={20} className="shrink-0 text-brand max-sm:hidden" />
        <div className="min-w-0 flex-1">
          <p className="font-medium">{t("installPrompt.bannerTitle")}</p>
          <p className="text-sm text-muted">
            {t(isIos() ? "installPrompt.bannerDescIos" : "installPrompt.bannerDescOther")}
          </p>
        </div>
        <Button size="sm" onClick={install}>
          {t("installPrompt.install")}
        </Button>
        <IconButton label={t("installPrompt.later")} onClick={dismiss}>
          <X aria-hidden size={18} />
        </IconButton>
      </section>
      <IosInstallInstructions
        open={showsInstructions}
        onClose={() => setShowsInstructions(false)}
      />
    </>
  );
}

function wasDismissed(): boolean {
  try {
    return localStorage.getItem(DISMISSED_KEY) === "1";
  } catch {
    // Access to localStorage can throw, for example when the browser blocks it. The banner then
    // counts as not dismissed.
    return false;
  }
}

function rememberDismissal(): void {
  try {
    localStorage.setItem(DISMISSED_KEY, "1");
  } catch {
    // It comes back at the next start.
  }
}
