import type { CommodityRow } from "../../../core/market/marketSnapshot";
import { i18n } from "../../../i18n/i18n";

/** The relay's own name where the catalogue has none. */
export function commodityName({ id, label }: Pick<CommodityRow, "id" | "label">): string {
  return i18n.t(`marches.commodities.items.${id}`, { defaultValue: label });
}
