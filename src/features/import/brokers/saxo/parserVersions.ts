/*
 * Finds the Saxo entries of an account that were imported under another version of the rules, and
 * formats a version for display. The version stored on an entry is compared with the current
 * constant for equality, not for age.
 */
import type { Transaction } from "../../../../core/journal/records";
import { i18n } from "../../../../i18n/i18n";

/** Written on every entry that the Saxo importer makes; its date is that of the importer's rules. */
export const SAXO_PARSER_VERSION = "saxo-vrv-2026-05-22";

export interface ObsoleteImports {
  outdatedCount: number;
  /** The most frequent first; entries older than the versions have none. */
  storedVersions: { version: string | null; count: number }[];
  currentVersion: string;
}

export function findObsoleteSaxoImports(
  entries: Iterable<Transaction>,
  accountId: string,
): ObsoleteImports | null {
  const counts = new Map<string | null, number>();
  let outdatedCount = 0;
  for (const entry of entries) {
    const isSaxoImport = entry.source === "broker_import" && entry.id.startsWith("saxo:");
    if (entry.accountId !== accountId || !isSaxoImport) continue;
    if (entry.parserVersion === SAXO_PARSER_VERSION) continue;
    // A missing version is counted under null, so that such entries form one group of their own.
    const version = entry.parserVersion ?? null;
    counts.set(version, (counts.get(version) ?? 0) + 1);
    outdatedCount += 1;
  }
  if (outdatedCount === 0) return null;
  const storedVersions = [...counts]
    .map(([version, count]) => ({ version, count }))
    .sort((a, b) => b.count - a.count);
  return { outdatedCount, storedVersions, currentVersion: SAXO_PARSER_VERSION };
}

export function formatParserVersion(version: string | null | undefined): string {
  if (!version) return i18n.t("parserVersioning.initialVersion");
  // "saxo-vrv-2026-05-22" is shown as "2026-05-22 (vrv)"; a version of another shape leaves the
  // match empty and is shown unchanged.
  const [, tag, date] = /^[a-z]+-([a-z]+)-(\d{4}-\d{2}-\d{2})$/.exec(version) ?? [];
  return date ? `${date} (${tag})` : version;
}
