import type { MergerEntry, SplitEntry } from "../../../../core/journal/records";
import type { ImportedTransaction } from "../../records";
import { saxoText } from "./bookedRow";

type CorporateAction = ImportedTransaction & (MergerEntry | SplitEntry);

/** Shares that are numbered are told once. */
const isCorporateAction = (entry: ImportedTransaction): entry is CorporateAction =>
  (entry.type === "MERGER" && !entry.quantity) ||
  entry.type === "SPLIT" ||
  entry.type === "REVERSE_SPLIT";

const FORTNIGHT_MS = 14 * 24 * 3_600_000;

/** The operations of one event, or of one kind on one security, the earliest first. */
function groupedByEvent(entries: readonly ImportedTransaction[]): CorporateAction[][] {
  const groups = new Map<string, CorporateAction[]>();
  for (const entry of entries.filter(isCorporateAction)) {
    const key = `${entry.ticker}|${entry.brokerCorporateActionId ?? entry.type}`;
    const group = groups.get(key);
    if (group) group.push(entry);
    else groups.set(key, [entry]);
  }
  return [...groups.values()].map((group) =>
    group.sort((a, b) => (a.date < b.date ? -1 : Number(a.date > b.date))),
  );
}

/**
 * A corporate action is often booked twice, the second time with the cash for fractions of
 * shares: the first stays, and gets the cash of the others.
 */
export function mergeRepeatedActions(entries: readonly ImportedTransaction[]) {
  const dropped = new Set<ImportedTransaction>();
  const warnings: string[] = [];
  for (const [kept, ...later] of groupedByEvent(entries)) {
    if (!kept) continue;
    const { ticker, type, brokerCorporateActionId: ostId } = kept;
    const key = ostId ? "dupCorpAction" : "dupHeuristic";
    for (const repeated of later) {
      const isNear = Date.parse(repeated.date) - Date.parse(kept.date) <= FORTNIGHT_MS;
      if (!ostId && !isNear) continue;
      dropped.add(repeated);
      const days = { kept: kept.date.slice(0, 10), dropped: repeated.date.slice(0, 10) };
      const warning = saxoText(key, { ostId, type, ticker: ticker || "?", ...days });
      const cash = repeated.amountEur ?? 0;
      if (cash !== 0) kept.amountEur = (kept.amountEur ?? 0) + cash;
      const told = cash !== 0 && saxoText(`${key}Cash`, { amount: cash.toFixed(2) });
      warnings.push(warning + (told || ""));
    }
  }
  return { dropped, warnings };
}
