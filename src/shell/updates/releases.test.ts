/*
 * Checks the rules of the update check that need neither network nor storage: the order of
 * versions, the manifests and links that are accepted, the release that is offered and the time of
 * the next check. Versions, dismissals and times are all passed in.
 */
import { expect, test } from "vitest";
import { DOWNLOAD_PAGES, WEB_SITE_URL } from "../../platform/product";
import { isCheckDue } from "./checkState";
import { compareVersions, parseReleaseManifest, selectOfferedRelease } from "./releases";

// Three numeric parts count: a missing one is 0, a fourth is ignored, and 10 beats 9 although it
// sorts before it as text.
test.each([
  ["4.3", "4.3.0", 0],
  ["v4.4.0-beta", "4.4.0", 0],
  ["4.10.0", "4.9.9", 1],
  ["4.3.0.9", "4.3.0", 0],
  ["3.9", "4.0", -1],
] as const)("%s against %s gives %i", (a, b, order) => {
  expect(compareVersions(a, b)).toBe(order);
});

test("a link is kept only when it leads to the product's own site", () => {
  const notes = `${WEB_SITE_URL}/notes/4.4`;
  const linkOf = (notes_url: string) =>
    parseReleaseManifest({ version: "v4.4.0", notes_url }, "en")?.notesUrl;
  expect(linkOf(notes)).toBe(notes);
  expect(linkOf(notes.replace("https:", "http:"))).toBe(DOWNLOAD_PAGES.en);
  expect(linkOf("https://evil.example/notes")).toBe(DOWNLOAD_PAGES.en);
  expect(parseReleaseManifest({ version: "latest" })).toBeNull();
});

test.each([
  ["a newer release", "4.4.0", null, false, true],
  ["the running one", "4.3", null, false, false],
  ["a dismissed one", "4.4.0", "4.4.0", false, false],
  ["one after the dismissed one", "4.4.1", "4.4.0", false, true],
  ["any, when the user opted out", "4.4.0", null, true, false],
])("%s is offered: %s, dismissed %s, opt-out %s", (_name, version, dismissed, optOut, offered) => {
  const release = { version, notesUrl: "" };
  expect(selectOfferedRelease(release, "4.3.0", dismissed, optOut) !== null).toBe(offered);
});

test("the check is due once a day, also after a clock that ran ahead", () => {
  const now = Date.parse("2026-12-22T12:00:00Z");
  const hour = 3_600_000;
  // After 23 hours it is too early, after exactly 24 it is due.
  expect(
    [0, now - 23 * hour, now - 24 * hour, now + hour].map((last) => isCheckDue(last, now)),
  ).toEqual([true, false, true, true]);
});
