import { isDemoActive } from "../../core/demo/demoGuards";
import { isRecord } from "../../core/settings/storedValues";
import type { DataKey } from "../../core/storage/keys";
import { hasItsForm } from "../../core/storage/register";
import { storage, type WritePass } from "../../core/storage/storage";
import { i18n } from "../../i18n/i18n";
import { type AnyBackup, type BackupFile, type BackupFileV2, scopeKeys } from "./backupFile";

export interface RestoreResult {
  /** Documents written. */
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
  const documents = await (backup.version === 2 ? documentsOfV2(backup) : documentsOf(backup));
  await pass.save(new Map(documents));
  return { sectionsRestored: documents.length };
}

type NewDocument = [key: DataKey, document: unknown];

async function documentsOf(backup: BackupFile): Promise<NewDocument[]> {
  const documents: NewDocument[] = [];
  for (const key of scopeKeys(backup.scope)) {
    const document = backup[key];
    if (document === undefined || document === null || !hasItsForm(key, document)) continue;
    if (key !== "settings") documents.push([key, document]);
    else if (isRecord(document)) documents.push([key, await keepingOwn(document)]);
  }
  return documents;
}

async function documentsOfV2(backup: BackupFileV2): Promise<NewDocument[]> {
  const { positions, liquidites, apportsNets, customSectors, settings } = backup;
  const portfolio: NewDocument = [
    "portfolio",
    { positions, liquidites, apportsNets, customSectors },
  ];
  if (!isRecord(settings)) return [portfolio];
  // That version's settings only fill in what this device hasn't set.
  return [portfolio, ["settings", { ...(await keepingOwn(settings)), ...(await ownSettings()) }]];
}

/** These belong to the device and its user, whatever a file says. */
const OWN_SETTINGS = ["apiKeyAnthropic", "apiKeys", "ollamaUrl", "fiscalDisclaimerAck"];

async function keepingOwn(settings: Record<string, unknown>): Promise<Record<string, unknown>> {
  const own = await ownSettings();
  const kept = { ...settings };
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
