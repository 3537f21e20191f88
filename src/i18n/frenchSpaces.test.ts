/*
 * Pins which spaces and minus signs get bound by comparing whole strings.
 */
import { expect, test } from "vitest";
import { bindFrenchPunctuation, bindMinus } from "./frenchSpaces";

test.each([
  ["Supprimer « Léa » ?", "Supprimer «_Léa_»_?"],
  ["Taux : 17,2 % ; net : 5 €", "Taux_: 17,2_%_; net_: 5_€"],
  ["| Nom | Valeur |\n| --- | :--- |", "| Nom | Valeur |\n| --- | :--- |"],
])("%s keeps its marks on the line of their word", (text, bound) => {
  // An underscore stands for the no-break space, which would look like a plain space in a failure
  // message.
  expect(bindFrenchPunctuation(text).replaceAll("\u00a0", "_")).toBe(bound);
});

test("an English amount keeps its minus on its line", () => {
  expect(bindMinus("fall to -€5 on 2026-12-24")).toBe("fall to -\u2060€5 on 2026-12-24");
});
