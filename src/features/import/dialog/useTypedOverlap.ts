import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { entriesOf } from "../../../core/journal/engine";
import { matchEarlierRows } from "../../../core/journal/importMerge";
import { transactionStore } from "../../../core/journal/transactionStore";
import { findTypedOverlap, type TypedOverlap } from "../../../core/journal/typedOverlap";
import { accountTickers } from "../../../core/portfolio/accountTickers";
import {
  figuresKeptByHand,
  type RowsBesideKept,
  rowsBesideKept,
} from "../../../core/portfolio/keptByHand";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { useLatestRun } from "../../../ui/useLatestRun";
import type { ParseRequest } from "../reader/importTasks";
import type { ParseResult } from "../records";
import { findEarlierReadings } from "./earlierReadings";

/** What one account gets of the file. */
export interface ImportPart {
  accountId: string;
  request: ParseRequest;
}

/** What the rows tell that the user had typed too, entry by entry or as a state of the account. */
export interface ToldTwice extends TypedOverlap {
  kept: RowsBesideKept[];
}

const NOTHING: ToldTwice = { twice: [], deposits: [], alike: [], kept: [] };

/**
 * What the user had typed himself of what the accounts are about to get. Nothing until that is
 * known; `parts` is to be the same list as long as it says the same.
 */
export function useTypedOverlap(
  parts: readonly ImportPart[],
  parse: (part: ImportPart) => Promise<ParseResult>,
): ToldTwice | undefined {
  const journal = useStore(transactionStore, (state) => state.transactions);
  const [found, setFound] = useState<{ parts: readonly ImportPart[]; overlap: ToldTwice }>();
  const startRun = useLatestRun();

  // biome-ignore lint/correctness/useExhaustiveDependencies: how the file is read never changes
  useEffect(() => {
    const isLatest = startRun();
    const search = async () => {
      const { marketSymbols, positions: lines, accounts } = portfolioStore.getState();
      const holdings = { journal: entriesOf(journal), lines, accounts };
      const overlaps: TypedOverlap[] = [];
      const kept: RowsBesideKept[] = [];
      for (const part of parts) {
        const { transactions } = await parse(part);
        const rows = transactions.map(accountTickers(transactions, { ...holdings, marketSymbols }));
        overlaps.push(findTypedOverlap(journal, rows, marketSymbols));
        const earlier = matchEarlierRows(journal, rows, findEarlierReadings(transactions, journal));
        const beside = rowsBesideKept(
          rows.filter((row) => !earlier.has(row)),
          figuresKeptByHand(part.accountId, holdings),
        );
        if (beside) kept.push(beside);
      }
      return {
        twice: overlaps.flatMap(({ twice }) => twice),
        deposits: overlaps.flatMap(({ deposits }) => deposits),
        alike: overlaps.flatMap(({ alike }) => alike),
        kept,
      };
    };
    // What can't be read is told by the import itself.
    void search()
      .catch(() => NOTHING)
      .then((overlap) => isLatest() && setFound({ parts, overlap }));
  }, [parts, journal]);

  return found?.parts === parts ? found.overlap : undefined;
}
