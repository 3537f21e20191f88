/*
 * Keeps the saved projection scenarios in a document store. Stored records are checked on reading:
 * those that pass become the scenarios, newest first, and the rest are set aside and written back
 * with them. The actions change the list through the store's change function, and stamp the times
 * and the id themselves.
 */
import { newId } from "../../core/format/newId";
import { createDocumentStore } from "../../core/storage/documentStore";
import { hasFields, readRecords } from "../../core/storage/storedRecords";
import { newestFirst } from "../../core/wealth/recordLists";

export type ContributionPeriod = "mensuel" | "trimestriel" | "semestriel" | "annuel";

/**
 * The editor holds annee to a whole number from 0 up; label is free text and may be empty.
 */
export interface OneOffEvent {
  annee: number;
  /** Negative for money that goes out. */
  montant: number;
  label: string;
}

/** A named copy of the projection's assumptions. Older records lack the optional fields. */
export interface ProjectionScenario {
  id: string;
  label: string;
  createdAt: string;
  updatedAt: string;
  /** Chosen by hand, in EUR; null when the capital follows the perimeter. */
  capitalOverride?: number | null;
  perimetreOverrides?: Record<string, boolean>;
  retraitMensuel: number;
  rendementAnnuel: number;
  inflation: number;
  includeDividends: boolean;
  padiManuel: number | null;
  dgrManuel: number | null;
  cycleVie?: boolean;
  versementMontant?: number;
  periodiciteVersement?: ContributionPeriod;
  anneeDecrochage?: number;
  indexationVersements?: number;
  evenements?: OneOffEvent[];
  renteTaxPct?: number;
}

/**
 * What a caller may set. The id and the two times are the store's own, so they can be neither
 * given at creation nor changed later.
 */
type ScenarioFields = Omit<ProjectionScenario, "id" | "createdAt" | "updatedAt">;

interface ScenarioActions {
  createScenario: (fields: ScenarioFields) => Promise<ProjectionScenario>;
  updateScenario: (id: string, changes: Partial<ScenarioFields>) => Promise<void>;
  deleteScenario: (id: string) => Promise<void>;
  renameScenario: (id: string, label: string) => Promise<void>;
  getScenario: (id: string) => ProjectionScenario | undefined;
}

const newScenarioId = () => newId("ps");

/**
 * A stored record needs these five to be listed as a scenario. Adding a field here would push
 * saved records that lack it out of the list.
 */
const isScenario = hasFields<ProjectionScenario>({
  id: "text",
  label: "text",
  retraitMensuel: "amount",
  rendementAnnuel: "amount",
  inflation: "amount",
});

export const projectionScenariosStore = createDocumentStore<
  { scenarios: ProjectionScenario[]; unreadable: readonly unknown[] },
  ScenarioActions
>({
  key: "projection_scenarios",
  name: "projectionScenariosStore",
  empty: () => ({ scenarios: [], unreadable: [] }),
  read: (stored) => {
    const { records, unreadable } = readRecords(stored, isScenario, "projectionScenariosStore");
    return { data: { scenarios: newestFirst(records), unreadable } };
  },
  // The records that couldn't be read go back to storage behind the good ones; without them, the
  // next save would erase them.
  write: ({ scenarios, unreadable }) => [...scenarios, ...unreadable],
  actions: ({ get, change }) => {
    // updatedAt is set after the changes are spread, so it can't be overridden by them. An id that
    // isn't in the list leaves each scenario as it was.
    const updateScenario = (id: string, changes: Partial<ScenarioFields>) =>
      change(({ scenarios }) => ({
        scenarios: scenarios.map((scenario) =>
          scenario.id === id
            ? { ...scenario, ...changes, updatedAt: new Date().toISOString() }
            : scenario,
        ),
      }));
    return {
      createScenario: async (fields) => {
        const now = new Date().toISOString();
        // The id and times come after the fields, so they win even if an object with its own id is
        // passed in. One reading of the clock makes both times equal at creation.
        const added = { ...fields, id: newScenarioId(), createdAt: now, updatedAt: now };
        // Put first, which keeps the newest-first order that reading sets up.
        await change(({ scenarios }) => ({ scenarios: [added, ...scenarios] }));
        return added;
      },
      updateScenario,
      deleteScenario: (id) =>
        change(({ scenarios }) => ({ scenarios: scenarios.filter((kept) => kept.id !== id) })),
      // " Plan A " is stored as "Plan A"; a label of spaces alone becomes empty.
      renameScenario: (id, label) => updateScenario(id, { label: label.trim() }),
      getScenario: (id) => get().scenarios.find((scenario) => scenario.id === id),
    };
  },
});
