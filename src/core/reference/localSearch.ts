import { foldText } from "../format/text";

/** The rows one of whose synonyms starts with what was typed. */
export function findBySynonym<Row extends { synonyms: readonly string[] }>(
  rows: readonly Row[],
  query: string,
): Row[] {
  const typed = foldText(query);
  if (!typed) return [];
  return rows.filter((row) => row.synonyms.some((synonym) => synonym.startsWith(typed)));
}
