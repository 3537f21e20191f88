/*
 * Shows when the companies held publish their results, in two cards: an alert for the nearest
 * dates, and a longer list with a calendar export. Both derive their earnings from the positions
 * and the fundamentals, and give way to nothing when there are none. They share `EarningRow`,
 * which words the date and the days left, and `isImminent`, which decides what is marked as
 * urgent. The props type declared here also serves the dividends card.
 */
import { CalendarClock, Info, TriangleAlert } from "lucide-react";
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../core/format/classNames";
import { shownTicker } from "../../core/valuation/shownTicker";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { Badge } from "../../ui/Badge";
import { CollapsibleSection } from "../../ui/CollapsibleSection";
import { CalendarExportButton } from "./CalendarExportButton";
import {
  CALENDAR_EXPORT_WINDOW_DAYS as CALENDAR_EXPORT_DAYS,
  type CalendarEvent,
} from "./calendarFiles";
import { formatLongDate, relativeDayText } from "./days";
import type { FundamentalsByTicker } from "./dividends";
import {
  EARNINGS_ALERT_DAYS,
  earningsWithinDays,
  listUpcomingEarnings,
  type UpcomingEarning,
} from "./earnings";
import { InstrumentList, InstrumentRow } from "./InstrumentRow";

export interface IncomeCardProps {
  positions: readonly ValuedPosition[];
  fundamentalsByTicker: FundamentalsByTicker;
  /** Tickers whose figures nobody could read just now. */
  unread?: readonly string[] | undefined;
  /**
   * Without it the rows still show, but get neither a handler nor the title that announces one.
   */
  onOpenPosition?: ((position: ValuedPosition) => void) | undefined;
}

/**
 * Has no lower bound, so a date already past would count as imminent too.
 */
const isImminent = ({ daysUntil }: UpcomingEarning) => daysUntil <= 1;

/** Publications of the coming days: whoever trades should know. */
export function EarningsAlertCard(props: IncomeCardProps) {
  const { positions, fundamentalsByTicker, onOpenPosition } = props;
  const { t } = useTranslation();
  // The card's folding is controlled from here because the hint on its toggle changes with it.
  const [isExpanded, setIsExpanded] = useState(false);
  // Leaves the number of days to the default of `earningsWithinDays`, while the badge below names
  // `EARNINGS_ALERT_DAYS`. The two must stay equal for the badge to tell the truth.
  const earnings = useMemo(
    () => earningsWithinDays(positions, fundamentalsByTicker),
    [positions, fundamentalsByTicker],
  );
  if (earnings.length === 0) return null;
  // One imminent publication is enough to make the icon blink. Otherwise this is `false`, which
  // `mergeClassNames` is given in place of a class.
  const pulse = earnings.some(isImminent) && "animate-blink";
  return (
    <CollapsibleSection
      accent="purple"
      emoji={<TriangleAlert size={20} className={mergeClassNames("text-purple", pulse)} />}
      title={
        <span className="flex flex-wrap items-center gap-x-3 gap-y-1">
          {t("portfolio.earnings.title")}{" "}
          <Badge variant="purple">
            {t("portfolio.earnings.countChip", {
              count: earnings.length,
              days: EARNINGS_ALERT_DAYS,
            })}
          </Badge>
        </span>
      }
      toggleHint={t(`portfolio.earnings.${isExpanded ? "collapseHint" : "expandHint"}`)}
      expanded={isExpanded}
      onExpandedChange={setIsExpanded}
    >
      <InstrumentList>
        {earnings.map((earning) => (
          <EarningRow
            key={earning.ticker}
            earning={earning}
            dateRangeKey="portfolio.earnings.dateRange"
            urgentColor="text-purple"
            title={t("portfolio.earnings.openDetail")}
            onOpen={onOpenPosition}
          />
        ))}
      </InstrumentList>
      <p className="mt-3 text-sm text-muted italic">{t("portfolio.earnings.volatilityNote")}</p>
    </CollapsibleSection>
  );
}

/** The next publications, with their export. */
export function UpcomingEarningsCard(props: IncomeCardProps) {
  const { positions, fundamentalsByTicker, onOpenPosition } = props;
  const { t } = useTranslation();
  // Feeds the rows, the count in the subtitle and the badge, but not the export, which has a
  // window of its own.
  const earnings = useMemo(
    () => listUpcomingEarnings(positions, fundamentalsByTicker),
    [positions, fundamentalsByTicker],
  );
  // Selected apart from the rows, by `CALENDAR_EXPORT_DAYS`. The card may therefore list
  // publications while the export button is absent, as that button hides itself when it has no
  // events. An event takes the first date of a range and carries no amounts. `t` is a dependency
  // because the type's label is translated here.
  const events = useMemo(
    () =>
      earningsWithinDays(positions, fundamentalsByTicker, CALENDAR_EXPORT_DAYS).map(
        ({ position, date, nom }): CalendarEvent => ({
          type: "earnings",
          typeLabel: t("calendarExport.type.earnings"),
          date,
          ticker: shownTicker(position),
          nom,
        }),
      ),
    [positions, fundamentalsByTicker, t],
  );
  // Comes after both memos, as hooks can't be skipped from one render to the next.
  if (earnings.length === 0) return null;
  // Counted over the listed earnings, with the same limit that colours the rows, so the badge
  // matches the number of urgent rows below it.
  const imminent = earnings.filter(isImminent).length;
  return (
    <CollapsibleSection
      emoji={<CalendarClock size={20} className="text-muted" />}
      title={
        <span className="flex flex-wrap items-center gap-x-3 gap-y-1">
          {t("upcomingEarnings.title")}{" "}
          {imminent > 0 && (
            <Badge variant="orange">
              <TriangleAlert aria-hidden size={12} />
              {t("upcomingEarnings.imminent", { count: imminent })}
            </Badge>
          )}
        </span>
      }
      subtitle={t("upcomingEarnings.inView", { count: earnings.length })}
      defaultExpanded={false}
      rightSlot={<CalendarExportButton events={events} filenameBase="kvn-resultats-30j" />}
    >
      <InstrumentList>
        {earnings.map((earning) => (
          <EarningRow
            key={earning.ticker}
            earning={earning}
            dateRangeKey="upcomingEarnings.dateRange"
            urgentColor="text-orange"
            isTinted
            title={t("upcomingEarnings.openPosition")}
            onOpen={onOpenPosition}
          />
        ))}
      </InstrumentList>
      <p className="mt-3 flex gap-2 text-sm text-muted">
        <Info aria-hidden size={16} className="mt-0.5 shrink-0" />
        {t("upcomingEarnings.sourceNote")}
      </p>
    </CollapsibleSection>
  );
}

interface EarningRowProps {
  earning: UpcomingEarning;
  /**
   * A closed set of keys, each with a `start` and an `end` to fill in, so a mistyped key fails
   * when the types are checked.
   */
  dateRangeKey: "upcomingEarnings.dateRange" | "portfolio.earnings.dateRange";
  /** Of what happens today or tomorrow. */
  urgentColor: "text-orange" | "text-purple";
  /**
   * Lets an urgent row stand out as a whole, with a warning icon and the row's own urgent look.
   * The alert card leaves it off: its rows change only the colour and weight of their text and
   * icon.
   */
  isTinted?: boolean;
  title: string;
  onOpen: ((position: ValuedPosition) => void) | undefined;
}

function EarningRow(props: EarningRowProps) {
  const { earning, dateRangeKey, urgentColor, isTinted = false, title, onOpen } = props;
  const { t } = useTranslation();
  const { position, date, rangeEnd, daysUntil } = earning;
  // A publication with a single date has no range end, so both ends get the same text. They are
  // compared once formatted, which is what makes two moments of one day count as one date.
  const [start, end] = [formatLongDate(date), formatLongDate(rangeEnd ?? date)];
  const isUrgent = isImminent(earning);
  const color = isUrgent ? urgentColor : "text-muted";
  // Needs both conditions: an urgent row that isn't tinted keeps the calendar icon, in the urgent
  // colour.
  const Icon = isUrgent && isTinted ? TriangleAlert : CalendarClock;
  // The title is passed on just when the row can be opened, so that it doesn't promise an action
  // that isn't there.
  return (
    <InstrumentRow
      position={position}
      icon={<Icon aria-hidden size={16} className={`shrink-0 ${color}`} />}
      detail={
        // The two ends may be hours of one day.
        start === end ? start : t(dateRangeKey, { start, end })
      }
      value={
        <span className={mergeClassNames(color, isUrgent && "font-medium")}>
          {relativeDayText(daysUntil)}
        </span>
      }
      isUrgent={isUrgent && isTinted}
      title={onOpen && title}
      onOpen={onOpen}
    />
  );
}
