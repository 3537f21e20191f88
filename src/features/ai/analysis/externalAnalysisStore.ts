/*
 * Keeps a capped list of outside analyses in a document of its own, apart from the provider runs.
 * Each action derives a new list from the current one and leaves the loading and writing to the
 * document store. Removing and clearing ask the demo guard first and do nothing when it objects.
 */
import { guardDemoWrite } from "../../../core/portfolio/demo/demoGuards";
import { createDocumentStore } from "../../../core/storage/documentStore";

export const MAX_EXTERNAL_ANALYSES = 100;

/** Any other field of the record is kept as it was given. */
export interface ExternalAnalysis {
  /**
   * The only field that this code reads: `remove` takes out whatever records carry the given id.
   */
  id: string;
  [field: string]: unknown;
}

interface ExternalAnalysisActions {
  add: (analysis: ExternalAnalysis) => Promise<void>;
  remove: (id: string) => Promise<void>;
  clear: () => Promise<void>;
}

/** Analyses of documents from outside, newest first. */
export const externalAnalysisStore = createDocumentStore<
  { analyses: ExternalAnalysis[] },
  ExternalAnalysisActions
>({
  key: "external_analyses",
  name: "externalAnalysisStore",
  empty: () => ({ analyses: [] }),
  // Anything but a list is read as no analyses; the entries themselves aren't checked.
  read: (stored) => ({ data: { analyses: Array.isArray(stored) ? stored : [] } }),
  write: ({ analyses }) => analyses,
  actions: ({ change }) => ({
    // The new analysis goes in front before the cut, so when 100 are kept already the last and
    // oldest falls off.
    add: (analysis) =>
      change(({ analyses }) => ({
        analyses: [analysis, ...analyses].slice(0, MAX_EXTERNAL_ANALYSES),
      })),
    remove: async (id) => {
      if (guardDemoWrite()) return;
      await change(({ analyses }) => ({ analyses: analyses.filter((kept) => kept.id !== id) }));
    },
    clear: async () => {
      if (guardDemoWrite()) return;
      await change(() => ({ analyses: [] }));
    },
  }),
});
