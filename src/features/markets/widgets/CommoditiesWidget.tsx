import { Gem } from "lucide-react";
import { useTranslation } from "react-i18next";
import { formatNumber } from "../../../core/format/numbers";
import type { CommodityRow } from "../../../core/market/marketSnapshot";
import { commodityName } from "./commodityName";
import { groupsInOrder } from "./groupsInOrder";
import { DayChange, MarketRow, MarketRowGroup, MarketTable } from "./MarketTable";
import { type FoldProps, MarketWidget } from "./MarketWidget";

const CATEGORIES = ["precious", "industrial", "energy"];

export function CommoditiesWidget({
  commodities,
  ...fold
}: FoldProps & { commodities: readonly CommodityRow[] }) {
  const { t } = useTranslation();
  const rows = commodities.filter(({ price }) => price !== null);
  return (
    <MarketWidget
      {...fold}
      Icon={Gem}
      title={t("marches.commodities.title")}
      note={t("marches.commodities.count", { count: rows.length })}
      testId="marches-toggle-commodities"
      insight={t("marches.commodities.insight")}
    >
      {(openHistory) =>
        rows.length === 0 ? (
          <p className="text-muted">{t("marches.risk.unavailable")}</p>
        ) : (
          <MarketTable label={t("marches.commodities.title")}>
            {groupsInOrder(rows, CATEGORIES, ({ category }) => category).map(
              ({ group, members }) => (
                <MarketRowGroup key={group} title={t(`marches.commodities.categories.${group}`)}>
                  {members.map(({ id, emoji, label, price, changePercent, unit, ticker }) => (
                    <MarketRow
                      key={id}
                      testId={`commodity-row-${id}`}
                      title={t("marches.viewHistory")}
                      emoji={emoji}
                      name={commodityName({ id, label })}
                      value={formatNumber(price)}
                      valueNote={unit}
                      end={<DayChange percent={changePercent} />}
                      onOpen={() =>
                        openHistory({
                          type: "commodity",
                          symbol: ticker,
                          label,
                          emoji,
                          unit,
                          currentPrice: price,
                          changePercent,
                        })
                      }
                    />
                  ))}
                </MarketRowGroup>
              ),
            )}
          </MarketTable>
        )
      }
    </MarketWidget>
  );
}
