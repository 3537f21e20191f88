import { transactionStore } from "../../core/journal/transactionStore";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { vaultStore } from "../../features/vault/vaultStore";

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
  await vaultStore.getState().init();
  if (vaultStore.getState().status !== "no-vault") return;
  const stores = [portfolioStore, transactionStore];
  // The application asks again, and then tells what failed.
  await Promise.allSettled(stores.map((store) => store.getState().init()));
}
