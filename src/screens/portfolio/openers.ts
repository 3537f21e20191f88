import { i18n } from "../../i18n/i18n";
import { openAlert } from "../../shell/dialogs/requests";

export { openPositionDetail } from "../../instrument/positionDetail";

/* The imports and the tax summary aren't built yet: these are the places where they will open. */

export function openBrokerImport(_accountId?: string): void {
  sayNotBuilt();
}

/** Reads positions off the screenshots of any broker. */
export function openScreenshotImport(): void {
  sayNotBuilt();
}

/** The yearly tax summary of an account. */
export function openTaxSummary(_accountId: string): void {
  sayNotBuilt();
}

export function sayNotBuilt(): void {
  void openAlert({
    title: i18n.t("common.notBuiltTitle"),
    message: i18n.t("common.notBuiltMessage"),
  });
}
