import type { Account } from "../accounts/records";
import { findAccount, isPeaTypeAccount } from "../accounts/rules";
import { type JournalPosition, replayJournal } from "../journal/engine";
import { isCorporateAction, isTrade } from "../journal/families";
import { type JournalSecurity, securitiesOfJournal } from "../journal/journalSecurities";
import { securityKey } from "../journal/securityKey";
import type { Holdings } from "../portfolio/facts";
import { matchStoredLines } from "../portfolio/holdings/lineMatching";
import { hasShares, positionKey } from "../portfolio/lines/lines";
import type { InstrumentType, Position } from "../portfolio/records";
import { quotedSymbols } from "../portfolio/securities/marketSymbols";
import { isCryptoAsset } from "../reference/cryptos";
import { isMetalTicker } from "../reference/metals";
import { symbolOf, tickersOf, valueOfSecurity } from "../reference/securities";
import { piecesLeft } from "./metalPieces";
import { FUND_SECTOR_ID, realSector, sectorFinder } from "./positionSectors";

export { isPeaTypeAccount } from "../accounts/rules";

/** A position as the screens list it: a stored line, a holding of the journal, or both in one. */
export interface EffectivePosition extends Position {
  /** Where the journal has an ISIN or a name for a ticker. */
  marketSymbol?: string;
  /** What the market says it is: "EQUITY", "ETF" or "MUTUALFUND". */
  marketKind?: string;
  /** What else the security is called in its account. */
  otherTickers?: readonly string[];
  firstBuyDate?: string;
  isClosed?: true;
  /** First in, first out; of a closed holding only, and where it is known. */
  realizedGainEur?: number;
  closedReason?: "sold" | "corporate_action";
  lastSellDate?: string;
}

const FUND_INSTRUMENT_TYPES = ["Etf", "Etn", "Etc"];

function isFundInstrumentType(instrumentType: string | undefined): boolean {
  return instrumentType !== undefined && FUND_INSTRUMENT_TYPES.includes(instrumentType);
}

/** A journal calls all that it holds a share, unless it is a fund: some tickers know better. */
function typeOfHolding(
  { ticker, type }: Position,
  security: JournalSecurity | undefined,
  isFund: boolean,
): InstrumentType {
  if (isFund) return "ETF";
  if (type !== "ACTION") return type;
  if (isMetalTicker(ticker)) return "METAL";
  return isCryptoAsset(security ?? { ticker }) ? "CRYPTO" : type;
}

/** Stands for a holding that the user never gave a line of its own. */
function lineOfHolding(
  { ticker, accountId, devise }: JournalPosition,
  accounts: readonly Account[],
) {
  const line: Position = {
    ticker,
    nom: ticker,
    quantite: 0,
    prixRevient: 0,
    stopLoss: null,
    devise,
    type: "ACTION",
    compte: isPeaTypeAccount(findAccount(accounts, accountId)) ? "PEA" : "CTO",
  };
  return line;
}

/**
 * What was paid for a unit without a quote, or received, says what it was worth on that day: a value that was
 * read before would make a loss of every purchase at a higher one.
 */
function priceOfLastTrade(
  { coursManuelDate = "" }: Position,
  { entries, devise }: JournalPosition,
) {
  const since = entries.filter(({ date }) => date.slice(0, 10) > coursManuelDate.slice(0, 10));
  // Of other units than those that are held now.
  if (since.some(isCorporateAction)) return undefined;
  return since
    .filter(isTrade)
    .filter(({ opening, isReceived, priceLocal, deviseInstrument }) => {
      return !opening && !isReceived && priceLocal > 0 && deviseInstrument === devise;
    })
    .toSorted((a, b) => (a.date < b.date ? -1 : 1))
    .at(-1);
}

/** The user's words with what the journal knows better: shares, cost, currency and account. */
function withHolding(
  line: Position,
  holding: JournalPosition,
  security: JournalSecurity | undefined,
  { isFund, isOthersTicker }: { isFund: boolean; isOthersTicker: boolean },
): EffectivePosition {
  const { ticker, prixRevientEur, firstBuyDate, lastSellDate, closedReason } = holding;
  const isUnnamed = line.nom === line.ticker || line.nom === ticker || line.nom.length < 3;
  // Every change of the journal makes hundreds of these, and adding fields to a spread is slow.
  const position: EffectivePosition = Object.assign({}, line, {
    ticker: isOthersTicker ? ticker : line.ticker,
    nom: (isUnnamed && security?.name) || line.nom,
    type: typeOfHolding(line, security, isFund),
    compteId: holding.accountId,
    quantite: holding.quantity,
    prixRevient: holding.prixRevientLocal ?? 0,
    devise: holding.devise,
  });
  if (prixRevientEur !== undefined) position.prixRevientEurHistorique = prixRevientEur;
  if (holding.isCostUnknown || line.isCostUnknown) position.isCostUnknown = holding.isCostUnknown;
  if (firstBuyDate) position.firstBuyDate = firstBuyDate;
  const trade = line.valorisationManuelle && priceOfLastTrade(line, holding);
  if (trade) {
    position.coursManuel = trade.priceLocal;
    position.coursManuelDate = trade.date;
  }
  if (security?.isin) position.isin = security.isin;
  if (security?.isListed) position.isListed = true;
  const otherTickers = tickersOf(security ?? holding).filter((name) => name !== position.ticker);
  if (otherTickers.length > 0) position.otherTickers = otherTickers;
  if (holding.isClosed) {
    position.isClosed = true;
    if (!holding.isCostUnknown) position.realizedGainEur = holding.fifoState.realizedGainEur;
    if (closedReason) position.closedReason = closedReason;
    if (lastSellDate) position.lastSellDate = lastSellDate;
  }
  return position;
}

/** The positions of every screen: the holdings of the journal, then the stored lines that it doesn't replace. */
export function deriveEffectivePositions(
  holdings: Holdings,
  { includeClosed = false } = {},
): EffectivePosition[] {
  const { journal, positions: storedLines, accounts, marketKinds } = holdings;
  const symbols = quotedSymbols(holdings.marketSymbols, holdings.priceSymbols);
  const sectorOf = sectorFinder(storedLines, holdings.tickerSectors);
  const withSector = (line: Position) => {
    const secteur = sectorOf(line);
    return line.secteur === secteur ? line : { ...line, secteur };
  };
  if (journal.length === 0) return storedLines.filter(hasShares).map(withSector);

  const replayed = replayJournal(journal);
  const securities = securitiesOfJournal(replayed);
  // Nobody knows whether shares that were there before all that is told are gone.
  const journalHoldings = replayed.filter(
    ({ isClosed, untoldSince }) => !isClosed || (includeClosed && !untoldSince),
  );
  const matching = matchStoredLines(holdings, journalHoldings, securities);
  const linesOf = ({ key }: JournalPosition) =>
    storedLines.filter((line) => holdings.securityOfLine.get(positionKey(line)) === key);
  const positions = matching.holdings.map((holding) => {
    const security = securities.get(holding.key);
    const storedLine = matching.lineOf.get(holding);
    const line = storedLine ?? lineOfHolding(holding, accounts);
    const names = security ?? holding;
    const marketKind = valueOfSecurity(marketKinds, names);
    const isFund = isFundInstrumentType(security?.instrumentType) || marketKind === "ETF";
    const ofTicker = securities.get(securityKey(holding.accountId, line.ticker));
    const isOthersTicker = ofTicker !== undefined && ofTicker !== security;
    const position = withHolding(line, holding, security, { isFund, isOthersTicker });
    if (position.type === "METAL") {
      delete position.libelle;
      delete position.metalUnit;
      Object.assign(position, piecesLeft(holding, linesOf(holding)));
    }
    const symbol = symbolOf(names, symbols);
    if (symbol !== undefined) position.marketSymbol = symbol;
    // "BTC" may be a fund: the user has said that it is the coin.
    if (symbol && position.type === "ACTION" && isCryptoAsset({ ticker: symbol })) {
      position.type = "CRYPTO";
    }
    if (marketKind !== undefined) position.marketKind = marketKind;
    const isStoredFund = storedLine && isFund;
    position.secteur =
      isStoredFund && !realSector(line.secteur) ? FUND_SECTOR_ID : sectorOf(position);
    return position;
  });
  const withTickers = (line: Position): EffectivePosition => {
    const security = securities.get(holdings.securityOfLine.get(positionKey(line)) ?? "");
    const otherTickers = security && tickersOf(security).filter((name) => name !== line.ticker);
    return otherTickers?.length ? { ...line, otherTickers } : line;
  };
  return [...positions, ...matching.linesBeside.map(withSector).map(withTickers)];
}
