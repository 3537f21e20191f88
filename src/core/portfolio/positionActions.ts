/*
 * Changes the lines that the user typed or imported, and keeps them consistent with the journal,
 * which has a store of its own. An action first waits until the documents it reads are loaded,
 * then takes the lines from the state of the moment, builds a new array and writes it through
 * `changePortfolio`. Quotes and sectors are asked for after the write, so a line is stored before
 * the market answers. Where an action waits for the market in the middle, it reads the state again
 * afterwards. Removing a line and correcting a ticker look at the journal first, because its
 * entries name tickers too.
 */
import { loadJournal } from "../accounts/accountActions";
import type { Envelope } from "../accounts/records";
import { refuse } from "../accounts/refusals";
import { positionAccountId, positionsOfAccount } from "../accounts/rules";
import type { Refusal } from "../format/refusal";
import { replayJournal, tickerInJournal } from "../journal/engine";
import { securityKey } from "../journal/securityKey";
import { transactionStore } from "../journal/transactionStore";
import { toDataServiceTicker } from "../market/symbols";
import { securitiesOfJournal } from "../valuation/journalSecurities";
import type { PortfolioActionContext } from "./actionContext";
import {
  findLine,
  findLines,
  type PositionChanges,
  withChanges,
  withIdAmong,
  withPurchase,
} from "./lines";
import { canNameSymbol } from "./marketSymbols";
import { migratePenceToGbp } from "./migrations";
import { createFetchQuotesOf } from "./quoteActions";
import type { Position } from "./records";
import type { SectorActions } from "./sectorActions";
import { mergeSnapshot, resolveSnapshot } from "./snapshotImport";
import { correctedLine, TICKER_IN_JOURNAL, tickerInfoOf } from "./tickerCorrection";

/** The line can't go while entries of the journal name it. */
type LinkedToJournal = Refusal & { txCount: number };

export interface PositionActions {
  /**
   * Resolves once the line's quote was asked. `onWritten` is called before that: what belongs
   * to the same purchase must not be lost when the page closes meanwhile.
   */
  addPosition: (line: Position, onWritten?: () => void) => Promise<void>;
  /** Takes in a snapshot of positions; resolves once their quotes and sectors were asked. */
  bulkAddPositions: (lines: readonly Position[]) => Promise<void>;
  /**
   * Changes the lines that ticker, envelope and account name; where there is none, a new line is
   * made from the changes.
   */
  updatePosition: (
    ticker: string,
    compte: Envelope,
    changes: PositionChanges,
    accountId?: string,
  ) => Promise<void>;
  /**
   * An unknown id is ignored, whereas `updatePosition` would add a line.
   */
  updatePositionById: (id: string, changes: PositionChanges) => Promise<void>;
  updateStopLoss: (
    ticker: string,
    compte: Envelope,
    stopLoss: number | null,
    accountId?: string,
  ) => Promise<void>;
  /**
   * A refusal comes back as a value with the number of entries in `txCount`; it isn't raised.
   */
  removePosition: (
    ticker: string,
    compte: Envelope,
    accountId?: string,
  ) => Promise<{ ok: true } | LinkedToJournal>;
  removePositionById: (id: string) => Promise<void>;
  /**
   * Corrects the ticker of a line and answers with the new one; a refusal is raised as a text
   * to show. A ticker of the journal stays, and the new one becomes the symbol to ask for.
   */
  remapPositionTicker: (
    ticker: string,
    newTicker: string,
    compte: Envelope,
    accountId?: string,
  ) => Promise<string>;
  /** Answers with the number of lines removed. */
  clearAllPositionsForAccount: (accountId: string) => Promise<number>;
  /**
   * Removes the account's lines and then its journal entries, and answers with both counts.
   */
  purgeAccount: (
    accountId: string,
  ) => Promise<{ positionsRemoved: number; transactionsRemoved: number }>;
  /**
   * Puts the given lines in place of the present ones; nothing is merged, unlike in
   * `bulkAddPositions`.
   */
  importPortfolio: (lines: Position[]) => Promise<void>;
  /**
   * Hands out the state's own array, so callers must not change it. It doesn't wait for the
   * documents to load.
   */
  exportPortfolio: () => Position[];
}

export function createPositionActions(
  context: PortfolioActionContext,
  { discoverTickerSectors }: SectorActions,
): PositionActions {
  const { get, set, whenLoaded, changePortfolio } = context;
  const fetchQuotesOf = createFetchQuotesOf(context);

  const writeLines = (positions: Position[]) => changePortfolio({ positions });

  // Lines are matched as objects, not by ticker: `lines` must come from the current state, with no
  // wait in between, or a line replaced meanwhile would no longer be found.
  async function replaceLines(lines: Position[], change: PositionChanges): Promise<void> {
    await writeLines(
      get().positions.map((line) => (lines.includes(line) ? withChanges(line, change) : line)),
    );
  }

  /** The line whose ticker is to be corrected, in the state of the moment. */
  function lineToCorrect(ticker: string, compte: Envelope, accountId?: string): Position {
    const line = findLine(get().positions, { ticker, compte, compteId: accountId });
    if (!line) throw new Error(`Position introuvable pour ${ticker}.`);
    return line;
  }

  /** What was known under another symbol must not outlive it. */
  async function nameSymbol(ticker: string, symbol: string): Promise<void> {
    // `discoverTickerSectors` asks only about tickers without a useful sector, so dropping the old
    // one here is what lets the last step ask again.
    const { [ticker]: _sector, ...tickerSectors } = get().tickerSectors;
    const marketSymbols = { ...get().marketSymbols, [ticker]: symbol };
    await changePortfolio({ marketSymbols, tickerSectors });
    // The old quote is taken out of the state before the new one is asked for; if no answer comes,
    // no price of the former symbol is left under this ticker.
    const { [ticker]: _quote, ...quotes } = get().quotes;
    set({ quotes });
    await fetchQuotesOf([ticker], "remapPositionTicker");
    await discoverTickerSectors([ticker]);
  }

  async function clearAccount(accountId: string): Promise<number> {
    const { positions } = get();
    const count = positionsOfAccount(positions, accountId).length;
    // An account without lines costs no write, and the answer is 0.
    if (count > 0) {
      await writeLines(positions.filter((line) => positionAccountId(line) !== accountId));
    }
    return count;
  }

  return {
    addPosition: async (line, onWritten) => {
      // The journal is replayed to learn what it already counts of this security in this account;
      // `security` stays undefined where it knows nothing of it.
      const securities = securitiesOfJournal(replayJournal(await loadJournal()));
      await whenLoaded();
      const security = securities.get(securityKey(positionAccountId(line), line.ticker));
      await writeLines(withPurchase(get().positions, line, security?.lastCountedDate));
      // Runs only when the write has succeeded: if that raises, neither this nor the request for
      // quotes is reached.
      onWritten?.();
      if (line.valorisationManuelle !== true) await fetchQuotesOf([line.ticker], "addPosition");
    },

    bulkAddPositions: async (lines) => {
      if (lines.length === 0) return;
      await whenLoaded();
      const snapshot = await resolveSnapshot(migratePenceToGbp(lines));
      // Resolving the snapshot takes time. The lines are read only after it, so that the merge
      // includes what was changed meanwhile.
      await whenLoaded();
      await writeLines(mergeSnapshot(get().positions, snapshot));
      // SCPI lines are stored like the others, but neither a quote nor a sector is asked for them.
      const tickers = snapshot
        .filter(({ line }) => line.type !== "SCPI")
        .map(({ line }) => line.ticker);
      await fetchQuotesOf(tickers, "bulkAddPositions");
      await discoverTickerSectors(tickers);
    },

    updatePosition: async (ticker, compte, changes, accountId) => {
      await whenLoaded();
      const { positions } = get();
      const named = findLines(positions, { ticker, compte, compteId: accountId });
      if (named.length > 0) {
        await replaceLines(named, changes);
        return;
      }
      // The changes are laid over an empty EUR share line that bears the ticker as its name.
      // Without an account id no `compteId` is set, and the envelope alone places the line.
      const line: Position = {
        ticker,
        nom: ticker,
        quantite: 0,
        prixRevient: 0,
        stopLoss: null,
        devise: "EUR",
        type: "ACTION",
        compte,
        ...(accountId && { compteId: accountId }),
      };
      await writeLines([...positions, withChanges(line, changes)]);
    },

    updatePositionById: async (id, changes) => {
      await whenLoaded();
      const line = get().positions.find((candidate) => candidate.id === id);
      if (!line) return;
      // The changes are tried here first to learn the ticker and the manual flag as they will be:
      // a corrected ticker gets its own quote, and a line just switched to manual valuation gets
      // none.
      const { ticker, valorisationManuelle } = withChanges(line, changes);
      await replaceLines([line], changes);
      if (valorisationManuelle !== true) await fetchQuotesOf([ticker], "updatePositionById");
    },

    updateStopLoss: async (ticker, compte, stopLoss, accountId) => {
      await whenLoaded();
      // Where no line matches, the list is written back with the same lines; no line is made for a
      // stop loss alone.
      await replaceLines(findLines(get().positions, { ticker, compte, compteId: accountId }), {
        stopLoss,
      });
    },

    removePosition: async (ticker, compte, accountId) => {
      const journal = await loadJournal();
      await whenLoaded();
      // The rule that places lines in accounts serves here too, so entries can be matched by
      // account id even where the caller knows only the envelope.
      const account = positionAccountId({ compteId: accountId, compte });
      // Entries that have no `ticker` field can't name a line and are passed over.
      const txCount = journal.filter(
        (entry) => entry.accountId === account && "ticker" in entry && entry.ticker === ticker,
      ).length;
      // With three entries of this ticker in the account the answer carries `txCount: 3`, and no
      // line is touched.
      if (txCount > 0) return { ...refuse("positionLinkedTx", { count: txCount }), txCount };
      const { positions } = get();
      const removed = findLines(positions, { ticker, compte, compteId: accountId });
      await writeLines(positions.filter((line) => !removed.includes(line)));
      return { ok: true };
    },

    removePositionById: async (id) => {
      await whenLoaded();
      await writeLines(get().positions.filter((line) => line.id !== id));
    },

    remapPositionTicker: async (ticker, newTicker, compte, accountId) => {
      const journal = await loadJournal();
      await whenLoaded();
      const account = positionAccountId({ compteId: accountId, compte });
      const journalTicker = tickerInJournal(journal, account, ticker);
      // Called only for the error it raises, so that a missing line is reported before the market
      // is asked. The line itself is looked up again later.
      if (journalTicker === undefined) lineToCorrect(ticker, compte, accountId);
      else if (!canNameSymbol(get(), journalTicker)) throw new Error(TICKER_IN_JOURNAL);
      // " abc.pa " becomes "ABC.PA"; an entry of blanks alone is refused on the next line.
      const corrected = newTicker.trim().toUpperCase();
      if (!corrected) throw new Error("Nouveau ticker vide.");
      // A journal ticker is compared by the symbol it is asked for under, since that is what the
      // correction would replace.
      const current = journalTicker ? toDataServiceTicker(journalTicker) : ticker;
      if (corrected === current.toUpperCase()) {
        throw new Error("Le nouveau ticker est identique à l'actuel.");
      }
      const info = await tickerInfoOf(corrected);
      // The lines may have changed while the market was asked; what follows must work on the
      // present state.
      await whenLoaded();
      if (journalTicker !== undefined) {
        await nameSymbol(journalTicker, corrected);
        return corrected;
      }
      const line = lineToCorrect(ticker, compte, accountId);
      // The old line is left out before `withIdAmong` sees the list, so its former self isn't
      // counted among the others. The corrected line moves to the end.
      const others = get().positions.filter((other) => other !== line);
      await writeLines([
        ...others,
        withIdAmong(others, correctedLine(line, corrected, info, get().fxRates)),
      ]);
      await fetchQuotesOf([corrected], "remapPositionTicker");
      await discoverTickerSectors([corrected]);
      return corrected;
    },

    clearAllPositionsForAccount: async (accountId) => {
      await whenLoaded();
      return clearAccount(accountId);
    },

    purgeAccount: async (accountId) => {
      // Both loads come before the first removal: if the journal can't be loaded, the lines stay.
      await loadJournal();
      await whenLoaded();
      const positionsRemoved = await clearAccount(accountId);
      const transactionsRemoved = await transactionStore.getState().clearAllForAccount(accountId);
      return { positionsRemoved, transactionsRemoved };
    },

    importPortfolio: async (positions) => {
      await whenLoaded();
      await writeLines(positions);
    },

    exportPortfolio: () => get().positions,
  };
}
