/*
 * Checks how a line is found by name, how a purchase joins a held line or stays apart from it, and
 * which fields outlive a change. The cases start from one builder of lines and override only the
 * fields they are about. Purchases are also checked through the lookup, since two lines alike must
 * stay distinguishable.
 */
import { describe, expect, test } from "vitest";
import { position } from "../../../testing/positions";
import type { Position } from "../records";
import { findLine, withChanges } from "./lines";
import { withPurchase } from "./purchases";

function line(fields: Partial<Position> = {}): Position {
  return position({
    ticker: "AIR.PA",
    nom: "Airbus",
    prixRevient: 100,
    compteId: "pea-default",
    createdAt: "2025-01-01T00:00:00.000Z",
    ...fields,
  });
}

describe("finding a line", () => {
  const gold = line({ ticker: "XAU.GRAM", id: "metal-1" });
  const otherGold = line({ ticker: "XAU.GRAM", id: "metal-2" });
  // Without `compteId` the account has to follow from the line's other fields, as the second case
  // below expects.
  const { compteId, ...oldLine } = line();
  const elsewhere = line({ compteId: "pea-2" });
  // The order counts: a name by ticker alone fits both Airbus lines, and the first in the list is
  // the answer.
  const lines = [gold, otherGold, elsewhere, oldLine];

  test.each([
    { name: "by its id", wanted: otherGold, found: otherGold },
    { name: "by ticker and account, named or not", wanted: line(), found: oldLine },
    { name: "by ticker alone", wanted: { ticker: "air.pa" }, found: elsewhere },
    {
      name: "with its id only when no other has the name",
      wanted: { ticker: "XAU.GRAM" },
      found: gold,
    },
    {
      name: "not in another account",
      wanted: { ticker: "AIR.PA", compteId: "cto" },
      found: undefined,
    },
  ])("$name", ({ wanted, found }) => {
    // The clone shares no reference with the list, so the match must come from the fields, while
    // `toBe` demands the stored object itself.
    expect(findLine(lines, structuredClone(wanted))).toBe(found);
  });
});

describe("buying by hand", () => {
  const bought = line({ quantite: 30, prixRevient: 120, stopLoss: 90 });

  test("more of a held share joins its line at the average cost", () => {
    const held = line({ nom: "Mon Airbus", notes: "fidèle" });
    const [joined, ...others] = withPurchase([held], bought);
    // 10 shares at 100 and 30 at 120 cost 4600 together, which makes 115 for each of the 40.
    expect(joined).toMatchObject({
      nom: "Mon Airbus",
      notes: "fidèle",
      quantite: 40,
      prixRevient: 115,
      stopLoss: 90,
    });
    expect(others).toEqual([]);
  });

  test.each([
    { name: "another currency", held: line({ devise: "USD" }) },
    { name: "a value entered by hand", held: line({ valorisationManuelle: true, coursManuel: 5 }) },
  ])("$name keeps its own line, which an id tells from the other", ({ held }) => {
    const lines = withPurchase([held], bought);
    expect(lines[0]).toBe(held);
    expect(lines[1]).toMatchObject({ quantite: 30, id: expect.any(String) });
    // The held line has no id, and a name without one prefers lines without one.
    expect(findLine(lines, held)).toBe(held);
  });

  test("a line that only has words for shares of the journal gets its own", () => {
    const named = line({ quantite: 0, notes: "souvenir" });
    expect(withPurchase([named], bought)).toEqual([{ ...bought, notes: "souvenir" }]);
  });
});

// `toStrictEqual` tells an absent field from one that holds undefined, which `toEqual` would let
// pass.
test("a field given as undefined is removed", () => {
  expect(withChanges(line({ notes: "x" }), { notes: undefined, quantite: 3 })).toStrictEqual(
    line({ quantite: 3 }),
  );
});

test.each<[string, Partial<Position>, number | undefined]>([
  ["of other shares", { quantite: 3 }, 0.9],
  ["in another currency", { devise: "GBP" }, undefined],
  ["bought on another day", { dateAchat: "2025-02-02" }, undefined],
])("a line %s: what its currency was worth", (_name, changes, eurRate) => {
  expect(withChanges(line({ devise: "USD", eurRate: 0.9 }), changes).eurRate).toBe(eurRate);
});
