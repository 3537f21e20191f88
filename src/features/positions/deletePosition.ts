import { useNavigate } from "react-router";
import { positionAccountId } from "../../core/accounts/rules";
import { entriesOf } from "../../core/journal/engine";
import type { Transaction } from "../../core/journal/records";
import { transactionStore } from "../../core/journal/transactionStore";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { openAlert, openConfirm } from "../../core/requests/dialogs";
import { alertSaveFailure } from "../../core/requests/saveFailure";
import type { DocumentChange } from "../../core/storage/changeTogether";
import { linesKeptByHand } from "../../core/valuation/handKeptShares";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import { costOfLines, type ValuedPosition } from "../../core/valuation/valuation";
import { i18n } from "../../i18n/i18n";
import { entriesOfPosition } from "../journal/history/positionEntries";
import { changingContributions, contributionsWith } from "./enterPurchase";

type DeletedLine = Pick<
  ValuedPosition,
  | "id"
  | "ticker"
  | "nom"
  | "libelle"
  | "devise"
  | "compte"
  | "compteId"
  | "quantite"
  | "prixRevient"
  | "prixRevientEurHistorique"
>;

/** Asks and removes the line, or leads to the entries of the journal that it is made of. */
export function useDeletePosition(): (line: DeletedLine) => Promise<void> {
  const navigate = useNavigate();
  const { format } = useDisplayCurrency();
  return async (line) => {
    const entries = entriesOf(transactionStore.getState().transactions);
    const count = isKeptByHand(line, entries) ? 0 : entriesOfPosition(entries, line).length;
    if (count === 0) return confirmDeletePosition(line, format);
    const isFollowed = await openConfirm({
      title: i18n.t("deletePosition.failTitle"),
      message: i18n.t("accountErrors.positionLinkedTx", { count }),
      confirmLabel: i18n.t("deletePosition.showEntries"),
    });
    const { ticker } = line;
    const query = new URLSearchParams({ accountId: positionAccountId(line), ticker });
    if (isFollowed) await navigate(`/transactions?${query}`);
  };
}

/** A line with an id of its own goes by itself, unless the journal says what it holds. */
function isKeptByHand({ id }: DeletedLine, journal: readonly Transaction[]): boolean {
  if (!id) return false;
  const { positions: lines, accounts, marketSymbols } = portfolioStore.getState();
  return linesKeptByHand({ lines, journal, accounts, marketSymbols }).some(
    (line) => line.id === id,
  );
}

async function confirmDeletePosition(
  line: DeletedLine,
  format: (amountEur: number) => string,
): Promise<void> {
  const accountId = positionAccountId(line);
  const { accounts, fxRates } = portfolioStore.getState();
  const { transactions } = transactionStore.getState();
  const costEur = costOfLines([line], fxRates);
  const paidIn = contributionsWith(-costEur, accountId, accounts, transactions);
  let isPaidBack = false;
  const isConfirmed = await openConfirm({
    title: i18n.t("deletePosition.confirmTitle", { name: line.libelle || line.nom }),
    tone: "danger",
    confirmLabel: i18n.t("deletePosition.confirmLabel"),
    // Adding the line has raised them. Only the user knows whether it was a mistake, or was sold.
    ...(paidIn && {
      checkboxLabel: i18n.t("deletePosition.paidBack", {
        before: format(paidIn.before),
        after: format(paidIn.after),
      }),
      onCheckbox: (isChecked) => {
        isPaidBack = isChecked;
      },
    }),
  });
  if (!isConfirmed) return;
  try {
    const error = await removeLine(
      line,
      isPaidBack ? [changingContributions(-costEur, accountId)] : [],
    );
    if (error !== undefined)
      await openAlert({ title: i18n.t("deletePosition.failTitle"), message: error });
  } catch (failure) {
    await alertSaveFailure(failure);
  }
}

/** Answers with what stands in the way, if anything does. */
async function removeLine(
  line: DeletedLine,
  along: readonly DocumentChange[],
): Promise<string | undefined> {
  const { removePositionById, removePosition } = portfolioStore.getState();
  if (line.id) {
    await removePositionById(line.id, along);
    return undefined;
  }
  const removed = await removePosition(line.ticker, line.compte, positionAccountId(line), along);
  return removed.ok ? undefined : removed.error;
}
