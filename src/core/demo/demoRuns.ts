import { i18n } from "../../i18n/i18n";
import { portfolioStore } from "../portfolio/portfolioStore";
import { openConfirm } from "../requests/dialogs";
import { isDemoActive } from "./demoGuards";

let isSettled = false;

// The question comes again in the next demonstration.
portfolioStore.subscribe(({ isDemoMode }) => {
  if (!isDemoMode) isSettled = false;
});

/** An AI run costs the user's own quota, also on made-up positions. Gives true when it may start. */
export function useDemoConfirm(): (operation: string) => Promise<boolean> {
  return confirmDemoRun;
}

async function confirmDemoRun(operation: string): Promise<boolean> {
  if (!isDemoActive() || isSettled) return true;
  return openConfirm({
    title: i18n.t("demoGuard.title"),
    message: i18n.t("demoGuard.message", { operation }),
    confirmLabel: i18n.t("demoGuard.confirmLabel"),
    checkboxLabel: i18n.t("demoGuard.dontAskAgain"),
    onCheckbox: (isChecked) => {
      isSettled = isChecked;
    },
  });
}
