import type { Titulaire } from "../accounts/records";
import { itemOwnerId, titulaireDisplayName } from "../accounts/rules";
import type { LiabilityType, WealthCategory } from "./records";

/** In the order of every list of categories. */
export const WEALTH_CATEGORIES: readonly WealthCategory[] = [
  "real_estate",
  "savings",
  "checking",
  "other",
];

export const LIABILITY_TYPES: readonly LiabilityType[] = [
  "mortgage",
  "consumer",
  "auto",
  "student",
  "other",
];

/** Reconciled month by month. */
export function isCashCategory(category: WealthCategory): boolean {
  return category === "checking" || category === "savings";
}

export function isOtherAssetCategory(category: WealthCategory): boolean {
  return category === "real_estate" || category === "other";
}

/** Says whose it is as soon as there is more than one holder. */
export function labelWithOwner(
  record: { label: string; ownerId?: string | undefined },
  titulaires: readonly Titulaire[],
): string {
  if (titulaires.length < 2) return record.label;
  const ownerId = itemOwnerId(record, titulaires);
  const owner = titulaires.find((titulaire) => titulaire.id === ownerId);
  return owner ? `${record.label} (${titulaireDisplayName(owner)})` : record.label;
}
