/*
 * Turns calendar events into the text of two export files, an iCalendar file and a
 * semicolon-separated table. Both builders bring dates and amounts into shape with the same
 * helpers, but differ on a date that can't be read: the calendar leaves the event out, the table
 * prints the date as it came. Neither filters by the export window; the choice of events is the
 * caller's.
 */
import { spreadsheetText } from "../../core/format/csv";

/** How far ahead both exports reach. */
export const CALENDAR_EXPORT_WINDOW_DAYS = 30;

export interface CalendarEvent {
  type: "ex-dividend" | "dividend-payment" | "earnings";
  typeLabel: string;
  date: string;
  ticker: string;
  nom: string;
  /** What is paid for that day, gross. */
  amountLocal?: number | null;
  amountEur?: number | null;
  devise?: string;
}

const CALENDAR_LINE_END = "\r\n";
const ICS_PRODID = "-//Kestrovane//Calendrier fondamentaux//FR";
const CALENDAR_CSV_BOM = "\uFEFF";

/**
 * "20260615": the day as it is written. The same event has one day, and one identity in the
 * calendar, wherever the file is made.
 */
function icsDate(text: string): string | undefined {
  // Only the leading year, month and day are parsed, which JavaScript reads as midnight UTC, so a
  // time or offset behind them can't move the event: "2026-06-15T23:30:00-05:00" stays 15 June.
  const instant = new Date(/^\d{4}-\d{2}-\d{2}/.exec(text)?.[0] ?? text);
  return Number.isNaN(instant.getTime()) ? undefined : icsTimestamp(instant).slice(0, 8);
}

function icsNextDay(day: string): string {
  // A whole-day event ends, in iCalendar, on the day after, which isn't part of it. Counting in
  // UTC keeps each day at 24 hours: "20260630" gives "20260701".
  const midnight = Date.parse(day.replace(/(....)(..)/, "$1-$2-"));
  return icsTimestamp(new Date(midnight + 86_400_000)).slice(0, 8);
}

/** "20260610T070000Z" */
function icsTimestamp(instant: Date): string {
  return instant.toISOString().replace(/[-:]|\.\d{3}/g, "");
}

function icsEscapeText(text: string): string {
  // Backslashes are escaped before line breaks become \n; the other way round, the new backslash
  // would be doubled.
  return text.replace(/[\\;,]/g, "\\$&").replace(/\r\n|\r|\n/g, "\\n");
}

function icsEventUid({ type, ticker }: Pick<CalendarEvent, "type" | "ticker">, day: string) {
  return `${type}-${ticker.replace(/[^\w.-]/g, "")}-${day}@kestrovane`;
}

/** "1234,50"; empty when there is none. */
function calendarCsvAmount(amount: number | null | undefined): string {
  return Number.isFinite(amount) ? (amount ?? 0).toFixed(2).replace(".", ",") : "";
}

/** A calendar file: one whole day for each event. */
export function buildICalendar(events: readonly CalendarEvent[], now = new Date()): string {
  const stamp = icsTimestamp(now);
  const lines = events.flatMap(({ type, typeLabel, date, ticker, nom, amountLocal, devise }) => {
    const day = icsDate(date);
    if (!day) return [];
    const amount = calendarCsvAmount(amountLocal);
    // Without an amount the second part is an empty string, which the filter below drops together
    // with its separator.
    const details = [nom, amount && `${`${amount} ${devise ?? ""}`.trim()} (brut estimé)`];
    return [
      "BEGIN:VEVENT",
      `UID:${icsEventUid({ type, ticker }, day)}`,
      `DTSTAMP:${stamp}`,
      `DTSTART;VALUE=DATE:${day}`,
      `DTEND;VALUE=DATE:${icsNextDay(day)}`,
      `SUMMARY:${icsEscapeText(`${ticker} — ${typeLabel}`)}`,
      `DESCRIPTION:${icsEscapeText(details.filter(Boolean).join(" · "))}`,
      "END:VEVENT",
    ];
  });
  return [
    "BEGIN:VCALENDAR",
    "VERSION:2.0",
    `PRODID:${ICS_PRODID}`,
    "CALSCALE:GREGORIAN",
    "METHOD:PUBLISH",
    ...lines,
    "END:VCALENDAR",
    "",
  ].join(CALENDAR_LINE_END);
}

const SEPARATOR = ";";

/** Quoted only where it must be. */
function calendarCsvQuote(text: string, separator: string): string {
  const mustQuote = text.includes(separator) || /["\r\n]/.test(text);
  return mustQuote ? `"${text.replaceAll('"', '""')}"` : text;
}

export function buildCalendarCsv(
  events: readonly CalendarEvent[],
  columns: readonly string[],
): string {
  const rows = events.map(({ date, typeLabel, ticker, nom, amountLocal, amountEur, devise }) => [
    icsDate(date)?.replace(/(....)(..)(..)/, "$3/$2/$1") ?? date,
    typeLabel,
    ticker,
    nom,
    calendarCsvAmount(amountLocal),
    calendarCsvAmount(amountEur),
    devise ?? "",
  ]);
  const lines = [columns, ...rows].map((row) => {
    const cells = row.map((text) => calendarCsvQuote(spreadsheetText(text), SEPARATOR));
    return cells.join(SEPARATOR) + CALENDAR_LINE_END;
  });
  return CALENDAR_CSV_BOM + lines.join("");
}
