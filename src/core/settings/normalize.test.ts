/*
 * Feeds stored records of many shapes to normalizeSettings and settingsAtStart and checks what the
 * program gets to see. The table covers one field at a time, a separate case the older record with
 * a single provider's key. The start cases pass the result of one start into the next, as a stored
 * record would be, since the one-time reopening of widgets shows only across two starts.
 */
import { describe, expect, test, vi } from "vitest";
import { DEFAULT_SETTINGS, normalizeSettings } from "./normalize";
import { settingsAtStart } from "./startup";

test("nothing stored gives the defaults", () => {
  // toEqual ignores keys whose value is undefined, so the optional fields that normalizeSettings
  // sets to undefined don't count as a difference from the defaults.
  expect(normalizeSettings(null)).toEqual(DEFAULT_SETTINGS);
  expect(normalizeSettings(["not", "a record"])).toEqual(DEFAULT_SETTINGS);
});

test.each([
  ["themeMode", "bloomberg", "bloomberg"],
  ["themeMode", "solarized", "medium"],
  ["accentColor", undefined, "blue"],
  ["langue", "de", "fr"],
  ["formatLocale", "not a locale", undefined],
  ["aiProvider", "unheard-of", "gemini"],
  ["modeleClaude", "claude-retired", "claude-haiku-5-5"],
  ["modeleClaude", "claude-opus-5-5", "claude-opus-5-5"],
  ["showStressTest", "no", true],
  ["vaultAutoLockMinutes", 15, 15],
  ["vaultAutoLockMinutes", 10, 5],
  ["concentrationThresholdPct", "35", 35],
  ["concentrationThresholdPct", 7, 10],
  ["concentrationThresholdPct", 61.4, 60],
  ["concentrationThresholdPct", " ", undefined],
  ["concentrationThresholdPct", "many", undefined],
  ["compareColumns", ["per", 3], ["per"]],
  ["compareColumns", [1, 2], undefined],
  ["marchesCollapsed", [1, 2], []],
  ["marchesCollapsed", "fx", undefined],
  ["targetAllocation", { classeActif: { ETF: 120, ACTION: 50 } }, { classeActif: { ACTION: 50 } }],
  ["targetAllocation", { secteur: { or: -1 }, classeActif: [20] }, undefined],
  ["apiKeys", null, DEFAULT_SETTINGS.apiKeys],
  ["apiModels", { gemini: "gemini-1", openai: "gpt-4o", groq: "new" }, { groq: "new" }],
])("%s %j is read as %j", (key, stored, expected) => {
  // The tested key comes last and therefore replaces the provider in the row that tests aiProvider
  // itself.
  const settings = normalizeSettings({ aiProvider: "gemini", [key]: stored });
  expect(settings[key as keyof typeof settings]).toEqual(expected);
});

test("a key set in the time of one single provider is kept", () => {
  const settings = normalizeSettings({
    apiKeyAnthropic: "old-key",
    modeleClaude: "claude-sonnet-5-5",
    apiKeys: { mistral: "m-key", anthropic: "" },
  });
  // No aiProvider is stored, so the older fields decide the provider; the empty anthropic entry in
  // apiKeys counts as no key and lets the older one in.
  expect(settings.aiProvider).toBe("anthropic");
  expect(settings.apiKeys).toMatchObject({ anthropic: "old-key", mistral: "m-key", gemini: "" });
});

describe("at start", () => {
  test.each([
    ["en-CA", "en", "en-US"],
    ["en-GB", "en", undefined],
    ["fr-FR", "fr", undefined],
  ])("a first run in a browser in %s speaks %s", (language, langue, formatLocale) => {
    vi.stubGlobal("navigator", { language });
    expect(settingsAtStart(null)).toMatchObject({
      settings: { langue, formatLocale },
      rewrite: false,
    });
    vi.unstubAllGlobals();
  });

  test("widgets that were collapsed by default open once, and only once", () => {
    const first = settingsAtStart({ marchesCollapsed: ["fx", "risk", "cbcalendar"] });
    expect(first.rewrite).toBe(true);
    expect(first.settings.marchesCollapsed).toEqual(["fx"]);

    // The first result carries the mark, so this list is taken as the user's own and risk stays in
    // it.
    const collapsedAgain = { ...first.settings, marchesCollapsed: ["risk"] };
    expect(settingsAtStart(collapsedAgain)).toMatchObject({
      rewrite: false,
      settings: { marchesCollapsed: ["risk"] },
    });
  });

  test("a widget that a new user collapses stays collapsed", () => {
    const { settings } = settingsAtStart(null);
    const next = settingsAtStart({ ...settings, marchesCollapsed: ["risk"] });
    expect(next.settings.marchesCollapsed).toEqual(["risk"]);
  });
});
