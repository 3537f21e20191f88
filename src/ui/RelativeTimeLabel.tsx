/*
 * Shows how long ago an instant was: timers renew the present time held in state, and each render
 * formats the age from it.
 */
import { useEffect, useState } from "react";
import { formatRelativeTime } from "../core/format/dates";

const FIRST_MINUTE_MS = 60_000;
const FIRST_MINUTE_TICK_MS = 5000;

interface RelativeTimeLabelProps {
  date?: Date | string | number | null | undefined;
  intervalMs?: number | undefined;
  className?: string | undefined;
}

/** The age of an instant, which stays true while it is shown. */
export function RelativeTimeLabel({
  date,
  intervalMs = 30_000,
  className,
}: RelativeTimeLabelProps) {
  // A number compares by value, so a new Date object for the same instant doesn't restart the
  // timers.
  const instant = date ? new Date(date).getTime() : null;
  const [now, setNow] = useState(() => Date.now());

  useEffect(() => {
    if (instant === null) return;
    const tick = () => setNow(Date.now());
    tick();
    const slow = setInterval(tick, intervalMs);
    // Counted from the start of the effect, not from the instant: about twelve quick ticks, then
    // only the slow timer goes on.
    const fast = setInterval(tick, FIRST_MINUTE_TICK_MS);
    const endOfFast = setTimeout(() => clearInterval(fast), FIRST_MINUTE_MS);
    return () => {
      clearInterval(slow);
      clearInterval(fast);
      clearTimeout(endOfFast);
    };
  }, [instant, intervalMs]);

  return (
    <span className={className}>
      {instant === null ? "—" : formatRelativeTime(new Date(instant), new Date(now))}
    </span>
  );
}
