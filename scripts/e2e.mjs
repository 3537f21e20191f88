// Runs the browser tests against the built application; arguments go to the test runner.
import { spawnSync } from "node:child_process";
import { ensureChromium } from "./chromium.mjs";

const run = spawnSync(
  process.execPath,
  [
    "node_modules/@playwright/test/cli.js",
    "test",
    "--config",
    "e2e/playwright.config.ts",
    ...process.argv.slice(2),
  ],
  { stdio: "inherit", env: { ...process.env, CHROMIUM_PATH: ensureChromium() } },
);
process.exit(run.status ?? 1);
