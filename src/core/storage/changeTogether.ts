import type { DataKey } from "./keys";
import { storage } from "./storage";

/** A document that lives in memory and is written whole after each change. */
export interface ChangeableDocument<Data extends object> {
  readonly key: DataKey;
  /** Waits until memory holds what is stored; raises when that can't be read. */
  whenLoaded(): Promise<void>;
  /** False as long as memory lacks what is stored, or what another window has written since. */
  isLoaded(): boolean;
  current(): Data;
  /** The form in which the data are stored. */
  toStored(data: Data): unknown;
  /** Takes a change into memory, once it is written; a whole document makes it loaded. */
  takeOver(change: Partial<Data>, isWhole: boolean): void;
}

/** One document's part in a change: made by `changing` or `replacing`, carried out by `changeTogether`. */
export interface DocumentChange {
  readonly document: ChangeableDocument<object>;
  /** Null when there is nothing to change after all. */
  update(data: object): object | null;
  /** The new data don't build on the old ones, so that these needn't be readable. */
  readonly isWhole: boolean;
}

/** `update` gets the data as they are when its turn comes. What it raises stops the whole change. */
export function changing<Data extends object>(
  document: ChangeableDocument<Data>,
  update: (data: Data) => Partial<Data> | null,
): DocumentChange {
  return { document, update, isWhole: false } as DocumentChange;
}

export function replacing<Data extends object>(
  document: ChangeableDocument<Data>,
  data: Partial<Data>,
): DocumentChange {
  return { document, update: () => data, isWhole: true } as DocumentChange;
}

interface Draft {
  data: object;
  change: object;
  isWhole?: boolean;
}

/**
 * Changes several documents together, or none: a purchase with its deposit, a transfer between
 * two accounts, a whole restore. Memory follows only once all are written, so a failure leaves
 * nothing to take back.
 *
 *     await changeTogether([
 *       wealthStore.changing(({ items }) => ({ items: withValue(items, id, value) })),
 *       reconciliationStore.changing(({ months }) => ({ months: withEntry(months, entry) })),
 *     ]);
 */
export async function changeTogether(changes: readonly DocumentChange[]): Promise<void> {
  const needed = changes.filter(({ isWhole }) => !isWhole).map(({ document }) => document);
  const keys = [...new Set(changes.map(({ document }) => document.key))];
  for (let isDone = false; !isDone; ) {
    await Promise.all(needed.map((document) => document.whenLoaded()));
    const drafts = new Map<ChangeableDocument<object>, Draft>();
    await storage.change(
      keys,
      () => {
        // Another window was faster: its version is read before this change builds on it.
        if (!needed.every((document) => document.isLoaded())) return null;
        for (const { document, update, isWhole } of changes) {
          const draft = drafts.get(document) ?? { data: document.current(), change: {} };
          const change = update(draft.data);
          if (!change) continue;
          drafts.set(document, {
            data: { ...draft.data, ...change },
            change: { ...draft.change, ...change },
            isWhole: isWhole || draft.isWhole === true,
          });
        }
        return new Map(
          Array.from(drafts, ([document, { data }]) => [document.key, document.toStored(data)]),
        );
      },
      () => {
        isDone = true;
        for (const [document, { change, isWhole = false }] of drafts) {
          document.takeOver(change, isWhole);
        }
      },
    );
  }
}
