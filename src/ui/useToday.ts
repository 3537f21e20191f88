import { useMemo, useSyncExternalStore } from "react";
import { dayKey } from "../core/format/calendar";
import { onNewDay } from "../core/format/newDay";

/** The day where the user is ("YYYY-MM-DD"), also on a page that stays open overnight. */
export const useToday = () => useSyncExternalStore(onNewDay, () => dayKey(new Date()));

/** The same for rules that take the clock: its noon. */
export function useNoonToday(): Date {
  const today = useToday();
  return useMemo(() => new Date(`${today}T12:00`), [today]);
}
