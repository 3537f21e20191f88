/*
 * For NVDA quoted in USD, checks that both PEA types get false, while `cto`, which the guard
 * leaves alone, gets true.
 */
import { expect, test } from "vitest";
import { emptyManualTxForm } from "../form/manualTxForm";
import { peaStatus } from "./guards";

test.each([
  ["pea", false],
  ["pea-pme", false],
  ["cto", true],
] as const)("whether a %s may take an American share: %s", (type, answer) => {
  const form = { ...emptyManualTxForm(), ticker: "NVDA", deviseInstrument: "USD" };
  expect(peaStatus(form, { type }, {})).toBe(answer);
});
