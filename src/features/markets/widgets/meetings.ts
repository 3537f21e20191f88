/*
 * Holds a fixed calendar of central bank decisions and answers which come next, each with its
 * bank's details and the days left. Days are ISO text throughout, so comparing strings compares
 * dates. The list ends with the last date written here: after that a bank simply has no upcoming
 * meeting.
 */
import { daysBetween } from "../../../core/format/calendar";
import { formatDateAs } from "../../../core/format/dates";

type CentralBank = "fed" | "ecb" | "boe" | "boj";

interface CentralBankMeta {
  bank: CentralBank;
  label: string;
  /** Text key of the short name. */
  short: string;
  emoji: string;
  zone: string;
}

/**
 * Keyed by bank, so that a meeting needs to carry no more than its bank and date until it is
 * returned.
 */
const CENTRAL_BANK_META: Record<CentralBank, CentralBankMeta> = {
  fed: {
    bank: "fed",
    label: "Réserve fédérale (FOMC)",
    short: "centralBankCalendar.short.fed",
    emoji: "🇺🇸",
    zone: "États-Unis",
  },
  ecb: {
    bank: "ecb",
    label: "Banque centrale européenne",
    short: "centralBankCalendar.short.ecb",
    emoji: "🇪🇺",
    zone: "Zone euro",
  },
  boe: {
    bank: "boe",
    label: "Bank of England (MPC)",
    short: "centralBankCalendar.short.boe",
    emoji: "🇬🇧",
    zone: "Royaume-Uni",
  },
  boj: {
    bank: "boj",
    label: "Bank of Japan (MPM)",
    short: "centralBankCalendar.short.boj",
    emoji: "🇯🇵",
    zone: "Japon",
  },
};

/**
 * Splits at single spaces. A double space or one at the end would yield a meeting with an empty
 * date.
 */
const meetings = (bank: CentralBank, dates: string) =>
  dates.split(" ").map((date) => ({ bank, date }));

/** The days of the decisions, as the banks announced them. */
const CENTRAL_BANK_MEETINGS = [
  ...meetings("fed", "2026-01-28 2026-03-18 2026-04-29 2026-06-17 2026-09-16 2026-10-28"),
  ...meetings("fed", "2026-12-09 2027-01-27 2027-03-17 2027-04-28 2027-06-09 2027-07-28"),
  ...meetings("fed", "2027-09-15 2027-10-27 2027-12-08"),
  ...meetings("ecb", "2026-06-11 2026-07-23 2026-09-10 2026-10-29 2026-12-17"),
  ...meetings("boe", "2026-02-05 2026-03-19 2026-04-30 2026-06-18 2026-07-30 2026-09-17"),
  ...meetings("boe", "2026-11-05 2026-12-17"),
  ...meetings("boj", "2026-01-23 2026-03-19 2026-04-28 2026-06-16 2026-07-31 2026-09-18"),
  ...meetings("boj", "2026-10-30 2026-12-18"),
];

interface UpcomingMeeting {
  bank: CentralBank;
  date: string;
  meta: CentralBankMeta;
  /**
   * 0 on the day of the decision itself.
   */
  daysUntil: number;
}

/** From a day on, or from that of an instant in UTC. */
export function upcomingCentralBankMeetings(
  instant: string,
  limit?: number | null,
): UpcomingMeeting[] {
  // An instant such as 2026-06-16T22:30:00Z is cut to 2026-06-16. The meeting of that day then
  // stays in the list with 0 days left, and the one of 2026-06-17 follows with 1.
  const today = instant.slice(0, 10);
  // The sort must precede the cut, since the calendar is arranged by bank. Meetings on the same
  // day keep the calendar's order: on 2026-12-17 the ecb comes before the boe. A missing or null
  // limit returns them all, a limit of 0 none.
  return CENTRAL_BANK_MEETINGS.filter(({ date }) => date >= today)
    .toSorted((a, b) => a.date.localeCompare(b.date))
    .slice(0, limit ?? undefined)
    .map((meeting) => ({
      ...meeting,
      meta: CENTRAL_BANK_META[meeting.bank],
      daysUntil: utcDaysBetween(today, meeting.date),
    }));
}

/** Never below 0. */
function utcDaysBetween(first: string, second: string): number {
  return Math.max(0, daysBetween(first, second));
}

export function meetingDateLabel(date: string): string {
  return formatDateAs(date, { weekday: "short", day: "numeric", month: "long" });
}
