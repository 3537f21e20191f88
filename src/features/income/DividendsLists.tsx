/*
 * Draws the three lists of the dividends card: the holdings that contribute most, the next
 * ex-dividend dates, and current yields against their five-year average. The figures arrive
 * already computed, so the work here is to choose, order and word the rows. Each list hands its
 * positions and the optional `onOpen` to `InstrumentRow`. The last two panels vanish when they
 * have no row to show.
 */
import { Minus, TrendingDown, TrendingUp } from "lucide-react";
import { useTranslation } from "react-i18next";
import { formatNumber } from "../../core/format/numbers";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { Panel } from "./DividendsFigures";
import { formatLongDate, relativeDayText } from "./days";
import type { DividendContributor, DividendStatusEntry, YieldComparison } from "./dividends";
import { InstrumentList, InstrumentRow } from "./InstrumentRow";
import { percentText } from "./percentText";

interface Openable {
  /**
   * Required but possibly undefined, so that a panel can't forget to pass it on.
   */
  onOpen: ((position: ValuedPosition) => void) | undefined;
}

interface TopContributorsPanelProps extends Openable {
  contributors: readonly DividendContributor[];
}

export function TopContributorsPanel({ contributors, onOpen }: TopContributorsPanelProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // Takes the first three as they come, so the contributors must arrive with the largest first.
  // Shares are fractions: 0.30, 0.20 and 0.10 are shown as 60%. With fewer than three, it adds up
  // those there are.
  const top3 = contributors.slice(0, 3).reduce((sum, { share }) => sum + share, 0);
  // The row key joins position, account and ticker, as one security may be held in several
  // accounts. In the detail, an unknown yield becomes `false` and is filtered out before the join,
  // which avoids a dangling bullet.
  return (
    <Panel
      title={
        <span className="flex flex-wrap items-baseline justify-between gap-x-4">
          {t("dividends.topContributors", { count: contributors.length })}
          <span className="text-sm font-normal text-muted">
            {t("dividends.top3Prefix")}{" "}
            <strong className="text-text">{percentText(top3, 0)}</strong>{" "}
            {t("dividends.top3Suffix")}
          </span>
        </span>
      }
    >
      <InstrumentList>
        {contributors.map(({ position, ticker, amountEur, share, yieldPct }) => (
          <InstrumentRow
            key={`${position.id} ${position.compteId} ${ticker}`}
            position={position}
            detail={[percentText(share, 0), yieldPct !== null && percentText(yieldPct, 2)]
              .filter(Boolean)
              .join(" • ")}
            value={<span className="text-gain">{format(amountEur)}</span>}
            onOpen={onOpen}
          />
        ))}
      </InstrumentList>
    </Panel>
  );
}

/**
 * Limits the rows but not the count in the title: with 8 entries the title says 8 above 5 rows.
 */
const LISTED_EX_DIVIDENDS = 5;

interface UpcomingExDividendsPanelProps extends Openable {
  entries: readonly DividendStatusEntry[];
}

/**
 * Counts on entries sorted with the nearest first, since it shows the head of the list without
 * sorting. A missing day count is worded as 0 days, and a missing amount leaves the value empty.
 */
export function UpcomingExDividendsPanel({ entries, onOpen }: UpcomingExDividendsPanelProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  if (entries.length === 0) return null;
  return (
    <Panel title={t("dividends.exDividend60d", { count: entries.length })}>
      <InstrumentList>
        {entries.slice(0, LISTED_EX_DIVIDENDS).map((entry) => (
          <InstrumentRow
            key={entry.ticker}
            position={entry.position}
            detail={
              <>
                <span className={entry.status === "imminent" ? "font-medium text-orange" : ""}>
                  {relativeDayText(entry.daysToKeyEvent ?? 0)}
                </span>{" "}
                ({formatLongDate(entry.exDividendDate)})
              </>
            }
            value={
              entry.amountEur !== null && (
                // The whole year's dividend: the coming payment may be a part of it.
                <span className="text-gain">
                  {format(entry.amountEur)}
                  {t("dividends.perYear")}
                </span>
              )
            }
            onOpen={onOpen}
          />
        ))}
      </InstrumentList>
    </Panel>
  );
}

const BEST_YIELDS = 5;
const WORST_YIELDS = 3;

/** The best against their own average, then the worst that aren't among them. */
function bestAndWorst(comparisons: readonly YieldComparison[]): YieldComparison[] {
  // `filter` makes a new array, so the sort doesn't reorder the caller's. The largest spread comes
  // first, and a missing spread ranks as 0, between the gains and the losses.
  const known = comparisons
    .filter(({ currentYield, signal }) => (currentYield ?? 0) > 0 && signal !== "unknown")
    .sort((a, b) => (b.spread ?? 0) - (a.spread ?? 0));
  // The two slices overlap when fewer than 8 are known. With 6, the first five and the last three
  // share two entries; the set drops the repeats, as both slices hold the same objects, and keeps
  // the order. With 10, it gives 8 rows.
  return [...new Set([...known.slice(0, BEST_YIELDS), ...known.slice(-WORST_YIELDS)])];
}

/**
 * `bestAndWorst` filters out `unknown`, but its entry is still needed for the lookup by `signal`
 * to type-check.
 */
const SIGNAL_LOOKS = {
  above_avg: { Icon: TrendingUp, color: "text-gain" },
  below_avg: { Icon: TrendingDown, color: "text-loss" },
  in_line: { Icon: Minus, color: "text-muted" },
  unknown: { Icon: Minus, color: "text-muted" },
} as const;

interface YieldVsAveragePanelProps extends Openable {
  comparisons: readonly YieldComparison[];
}

export function YieldVsAveragePanel({ comparisons, onOpen }: YieldVsAveragePanelProps) {
  const { t } = useTranslation();
  const listed = bestAndWorst(comparisons);
  // Tests the filtered list and not the prop: comparisons may be there without one of them being
  // known.
  if (listed.length === 0) return null;
  // A dash stands for a missing yield, so it can't be read as 0%.
  const shown = (fraction: number | null) => (fraction === null ? "—" : percentText(fraction, 1));
  return (
    <Panel title={t("dividends.yieldVs5y")}>
      <InstrumentList>
        {listed.map(({ position, ticker, currentYield, fiveYearAvgYield, spread, signal }) => {
          const { Icon, color } = SIGNAL_LOOKS[signal];
          // From a fraction to percentage points with one decimal: 0.0123 becomes 12.3, rounds to
          // 12, and gives 1.2. A spread of -0.0004 rounds to negative zero, which `|| 0` turns
          // into a plain 0.
          const points = Math.round((spread ?? 0) * 1_000) / 10 || 0; // never "-0"
          return (
            <InstrumentRow
              key={ticker}
              position={position}
              detail={`${shown(fiveYearAvgYield)} → ${shown(currentYield)}`}
              value={
                <span className={`flex items-center gap-1 ${color}`}>
                  <Icon aria-hidden size={16} />
                  {points > 0 && "+"}
                  {formatNumber(points, 1)} pt
                </span>
              }
              onOpen={onOpen}
            />
          );
        })}
      </InstrumentList>
      <p className="mt-2 text-sm text-muted">{t("dividends.yieldComparisonNote")}</p>
    </Panel>
  );
}
