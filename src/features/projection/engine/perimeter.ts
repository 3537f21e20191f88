/*
 * Turns accounts and wealth items into one list of bricks, each with an amount in EUR and a flag
 * that says whether it counts in the projected capital. A brick follows its family's default
 * unless the overrides hold its id; toggling one returns a new overrides object for the next
 * build. The totals split the list by that flag, and the last function turns a total into a
 * starting capital.
 */
import type { Account } from "../../../core/accounts/records";
import type { FxRates } from "../../../core/market/records";
import { convertToEur } from "../../../core/reference/currencies";
import type { WealthItem } from "../../../core/wealth/records";

export const CAPITAL_FAMILIES = [
  "investissement",
  "epargne",
  "compte_courant",
  "immobilier",
  "autre",
] as const;
type CapitalFamily = (typeof CAPITAL_FAMILIES)[number];

/** An account or an asset that may be part of the projected capital. */
export interface CapitalBrick {
  id: string;
  label: string;
  famille: CapitalFamily;
  montantEUR: number;
  inclus: boolean;
  /** The user chose it himself. */
  surcharge: boolean;
}

/** Only the choices that differ from the family's own. */
export type PerimeterOverrides = Readonly<Record<string, boolean>>;

export const DEFAULT_INITIAL_CAPITAL = 100_000;
const MIN_INITIAL_CAPITAL = 1_000;

function familyIncludedByDefault(family: CapitalFamily): boolean {
  return family === "investissement" || family === "epargne";
}

/**
 * A category without an entry here falls to "autre", which is left out of the capital by default.
 */
const FAMILIES: Partial<Record<WealthItem["category"], CapitalFamily>> = {
  checking: "compte_courant",
  savings: "epargne",
  real_estate: "immobilier",
};

function familyOfWealthCategory(category: WealthItem["category"]): CapitalFamily {
  return FAMILIES[category] ?? "autre";
}

interface PerimeterSources {
  accounts: readonly Account[];
  positionsParCompte: ReadonlyMap<string, number>;
  wealthItems: readonly WealthItem[];
  fxRates: FxRates | null;
  overrides?: PerimeterOverrides | undefined;
}

export function buildCapitalBricks(sources: PerimeterSources): CapitalBrick[] {
  const { accounts, positionsParCompte, wealthItems, fxRates, overrides = {} } = sources;
  const choice = (id: string, famille: CapitalFamily) => {
    // A stored false must count as a choice, so the test is for the key and not for its value.
    const surcharge = Object.hasOwn(overrides, id);
    return {
      famille,
      surcharge,
      inclus: surcharge ? overrides[id] === true : familyIncludedByDefault(famille),
    };
  };
  // Both lists look up their ids in the same overrides record, so an id found in both would share
  // one choice.
  return [
    ...accounts
      .filter(({ archivedAt }) => !archivedAt)
      .map(({ id, label, liquidites }) => ({
        id,
        label,
        ...choice(id, "investissement"),
        montantEUR: (positionsParCompte.get(id) ?? 0) + (liquidites || 0),
      })),
    ...wealthItems.map(({ id, label, category, value, devise }) => ({
      id,
      label,
      ...choice(id, familyOfWealthCategory(category)),
      montantEUR: convertToEur(value || 0, devise, fxRates),
    })),
  ];
}

const totalOf = (bricks: readonly CapitalBrick[], isIncluded: boolean) =>
  bricks
    .filter(({ inclus }) => inclus === isIncluded)
    .reduce((total, { montantEUR }) => total + montantEUR, 0);

export const perimeterIncludedTotal = (bricks: readonly CapitalBrick[]) => totalOf(bricks, true);
export const perimeterExcludedTotal = (bricks: readonly CapitalBrick[]) => totalOf(bricks, false);

export function toggleBrickOverride(
  overrides: PerimeterOverrides,
  { id, famille, inclus }: CapitalBrick,
): PerimeterOverrides {
  // The old entry goes first, so a second toggle returns to the default instead of storing it. An
  // included "epargne" brick gets a false entry; toggled again, it loses that entry.
  const { [id]: _, ...others } = overrides;
  return inclus === familyIncludedByDefault(famille) ? { ...others, [id]: !inclus } : others;
}

export function projectionCapitalFromTotal(totalEur: number): number {
  // A total of 400 gives 1,000, while zero, a negative total or NaN gives 100,000.
  return totalEur > 0 ? Math.max(MIN_INITIAL_CAPITAL, totalEur) : DEFAULT_INITIAL_CAPITAL;
}
