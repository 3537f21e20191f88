import { getSectorInfo, type Sector } from "../../../core/reference/sectors";
import { i18n } from "../../../i18n/i18n";
import { stripLeadingEmoji } from "../../positions/SectorPill";
import type { AllocationDimension } from "./allocationMaths";

const ASSET_CLASS_EMOJIS: Readonly<Record<string, string>> = {
  ACTION: "📈",
  ETF: "📊",
  OBLIGATION: "🏛️",
  CRYPTO: "🪙",
  SCPI: "🏢",
  METAL: "🥇",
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
  const text = key === "METAL" ? "accountType.metaux" : `allocation.classeActif.${key}`;
  return { emoji, label: i18n.t(text) };
}
