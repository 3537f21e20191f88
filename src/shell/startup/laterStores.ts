/*
 * Starts the remaining stores in a fixed order, then prepares the JSON of the transactions loaded
 * by then.
 */
import { transactionStore } from "../../core/journal/transactionStore";
import { prepareJsonOfList } from "../../core/storage/jsonList";
import { analysisStore } from "../../features/ai/analysis/analysisStore";
import { externalAnalysisStore } from "../../features/ai/analysis/externalAnalysisStore";
import { usageStore } from "../../features/ai/usage/usageStore";
import { projectionScenariosStore } from "../../features/projection/scenariosStore";
import { keepMonthsOpen } from "../../features/reconciliation/dueMonths";
import { reconciliationStore } from "../../features/reconciliation/reconciliationStore";

/** The documents that no first screen shows. Each store is then the keeper of its document. */
export async function startLaterStores(): Promise<void> {
  keepMonthsOpen();
  const stores = [usageStore, externalAnalysisStore, reconciliationStore, projectionScenariosStore];
  // Awaited alone, before the others begin. Unlike theirs, a failure here reaches the caller.
  await analysisStore.getState().init();
  // These run side by side, and allSettled keeps one failure from stopping the rest.
  await Promise.allSettled(stores.map((store) => store.getState().init()));
  prepareJsonOfList([...transactionStore.getState().transactions.values()]);
}
