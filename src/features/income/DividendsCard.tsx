/*
 * Estimates the yearly dividends of the holdings and shows them in a card that starts folded,
 * together with the dates to export. The header needs the yearly total and the coming ex-dividend
 * dates, so the outer component computes both as soon as exchange rates are in the store. It
 * passes them on to the details, which add yield, growth, contributors and the income already
 * received. Dates become calendar events through `eventsOf`, which also scales yearly amounts to a
 * single payment.
 */
import { Coins } from "lucide-react";
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import type { Transaction } from "../../core/journal/records";
import type { FxRates } from "../../core/market/records";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import { shownTicker } from "../../core/valuation/shownTicker";
import { CollapsibleSection } from "../../ui/CollapsibleSection";
import { Notice } from "../../ui/Notice";
import { useIsNarrowScreen } from "../../ui/useIsNarrowScreen";
import { CalendarExportButton } from "./CalendarExportButton";
import {
  CALENDAR_EXPORT_WINDOW_DAYS as CALENDAR_EXPORT_DAYS,
  type CalendarEvent,
} from "./calendarFiles";
import {
  DividendsDisclaimer,
  DividendsKpiGrid,
  DividendsProjectionPanel,
  DividendsRealizedPanel,
} from "./DividendsFigures";
import {
  TopContributorsPanel,
  UpcomingExDividendsPanel,
  YieldVsAveragePanel,
} from "./DividendsLists";
import { computePortfolioDgr } from "./dividendGrowth";
import {
  computePadi,
  computeRealizedDividends12m,
  computeWeightedYield,
  type DividendStatusEntry,
  fundsWithoutDividend,
  listUpcomingExDividends,
  type PadiResult,
  topDividendContributors,
  yieldVsFiveYearAvg,
} from "./dividends";
import type { IncomeCardProps } from "./EarningsCards";

interface DividendsCardProps extends IncomeCardProps {
  transactions: readonly Transaction[];
  /**
   * Its label is appended to the card's title; without a scope the title stands alone.
   */
  scope?: { label: string } | undefined;
}

/** The income that the holdings bring by themselves. Nothing while none of them pays. */
export function DividendsCard(props: DividendsCardProps) {
  const { positions, fundamentalsByTicker, transactions, onOpenPosition, scope } = props;
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const isNarrow = useIsNarrowScreen();
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  // Stays empty until the exchange rates are there. The memo also keeps `padi` the same object
  // between renders, on which the memo in `DividendsDetails` depends to avoid computing again.
  const figures = useMemo(
    () =>
      fxRates && {
        padi: computePadi(positions, fundamentalsByTicker, fxRates),
        exDividends: listUpcomingExDividends(positions, fundamentalsByTicker, fxRates),
      },
    [positions, fundamentalsByTicker, fxRates],
  );
  // Computed before the early return below, because hooks must run in the same order at every
  // render. That is why `figures` may still be missing here.
  const events = useMemo(() => {
    const labels = {
      "ex-dividend": t("calendarExport.type.exDividend"),
      "dividend-payment": t("calendarExport.type.dividendPayment"),
    };
    // An entry without a day count is taken as 0 days away and passes the filter. `eventsOf` then
    // decides by the dates themselves whether it gives any event.
    return (figures?.exDividends ?? [])
      .filter(({ daysToKeyEvent }) => (daysToKeyEvent ?? 0) <= CALENDAR_EXPORT_DAYS)
      .flatMap((entry) => eventsOf(entry, labels));
  }, [figures, t]);

  // A total of 0 or less hides the whole card. The details count on this: `DividendsRealizedPanel`
  // divides by the same total.
  if (!fxRates || !figures || figures.padi.totalEur <= 0) return null;
  // Shown in one place at a time: as the subtitle on a narrow screen, where it replaces the usual
  // text, and beside the export button on a wide one.
  const yearlyIncome = (
    <strong className="font-semibold whitespace-nowrap text-gain tabular-nums">
      {format(figures.padi.totalEur)}
      {t("dividends.perYear")}
    </strong>
  );
  // The spread of `figures` fills the `padi` and `exDividends` props of the details, so a key
  // renamed in the memo has to be renamed in `DividendsDetailsProps` too.
  return (
    <CollapsibleSection
      emoji={<Coins size={20} className="text-muted" />}
      title={t("dividends.title") + (scope ? ` — ${scope.label}` : "")}
      subtitle={isNarrow ? yearlyIncome : t("dividends.subtitle")}
      defaultExpanded={false}
      rightSlot={
        <>
          {!isNarrow && yearlyIncome}
          <CalendarExportButton events={events} filenameBase="kvn-dividendes-30j" />
        </>
      }
    >
      <DividendsDetails
        {...figures}
        positions={positions}
        fundamentalsByTicker={fundamentalsByTicker}
        fxRates={fxRates}
        transactions={transactions}
        unreadCount={props.unread?.length ?? 0}
        onOpen={onOpenPosition}
      />
    </CollapsibleSection>
  );
}

interface DividendsDetailsProps
  extends Pick<DividendsCardProps, "positions" | "fundamentalsByTicker" | "transactions"> {
  padi: PadiResult;
  exDividends: readonly DividendStatusEntry[];
  fxRates: FxRates;
  unreadCount: number;
  onOpen: DividendsCardProps["onOpenPosition"];
}

/** Only an unfolded card reads the journal. */
function DividendsDetails(props: DividendsDetailsProps) {
  const { padi, exDividends, positions, fundamentalsByTicker, fxRates, transactions } = props;
  const { unreadCount, onOpen } = props;
  const { t } = useTranslation();
  const { totalEur } = padi;
  // Their names are listed in a notice, so that the reader knows which funds the figures leave
  // out.
  const unknown = fundsWithoutDividend(positions, fundamentalsByTicker, fxRates);
  // One memo for five figures: a change of any input computes them all again. Growth and
  // contributors start from `padi`, whereas the received sum comes from the transactions alone.
  const { weightedYield, growth, contributors, comparisons, received } = useMemo(
    () => ({
      weightedYield: computeWeightedYield(positions, fundamentalsByTicker, fxRates),
      growth: computePortfolioDgr(padi, transactions),
      contributors: topDividendContributors(padi, fxRates),
      comparisons: yieldVsFiveYearAvg(positions, fundamentalsByTicker),
      received: computeRealizedDividends12m(transactions),
    }),
    [padi, positions, fundamentalsByTicker, fxRates, transactions],
  );
  return (
    <div className="space-y-6">
      {unreadCount > 0 && (
        <Notice tone="warning">{t("dividends.figuresMissing", { count: unreadCount })}</Notice>
      )}
      {unknown.length > 0 && (
        <Notice>
          {t("dividends.fundsLeftOut", { names: unknown.map(({ nom }) => nom).join(", ") })}
        </Notice>
      )}
      <DividendsKpiGrid totalEur={totalEur} weightedYield={weightedYield} growth={growth} />
      <DividendsProjectionPanel baseEur={totalEur} dgr={growth.dgr} />
      {received.count > 0 && (
        <DividendsRealizedPanel receivedEur={received.totalEur} projectedEur={totalEur} />
      )}
      <TopContributorsPanel contributors={contributors} onOpen={onOpen} />
      <UpcomingExDividendsPanel entries={exDividends} onOpen={onOpen} />
      <YieldVsAveragePanel comparisons={comparisons} onOpen={onOpen} />
      <DividendsDisclaimer />
    </div>
  );
}

/**
 * Gives up to two events for an entry, one for each date that is known, and none when both are
 * missing. Both carry the same amounts, so adding up the exported rows would count a payment
 * twice.
 */
function eventsOf(
  entry: DividendStatusEntry,
  labels: Record<"ex-dividend" | "dividend-payment", string>,
): CalendarEvent[] {
  const { position, exDividendDate, dividendDate, nom, devise, partOfYear } = entry;
  // The entry's amounts are for a whole year, and `partOfYear` is the fraction that one payment
  // makes: 4.00 a year with 0.25 gives 1.00. If either is unknown the amount stays null, rather
  // than passing the yearly figure off as a payment.
  const paid = (yearly: number | null) =>
    yearly === null || partOfYear === null ? null : yearly * partOfYear;
  const amountLocal = paid(entry.amountLocal);
  const amountEur = paid(entry.amountEur);
  const ticker = shownTicker(position);
  // `as const` keeps the two type names literal, which lets them index `labels` and fit the type
  // of an event.
  const dates = [
    ["ex-dividend", exDividendDate],
    ["dividend-payment", dividendDate],
  ] as const;
  return dates.flatMap(([type, date]) =>
    date
      ? [{ type, typeLabel: labels[type], date, ticker, nom, amountLocal, amountEur, devise }]
      : [],
  );
}
