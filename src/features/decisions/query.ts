type DecisionsTab = "comparer" | "allocation" | "decouverte";

export interface DecisionsQuery {
  tab: DecisionsTab;
  startsWithFavorites: boolean;
}

/** What a link to the page asks for. "favoris" and "portefeuille" are tabs of older links. */
export function readDecisionsQuery(query: URLSearchParams): DecisionsQuery {
  const tab = query.get("tab");
  return {
    tab: tab === "allocation" || tab === "decouverte" ? tab : "comparer",
    startsWithFavorites: tab === "favoris" || query.get("favoris") === "only",
  };
}
