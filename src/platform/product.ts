/**
 * The product's own addresses. Whoever publishes a build sets them; these neutral
 * values lead nowhere.
 */
const settings: Record<string, string | undefined> = import.meta.env ?? process.env; // the relay runs without a build and reads them at its start

export const SUPPORT_EMAIL = settings.VITE_SUPPORT_EMAIL ?? "support@kestrovane.example";
const NEUTRAL_WEB_SITE = "https://www.kestrovane.example";
export const WEB_SITE_URL = settings.VITE_WEB_SITE_URL ?? NEUTRAL_WEB_SITE;
const RELEASE_FEED_URL = settings.VITE_RELEASE_FEED_URL ?? "https://releases.kestrovane.example";
/** Names the latest published version and its notes. */
export const RELEASE_MANIFEST_URL = `${RELEASE_FEED_URL}/releases/KVN/latest/latest.json`;
export const DOWNLOAD_PAGES = {
  fr: `${WEB_SITE_URL}/telecharger`,
  en: `${WEB_SITE_URL}/en/download`,
};

/** For texts that stand in files of their own, and name the neutral address. */
export function withPublishedAddresses(text: string): string {
  return text.replaceAll(NEUTRAL_WEB_SITE, WEB_SITE_URL);
}

export const LEGAL_PAGES = {
  fr: `${WEB_SITE_URL}/mentions-legales`,
  en: `${WEB_SITE_URL}/en/legal-notice`,
};

/** Where the pages reach the relay; a phone needs a full address. */
export const RELAY_BASE_PATH = settings.VITE_RELAY_URL ?? "/api";

export const APP_VERSION = "4.3.0";

declare const __BUILD_COMMIT__: string;
declare const __BUILD_NUMBER__: string;
declare const __BUILD_DATE__: string;

// The relay shares some modules with the page and runs them without a build.
const isBuilt = typeof __BUILD_COMMIT__ !== "undefined";
export const BUILD_COMMIT = isBuilt ? __BUILD_COMMIT__ : "source";
export const BUILD_NUMBER = isBuilt ? __BUILD_NUMBER__ : "0";
export const BUILD_DATE = isBuilt ? __BUILD_DATE__ : "";
