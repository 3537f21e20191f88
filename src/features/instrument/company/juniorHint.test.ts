/*
 * Runs `shouldShowJuniorHint` on real assessments instead of hand-made ones, so a change in how
 * `assessShare` classes a company shows up here too.
 */
import { expect, test } from "vitest";
import { resolveExpertSettings } from "../../../core/settings/expert";
import { share } from "../../../testing/companies";
import { assessShare } from "../../scoring/shareAssessment";
import { shouldShowJuniorHint } from "./JuniorHint";

test.each([
  { name: "a small miner", position: { marketCap: 40e6 }, isShown: true },
  { name: "a large company", position: { marketCap: 90e9 }, isShown: false },
  { name: "a dear share of unknown size", position: { coursActuel: 140 }, isShown: false },
  {
    name: "a small company's warrant",
    position: { marketCap: 40e6, isWarrant: true },
    isShown: false,
  },
])("without any figure, $name is called a junior: $isShown", ({ position, isShown }) => {
  // Neither averages nor fundamentals are given, so the cases differ only in the position itself:
  // its size, its price or its being a warrant.
  const averages = { ma50: null, ma200: null };
  const assessment = assessShare(share(position), null, averages, resolveExpertSettings(undefined));
  expect(shouldShowJuniorHint(assessment)).toBe(isShown);
});
