import { i18n } from "../../i18n/i18n";

/** In years and months; days are told only when there is neither. */
export function formatDuration(days: number): string {
  const years = Math.floor(days / 365);
  const months = Math.floor((days % 365) / 30);
  const parts = [
    years > 0 && i18n.t("duration.year", { count: years }),
    months > 0 && i18n.t("duration.month", { count: months }),
  ].filter((part) => part !== false);
  return parts.length > 0 ? parts.join(", ") : i18n.t("duration.day", { count: (days % 365) % 30 });
}
