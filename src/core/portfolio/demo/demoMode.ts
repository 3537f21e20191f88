/*
 * Swaps the user's documents for a made-up set and puts them back later. Entering reads them, then
 * writes a copy and the made-up data in one change; leaving gives the copy back and drops it,
 * again in one change. A copy that exists while the demonstration is off therefore means an
 * unfinished return, which both entering and the start look for first. The lists of analyses
 * aren't replaced: the copy notes their ids, so that later additions can be taken out again.
 */
import { i18n } from "../../../i18n/i18n";
import { type Account, ALL_TITULAIRES } from "../../accounts/records";
import { ACCOUNT_TYPE_I18N_KEYS, defaultTitulaires } from "../../accounts/rules";
import { recordError } from "../../errors/errorJournal";
import { dayKey } from "../../format/calendar";
import { newId } from "../../format/newId";
import { openAlert } from "../../requests/dialogs";
import { changeTogether, changing, type DocumentChange } from "../../storage/changeTogether";
import { replacingDocument } from "../../storage/keepers";
import type { DataKey } from "../../storage/keys";
import { DOCUMENTS, VAULT_DATA_KEYS } from "../../storage/register";
import { lastSaveOf } from "../../storage/saves";
import { storage } from "../../storage/storage";
import { isRecord } from "../../storage/storedValues";
import type { Liability, WealthItem } from "../../wealth/records";
import type { PortfolioActionContext } from "../actionContext";
import { withMissingAmountDays, withMissingLineDays } from "../documents/migrations";
import { readPortfolio, storedPortfolio } from "../documents/readDocument";
import type { PortfolioState } from "../state";
import { resetBeforeDemoSwitch } from "./demoAnswers";
import {
  DEMO_ACCOUNTS,
  DEMO_CASH,
  DEMO_CONTRIBUTIONS,
  DEMO_LIABILITIES,
  DEMO_POSITIONS,
  DEMO_TRANSACTIONS,
  DEMO_WEALTH_ITEMS,
  demoQuotes,
} from "./demoSet";
import { loadKeptAside, type PreDemoSnapshot } from "./keptAside";

export interface DemoActions {
  enterDemoMode: () => Promise<void>;
  exitDemoMode: () => Promise<void>;
  /** Leaves a demonstration that a previous run left on, or finishes an interrupted return from it. */
  bootExitDemoIfPersisted: () => Promise<void>;
  /**
   * Makes the labels again in the current language, and does nothing outside the demonstration.
   */
  relocalizeDemoAccounts: () => void;
}

/**
 * Thrown inside the update to stop the whole change; replaceAll turns it into false, so it never
 * reaches the user as an error.
 */
class SavedMeanwhile extends Error {}

export function createDemoActions(context: PortfolioActionContext): DemoActions {
  const { get, set, portfolio } = context;
  // Entering and leaving never overlap: the copy must not be taken from half-replaced data.
  let running: Promise<void> = Promise.resolve();
  // The caller gets the turn itself, with its failure. The queue keeps a version that swallows the
  // failure, else one rejected action would block those that follow.
  const inTurn = (action: () => Promise<void>) => {
    const turn = running.then(action);
    running = turn.catch(() => {});
    return turn;
  };

  /** The copy is kept and the demonstration put in place in one change, which happens whole or not at all. */
  async function enter(): Promise<void> {
    // Looked at once the turn has come: after two quick calls, the second finds the demonstration
    // on and changes nothing.
    if (get().isDemoMode) {
      console.warn("[enterDemoMode] déjà en mode démo, no-op");
      return;
    }
    try {
      await context.whenLoaded();
      // A copy found here belongs to a return that was never finished. It is given back first, as
      // the new copy goes under the same key and would overwrite it.
      const earlierCopy = await loadKeptAside();
      if (earlierCopy) await giveBack(earlierCopy);
      // Starts over, with everything read again, until a round passes in which nothing was saved.
      while (!(await replaceAll()));
    } catch (error) {
      const message = i18n.t("demoMode.backupWriteFailed");
      set({ error: message });
      void openAlert({ title: i18n.t("demoMode.refusedTitle"), message });
      console.error("[enterDemoMode] entrée ANNULÉE, aucune donnée touchée :", error);
      recordError(error, { source: "application", contexte: "entrée en mode démo" });
    }
  }

  /** False when something was saved meanwhile: the copy lacks it, and nothing was changed. */
  async function replaceAll(): Promise<boolean> {
    await context.whenLoaded();
    const countSaves = () => COPIED_KEYS.map(lastSaveOf).join();
    // Must be taken before the first read. A save that falls between the reading and the change
    // then gives a different text and is noticed.
    const saves = countSaves();
    const documents = await readReplacedDocuments();
    const copy = { ...(await analysesManifest()), ...partsOf(documents) };
    try {
      await changeTogether([
        changing(portfolio, () => {
          // Checked within the change itself, since the reads before it leave time for a save.
          // Throwing here keeps the copy and the made-up documents from being written as well.
          if (countSaves() !== saves) throw new SavedMeanwhile();
          return demoPortfolio();
        }),
        replacingDocument("pre_demo_backup", snapshotOf(get(), copy)),
        ...demoDocuments([...documents.keys()]),
      ]);
      return true;
    } catch (error) {
      // Only this case is worth another round. Other errors, such as a write that was refused, go
      // on to enter, which tells the user.
      if (error instanceof SavedMeanwhile) return false;
      throw error;
    }
  }

  async function leave(): Promise<void> {
    if (!get().isDemoMode) {
      console.warn("[exitDemoMode] pas en mode démo, no-op");
      return;
    }
    try {
      const copy = await loadKeptAside();
      await (copy ? giveBack(copy) : leaveWithoutCopy());
    } catch (error) {
      reportFailedReturn(error);
    }
  }

  async function leaveWithoutCopy(): Promise<void> {
    const error = new Error("Sauvegarde pré-démo introuvable à la sortie : rien à restaurer");
    console.error("[exitDemoMode] sortie SANS restauration ni reset :", error);
    recordError(error, { source: "application", contexte: "sortie du mode démo" });
    const message = i18n.t("demoMode.backupMissing");
    // With no copy there is nothing to put back, so just the flag and the message change.
    await context.savePortfolio(() => ({ isDemoMode: false, error: message }));
    void openAlert({ title: i18n.t("demoMode.restoreIncompleteTitle"), message });
  }

  /** Puts the user's documents back and drops the copy, in one change. */
  async function giveBack(copy: PreDemoSnapshot): Promise<void> {
    // Worked out before the change, so that the shortened lists are written together with the
    // rest.
    const addedAnalyses = [
      ...(await pruneToDemoManifest(copy.demoAnalysesManifest)),
      ...(await pruneToIds(copy.demoExternalAnalysisIds)),
    ];
    await changeTogether([
      changing(portfolio, (state) => portfolioOf(copy, state)),
      ...REPLACED_KEYS.flatMap((key) => {
        // The register names the field of the copy that holds each document. An undefined field
        // means that the document couldn't be read on entering and wasn't replaced, so it is left
        // alone; null is a value like others and is written back.
        const stored = (copy as unknown as Record<string, unknown>)[DOCUMENTS[key].demoPart ?? ""];
        return stored === undefined ? [] : [replacingDocument(key, stored)];
      }),
      ...addedAnalyses,
      replacingDocument("pre_demo_backup", null),
    ]);
    console.info(`[exitDemoMode] restauration OK (${copy.positions.length} positions)`);
  }

  // Leaves the flag and the copy as they are, so that leaving can be tried again, at the latest at
  // the next start.
  function reportFailedReturn(error: unknown): void {
    recordError(error, { source: "application", contexte: "sortie du mode démo" });
    console.error(
      "[exitDemoMode] restauration impossible, le backup pré-démo est CONSERVÉ :",
      error,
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
    // The saved flag is still on when the app was closed during a demonstration. When it is off, a
    // copy may still be waiting, which is looked for below.
    if (get().isDemoMode) {
      console.info(
        "[bootExitDemoIfPersisted] démo persistée au boot → sortie automatique (mono-session).",
      );
      await leave();
      return;
    }
    try {
      const copy = await loadKeptAside();
      if (copy) await giveBack(copy); // the return from an older demonstration was interrupted
    } catch (error) {
      reportFailedReturn(error);
    }
  }

  return {
    enterDemoMode: () => {
      // Done at once rather than in turn, so the question is open again even while an earlier
      // switch is still running.
      resetBeforeDemoSwitch();
      return inTurn(enter);
    },
    exitDemoMode: () => {
      resetBeforeDemoSwitch();
      return inTurn(leave);
    },
    bootExitDemoIfPersisted: () => inTurn(leaveAtStart),
    relocalizeDemoAccounts: () => {
      const { isDemoMode, accounts } = get();
      if (isDemoMode) set({ accounts: accounts.map(withDemoLabel) });
    },
  };
}

/** The documents that the demonstration replaces beside the portfolio's own. */
const REPLACED_KEYS = VAULT_DATA_KEYS.filter((key) => DOCUMENTS[key].demoPart);

/**
 * The portfolio is watched too: its part of the copy comes from memory, and a save of it during
 * the reads must also cause another round.
 */
const COPIED_KEYS: DataKey[] = ["portfolio", ...REPLACED_KEYS];

/** As stored. One that can't be read is left out of the demonstration altogether, so that it survives. */
async function readReplacedDocuments(): Promise<Map<DataKey, unknown>> {
  const documents = new Map<DataKey, unknown>();
  for (const key of REPLACED_KEYS) {
    try {
      // A document that holds nothing still gets its entry. It is then replaced and later given
      // back, unlike one that fails to load and has no entry.
      documents.set(key, await storage.load(key));
    } catch (error) {
      console.error(`[enterDemoMode] « ${key} » illisible, laissé tel quel :`, error);
    }
  }
  return documents;
}

function partsOf(documents: ReadonlyMap<DataKey, unknown>): Record<string, unknown> {
  // Filed under the field names of the copy, where giveBack looks them up again through the same
  // register.
  return Object.fromEntries(
    Array.from(documents, ([key, stored]) => [DOCUMENTS[key].demoPart, stored]),
  );
}

function snapshotOf(state: PortfolioState, parts: Record<string, unknown>): PreDemoSnapshot {
  const { quotes, fxRates } = state;
  // The flag stays out of the copy, which describes the user's own portfolio; portfolioOf sets it
  // on the way back.
  const { isDemoMode: _, ...portfolio } = storedPortfolio(state);
  return {
    version: 2,
    createdAt: new Date().toISOString(),
    ...portfolio,
    quotes,
    fxRates,
    ...parts,
  };
}

function demoPortfolio(): Partial<PortfolioState> {
  const today = dayKey(new Date());
  // The lines are cloned and the amounts spread, so that changes made during a demonstration don't
  // reach the constants. The user's sectors and symbols are emptied, as they would otherwise apply
  // to the made-up lines.
  return {
    positions: withMissingLineDays(structuredClone(DEMO_POSITIONS), today),
    liquidites: { ...DEMO_CASH },
    apportsNets: { ...DEMO_CONTRIBUTIONS },
    accounts: withMissingAmountDays(DEMO_ACCOUNTS.map(withDemoLabel), today),
    customSectors: [],
    tickerSectors: {},
    marketSymbols: {},
    priceSymbols: {},
    marketKinds: {},
    ...demoQuotes(),
    titulaires: defaultTitulaires(),
    activeTitulaireId: ALL_TITULAIRES,
    isDemoMode: true,
    unreadable: {},
    error: null,
  };
}

function demoDocuments(keys: DataKey[]): DocumentChange[] {
  const createdAt = new Date().toISOString();
  const items = DEMO_WEALTH_ITEMS.map(
    (item): WealthItem => ({
      ...item,
      label: i18n.t(`demoMode.items.${item.label}`),
      id: newId("wi"),
      createdAt,
      updatedAt: createdAt,
    }),
  ).reverse(); // as if entered one after the other
  // The ids are new on each entry, so the account that pays the loans can only be found among the
  // items just made. Without a checking item the loans name none.
  const paidFrom = items.find(({ category }) => category === "checking")?.id;
  const loans = DEMO_LIABILITIES.map(
    (loan): Liability => ({
      ...loan,
      label: i18n.t(`demoMode.items.${loan.label}`),
      id: newId("liab"),
      createdAt,
      ...(paidFrom && { debitedFromAccountId: paidFrom }),
    }),
  ).reverse();
  const made: Partial<Record<DataKey, unknown>> = {
    transactions: DEMO_TRANSACTIONS,
    wealth_items: items,
    liabilities: loans,
  };
  // A document for which nothing is made up becomes null, so the user's own doesn't show through:
  // his projection scenarios, for instance, are gone until he leaves.
  return keys.map((key) => replacingDocument(key, made[key] ?? null));
}

/**
 * The field by which the records of each list are recognised again.
 */
const LISTS = [
  { key: "pepites", id: "ticker" },
  { key: "external_analyses", id: "id" },
] as const;

async function idsOf({ key, id }: (typeof LISTS)[number]): Promise<string[] | undefined> {
  // Undefined means that the list couldn't be read, while an empty array means that it held
  // nothing. The difference decides later whether additions are dropped.
  const stored = await storage.load(key).catch(() => undefined);
  if (stored === undefined) return undefined;
  return (Array.isArray(stored) ? stored : []).filter(isRecord).map((record) => String(record[id]));
}

/** What the analyses hold now: they stay during the demonstration, and what it adds goes afterwards. */
async function analysesManifest(): Promise<Partial<PreDemoSnapshot>> {
  const pepiteTickers = await idsOf(LISTS[0]);
  const demoExternalAnalysisIds = await idsOf(LISTS[1]);
  // An unread list leaves its field out of the copy, and without the field pruneList touches
  // nothing.
  return {
    ...(pepiteTickers && { demoAnalysesManifest: { pepiteTickers } }),
    ...(demoExternalAnalysisIds && { demoExternalAnalysisIds }),
  };
}

/** Drops what the demonstration added to the found instruments and favourites. */
const pruneToDemoManifest = (manifest: PreDemoSnapshot["demoAnalysesManifest"]) =>
  pruneList(LISTS[0], manifest?.pepiteTickers);

/** The same for the external analyses. */
const pruneToIds = (ids: string[] | undefined) => pruneList(LISTS[1], ids);

async function pruneList(
  { key, id }: (typeof LISTS)[number],
  own: string[] | undefined,
): Promise<DocumentChange[]> {
  const stored = own && (await storage.load(key).catch(() => null));
  if (!own || !Array.isArray(stored)) return [];
  // With own ["A"] and the records A and B stored, A is kept and B goes. With own [] both go.
  // Entries that aren't records have no id to judge by and stay.
  const kept = stored.filter((record) => !isRecord(record) || own.includes(String(record[id])));
  // One record kept out of two gives a change; two out of two gives none, which spares a needless
  // write.
  return kept.length < stored.length ? [replacingDocument(key, kept)] : [];
}

function portfolioOf(copy: PreDemoSnapshot, current: PortfolioState): Partial<PortfolioState> {
  // The fields after the document win over it. Quotes and rates that the copy lacks are taken from
  // the current state, and the selection goes back to the whole household.
  return {
    ...readPortfolio(copy).document,
    quotes: copy.quotes ?? current.quotes,
    fxRates: copy.fxRates ?? current.fxRates,
    activeTitulaireId: ALL_TITULAIRES,
    isDemoMode: false,
    error: null,
  };
}

function withDemoLabel(account: Omit<Account, "label">): Account {
  const type = i18n.t(ACCOUNT_TYPE_I18N_KEYS[account.type]);
  // In French an account of type "pea" becomes "PEA (démo)". The language is the one in use at the
  // time of the call.
  return { ...account, label: `${type} (${i18n.t("accountType.demoSuffix")})` };
}
