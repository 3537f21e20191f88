/*
 * Checks which sentences count as advice, and that removing and counting them leaves the plain
 * information alone.
 */
import { expect, test } from "vitest";
import {
  countAdvice,
  isAdviceSentence,
  recommendedActionItems,
  stripAdviceSentences,
} from "./advice";
import type { StockAnalysis } from "./records";

// The rows cover distinct rules: an order at the start of a clause, as after the colon in the
// second, fixed phrases, and shares of a portfolio. "Sa position dominante. Marge de 12 %" stays
// information because the full stop parts the word from the percentage.
test.each([
  ["Réduisez la ligne avant les résultats", true],
  ["Le titre est cher : évitez de le renforcer", true],
  ["Les marges tiennent, hold until the results", true],
  ["Un objectif de cours de 80 € circule", true],
  ["Une hausse est à envisager", true],
  ["Garder une exposition de 5 à 10 % au secteur", true],
  ["Viser 3-5 % en position", true],
  ["L'entreprise limitera ses investissements", false],
  ["Le chiffre d'affaires progresse de 12 %", false],
  ["Sa position dominante. Marge de 12 %", false],
  ["", false],
])("%j advises: %s", (sentence, isAdvice) => {
  expect(isAdviceSentence(sentence)).toBe(isAdvice);
});

test("a text keeps its other sentences, a list its other points", () => {
  expect(stripAdviceSentences("La dette baisse. Vendez ! Les ventes montent.")).toBe(
    "La dette baisse. Les ventes montent.",
  );
  expect(recommendedActionItems("- Résultats le 12 mars ; achetez\n• Dette à refinancer")).toEqual([
    "Résultats le 12 mars",
    "Dette à refinancer",
  ]);
});

test("what is left out of an analysis is counted, wherever it stands", () => {
  const analysis = {
    synthese: "La dette baisse. Vendez !",
    points_cles: ["Marge de 12 %", ""],
    risques: ["Surveillez la dette", "Il faut craindre un procès", "Concurrence"],
    recommandation_action: "Achetez ; résultats le 12 mars",
  };
  // The four are "Vendez !", "Surveillez la dette", "Il faut craindre un procès" and "Achetez".
  // The empty point isn't counted.
  expect(countAdvice(analysis as StockAnalysis)).toBe(4);
});
