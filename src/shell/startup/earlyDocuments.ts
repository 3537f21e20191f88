import { transactionStore } from "../../core/journal/transactionStore";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { vaultStore } from "../../features/vault/vaultStore";

/**
 * Reads the user's documents while the texts are still on their way, so that the first
 * drawing has its figures. Those of a vault wait for its code.
 */
export function readDocumentsEarly(): void {
  const stopWatching = vaultStore.subscribe(({ status }) => {
    if (status === "unknown") return;
    stopWatching();
    if (status !== "no-vault") return;
    // The application asks again, and then tells what failed.
    for (const store of [portfolioStore, transactionStore]) {
      store
        .getState()
        .init()
        .catch(() => {});
    }
  });
  void vaultStore.getState().init();
}
