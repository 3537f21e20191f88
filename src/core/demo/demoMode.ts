/*
 * Swaps the user's data for a demonstration set and later puts it back. Entry copies everything
 * aside before it changes anything; leaving writes that copy back step by step and deletes it only
 * when every step has succeeded. A copy that is still pending therefore means an unfinished entry
 * or return, which the next start or the next entry completes. The portfolio's own state is
 * reached through the context passed in, the other documents through their keepers. Entering,
 * leaving and the start-up check wait for one another in a queue.
 */
import { i18n } from "../../i18n/i18n";
import type { Account, CashByEnvelope, Titulaire } from "../accounts/records";
import { ALL_TITULAIRES } from "../accounts/records";
import { ACCOUNT_TYPE_I18N_KEYS, defaultTitulaires } from "../accounts/rules";
import { recordError } from "../errors/journal";
import type { FxRates, Quote } from "../market/records";
import type { Position } from "../portfolio/records";
import { FX_SNAPSHOT } from "../reference/currencies";
import type { Sector } from "../reference/sectors";
import { openAlert } from "../requests/dialogs";
import type { DocumentKeeper } from "../storage/keepers";
import type { DataKey } from "../storage/keys";
import { liabilitiesStore } from "../wealth/liabilitiesStore";
import { wealthStore } from "../wealth/wealthStore";
import {
  DEMO_ACCOUNTS,
  DEMO_CASH,
  DEMO_CONTRIBUTIONS,
  DEMO_LIABILITIES,
  DEMO_POSITIONS,
  DEMO_QUOTES,
  DEMO_TRANSACTIONS,
  DEMO_WEALTH_ITEMS,
} from "./demoSet";
import {
  discardKeptAside,
  documentKeeper,
  keepAside,
  loadKeptAside,
  noteRemainingSteps,
  type PreDemoSnapshot,
} from "./keptAside";

/** What demonstration mode reads and changes of the portfolio store. */
export interface DemoState {
  positions: Position[];
  liquidites: CashByEnvelope;
  apportsNets: CashByEnvelope;
  accounts: Account[];
  titulaires: Titulaire[];
  activeTitulaireId: string;
  customSectors: Sector[];
  tickerSectors: Record<string, string>;
  marketSymbols: Record<string, string>;
  quotes: Record<string, Quote>;
  fxRates: FxRates | null;
  isDemoMode: boolean;
  error: string | null;
}

/**
 * The portfolio store as seen from here. The state is asked for anew through get after each wait,
 * since it may have changed in the meantime.
 */
export interface DemoContext {
  get: () => DemoState;
  set: (patch: Partial<DemoState>) => void;
  /** Waits for a running load; raises when the portfolio document couldn't be loaded. */
  whenLoaded: () => Promise<void>;
  /** Writes the document from the state of the moment; raises when the write fails. */
  savePortfolio: () => Promise<void>;
}

export interface DemoActions {
  enterDemoMode: () => Promise<void>;
  exitDemoMode: () => Promise<void>;
  /** Leaves a demonstration that a previous run left on, or finishes an interrupted return from it. */
  bootExitDemoIfPersisted: () => Promise<void>;
  relocalizeDemoAccounts: () => void;
}

/**
 * The fields of the copy that each hold one whole document.
 */
type SnapshotPart =
  | "transactions"
  | "liabilities"
  | "wealthItems"
  | "reconciliation"
  | "projectionScenarios"
  | "customMethodologies";

interface ReplacedDocument {
  key: DataKey;
  /**
   * The same name serves for writing the document into the copy and for finding it there on
   * return.
   */
  part: SnapshotPart;
  /** Names the step of the return in logs and in the kept-aside copy. */
  step: string;
  empty: unknown;
}

/** The documents that the demonstration replaces beside the portfolio's own, in the order of their return. */
const REPLACED_DOCUMENTS: ReplacedDocument[] = [
  { key: "transactions", part: "transactions", step: "transactions", empty: [] },
  { key: "liabilities", part: "liabilities", step: "crédits", empty: [] },
  { key: "wealth_items", part: "wealthItems", step: "biens hors-portefeuille", empty: [] },
  {
    key: "reconciliation",
    part: "reconciliation",
    step: "pointage mensuel",
    empty: { templates: [], months: [] },
  },
  {
    key: "projection_scenarios",
    part: "projectionScenarios",
    step: "scénarios de projection",
    empty: [],
  },
  { key: "custom_methodologies", part: "customMethodologies", step: "méthodologies", empty: {} },
];

/**
 * Step names are also written into the copy as what remains to be done. Renaming one would make a
 * return that is finished later pass over that step and then delete the copy.
 */
const ANALYSES_STEP = "analyses";

/**
 * The three actions that move data go through the queue; relabelling only touches the state and
 * runs at once.
 */
export function createDemoActions(context: DemoContext): DemoActions {
  const { get, set } = context;
  // Entering and leaving never overlap: the copy must not be taken from half-replaced data.
  let running: Promise<void> = Promise.resolve();
  // Each action starts when the one before has settled. The queue keeps a version with its error
  // swallowed, so that one failure doesn't block everything after it, while the caller still
  // receives the original promise and its error.
  const inTurn = (action: () => Promise<void>) => {
    const turn = running.then(action);
    running = turn.catch(() => {});
    return turn;
  };

  async function enter(): Promise<void> {
    // Tested when the turn comes, not at the call: of two quick requests to enter, the second
    // finds the demonstration on and does nothing, so it can't copy demonstration data over the
    // user's.
    if (get().isDemoMode) {
      console.warn("[enterDemoMode] déjà en mode démo, no-op");
      return;
    }
    let snapshot: PreDemoSnapshot;
    let documents: LoadedDocument[];
    // None of these steps puts demonstration data in place, so any failure can simply refuse the
    // entry. Their order matters: an interrupted return is finished first, because only then do
    // the state and the documents hold the user's data again, and the copy must be written before
    // the first replacement.
    try {
      await context.whenLoaded();
      await finishInterruptedReturn();
      documents = await loadReplacedDocuments();
      snapshot = await takeSnapshot(get(), documents);
      await keepAside(snapshot);
    } catch (error) {
      await refuseEntry(error);
      return;
    }
    // From here an error goes to the caller without being undone, but the copy is already kept and
    // the next start gives everything back from it.
    await putDemonstrationInPlace(documents);
    // The journal is missing from the copy when it couldn't be read, and then counts as zero
    // entries.
    const ownEntries = Array.isArray(snapshot.transactions) ? snapshot.transactions.length : 0;
    console.info(
      `[enterDemoMode] snapshot OK (${snapshot.positions.length} positions, ${ownEntries} transactions réelles) → ${DEMO_POSITIONS.length} positions démo chargées`,
    );
  }

  /** An older copy still holds something of the user's: it goes back before a new one is taken. */
  async function finishInterruptedReturn(): Promise<void> {
    const copy = await loadKeptAside();
    if (!copy) return;
    const failedSteps = await giveBack(copy);
    // Raising makes the entry refuse itself. The copy stays with its remaining steps instead of
    // being overwritten by a new one.
    if (failedSteps.length > 0)
      throw new Error(`Restauration incomplète : ${failedSteps.join(", ")}`);
  }

  async function refuseEntry(error: unknown): Promise<void> {
    const message = i18n.t("demoMode.backupWriteFailed");
    set({ error: message });
    // Not awaited, so the turn ends without waiting for the dialog.
    void openAlert({ title: i18n.t("demoMode.refusedTitle"), message });
    console.error("[enterDemoMode] entrée ANNULÉE, aucune donnée touchée :", error);
    recordError(error, { source: "application", contexte: "entrée en mode démo" });
  }

  async function putDemonstrationInPlace(documents: LoadedDocument[]): Promise<void> {
    // Holds only the documents that could be loaded. One that is absent here is neither emptied
    // nor filled, and the copy has nothing of it either.
    const replaced = new Map(documents.map(({ key, keeper }) => [key, keeper]));
    for (const [key, keeper] of replaced) {
      // The journal is left for the end, where replaceAll swaps its whole content in one go.
      if (key !== "transactions") await keeper.clearAll();
    }
    // Items come before loans, because the loans name the checking account they are debited from
    // and its id exists only once the item is added. Without wealth items the list is empty and
    // the loans are added without an account.
    const itemIds = replaced.has("wealth_items") ? await addDemoItems() : [];
    if (replaced.has("liabilities")) await addDemoLoans(itemIds[0]);
    // One patch carries the data and the flag together, so no reader of the state sees the
    // demonstration's positions without isDemoMode. The positions are cloned in depth, which keeps
    // later changes out of the shared set.
    set({
      positions: structuredClone(DEMO_POSITIONS),
      liquidites: { ...DEMO_CASH },
      apportsNets: { ...DEMO_CONTRIBUTIONS },
      accounts: DEMO_ACCOUNTS.map(withDemoLabel),
      customSectors: [],
      tickerSectors: {},
      marketSymbols: {},
      quotes: { ...DEMO_QUOTES },
      fxRates: { ...FX_SNAPSHOT },
      titulaires: defaultTitulaires(),
      activeTitulaireId: ALL_TITULAIRES,
      isDemoMode: true,
      error: null,
    });
    await replaced.get("transactions")?.replaceAll(DEMO_TRANSACTIONS);
    // Written last: a run that stops earlier leaves a stored portfolio without the flag, and
    // leaveAtStart recognizes that case by the copy alone.
    await context.savePortfolio();
  }

  async function leave(): Promise<void> {
    if (!get().isDemoMode) {
      console.warn("[exitDemoMode] pas en mode démo, no-op");
      return;
    }
    const copy = await loadKeptAside();
    // With nothing to give back, leaving must not go through giveBack: it would have no data to
    // put in place of what is there.
    if (!copy) {
      await leaveWithoutCopy();
      return;
    }
    const failedSteps = await giveBack(copy);
    if (failedSteps.length > 0) reportIncompleteReturn(failedSteps);
  }

  async function leaveWithoutCopy(): Promise<void> {
    const error = new Error("Sauvegarde pré-démo introuvable à la sortie : rien à restaurer");
    console.error("[exitDemoMode] sortie SANS restauration ni reset :", error);
    recordError(error, { source: "application", contexte: "sortie du mode démo" });
    const message = i18n.t("demoMode.backupMissing");
    // Only the flag and the message change. The data in place is left as it is, neither emptied
    // nor replaced.
    set({ isDemoMode: false, error: message });
    void openAlert({ title: i18n.t("demoMode.restoreIncompleteTitle"), message });
    await context.savePortfolio();
  }

  /** Puts the user's documents back and answers with the steps that failed. */
  async function giveBack(copy: PreDemoSnapshot): Promise<string[]> {
    // Absent on the first attempt, when everything is due. Once a return has failed in part, it
    // lists what is left: with ["transactions"], only the journal is written, and the portfolio
    // isn't touched because it was given back the first time and may have changed since.
    const wanted = copy.remainingSteps;
    if (!wanted) set(portfolioOf(copy, get()));
    const failedSteps: string[] = [];
    for (const { name, run } of returnSteps(copy)) {
      if (wanted && !wanted.includes(name)) continue;
      // Caught step by step, so that one document that can't be written doesn't keep the following
      // ones from coming back.
      try {
        await run();
      } catch (error) {
        console.error(`[exitDemoMode] étape « ${name} » en échec :`, error);
        recordError(error, {
          source: "application",
          contexte: `sortie du mode démo — étape « ${name} »`,
        });
        failedSteps.push(name);
      }
    }
    // If this write fails, the error leaves the function before the copy is noted or discarded, so
    // the whole return can be made again from it.
    if (!wanted) await context.savePortfolio();
    if (failedSteps.length > 0) {
      // On a later attempt the list shrinks to the steps that failed again.
      await noteRemainingSteps(copy, failedSteps);
      return failedSteps;
    }
    // Reached only when the steps and the portfolio's write have all succeeded, as the copy may be
    // the last place where the user's data exists.
    await discardKeptAside();
    const entries = Array.isArray(copy.transactions) ? copy.transactions.length : 0;
    console.info(
      `[exitDemoMode] restauration OK (${copy.positions.length} positions, ${entries} transactions réelles)`,
    );
    return [];
  }

  // Tells the journal of errors, the console and the user; the copy itself was already updated by
  // giveBack.
  function reportIncompleteReturn(failedSteps: string[]): void {
    const steps = failedSteps.join(", ");
    recordError(new Error(`Restauration incomplète à la sortie de démo : ${steps}`), {
      source: "application",
      contexte: "sortie du mode démo",
    });
    console.error(
      `[exitDemoMode] restauration INCOMPLÈTE — étapes en échec : ${steps}. Le backup pré-démo est CONSERVÉ pour permettre une nouvelle tentative.`,
    );
    const message = i18n.t("demoMode.restoreIncomplete");
    set({ error: message });
    void openAlert({ title: i18n.t("demoMode.restoreIncompleteTitle"), message });
  }

  async function leaveAtStart(): Promise<void> {
    try {
      await context.whenLoaded();
    } catch {
      return; // nothing is given back over a portfolio that couldn't be read
    }
    // The flag was stored, so the previous run ended inside a demonstration and the ordinary way
    // out applies.
    if (get().isDemoMode) {
      console.info(
        "[bootExitDemoIfPersisted] démo persistée au boot → sortie automatique (mono-session).",
      );
      await leave();
      return;
    }
    // A copy without the flag comes from an entry that stopped before the portfolio was written,
    // or from a return that failed in part. The remaining steps in the copy tell giveBack which:
    // none listed means that everything goes back.
    const copy = await loadKeptAside();
    if (!copy) return;
    console.warn(
      "[bootExitDemoIfPersisted] backup pré-démo résiduel hors démo → sortie précédente interrompue, reprise de la restauration.",
    );
    const failedSteps = await giveBack(copy);
    if (failedSteps.length > 0) reportIncompleteReturn(failedSteps);
  }

  return {
    enterDemoMode: () => inTurn(enter),
    exitDemoMode: () => inTurn(leave),
    bootExitDemoIfPersisted: () => inTurn(leaveAtStart),
    relocalizeDemoAccounts: () => {
      const { isDemoMode, accounts } = get();
      // Outside the demonstration this would overwrite the names of the user's own accounts.
      if (isDemoMode) set({ accounts: accounts.map(withDemoLabel) });
    },
  };
}

interface LoadedDocument extends ReplacedDocument {
  keeper: DocumentKeeper;
}

/** A document that can't be read is left out of the demonstration altogether, so that it survives. */
async function loadReplacedDocuments(): Promise<LoadedDocument[]> {
  const documents = REPLACED_DOCUMENTS.map((document) => ({
    ...document,
    keeper: documentKeeper(document.key, document.empty),
  }));
  // Every keeper is loaded before its state is asked for; without this, documents not yet read
  // would be filtered out below.
  for (const { keeper } of documents) await keeper.init();
  return documents.filter(({ keeper }) => keeper.isLoaded());
}

async function takeSnapshot(
  state: DemoState,
  documents: LoadedDocument[],
): Promise<PreDemoSnapshot> {
  const { positions, liquidites, apportsNets, accounts, customSectors } = state;
  const { tickerSectors, marketSymbols, quotes, fxRates, titulaires } = state;
  // The demonstration doesn't replace these two lists. The copy only notes which records they
  // held, so that the ones added meanwhile can be removed on return.
  const pepites = await loadedList("pepites");
  const externalAnalyses = await loadedList("external_analyses");
  // Parts that couldn't be read are left out rather than stored empty, because the return takes a
  // missing field as "leave this alone". The active holder isn't copied either: the return selects
  // all of them.
  return {
    version: 2,
    createdAt: new Date().toISOString(),
    ...{ positions, liquidites, apportsNets, accounts, customSectors },
    ...{ tickerSectors, marketSymbols, quotes, fxRates, titulaires },
    ...Object.fromEntries(documents.map(({ part, keeper }) => [part, keeper.snapshot()])),
    ...(pepites && {
      demoAnalysesManifest: { pepiteTickers: pepites.map((pepite) => String(pepite.ticker)) },
    }),
    ...(externalAnalyses && {
      demoExternalAnalysisIds: externalAnalyses.map((analysis) => String(analysis.id)),
    }),
  };
}

type ListedRecord = Record<string, unknown>;

/**
 * Null means unreadable or not a list, which is different from an empty list: null leaves the
 * records alone, whereas an empty list at entry means that every record found later is new.
 */
async function loadedList(key: DataKey): Promise<ListedRecord[] | null> {
  const keeper = documentKeeper(key, []);
  await keeper.init();
  const document = keeper.isLoaded() ? keeper.snapshot() : null;
  return Array.isArray(document) ? document : null;
}

/** Drops what was added to a list during the demonstration. */
async function keepOnly(
  key: DataKey,
  known: string[] | undefined,
  idOf: (record: ListedRecord) => unknown,
): Promise<void> {
  // A missing list of known ids stops here, but an empty one goes on, since an empty array is
  // truthy, and then no record is kept.
  const records = known && (await loadedList(key));
  if (!records) return;
  // Ids were noted as text, so both sides are compared as text.
  const kept = records.filter((record) => known.includes(String(idOf(record))));
  // Writes only when something goes: with "A" known and "A" and "B" present, one of two records is
  // kept and the list is rewritten; with "A" alone nothing is written.
  if (kept.length < records.length) await documentKeeper(key, []).replaceAll(kept);
}

/**
 * Turns the copy into named steps that run in the order of the table, with the analyses last.
 * Building them does nothing yet: giveBack decides which ones to run.
 */
function returnSteps(copy: PreDemoSnapshot): { name: string; run: () => Promise<void> }[] {
  const documents = REPLACED_DOCUMENTS.map(({ key, part, step, empty }) => ({
    name: step,
    run: async () => {
      // An undefined part was unreadable at entry and never replaced, so writing an empty document
      // here would erase it.
      if (copy[part] !== undefined) await documentKeeper(key, empty).replaceAll(copy[part]);
    },
  }));
  const analyses = {
    name: ANALYSES_STEP,
    run: async () => {
      const { demoAnalysesManifest, demoExternalAnalysisIds } = copy;
      await keepOnly("pepites", demoAnalysesManifest?.pepiteTickers, (pepite) => pepite.ticker);
      await keepOnly("external_analyses", demoExternalAnalysisIds, (analysis) => analysis.id);
    },
  };
  return [...documents, analyses];
}

/**
 * Fields that a copy may lack get a fallback: empty maps for sectors and symbols, default holders,
 * and for quotes and rates the values now in the state. The flag goes off in the same patch that
 * brings the positions back.
 */
function portfolioOf(copy: PreDemoSnapshot, current: DemoState): Partial<DemoState> {
  return {
    positions: copy.positions,
    liquidites: copy.liquidites,
    apportsNets: copy.apportsNets,
    accounts: copy.accounts,
    customSectors: copy.customSectors,
    tickerSectors: copy.tickerSectors ?? {},
    marketSymbols: copy.marketSymbols ?? {},
    quotes: copy.quotes ?? current.quotes,
    fxRates: copy.fxRates ?? current.fxRates,
    titulaires: copy.titulaires ?? defaultTitulaires(),
    activeTitulaireId: ALL_TITULAIRES,
    isDemoMode: false,
    error: null,
  };
}

/**
 * Builds the label from the account's type and never from the old label, so calling it again after
 * a change of language replaces the suffix instead of adding a second one: "PEA (démo)" in French.
 */
function withDemoLabel(account: Omit<Account, "label">): Account {
  const type = i18n.t(ACCOUNT_TYPE_I18N_KEYS[account.type]);
  return { ...account, label: `${type} (${i18n.t("accountType.demoSuffix")})` };
}

/** Answers with the ids of the checking accounts. */
async function addDemoItems(): Promise<string[]> {
  const checkingIds: string[] = [];
  // Added one after the other, so the ids come out in the order of the set and the first one is
  // the account that the loans use.
  for (const item of DEMO_WEALTH_ITEMS) {
    const { id, category } = await wealthStore.getState().addWealthItem(item);
    if (category === "checking") checkingIds.push(id);
  }
  return checkingIds;
}

async function addDemoLoans(debitedFromAccountId: string | undefined): Promise<void> {
  for (const loan of DEMO_LIABILITIES) {
    // Without an account the field is left out entirely instead of being set to undefined.
    await liabilitiesStore
      .getState()
      .addLiability({ ...loan, ...(debitedFromAccountId && { debitedFromAccountId }) });
  }
}
