/*
 * Orders the lines of a position table and keeps the chosen column and direction in
 * `localStorage`, one entry per table. Loading never throws and always yields a usable sort, which
 * `sortPositions` then applies to a copy of the lines.
 */
import { compareText } from "../../core/format/text";
import { isRecord } from "../../core/storage/storedValues";
import { gainOfLine, knownFigure, type ValuedPosition } from "../../core/valuation/valuation";

const SORT_KEYS = [
  "nom",
  "secteur",
  "quantite",
  "prixRevient",
  "coursActuel",
  "valeurTotaleEUR",
  "plusValueEUR",
  "plusValuePct",
] as const;
export type PositionSortKey = (typeof SORT_KEYS)[number];

export interface PositionSort {
  key: PositionSortKey;
  dir: "asc" | "desc";
}

const DEFAULT_SORT: PositionSort = { key: "valeurTotaleEUR", dir: "desc" };

const storageKey = (tableId: string) => `kvn:sort:${tableId}`;

/** As the user left this table on this device. */
export function loadTableSort(tableId: string | undefined): PositionSort {
  if (!tableId) return DEFAULT_SORT;
  try {
    // A table without an entry reads as "null", which is no record and so gives the default.
    const stored: unknown = JSON.parse(localStorage.getItem(storageKey(tableId)) ?? "null");
    if (!isRecord(stored)) return DEFAULT_SORT;
    // Only a known key gets through, because `sortPositions` uses it to index the lines.
    const key = SORT_KEYS.find((known) => known === stored.key) ?? DEFAULT_SORT.key;
    return { key, dir: stored.dir === "asc" ? "asc" : "desc" };
  } catch {
    return DEFAULT_SORT;
  }
}

export function saveTableSort(tableId: string | undefined, sort: PositionSort): void {
  if (!tableId) return;
  try {
    localStorage.setItem(storageKey(tableId), JSON.stringify(sort));
  } catch {
    // the table opens with its usual order next time
  }
}

/**
 * Columns that need more than the raw field. Those not listed here are compared by the field
 * itself.
 */
const FIGURES: Partial<Record<PositionSortKey, (line: ValuedPosition) => number | null>> = {
  prixRevient: (line) => knownFigure(line, "prixRevient"),
  coursActuel: (line) => line.variationPct24h ?? null,
  plusValueEUR: gainOfLine,
  plusValuePct: (line) => knownFigure(line, "plusValuePct"),
};

function compareValues(a: unknown, b: unknown): number {
  if (typeof a === "number" && typeof b === "number") return a - b;
  return compareText(String(a ?? ""), String(b ?? ""));
}

/** The price column sorts by the day's change. Lines whose figure isn't known come last either way. */
export function sortPositions(
  positions: readonly ValuedPosition[],
  { key, dir }: PositionSort,
): ValuedPosition[] {
  const direction = dir === "asc" ? 1 : -1;
  const figureOf = FIGURES[key];
  if (!figureOf) return positions.toSorted((a, b) => direction * compareValues(a[key], b[key]));
  return positions.toSorted((a, b) => {
    const [figureA, figureB] = [figureOf(a), figureOf(b)];
    if (figureA === null || figureB === null) {
      // Decided before `direction` comes in: an unknown `a` gives 1 and goes after `b`. Two
      // unknowns give 0 and keep their order.
      return Number(figureA === null) - Number(figureB === null);
    }
    return direction * (figureA - figureB);
  });
}
