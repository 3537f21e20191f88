import type { UntoldHolding } from "../../../core/portfolio/holdings/untoldHoldings";
import { i18n } from "../../../i18n/i18n";
import type { ParseResult } from "../records";
import type { Committed } from "./commitImport";

/** What an import brought, and into which accounts. */
export interface Finished extends Committed {
  kind: ParseResult["kind"];
  accountIds: string[];
  /** Shares that the accounts lack still: they were there before what was imported. */
  untold: readonly UntoldHolding[];
}

export function summaryOf({ kind, count, accountIds }: Finished): string {
  const start = accountIds.length > 1 ? "several" : "summary";
  const what = kind === "positions_snapshot" ? "Positions" : "Transactions";
  return i18n.t(`txDialogs.importBroker.done.${start}${what}`, { count });
}
