import { isDemoActive } from "../../core/portfolio/demo/demoGuards";
import { withRefreshDue } from "../../core/portfolio/documents/quotesCache";
import type { DataKey } from "../../core/storage/keys";
import { hasItsForm } from "../../core/storage/register";
import { storage, type WritePass } from "../../core/storage/storage";
import { isRecord } from "../../core/storage/storedValues";
import { i18n } from "../../i18n/i18n";
import { type AnyBackup, type BackupFile, type BackupFileV2, scopeKeys } from "./backupFile";

interface RestoreResult {
  /** Documents that the backup has brought. */
  sectionsRestored: number;
}

/**
 * Puts the documents of a backup in the place of the device's own, all of them or none.
 * The stores in memory know nothing of it, so the page must reload. Use
 * `restoreWithSafety`, which also asks, keeps a copy and holds other writes back.
 */
export async function restoreBackup(
  backup: AnyBackup,
  pass: Pick<WritePass, "save">,
): Promise<RestoreResult> {
  if (backup.version === 3 && backup.fromDemo && !isDemoActive()) {
    throw new Error(i18n.t("parametres.data.importDemoRefused"));
  }
  const documents = await documentsOf(backup);
  const sectionsRestored = [...documents.values()].filter((document) => document !== null).length;
  // The last known quotes are no reason to keep the rest from coming back.
  const quotes = documents.get("history") ?? (await storage.load("history").catch(() => null));
  await pass.save(new Map([...documents, ["history", withRefreshDue(quotes)]]));
  return { sectionsRestored };
}

/** By their key; null for one that is emptied. What isn't named stays as it is. */
type NewDocuments = Map<DataKey, unknown>;

/**
 * Together they are one household: half of one beside half of another gives wrong figures. So
 * those that a backup doesn't name are emptied.
 */
const HOUSEHOLD_KEYS = [
  "portfolio",
  "transactions",
  "liabilities",
  "wealth_items",
  "reconciliation",
] as const satisfies DataKey[];

const emptyHousehold = (): NewDocuments => new Map(HOUSEHOLD_KEYS.map((key) => [key, null]));

/** What a backup puts in the place of this device's own. */
export const documentsOf = (backup: AnyBackup): Promise<NewDocuments> =>
  backup.version === 2 ? documentsOfV2(backup) : documentsOfV3(backup);

async function documentsOfV3(backup: BackupFile): Promise<NewDocuments> {
  const documents = emptyHousehold();
  for (const key of scopeKeys(backup.scope)) {
    const document = backup[key];
    if (document === undefined || !hasItsForm(key, document)) continue;
    documents.set(key, key === "settings" ? await keepingOwn(document) : document);
  }
  return documents;
}

async function documentsOfV2(backup: BackupFileV2): Promise<NewDocuments> {
  const { positions, liquidites, apportsNets, customSectors, settings } = backup;
  const documents = emptyHousehold();
  documents.set("portfolio", { positions, liquidites, apportsNets, customSectors });
  if (isRecord(settings)) {
    // That version's settings only fill in what this device hasn't set.
    documents.set("settings", { ...(await keepingOwn(settings)), ...(await ownSettings()) });
  }
  return documents;
}

/** These belong to the device and its user, whatever a file says. */
const OWN_SETTINGS = ["apiKeyAnthropic", "apiKeys", "ollamaUrl", "fiscalDisclaimerAck"];

async function keepingOwn(settings: unknown): Promise<Record<string, unknown>> {
  const own = await ownSettings();
  const kept = isRecord(settings) ? { ...settings } : {};
  for (const name of OWN_SETTINGS) {
    if (name in own) kept[name] = own[name];
    else delete kept[name];
  }
  return kept;
}

async function ownSettings(): Promise<Record<string, unknown>> {
  const stored = await storage.load("settings");
  return isRecord(stored) ? stored : {};
}
