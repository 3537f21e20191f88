/*
 * Shows the past value of the current positions as one curve or as a line for each sector.
 * usePortfolioHistory supplies the daily totals in euros and the price histories behind them; the
 * totals are converted here for the total chart, while the histories go through useSectorHistory
 * for the sector chart. The chosen view is the card's only state of its own, and switching it
 * changes which of the two charts is fed and drawn.
 */
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { formatCurrency, formatCurrencyCompact } from "../../core/format/numbers";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { eurToDisplay } from "../../core/valuation/displayCurrency";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { Card, CardContent } from "../../ui/Card";
import { compactTickDigits } from "../../ui/charts/chartParts";
import { ChartError, ChartLoading } from "../../ui/charts/SizedChart";
import { TotalEvolutionChart } from "../../ui/charts/TotalEvolutionChart";
import { SegmentedSwitch } from "../../ui/SegmentedSwitch";
import { SectorEvolutionChart } from "./SectorEvolutionChart";
import { usePortfolioHistory, useSectorHistory } from "./valueHistories";

const TEXTS = "evolutionCard";
/**
 * Shared by the loading, error and chart states, so that the card keeps its height as one replaces
 * another.
 */
const HEIGHT = 260;

interface EvolutionCardProps {
  positions: readonly ValuedPosition[];
  title: string;
  period?: string;
}

/** What today's holdings were worth on each past day, together or by sector. */
export function EvolutionCard({ positions, title, period = "1mo" }: EvolutionCardProps) {
  const { t } = useTranslation();
  const { devise } = useDisplayCurrency();
  const [view, setView] = useState<"total" | "sector">("total");
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  // The rates serve twice: here for the history and below for the display currency.
  const { data, histories, unread, loading, error } = usePortfolioHistory(
    positions,
    period,
    fxRates,
  );
  // Converted before they are drawn, so that the axis has round numbers in the user's currency.
  const total = useMemo(
    () => data.map(({ date, prix }) => ({ date, prix: eurToDisplay(prix, devise, fxRates) })),
    [data, fxRates, devise],
  );
  // Taken from the converted values, because the decimals needed depend on the size and spread of
  // the numbers on the axis. A range of 7,000 to 14,000 needs one decimal, 22,100 to 23,200 needs
  // two.
  const tickDigits = compactTickDigits(total.map(({ prix }) => prix));
  const isBySector = view === "sector";
  // The hook is called in both views, as React needs the same hooks in the same order on each
  // render. In the total view it gets undefined in place of the histories.
  const bySector = useSectorHistory(isBySector ? histories : undefined, positions, fxRates);
  // Loading comes before an error, and an error before either chart. If the sector view is chosen
  // but its history isn't there, the total chart is drawn instead. The note on unread histories
  // stands outside this chain and can appear under any of the states.
  return (
    <Card>
      <CardContent className="space-y-3">
        <header className="flex flex-wrap items-center justify-between gap-2">
          <div>
            <h2 className="text-lg font-semibold">{title}</h2>
            <p className="text-sm text-muted">{t(`${TEXTS}.subtitleExclCash`)}</p>
          </div>
          <SegmentedSwitch
            label={title}
            size="sm"
            value={view}
            onChange={setView}
            options={[
              { value: "total", label: t(`${TEXTS}.toggleTotal`) },
              { value: "sector", label: t(`${TEXTS}.toggleSector`) },
            ]}
          />
        </header>
        {loading ? (
          <ChartLoading
            height={HEIGHT}
            label={t(`${TEXTS}.loadingTotal`, { count: positions.length })}
          />
        ) : error !== undefined ? (
          <ChartError height={HEIGHT} error={error} />
        ) : bySector ? (
          <SectorEvolutionChart history={bySector} name={title} height={HEIGHT} />
        ) : (
          <TotalEvolutionChart
            data={total}
            name={title}
            label={t(`${TEXTS}.price`)}
            formatValue={(value) => formatCurrency(value, devise)}
            formatTick={(value) => formatCurrencyCompact(value, devise, tickDigits)}
            height={HEIGHT}
          />
        )}
        {unread.length > 0 && (
          <p className="text-sm text-warning">
            {t(`${TEXTS}.historyMissing`, { count: unread.length })}
          </p>
        )}
      </CardContent>
    </Card>
  );
}
