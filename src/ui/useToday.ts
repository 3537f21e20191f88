import { useSyncExternalStore } from "react";
import { dayKey } from "../core/format/calendar";
import { onNewDay } from "../core/format/newDay";

/** The day where the user is ("YYYY-MM-DD"), also on a page that stays open overnight. */
export const useToday = () => useSyncExternalStore(onNewDay, () => dayKey(new Date()));
