import { CalendarDays } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useToday } from "../../../ui/useToday";
import { type FoldProps, MarketWidget } from "./MarketWidget";
import { meetingDateLabel, upcomingCentralBankMeetings } from "./meetings";

const SHOWN_MEETINGS = 6;

export function CentralBankCalendarWidget(fold: FoldProps) {
  const { t } = useTranslation();
  const meetings = upcomingCentralBankMeetings(useToday(), SHOWN_MEETINGS);
  return (
    <MarketWidget
      {...fold}
      Icon={CalendarDays}
      title={t("marches.cbCalendar.title")}
      testId="marches-widget-cbcalendar"
      insight={t("marches.cbCalendar.footer")}
    >
      {() =>
        meetings.length === 0 ? (
          <p className="text-muted">{t("marches.cbCalendar.empty")}</p>
        ) : (
          <ul className="divide-y divide-border">
            {meetings.map(({ bank, date, meta, daysUntil }) => (
              <li key={`${bank} ${date}`} className="flex min-h-11 items-center gap-2 py-2">
                <span aria-hidden>{meta.emoji}</span>
                <b className="font-semibold">{t(meta.short)}</b>
                <span>{meetingDateLabel(date)}</span>
                <span className="ml-auto text-muted tabular-nums">
                  {daysUntil === 0
                    ? t("marches.cbCalendar.today")
                    : t("marches.cbCalendar.inDays", { count: daysUntil })}
                </span>
              </li>
            ))}
          </ul>
        )
      }
    </MarketWidget>
  );
}
