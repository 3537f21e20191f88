import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { transactionStore } from "../../../core/journal/transactionStore";
import { findTypedOverlap, type TypedOverlap } from "../../../core/journal/typedOverlap";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { useLatestRun } from "../../../ui/useLatestRun";
import type { ParseRequest } from "../reader/importTasks";
import type { ParseResult } from "../records";

/** What one account gets of the file. */
export interface ImportPart {
  accountId: string;
  request: ParseRequest;
}

const NOTHING: TypedOverlap = { twice: [], deposits: [], handKept: [], alike: [] };

/**
 * What the user had typed himself of what the accounts are about to get. Nothing until that is
 * known; `parts` is to be the same list as long as it says the same.
 */
export function useTypedOverlap(
  parts: readonly ImportPart[],
  parse: (part: ImportPart) => Promise<ParseResult>,
): TypedOverlap | undefined {
  const journal = useStore(transactionStore, (state) => state.transactions);
  const [found, setFound] = useState<{ parts: readonly ImportPart[]; overlap: TypedOverlap }>();
  const startRun = useLatestRun();

  // biome-ignore lint/correctness/useExhaustiveDependencies: how the file is read never changes
  useEffect(() => {
    const isLatest = startRun();
    const search = async () => {
      const { marketSymbols } = portfolioStore.getState();
      const overlaps: TypedOverlap[] = [];
      for (const part of parts) {
        const { transactions } = await parse(part);
        overlaps.push(findTypedOverlap(journal, transactions, marketSymbols));
      }
      return {
        twice: overlaps.flatMap(({ twice }) => twice),
        deposits: overlaps.flatMap(({ deposits }) => deposits),
        handKept: overlaps.flatMap(({ handKept }) => handKept),
        alike: overlaps.flatMap(({ alike }) => alike),
      };
    };
    // What can't be read is told by the import itself.
    void search()
      .catch(() => NOTHING)
      .then((overlap) => isLatest() && setFound({ parts, overlap }));
  }, [parts, journal]);

  return found?.parts === parts ? found.overlap : undefined;
}
