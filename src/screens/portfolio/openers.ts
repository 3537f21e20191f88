import { i18n } from "../../i18n/i18n";
import { openAlert } from "../../shell/dialogs/requests";

/*
 * What every list of instruments opens. Position detail and broker import aren't
 * built yet: these are the places where they will open.
 */

/** The line's own id tells it from another of the same security in the same account. */
export function openPositionDetail(_positionKey: {
  id?: string | undefined;
  ticker: string;
  compteId?: string | undefined;
}): void {
  sayNotBuilt();
}

export function openBrokerImport(_accountId?: string): void {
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
