import { positionAccountId } from "../../accounts/rules";
import { computeRealizedGains } from "../../journal/realizedGains";
import type { Facts } from "../facts";
import { linesToldByJournal } from "../holdings/linesInJournal";
import type { Position } from "../records";
import { holdingsIf } from "./factsAfter";

/**
 * Of a list of positions, those of which it says nothing new: the journal counts their shares. Where it
 * sells more than it knows of, the list tells what is left.
 */
export function linesCountedByJournal(
  lines: readonly Position[],
  facts: Facts,
): ReadonlySet<Position> {
  const { transactions, marketSymbols } = facts;
  const told = linesToldByJournal(lines, transactions.values(), marketSymbols);
  const accountIds = new Set(Array.from(told, positionAccountId));
  const unheld = [...accountIds].flatMap((accountId) =>
    computeRealizedGains(holdingsIf(facts, accountId).journal)
      .filter(({ oversoldQty }) => oversoldQty)
      .map(({ entry }) => entry),
  );
  const lacking = linesToldByJournal([...told], unheld, marketSymbols);
  return new Set([...told].filter((line) => !lacking.has(line)));
}
