import { i18n } from "../../i18n/i18n";

let override: string | null = null;

/** The user's own choice of number and date format; nothing lets the interface language decide. */
export function setFormatLocaleOverride(locale: string | null | undefined): void {
  override = locale || null;
}

export function getFormatLocale(): string {
  if (override) return override;
  return i18n.language?.startsWith("en") ? "en-GB" : "fr-FR";
}

/** What every formatter shows for a value that isn't there. */
export const MISSING = "—";
