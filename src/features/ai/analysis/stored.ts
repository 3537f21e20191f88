import { ownValue } from "../../../core/format/ownValue";
import { isRecord } from "../../../core/settings/storedValues";
import { isKnownProvider } from "../providers";
import type { AnalysisMap, ByProvider, SectorAnalysis, StockAnalysis } from "./records";

/** The provider of analyses made before there was a choice. */
export const FIRST_PROVIDER = "anthropic";

type StoredRecord = Record<string, unknown>;

export function isValidStockAnalysis(record: unknown): boolean {
  if (!isRecord(record)) return false;
  const { verdict, points_cles, risques } = record;
  const hasLists = Array.isArray(points_cles) && Array.isArray(risques);
  return typeof verdict === "string" && verdict !== "" && hasLists;
}

export function isValidSectorAnalysis(record: unknown): boolean {
  if (!isRecord(record)) return false;
  const { analyses, nouvelles_pepites } = record;
  const hasFinds = nouvelles_pepites === undefined || Array.isArray(nouvelles_pepites);
  return Array.isArray(analyses) && hasFinds;
}

interface Migrated<Analysis> {
  map: AnalysisMap<Analysis>;
  /** Records that can't be shown. */
  dropped: number;
}

interface Shape {
  isValid: (record: unknown) => boolean;
  /** Tells an analysis from a map of analyses by provider. */
  marker: string;
  isOldAnalysis: (record: StoredRecord) => boolean;
}

function migrate<Analysis>(stored: unknown, shape: Shape): Migrated<Analysis> {
  const map: AnalysisMap<Analysis> = {};
  let dropped = 0;
  for (const [key, value] of Object.entries(isRecord(stored) ? stored : {})) {
    if (!isRecord(value)) continue;
    const entries = Object.entries(value).filter(([id, entry]) => isKnownProvider(id) && entry);
    const isByProvider = entries.some(([, entry]) => isRecord(entry) && shape.marker in entry);
    const analyses: [string, unknown][] = isByProvider
      ? entries
      : shape.isOldAnalysis(value)
        ? [ownedAnalysis(value)]
        : [];
    const valid = analyses.filter(([, entry]) => shape.isValid(entry));
    dropped += analyses.length - valid.length;
    if (valid.length > 0) map[key] = Object.fromEntries(valid) as ByProvider<Analysis>;
  }
  return { map, dropped };
}

function ownedAnalysis(record: StoredRecord): [string, StoredRecord] {
  const provider = typeof record.provider === "string" ? record.provider : FIRST_PROVIDER;
  return [provider, { ...record, provider }];
}

export function migrateStockAnalyses(stored: unknown): Migrated<StockAnalysis> {
  return migrate(stored, {
    isValid: isValidStockAnalysis,
    marker: "verdict",
    isOldAnalysis: (record) => "verdict" in record,
  });
}

export function migrateSectorAnalyses(stored: unknown): Migrated<SectorAnalysis> {
  return migrate(stored, {
    isValid: isValidSectorAnalysis,
    marker: "analyses",
    isOldAnalysis: (record) => "analyses" in record || "nouvelles_pepites" in record,
  });
}

interface Dated {
  date?: string;
}

export function keepNewestProviders<Analysis extends Dated>(
  byProvider: ByProvider<Analysis>,
  depth: number,
): ByProvider<Analysis> {
  const entries = Object.entries(byProvider);
  if (!Number.isFinite(depth) || depth < 1 || entries.length <= depth) return byProvider;
  return Object.fromEntries(newestFirst(byProvider).slice(0, depth));
}

function newestFirst<Analysis extends Dated>(byProvider: ByProvider<Analysis>) {
  return Object.entries(byProvider).sort(([, a], [, b]) => {
    const [dateA, dateB] = [a.date ?? "", b.date ?? ""];
    return dateA > dateB ? -1 : Number(dateA < dateB);
  });
}

export function newestProviderIds<Analysis extends Dated>(
  byProvider: ByProvider<Analysis>,
  count = 3,
): string[] {
  return newestFirst(byProvider)
    .slice(0, count)
    .map(([providerId]) => providerId);
}

export function latestAnalysisOf<Analysis extends Dated>(
  map: AnalysisMap<Analysis>,
  key: string,
): Analysis | undefined {
  const instant = ({ date }: Analysis) => Date.parse(date ?? "");
  return Object.values(ownValue(map, key) ?? {})
    .filter(Boolean)
    .reduce<Analysis | undefined>(
      (latest, entry) => (latest && !(instant(entry) > instant(latest)) ? latest : entry),
      undefined,
    );
}
