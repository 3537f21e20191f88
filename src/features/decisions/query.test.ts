/*
 * Checks which tab a link opens and whether favourites come first; older or unknown tab names fall
 * back to the comparison.
 */
import { expect, test } from "vitest";
import { readDecisionsQuery } from "./query";

test.each([
  ["", "comparer", false],
  ["tab=favoris", "comparer", true],
  ["tab=portefeuille", "comparer", false],
  ["tab=allocation&favoris=only", "allocation", true],
  ["tab=unknown", "comparer", false],
])("a link with %j opens %s", (query, tab, startsWithFavorites) => {
  expect(readDecisionsQuery(new URLSearchParams(query))).toEqual({ tab, startsWithFavorites });
});
