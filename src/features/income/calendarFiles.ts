import { spreadsheetText } from "../../core/format/csv";

export const CALENDAR_EXPORT_DAYS = 30;

export interface CalendarEvent {
  type: "ex-dividend" | "dividend-payment" | "earnings";
  typeLabel: string;
  date: string;
  ticker: string;
  nom: string;
  /** The whole year's dividend, gross. */
  amountLocal?: number | null;
  amountEur?: number | null;
  devise?: string;
}

const LINE_END = "\r\n";

/**
 * The day as it is written: the same event has one day, and one identity in the calendar,
 * wherever the file is made.
 */
function writtenDay(text: string): string | undefined {
  const instant = new Date(/^\d{4}-\d{2}-\d{2}/.exec(text)?.[0] ?? text);
  return Number.isNaN(instant.getTime()) ? undefined : instant.toISOString().slice(0, 10);
}

function nextDay(day: string): string {
  return new Date(Date.parse(day) + 86_400_000).toISOString().slice(0, 10);
}

const compact = (day: string) => day.replaceAll("-", "");

/** "1234,50"; empty when there is none. */
function amountText(amount: number | null | undefined): string {
  return Number.isFinite(amount) ? (amount ?? 0).toFixed(2).replace(".", ",") : "";
}

function escapeText(text: string): string {
  return text.replace(/[\\;,]/g, "\\$&").replace(/\r\n|\r|\n/g, "\\n");
}

/** A calendar file: one whole day for each event. */
export function buildICalendar(events: readonly CalendarEvent[], now = new Date()): string {
  const stamp = now.toISOString().replace(/[-:]|\.\d{3}/g, "");
  const lines = events.flatMap(({ type, typeLabel, date, ticker, nom, amountLocal, devise }) => {
    const day = writtenDay(date);
    if (!day) return [];
    const amount = amountText(amountLocal);
    const details = [nom, amount && `${`${amount} ${devise ?? ""}`.trim()} (brut estimé)`];
    return [
      "BEGIN:VEVENT",
      `UID:${type}-${ticker.replace(/[^\w.-]/g, "")}-${compact(day)}@kestrovane`,
      `DTSTAMP:${stamp}`,
      `DTSTART;VALUE=DATE:${compact(day)}`,
      `DTEND;VALUE=DATE:${compact(nextDay(day))}`,
      `SUMMARY:${escapeText(`${ticker} — ${typeLabel}`)}`,
      `DESCRIPTION:${escapeText(details.filter(Boolean).join(" · "))}`,
      "END:VEVENT",
    ];
  });
  return [
    "BEGIN:VCALENDAR",
    "VERSION:2.0",
    "PRODID:-//Kestrovane//Calendrier fondamentaux//FR",
    "CALSCALE:GREGORIAN",
    "METHOD:PUBLISH",
    ...lines,
    "END:VCALENDAR",
    "",
  ].join(LINE_END);
}

/** Quoted only where it must be. */
function cell(text: string): string {
  const safe = spreadsheetText(text);
  return /[;"\r\n]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
}

export function buildCalendarCsv(
  events: readonly CalendarEvent[],
  columns: readonly string[],
): string {
  const rows = events.map(({ date, typeLabel, ticker, nom, amountLocal, amountEur, devise }) => [
    writtenDay(date)?.split("-").reverse().join("/") ?? date,
    typeLabel,
    ticker,
    nom,
    amountText(amountLocal),
    amountText(amountEur),
    devise ?? "",
  ]);
  const lines = [columns, ...rows].map((row) => row.map(cell).join(";") + LINE_END);
  return `\uFEFF${lines.join("")}`;
}
