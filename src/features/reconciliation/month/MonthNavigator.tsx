/*
 * Moves the view a month back or forth and offers a way back to the current one. It keeps no month
 * itself: the shown one comes in with the account's view, and each button asks `goToMonth` for
 * another.
 */
import { ChevronLeft, ChevronRight } from "lucide-react";
import { useTranslation } from "react-i18next";
import { addMonths, currentMonth, monthLabel } from "../../../core/format/calendar";
import { getFormatLocale } from "../../../core/format/locale";
import { capitalized } from "../../../core/format/text";
import { Button } from "../../../ui/Button";
import { IconButton } from "../../../ui/IconButton";
import type { AccountMonth } from "./useAccountMonth";

/**
 * Only the way back has an end, at the account's first month, where the button's title says why it
 * is disabled. Nothing here stops the user from going on into future months.
 */
export function MonthNavigator({ month, goToMonth, isAtStart }: AccountMonth) {
  const { t } = useTranslation();
  // Read on each render, so the button for today appears in any month but the current one, whether
  // past or future.
  const now = currentMonth();
  return (
    <nav aria-label={t("reconcile.export.colMonth")} className="flex items-center">
      <IconButton
        label={t("reconcile.prevMonth")}
        title={isAtStart ? t("reconcile.anchorReached") : undefined}
        disabled={isAtStart}
        onClick={() => goToMonth(addMonths(month, -1))}
      >
        <ChevronLeft aria-hidden size={20} />
      </IconButton>
      <p className="flex min-h-11 flex-1 items-center justify-center text-lg font-semibold whitespace-nowrap sm:min-w-60">
        {capitalized(monthLabel(month, getFormatLocale()))}
        {month !== now && (
          <Button
            size="sm"
            variant="ghost"
            className="px-2"
            title={t("reconcile.backToCurrentMonth")}
            aria-label={t("reconcile.backToCurrentMonth")}
            onClick={() => goToMonth(now)}
          >
            {t("reconcile.today")}
          </Button>
        )}
      </p>
      <IconButton label={t("reconcile.nextMonth")} onClick={() => goToMonth(addMonths(month, 1))}>
        <ChevronRight aria-hidden size={20} />
      </IconButton>
    </nav>
  );
}
