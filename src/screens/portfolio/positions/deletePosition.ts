/*
 * Removes one portfolio line after the user has agreed, and tells the caller whether it went.
 * Nothing is touched before the confirmation.
 */
import { positionAccountId } from "../../../core/accounts/rules";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { i18n } from "../../../i18n/i18n";
import { openAlert, openConfirm } from "../../../shell/dialogs/requests";

type DeletedLine = Pick<
  ValuedPosition,
  "id" | "ticker" | "nom" | "libelle" | "compte" | "compteId"
>;

/** Asks, removes the line and tells a refusal. True when the line is gone. */
export async function confirmDeletePosition(line: DeletedLine): Promise<boolean> {
  const isConfirmed = await openConfirm({
    title: i18n.t("deletePosition.confirmTitle", { name: line.libelle || line.nom }),
    tone: "danger",
    confirmLabel: i18n.t("deletePosition.confirmLabel"),
  });
  if (!isConfirmed) return false;
  const { removePositionById, removePosition } = portfolioStore.getState();
  // An id names the line by itself, and a failure there rejects to the caller. Without one the
  // ticker, the account's name and its id pick the line, and a refusal comes back as ok and error.
  if (line.id) {
    await removePositionById(line.id);
    return true;
  }
  const { ok, error } = await removePosition(line.ticker, line.compte, positionAccountId(line));
  if (ok) return true;
  await openAlert({
    title: i18n.t("deletePosition.failTitle"),
    message: error || i18n.t("deletePosition.failFallback"),
  });
  return false;
}
