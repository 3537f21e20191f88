import { getSectorInfo, type Sector } from "../../../core/reference/sectors";
import { i18n } from "../../../i18n/i18n";
import { stripLeadingEmoji } from "../../positions/SectorPill";
import { type AllocationDimension, MANAGED_FUNDS } from "./allocationMaths";

const ASSET_CLASS_EMOJIS: Readonly<Record<string, string>> = {
  ACTION: "📈",
  ETF: "📊",
  OBLIGATION: "🏛️",
  CRYPTO: "🪙",
  SCPI: "🏢",
  METAL: "🥇",
  [MANAGED_FUNDS]: "💼",
};

/** Classes that other screens name already. */
const TEXTS: Readonly<Record<string, string>> = {
  METAL: "accountType.metaux",
  [MANAGED_FUNDS]: "accountDetail.sections.fondsGeres",
};

export interface BucketLabel {
  emoji: string;
  label: string;
}

export function allocationBucketLabel(
  dimension: AllocationDimension,
  key: string,
  customSectors: readonly Sector[],
): BucketLabel {
  if (dimension === "secteur") {
    const { emoji, label } = getSectorInfo(key, customSectors);
    return { emoji, label: stripLeadingEmoji(label) };
  }
  const emoji = ASSET_CLASS_EMOJIS[key];
  if (!emoji) return { emoji: "📌", label: key };
  return { emoji, label: i18n.t(TEXTS[key] ?? `allocation.classeActif.${key}`) };
}
