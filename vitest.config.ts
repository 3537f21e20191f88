/*
 * Splits the tests by file ending: .test.ts files run in plain Node, .test.tsx files under src run
 * in jsdom with the credits plugin.
 */
import { defineConfig } from "vitest/config";
import { credits } from "./scripts/credits.ts";

/**
 * Values are inserted as source text, so the inner quotes are needed: '"0"' becomes the string
 * "0", not a number.
 */
const define = {
  __BUILD_COMMIT__: '"test"',
  __BUILD_NUMBER__: '"0"',
  __BUILD_DATE__: '"2026-12-03"',
};

/** A busy machine needs so much; what hangs is told a little later. */
const testTimeout = 60_000;

export default defineConfig({
  test: {
    projects: [
      {
        define,
        test: {
          name: "rules",
          environment: "node",
          include: ["src/**/*.test.ts", "relay/**/*.test.ts"],
          setupFiles: ["src/testing/setupRules.ts"],
          testTimeout,
        },
      },
      {
        define,
        plugins: [credits()],
        test: {
          name: "screens",
          environment: "jsdom",
          include: ["src/**/*.test.tsx"],
          setupFiles: ["src/testing/setupScreens.ts"],
          testTimeout,
        },
      },
    ],
  },
});
