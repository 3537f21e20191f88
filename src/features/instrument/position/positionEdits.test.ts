/*
 * Checks the way from a stored line to a typed draft and back to the changes worth storing. The
 * table lays a few typed fields over the draft of a line and expects just what then differs. The
 * later tests apply changes on a given day and turn grams of metal into coins.
 */
import { expect, test } from "vitest";
import type { Position } from "../../../core/portfolio/records";
import { position } from "../../../testing/positions";
import {
  changesOfDraft,
  draftOf,
  type PositionDraft,
  withEdits,
  withPreset,
} from "./positionEdits";

const share = position();
const gold: Position = { ...share, ticker: "XAU.GRAM", type: "METAL", quantite: 62.2 };
const bars: Position = {
  ...gold,
  quantite: 200,
  libelle: "2 × Lingot 100 g",
  metalUnit: { presetId: "or-lingot-100", count: 2 },
};

// A bar weighs 100 g, so 6 000 typed for one bar is stored as 60 per gram. One refused amount
// withholds the rest: the valid cost of 51 is dropped along with the quantity of -2.
test.each<[string, Position, Partial<PositionDraft>, object | undefined]>([
  ["nothing changed", share, {}, {}],
  ["a decimal comma", share, { quantity: "1 234,5" }, { quantite: 1234.5 }],
  ["an emptied field", share, { cost: "" }, undefined],
  ["a negative amount", share, { quantity: "-2", cost: "51" }, undefined],
  [
    "one more bar",
    bars,
    { count: 3 },
    {
      quantite: 300,
      metalUnit: { presetId: "or-lingot-100", count: 3 },
      libelle: "3 × Lingot 100 g",
    },
  ],
  ["the price of a bar", bars, { cost: "6 000" }, { prixRevient: 60 }],
  ["a name of the user's own", bars, { label: "Coffre" }, { libelle: "Coffre" }],
  ["a name taken away", { ...gold, libelle: "Coffre" }, { label: " " }, { libelle: undefined }],
])("%s", (_name, line, typed, changes) => {
  expect(changesOfDraft(line, { ...draftOf(line), ...typed }, "Lingot")).toEqual(changes);
});

test("a corrected cost says nothing of how many there are, nor a new name of either", () => {
  const held = { ...share, asOf: "2026-01-15" };
  const corrected = withEdits(held, { prixRevient: 55 }, "2026-07-01");
  expect(corrected).toMatchObject({ quantite: 10, prixRevient: 55, asOf: "2026-01-15" });
  // A new quantity moves `asOf` to the day of the edit, while a new cost or name leaves it.
  expect(withEdits(held, { quantite: 12 }, "2026-07-01").asOf).toBe("2026-07-01");
  expect(withEdits(held, { libelle: "Coffre" }, "2026-07-01")).toEqual({
    ...held,
    libelle: "Coffre",
  });
});

test("grams become coins, which have a price of their own", () => {
  const coins = withPreset(gold, { ...draftOf(gold), count: 2 }, "or-krugerrand-1oz");
  expect(coins.cost).toBe("1555,18");
  const converted = {
    quantite: 62.207,
    metalUnit: { presetId: "or-krugerrand-1oz", count: 2 },
    libelle: "2 × Krugerrand 1 oz",
  };
  // The draft's 1555,18 is 31.1035 g × 50 rounded to cents. It still matches the stored cost at
  // that precision, so no `prixRevient` is reported.
  expect(changesOfDraft(gold, coins, "Lingot")).toEqual(converted);
  // 2900 for a coin, divided by its 31.1035 g.
  const prixRevient = expect.closeTo(93.237, 3);
  expect(changesOfDraft(gold, { ...coins, cost: "2900" }, "Lingot")).toEqual({
    ...converted,
    prixRevient,
  });
});
