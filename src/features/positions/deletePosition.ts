import { positionAccountId } from "../../core/accounts/rules";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { openAlert, openConfirm } from "../../core/requests/dialogs";
import { alertSaveFailure } from "../../core/requests/saveFailure";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { i18n } from "../../i18n/i18n";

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
  try {
    const error = await removeLine(line);
    if (error === undefined) return true;
    await openAlert({ title: i18n.t("deletePosition.failTitle"), message: error });
  } catch (failure) {
    await alertSaveFailure(failure);
  }
  return false;
}

/** Answers with what stands in the way, if anything does. */
async function removeLine(line: DeletedLine): Promise<string | undefined> {
  const { removePositionById, removePosition } = portfolioStore.getState();
  if (line.id) {
    await removePositionById(line.id);
    return undefined;
  }
  const removed = await removePosition(line.ticker, line.compte, positionAccountId(line));
  return removed.ok ? undefined : removed.error;
}
