/*
 * Checks the automatic opening of the tour by starting from one state that passes and changing a
 * single field at a time, so that each refusal has one cause.
 */
import { expect, it } from "vitest";
import { shouldAutoOpenTour } from "./tourRules";

it("opens the tour for a newcomer only", () => {
  const newcomer = {
    isLoaded: true,
    wizardSeen: undefined,
    wizardSkipped: undefined,
    storedPositions: 0,
    hasOtherData: false,
    isDemoMode: false,
  };
  expect(shouldAutoOpenTour(newcomer)).toBe(true);
  for (const change of [{ isLoaded: false }, { wizardSeen: true }, { hasOtherData: true }]) {
    expect(shouldAutoOpenTour({ ...newcomer, ...change })).toBe(false);
  }
});
