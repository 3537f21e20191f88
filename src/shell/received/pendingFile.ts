import { createStore } from "zustand/vanilla";

interface PendingFileStore {
  /** The one file that the platform handed over and that waits to be handled. */
  pendingFile: File | null;
  setPendingFile: (file: File) => void;
  clear: () => void;
}

export const pendingFileStore = createStore<PendingFileStore>()((set) => ({
  pendingFile: null,
  setPendingFile: (pendingFile) => set({ pendingFile }),
  clear: () => set({ pendingFile: null }),
}));
