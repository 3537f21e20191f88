/*
 * Presents the yearly dividend income of the positions: key figures, a projection, what was
 * received, the main contributors, coming ex-dividend dates and yields against their five-year
 * average. The card computes all figures in one memo from positions, fundamentals, exchange rates
 * and transactions, then passes slices of them to small presentational components. Nothing is
 * rendered before the rates are there or while the projected income is not positive. Rows report
 * clicks by ticker to the caller, and the calendar export is fed from its own list of dividend
 * dates.
 */
import { Minus, TrendingDown, TrendingUp } from "lucide-react";
import { type ReactNode, useMemo } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { formatNumber } from "../../../core/format/numbers";
import type { Transaction } from "../../../core/journal/records";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { CollapsibleSection } from "../../../shell/ui/CollapsibleSection";
import { CalendarExportButton } from "./CalendarExportButton";
import { CALENDAR_EXPORT_DAYS, type CalendarEvent } from "./calendarFiles";
import { formatLongDate, relativeDayText } from "./days";
import {
  computePadi,
  computePortfolioDgr,
  computeRealizedDividends12m,
  computeWeightedYield,
  DEFAULT_DGR,
  type DividendContributor,
  type DividendStatusEntry,
  listUpcomingExDividends,
  projectDividendIncome,
  topDividendContributors,
  type YieldComparison,
  yieldVsFiveYearAvg,
} from "./dividends";
import type { IncomeCardProps } from "./EarningsCards";

const TEXTS = "dividends";
/**
 * Expects a fraction and multiplies by 100, so 0.035 is shown as 3.5 with the requested digits.
 * The non-breaking space keeps number and sign on one line.
 */
const percent = (fraction: number, digits: number) =>
  `${formatNumber(fraction * 100, digits)}\u00a0%`;

export interface DividendsCardProps extends IncomeCardProps {
  transactions: readonly Transaction[];
  /**
   * When present, its label is appended to the title; it does not filter anything here, so
   * positions and transactions must already match it.
   */
  scope?: { label: string } | undefined;
}

/** The income that the holdings bring by themselves. Nothing while none of them pays. */
export function DividendsCard(props: DividendsCardProps) {
  const { positions, fundamentalsByTicker, transactions, onOpenPosition, scope } = props;
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  // All figures come from one memo, so they describe the same inputs and are recomputed together.
  const figures = useMemo(() => {
    // Without exchange rates no amount can be converted, so the whole set stays null and the card
    // hides.
    if (!fxRates) return null;
    // Comes first because growth and contributors below are derived from this result.
    const padi = computePadi(positions, fundamentalsByTicker, fxRates);
    // Called twice: without days, which leaves the window to listUpcomingExDividends, and with the
    // export window. The visible list and the exported file can therefore hold different entries.
    const list = (days?: number) =>
      listUpcomingExDividends(positions, fundamentalsByTicker, fxRates, days);
    return {
      padi,
      weightedYield: computeWeightedYield(positions, fundamentalsByTicker, fxRates),
      growth: computePortfolioDgr(padi, transactions),
      contributors: topDividendContributors(padi, fxRates),
      exDividends: list(),
      exported: list(CALENDAR_EXPORT_DAYS),
      yields: comparedYields(yieldVsFiveYearAvg(positions, fundamentalsByTicker)),
      received: computeRealizedDividends12m(transactions),
    };
  }, [positions, fundamentalsByTicker, fxRates, transactions]);
  // Placed before the early return, as hooks must be, so it has to cope with figures being null
  // and then yields no events.
  const events = useMemo(
    () =>
      (figures?.exported ?? []).flatMap((entry) =>
        eventsOf(entry, {
          "ex-dividend": t("calendarExport.type.exDividend"),
          "dividend-payment": t("calendarExport.type.dividendPayment"),
        }),
      ),
    [figures, t],
  );
  // Beyond hiding an empty card, this guarantees a positive total further down, where Received
  // divides by it.
  if (!figures || figures.padi.totalEur <= 0) return null;
  const { padi, weightedYield, growth, contributors, exDividends, yields, received } = figures;
  const { totalEur } = padi;
  // Tells where the growth rate comes from: the number of tickers observed out of the total, or
  // the default rate when none was observed. The text takes a percentage, hence the factor 100.
  const growthHint =
    growth.observedTickers > 0
      ? t(`${TEXTS}.dgrFromJournal`, {
          observed: growth.observedTickers,
          total: growth.totalTickers,
        })
      : t(`${TEXTS}.dgrStandard`, { pct: DEFAULT_DGR * 100 });
  // The same yearly total feeds the subtitle, the first two figures, the projection and the
  // comparison with what was received. A yield of null is shown as a dash, which keeps unknown
  // apart from zero.
  return (
    <CollapsibleSection
      emoji="💰"
      title={t(`${TEXTS}.title`) + (scope ? ` — ${scope.label}` : "")}
      subtitle={
        <strong className="font-semibold text-gain tabular-nums">
          {format(totalEur)}
          {t(`${TEXTS}.perYear`)}
        </strong>
      }
      defaultExpanded={false}
      rightSlot={<CalendarExportButton events={events} filenameBase="kvn-dividendes-30j" />}
    >
      <div className="space-y-6">
        <dl className="grid grid-cols-2 gap-3 lg:grid-cols-4">
          <Figure
            label={t(`${TEXTS}.kpiAnnualIncome`)}
            value={format(totalEur)}
            hint={t(`${TEXTS}.gross`)}
          />
          <Figure
            label={t(`${TEXTS}.kpiMonthlyEquiv`)}
            value={format(totalEur / 12)}
            hint={t(`${TEXTS}.gross`)}
          />
          <Figure
            label={t(`${TEXTS}.kpiWeightedYield`)}
            value={weightedYield === null ? "—" : percent(weightedYield, 2)}
            hint={t(`${TEXTS}.vsTotalValue`)}
          />
          <Figure label={t(`${TEXTS}.kpiDgr`)} value={percent(growth.dgr, 1)} hint={growthHint} />
        </dl>
        <Projection baseEur={totalEur} dgr={growth.dgr} />
        {received.count > 0 && <Received receivedEur={received.totalEur} projectedEur={totalEur} />}
        <Contributors contributors={contributors} onOpen={onOpenPosition} />
        <ExDividends entries={exDividends} onOpen={onOpenPosition} />
        <Yields comparisons={yields} onOpen={onOpenPosition} />
        <p className="text-sm text-muted">{t(`${TEXTS}.disclaimer`, { dgr: DEFAULT_DGR * 100 })}</p>
      </div>
    </CollapsibleSection>
  );
}

/**
 * Turns one entry into zero, one or two calendar events, depending on which of its two dates are
 * known. Both events carry the same amounts, since the entry has a single pair of them.
 */
function eventsOf(
  entry: DividendStatusEntry,
  labels: Record<"ex-dividend" | "dividend-payment", string>,
): CalendarEvent[] {
  const { exDividendDate, dividendDate, ticker, nom, amountLocal, amountEur, devise } = entry;
  // as const keeps the literal types in the pairs, which lets labels be indexed by type and fits
  // the event's type field.
  const dates = [
    ["ex-dividend", exDividendDate],
    ["dividend-payment", dividendDate],
  ] as const;
  // An empty array makes flatMap drop a missing date, so no event without a date gets through.
  return dates.flatMap(([type, date]) =>
    date
      ? [{ type, typeLabel: labels[type], date, ticker, nom, amountLocal, amountEur, devise }]
      : [],
  );
}

const BEST_YIELDS = 5;
const WORST_YIELDS = 3;

/** The best and the worst against their own average. */
function comparedYields(comparisons: readonly YieldComparison[]): YieldComparison[] {
  // Entries without a positive current yield or with an unknown signal are left out, since they
  // have nothing to compare. The sort works on filter's copy and puts the largest spread first; a
  // null spread ranks as 0.
  const known = comparisons
    .filter(({ currentYield, signal }) => (currentYield ?? 0) > 0 && signal !== "unknown")
    .sort((a, b) => (b.spread ?? 0) - (a.spread ?? 0));
  // In a short list the two slices overlap, and the Set removes repeats by object identity while
  // keeping the order. Six entries give positions 0 to 4 and 3 to 5, so six rows and not eight;
  // ten entries give eight rows, with the middle two left out.
  return [...new Set([...known.slice(0, BEST_YIELDS), ...known.slice(-WORST_YIELDS)])];
}

/**
 * Renders a dt with one or two dd, so it belongs inside a dl, as its callers here do.
 */
function Figure(props: { label: string; value: string; hint?: ReactNode }) {
  return (
    <div className="rounded-lg border border-border p-3">
      <dt className="text-sm text-muted">{props.label}</dt>
      <dd className="text-lg font-semibold tabular-nums">{props.value}</dd>
      {props.hint && <dd className="text-sm text-muted">{props.hint}</dd>}
    </div>
  );
}

function Block({ title, children }: { title: ReactNode; children: ReactNode }) {
  return (
    <section>
      <h4 className="mb-2 font-semibold">{title}</h4>
      {children}
    </section>
  );
}

/**
 * Projects the yearly income over 30 years at the given growth rate, a fraction, and shows three
 * milestones plus the accumulated sum.
 */
function Projection({ baseEur, dgr }: { baseEur: number; dgr: number }) {
  const { t } = useTranslation();
  const { format, formatCompact } = useDisplayCurrency();
  const years = projectDividendIncome(baseEur, dgr, 30);
  return (
    <Block title={t(`${TEXTS}.projectionTitle`)}>
      <dl className="grid grid-cols-3 gap-3">
        {[10, 20, 30].map((year) => {
          // The year number is used directly as the index, so projectDividendIncome must keep
          // entry 10 for year 10. A missing entry falls back to zeros instead of failing.
          const { incomeEur = 0, monthlyEur = 0 } = years[year] ?? {};
          return (
            <Figure
              key={year}
              label={t(`${TEXTS}.year`, { year })}
              value={formatCompact(incomeEur)}
              hint={formatCompact(monthlyEur) + t(`${TEXTS}.perMonth`)}
            />
          );
        })}
      </dl>
      <p className="mt-2 text-sm text-muted">
        {t(`${TEXTS}.cumulPrefix`)}{" "}
        <strong className="text-text">{format(years.at(-1)?.cumulativeEur ?? 0)}</strong>{" "}
        {t(`${TEXTS}.cumulSuffix`)}
      </p>
    </Block>
  );
}

function Received(props: { receivedEur: number; projectedEur: number }) {
  const { receivedEur, projectedEur } = props;
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // Relative difference to the projection: 900 received against 1200 projected gives -0.25, shown
  // as -25. The projection must not be zero, which the card ensures before rendering this. Below,
  // a plus is added by hand for zero and above, while a negative number brings its own sign.
  const gap = (receivedEur - projectedEur) / projectedEur;
  return (
    <Block title={t(`${TEXTS}.realizedTitle`)}>
      <dl className="grid grid-cols-2 gap-3">
        <Figure label={t(`${TEXTS}.realizedReceived`)} value={format(receivedEur)} />
        <Figure
          label={t(`${TEXTS}.realizedProjected`)}
          value={format(projectedEur) + t(`${TEXTS}.perYear`)}
        />
      </dl>
      <p className="mt-2 text-sm text-muted">
        {t(`${TEXTS}.realizedDeltaPrefix`)}{" "}
        <strong className={gap >= 0 ? "text-gain" : "text-orange"}>
          {gap >= 0 && "+"}
          {percent(gap, 0)}
        </strong>{" "}
        {t(`${TEXTS}.realizedDeltaSuffix`)} {t(`${TEXTS}.realizedDisclaimer`)}
      </p>
    </Block>
  );
}

interface RowProps {
  ticker: string;
  nom: string;
  detail: ReactNode;
  value: ReactNode;
  onOpen: (ticker: string) => void;
}

/**
 * Shared by the three lists below. The whole row is one button that hands back the ticker, so
 * positions with the same ticker open the same thing.
 */
function Row({ ticker, nom, detail, value, onOpen }: RowProps) {
  return (
    <li>
      <button
        type="button"
        onClick={() => onOpen(ticker)}
        className="flex min-h-12 w-full items-center gap-3 py-2 text-left hover:bg-raised"
      >
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium">{nom}</span>
          <span className="block text-sm text-muted">{detail}</span>
        </span>
        <span className="shrink-0 text-right tabular-nums">{value}</span>
      </button>
    </li>
  );
}

interface ContributorsProps {
  contributors: readonly DividendContributor[];
  onOpen: (ticker: string) => void;
}

function Contributors({ contributors, onOpen }: ContributorsProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // Adds the first three shares as they come, so the figure is the top three only if the list
  // arrives sorted by amount. Shares are fractions: 0.3, 0.2 and 0.1 add up to 0.6, shown as 60.
  // With fewer than three contributors it sums those there are.
  const top3 = contributors.slice(0, 3).reduce((sum, { share }) => sum + share, 0);
  // The row key combines position id, account and ticker, because a ticker alone may occur more
  // than once. A null yield turns into false and is filtered out, so no separator is left hanging.
  return (
    <Block title={t(`${TEXTS}.topContributors`, { count: contributors.length })}>
      <p className="text-sm text-muted">
        {t(`${TEXTS}.top3Prefix`)} <strong className="text-text">{percent(top3, 0)}</strong>{" "}
        {t(`${TEXTS}.top3Suffix`)}
      </p>
      <ul className="divide-y divide-border">
        {contributors.map(({ position, ticker, nom, amountEur, share, yieldPct }) => (
          <Row
            key={`${position.id} ${position.compteId} ${ticker}`}
            ticker={ticker}
            nom={nom}
            detail={[percent(share, 0), yieldPct !== null && percent(yieldPct, 2)]
              .filter(Boolean)
              .join(" • ")}
            value={<span className="text-gain">{format(amountEur)}</span>}
            onOpen={onOpen}
          />
        ))}
      </ul>
    </Block>
  );
}

/**
 * Limits the rows, not the count in the title: with eight entries the title says eight and five
 * are listed. The first five are taken in the order received.
 */
const LISTED = 5;

interface ExDividendsProps {
  entries: readonly DividendStatusEntry[];
  onOpen: (ticker: string) => void;
}

function ExDividends({ entries, onOpen }: ExDividendsProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  if (entries.length === 0) return null;
  return (
    <Block title={t(`${TEXTS}.exDividend60d`, { count: entries.length })}>
      <ul className="divide-y divide-border">
        {entries.slice(0, LISTED).map((entry) => (
          <Row
            key={entry.ticker}
            ticker={entry.ticker}
            nom={entry.nom}
            detail={`${relativeDayText(entry.daysToKeyEvent ?? 0)} (${formatLongDate(entry.exDividendDate)})`}
            value={
              entry.amountEur !== null && (
                <span className="text-gain">
                  {format(entry.amountEur)}
                  {t(`${TEXTS}.perYear`)}
                </span>
              )
            }
            onOpen={onOpen}
          />
        ))}
      </ul>
    </Block>
  );
}

/**
 * Indexed by a comparison's signal, so it needs an entry for each possible one. The unknown look
 * is there for completeness of the type: comparedYields filters such entries out beforehand.
 */
const SIGNAL_LOOKS = {
  above_avg: { Icon: TrendingUp, color: "text-gain" },
  below_avg: { Icon: TrendingDown, color: "text-loss" },
  in_line: { Icon: Minus, color: "text-muted" },
  unknown: { Icon: Minus, color: "text-muted" },
} as const;

interface YieldsProps {
  comparisons: readonly YieldComparison[];
  onOpen: (ticker: string) => void;
}

function Yields({ comparisons, onOpen }: YieldsProps) {
  const { t } = useTranslation();
  if (comparisons.length === 0) return null;
  // A dash marks a missing yield, as opposed to a real 0.
  const shown = (fraction: number | null) => (fraction === null ? "—" : percent(fraction, 1));
  return (
    <Block title={t(`${TEXTS}.yieldVs5y`)}>
      <ul className="divide-y divide-border">
        {comparisons.map(({ ticker, nom, currentYield, fiveYearAvgYield, spread, signal }) => {
          // The capital letter in Icon is needed: JSX treats lower-case names as HTML elements.
          const { Icon, color } = SIGNAL_LOOKS[signal];
          // The spread is a fraction and is shown in percentage points: 0.012 becomes 1.2 pt. The
          // plus is added by hand for positive values only, so zero has no sign.
          const points = (spread ?? 0) * 100;
          return (
            <Row
              key={ticker}
              ticker={ticker}
              nom={nom}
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
      </ul>
      <p className="mt-2 text-sm text-muted">{t(`${TEXTS}.yieldComparisonNote`)}</p>
    </Block>
  );
}
