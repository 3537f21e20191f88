/*
 * Gathers what the journal's questions are worked out from: the told transactions with their
 * unread and dismissed marks, and the splits that seem untold. Journal entries are joined with
 * those typed by hand alone, and that list goes to the split search, whose result is merged with
 * the stored fields.
 */
import { useMemo } from "react";
import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import { entriesOf } from "../../../core/journal/engine";
import type { Asked } from "../../../core/journal/questions";
import { transactionStore } from "../../../core/journal/transactionStore";
import { typedAlone } from "../../../core/portfolio/holdings/typedAlone";
import { useJournal, useTyped } from "../../../core/portfolio/journal";
import { quotedSymbols } from "../../../core/portfolio/securities/marketSymbols";
import { useUntoldSplits } from "./useUntoldSplits";

/** The same record until something else is told or answered, or the market tells more. */
export function useAsked(): Asked {
  // The selector builds a new object on each call; the shallow comparison keeps the former one
  // while its three fields are the same.
  const told = useStore(
    transactionStore,
    useShallow(({ transactions, unread, dismissed }) => ({ transactions, unread, dismissed })),
  );
  const journal = entriesOf(useJournal());
  const { positions, accounts, fxRates, marketSymbols, priceSymbols } = useTyped();
  // Memoised because the split search starts again whenever it gets a new array.
  const entries = useMemo(
    () => [...journal, ...typedAlone(journal, { positions, accounts, fxRates })],
    [journal, positions, accounts, fxRates],
  );
  const untoldSplits = useUntoldSplits(entries, quotedSymbols(marketSymbols, priceSymbols));
  return useMemo(() => ({ ...told, untoldSplits }), [told, untoldSplits]);
}
