import { transactionStore } from "../../core/journal/transactionStore";
import { loadKeptAside } from "../../core/portfolio/demo/keptAside";
import { readPortfolio } from "../../core/portfolio/documents/readDocument";
import { KNOWN_PROVIDER_IDS } from "../../core/settings/aiModels";
import { countUnusable, damageStore } from "../../core/storage/damage";
import { countUnusableIn } from "../../core/storage/keepers";
import type { DataKey } from "../../core/storage/keys";
import { DOCUMENTS, hasItsForm, VAULT_DATA_KEYS } from "../../core/storage/register";
import { storage } from "../../core/storage/storage";
import { isRecord } from "../../core/storage/storedValues";
// Only a loaded store can say which of its records it reads.
import "../../core/wealth/liabilitiesStore";
import "../../core/wealth/wealthStore";
import "../projection/scenariosStore";
import "../reconciliation/reconciliationStore";
import { type AnyBackup, type BackupScope, scopeKeys } from "./backupFile";
import { holdingsIn } from "./storedHoldings";

/** What a backup holds, as the previews and questions show it. */
export interface BackupSummary {
  scope: BackupScope | "legacy-v2";
  version: 2 | 3;
  exported?: string | undefined;
  appVersion?: string | undefined;
  /** As the pages list them, those of the journal included. */
  positions: number;
  transactions: number;
  comptes: number;
  /** Of all open accounts, in EUR. */
  liquidites: number;
  /** Property, savings and what else is owned outside the accounts. */
  biens: number;
  credits: number;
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
  const { positions, accounts } = holdingsIn(documents, null);
  const isPresent = (key: DataKey) => documents[key] !== undefined && documents[key] !== null;
  return {
    positions: positions.length,
    transactions: countEntries(documents.transactions),
    comptes: accounts.length,
    liquidites: accounts.reduce((sum, { liquidites }) => sum + liquidites, 0),
    biens: lengthOf(documents.wealth_items),
    credits: lengthOf(documents.liabilities),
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

/** A security has one analysis per provider; one from before there was a choice stands alone. */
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
  const { portfolio, transactions, ...others } = await ownDocuments();
  const { document, positions, accounts } = holdingsIn({ portfolio, transactions }, null);
  const unreadable = Object.values(document.unreadable);
  const content = [positions, accounts, transactions, ...unreadable, ...Object.values(others)];
  return {
    positionsCount: positions.length,
    accountsCount: accounts.length,
    transactionsCount: countEntries(transactions),
    // What can't be opened is replaced as well.
    hasAnyData: content.some(hasContent) || hasContent(damageStore.getState().unopened),
  };
}

/** The document holds more than entries. */
function countEntries(stored: unknown): number {
  const { transactions, unreadable } = transactionStore.read(stored);
  return transactions.size + unreadable.length;
}

function hasContent(value: unknown): boolean {
  if (Array.isArray(value)) return value.length > 0;
  return isRecord(value) ? Object.values(value).some(hasContent) : Boolean(value);
}

/**
 * What the user made, as far as it can be opened. The demonstration ends before an import, which
 * then replaces what was kept aside.
 */
export async function ownDocuments(): Promise<Partial<Record<DataKey, unknown>>> {
  const kept = (await loadKeptAside().catch(() => null)) as Record<string, unknown> | null;
  const ownDocument = (key: DataKey) => {
    if (kept && key === "portfolio") return kept;
    const { demoPart } = DOCUMENTS[key];
    return kept && demoPart ? kept[demoPart] : storage.load(key).catch(() => null);
  };
  const keys = scopeKeys("portfolio-plus-ai");
  const documents = await Promise.all(keys.map(ownDocument));
  return Object.fromEntries(keys.map((key, index) => [key, documents[index]]));
}
