/**
 * The browser's second store, which this platform lacks:
 *
 *     vi.mock("../core/storage/sideStore", () => import("../testing/sideStore"));
 */
let entries = new Map<string, unknown>();

export const sideStore = {
  isAvailable: () => true,
  read: async (name: string) => entries.get(name),
  write: async (name: string, value: unknown) => void entries.set(name, value),
  remove: async (name: string) => void entries.delete(name),
};

export function clearSideStore(): void {
  entries.clear();
}

/** Gives back what it holds now when the answer is called. */
export function rememberSideStore(): () => void {
  const remembered = new Map(entries);
  return () => {
    entries = new Map(remembered);
  };
}
