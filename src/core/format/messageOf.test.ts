import { afterEach, expect, test } from "vitest";
import { switchLanguage } from "../../i18n/i18n";
import { messageOf } from "./messageOf";

afterEach(() => switchLanguage("fr"));

test.each([
  ["La source des données de marché est en panne (erreur 500).", /market data source is out/],
  ["Instrument inconnu : ZZZ", /doesn't know this instrument/],
  ["Disk full", /^Disk full$/],
])("an English reader is told « %s » in his language", async (french, english) => {
  expect(messageOf(new Error(french))).toBe(french);
  await switchLanguage("en");
  expect(messageOf(new Error(french))).toMatch(english);
});
