/*
 * Holds small pieces for showing a position, such as its value, its change of the day and how it
 * was closed. Missing figures are told apart from zero throughout: they give a placeholder, a
 * shorter sentence or nothing.
 */
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../core/format/classNames";
import { formatDateAs } from "../../core/format/dates";
import { MISSING } from "../../core/format/locale";
import { formatPercent } from "../../core/format/numbers";
import { knownFigure, type ValuedPosition } from "../../core/valuation/valuation";
import { Badge } from "../../ui/Badge";
import { trendColor } from "../../ui/trend";
import type { PositionSort, PositionSortKey } from "./tableSort";

const TEXTS = "portfolioTable";

/** What the table and the phone's list are given alike. */
export interface SortedLinesProps {
  positions: readonly ValuedPosition[];
  sort: PositionSort;
  onSort: (key: PositionSortKey) => void;
}

interface LineProps {
  line: ValuedPosition;
  className?: string;
}

export function valueText(line: ValuedPosition, format: (amountEur: number) => string): string {
  const valueEur = knownFigure(line, "valeurTotaleEUR");
  return valueEur === null ? MISSING : format(valueEur);
}

/**
 * Only an undefined change hides this. A change of zero is still shown.
 */
export function DayChange({ line, className }: LineProps) {
  const change = line.variationPct24h;
  if (change === undefined) return null;
  return (
    <span className={mergeClassNames(trendColor(change), className)}>{formatPercent(change)}</span>
  );
}

/** An entry made by hand stands at the end of its day, UTC: in Paris that is the next day. */
export function closingDay({ lastSellDate }: ValuedPosition): string | undefined {
  // Cutting the text to its first ten characters keeps the UTC day: 2026-06-11T23:59:39.000Z
  // becomes 2026-06-11.
  return lastSellDate && formatDateAs(lastSellDate.slice(0, 10), { dateStyle: "short" });
}

/** How the line ended, and what it brought. */
export function useClosingText(line: ValuedPosition): string {
  const { t } = useTranslation();
  // Comes before the date, so a corporate action is named even where a last sale is known.
  if (line.closedReason === "corporate_action") return t(`${TEXTS}.closedByCorporateAction`);
  const date = closingDay(line);
  if (!date) return t(`${TEXTS}.closedNoDate`);
  const { realizedGainEur: gain } = line;
  const sentence = t(`${TEXTS}.closedOnDate`, { date });
  if (gain === undefined) return sentence;
  // A negative number brings its own sign, so only the plus is added: -12.5 gives "-12.50 €" and 0
  // gives "+0.00 €".
  const amount = `${gain >= 0 ? "+" : ""}${gain.toFixed(2)} €`;
  return sentence + t(`${TEXTS}.closedRealized`, { amount });
}

export function ClosedBadge({ line }: LineProps) {
  const { t } = useTranslation();
  // This is a hook, so it must run before the early return for open lines: React needs the same
  // hooks on each render.
  const title = useClosingText(line);
  if (!line.isClosed) return null;
  const isCorporateAction = line.closedReason === "corporate_action";
  return (
    <Badge title={title}>{t(`${TEXTS}.${isCorporateAction ? "ostBadge" : "soldBadge"}`)}</Badge>
  );
}
