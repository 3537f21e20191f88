/*
 * Shows the volatility index and the crypto assets as two sections of one market table. Rows
 * without a price are dropped before the split, so a section without figures disappears. Both
 * sections build their rows with the same helper, whose type argument decides the number format,
 * the zone badge and the unit of the history.
 */
import { Activity } from "lucide-react";
import { useTranslation } from "react-i18next";
import { formatNumber } from "../../../core/format/numbers";
import type { RiskRow } from "../../../core/market/marketSnapshot";
import { Badge, type BadgeVariant } from "../../../ui/Badge";
import { DayChange, MarketRow, MarketRowGroup, MarketTable } from "./MarketTable";
import { type FoldProps, MarketWidget } from "./MarketWidget";
import { classifyVix, type VixZone } from "./vix";

/**
 * Being a Record over VixZone, it fails to type-check when a zone is added without a tone.
 */
const ZONE_TONES: Record<VixZone, BadgeVariant> = {
  calm: "green",
  normal: "gray",
  stress: "yellow",
  panic: "red",
};

/** How much risk the markets take: their own volatility, and the crypto assets. */
export function RiskIndicatorsWidget({ risk, ...fold }: FoldProps & { risk: readonly RiskRow[] }) {
  const { t } = useTranslation();
  const rows = risk.filter(({ price }) => price !== null);
  // Searched among the priced rows, so an index without a price hides its section and heading too.
  // The first match wins.
  const vix = rows.find(({ kind }) => kind === "vix");
  const cryptos = rows.filter(({ kind }) => kind === "crypto");
  return (
    <MarketWidget
      {...fold}
      Icon={Activity}
      title={t("marches.risk.title")}
      note={t("marches.risk.subtitle")}
      testId="marches-risk-toggle"
      insight={t("marches.risk.insight")}
    >
      {(openHistory) => {
        // Replaces the whole table, so no empty table with a label is left behind.
        if (rows.length === 0) {
          return <p className="text-muted">{t("marches.risk.unavailable")}</p>;
        }
        // The type is passed in because the history distinguishes index and crypto, not the kinds
        // of the row. It also keeps the unit in step with the value: points for the index, dollars
        // for a crypto asset.
        const rowOf = (row: RiskRow, type: "index" | "crypto") => (
          <MarketRow
            key={row.id}
            testId={`risk-row-${row.id}`}
            title={t("marches.viewHistory")}
            emoji={row.emoji}
            name={row.label}
            mark={type === "index" && <VixZoneBadge level={row.price} />}
            value={type === "index" ? formatNumber(row.price) : dollars(row.price)}
            end={<DayChange percent={row.changePercent} />}
            onOpen={() =>
              openHistory({
                type,
                symbol: row.ticker,
                label: row.label,
                emoji: row.emoji,
                currentPrice: row.price,
                changePercent: row.changePercent,
                unit: type === "index" ? "pts" : "$",
              })
            }
          />
        );
        return (
          <MarketTable label={t("marches.risk.title")}>
            {vix && (
              <MarketRowGroup title={t("marches.risk.fearIndex")}>
                {rowOf(vix, "index")}
              </MarketRowGroup>
            )}
            {cryptos.length > 0 && (
              <MarketRowGroup title={t("marches.risk.cryptoAppetite")}>
                {cryptos.map((row) => rowOf(row, "crypto"))}
              </MarketRowGroup>
            )}
          </MarketTable>
        );
      }}
    </MarketWidget>
  );
}

/**
 * From 100 up the cents are dropped, below it two decimals stay: 99.5 asks formatNumber for 2
 * decimals, 100 for 0. The null check must come before the comparison, as the type allows a
 * missing price.
 */
function dollars(price: number | null): string {
  return `$${formatNumber(price, price !== null && price >= 100 ? 0 : 2)}`;
}

/**
 * A level of 20 is no longer below 20 and reads as stress, hence yellow; 30 is still stress, 30.1
 * is panic and red. Without a zone there is no badge.
 */
function VixZoneBadge({ level }: { level: number | null }) {
  const { t } = useTranslation();
  const zone = classifyVix(level);
  if (!zone) return null;
  return (
    <Badge variant={ZONE_TONES[zone]} title={t(`marches.risk.vixZone.${zone}.hint`)}>
      {t(`marches.risk.vixZone.${zone}.label`)}
    </Badge>
  );
}
