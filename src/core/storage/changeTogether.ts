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

/** A step of a change: made by `changing`, `changingAll` or `replacing`, carried out by `changeTogether`. */
export interface DocumentChange {
  readonly documents: readonly ChangeableDocument<object>[];
  update(...data: object[]): readonly (object | null | undefined)[];
  /** The new data don't build on the old ones, so that these needn't be readable. */
  readonly isWhole: boolean;
}

type Documents = readonly ChangeableDocument<object>[];

type DataOf<All extends Documents> = {
  [Index in keyof All]: ReturnType<All[Index]["current"]>;
};

/** One for each document, in their order. What is null or left out stays as it is. */
type ChangesOf<All extends Documents> = {
  readonly [Index in keyof All]?: Partial<ReturnType<All[Index]["current"]>> | null;
};

/**
 * `update` gets the data of all these documents as they are when its turn comes, with what the
 * steps before it have changed. What it raises stops the whole change.
 */
export function changingAll<All extends Documents>(
  documents: readonly [...All],
  update: (...data: DataOf<All>) => ChangesOf<All>,
): DocumentChange {
  return { documents, update, isWhole: false } as unknown as DocumentChange;
}

/** The same for one document. Null changes nothing. */
export function changing<Data extends object>(
  document: ChangeableDocument<Data>,
  update: (data: Data) => Partial<Data> | null,
): DocumentChange {
  return changingAll([document], (data) => [update(data)]);
}

export function replacing<Data extends object>(
  document: ChangeableDocument<Data>,
  data: Partial<Data>,
): DocumentChange {
  return { ...changing(document, () => data), isWhole: true };
}

interface Draft {
  data: object;
  change: object;
  isWhole: boolean;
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
  const needed = changes.filter(({ isWhole }) => !isWhole).flatMap(({ documents }) => documents);
  const keys = [...new Set(changes.flatMap(({ documents }) => documents.map(({ key }) => key)))];
  for (let isDone = false; !isDone; ) {
    await Promise.all(needed.map((document) => document.whenLoaded()));
    const drafts = new Map<ChangeableDocument<object>, Draft>();
    await storage.change(
      keys,
      () => {
        drafts.clear(); // a window that slept in its save comes back here
        // Another window was faster: its version is read before this change builds on it.
        if (!needed.every((document) => document.isLoaded())) return null;
        const dataOf = (document: ChangeableDocument<object>) =>
          drafts.get(document)?.data ?? document.current();
        for (const { documents, update, isWhole } of changes) {
          const changed = update(...documents.map(dataOf));
          for (const [index, document] of documents.entries()) {
            const change = changed[index];
            if (!change) continue;
            const draft = drafts.get(document);
            drafts.set(document, {
              data: { ...dataOf(document), ...change },
              change: { ...draft?.change, ...change },
              isWhole: isWhole || draft?.isWhole === true,
            });
          }
        }
        return new Map(
          Array.from(drafts, ([document, { data }]) => [document.key, document.toStored(data)]),
        );
      },
      () => {
        isDone = true;
        for (const [document, { change, isWhole }] of drafts) {
          document.takeOver(change, isWhole);
        }
      },
    );
  }
}

interface Decision<Answer, All extends Documents> {
  answer: Answer;
  /** Left out, nothing is written. */
  changes?: ChangesOf<All>;
}

/** A step of a change that has something to tell. */
export interface AnsweringChange<Answer> extends DocumentChange {
  /** What was decided. Only once all is written. */
  answer(): Answer;
}

/** Judges and changes documents in one step, so that nothing comes between the two. */
export function changingWithAnswer<All extends Documents, Answer>(
  documents: readonly [...All],
  decide: (...data: DataOf<All>) => Decision<NoInfer<Answer>, All>,
): AnsweringChange<Answer> {
  let answer!: Answer;
  const deciding = changingAll<All>(documents, (...data) => {
    const decision = decide(...data);
    answer = decision.answer;
    return decision.changes ?? ([] as ChangesOf<All>);
  });
  return { ...deciding, answer: () => answer };
}

/** Carries out such a step alone, and answers with why it was refused, or how much is gone. */
export async function changeWithAnswer<All extends Documents, Answer>(
  documents: readonly [...All],
  decide: (...data: DataOf<All>) => Decision<NoInfer<Answer>, All>,
): Promise<Answer> {
  const deciding = changingWithAnswer<All, Answer>(documents, decide);
  await changeTogether([deciding]);
  return deciding.answer();
}
