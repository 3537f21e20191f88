/*
 * Checks that failures worded in French alone are put into English for an English reader, and left
 * as they are for a French one.
 */
import { afterEach, expect, test } from "vitest";
import { switchLanguage } from "../../i18n/i18n";
import { messageOf } from "./messageOf";

// The first expectation of the next case needs French again.
afterEach(() => switchLanguage("fr"));

// Only part of each message has to match; "Disk full" fits no known pattern and comes through
// unchanged.
test.each([
  ["La source des données de marché est en panne (erreur 500).", /market data source is out/],
  ["Instrument inconnu : ZZZ", /doesn't know this instrument/],
  ["Code incorrect.", /^Incorrect code/],
  ["PIN incorrect ou fichier corrompu.", /^Wrong PIN/],
  ["Coffre verrouillé : écriture impossible avant déverrouillage.", /vault is locked/],
  ['Format v3 corrompu — "scope" invalide : "x"', /isn't a KVN backup/],
  ["Lecture impossible : relevé.xlsx", /couldn't be read/],
  ["Disk full", /^Disk full$/],
])("an English reader is told « %s » in his language", async (french, english) => {
  expect(messageOf(new Error(french))).toBe(french);
  await switchLanguage("en");
  expect(messageOf(new Error(french))).toMatch(english);
});
