import { isRecord } from "../../../core/storage/storedValues";
import type { ColumnMapping, WordMeanings } from "../records";
import { normalizeHeader } from "../toolbox/cells";

const STORAGE_KEY = "kvn.brokerImport.mappingMemory";

/** The order of the columns in the file plays no part. */
function headerSignature(columns: readonly string[]): string {
  return columns.map(normalizeHeader).filter(Boolean).sort().join("|");
}

/** By the headers of the file that each mapping was confirmed for. */
type MappingMemory = Map<string, ColumnMapping>;

function loadMappingMemory(): MappingMemory {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "{}");
    const entries = isRecord(stored) ? Object.entries(stored) : [];
    return new Map(entries.filter((entry): entry is [string, ColumnMapping] => isRecord(entry[1])));
  } catch {
    return new Map();
  }
}

/** The columns that the user confirmed for a file with the same headers, as this one writes them. */
export function recallColumnMapping(columns: readonly string[]): ColumnMapping | undefined {
  const mapping = loadMappingMemory().get(headerSignature(columns)) ?? {};
  const byHeader = new Map(columns.map((column) => [normalizeHeader(column), column]));
  const recalled = Object.entries(mapping).flatMap(([role, known]) => {
    const column = columns.includes(known) ? known : byHeader.get(normalizeHeader(String(known)));
    return column ? [[role, column]] : [];
  });
  return recalled.length > 0 ? Object.fromEntries(recalled) : undefined;
}

export const rememberColumnMapping = (columns: readonly string[], mapping: ColumnMapping) =>
  remember(headerSignature(columns), mapping);

/** Beside the columns of a file: no header is called so. */
const wordsOf = (columns: readonly string[]) => `\n${headerSignature(columns)}`;

export const recallMeanings = (columns: readonly string[]): WordMeanings | undefined =>
  loadMappingMemory().get(wordsOf(columns));

export const rememberMeanings = (columns: readonly string[], meanings: WordMeanings) =>
  remember(wordsOf(columns), meanings);

function remember(signature: string, known: Readonly<Record<string, string>>): void {
  if (!signature || Object.keys(known).length === 0) return;
  const memory = loadMappingMemory().set(signature, known);
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(Object.fromEntries(memory)));
  } catch {
    // Without room the columns are guessed again next time.
  }
}

/** A column never plays two roles. */
export function withRole(mapping: ColumnMapping, role: string, column: string): ColumnMapping {
  const others = Object.entries(mapping).filter(
    ([other, taken]) => other !== role && taken !== column,
  );
  return Object.fromEntries(column ? [...others, [role, column]] : others);
}

/** Whether a history or a list of positions can be read with these columns. */
export function isMappingSufficient(mapping: ColumnMapping): boolean {
  const has = (role: string) => Boolean(mapping[role]);
  if (!has("isin") && !has("ticker")) return false;
  const isHistory = has("date") && ["type", "amount", "debit", "credit"].some(has);
  return isHistory || (has("quantity") && has("cost_basis"));
}
