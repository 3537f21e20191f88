import { isDemoActive } from "../../core/portfolio/demo/demoGuards";
import type { DataKey } from "../../core/storage/keys";
import { DOCUMENTS, hasItsForm, VAULT_DATA_KEYS } from "../../core/storage/register";
import { storage } from "../../core/storage/storage";
import { isRecord } from "../../core/storage/storedValues";
import { APP_VERSION } from "../../platform/product";

export type BackupScope = "portfolio" | "portfolio-plus-ai" | "full";

/**
 * The stored documents of its scope, each under its storage key; null for an empty one. Some files
 * leave the empty ones out.
 */
export interface BackupFile extends Partial<Record<DataKey, unknown>> {
  version: 3;
  exported: string;
  appVersion?: string;
  scope: BackupScope;
  /** Made-up data: never restored over real ones. */
  fromDemo?: true;
}

/** A file of the format before, which holds the portfolio alone. */
export interface BackupFileV2 {
  version: 2;
  positions: unknown[];
  liquidites?: unknown;
  apportsNets?: unknown;
  customSectors?: unknown;
  settings?: unknown;
  exported?: string;
}

export type AnyBackup = BackupFile | BackupFileV2;

const keysOf = (scope: BackupScope) =>
  VAULT_DATA_KEYS.filter((key) => DOCUMENTS[key].backup === scope);

const PORTFOLIO_SCOPE_KEYS = keysOf("portfolio");
const AI_SCOPE_KEYS = keysOf("portfolio-plus-ai");
const FULL_SCOPE_EXTRA_KEYS = keysOf("full");

/** Each scope holds what the smaller ones hold. */
const SCOPE_KEYS: Record<BackupScope, readonly DataKey[]> = {
  portfolio: PORTFOLIO_SCOPE_KEYS,
  "portfolio-plus-ai": [...PORTFOLIO_SCOPE_KEYS, ...AI_SCOPE_KEYS],
  full: [...PORTFOLIO_SCOPE_KEYS, ...AI_SCOPE_KEYS, ...FULL_SCOPE_EXTRA_KEYS],
};

export const scopeKeys = (scope: BackupScope): readonly DataKey[] => SCOPE_KEYS[scope];

/** The choices that the settings offer, in their order. */
export const BACKUP_SCOPE_CARDS = [
  {
    scope: "portfolio",
    emoji: "📊",
    titleKey: "backup.scope.portfolio.title",
    descriptionKey: "backup.scope.portfolio.desc",
  },
  {
    scope: "portfolio-plus-ai",
    emoji: "🧠",
    titleKey: "backup.scope.portfolioPlusAi.title",
    descriptionKey: "backup.scope.portfolioPlusAi.desc",
  },
  {
    scope: "full",
    emoji: "💾",
    titleKey: "backup.scope.full.title",
    descriptionKey: "backup.scope.full.desc",
  },
] as const satisfies {
  scope: BackupScope;
  emoji: string;
  titleKey: string;
  descriptionKey: string;
}[];

/** Raises when any document can't be read: a backup with a hole in it is none. */
export async function buildBackup(scope: BackupScope, now = new Date()): Promise<BackupFile> {
  const keys = scopeKeys(scope);
  const documents = await Promise.all(keys.map((key) => storage.load(key)));
  return {
    version: 3,
    exported: now.toISOString(),
    appVersion: APP_VERSION,
    scope,
    ...(isDemoActive() && { fromDemo: true }),
    ...Object.fromEntries(keys.map((key, index) => [key, withoutApiKeys(key, documents[index])])),
  };
}

/** API keys never leave the device. */
function withoutApiKeys(key: DataKey, document: unknown): unknown {
  if (key !== "settings" || !isRecord(document)) return document;
  const { apiKeyAnthropic: _legacyKey, apiKeys: _keys, ...settings } = document;
  return settings;
}

/** Checks what came from outside, a file or another device, and gives it its type. */
export function validateBackup(value: unknown): AnyBackup {
  if (typeof value !== "object" || value === null) {
    throw new Error("Format inattendu — le contenu doit être un objet JSON");
  }
  const { version, positions, exported, scope } = value as Record<string, unknown>;
  if (version === 2) {
    if (!Array.isArray(positions)) throw new Error('Format v2 corrompu — "positions" manquant');
    return value as BackupFileV2;
  }
  if (version !== 3) {
    throw new Error(`Version de backup non supportée : "${version}" (attendu : 2 ou 3)`);
  }
  if (typeof exported !== "string") throw new Error('Format v3 corrompu — "exported" manquant');
  if (typeof scope !== "string" || !Object.hasOwn(SCOPE_KEYS, scope)) {
    throw new Error(`Format v3 corrompu — "scope" invalide : "${scope}"`);
  }
  return value as BackupFile;
}

/**
 * Half a portfolio is none: without its journal it would be joined to the one of this device.
 * Other documents can be left out.
 */
export function requireWholePortfolio(backup: AnyBackup): void {
  if (backup.version === 2) return;
  const damaged = scopeKeys("portfolio").find((key) => !hasItsForm(key, backup[key] ?? null));
  if (damaged) throw new Error(`Format v3 corrompu — "${damaged}" invalide`);
}
