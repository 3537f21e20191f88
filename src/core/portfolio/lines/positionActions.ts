/*
 * Changes the lines of a portfolio, and keeps them in step with the journal, the contributions and
 * the quotes. A change is computed from the state at the moment of writing, and goes through
 * `changeTogether` with whatever belongs to it. What has to be asked for beforehand, such as rates
 * or the details of a ticker, is awaited first, and quotes and sectors are asked once the write is
 * done. Lines are named either by id or by ticker and account, and one such name may stand for
 * several lines.
 */
import type { Envelope } from "../../accounts/records";
import {
  findAccount,
  positionAccountId,
  positionsOfAccount,
  requireAccount,
} from "../../accounts/rules";
import { dayKey } from "../../format/calendar";
import { roundCents } from "../../format/numbers";
import type { Refusal } from "../../format/refusal";
import { isSecurityEntry } from "../../journal/families";
import type { ToldEntry } from "../../journal/records";
import { securityKey } from "../../journal/securityKey";
import { transactionStore, withoutAccountEntries } from "../../journal/transactionStore";
import { toDataServiceTicker } from "../../market/symbols";
import { marketRates } from "../../reference/currencies";
import { isinOf, listedMark } from "../../reference/securities";
import {
  type AnsweringChange,
  changeTogether,
  changeWithAnswer,
  changing,
  changingAll,
  changingWithAnswer,
  type DocumentChange,
} from "../../storage/changeTogether";
import { withAddedContribution, withRenamedLines } from "../accounts/contributions";
import { refuse } from "../accounts/refusals";
import { keepsFigures, withoutStoredAmounts } from "../accounts/storedAmounts";
import type { PortfolioActionContext } from "../actionContext";
import { withMissingLineDays } from "../documents/migrations";
import { hasEntries } from "../holdings/linesInJournal";
import { readHoldings } from "../holdings/readJournal";
import type { Position } from "../records";
import { isinOfCorrected } from "../securities/isinOfCorrected";
import { canNameSymbol } from "../securities/marketSymbols";
import { createFetchQuotesOf } from "../securities/quoteActions";
import type { SectorActions } from "../securities/sectorActions";
import { paymentFor, withSnapshot } from "./enteringSnapshot";
import { findLineRates, withLineRates } from "./lineRates";
import {
  findLine,
  findLines,
  hasShares,
  type LineChange,
  type LineName,
  positionKey,
  withChanges,
  withIdAmong,
} from "./lines";
import { withPurchase } from "./purchases";
import { resolveSnapshot, type SnapshotLine } from "./snapshotImport";
import { correctedLine, TICKER_IN_JOURNAL, tickerInfoOf } from "./tickerCorrection";

/** The line can't go while entries of the journal name it. */
type LinkedToJournal = Refusal & { txCount: number };

export interface PurchaseOfLine {
  /** Its cost comes on top of the contributions that the user typed. Beside a journal it always does. */
  isPaidIn?: boolean;
  /** So much of these had bought nothing yet: only what the line cost beyond it comes on top. */
  unspentEur?: number;
  /** What belongs to the same purchase, after the line: all is written, or nothing. */
  along?: readonly DocumentChange[];
  /**
   * Called after the write and before the quote is asked, so it doesn't wait for the market, and
   * isn't called when the write fails.
   */
  onWritten?: () => void;
}

interface Taken {
  /** Those that the journal doesn't tell. */
  taken: Position[];
  /**
   * What `addSnapshot` answers with. It comes from `withSnapshot`, as the length of `taken` would
   * leave out securities that the journal tells.
   */
  takenCount: number;
}

/** What belongs to a list of positions: it is written with them, or neither is. */
interface AlongList {
  /**
   * Both lists are written even when the snapshot is empty.
   */
  before?: readonly DocumentChange[];
  after?: readonly DocumentChange[];
}

export interface PositionActions {
  /** Resolves once the line's quote was asked. */
  addPosition: (line: Position, purchase?: PurchaseOfLine) => Promise<void>;
  /**
   * Takes in a list of positions, and answers with how many: securities whose operations the journal
   * tells keep their shares, and take a price that no market tells. Resolves once quotes and sectors were asked.
   */
  addSnapshot: (snapshot: readonly SnapshotLine[], along?: AlongList) => Promise<number>;
  /** The same for positions whose ISINs nobody has looked up yet. */
  bulkAddPositions: (lines: readonly Position[]) => Promise<number>;
  /**
   * Changes all lines that the name stands for. When there is none, a line of no shares is added
   * to carry the change.
   */
  updatePosition: (
    ticker: string,
    compte: Envelope,
    change: LineChange,
    accountId?: string,
  ) => Promise<void>;
  /**
   * An unknown id changes nothing and raises nothing.
   */
  updatePositionById: (id: string, change: LineChange) => Promise<void>;
  /**
   * Null is stored as "no stop loss": `withChanges` only removes fields that are undefined. Unlike
   * `updatePosition`, this adds no line when none is found.
   */
  updateStopLoss: (
    ticker: string,
    compte: Envelope,
    stopLoss: number | null,
    accountId?: string,
  ) => Promise<void>;
  removePosition: (
    ticker: string,
    compte: Envelope,
    accountId?: string,
    along?: readonly DocumentChange[],
  ) => Promise<{ ok: true } | LinkedToJournal>;
  /**
   * Unlike `removePosition`, this doesn't ask the journal whether entries name the line.
   */
  removePositionById: (id: string, along?: readonly DocumentChange[]) => Promise<void>;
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
  /** Removes lines and journal entries, and the figures that an archived account kept of them. */
  purgeAccount: (
    accountId: string,
  ) => Promise<{ positionsRemoved: number; transactionsRemoved: number }>;
  /**
   * Replaces the whole list; the lines held until then are not merged.
   */
  importPortfolio: (lines: Position[]) => Promise<void>;
  /**
   * Hands out the array of the state itself, not a copy: callers must not change it.
   */
  exportPortfolio: () => Position[];
}

/**
 * The message is shown to the user as it stands. With several lines of one name, the first is
 * corrected.
 */
function lineToCorrect(lines: readonly Position[], named: LineName): Position {
  const line = findLine(lines, named);
  if (!line) throw new Error(`Position introuvable pour ${named.ticker}.`);
  return line;
}

/**
 * Lines of no shares aren't counted as positions, though `withoutLinesOf` takes them away too: of
 * 3 held lines and one of 0 shares, 4 go and the count is 3.
 */
const countHeld = (positions: readonly Position[], accountId: string) =>
  positionsOfAccount(positions, accountId).filter(hasShares).length;

/** Null when the account has none. */
function withoutLinesOf(
  positions: readonly Position[],
  accountId: string,
): { positions: Position[] } | null {
  // The account is worked out for each line, so one without a `compteId` of its own is matched as
  // well. `filter` always makes a new array, which is why the lengths tell whether anything went.
  const left = positions.filter((line) => positionAccountId(line) !== accountId);
  return left.length < positions.length ? { positions: left } : null;
}

/** What was told until now. Raises when the journal can't be read. */
async function loadJournal(): Promise<ReadonlyMap<string, ToldEntry>> {
  // Without this wait, the state could be read before the stored journal is in it, and a linked
  // line would look free to go.
  await transactionStore.document.whenLoaded();
  return transactionStore.getState().transactions;
}

export function createPositionActions(
  context: PortfolioActionContext,
  { discoverTickerSectors }: SectorActions,
): PositionActions {
  // `get` is called anew after each wait, since the state may have changed meanwhile.
  const { get, whenLoaded, portfolio } = context;
  const fetchQuotesOf = createFetchQuotesOf(context);

  /** An update that answers with null leaves the lines as they are. */
  const changeLines = (
    update: (positions: Position[]) => Position[] | null,
    along: readonly DocumentChange[] = [],
  ) => {
    // `update` receives the lines as they are when the change is made, not those a caller read
    // earlier. Null passes through as "no change", whereas an empty list counts as a change, so
    // the last line can be removed.
    const changingLines = changing(portfolio, ({ positions: current }) => {
      const positions = update(current);
      return positions && { positions };
    });
    return changeTogether([...along, changingLines]);
  };

  const changed = (line: Position, change: LineChange) =>
    typeof change === "function" ? change(line) : withChanges(line, change);

  // Lines are compared by reference: `lines` must have been picked from this very `all`, or
  // nothing is replaced.
  const replaced = (all: Position[], lines: readonly Position[], change: LineChange) =>
    all.map((line) => (lines.includes(line) ? changed(line, change) : line));

  /** What was known under another symbol must not outlive it. */
  async function setPriceSymbol(ticker: string, symbol: string): Promise<void> {
    // The ticker stays the key in each of these records. Its sector, quote and kind are dropped
    // because they described the former symbol.
    const naming = changing(portfolio, (state) => {
      const { [ticker]: _sector, ...tickerSectors } = state.tickerSectors;
      const { [ticker]: _quote, ...quotes } = state.quotes;
      const { [ticker]: _kind, ...marketKinds } = state.marketKinds;
      const priceSymbols = { ...state.priceSymbols, [ticker]: symbol };
      return { priceSymbols, marketKinds, tickerSectors, quotes };
    });
    // The two calls below are given only the ticker, so the new symbol must be in the state before
    // they run.
    await changeTogether([naming]);
    await fetchQuotesOf([ticker], "remapPositionTicker");
    await discoverTickerSectors([ticker]);
  }

  /** What the journal shows a position under, if it tells of it: the position may have any of its names. */
  function journalTickerOf(ticker: string, accountId: string): string | undefined {
    const { journal, positions, securityOfLine } = readHoldings(transactionStore.getState(), get());
    // Opening entries are left out: a line known to the journal only through its opening is
    // corrected as a line.
    const told = journal
      .filter(isSecurityEntry)
      .filter((entry) => entry.accountId === accountId && !entry.opening);
    // When the line is tied to a security, that alone decides, even if the answer is undefined.
    // Names are compared only for a ticker without such a tie.
    const line = findLine(positions, { ticker, compteId: accountId });
    const keyOfLine = line && securityOfLine.get(positionKey(line));
    if (keyOfLine)
      return told.find((one) => securityKey(accountId, one.ticker) === keyOfLine)?.ticker;
    const isCalled = (name = "") => name.toLowerCase() === ticker.toLowerCase();
    // "AI" may be one security here, and what a file calls another one.
    const named =
      told.find((one) => isCalled(one.ticker)) ?? told.find((one) => isCalled(one.toldAs));
    return named?.ticker;
  }

  async function addSnapshot(
    snapshot: readonly SnapshotLine[],
    { before = [], after = [] }: AlongList = {},
  ): Promise<number> {
    if (snapshot.length === 0) {
      await changeTogether([...before, ...after]);
      return 0;
    }
    const lines = snapshot.map(({ line }) => line);
    // Asked before the change, because the change itself computes its result without waiting.
    const rates = await findLineRates(lines, new Set(lines.map(positionAccountId)));
    // The journal is listed because the result depends on it, but only the portfolio gets a
    // change.
    const adding: AnsweringChange<Taken> = changingWithAnswer(
      [portfolio, transactionStore.document],
      (state, { transactions }) => {
        // Checked against the state being written to: an account may have gone while the rates
        // were asked.
        for (const line of lines) requireAccount(state.accounts, positionAccountId(line));
        const read = withSnapshot(state, transactions, snapshot, rates);
        // The news and the count serve the answer; only the rest may be written to the portfolio.
        const { news, takenCount, ...changed } = read;
        return { answer: { taken: news.map(({ line }) => line), takenCount }, changes: [changed] };
      },
    );
    await changeTogether([...before, adding, ...after]);
    // The answer comes out of the change, so it can be read only after that has run.
    const { taken, takenCount } = adding.answer();
    // SCPI shares are left out of the quotes and sectors asked for, as are securities that the
    // journal tells.
    const tickers = taken.filter(({ type }) => type !== "SCPI").map(({ ticker }) => ticker);
    await fetchQuotesOf(tickers, "addSnapshot");
    await discoverTickerSectors(tickers);
    return takenCount;
  }

  return {
    addPosition: async (line, { isPaidIn = false, unspentEur = 0, along = [], onWritten } = {}) => {
      // The day is set before the rate is sought: a foreign line with neither `dateAchat` nor
      // `asOf` takes today's rate.
      const typed = { ...line, asOf: line.asOf ?? dayKey(new Date()) };
      const accountId = positionAccountId(typed);
      const rates = await findLineRates([typed], new Set([accountId]));
      // `withLineRates` answers null when no line took a rate, as for one in EUR, and the default
      // then keeps the line as typed.
      const [bought = typed] = withLineRates([typed], rates) ?? [];
      const adding = changingAll(
        [portfolio, transactionStore.document],
        (state, { transactions }) => {
          const positions = withPurchase(state.positions, bought);
          // Among others like it, it has got an id by now.
          const [added = bought] = positions.filter((other) => !state.positions.includes(other));
          // Entries are looked for within the change, so that one told a moment ago counts. With
          // entries, the cost is a contribution even if `isPaidIn` is false.
          const isBesideJournal = hasEntries(transactions, accountId);
          if (!hasShares(bought) || !(isBesideJournal || isPaidIn)) return [{ positions }];
          const whole = paymentFor(added, bought, state.fxRates);
          // A cost of 1000 with 300 unspent gives 300 already paid and a payment of 700. With 1500
          // unspent, the minimum caps it at 1000 and the payment is 0, never negative.
          const alreadyPaidEur = Math.min(unspentEur, whole.montantEur);
          const montantEur = roundCents(whole.montantEur - alreadyPaidEur);
          const payment = { ...whole, montantEur, ...(alreadyPaidEur > 0 && { alreadyPaidEur }) };
          return [
            { positions, ...withAddedContribution(state, accountId, payment, { isBesideJournal }) },
          ];
        },
      );
      await changeTogether([adding, ...along]);
      onWritten?.();
      if (line.valorisationManuelle !== true) await fetchQuotesOf([line.ticker], "addPosition");
    },

    addSnapshot,

    bulkAddPositions: async (lines) => addSnapshot(await resolveSnapshot(lines)),

    updatePosition: async (ticker, compte, change, accountId) => {
      // Used only if no line has the name. Its 0 shares keep it from counting as a position, while
      // it can hold a note or a stop loss.
      const line: Position = {
        ticker,
        nom: ticker,
        quantite: 0,
        prixRevient: 0,
        asOf: dayKey(new Date()),
        stopLoss: null,
        devise: "EUR",
        type: "ACTION",
        compte,
        ...(accountId && { compteId: accountId }),
      };
      await changeLines((lines) => {
        const named = findLines(lines, { ticker, compte, compteId: accountId });
        return named.length > 0
          ? replaced(lines, named, change)
          : [...lines, changed(line, change)];
      });
    },

    updatePositionById: async (id, change) => {
      await changeLines((lines) => {
        const line = lines.find((candidate) => candidate.id === id);
        return line ? replaced(lines, [line], change) : null;
      });
      // Read again after the write, because the change may have given the line another ticker or a
      // value entered by hand.
      const line = get().positions.find((candidate) => candidate.id === id);
      if (!line || line.valorisationManuelle === true) return;
      await fetchQuotesOf([line.ticker], "updatePositionById");
    },

    updateStopLoss: async (ticker, compte, stopLoss, accountId) => {
      await changeLines((lines) =>
        replaced(lines, findLines(lines, { ticker, compte, compteId: accountId }), { stopLoss }),
      );
    },

    removePosition: async (ticker, compte, accountId, along) => {
      // The journal must be loaded before its entries are counted, or the refusal below could be
      // skipped.
      const journal = await loadJournal();
      const account = positionAccountId({ compteId: accountId, compte });
      const txCount = [...journal.values()].filter(
        (entry) => isSecurityEntry(entry) && entry.accountId === account && entry.ticker === ticker,
      ).length;
      // The refusal is returned, not raised, and comes before any write, so what was to go `along`
      // stays unwritten too.
      if (txCount > 0) return { ...refuse("positionLinkedTx", { count: txCount }), txCount };
      await changeLines((lines) => {
        const removed = findLines(lines, { ticker, compte, compteId: accountId });
        return lines.filter((line) => !removed.includes(line));
      }, along);
      return { ok: true };
    },

    removePositionById: async (id, along) => {
      await changeLines((lines) => lines.filter((line) => line.id !== id), along);
    },

    remapPositionTicker: async (ticker, newTicker, compte, accountId) => {
      await loadJournal();
      await whenLoaded();
      const account = positionAccountId({ compteId: accountId, compte });
      // This decides between two ways: a ticker that the journal tells keeps its name and gets a
      // price symbol, and any other is replaced in the line itself.
      const journalTicker = journalTickerOf(ticker, account);
      // Called for its error alone, so that an unknown line fails before anything is asked about
      // the new ticker.
      if (journalTicker === undefined)
        lineToCorrect(get().positions, { ticker, compte, compteId: accountId });
      else if (!canNameSymbol(get(), journalTicker)) throw new Error(TICKER_IN_JOURNAL);
      const corrected = newTicker.trim().toUpperCase();
      if (!corrected) throw new Error("Nouveau ticker vide.");
      // For a ticker of the journal, the comparison is with the form in which the data service
      // knows it.
      const current = journalTicker ? toDataServiceTicker(journalTicker) : ticker;
      if (corrected === current.toUpperCase()) {
        throw new Error("Le nouveau ticker est identique à l'actuel.");
      }
      const info = await tickerInfoOf(corrected);
      await whenLoaded();
      if (journalTicker !== undefined) {
        await setPriceSymbol(journalTicker, corrected);
        return corrected;
      }
      const named = {
        ticker: corrected,
        name: info.nom ?? undefined,
        devise: info.devise ?? undefined,
      };
      const isin = await isinOfCorrected(
        { ...named, ...listedMark(corrected) },
        isinOf(lineToCorrect(get().positions, { ticker, compte, compteId: accountId })),
      );
      // The line is looked up again, as the list may have changed during the waits above. It moves
      // to the end of the list.
      const correcting = changing(portfolio, ({ positions, accounts }) => {
        const line = lineToCorrect(positions, { ticker, compte, compteId: accountId });
        const others = positions.filter((other) => other !== line);
        const fxRates = marketRates(get().fxRates);
        // If the account already has a line of the corrected ticker and neither has an id, this
        // one gets an id, so the two stay apart.
        const now = withIdAmong(others, correctedLine(line, corrected, info, { isin, fxRates }));
        // A key holds the ticker when the line has no id, so the accounts must learn the new key:
        // "AIR::pea-default" may become "AIR.PA::pea-default".
        const renamed = new Map([[positionKey(line), positionKey(now)]]);
        return { positions: [...others, now], ...withRenamedLines({ accounts }, renamed) };
      });
      await changeTogether([correcting]);
      await fetchQuotesOf([corrected], "remapPositionTicker");
      await discoverTickerSectors([corrected]);
      return corrected;
    },

    clearAllPositionsForAccount: (accountId) =>
      changeWithAnswer([portfolio], ({ positions }) => ({
        answer: countHeld(positions, accountId),
        changes: [withoutLinesOf(positions, accountId)],
      })),

    purgeAccount: (accountId) =>
      changeWithAnswer([portfolio, transactionStore.document], (state, journal) => {
        // The account may be unknown; its lines and entries are removed all the same, and only the
        // stored amounts are skipped.
        const account = findAccount(state.accounts, accountId);
        const amounts =
          account && keepsFigures(account) ? withoutStoredAmounts(state, accountId) : null;
        const lines = withoutLinesOf(state.positions, accountId);
        const entries = withoutAccountEntries(journal, accountId);
        // With 12 entries of which 5 remain, 7 were removed. Null entries mean that none belonged
        // to the account, and size less size gives 0.
        const { size } = journal.transactions;
        return {
          answer: {
            positionsRemoved: countHeld(state.positions, accountId),
            transactionsRemoved: size - (entries?.transactions?.size ?? size),
          },
          changes: [amounts || lines ? { ...amounts, ...lines } : null, entries],
        };
      }),

    importPortfolio: async (positions) => {
      // Today is passed on for lines that have no day of their own.
      await changeLines(() => withMissingLineDays(positions, dayKey(new Date())));
    },

    exportPortfolio: () => get().positions,
  };
}
