import { loadKeptAside } from "../../core/demo/keptAside";
import { isEntry } from "../../core/journal/readEntries";
import { readPortfolio } from "../../core/portfolio/readDocument";
import { KNOWN_PROVIDER_IDS } from "../../core/settings/aiModels";
import { isRecord } from "../../core/settings/storedValues";
import { countUnusable } from "../../core/storage/damage";
import { countUnusableIn } from "../../core/storage/keepers";
import type { DataKey } from "../../core/storage/keys";
import { hasItsForm, VAULT_DATA_KEYS } from "../../core/storage/register";
import { storage } from "../../core/storage/storage";
import { deriveAccountsFromJournal } from "../../core/valuation/derivedAccounts";
// Only a loaded store can say which of its records it reads.
import "../../core/journal/transactionStore";
import "../../core/wealth/liabilitiesStore";
import "../../core/wealth/wealthStore";
import "../projection/scenariosStore";
import "../reconciliation/reconciliationStore";
import type { AnyBackup, BackupScope } from "./backupFile";

/** What a backup holds, as the previews and questions show it. */
export interface BackupSummary {
  scope: BackupScope | "legacy-v2";
  version: 2 | 3;
  exported?: string | undefined;
  appVersion?: string | undefined;
  positions: number;
  transactions: number;
  liquidites: number;
  analyses_secteurs: number;
  analyses_approfondies: number;
  pepites: number;
  documents_externes: number;
  thematic_searches: number;
  comparisons: number;
  arbitrages: number;
  has_settings: boolean;
  has_usage: boolean;
  has_history: boolean;
  /** Records that this version can't read: restored, but left out of the figures. */
  unusable: number;
}

/** A backup from outside, with what the user is told of it before he agrees. */
export interface ReceivedTransfer {
  backup: AnyBackup;
  summary: BackupSummary;
}

export function summarizeBackup(backup: AnyBackup): BackupSummary {
  if (backup.version === 2) {
    return {
      ...summarizeDocuments({ portfolio: backup, settings: backup.settings }),
      scope: "legacy-v2",
      version: 2,
      exported: backup.exported,
    };
  }
  const { scope, version, exported, appVersion } = backup;
  return { ...summarizeDocuments(backup), scope, version, exported, appVersion };
}

function summarizeDocuments(documents: Partial<Record<DataKey, unknown>>) {
  const portfolio = isRecord(documents.portfolio) ? documents.portfolio : {};
  const isPresent = (key: DataKey) => documents[key] !== undefined && documents[key] !== null;
  return {
    positions: lengthOf(portfolio.positions),
    transactions: lengthOf(documents.transactions),
    liquidites: totalCash(documents),
    analyses_secteurs: isRecord(documents.analyses) ? Object.keys(documents.analyses).length : 0,
    analyses_approfondies: countDeepAnalyses(documents.stock_analyses),
    pepites: lengthOf(documents.pepites),
    documents_externes: lengthOf(documents.external_analyses),
    thematic_searches: lengthOf(documents.thematic_history),
    comparisons: lengthOf(documents.comparisons),
    arbitrages: lengthOf(documents.arbitrages),
    has_settings: isPresent("settings"),
    has_usage: isPresent("usage"),
    has_history: isPresent("history"),
    unusable: countUnusableRecords(documents),
  };
}

function countUnusableRecords(documents: Partial<Record<DataKey, unknown>>): number {
  const inPortfolio = countUnusable(readPortfolio(documents.portfolio).document.unreadable);
  return VAULT_DATA_KEYS.reduce((sum, key) => {
    const stored = documents[key] ?? null;
    if (stored === null) return sum;
    return sum + (hasItsForm(key, stored) ? countUnusableIn(key, stored) : 1);
  }, inPortfolio);
}

const lengthOf = (value: unknown) => (Array.isArray(value) ? value.length : 0);

/** Of all open accounts, as the overview will show it: most of it lies in the journal. */
function totalCash({ portfolio, transactions }: Partial<Record<DataKey, unknown>>): number {
  const { accounts } = readPortfolio(portfolio).document;
  const entries = Array.isArray(transactions) ? transactions.filter(isEntry) : [];
  return deriveAccountsFromJournal(accounts, entries, [], null)
    .filter(({ archivedAt }) => !archivedAt)
    .reduce((sum, { liquidites }) => sum + liquidites, 0);
}

/** A security has one analysis per provider; those of earlier versions stand alone. */
export function countDeepAnalyses(document: unknown): number {
  if (!isRecord(document)) return 0;
  let count = 0;
  for (const analysis of Object.values(document)) {
    if (!isRecord(analysis)) continue;
    const providers = KNOWN_PROVIDER_IDS.filter((id) => id in analysis);
    if (providers.some((id) => isRecord(analysis[id]))) count += providers.length;
    else if ("verdict" in analysis) count += 1;
  }
  return count;
}

/** What an import would replace on this device. */
export interface ImportTargetImpact {
  positionsCount: number;
  accountsCount: number;
  transactionsCount: number;
  hasAnyData: boolean;
}

export async function getImportTargetImpact(): Promise<ImportTargetImpact> {
  const { positions, accounts, transactions, others } = await ownDocuments();
  const positionsCount = lengthOf(positions);
  const accountsCount = Array.isArray(accounts)
    ? accounts.filter((account) => isRecord(account) && !account.archivedAt).length
    : 0;
  const transactionsCount = lengthOf(transactions);
  const counts = [positionsCount, accountsCount, transactionsCount, ...others.map(lengthOf)];
  const hasAnyData = counts.some((count) => count > 0);
  return { positionsCount, accountsCount, transactionsCount, hasAnyData };
}

/** The demonstration ends before an import, which then replaces what was kept aside. */
async function ownDocuments() {
  const kept = await loadKeptAside();
  if (kept) {
    const { positions, accounts, transactions } = kept;
    const others = [kept.wealthItems, kept.liabilities, kept.projectionScenarios];
    return { positions, accounts, transactions, others };
  }
  const [portfolio, transactions, ...others] = await Promise.all(
    (
      ["portfolio", "transactions", "wealth_items", "liabilities", "projection_scenarios"] as const
    ).map((key) => storage.load(key)),
  );
  const { positions, accounts } = isRecord(portfolio) ? portfolio : {};
  return { positions, accounts, transactions, others };
}
