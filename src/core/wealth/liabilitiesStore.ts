import { newId } from "../format/newId";
import { createDocumentStore } from "../storage/documentStore";
import { newestFirst, withPatch } from "./recordLists";
import type { Liability } from "./records";

type LiabilityPatch = { [Field in keyof Liability]?: Liability[Field] | undefined };

interface LiabilityActions {
  addLiability: (liability: Omit<Liability, "id" | "createdAt">) => Promise<Liability>;
  /** A field set to undefined is removed. */
  updateLiability: (id: string, patch: LiabilityPatch) => Promise<void>;
  deleteLiability: (id: string) => Promise<void>;
  getLiability: (id: string) => Liability | undefined;
}

export const liabilitiesStore = createDocumentStore<{ liabilities: Liability[] }, LiabilityActions>(
  {
    key: "liabilities",
    name: "liabilitiesStore",
    whenWriteFails: "raise",
    empty: () => ({ liabilities: [] }),
    read: (stored) => ({ data: { liabilities: newestFirst<Liability>(stored) } }),
    write: ({ liabilities }) => liabilities,
    actions: ({ get, change }) => ({
      addLiability: async (liability) => {
        const createdAt = new Date().toISOString();
        const added: Liability = { ...liability, id: newId("liab"), createdAt };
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
  },
);
