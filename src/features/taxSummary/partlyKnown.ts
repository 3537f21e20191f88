import type { Account } from "../../core/accounts/records";
import { earliestDay } from "../../core/format/calendar";
import { groupBy } from "../../core/format/groupBy";
import { isSecurityEntry } from "../../core/journal/families";
import { dayOfEntry } from "../../core/journal/reading/told";
import type { Transaction } from "../../core/journal/records";
import { dayOfLine } from "../../core/portfolio/lines/lines";
import type { Position } from "../../core/portfolio/records";

export type TypedLine = Pick<Position, "compteId" | "quantite" | "asOf" | "createdAt">;

/** An account whose shares were there before anything is known of it. */
export interface PartlyKnown {
  account: Account;
  /** "YYYY-MM-DD" */
  since: string;
}

/**
 * The accounts of whose year a part is unknown: what was sold, or paid a dividend, before the user
 * typed his figures and before the first operation that is told.
 */
export function partlyKnown(
  accounts: readonly Account[],
  entries: readonly Transaction[],
  lines: readonly Partial<TypedLine>[],
  year: number,
): PartlyKnown[] {
  const entriesBy = groupBy(entries, ({ accountId }) => accountId);
  return accounts.flatMap((account) => {
    const ofAccount = entriesBy.get(account.id) ?? [];
    const ofLines = lines.filter(({ compteId, quantite }) => compteId === account.id && quantite);
    const typed =
      ofAccount.length > 0
        ? ofAccount.filter(isSecurityEntry).flatMap(({ opening }) => opening?.day ?? [])
        : ofLines.map(dayOfLine);
    if (typed.length === 0) return [];
    const told = ofAccount.filter(({ opening }) => !opening).map(dayOfEntry);
    const since = earliestDay([...typed, ...told]) ?? "";
    return since > `${year}-01-01` ? [{ account, since }] : [];
  });
}
