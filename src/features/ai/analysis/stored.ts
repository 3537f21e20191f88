/*
 * Turns stored documents into maps from key to provider to analysis, and back. Reading accepts
 * entries by provider as well as a single older analysis, and sets aside what fails validation;
 * withUnreadable puts those pieces back when the document is written. The other functions order
 * analyses by date, to trim a provider map, to list its providers or to find the latest analysis
 * of a key.
 */
import { ownValue } from "../../../core/format/ownValue";
import { isRecord } from "../../../core/storage/storedValues";
import { isKnownProvider } from "../providers";
import type { AnalysisMap, ByProvider, SectorAnalysis, StockAnalysis } from "./records";

/** The provider of analyses made before there was a choice. */
export const FIRST_PROVIDER = "anthropic";

type StoredRecord = Record<string, unknown>;

/**
 * Checks the minimum only: a verdict that isn't empty and two lists. Neither the wording of the
 * verdict nor the items of the lists are looked at.
 */
export function isValidStockAnalysis(record: unknown): boolean {
  if (!isRecord(record)) return false;
  const { verdict, points_cles, risques } = record;
  const hasLists = Array.isArray(points_cles) && Array.isArray(risques);
  return typeof verdict === "string" && verdict !== "" && hasLists;
}

export function isValidSectorAnalysis(record: unknown): boolean {
  if (!isRecord(record)) return false;
  const { analyses, nouvelles_pepites } = record;
  // The finds may be absent, but null or an object in their place makes the record invalid.
  const hasFinds = nouvelles_pepites === undefined || Array.isArray(nouvelles_pepites);
  return Array.isArray(analyses) && hasFinds;
}

/** Stays in its document: the version that wrote it can read it. */
export interface UnreadableAnalysis {
  key: string;
  /** None when nothing under the key could be read. */
  provider?: string;
  stored: unknown;
}

interface Migrated<Analysis> {
  map: AnalysisMap<Analysis>;
  unreadable: UnreadableAnalysis[];
}

interface Shape {
  isValid: (record: unknown) => boolean;
  /** Tells an analysis from a map of analyses by provider. */
  marker: string;
  isOldAnalysis: (record: StoredRecord) => boolean;
}

function migrate<Analysis>(stored: unknown, shape: Shape): Migrated<Analysis> {
  const map: AnalysisMap<Analysis> = {};
  const unreadable: UnreadableAnalysis[] = [];
  for (const [key, value] of Object.entries(isRecord(stored) ? stored : {})) {
    const entries = Object.entries(isRecord(value) ? value : {}).filter(
      ([id, entry]) => isKnownProvider(id) && entry,
    );
    // One entry with the marker is enough to read the value as a map by provider; its other
    // entries are then judged one by one. Without any, the value must pass as an old analysis or
    // it is set aside whole.
    const isByProvider = entries.some(([, entry]) => isRecord(entry) && shape.marker in entry);
    const analyses: [string, unknown][] = isByProvider
      ? entries
      : isRecord(value) && shape.isOldAnalysis(value)
        ? [ownedAnalysis(value)]
        : [];
    if (analyses.length === 0) unreadable.push({ key, stored: value });
    const valid = analyses.filter(([, entry]) => shape.isValid(entry));
    for (const [provider, entry] of analyses) {
      if (!shape.isValid(entry)) unreadable.push({ key, provider, stored: entry });
    }
    // A key enters the map only with at least one valid analysis, so no provider map is empty.
    if (valid.length > 0) map[key] = Object.fromEntries(valid) as ByProvider<Analysis>;
  }
  return { map, unreadable };
}

/** As the document is written: a newer analysis takes the place of one that couldn't be read. */
export function withUnreadable<Analysis>(
  map: AnalysisMap<Analysis>,
  unreadable: readonly UnreadableAnalysis[],
): Record<string, unknown> {
  const document: Record<string, unknown> = { ...map };
  for (const { key, provider, stored } of unreadable) {
    const known = document[key];
    // Without a provider, the stored value only fills a key that is still free. With one, the
    // known analyses are spread last, so a new result of the same provider replaces the unreadable
    // one and those of other providers stay beside it.
    if (provider === undefined) document[key] = known ?? stored;
    else document[key] = { [provider]: stored, ...(isRecord(known) && known) };
  }
  return document;
}

/**
 * The provider is written into the record too, so that the field agrees with the key it is filed
 * under.
 */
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
    // A record with finds but no analyses counts as old yet fails validation, so it is set aside
    // under its provider.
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
  // A depth below 1 or not finite means no limit. The same object comes back when nothing is cut.
  if (!Number.isFinite(depth) || depth < 1 || entries.length <= depth) return byProvider;
  return Object.fromEntries(newestFirst(byProvider).slice(0, depth));
}

/**
 * Dates are compared as text, which gives the order in time for ISO dates of one format. A missing
 * date counts as "" and comes last.
 */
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
  // A missing date gives NaN, and comparisons with NaN are false, so such an entry never replaces
  // one already held. On equal dates the first stays.
  const instant = ({ date }: Analysis) => Date.parse(date ?? "");
  return Object.values(ownValue(map, key) ?? {})
    .filter(Boolean)
    .reduce<Analysis | undefined>(
      (latest, entry) => (latest && !(instant(entry) > instant(latest)) ? latest : entry),
      undefined,
    );
}
