/*
 * Keeps the household's debts in a document store under its own storage key. Reading checks each
 * stored entry, gives loans of an unlisted type a known one and sorts the list newest first.
 * Entries that fail the check are set apart in `unreadable` and written back behind the good ones,
 * so a save doesn't lose them. The actions hand `change` a function that builds a new list from
 * the current one.
 */
import { newId } from "../format/newId";
import { createDocumentStore } from "../storage/documentStore";
import { hasFields, readRecords } from "../storage/storedRecords";
import { LIABILITY_TYPES } from "./categories";
import { newestFirst, withPatch } from "./recordLists";
import type { Liability } from "./records";

export type LiabilityPatch = { [Field in keyof Liability]?: Liability[Field] | undefined };

export type NewLiability = Omit<Liability, "id" | "createdAt">;

export function createLiability(liability: NewLiability): Liability {
  return { ...liability, id: newId("liab"), createdAt: new Date().toISOString() };
}

interface LiabilityActions {
  addLiability: (liability: NewLiability) => Promise<Liability>;
  /** A field set to undefined is removed. */
  updateLiability: (id: string, patch: LiabilityPatch) => Promise<void>;
  deleteLiability: (id: string) => Promise<void>;
  getLiability: (id: string) => Liability | undefined;
}

/**
 * `type` isn't asked for here, because withKnownType mends it afterwards. `createdAt` isn't
 * either: newestFirst counts a missing or unparsable one as instant 0, behind any recent loan.
 */
const isLiability = hasFields<Liability>({
  id: "text",
  label: "text",
  principal: "amount",
  annualRatePct: "amount",
  termMonths: "amount",
  startDate: "text",
  devise: "name",
});

/**
 * A loan stored with the type "boat" comes back as "other" with its other fields kept, rather than
 * being refused as a whole.
 */
const withKnownType = (loan: Liability): Liability =>
  LIABILITY_TYPES.includes(loan.type) ? loan : { ...loan, type: "other" };

export const liabilitiesStore = createDocumentStore<
  { liabilities: Liability[]; unreadable: readonly unknown[] },
  LiabilityActions
>({
  key: "liabilities",
  name: "liabilitiesStore",
  empty: () => ({ liabilities: [], unreadable: [] }),
  read: (stored) => {
    const { records, unreadable } = readRecords(stored, isLiability, "liabilitiesStore");
    return { data: { liabilities: newestFirst(records.map(withKnownType)), unreadable } };
  },
  write: ({ liabilities, unreadable }) => [...liabilities, ...unreadable],
  actions: ({ get, change }) => ({
    addLiability: async (liability) => {
      const added = createLiability(liability);
      // In front, to agree with the newest-first order that reading gives.
      await change(({ liabilities }) => ({ liabilities: [added, ...liabilities] }));
      return added;
    },
    updateLiability: (id, patch) =>
      change(({ liabilities }) => ({ liabilities: withPatch(liabilities, id, patch) })),
    deleteLiability: (id) =>
      change(({ liabilities }) => ({
        liabilities: liabilities.filter((debt) => debt.id !== id),
      })),
    getLiability: (id) => get().liabilities.find((debt) => debt.id === id),
  }),
});
