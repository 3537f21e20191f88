import { analysisStore } from "../../ai/analysis/analysisStore";
import { externalAnalysisStore } from "../../ai/analysis/externalAnalysisStore";
import { usageStore } from "../../ai/usage/usageStore";
import { reconciliationStore } from "../../networth/reconciliation/reconciliationStore";
import { projectionScenariosStore } from "../../projection/scenariosStore";

/** The documents that no first screen shows. Each store is then the keeper of its document. */
export async function startLaterStores(): Promise<void> {
  const stores = [usageStore, externalAnalysisStore, reconciliationStore, projectionScenariosStore];
  await analysisStore.getState().init();
  await Promise.allSettled(stores.map((store) => store.getState().init()));
}
