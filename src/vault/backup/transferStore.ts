import { createStore } from "zustand/vanilla";
import type { BackupScope } from "./backupFile";

interface Transfer {
  pin: string | null;
  scope: BackupScope;
}

const NO_TRANSFER: Transfer = { pin: null, scope: "portfolio-plus-ai" };

/** What is being sent: kept while the user looks at other tabs, forgotten with the settings page. */
export const transferStore = createStore<Transfer>()(() => NO_TRANSFER);

export function forgetTransfer(): void {
  transferStore.setState(NO_TRANSFER);
}
