import { entriesOf, replayJournal } from "../../journal/engine";
import { isSecurityEntry, type SecurityEntry, securityOf } from "../../journal/families";
import { securitiesOfJournal } from "../../journal/journalSecurities";
import { asRead } from "../../journal/reading/told";
import type { JournalEntry, ToldEntry } from "../../journal/records";
import { securityKey } from "../../journal/securityKey";
import { fetchListings } from "../../market/marketData";
import { isinOf, type SecurityName } from "../../reference/securities";
import type { Journal } from "../holdings/readJournal";
import { isListedAs } from "./listedIsins";

/**
 * Who corrects a symbol means the same security, as long as the new one is listed under its ISIN, or
 * nobody knows better.
 */
export async function isinOfCorrected(
  named: SecurityName,
  isin: string | undefined,
): Promise<string | undefined> {
  if (!isin) return undefined;
  const symbols = (await fetchListings([isin])).get(isin) ?? [];
  const isSame = symbols.length === 0 || isListedAs(named, { isin, name: named.name, symbols });
  return isSame ? isin : undefined;
}

/** Other rows may tell the ISIN of the same security. */
function isinInJournal(row: SecurityEntry, journal: Journal): string | undefined {
  const shown = journal.get(row.id);
  if (!shown || !isSecurityEntry(shown)) return undefined;
  const key = securityKey(shown.accountId, shown.ticker);
  return securitiesOfJournal(replayJournal(entriesOf(journal))).get(key)?.isin;
}

/**
 * A broker's row that the user gives another symbol. What tells which security it is stays, unless he has
 * chosen one with an ISIN of its own.
 */
export async function withToldSecurity(
  entry: JournalEntry,
  stored: ToldEntry | undefined,
  readJournal: () => Journal,
): Promise<JournalEntry> {
  if (stored?.source !== "broker_import" || !isSecurityEntry(entry)) return entry;
  const row = asRead(stored) as JournalEntry;
  if (!isSecurityEntry(row) || !("ticker" in stored) || stored.ticker === entry.ticker)
    return entry;
  const { isin: given, ...others } = entry;
  const isin = isinOf(row) ?? isinInJournal(row, readJournal());
  if (given && given !== isin) return entry;
  // Some brokers tell a security by its name alone.
  const { instrumentName = entry.instrumentName } = row;
  if (!isin) return { ...entry, ...(instrumentName && { instrumentName }) };
  const kept = await isinOfCorrected(securityOf(others), isin);
  return kept ? { ...others, isin: kept } : others;
}
