import type { Account, CashByEnvelope } from "../../../../core/accounts/records";
import { envelopeOfDefaultAccount } from "../../../../core/accounts/rules";
import { isDemoActive } from "../../../../core/demo/demoGuards";
import { isEntry } from "../../../../core/journal/readEntries";
import { portfolioStore } from "../../../../core/portfolio/portfolioStore";
import { readPortfolio } from "../../../../core/portfolio/readDocument";
import type { Position } from "../../../../core/portfolio/records";
import { hasFields } from "../../../../core/settings/storedRecords";
import { isRecord } from "../../../../core/settings/storedValues";
import { storage } from "../../../../core/storage/storage";
import {
  deriveAccountsFromJournal,
  excludeArchivedAccountPositions,
} from "../../../../core/valuation/derivedAccounts";
import { deriveEffectivePositions } from "../../../../core/valuation/effectivePositions";
import type { MarketSymbols } from "../../../../core/valuation/lineMatching";
import { APP_VERSION } from "../../../../platform/product";
import type { AnyBackup, BackupFile } from "../../backupFile";

const SNAPSHOT_RECONCILIATION_MONTHS = 24;

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/**
 * A backup small enough for a few QR codes: what the user owns now, without the journal that
 * led there. Restored, it leaves the journal of the other device alone.
 */
export async function exportSnapshot(now = new Date()): Promise<BackupFile> {
  const { document } = readPortfolio(await storage.load("portfolio"));
  const entries = listOf(await storage.load("transactions")).filter(isEntry);
  const { positions: lines, marketSymbols } = document;
  const { fxRates } = portfolioStore.getState();
  const positions = excludeArchivedAccountPositions(
    deriveEffectivePositions(
      lines,
      entries,
      document.accounts,
      document.tickerSectors,
      false,
      marketSymbols,
    ),
    document.accounts,
  );
  const accounts = deriveAccountsFromJournal(
    document.accounts,
    entries,
    lines,
    fxRates,
    marketSymbols,
  ).filter(({ archivedAt }) => !archivedAt);
  return {
    version: 3,
    exported: now.toISOString(),
    appVersion: APP_VERSION,
    scope: "portfolio",
    ...(isDemoActive() && { fromDemo: true }),
    portfolio: {
      positions: positions.map(slimPosition),
      accounts,
      customSectors: document.customSectors,
      titulaires: document.titulaires,
      liquidites: ofDefaultAccounts(accounts, "liquidites"),
      apportsNets: ofDefaultAccounts(accounts, "apportsNets"),
      ...symbolsOf(positions, marketSymbols),
    },
    ...(await otherDocuments()),
  };
}

async function otherDocuments(): Promise<Partial<BackupFile>> {
  const documents: Partial<BackupFile> = {};
  for (const key of ["projection_scenarios", "liabilities", "wealth_items"] as const) {
    const stored = await storage.load(key);
    if (Array.isArray(stored)) documents[key] = stored;
  }
  const reconciliation = await storage.load("reconciliation");
  if (
    isRecord(reconciliation) &&
    [reconciliation.templates, reconciliation.months].some(Array.isArray)
  ) {
    const { slimmed, droppedMonths } = slimReconciliationHistory(reconciliation);
    if (droppedMonths > 0) {
      console.info(
        `[exportSnapshot] Historique de pointage tronqué à ${SNAPSHOT_RECONCILIATION_MONTHS} mois/compte pour le QR (${droppedMonths} mois antérieur(s) omis ; le backup fichier .kvnbackup les conserve).`,
      );
    }
    documents.reconciliation = slimmed;
  }
  return documents;
}

const CARRIED_FIELDS = [
  "ticker",
  "nom",
  "quantite",
  "prixRevient",
  "stopLoss",
  "devise",
  "type",
  "compte",
  "bourse",
  "secteur",
  "compteId",
  "dateAchat",
  "createdAt",
  "notes",
  "isin",
  "isWarrant",
  "isReit",
  "isAdr",
  "isPreferred",
] as const satisfies (keyof Position)[];

/** What the other device can't do without: each field takes its place in the codes. */
export function slimPosition(position: Position): Position {
  const carried = CARRIED_FIELDS.filter((field) => position[field] !== undefined);
  return Object.fromEntries(
    carried.map((field) => [field, position[field]]),
  ) as unknown as Position;
}

/** Without them the other device finds no price for what the journal names by its ISIN. */
function symbolsOf(positions: readonly Position[], marketSymbols: MarketSymbols) {
  const tickers = new Set(positions.map(({ ticker }) => ticker));
  const carried = Object.entries(marketSymbols).filter(([ticker]) => tickers.has(ticker));
  return carried.length > 0 ? { marketSymbols: Object.fromEntries(carried) } : {};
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

/** Keeps the latest months of each account, and everything that names no account or month. */
export function slimReconciliationHistory(
  document: Record<string, unknown>,
  months = SNAPSHOT_RECONCILIATION_MONTHS,
): { slimmed: { templates: unknown[]; months: unknown[] }; droppedMonths: number } {
  const records = listOf(document.months);
  const monthsOf = new Map<string, string[]>();
  for (const { accountId, month } of records.filter(isDatedMonth)) {
    const known = monthsOf.get(accountId);
    if (known) known.push(month);
    else monthsOf.set(accountId, [month]);
  }
  const firstKept = new Map<string, string>();
  for (const [accountId, known] of monthsOf) {
    firstKept.set(accountId, known.sort().at(-months) ?? ""); // "2026-05" sorts as it reads
  }
  const left = records.filter(
    (record) => !isDatedMonth(record) || record.month >= (firstKept.get(record.accountId) ?? ""),
  );
  return {
    slimmed: { templates: listOf(document.templates), months: left },
    droppedMonths: records.length - left.length,
  };
}

const isDatedMonth = hasFields<{ accountId: string; month: string }>({
  accountId: "text",
  month: "text",
});

/** Whether it leaves the journal out, as the codes do. */
export function isSnapshotBackup(backup: AnyBackup): boolean {
  return backup.version !== 2 && !Array.isArray(backup.transactions);
}
