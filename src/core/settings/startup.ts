import { detectBrowserFormatLocale, detectBrowserLanguage } from "../../i18n/language";
import { isRecord } from "../storage/storedValues";
import { normalizeSettings } from "./normalize";
import type { Settings } from "./records";

/** Market widgets that records without the mark hold as collapsed, though the user never did it. */
const FORMERLY_COLLAPSED = ["risk", "cbcalendar"];

/** The settings of this start, from the stored record; `rewrite` asks to write them back at once. */
export function settingsAtStart(stored: unknown): { settings: Settings; rewrite: boolean } {
  // Marked even when there is no list yet: a widget that the user collapses from now on stays so.
  const settings = { ...normalizeSettings(stored), marchesCollapsedDefaultMigrated: true };
  if (!isRecord(stored)) {
    settings.langue = detectBrowserLanguage();
    settings.formatLocale = detectBrowserFormatLocale();
    return { settings, rewrite: false };
  }
  if (!settings.marchesCollapsed || stored.marchesCollapsedDefaultMigrated === true) {
    return { settings, rewrite: false };
  }
  const marchesCollapsed = settings.marchesCollapsed.filter(
    (widget) => !FORMERLY_COLLAPSED.includes(widget),
  );
  return { settings: { ...settings, marchesCollapsed }, rewrite: true };
}
