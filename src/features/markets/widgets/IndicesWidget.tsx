/*
 * Shows the market indices as a foldable card, with one table section per region. Rows without a
 * price are dropped first. The rest are counted for the note beside the title and grouped in the
 * order of REGIONS. MarketWidget owns the history window and hands down the function that opens
 * it, so a row only has to describe itself when it is chosen.
 */
import { ChartCandlestick } from "lucide-react";
import { useTranslation } from "react-i18next";
import { formatNumber } from "../../../core/format/numbers";
import type { IndexRow } from "../../../core/market/marketSnapshot";
import { marketStatusInfo } from "../../positions/MarketStatusBadge";
import { groupsInOrder } from "./groupsInOrder";
import { DayChange, MarketRow, MarketRowGroup, MarketTable } from "./MarketTable";
import { type FoldProps, MarketWidget } from "./MarketWidget";

/** In the order in which they open. */
const REGIONS = ["asia", "europe", "americas"];

/**
 * The fold props go through to MarketWidget untouched. A section exists for the regions named in
 * REGIONS, so a new region needs an entry there and a text under marches.indices.regions.
 */
export function IndicesWidget({ indices, ...fold }: FoldProps & { indices: readonly IndexRow[] }) {
  const { t } = useTranslation();
  // Only null counts as missing, so an index at 0 stays. With prices 5200, null and 0 the note
  // reads (2).
  const rows = indices.filter(({ price }) => price !== null);
  return (
    <MarketWidget
      {...fold}
      Icon={ChartCandlestick}
      title={t("marches.indices.title")}
      note={`(${rows.length})`}
      testId="marches-toggle-indices"
      insight={t("marches.indices.insight")}
    >
      {(openHistory) =>
        rows.length === 0 ? (
          <p className="text-muted">{t("marches.risk.unavailable")}</p>
        ) : (
          <MarketTable label={t("marches.indices.title")}>
            {groupsInOrder(rows, REGIONS, ({ region }) => region).map(({ group, members }) => (
              <MarketRowGroup key={group} title={t(`marches.indices.regions.${group}`)}>
                {members.map(({ id, country, label, price, changePercent, ...row }) => (
                  <MarketRow
                    key={id}
                    testId={`index-row-${id}`}
                    title={t("marches.viewHistory")}
                    emoji={country}
                    name={label}
                    mark={<MarketState state={row.marketState} />}
                    value={formatNumber(price)}
                    end={<DayChange percent={changePercent} />}
                    onOpen={() =>
                      openHistory({
                        type: "index",
                        symbol: row.ticker,
                        label,
                        emoji: country,
                        currentPrice: price,
                        changePercent,
                      })
                    }
                  />
                ))}
              </MarketRowGroup>
            ))}
          </MarketTable>
        )
      }
    </MarketWidget>
  );
}

/**
 * The coloured dot and label behind the name of an index. The label serves twice, as visible text
 * and inside the tooltip.
 */
function MarketState({ state }: { state: string }) {
  const { t } = useTranslation();
  const status = marketStatusInfo(state);
  // A state without a known status shows no mark at all, and the row keeps its name and figures.
  if (!status) return null;
  return (
    <span
      title={t("marches.indices.marketPrefix", { state: status.label })}
      className={`text-xs ${status.color}`}
    >
      ● {status.label}
    </span>
  );
}
