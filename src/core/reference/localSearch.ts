import { foldText } from "../format/text";

/** A security that a search offers, ours or the market's. */
export interface SearchResult {
  ticker: string;
  nom: string;
  exchange: string | null;
  type: string | null;
  industry: string | null;
  sector?: string;
  isin?: string;
  /** Only of what is held already: nothing more needs to be asked about it. */
  devise?: string;
  isListed?: boolean;
  /** The coin or bar in which the holding is kept. */
  metalPreset?: string;
}

/** The rows one of whose synonyms starts with what was typed. */
export function findBySynonym<Row extends { synonyms: readonly string[] }>(
  rows: readonly Row[],
  query: string,
): Row[] {
  const typed = foldText(query);
  if (!typed) return [];
  return rows.filter((row) => row.synonyms.some((synonym) => synonym.startsWith(typed)));
}
