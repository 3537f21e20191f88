import type { Account, CashByEnvelope } from "../../../../core/accounts/records";
import { envelopeOfDefaultAccount, positionAccountId } from "../../../../core/accounts/rules";
import { latestDay } from "../../../../core/format/calendar";
import { dayOfEntry } from "../../../../core/journal/reading/told";
import type { Transaction } from "../../../../core/journal/records";
import { withRenamedLines } from "../../../../core/portfolio/accounts/contributions";
import { isDemoActive } from "../../../../core/portfolio/demo/demoGuards";
import { belongsInJournal, positionKey } from "../../../../core/portfolio/lines/lines";
import { portfolioStore } from "../../../../core/portfolio/portfolioStore";
import type { PortfolioDocument, Position } from "../../../../core/portfolio/records";
import { symbolOf } from "../../../../core/reference/securities";
import { storage } from "../../../../core/storage/storage";
import type { EffectivePosition } from "../../../../core/valuation/effectivePositions";
import { APP_VERSION } from "../../../../platform/product";
import type { AnyBackup, BackupFile } from "../../backupFile";
import { holdingsIn } from "../../storedHoldings";
import { slimReconciliationHistory } from "./recentMonths";

/** What is left out when the codes can't hold everything. */
export interface SnapshotOmissions {
  /** The other device then values the cost of foreign shares at the exchange rate of the day. */
  withoutEuroCosts?: boolean;
  /** What was pending in the months left out goes along as one amount. */
  withPendingSummedUp?: boolean;
  /** The other device then values at their cost the lines that the user values by hand. */
  withoutHandValues?: boolean;
}

/**
 * A backup small enough for a few QR codes: what the user owns now, without the journal that
 * led there.
 */
export async function exportSnapshot(
  omissions: SnapshotOmissions = {},
  now = new Date(),
): Promise<BackupFile> {
  const documents = {
    portfolio: await storage.load("portfolio"),
    transactions: await storage.load("transactions"),
  };
  const { fxRates } = portfolioStore.getState();
  const { document, journal, positions, accounts: held } = holdingsIn(documents, fxRates);
  const lastDays = lastDaysOf(journal);
  const accounts = held.map(({ hasUnknownCosts, ...account }) => {
    const slim = slimAccount(account);
    const day = lastDays.get(account.id);
    if (!day) return slim;
    if (!hasUnknownCosts) return { ...slim, liquiditesAsOf: day, apportsNetsAsOf: day };
    const { apportsNetsAsOf: _, ...others } = slim;
    return { ...others, liquiditesAsOf: day, apportsNets: 0 };
  });
  const lines = slimPositions(
    positions.map((position) => {
      const day = lastDays.get(positionAccountId(position));
      // A line that the journal doesn't count was true on its own day.
      return day && belongsInJournal(position) ? asHeldOn(day, position) : position;
    }),
    omissions,
  );
  const renamed = positions.flatMap((position, index) => {
    const line = lines[index];
    return line ? [[positionKey(position), positionKey(line)] as const] : [];
  });
  return {
    version: 3,
    exported: now.toISOString(),
    appVersion: APP_VERSION,
    scope: "portfolio",
    ...(isDemoActive() && { fromDemo: true }),
    portfolio: {
      positions: lines,
      ...withRenamedLines({ accounts }, new Map(renamed)),
      customSectors: document.customSectors,
      titulaires: document.titulaires,
      liquidites: ofDefaultAccounts(accounts, "liquidites"),
      apportsNets: ofDefaultAccounts(accounts, "apportsNets"),
      ...symbolsOf("marketSymbols", positions, document),
      ...symbolsOf("priceSymbols", positions, document),
    },
    projection_scenarios: await storage.load("projection_scenarios"),
    liabilities: await storage.load("liabilities"),
    ...slimReconciliationHistory(
      await storage.load("reconciliation"),
      await storage.load("wealth_items"),
      omissions,
    ),
  };
}

/** Enough for the cent of any amount: all the digits of a division would fill the codes. */
const shortened = (amount: number) => Number(amount.toPrecision(10));

const slimAccount = (account: Account): Account => ({
  ...account,
  liquidites: shortened(account.liquidites),
  apportsNets: shortened(account.apportsNets),
});

/**
 * What a journal comes to is true on the day of its last operation: since then the user may have sold all, and
 * not have told this device.
 */
function lastDaysOf(journal: readonly Transaction[]): ReadonlyMap<string, string> {
  const last = new Map<string, string>();
  for (const entry of journal) {
    const { accountId, opening } = entry;
    const day = latestDay([last.get(accountId), opening?.day, dayOfEntry(entry)]);
    if (day) last.set(accountId, day);
  }
  return last;
}

function asHeldOn(day: string, position: EffectivePosition): EffectivePosition {
  const { dateAchat = position.firstBuyDate?.slice(0, 10) } = position;
  return { ...position, asOf: day, ...(dateAchat && { dateAchat }) };
}

function slimPositions(
  positions: readonly EffectivePosition[],
  omissions: SnapshotOmissions,
): Position[] {
  const names = new Set<string>();
  return positions.map((position, index) => {
    const line = slimPosition(position, omissions);
    const name = positionKey(line);
    if (!names.has(name)) {
      names.add(name);
      return line;
    }
    return { ...line, id: `line-${index}` }; // an account may hold several bars of gold
  });
}

/** The line as if it were typed on the other device. */
function slimPosition(
  position: EffectivePosition,
  { withoutEuroCosts = false, withoutHandValues = false }: SnapshotOmissions = {},
): Position {
  const { id: _id, firstBuyDate: _first, prixRevientEurHistorique: costEur, ...line } = position;
  const { otherTickers: _others, said: _said, coursManuel, ...shown } = line;
  const { coursManuelDate, createdAt, versements, ...carried } = shown;
  const prixRevient = shortened(line.prixRevient);
  const isCostKnown = costEur !== undefined && shortened(costEur) !== prixRevient;
  return {
    ...carried,
    prixRevient,
    ...(createdAt && { createdAt: createdAt.slice(0, 10) }),
    ...(versements && {
      versements: versements.map(({ date, montant, parts }) => ({
        date,
        montant,
        ...(parts && { parts }),
      })),
    }),
    ...(isCostKnown && !withoutEuroCosts && { prixRevientEurHistorique: shortened(costEur) }),
    ...(coursManuel !== undefined && !withoutHandValues && { coursManuel }),
    ...(coursManuelDate && !withoutHandValues && { coursManuelDate: coursManuelDate.slice(0, 10) }),
  };
}

/** Without them the other device finds no price for what the journal names by its ISIN. */
function symbolsOf(
  kind: "marketSymbols" | "priceSymbols",
  positions: readonly EffectivePosition[],
  document: PortfolioDocument,
) {
  const carried = positions.flatMap((position) => {
    const symbol = symbolOf(position, document[kind]);
    return symbol ? [[position.ticker, symbol]] : [];
  });
  return carried.length > 0 ? { [kind]: Object.fromEntries(carried) } : {};
}

/**
 * A loading portfolio gives these amounts to its two default accounts, so they hold theirs
 * alone: the sum of a whole envelope would count the cash of its other accounts twice.
 */
function ofDefaultAccounts(
  accounts: readonly Account[],
  amount: "liquidites" | "apportsNets",
): Partial<CashByEnvelope> {
  const amounts: Partial<CashByEnvelope> = {};
  for (const account of accounts) {
    const envelope = envelopeOfDefaultAccount(account.id);
    if (envelope) amounts[envelope] = account[amount];
  }
  return amounts;
}

/** Whether it leaves the journal out, as the codes do. */
export function isSnapshotBackup(backup: AnyBackup): boolean {
  return backup.version !== 2 && backup.transactions === undefined;
}
