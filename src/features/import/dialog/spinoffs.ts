import { isSecurityEntry, namedAs, securityOf } from "../../../core/journal/families";
import type { ToldEntry } from "../../../core/journal/records";
import { listedMark, type SecurityName } from "../../../core/reference/securities";
import type { ImportedTransaction, ScissionRecord } from "../records";

/** The security that the user really received. */
export interface SpinoffChoice {
  ticker: string;
  nom?: string | undefined;
  isin?: string | undefined;
}

/** By the id of the receipt in the preview. */
export type Designations = ReadonlyMap<string, SpinoffChoice>;

function withSecurity(
  transactions: readonly ImportedTransaction[],
  transactionId: string,
  security: SecurityName,
): ImportedTransaction[] {
  return transactions.map((entry) => {
    if (entry.id !== transactionId || !isSecurityEntry(entry)) return entry;
    const { isin: _isin, instrumentName: _name, isListed: _isListed, ...receipt } = entry;
    return { ...receipt, ...namedAs(security) } as ImportedTransaction;
  });
}

/** It comes from the market's search. */
function securityOfChoice({ ticker: chosen, nom, isin }: SpinoffChoice): SecurityName {
  const ticker = chosen.trim().toUpperCase();
  return {
    ticker,
    isin: isin?.trim().toUpperCase(),
    name: nom?.trim(),
    ...listedMark(ticker),
  };
}

/** The receipts as the user has named them. */
export const withDesignations = (
  transactions: readonly ImportedTransaction[],
  designations: Designations,
): ImportedTransaction[] =>
  Array.from(designations).reduce(
    (named, [id, choice]) =>
      choice.ticker.trim() ? withSecurity(named, id, securityOfChoice(choice)) : named,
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
    if (stored && isSecurityEntry(stored)) {
      kept = withSecurity(kept, transactionId, securityOf(stored));
    }
  }
  return kept;
}
