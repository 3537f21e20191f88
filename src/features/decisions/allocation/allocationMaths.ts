import { ownValue } from "../../../core/format/ownValue";
import { UNCATEGORIZED_SECTOR_ID } from "../../../core/reference/sectors";
import { isIsin, isManualTicker } from "../../../core/reference/tickerKinds";
import type { TargetAllocation } from "../../../core/settings/records";
import type { ValuedPosition } from "../../../core/valuation/valuation";

export type AllocationDimension = keyof TargetAllocation;
export type AllocationTargets = Readonly<Record<string, number>>;

/** In points: a part this close to its target is where it should be. */
const ALLOCATION_TOLERANCE_PCT = 5;

type Valued = Pick<
  ValuedPosition,
  "ticker" | "type" | "secteur" | "valeurTotaleEUR" | "valorisationManuelle" | "marketKind"
>;

/** The class of managed funds and whatever else is neither quoted nor told by its sector. */
export const MANAGED_FUNDS = "FONDS";

const CLASS_OF_FUND: Readonly<Record<string, string>> = {
  fonds_actions: "ACTION",
  fonds_obligations: "OBLIGATION",
  fonds_euro: "OBLIGATION",
  immobilier_scpi: "SCPI",
};

/**
 * A holding that the user values himself is stored as a share, also when it is a fund in euros.
 * An ISIN tells nothing: brokers' files name shares by it too.
 */
function isManagedFund({ ticker, marketKind, valorisationManuelle }: Valued): boolean {
  if (marketKind) return marketKind === "MUTUALFUND";
  return isManualTicker(ticker) || (isIsin(ticker) && valorisationManuelle === true);
}

function assetClassOf(line: Valued): string {
  const { type, secteur } = line;
  if (type !== "ACTION" || !isManagedFund(line)) return type || "ACTION";
  return ownValue(CLASS_OF_FUND, secteur ?? "") ?? MANAGED_FUNDS;
}

export function isCounted({ valeurTotaleEUR }: Pick<ValuedPosition, "valeurTotaleEUR">): boolean {
  return Number.isFinite(valeurTotaleEUR) && valeurTotaleEUR > 0;
}

export function totalValue(positions: readonly Pick<ValuedPosition, "valeurTotaleEUR">[]): number {
  return positions.filter(isCounted).reduce((sum, line) => sum + line.valeurTotaleEUR, 0);
}

function allocationKeyOf(line: Valued, dimension: AllocationDimension): string {
  return dimension === "classeActif" ? assetClassOf(line) : line.secteur || UNCATEGORIZED_SECTOR_ID;
}

export interface AllocationRow {
  key: string;
  valueEUR: number;
  /** Of the whole, 0 to 100. */
  pct: number;
}

/** How the value is spread, largest part first. */
export function computeAllocation(
  positions: readonly Valued[],
  dimension: AllocationDimension,
): AllocationRow[] {
  const values = new Map<string, number>();
  for (const line of positions.filter(isCounted)) {
    const key = allocationKeyOf(line, dimension);
    values.set(key, (values.get(key) ?? 0) + line.valeurTotaleEUR);
  }
  const total = totalValue(positions);
  return [...values]
    .map(([key, valueEUR]) => ({ key, valueEUR, pct: (valueEUR / total) * 100 }))
    .sort((a, b) => b.valueEUR - a.valueEUR);
}

export type AllocationStatus = "on-target" | "over" | "under";

export interface AllocationGap {
  key: string;
  currentPct: number;
  targetPct: number;
  /** Current minus target, in points. */
  deltaPct: number;
  deltaEUR: number;
  status: AllocationStatus;
}

/** The furthest from its target first. A part that was given none should not be there at all. */
export function compareToTarget(
  rows: readonly AllocationRow[],
  targets: AllocationTargets,
  totalEUR: number,
  tolerance = ALLOCATION_TOLERANCE_PCT,
): AllocationGap[] {
  const current = new Map(rows.map(({ key, pct }) => [key, pct]));
  const keys = new Set([...current.keys(), ...Object.keys(targets)]);
  return [...keys]
    .map((key): AllocationGap => {
      const currentPct = current.get(key) ?? 0;
      const targetPct = targets[key] ?? 0;
      const deltaPct = currentPct - targetPct;
      const isClose = Math.abs(deltaPct) <= tolerance;
      const status = isClose ? "on-target" : deltaPct > 0 ? "over" : "under";
      return {
        key,
        currentPct,
        targetPct,
        deltaPct,
        deltaEUR: (deltaPct / 100) * totalEUR,
        status,
      };
    })
    .sort((a, b) => Math.abs(b.deltaPct) - Math.abs(a.deltaPct));
}
