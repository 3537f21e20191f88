import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import type { Asked } from "../../../core/journal/questions";
import { transactionStore } from "../../../core/journal/transactionStore";

/** The same record until something else is told or answered. */
export const useAsked = (): Asked =>
  useStore(
    transactionStore,
    useShallow(({ transactions, unread, dismissed }) => ({ transactions, unread, dismissed })),
  );
