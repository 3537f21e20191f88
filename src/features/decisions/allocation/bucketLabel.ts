/*
 * Turns the key of an allocation part into the emoji and text to show for it. Sector keys are
 * looked up together with the user's own sectors, while asset class keys go through a fixed table
 * of translation keys. The table holds keys and not texts, so the language in force at the time of
 * the call decides.
 */
import { ownValue } from "../../../core/format/ownValue";
import { getSectorInfo, type Sector, stripLeadingEmoji } from "../../../core/reference/sectors";
import { i18n } from "../../../i18n/i18n";
import { type AllocationDimension, MANAGED_FUNDS } from "./allocationMaths";

const ASSET_CLASS_LABELS: Readonly<Record<string, { emoji: string; textKey: string }>> = {
  ACTION: { emoji: "📈", textKey: "allocation.classeActif.ACTION" },
  ETF: { emoji: "📊", textKey: "allocation.classeActif.ETF" },
  OBLIGATION: { emoji: "🏛️", textKey: "allocation.classeActif.OBLIGATION" },
  CRYPTO: { emoji: "🪙", textKey: "allocation.classeActif.CRYPTO" },
  SCPI: { emoji: "🏢", textKey: "allocation.classeActif.SCPI" },
  METAL: { emoji: "🥇", textKey: "accountType.metaux" },
  [MANAGED_FUNDS]: { emoji: "💼", textKey: "accountDetail.sections.fondsGeres" },
};

interface BucketLabel {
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
  // A class that the table lacks keeps its raw key as label, behind a pin.
  const known = ownValue(ASSET_CLASS_LABELS, key);
  return known ? { emoji: known.emoji, label: i18n.t(known.textKey) } : { emoji: "📌", label: key };
}
