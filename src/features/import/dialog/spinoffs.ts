import { isSecurityEntry } from "../../../core/journal/families";
import type { ToldEntry } from "../../../core/journal/records";
import type { ImportedTransaction, ScissionRecord } from "../records";

/** The security that the user really received. */
export interface SpinoffChoice {
  ticker: string;
  nom?: string | undefined;
  isin?: string | undefined;
}

/** By the id of the receipt in the preview. */
export type Designations = ReadonlyMap<string, SpinoffChoice>;

function applySpinoffDesignation(
  transactions: readonly ImportedTransaction[],
  transactionId: string,
  choice: SpinoffChoice,
): ImportedTransaction[] {
  const ticker = choice.ticker.trim().toUpperCase();
  const isin = choice.isin?.trim().toUpperCase();
  const instrumentName = choice.nom?.trim();
  return transactions.map((entry) => {
    if (!ticker || entry.id !== transactionId || !isSecurityEntry(entry)) return entry;
    const { isin: _isin, instrumentName: _name, ...receipt } = entry;
    return {
      ...receipt,
      ticker,
      ...(isin && { isin }),
      ...(instrumentName && { instrumentName }),
    } as ImportedTransaction;
  });
}

/** The receipts as the user has named them. */
export const withDesignations = (
  transactions: readonly ImportedTransaction[],
  designations: Designations,
): ImportedTransaction[] =>
  Array.from(designations).reduce(
    (named, [id, choice]) => applySpinoffDesignation(named, id, choice),
    [...transactions],
  );

/** A receipt that the user designated at an earlier import stays under the security he named. */
export function withStoredDesignations(
  transactions: readonly ImportedTransaction[],
  undesignated: readonly ScissionRecord[],
  journal: ReadonlyMap<string, ToldEntry>,
): ImportedTransaction[] {
  let kept = [...transactions];
  for (const { transactionId } of undesignated) {
    const stored = journal.get(transactionId);
    if (!stored || !isSecurityEntry(stored)) continue;
    const { ticker, isin, instrumentName: nom } = stored;
    kept = applySpinoffDesignation(kept, transactionId, { ticker, isin, nom });
  }
  return kept;
}
