/*
 * Checks the shared translator against the real catalogues, so a reworded text can fail here too,
 * and checks how a browser's language code is read.
 */
import { beforeEach, expect, test } from "vitest";
import { i18n, switchLanguage } from "./i18n";
import { detectBrowserFormatLocale, detectBrowserLanguage, normalizeLanguage } from "./language";

// The translator is one shared instance: a test that switches to English would otherwise leave the
// next one in English.
beforeEach(() => switchLanguage("fr"));

test("counts take the plural of the language, a million included", async () => {
  const unresolved = (count: number) => i18n.t("portfolio.header.unresolved", { count });
  expect(unresolved(0)).toContain("0 cours n'a pas pu");
  expect(unresolved(1)).toContain("1 cours n'a pas pu");
  expect(unresolved(2)).toContain("2 cours n'ont pas pu");
  // French puts a million in the class "many", which the catalogues lack; it must come out as
  // "_other".
  expect(unresolved(1_000_000)).toContain("1000000 cours n'ont pas pu");

  await switchLanguage("en");
  // Zero is singular in French but plural in English.
  expect(unresolved(0)).toBe(unresolved(2).replace("2", "0"));
  expect(unresolved(1)).not.toBe(unresolved(2).replace("2", "1"));
});

test("an empty text stays empty", () => {
  i18n.addResource("fr", "translation", "suffix", "");
  expect(i18n.t("suffix")).toBe("");
});

test("a value typed by the user is shown as it is", () => {
  // Neither the tags, the placeholder nor the nested call may be processed.
  const shown = i18n.t("portfolio.header.offline", { error: "<b>{{count}} & $t(nav.home)</b>" });
  expect(shown).toContain("<b>{{count}} & $t(nav.home)</b>");
});

test.each([
  ["EN-gb", "en", undefined],
  ["en-PH", "en", "en-US"],
  ["EN-us", "en", "en-US"],
  ["fr-CA", "fr", undefined],
  ["de", "fr", undefined],
])("a browser in %s starts in %s with the format %s", (browser, language, format) => {
  expect(detectBrowserLanguage(browser)).toBe(language);
  expect(detectBrowserFormatLocale(browser)).toBe(format);
});

test("only the exact code en is English", () => {
  expect(["en", "EN", "en-GB", null].map(normalizeLanguage)).toEqual(["en", "fr", "fr", "fr"]);
});
