import { i18n } from "../../../i18n/i18n";
import { openAlert } from "../../requests/dialogs";
import { portfolioStore } from "../portfolioStore";

export function isDemoActive(): boolean {
  return portfolioStore.getState().isDemoMode;
}

function refuseInDemo(titleKey: string, messageKey: string): boolean {
  if (!isDemoActive()) return false;
  void openAlert({ title: i18n.t(titleKey), message: i18n.t(messageKey) });
  return true;
}

/** True when the caller must stop: AI analyses and favourites are the user's own, also in the demonstration. */
export function guardDemoWrite(): boolean {
  return refuseInDemo("demoGuard.writeBlockedTitle", "demoGuard.writeBlockedBody");
}

/** True when the caller must stop: a file of made-up data could overwrite the real ones later. */
export function guardDemoExport(): boolean {
  return refuseInDemo("demoGuard.exportBlockedTitle", "demoGuard.exportBlockedBody");
}
