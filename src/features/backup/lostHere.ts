/*
 * Works out what a restore would take away from this device, for the user to see before he agrees.
 * The device's documents are overlaid with those that the backup would put in place, and the two
 * states are compared by key, so that only what disappears is listed and a changed amount is not.
 * Nothing is written here. The preview joins this list to the summary of the backup.
 */
import { accountDisplayLabel } from "../../core/accounts/rules";
import { formatNumber } from "../../core/format/numbers";
import { transactionStore } from "../../core/journal/transactionStore";
import type { DataKey } from "../../core/storage/keys";
import { isRecord } from "../../core/storage/storedValues";
import { i18n } from "../../i18n/i18n";
import type { AnyBackup } from "./backupFile";
import { ownDocuments, type ReceivedTransfer, summarizeBackup } from "./backupSummary";
import { documentsOf } from "./restoreBackup";
import { holdingsIn } from "./storedHoldings";

/** What this device has and the backup lacks: a restore would remove it. */
export interface Lost {
  label: string;
  value: string;
}

type Documents = Partial<Record<DataKey, unknown>>;

/** The records of a list by their ids, those of a record by their names. */
function recordsOf(document: unknown): ReadonlyMap<string, Record<string, unknown>> {
  // Ids are compared as strings, so 1 and "1" are one record. Entries that aren't records are
  // dropped below, and of two with the same id the last one stays.
  const records = Array.isArray(document)
    ? document.map((record) => [isRecord(record) ? String(record.id) : "", record] as const)
    : Object.entries(isRecord(document) ? document : {});
  return new Map(records.flatMap(([id, record]) => (isRecord(record) ? [[id, record]] : [])));
}

function missing<One>(own: readonly One[], kept: readonly One[], keyOf: (one: One) => string) {
  const keys = new Set(kept.map(keyOf));
  return own.filter((one) => !keys.has(keyOf(one)));
}

function missingIn(key: DataKey, own: Documents, kept: Documents): Record<string, unknown>[] {
  const keptRecords = recordsOf(kept[key]);
  return [...recordsOf(own[key])]
    .filter(([id]) => !keptRecords.has(id))
    .map(([, record]) => record);
}

const entriesOf = ({ transactions }: Documents) => [
  ...transactionStore.read(transactions).transactions.values(),
];

/** Those that the user has made himself are named, the others counted. */
export async function lostHere(backup: AnyBackup): Promise<Lost[]> {
  const own = await ownDocuments();
  // Starting from the own documents matters: a key that the backup doesn't touch is equal on both
  // sides and loses nothing. A household document that it lacks comes as null, replaces the own
  // one, and all its records count as lost.
  const kept: Documents = { ...own, ...Object.fromEntries(await documentsOf(backup)) };
  const [here, there] = [own, kept].map((documents) => holdingsIn(documents, null));
  if (!here || !there) return [];
  // Taken from the document and not from the derived accounts, which leave out the archived ones.
  const accounts = missing(here.document.accounts, there.document.accounts, ({ id }) => id);
  // The account is part of the key: a ticker held in accounts A and B here, but only in A there,
  // counts as one lost position. The name of the account stands in when there is no id.
  const positions = missing(
    here.positions,
    there.positions,
    ({ compteId, compte, ticker }) => `${compteId ?? compte} ${ticker}`,
  );
  const named = (records: readonly Record<string, unknown>[]) =>
    records.map(({ label }) => String(label)).join(" · ");
  // Zero gives an empty text and not "0", since a row is dropped below when its value is empty.
  const counted = ({ length }: readonly unknown[]) => (length > 0 ? formatNumber(length, 0) : "");
  // The names are the last part of the translation keys used below, so they must change together
  // with the translations.
  const lost: [name: string, value: string][] = [
    ["comptes", accounts.map(accountDisplayLabel).join(" · ")],
    ["positions", counted(positions)],
    ["transactions", counted(missing(entriesOf(own), entriesOf(kept), ({ id }) => id))],
    ["biens", named(missingIn("wealth_items", own, kept))],
    ["credits", named(missingIn("liabilities", own, kept))],
    ["analysesDeep", counted(missingIn("stock_analyses", own, kept))],
    ["externalDocs", counted(missingIn("external_analyses", own, kept))],
  ];
  return lost.flatMap(([name, value]) =>
    value ? [{ label: i18n.t(`parametres.importDialog.stats.${name}`), value }] : [],
  );
}

/** A backup with all that the user is to know before he agrees to it. */
export interface PreviewedTransfer extends ReceivedTransfer {
  lost: readonly Lost[];
}

export const previewTransfer = async (backup: AnyBackup): Promise<PreviewedTransfer> => ({
  backup,
  summary: summarizeBackup(backup),
  lost: await lostHere(backup),
});
