import { useMemo } from "react";
import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import { entriesOf } from "../../../core/journal/engine";
import type { Asked } from "../../../core/journal/questions";
import { transactionStore } from "../../../core/journal/transactionStore";
import { useJournal } from "../../../core/portfolio/journal";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { useUntoldSplits } from "./useUntoldSplits";

/** The same record until something else is told or answered, or the market tells more. */
export function useAsked(): Asked {
  const told = useStore(
    transactionStore,
    useShallow(({ transactions, unread, dismissed }) => ({ transactions, unread, dismissed })),
  );
  const marketSymbols = useStore(portfolioStore, (state) => state.marketSymbols);
  const untoldSplits = useUntoldSplits(entriesOf(useJournal()), marketSymbols);
  return useMemo(() => ({ ...told, untoldSplits }), [told, untoldSplits]);
}
