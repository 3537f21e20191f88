/*
 * Finds the splits that would be missing after the import and keeps which of them the user wants
 * added. The search runs on the journals of the forecasts, not on the stored one, so a split that
 * the file itself brings is taken into account. The chosen ones become journal changes only when
 * the import asks for them.
 */
import { useMemo, useState } from "react";
import { useStore } from "zustand";
import { type Question, questionsOf } from "../../../core/journal/questions";
import { emptyJournal } from "../../../core/journal/storedJournal";
import { transactionStore } from "../../../core/journal/transactionStore";
import { enteringInJournal } from "../../../core/portfolio/entering/enteringInJournal";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { MarketSymbols } from "../../../core/reference/securities";
import type { DocumentChange } from "../../../core/storage/changeTogether";
import { buildManualTransaction } from "../../journal/form/buildManualTransaction";
import { emptyManualTxForm } from "../../journal/form/manualTxForm";
import { proposedFor } from "../../journal/questions/proposedFor";
import { useUntoldSplits } from "../../journal/questions/useUntoldSplits";
import type { ImportForecast } from "./accountImport";

export interface SplitsToAdd {
  /** Those that the accounts will lack once they have the file. */
  missing: readonly Question[];
  isChosen: (split: Question) => boolean;
  choose: (split: Question, isChosen: boolean) => void;
  /** Adds the chosen ones to the journal, as a part of the import. */
  enteringChosen: () => Promise<DocumentChange[]>;
}

/** Splits that neither the file nor the journal tells, and that the user may add with the file. */
export function useSplitsToAdd(
  forecasts: readonly ImportForecast[],
  symbols: MarketSymbols,
): SplitsToAdd {
  const dismissed = useStore(transactionStore, (state) => state.dismissed);
  const known = useStore(portfolioStore, (state) => state.marketSymbols);
  // Starts empty: no split is added unless the user picks it.
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set());
  const marketSymbols = useMemo(() => ({ ...symbols, ...known }), [symbols, known]);
  const entries = useMemo(() => forecasts.flatMap(({ journal }) => journal), [forecasts]);
  const untoldSplits = useUntoldSplits(entries, marketSymbols);
  // The questions are put to an empty journal that has only the untold splits and the dismissals,
  // and are then limited to accounts that get something of the file.
  const missing = useMemo(
    () =>
      questionsOf([], { ...emptyJournal(), dismissed, untoldSplits }).filter(
        ({ isDismissed, accountId }) =>
          !isDismissed && forecasts.some((forecast) => forecast.accountId === accountId),
      ),
    [dismissed, untoldSplits, forecasts],
  );
  return {
    missing,
    isChosen: ({ id }) => chosen.has(id),
    // The id is removed first and added back only if chosen, so choosing twice changes nothing.
    choose: ({ id }, isChosen) =>
      setChosen(
        (current) => new Set([...current].filter((one) => one !== id).concat(isChosen ? id : [])),
      ),
    async enteringChosen() {
      // Starts from what is missing now: an id chosen earlier whose split is no longer missing is
      // passed over.
      const entered = missing
        .filter(({ id }) => chosen.has(id))
        .map((split) => {
          const form = { ...emptyManualTxForm(), ...proposedFor(split) };
          // `answers` ties the entry to the question it settles.
          return { ...buildManualTransaction(form), answers: split.id };
        });
      return enteringInJournal(entered);
    },
  };
}
