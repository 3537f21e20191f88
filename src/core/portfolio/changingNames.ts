import { shallow } from "zustand/shallow";
import type { ToldEntry } from "../journal/records";
import { transactionStore } from "../journal/transactionStore";
import { withTypedOnce } from "../journal/typedOverlap";
import {
  type ChangeableDocument,
  changingAll,
  type DocumentChange,
} from "../storage/changeTogether";
import type { PortfolioState } from "./state";

type Journal = ReadonlyMap<string, ToldEntry>;

interface LearntNames {
  portfolio: Partial<PortfolioState>;
  /** Left out, it stays as it is. */
  transactions?: Journal;
}

/**
 * Changes what securities are called. An operation that was typed, and told by a file under a name
 * that nobody could know then, counts once from now on.
 */
export function changingNames(
  portfolio: ChangeableDocument<PortfolioState>,
  update: (state: PortfolioState, told: { transactions: Journal }) => LearntNames,
): DocumentChange {
  return changingAll([portfolio, transactionStore.document], (state, told) => {
    const { portfolio: change, transactions: named = told.transactions } = update(state, told);
    const before = { transactions: told.transactions, marketSymbols: state.marketSymbols };
    const { marketSymbols } = { ...state, ...change };
    const transactions = withTypedOnce(before, { transactions: named, marketSymbols });
    return [
      shallow({ ...state, ...change }, state) ? null : change,
      transactions === told.transactions ? null : { transactions },
    ];
  });
}
