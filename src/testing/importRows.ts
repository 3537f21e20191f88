import { type ImportOutcome, importingIntoJournal } from "../core/portfolio/entering/importingRows";
import { changeTogether } from "../core/storage/changeTogether";

/** Brings rows into an account as the import of a file does. */
export async function importIntoJournal(
  ...rows: Parameters<typeof importingIntoJournal>
): Promise<ImportOutcome> {
  const importing = await importingIntoJournal(...rows);
  await changeTogether([importing]);
  return importing.answer();
}
