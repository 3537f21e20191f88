import type { Account } from "../accounts/records";
import { findAccount } from "../accounts/rules";
import { derivePositionsFromJournal, type JournalPosition } from "../journal/engine";
import type { Transaction } from "../journal/records";
import type { InstrumentType, Position } from "../portfolio/records";
import { UNCATEGORIZED_SECTOR_ID } from "../reference/sectors";
import { type JournalSecurity, securitiesOfJournal, securityKey } from "./journalSecurities";
import { isPeaTypeAccount, matchStoredLines } from "./lineMatching";
import { FUND_SECTOR_ID, sectorCompleter } from "./positionSectors";

export { isPeaTypeAccount } from "./lineMatching";

/** A position as the screens list it: a stored line, a holding of the journal, or both in one. */
export interface EffectivePosition extends Position {
  /** Average cost of one share in EUR, at the exchange rates of the purchases. */
  prixRevientEurHistorique?: number;
  firstBuyDate?: string;
  isClosed?: true;
  /** First in, first out; of a closed holding only. */
  realizedGainEur?: number;
  closedReason?: "sold" | "corporate_action";
  lastSellDate?: string;
}

const FUND_INSTRUMENT_TYPES = ["Etf", "Etn", "Etc"];

export function isFundInstrumentType(instrumentType: string | undefined): boolean {
  return instrumentType !== undefined && FUND_INSTRUMENT_TYPES.includes(instrumentType);
}

export function positionTypeOfInstrumentType(instrumentType: string | undefined): InstrumentType {
  return isFundInstrumentType(instrumentType) ? "ETF" : "ACTION";
}

/** What the journal knows better than a stored line: shares, cost and account. */
function journalFieldsOf(holding: JournalPosition) {
  const { prixRevientEur, prixRevientLocal, firstBuyDate, lastSellDate, closedReason } = holding;
  return {
    compteId: holding.accountId,
    quantite: holding.quantity,
    prixRevient: prixRevientLocal ?? 0,
    devise: holding.devise,
    ...(typeof prixRevientEur === "number" && { prixRevientEurHistorique: prixRevientEur }),
    ...(firstBuyDate && { firstBuyDate }),
    ...(holding.isClosed && {
      isClosed: true as const,
      realizedGainEur: holding.fifoState.realizedGainEur,
      ...(closedReason && { closedReason }),
      ...(lastSellDate && { lastSellDate }),
    }),
  };
}

/** The user's line with the figures of the journal. */
function withHolding(
  line: Position,
  holding: JournalPosition,
  security: JournalSecurity | undefined,
): EffectivePosition {
  const isUnnamed = line.nom === line.ticker || line.nom === holding.ticker || line.nom.length < 3;
  const isFund = isFundInstrumentType(security?.instrumentType);
  const hasSector = line.secteur && line.secteur !== UNCATEGORIZED_SECTOR_ID;
  return {
    ...line,
    nom: (isUnnamed && security?.instrumentName) || line.nom,
    type: isFund ? "ETF" : line.type,
    ...(isFund && !hasSector && { secteur: FUND_SECTOR_ID }),
    ...journalFieldsOf(holding),
  };
}

function positionOfHolding(
  holding: JournalPosition,
  security: JournalSecurity | undefined,
  account: Account | undefined,
): EffectivePosition {
  return {
    ticker: holding.ticker,
    nom: security?.instrumentName ?? holding.ticker,
    type: positionTypeOfInstrumentType(security?.instrumentType),
    compte: isPeaTypeAccount(account) ? "PEA" : "CTO",
    stopLoss: null,
    ...journalFieldsOf(holding),
  };
}

/** The positions of every screen: the holdings of the journal, then the stored lines that it doesn't replace. */
export function deriveEffectivePositions(
  storedLines: readonly Position[],
  entries: readonly Transaction[],
  accounts: readonly Account[],
  tickerSectors: Readonly<Record<string, string>> = {},
  includeClosed = false,
): EffectivePosition[] {
  const completeSector = sectorCompleter(storedLines, tickerSectors);
  if (entries.length === 0) return storedLines.map(completeSector);

  const securities = securitiesOfJournal(entries);
  const journalHoldings = derivePositionsFromJournal(entries, { includeClosed });
  const { holdings, lineOf, keptLines } = matchStoredLines(
    storedLines,
    journalHoldings,
    securities,
    accounts,
  );
  const fromJournal = holdings.map((holding) => {
    const { accountId, ticker } = holding;
    const security = securities.get(securityKey(accountId, ticker));
    const line = lineOf.get(holding);
    return line
      ? withHolding(line, holding, security)
      : positionOfHolding(holding, security, findAccount(accounts, accountId));
  });
  return [...fromJournal, ...keptLines].map(completeSector);
}
