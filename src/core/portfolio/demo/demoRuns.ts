import { i18n } from "../../../i18n/i18n";
import { openConfirm } from "../../requests/dialogs";
import { isDemoRunSettled, settleDemoRuns } from "./demoAnswers";
import { isDemoActive } from "./demoGuards";

/** An AI run costs the user's own quota, also on made-up positions. Gives true when it may start. */
export function useDemoConfirm(): (operation: string) => Promise<boolean> {
  return confirmDemoRun;
}

async function confirmDemoRun(operation: string): Promise<boolean> {
  if (!isDemoActive() || isDemoRunSettled()) return true;
  return openConfirm({
    title: i18n.t("demoGuard.title"),
    message: i18n.t("demoGuard.message", { operation }),
    confirmLabel: i18n.t("demoGuard.confirmLabel"),
    checkboxLabel: i18n.t("demoGuard.dontAskAgain"),
    onCheckbox: settleDemoRuns,
  });
}
