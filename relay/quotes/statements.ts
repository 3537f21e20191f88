import type { FinancialStatements } from "../../src/core/market/records";

/** What one source has of a company. */
export type PublishedStatements = Omit<FinancialStatements, "sourcesDisponibles">;

const depthOf = ({ resultat, bilan, tresorerie }: PublishedStatements) =>
  Math.max(resultat.length, bilan.length, tresorerie.length);

/**
 * Those of the source that was asked for, else of the one that reaches furthest back. Figures of
 * two sources never stand side by side: each names its items in its own way.
 */
export function chooseStatements(
  published: readonly PublishedStatements[],
  asked: string | null,
): FinancialStatements | null {
  const telling = published.filter((statements) => depthOf(statements) > 0);
  const [deepest] = telling.toSorted((a, b) => depthOf(b) - depthOf(a));
  const chosen = telling.find(({ source }) => source === asked) ?? deepest ?? published[0];
  return chosen ? { ...chosen, sourcesDisponibles: telling.map(({ source }) => source) } : null;
}
