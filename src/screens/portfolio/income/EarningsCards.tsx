/*
 * Lists coming earnings publications of the held positions in two cards: one for the days just
 * ahead and one for the wider outlook with a calendar export. Both derive their entries from
 * positions and fundamentals, render nothing when there are none, and share EarningsList for the
 * rows. Clicking a row reports its ticker to the caller.
 */
import { CalendarClock } from "lucide-react";
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Badge } from "../../../shell/ui/Badge";
import { CollapsibleSection } from "../../../shell/ui/CollapsibleSection";
import { CalendarExportButton } from "./CalendarExportButton";
import { CALENDAR_EXPORT_DAYS, type CalendarEvent } from "./calendarFiles";
import { formatLongDate, relativeDayText } from "./days";
import type { FundamentalsByTicker } from "./dividends";
import {
  EARNINGS_ALERT_DAYS,
  earningsWithinDays,
  listUpcomingEarnings,
  type UpcomingEarning,
} from "./earnings";

/**
 * Also the base of the dividend card's props, so a change here reaches that card too.
 */
export interface IncomeCardProps {
  positions: readonly ValuedPosition[];
  fundamentalsByTicker: FundamentalsByTicker;
  onOpenPosition: (ticker: string) => void;
}

/**
 * Covers today and tomorrow, that is 0 and 1 days. It decides the badges of both cards and the
 * highlight in the rows, which keeps them consistent.
 */
const isImminent = ({ daysUntil }: UpcomingEarning) => daysUntil <= 1;

/** Publications of the coming days: whoever trades should know. */
export function EarningsAlertCard({
  positions,
  fundamentalsByTicker,
  onOpenPosition,
}: IncomeCardProps) {
  const { t } = useTranslation();
  const earnings = useMemo(
    () => earningsWithinDays(positions, fundamentalsByTicker),
    [positions, fundamentalsByTicker],
  );
  if (earnings.length === 0) return null;
  // The chip takes its number of days from the constant, while the call above passes no window and
  // relies on the function's default. The two have to stay in step for the text to be true.
  const chip = { count: earnings.length, days: EARNINGS_ALERT_DAYS };
  // A single imminent publication is enough to turn the whole badge into the blinking red one.
  return (
    <CollapsibleSection
      emoji="📣"
      title={t("portfolio.earnings.title")}
      defaultExpanded={false}
      rightSlot={
        <Badge variant={earnings.some(isImminent) ? "blink-red" : "purple"}>
          {t("portfolio.earnings.countChip", chip)}
        </Badge>
      }
    >
      <EarningsList earnings={earnings} texts="portfolio.earnings" onOpen={onOpenPosition} />
      <p className="mt-3 text-sm text-muted">{t("portfolio.earnings.volatilityNote")}</p>
    </CollapsibleSection>
  );
}

/** The next publications, with their export. */
export function UpcomingEarningsCard({
  positions,
  fundamentalsByTicker,
  onOpenPosition,
}: IncomeCardProps) {
  const { t } = useTranslation();
  const earnings = useMemo(
    () => listUpcomingEarnings(positions, fundamentalsByTicker),
    [positions, fundamentalsByTicker],
  );
  // Queried separately with the export window and not taken from the list above, so the file may
  // hold other entries than the card shows. The labels are translated, hence t among the
  // dependencies.
  const events = useMemo(
    () =>
      earningsWithinDays(positions, fundamentalsByTicker, CALENDAR_EXPORT_DAYS).map(
        ({ date, ticker, nom }): CalendarEvent => ({
          type: "earnings",
          typeLabel: t("calendarExport.type.earnings"),
          date,
          ticker,
          nom,
        }),
      ),
    [positions, fundamentalsByTicker, t],
  );
  // Tests the displayed list, not the events: when it is empty, the export button disappears along
  // with the card. It stands after both memos because hooks may not be skipped.
  if (earnings.length === 0) return null;
  const imminent = earnings.filter(isImminent).length;
  return (
    <CollapsibleSection
      emoji="📅"
      title={t("upcomingEarnings.title")}
      subtitle={t("upcomingEarnings.inView", { count: earnings.length })}
      defaultExpanded={false}
      rightSlot={
        <>
          {imminent > 0 && (
            <Badge variant="orange">{t("upcomingEarnings.imminent", { count: imminent })}</Badge>
          )}
          <CalendarExportButton events={events} filenameBase="kvn-resultats-30j" />
        </>
      }
    >
      <EarningsList earnings={earnings} texts="upcomingEarnings" onOpen={onOpenPosition} />
      <p className="mt-3 text-sm text-muted">{t("upcomingEarnings.sourceNote")}</p>
    </CollapsibleSection>
  );
}

interface EarningsListProps {
  earnings: readonly UpcomingEarning[];
  /**
   * Prefix of the translation keys. Both groups must define dateRange, since the list looks it up
   * under either one.
   */
  texts: "upcomingEarnings" | "portfolio.earnings";
  onOpen: (ticker: string) => void;
}

/**
 * Rows are keyed by ticker alone, so each ticker should occur once in earnings.
 */
function EarningsList({ earnings, texts, onOpen }: EarningsListProps) {
  const { t } = useTranslation();
  // A rangeEnd means the date is known only as a span, and both ends are shown. The day count in
  // the row still comes from daysUntil alone.
  const dateText = ({ date, rangeEnd }: UpcomingEarning) =>
    rangeEnd
      ? t(`${texts}.dateRange`, { start: formatLongDate(date), end: formatLongDate(rangeEnd) })
      : formatLongDate(date);
  return (
    <ul className="divide-y divide-border">
      {earnings.map((earning) => (
        <li key={earning.ticker}>
          <button
            type="button"
            onClick={() => onOpen(earning.ticker)}
            className="flex min-h-12 w-full items-center gap-3 py-2 text-left hover:bg-raised"
          >
            <CalendarClock aria-hidden size={16} className="shrink-0 text-muted" />
            <span className="min-w-0 flex-1">
              <span className="block truncate font-medium">{earning.nom}</span>
              <span className="block text-sm text-muted">{dateText(earning)}</span>
            </span>
            <span className={isImminent(earning) ? "font-medium text-orange" : "text-muted"}>
              {relativeDayText(earning.daysUntil)}
            </span>
          </button>
        </li>
      ))}
    </ul>
  );
}
