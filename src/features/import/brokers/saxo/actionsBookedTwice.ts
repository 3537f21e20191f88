import { isSplit } from "../../../../core/journal/families";
import type { SplitEntry } from "../../../../core/journal/records";
import type { ImportedTransaction } from "../../records";
import { saxoText } from "./bookedRow";

type BookedSplit = ImportedTransaction & SplitEntry;

const FORTNIGHT_MS = 14 * 24 * 3_600_000;

/** The splits of one event, or of one kind on one security, the earliest first. */
function groupedByEvent(entries: readonly ImportedTransaction[]): BookedSplit[][] {
  const groups = new Map<string, BookedSplit[]>();
  for (const entry of entries) {
    if (!isSplit(entry)) continue;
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
 * A split is often booked twice, the second time with the cash for fractions of shares: the first stays,
 * and gets the cash of the others. A merger may be paid in several rows, each perhaps in a file of its own.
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
