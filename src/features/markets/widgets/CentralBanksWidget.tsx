import { Landmark, TriangleAlert } from "lucide-react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../../core/format/classNames";
import { formatNumber, formatPercent } from "../../../core/format/numbers";
import type {
  CentralBankRates,
  RatePoint,
  RateSeries,
  YieldRow,
} from "../../../core/market/marketSnapshot";
import { Notice } from "../../../ui/Notice";
import { RichText } from "../../../ui/RichText";
import type { MarketHistoryOf } from "../history/MarketHistoryModal";
import { MarketRow, MarketRowGroup, MarketTable } from "./MarketTable";
import { type FoldProps, MarketWidget } from "./MarketWidget";

interface BankSeries {
  key: string;
  /** Text key. */
  label: string;
  flag: string;
  series: RateSeries;
  hasHistory: boolean;
}

const POLICY_RATES: readonly BankSeries[] = [
  {
    key: "fed",
    label: "marches.banks.rates.fed",
    flag: "🇺🇸",
    series: "fed_funds_upper",
    hasHistory: true,
  },
  {
    key: "ecb",
    label: "marches.banks.rates.ecb",
    flag: "🇪🇺",
    series: "ecb_deposit",
    hasHistory: true,
  },
  {
    key: "boe",
    label: "marches.banks.rates.boe",
    flag: "🇬🇧",
    series: "boe_bank_rate",
    hasHistory: false,
  },
  {
    key: "boj",
    label: "marches.banks.rates.boj",
    flag: "🇯🇵",
    series: "boj_policy",
    hasHistory: true,
  },
  {
    key: "snb",
    label: "marches.banks.rates.snb",
    flag: "🇨🇭",
    series: "snb_policy",
    hasHistory: false,
  },
];

const EURO_YIELDS: readonly BankSeries[] = [
  {
    key: "bund10y",
    label: "marches.banks.yields.bund10y",
    flag: "🇩🇪",
    series: "bund_10y",
    hasHistory: true,
  },
  {
    key: "oat10y",
    label: "marches.banks.yields.oat10y",
    flag: "🇫🇷",
    series: "oat_10y",
    hasHistory: true,
  },
];

interface CentralBanksWidgetProps extends FoldProps {
  centralBanks: CentralBankRates;
  yields: readonly YieldRow[];
}

/** What the central banks ask, and at what rate governments borrow. */
export function CentralBanksWidget({ centralBanks, yields, ...fold }: CentralBanksWidgetProps) {
  const { t } = useTranslation();
  return (
    <MarketWidget
      {...fold}
      Icon={Landmark}
      title={t("marches.banks.title")}
      testId="marches-toggle-banks"
      insight={t("marches.banks.insight")}
    >
      {(openHistory) => {
        const bankRow = (bank: BankSeries, testId: string) => (
          <BankRow
            key={bank.key}
            bank={bank}
            testId={`${testId}-${bank.key}`}
            value={bank.key === "fed" ? fedRange(centralBanks) : percent(pointOf(bank).value)}
            point={pointOf(bank)}
            openHistory={openHistory}
          />
        );
        const pointOf = ({ series }: BankSeries) => centralBanks.data[series];
        return (
          <>
            {centralBanks.static_fallback && (
              <Notice tone="warning">
                <RichText
                  i18nKey="marches.banks.staticFallback"
                  tags={{ 0: (text) => <span className="font-medium">{text}</span> }}
                />
              </Notice>
            )}
            <MarketTable label={t("marches.banks.title")}>
              <MarketRowGroup title={t("marches.banks.centralBanks")}>
                {POLICY_RATES.map((bank) => bankRow(bank, "centralbank-row"))}
              </MarketRowGroup>
              <MarketRowGroup title={t("marches.banks.sovereignYields")}>
                {yields.map(({ id, label, country, price, timestamp, ticker, changePercent }) => (
                  <MarketRow
                    key={id}
                    testId={`yield-row-${id}`}
                    title={t("marches.banks.rowTitle.viewHistory")}
                    emoji={country}
                    name={label}
                    value={percent(price)}
                    valueNote={timestamp?.slice(0, 10)}
                    onOpen={() =>
                      openHistory({
                        type: "yield",
                        symbol: ticker,
                        label,
                        emoji: country,
                        unit: "%",
                        currentPrice: price,
                        changePercent,
                      })
                    }
                  />
                ))}
                {EURO_YIELDS.map((bank) => bankRow(bank, "yield-row"))}
              </MarketRowGroup>
            </MarketTable>
            <Spread yields={yields} />
          </>
        );
      }}
    </MarketWidget>
  );
}

interface BankRowProps {
  bank: BankSeries;
  testId: string;
  value: string;
  point: RatePoint;
  openHistory: (row: MarketHistoryOf) => void;
}

function BankRow({ bank, testId, value, point, openHistory }: BankRowProps) {
  const { t } = useTranslation();
  const label = t(bank.label);
  const isIndicative = point.partial_fallback;
  const canOpen = bank.hasHistory && !isIndicative;
  const otherwise = isIndicative ? "indicativeValue" : "noHistory";
  return (
    <MarketRow
      testId={testId}
      title={t(`marches.banks.rowTitle.${canOpen ? "viewHistory" : otherwise}`)}
      emoji={bank.flag}
      name={label}
      mark={
        isIndicative && (
          <span title={t("marches.banks.partialFallback")} className="text-orange">
            <TriangleAlert aria-label={t("marches.banks.partialFallback")} size={14} />
          </span>
        )
      }
      value={value}
      valueNote={point.date}
      onOpen={
        canOpen
          ? () =>
              openHistory({
                type: "centralbank",
                symbol: bank.series,
                label,
                emoji: bank.flag,
                currentPrice: point.value,
                unit: "%",
              })
          : undefined
      }
    />
  );
}

const percent = (rate: number | null) => formatPercent(rate, false);

/** The Federal Reserve aims at a range. */
function fedRange({ data }: CentralBankRates): string {
  const upper = data.fed_funds_upper.value;
  const lower = data.fed_funds_lower.value;
  if (upper === null || lower === null || lower === upper) return percent(upper);
  return `${formatNumber(lower)} – ${percent(upper)}`;
}

/** Long rates under short ones have often come before a recession. */
function Spread({ yields }: { yields: readonly YieldRow[] }) {
  const { t } = useTranslation();
  const yieldOf = (wanted: string) => yields.find(({ id }) => id === wanted)?.price ?? null;
  const long = yieldOf("us10y");
  const short = yieldOf("us2y");
  if (long === null || short === null) return null;
  const spread = long - short;
  return (
    <p
      className={mergeClassNames(
        "rounded-lg bg-background px-4 py-2 tabular-nums",
        spread < 0 && "bg-loss-tint text-loss",
      )}
    >
      {t("marches.banks.spreadLabel")} {spread > 0 && "+"}
      {formatNumber(spread)} pp {spread < 0 && t("marches.banks.invertedCurve")}
    </p>
  );
}
