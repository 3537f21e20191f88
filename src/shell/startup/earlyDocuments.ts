import { transactionStore } from "../../core/journal/transactionStore";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { type VaultStatus, vaultStore } from "../../features/vault/vaultStore";

/** Whoever waits longer wants to see that something is going on. */
const LONGEST_WAIT_MS = 500;

/**
 * Reads the user's documents while the texts are still on their way. The first drawing waits for
 * them: it has its figures then, and none is drawn twice. Those of a vault wait for its code.
 */
export function readDocumentsEarly(): Promise<unknown> {
  const limit = new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT_MS));
  return Promise.race([readDocuments(), limit]);
}

async function readDocuments(): Promise<void> {
  if ((await findVault()) !== "no-vault") return;
  const stores = [portfolioStore, transactionStore];
  // The application asks again, and then tells what failed.
  await Promise.allSettled(stores.map((store) => store.getState().init()));
}

/** As soon as it is known: the test of the biometrics, which belongs to the start too, may take seconds. */
function findVault(): Promise<VaultStatus> {
  return new Promise((resolve) => {
    const stopWatching = vaultStore.subscribe(({ status }) => {
      if (status === "unknown") return;
      stopWatching();
      resolve(status);
    });
    void vaultStore.getState().init();
  });
}
