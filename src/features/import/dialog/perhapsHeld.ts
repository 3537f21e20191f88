import { isDeposit } from "../../../core/journal/families";
import { SHARE_TOLERANCE } from "../../../core/journal/order";
import { isArrival } from "../../../core/journal/reading/movedShares";
import type { CashEntry, TradeEntry, Transaction } from "../../../core/journal/records";

export interface PerhapsHeld {
  /** Shares that arrive, and money beside them: perhaps what he has told of himself. He says whether it is. */
  perhapsHeld: readonly (TradeEntry | CashEntry)[];
  /** Whether all of it counts beside that. */
  areArrivalsOnTop: boolean;
}

const isArrived = (entry: Transaction): entry is TradeEntry | CashEntry =>
  isArrival(entry) || (isDeposit(entry) && !entry.opening);

const amountOf = (entry: TradeEntry | CashEntry) =>
  "quantity" in entry ? entry.quantity : entry.amountEur;

const amountsIn = (journal: readonly Transaction[]) =>
  new Map(journal.filter(isArrived).map((entry) => [entry.id, amountOf(entry)]));

/** What counts or not, as he chooses. */
export function findPerhapsHeld(
  journal: readonly Transaction[],
  journalIf: (areArrivalsOnTop: boolean) => readonly Transaction[],
): PerhapsHeld {
  const now = amountsIn(journal);
  const among = amountsIn(journalIf(false));
  const onTop = journalIf(true).filter(isArrived);
  const moreOf = (entry: TradeEntry | CashEntry) => amountOf(entry) - (among.get(entry.id) ?? 0);
  const perhaps = onTop.filter((entry) => moreOf(entry) > SHARE_TOLERANCE);
  return {
    perhapsHeld: perhaps.map((entry) =>
      "quantity" in entry ? { ...entry, quantity: moreOf(entry) } : entry,
    ),
    areArrivalsOnTop: perhaps.every((entry) => now.get(entry.id) === amountOf(entry)),
  };
}
