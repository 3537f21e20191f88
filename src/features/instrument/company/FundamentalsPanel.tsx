/*
 * Lays out a company's key figures in three blocks: balance sheet, profitability and growth. The
 * exported panel settles the currency once and hands the same record to each block, which turns it
 * into rows of label, value, colour, badge and hint. The blocks treat gaps differently: the
 * balance sheet keeps its rows and prints a dash, while profitability and growth leave out what is
 * unknown and vanish when nothing remains. Amounts and ratios are formatted by shared helpers, so
 * a block mainly decides what counts as missing or bad.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../../core/format/classNames";
import { formatNumber, formatPercent } from "../../../core/format/numbers";
import type { Fundamentals } from "../../../core/market/fundamentals";
import { Badge } from "../../../ui/Badge";
import { trendColor } from "../../../ui/trend";
import { debtCoverageBucket } from "../../scoring/coverageBadges";
import {
  coverageText,
  debtPaybackBadge,
  type FigureBadge,
  formatCompactAmount,
  fractionText,
  profitMarginBadge,
  yearlyGrowth,
} from "./figures";

const TEXTS = "positionDetail.fundamentals";

interface FundamentalsPanelProps {
  fundamentals: Fundamentals;
  /** The line's, for a record that names none. */
  positionDevise: string;
  isJunior: boolean;
}

/** What a company owns and owes, what it earns, and how that has grown. */
export function FundamentalsPanel({
  fundamentals,
  positionDevise,
  isJunior,
}: FundamentalsPanelProps) {
  // Just names the currency the amounts are in: nothing is converted here.
  const currency = fundamentals.accountsCurrency ?? positionDevise;
  return (
    <div className="space-y-6">
      <BalanceSheet fundamentals={fundamentals} currency={currency} isJunior={isJunior} />
      <Profitability fundamentals={fundamentals} />
      <GrowthSection fundamentals={fundamentals} currency={currency} />
    </div>
  );
}

interface RowProps {
  /**
   * Serves as the React key as well, so two rows of a block can't share a label.
   */
  label: string;
  value: ReactNode;
  color?: string | undefined;
  badge?: FigureBadge | undefined;
  /**
   * `false` is allowed so that a row can write a condition, `&&` and the text.
   */
  hint?: string | false | undefined;
}

/**
 * The dash replaces null and undefined but not 0 or an empty string, so a caller that wants a dash
 * for those has to put it in itself. The hint takes the full width and so wraps below the value.
 */
function FundamentalRow({ label, value, color, badge, hint }: RowProps) {
  return (
    <div className="flex flex-wrap items-baseline justify-between gap-x-4 gap-y-1 border-b border-border py-2">
      <dt className="text-muted">{label}</dt>
      <dd className={mergeClassNames("ml-auto font-medium tabular-nums", color)}>
        {badge && (
          <Badge variant={badge.isBad ? "red" : "gray"} className="mr-2">
            {badge.text}
          </Badge>
        )}
        {value ?? "—"}
      </dd>
      {hint && <dd className="w-full text-right text-xs text-muted">{hint}</dd>}
    </div>
  );
}

interface BlockProps {
  title: ReactNode;
  children: ReactNode;
}

function Block({ title, children }: BlockProps) {
  return (
    <section>
      <h4 className="mb-1 font-semibold">{title}</h4>
      {children}
    </section>
  );
}

interface BalanceSheetProps {
  fundamentals: Fundamentals;
  currency: string;
  isJunior: boolean;
}

function BalanceSheet({ fundamentals, currency, isJunior }: BalanceSheetProps) {
  const { t } = useTranslation();
  const { totalCash, totalDebt, ebitda, debtPaybackYears } = fundamentals;
  // One bucket feeds both the badge of the ratio's row and the hint under the list, so they come
  // and go together.
  const coverage = debtCoverageBucket(totalCash, totalDebt, isJunior);
  // An unknown debt counts as none here, which keeps the "can't be computed" hint away when there
  // is no debt to speak of.
  const isInDebt = (totalDebt ?? 0) > 0;
  // Null and 0 fall through `&&`; the row then uses `||` to print a dash for either, as `??` would
  // let the 0 through. `count` is there for the choice of the plural form, `years` for the printed
  // number.
  const payback =
    debtPaybackYears &&
    t(`${TEXTS}.debtPaybackValue`, {
      count: debtPaybackYears,
      years: formatNumber(debtPaybackYears, 1),
    });
  // An EBITDA of exactly 0 is coloured and explained like a loss, whereas an unknown one gets
  // neither colour nor hint. The payback hint needs unknown years together with a debt: years null
  // and debt 500 show it, years null and debt 0 don't.
  const rows: (RowProps | null)[] = [
    {
      label: t(`${TEXTS}.cash`),
      value: formatCompactAmount(totalCash, currency),
    },
    {
      label: t(`${TEXTS}.totalDebt`),
      value: formatCompactAmount(totalDebt, currency),
    },
    {
      label: t(`${TEXTS}.cashDebtRatio`),
      value: coverageText(totalCash, totalDebt),
      badge: coverage ? { text: coverage.label } : undefined,
    },
    {
      label: "EBITDA",
      value: formatCompactAmount(ebitda, currency),
      color: ebitda !== null && ebitda <= 0 ? "text-loss" : undefined,
      hint: ebitda !== null && ebitda <= 0 && t(`${TEXTS}.ebitdaNegativeHint`),
    },
    {
      label: t(`${TEXTS}.debtPayback`),
      value: payback || "—",
      badge: debtPaybackBadge(debtPaybackYears, totalDebt),
      hint: debtPaybackYears === null && isInDebt && t(`${TEXTS}.debtPaybackUncomputable`),
    },
    // The service gives it in percent.
    { label: "Debt / Equity", value: formatPercent(fundamentals.debtToEquity, false, 0) },
    { label: "Current ratio", value: formatNumber(fundamentals.currentRatio) },
  ];
  return (
    <Block title={t(`${TEXTS}.balanceSheet`)}>
      <dl>{rows.map((row) => row && <FundamentalRow key={row.label} {...row} />)}</dl>
      {coverage && <p className="mt-2 text-xs text-muted">{coverage.hint}</p>}
    </Block>
  );
}

function Profitability({ fundamentals }: { fundamentals: Fundamentals }) {
  const { t } = useTranslation();
  const { profitMargins, operatingMargins, returnOnEquity, dividendYield } = fundamentals;
  // An unknown margin counts as 0 and stays uncoloured; -0.03 is shown as a loss.
  const colorOf = (margin: number | null) => ((margin ?? 0) < 0 ? "text-loss" : undefined);
  // `isKnown` has its own rule per row: a margin of 0 is a result and stays, but a dividend yield
  // of 0 is treated like a missing one and its row is left out.
  const rows: (RowProps & { isKnown: boolean })[] = [
    {
      label: t(`${TEXTS}.profitMargin`),
      value: fractionText(profitMargins),
      color: colorOf(profitMargins),
      badge: profitMargins === null ? undefined : profitMarginBadge(profitMargins),
      isKnown: profitMargins !== null,
    },
    {
      label: t(`${TEXTS}.operatingMargin`),
      value: fractionText(operatingMargins),
      color: colorOf(operatingMargins),
      isKnown: operatingMargins !== null,
    },
    {
      label: "Return on Equity",
      value: fractionText(returnOnEquity),
      isKnown: returnOnEquity !== null,
    },
    {
      label: t(`${TEXTS}.dividend`),
      value: fractionText(dividendYield, 2),
      isKnown: (dividendYield ?? 0) > 0,
    },
  ];
  // Filtering before the block is rendered avoids a heading with no rows under it.
  const known = rows.filter(({ isKnown }) => isKnown);
  if (known.length === 0) return null;
  // `isKnown` is taken off before the spread, because the row component has no such prop.
  return (
    <Block title={t(`${TEXTS}.profitability`)}>
      <dl>
        {known.map(({ isKnown, ...row }) => (
          <FundamentalRow key={row.label} {...row} />
        ))}
      </dl>
    </Block>
  );
}

interface GrowthSectionProps {
  fundamentals: Fundamentals;
  currency: string;
}

function GrowthSection({ fundamentals, currency }: GrowthSectionProps) {
  const { t } = useTranslation();
  // Growth needs a year to compare with, so a history of one amount gets no card. A missing
  // history becomes an empty list and falls out the same way.
  const cards = [
    { key: "revenue", history: fundamentals.revenueHistory3y ?? [] },
    { key: "ebitda", history: fundamentals.ebitdaHistory3y ?? [] },
  ].filter(({ history }) => history.length >= 2);
  if (cards.length === 0) return null;
  return (
    <Block title={t("positionDetail.growth.title")}>
      <div className="grid gap-x-8 gap-y-4 sm:grid-cols-2">
        {cards.map(({ key, history }) => (
          <GrowthCard
            key={key}
            title={t(`positionDetail.growth.${key}`)}
            history={history}
            currency={currency}
          />
        ))}
      </div>
    </Block>
  );
}

/**
 * Indexed by the number of years back from the newest. The names serve as React keys and as text
 * keys, so their number has to match the three rows that `GrowthCard` takes.
 */
const YEARS = ["yearN", "yearNm1", "yearNm2"];

interface GrowthCardProps {
  title: string;
  /** Newest first. */
  history: readonly number[];
  currency: string;
}

function GrowthCard({ title, history, currency }: GrowthCardProps) {
  const { t } = useTranslation();
  // As the newest comes first, the year before is at `index + 1`: with 120, 100 and 80, the first
  // row compares 120 with 100 and the second 100 with 80. The third row gets undefined unless
  // there is a fourth amount, which isn't shown but still serves for the comparison.
  return (
    <div>
      <h5 className="text-sm text-muted">{title}</h5>
      <dl>
        {history.slice(0, 3).map((amount, index) => (
          <GrowthRow
            key={YEARS[index]}
            label={t(`positionDetail.growth.${YEARS[index]}`)}
            amount={amount}
            growth={yearlyGrowth(amount, history[index + 1])}
            currency={currency}
          />
        ))}
      </dl>
    </div>
  );
}

interface GrowthRowProps {
  label: string;
  amount: number;
  /**
   * Null where there is no growth to state.
   */
  growth: number | null;
  currency: string;
}

function GrowthRow({ label, amount, growth, currency }: GrowthRowProps) {
  // The last cell is rendered even without a growth figure, so its fixed width keeps the amounts
  // aligned from row to row.
  return (
    <div className="flex items-baseline gap-3 border-b border-border py-2">
      <dt className="flex-1 text-muted">{label}</dt>
      <dd className={mergeClassNames("tabular-nums", amount < 0 && "text-loss")}>
        {formatCompactAmount(amount, currency)}
      </dd>
      <dd className={mergeClassNames("w-18 text-right text-sm tabular-nums", trendColor(growth))}>
        {growth !== null && formatPercent(growth, true, 1)}
      </dd>
    </div>
  );
}
