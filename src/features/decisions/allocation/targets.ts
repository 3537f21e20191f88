import { parseAmount } from "../../../core/format/parseAmount";
import type { TargetAllocation } from "../../../core/settings/records";
import type { AllocationDimension, AllocationRow, AllocationTargets } from "./allocationMaths";

/** What is typed for each part of a dimension. */
export type TargetTexts = Readonly<Record<string, string>>;

/** The parts that exist, then those that were only aimed at. */
export function editedKeys(rows: readonly AllocationRow[], targets: AllocationTargets): string[] {
  return [...new Set([...rows.map(({ key }) => key), ...Object.keys(targets)])];
}

/** Percentages from 0 to 100; any other text sets no target. */
export function readTargets(texts: TargetTexts): AllocationTargets {
  const read = Object.entries(texts).flatMap(([key, text]) => {
    const pct = parseAmount(text);
    return pct !== null && pct >= 0 && pct <= 100 ? [[key, pct] as const] : [];
  });
  return Object.fromEntries(read);
}

export function sumOfTargets(texts: TargetTexts): number {
  return Object.values(texts).reduce((sum, text) => sum + (parseAmount(text) ?? 0), 0);
}

/** Nothing is left of a dimension without targets, nor of a setting without dimensions. */
export function withTargets(
  current: TargetAllocation | undefined,
  dimension: AllocationDimension,
  targets: AllocationTargets,
): TargetAllocation | undefined {
  const { [dimension]: _, ...others } = current ?? {};
  const next = Object.keys(targets).length > 0 ? { ...others, [dimension]: targets } : others;
  return Object.keys(next).length > 0 ? next : undefined;
}
