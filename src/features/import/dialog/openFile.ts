import { dayKey } from "../../../core/format/calendar";
import { messageOf } from "../../../core/format/messageOf";
import { i18n } from "../../../i18n/i18n";
import { genericImporter } from "../generic/genericImporter";
import type { FileOverview, ImportTasks } from "../reader/importTasks";
import type { BrokerImporter, ColumnMapping, WordMeanings } from "../records";
import { findImporter } from "../registry";
import { type FilePart, readParts } from "./fileParts";
import { recallColumnMapping, recallMeanings } from "./mappingMemory";

const TEXTS = "txDialogs.importBroker.error";

/** A file that was read and understood. */
export interface OpenedFile {
  name: string;
  /** "YYYY-MM-DD": when the broker gave it, or somebody changed it since. */
  madeOn: string;
  overview: FileOverview;
  importer: BrokerImporter;
  parts: readonly FilePart[];
  /** Of a table whose columns the user may name. */
  mapping: ColumnMapping;
  isMappingRecalled: boolean;
  /** What the user has said of its words. */
  meanings: WordMeanings | undefined;
  /** The user has named columns himself. */
  isMappedByHand?: boolean;
}

/** Told in its own words; any other failure comes from the reading of the file. */
class Refusal extends Error {}

export function readingFailure(failure: unknown): string {
  if (failure instanceof Refusal) return failure.message;
  const message = messageOf(failure);
  return message ? i18n.t(`${TEXTS}.readFailed`, { message }) : i18n.t(`${TEXTS}.readUnknown`);
}

export async function openFile(reader: ImportTasks, chosen: File): Promise<OpenedFile> {
  const overview = await reader.open(chosen);
  // The user can name the columns of any table, all the more of one that nobody understands.
  const isTable = overview.columns.length > 1;
  const importer = findImporter(overview.importerId) ?? (isTable ? genericImporter : undefined);
  if (!importer) throw new Refusal(i18n.t(`${TEXTS}.unrecognizedFormat`));
  if (overview.rowCount === 0) throw new Refusal(i18n.t(`${TEXTS}.emptyFile`));

  if (importer.hasNoSecurities) {
    const { errors } = await reader.parse();
    throw new Refusal(errors[0]?.reason);
  }

  const { isForAnyBroker } = importer;
  const isGuessed = overview.importerId !== undefined;
  const recalled = isForAnyBroker ? recallColumnMapping(overview.columns) : undefined;
  const meanings = isForAnyBroker ? recallMeanings(overview.columns) : undefined;
  const columnMapping = recalled ?? (isGuessed ? undefined : {});
  const parts = await readParts(reader, overview, { columnMapping, meanings });
  return {
    name: chosen.name,
    // Some phones don't tell it.
    madeOn: dayKey(chosen.lastModified > 0 ? new Date(chosen.lastModified) : new Date()),
    overview,
    importer,
    parts,
    mapping: recalled ?? (isForAnyBroker ? parts[0]?.result.meta?.columnMapping : undefined) ?? {},
    isMappingRecalled: recalled !== undefined,
    meanings,
  };
}
