/*
 * Keeps the assets held outside the portfolio in a document store, and moves money between them.
 * Stored entries are checked on reading and sorted newest first; those that fail are carried along
 * in `unreadable` and written back after the others. Each action that alters the list gives
 * `change` a function of the current items, so a transfer changes both of its sides in one step.
 */
import { i18n } from "../../i18n/i18n";
import { newId } from "../format/newId";
import { createDocumentStore } from "../storage/documentStore";
import { hasFields, readRecords } from "../storage/storedRecords";
import { WEALTH_CATEGORIES } from "./categories";
import { newestFirst, withPatch } from "./recordLists";
import type { WealthItem } from "./records";

type NewWealthItem = Omit<WealthItem, "id" | "createdAt" | "updatedAt">;
export type WealthItemPatch = { [Field in keyof WealthItem]?: WealthItem[Field] | undefined };

interface WealthActions {
  addWealthItem: (item: NewWealthItem) => Promise<WealthItem>;
  /** A field set to undefined is removed. */
  updateWealthItem: (id: string, patch: WealthItemPatch) => Promise<void>;
  deleteWealthItem: (id: string) => Promise<void>;
  getWealthItem: (id: string) => WealthItem | undefined;
  /** Both items must have one currency. */
  transferBetweenItems: (fromId: string, toId: string, amount: number) => Promise<void>;
}

/**
 * The category has to be one of the known ones, with no fallback as there is for the type of a
 * loan. The two timestamps aren't asked for, so a record may come without them.
 */
const isWealthItem = hasFields<WealthItem>({
  id: "text",
  label: "text",
  category: WEALTH_CATEGORIES,
  value: "amount",
  devise: "name",
});

/** Raises when it isn't there any more: another window may have deleted it. */
export function requireItem(items: readonly WealthItem[], id: string): WealthItem {
  // The message is translated when it is raised, so it follows the language in use at that moment.
  const item = items.find((one) => one.id === id);
  if (item) return item;
  throw new Error(i18n.t("patrimoine.transfer.gone"));
}

export const wealthStore = createDocumentStore<
  { items: WealthItem[]; unreadable: readonly unknown[] },
  WealthActions
>({
  key: "wealth_items",
  name: "wealthStore",
  empty: () => ({ items: [], unreadable: [] }),
  read: (stored) => {
    const { records, unreadable } = readRecords(stored, isWealthItem, "wealthStore");
    return { data: { items: newestFirst(records), unreadable } };
  },
  write: ({ items, unreadable }) => [...items, ...unreadable],
  actions: ({ get, change }) => ({
    addWealthItem: async (item) => {
      const now = new Date().toISOString();
      // Both stamps come from a single reading of the clock, so a new item has equal creation and
      // update times.
      const added: WealthItem = { ...item, id: newId("wi"), createdAt: now, updatedAt: now };
      await change(({ items }) => ({ items: [added, ...items] }));
      return added;
    },
    updateWealthItem: (id, patch) =>
      change(({ items }) => ({
        items: withPatch(items, id, { ...patch, updatedAt: new Date().toISOString() }),
      })),
    deleteWealthItem: (id) =>
      change(({ items }) => ({ items: items.filter((item) => item.id !== id) })),
    getWealthItem: (id) => get().items.find((item) => item.id === id),
    transferBetweenItems: (fromId, toId, amount) =>
      change(({ items }) => {
        // Both are looked up before the amount is judged, so a missing item raises even for a
        // transfer of nothing.
        const [from, to] = [requireItem(items, fromId), requireItem(items, toId)];
        // Written as a negation so that NaN is turned away along with zero and negative amounts.
        // With one item on both sides, the map below would take the amount out and never add it
        // back.
        if (!(amount > 0) || from === to) return null;
        const updatedAt = new Date().toISOString();
        // An overdrawn account is never raised to zero by taking money out of it.
        const left = Math.min(from.value, Math.max(0, from.value - amount));
        // The receiver gets the full amount even where the source stops at zero: moving 500 from
        // 300 to 100 leaves 0 and 600. Items are matched by identity, which works because both
        // were found in this same list.
        return {
          items: items.map((item) => {
            if (item === from) return { ...item, value: left, updatedAt };
            return item === to ? { ...item, value: item.value + amount, updatedAt } : item;
          }),
        };
      }),
  }),
});
