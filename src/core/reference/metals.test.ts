/*
 * Checks the search of metals and crypto assets by synonym, the weight and name of coins and bars,
 * and how a label that counts pieces is told from a name of the user's own. Only one test switches
 * the interface language, which is state shared by all of them.
 */
import { afterEach, expect, test } from "vitest";
import { switchLanguage } from "../../i18n/i18n";
import { searchCryptos } from "./cryptos";
import {
  getMetalPreset,
  isOwnLabel,
  listMetalPresets,
  METAL_PRESETS,
  metalPresetGrams,
  metalPresetLabel,
  relabelMetalPosition,
} from "./metalPresets";
import { getMetalSectorInfo, searchMetals } from "./metals";

// Without this, the English of one test would stay for the tests that follow it.
afterEach(() => switchLanguage("fr"));

// The query is folded first, so "ARGÉNT " is compared as "argent". Blank text must find nothing:
// without its own check it would match every row, as each string starts with an empty one.
test.each([
  ["NAPO", ["XAU.GRAM"]],
  ["ARGÉNT ", ["XAG.GRAM"]],
  ["p", ["XPT.GRAM", "XPD.GRAM"]],
  ["  ", []],
])("typing %j finds the metals %j", (query, tickers) => {
  expect(searchMetals(query).map(({ ticker }) => ticker)).toEqual(tickers);
});

test.each([
  ["ETHER", "ETH-USD", "Ξ Ethereum"],
  ["éth", "ETH-USD", "Ξ Ethereum"],
  ["xbt", "BTC-USD", "₿ Bitcoin"],
])("typing %j finds the crypto asset %s", (query, ticker, nom) => {
  expect(searchCryptos(query)).toEqual([
    { ticker, nom, type: "CRYPTO", exchange: null, sector: "crypto", industry: null },
  ]);
});

test("metals speak the language of the interface", async () => {
  await switchLanguage("en");
  expect(searchMetals("gold")[0]?.nom).toBe("🥇 Gold — per gram (physical)");
  expect(getMetalSectorInfo("XAU.GRAM")?.label).toBe("Gold");
  expect(getMetalSectorInfo("GLD")).toBeUndefined();
});

// Three Napoléons make 3 × 5.8064 = 17.4192 g, rounded to the milligram as 17.419. A count of zero
// or NaN and an unknown id give 0 and don't throw.
test.each([
  ["or-napoleon-20", 3, 17.419],
  ["or-krugerrand-1oz", 2, 62.207],
  ["or-souverain", 0, 0],
  ["or-souverain", Number.NaN, 0],
  ["unknown", 1, 0],
])("%s × %d weigh %d g", (id, count, grams) => {
  expect(metalPresetGrams(id, count)).toBe(grams);
});

test("each metal lists its coins, then its bars by weight", () => {
  const names = listMetalPresets("argent").map((preset) => metalPresetLabel(preset, "Lingot"));
  expect(names).toEqual([
    "Maple Leaf 1 oz",
    "Philharmonique 1 oz",
    "American Eagle 1 oz",
    "Lingot 100 g",
    "Lingot 250 g",
    "Lingot 500 g",
    "Lingot 1 kg",
  ]);
  expect(listMetalPresets("cuivre")).toEqual([]);
  // Ten coins and ten bars of gold, three coins and four bars of silver.
  expect(METAL_PRESETS).toHaveLength(27);
  expect(getMetalPreset("or-lingot-1000")?.fineGrams).toBe(1000);
});

// Only a count, the sign × and exactly the preset's name are rewritten. A letter x, or a word
// after the name, makes the label the user's, and it is kept.
test.each([
  ["2 × Souverain", 5, "5 × Souverain"],
  ["", 2.7, "2 × Souverain"],
  ["Coffre banque", 5, "Coffre banque"],
  ["2x Souverain", 5, "2x Souverain"],
  ["2 × Souverain ancien", 5, "2 × Souverain ancien"],
])("the label %j with %d pieces becomes %j", (currentLabel, newCount, label) => {
  const change = { presetId: "or-souverain", presetLabel: "Souverain", currentLabel, newCount };
  expect(relabelMetalPosition(change)).toMatchObject({ label, count: Math.floor(newCount) });
});

// The word for a bar is read from the label itself, so "Lingot" and "Bar" are both recognised
// whatever the current language.
test.each([
  ["2 × Lingot 100 g", false],
  ["1.5 × Bar 100 g", false],
  ["2 × Souverain", false],
  ["", false],
  ["Coffre banque", true],
  ["2 × Souverain ancien", true],
])("%j is a name of the user's own: %s", (label, isOwn) => {
  expect(isOwnLabel(label)).toBe(isOwn);
});

test("less than one piece changes nothing", () => {
  const change = { presetId: "or-souverain", presetLabel: "Souverain", currentLabel: "" };
  expect(relabelMetalPosition({ ...change, newCount: 0.4 })).toBeUndefined();
});
