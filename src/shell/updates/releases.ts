/*
 * Fetches the release manifest, reduces it to a version and a link, and decides whether that
 * release is offered. An unusable manifest becomes null in parsing, and so does a failed request,
 * so callers of fetchReleaseManifest need no catch. They hand its result, null included, to
 * selectOfferedRelease together with the running version, the dismissed one and the opt-out.
 */
import { nativeHttp } from "../../platform/nativeBridge";
import { DOWNLOAD_PAGES, RELEASE_MANIFEST_URL, WEB_SITE_URL } from "../../platform/product";
import { relay } from "../../platform/relayClient";
import { isNativePlatform } from "../../platform/shells";

/** What the release feed publishes; anything in it may be missing or of another kind. */
interface ReleaseManifest {
  version?: unknown;
  notes_url?: unknown;
}

export interface OfferedRelease {
  version: string;
  notesUrl: string;
}

const TIMEOUT_MS = 8000;

export async function fetchReleaseManifest(language = "fr"): Promise<OfferedRelease | null> {
  try {
    // In a browser the relay asks: the page itself speaks to no foreign host.
    const manifest = isNativePlatform()
      ? await readNative()
      : await relay.get("/releases/latest", { timeoutMs: TIMEOUT_MS });
    return parseReleaseManifest(manifest, language);
  } catch {
    return null; // the next check is tomorrow
  }
}

async function readNative(): Promise<unknown> {
  const { status, data } = await nativeHttp().request({
    url: RELEASE_MANIFEST_URL,
    method: "GET",
    connectTimeout: TIMEOUT_MS,
    readTimeout: TIMEOUT_MS,
  });
  // Null is what the parser takes for no release. A body that isn't valid JSON throws on the next
  // line instead and is caught in fetchReleaseManifest.
  if (status < 200 || status > 299) return null;
  return typeof data === "string" ? JSON.parse(data) : data;
}

export function parseReleaseManifest(manifest: unknown, language = "fr"): OfferedRelease | null {
  if (typeof manifest !== "object" || manifest === null) return null;
  const { version, notes_url: notes } = manifest as ReleaseManifest;
  const number = typeof version === "string" ? withoutPrefix(version) : "";
  // At least a major and a minor number are required: "latest" and "5" are refused, "v4.4.0-beta"
  // passes as "4.4.0-beta".
  if (!/^\d+\.\d/.test(number)) return null;
  const hasNotes = typeof notes === "string" && isProductSiteUrl(notes);
  return { version: number, notesUrl: hasNotes ? notes : downloadPageUrl(language) };
}

function withoutPrefix(version: string): string {
  return version.trim().replace(/^v/i, "");
}

/** The manifest comes from outside: its link may lead to the product's own site alone. */
function isProductSiteUrl(address: string): boolean {
  try {
    const { protocol, host } = new URL(address);
    const productHost = new URL(WEB_SITE_URL).host.replace(/^www\./, "");
    return protocol === "https:" && host.replace(/^www\./, "") === productHost;
  } catch {
    return false;
  }
}

function downloadPageUrl(language: string): string {
  return DOWNLOAD_PAGES[language.startsWith("en") ? "en" : "fr"];
}

function versionParts(version: string): number[] {
  const parts = (withoutPrefix(version).split("-")[0] ?? "").split(".");
  // Missing or unreadable parts become 0 through the NaN fallback: "4.3" gives 4, 3, 0, and
  // "4.4.0-beta" gives 4, 4, 0.
  return [0, 1, 2].map((index) => Number.parseInt(parts[index] ?? "", 10) || 0);
}

export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const [left, right] = [versionParts(a), versionParts(b)];
  // The first part that differs decides. For 4.10.0 against 4.9.9 the differences are 0, 1, -9, so
  // the result is 1.
  const difference = left
    .map((part, index) => part - (right[index] ?? 0))
    .find((part) => part !== 0);
  return difference === undefined ? 0 : difference > 0 ? 1 : -1;
}

function isNewerVersion(a: string, b: string): boolean {
  return compareVersions(a, b) === 1;
}

export function selectOfferedRelease(
  release: OfferedRelease | null,
  currentVersion: string,
  dismissedVersion: string | null,
  optOut: boolean,
): OfferedRelease | null {
  if (optOut || !release || !isNewerVersion(release.version, currentVersion)) return null;
  // A dismissal also covers older releases: after 4.4.0 was dismissed, 4.3.5 stays hidden and
  // 4.4.1 is offered.
  const isDismissed = dismissedVersion && !isNewerVersion(release.version, dismissedVersion);
  return isDismissed ? null : release;
}
