/*
 * Checks that the early reading of the documents doesn't hang on a slow device test.
 */
import { expect, test, vi } from "vitest";
import { transactionStore } from "../../core/journal/transactionStore";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { installLocalStorage } from "../../testing/browserStorage";
import { readDocumentsEarly } from "./earlyDocuments";

test("a phone whose biometrics don't answer has its documents for the first drawing", async () => {
  installLocalStorage();
  vi.stubGlobal("kvnNative", {
    // This promise never settles. If the reading waited for it, the time limit would win and both
    // stores would still be unhydrated.
    isNativePlatform: () => true,
    biometrics: { isAvailable: () => new Promise(() => {}) },
  });
  await readDocumentsEarly();
  expect(portfolioStore.getState().hydrated).toBe(true);
  expect(transactionStore.getState().hydrated).toBe(true);
});
