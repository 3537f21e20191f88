/*
 * Shows that the demonstration is on and leads out of it. A press on either variant asks for
 * confirmation, has the portfolio store leave the demonstration, and reports success. The asking
 * part is exported on its own, for callers that do something else once the real portfolio is back.
 */
import { Drama } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { mergeClassNames } from "../../core/format/classNames";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { openAlert, openConfirm } from "../../core/requests/dialogs";
import { i18n } from "../../i18n/i18n";

/** Asks, leaves the demonstration, and answers whether the real portfolio is back. */
export async function confirmExitDemo(): Promise<boolean> {
  // Runs outside any component, so the texts come from the i18n instance and not from the hook.
  const confirmed = await openConfirm({
    title: i18n.t("parametres.data.demo.exitConfirmTitle"),
    message: i18n.t("parametres.data.demo.exitConfirmMessage"),
    tone: "danger",
    confirmLabel: i18n.t("parametres.data.demo.exitConfirmLabel"),
  });
  // A refusal gives the same answer as a failed return: callers learn just that the real portfolio
  // isn't back.
  if (!confirmed) return false;
  // Must be awaited, since the error is read from the store right after it to tell whether the
  // return was complete.
  await portfolioStore.getState().exitDemoMode();
  // An incomplete return has told its own story already.
  return !portfolioStore.getState().error;
}

async function exitDemo(): Promise<void> {
  // No message in the other case: the user either declined or has been shown the error.
  if (await confirmExitDemo()) {
    await openAlert({ title: i18n.t("parametres.data.demo.realRestored") });
  }
}

interface DemoModeBannerProps {
  variant: "mobile" | "sidebar";
  className?: string;
}

export function DemoModeBanner({ variant, className }: DemoModeBannerProps) {
  const { t } = useTranslation();
  const isDemoMode = useStore(portfolioStore, (state) => state.isDemoMode);
  // Callers can place the banner without asking about the mode themselves.
  if (!isDemoMode) return null;

  const look = "border border-warning bg-warning-tint text-warning";
  // The short chip doesn't say what a press does, so this variant carries a label for screen
  // readers. The larger one says it in its visible text.
  if (variant === "mobile") {
    return (
      <button
        type="button"
        data-testid="demo-mode-banner"
        aria-label={t("demoMode.tooltip")}
        title={t("demoMode.tooltip")}
        onClick={exitDemo}
        className={mergeClassNames(
          "min-h-10 shrink-0 rounded-full px-3 text-sm font-medium",
          look,
          className,
        )}
      >
        <span aria-hidden>🎭</span> {t("demoMode.chip")}
      </button>
    );
  }
  return (
    <button
      type="button"
      data-testid="demo-mode-banner"
      title={t("demoMode.tooltip")}
      onClick={exitDemo}
      className={mergeClassNames("w-full rounded-xl p-3 text-left text-sm", look, className)}
    >
      <span className="flex items-center gap-2 font-semibold">
        <Drama aria-hidden size={16} />
        {t("demoMode.active")}
      </span>
      <span className="mt-1 block text-text">
        {t("demoMode.body")} <span className="underline">{t("demoMode.exit")}</span>
      </span>
    </button>
  );
}
