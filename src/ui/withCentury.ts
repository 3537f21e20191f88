const YEARS_AHEAD = 30;

/** A date field takes "24" for the year 24; whoever types it means 2024, and 1995 by "95". */
export function withCentury(day: string, now: Date = new Date()): string {
  if (!/^00\d\d-/.test(day)) return day;
  const isAhead = 2000 + Number(day.slice(2, 4)) > now.getFullYear() + YEARS_AHEAD;
  return (isAhead ? "19" : "20") + day.slice(2);
}
