/*
 * Runs the specs of this folder against a server that the run starts itself. `PORT` goes into the
 * base address, the server's command and its health address alike, so the three can't drift apart,
 * and tests begin once the health address answers.
 */
import { defineConfig } from "@playwright/test";

const PORT = Number(process.env.KVN_E2E_PORT ?? 4529);
/** The build to test. */
const PAGES = process.env.KVN_E2E_PAGES ?? "dist";

/**
 * With `reuseExistingServer: false`, a server already on the port stops the run instead of being
 * tested by mistake. The command runs one folder up, so a relative `PAGES` counts from there.
 */
export default defineConfig({
  testDir: ".",
  outputDir: "../test-results",
  fullyParallel: true,
  forbidOnly: !!process.env.CI,
  retries: 0,
  workers: 4,
  // What comes is waited for no longer than it takes; only a busy machine needs so much.
  timeout: 180_000,
  expect: { timeout: 20_000 },
  reporter: [["list"]],
  use: {
    baseURL: `http://localhost:${PORT}`,
    locale: "fr-FR",
    timezoneId: "Europe/Paris",
    viewport: { width: 1280, height: 900 },
    serviceWorkers: "block",
    screenshot: "only-on-failure",
    trace: "retain-on-failure",
    launchOptions: {
      ...(process.env.CHROMIUM_PATH ? { executablePath: process.env.CHROMIUM_PATH } : {}),
      args: ["--disable-background-networking", "--disable-component-update", "--disable-sync"],
    },
  },
  webServer: {
    command: `node --import tsx relay/main.ts --port ${PORT} --sample --pages ${PAGES}`,
    cwd: "..",
    url: `http://localhost:${PORT}/api/health`,
    reuseExistingServer: false,
    timeout: 30_000,
  },
});
