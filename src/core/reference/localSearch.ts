/** Lower case without accents: "Étain " is "etain". */
function normalizeQuery(text: string): string {
  return text
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .toLowerCase()
    .trim();
}

/** The rows one of whose synonyms starts with what was typed. */
export function findBySynonym<Row extends { synonyms: readonly string[] }>(
  rows: readonly Row[],
  query: string,
): Row[] {
  const typed = normalizeQuery(query);
  if (!typed) return [];
  return rows.filter((row) => row.synonyms.some((synonym) => synonym.startsWith(typed)));
}
