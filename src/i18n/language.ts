export type Language = "fr" | "en";

const SAVED_LANGUAGE_KEY = "kvn:lang";

function browserLanguage(): string | undefined {
  return typeof navigator === "undefined" ? undefined : navigator.language;
}

export function detectBrowserLanguage(language = browserLanguage()): Language {
  return language?.toLowerCase().startsWith("en") ? "en" : "fr";
}

export function normalizeLanguage(value: unknown): Language {
  return value === "en" ? "en" : "fr";
}

const US_FORMAT_LANGUAGES = ["en-us", "en-ca", "en-ph"];

export function detectBrowserFormatLocale(language = browserLanguage()): "en-US" | undefined {
  return US_FORMAT_LANGUAGES.includes(language?.toLowerCase() ?? "") ? "en-US" : undefined;
}

/** Known before any document is loaded or unsealed: the lock screen speaks it. */
export function readSavedLanguage(): Language {
  try {
    return normalizeLanguage(localStorage.getItem(SAVED_LANGUAGE_KEY));
  } catch {
    return "fr";
  }
}

/** Keeps the language for the next start and tells it to the page. Call it once the settings are loaded. */
export function applyLanguage(language: Language): void {
  if (typeof document !== "undefined") document.documentElement.lang = language;
  try {
    localStorage.setItem(SAVED_LANGUAGE_KEY, language);
  } catch {
    // A refused local storage only costs the lock screen its language.
  }
}
