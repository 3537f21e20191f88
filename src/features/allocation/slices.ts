/*
 * Adds up the EUR values of positions into chart slices, by security name or by sector. A ticker
 * that is known as a metal gets a prefixed key, so each such metal has a slice apart from the
 * sectors; sectorOfKey takes the prefix off again to find its label and colour.
 */
import { getMetalSectorInfo } from "../../core/reference/metals";
import { getSectorInfo, type Sector, UNCATEGORIZED_SECTOR_ID } from "../../core/reference/sectors";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { chartColor } from "../../ui/charts/SizedChart";

export interface AllocationSlice {
  /** A sector's id, "metal:" and a metal's ticker, or a name. */
  key: string;
  label: string;
  /** In EUR. */
  value: number;
  color: string;
}

const METAL_PREFIX = "metal:";

export function sectorKeyOf({ ticker, secteur }: Pick<ValuedPosition, "ticker" | "secteur">) {
  return getMetalSectorInfo(ticker)
    ? `${METAL_PREFIX}${ticker}`
    : secteur || UNCATEGORIZED_SECTOR_ID;
}

export function isMetalKey(key: string): boolean {
  return key.startsWith(METAL_PREFIX);
}

export function sectorOfKey(key: string, customSectors: readonly Sector[]): Sector {
  const metal = isMetalKey(key) && getMetalSectorInfo(key.slice(METAL_PREFIX.length));
  return metal || getSectorInfo(key, customSectors);
}

/** Largest first. */
export function allocationSlices(
  positions: readonly ValuedPosition[],
  groupBy: "ticker" | "secteur",
  customSectors: readonly Sector[],
): AllocationSlice[] {
  const values = new Map<string, number>();
  for (const line of positions) {
    const key = groupBy === "secteur" ? sectorKeyOf(line) : line.nom;
    // Lines with the same key add up: 100 and 50 EUR make one slice of 150.
    values.set(key, (values.get(key) ?? 0) + line.valeurTotaleEUR);
  }
  // The index is taken before the sort, so a fallback colour follows the order in which keys first
  // appear, not the size.
  const slices = [...values].map(([key, value], index): AllocationSlice => {
    if (groupBy === "ticker") return { key, label: key, value, color: chartColor(index) };
    const { label, color } = sectorOfKey(key, customSectors);
    return { key, label, value, color: color ?? chartColor(index) };
  });
  return slices.sort((a, b) => b.value - a.value);
}
