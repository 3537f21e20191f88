/*
 * Removes a line after asking, or leads to the journal when entries there stand in the way. The
 * hook binds the currency format and the navigation, and deletePosition chooses the path by
 * counting the entries that are not openings. With none left, a typed purchase goes through
 * deleteTypedShares and anything else through deleteLine, which confirms first and then calls
 * removeLine.
 */
import { useNavigate } from "react-router";
import { positionAccountId } from "../../core/accounts/rules";
import { isSecurityEntry, isTrade } from "../../core/journal/families";
import { currentEntries, currentFacts } from "../../core/portfolio/journal";
import { costOfLines } from "../../core/portfolio/lines/lineCosts";
import { findLines, positionKey } from "../../core/portfolio/lines/lines";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { openAlert, openConfirm } from "../../core/requests/dialogs";
import { alertSaveFailure } from "../../core/requests/saveFailure";
import type { DocumentChange } from "../../core/storage/changeTogether";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { i18n } from "../../i18n/i18n";
import { confirmDeletingShares, deleteTypedShares } from "../journal/deletingShares";
import { entriesOfPosition } from "../journal/history/positionEntries";

/**
 * All that is asked of a caller, who therefore needs no complete ValuedPosition.
 */
type DeletedLine = Pick<
  ValuedPosition,
  | "id"
  | "ticker"
  | "otherTickers"
  | "nom"
  | "libelle"
  | "devise"
  | "compte"
  | "compteId"
  | "quantite"
  | "coursManuel"
  | "prixRevient"
  | "prixRevientEurHistorique"
  | "eurRate"
>;

export function useDeletePosition(): (line: DeletedLine) => Promise<void> {
  const navigate = useNavigate();
  const { format } = useDisplayCurrency();
  return (line) => deletePosition(line, format, navigate);
}

/** Asks and removes the line, or leads to the entries of the journal that it is made of. */
export async function deletePosition(
  line: DeletedLine,
  format: (amountEur: number) => string,
  navigate: (path: string) => void | Promise<void>,
): Promise<void> {
  // What moved money out of a fund stays without it; what bought it would have paid for nothing.
  const isWorthMoney = Boolean(line.coursManuel);
  const entries = entriesOfPosition(currentEntries(), line).filter(
    (entry) => (entry.type === "BUY" && isWorthMoney) || isSecurityEntry(entry),
  );
  // What the user typed goes with its line: only what was told stands in the way.
  const count = entries.filter(({ opening }) => !opening).length;
  // An opening purchase alone gives 0 and can be deleted here; with a later sale beside it the
  // count is 1 and the user is led to the journal. A line without entries gives 0 too, and goes to
  // deleteLine.
  if (count === 0) {
    const typed = entries.filter(isTrade).find(({ type }) => type === "BUY");
    const deleting = typed ? deleteTypedShares(typed, format) : deleteLine(line, format);
    // One catch serves both ways, so a failed save ends in an alert and not in a rejected promise.
    await deleting.catch(alertSaveFailure);
    return;
  }
  const isFollowed = await openConfirm({
    title: i18n.t("deletePosition.failTitle"),
    message: i18n.t("accountErrors.positionLinkedTx", { count }),
    confirmLabel: i18n.t("deletePosition.showEntries"),
  });
  // The journal may know the security by another ticker than the line does, and the query has to
  // match the entries.
  const ticker = entries.find(isTrade)?.ticker ?? line.ticker;
  const query = new URLSearchParams({ accountId: positionAccountId(line), ticker });
  if (isFollowed) await navigate(`/transactions?${query}`);
}

/** In an account without a journal, or beside it. */
async function deleteLine(line: DeletedLine, format: (amountEur: number) => string): Promise<void> {
  const accountId = positionAccountId(line);
  const facts = currentFacts();
  // The lookup uses the resolved account instead of the compteId that the line carries.
  const removed = findLines(facts.positions, { ...line, compteId: accountId });
  // The facts in "after" leave out the removed lines by identity, so findLines has to return the
  // very objects of facts.positions.
  const along = await confirmDeletingShares(
    {
      name: line.libelle || line.nom,
      accountId,
      lines: removed.map(positionKey),
      costEur: costOfLines([line], facts.fxRates),
      after: { ...facts, positions: facts.positions.filter((other) => !removed.includes(other)) },
    },
    format,
  );
  // A falsy answer ends it without a change. An empty list is truthy and still removes the line.
  const error = along && (await removeLine(line, along));
  if (error) await openAlert({ title: i18n.t("deletePosition.failTitle"), message: error });
}

/** Answers with what stands in the way, if anything does. */
async function removeLine(
  line: DeletedLine,
  along: readonly DocumentChange[],
): Promise<string | undefined> {
  const { removePositionById, removePosition } = portfolioStore.getState();
  // An id names exactly one line. Without one, ticker, envelope and account together have to find
  // it, and only that way can answer with an error; the accompanying changes go along in both
  // cases.
  if (line.id) {
    await removePositionById(line.id, along);
    return undefined;
  }
  const removed = await removePosition(line.ticker, line.compte, positionAccountId(line), along);
  return removed.ok ? undefined : removed.error;
}
