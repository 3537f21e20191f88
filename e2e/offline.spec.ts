/*
 * Checks how the application behaves when its server disappears and when a new version is
 * published. Each test gets its own server through the `site` fixture, with a private copy of the
 * built pages, so it can stop the server or alter the service worker file. Both tests begin with
 * openControlled, because offline loading and updates depend on a worker that is already in charge
 * of the page.
 */
import { appendFileSync, cpSync } from "node:fs";
import type { Server } from "node:http";
import type { AddressInfo } from "node:net";
import type { Page } from "@playwright/test";
import { sampleRoutes } from "../relay/sample/routes";
import { createRelay } from "../relay/server";
import { test as base, expect, store } from "./kit";

/** A server of the test's own, which can go away or bring a new version. */
const test = base.extend<{ site: { url: string; pages: string; stop: () => Promise<void> } }>({
  serviceWorkers: "allow",
  // Depending on `page` makes Playwright tear this fixture down first, so the server stops while
  // the page still exists.
  site: async ({ page: _page }, use, testInfo) => {
    const pages = testInfo.outputPath("pages");
    cpSync(process.env.KVN_E2E_PAGES ?? "dist", pages, { recursive: true });
    const server: Server = createRelay({
      pages,
      routes: { "GET /health": () => "up", ...sampleRoutes() },
    });
    // Port 0 lets the system pick a free port, which is read back below for the address.
    await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
    // close waits for open connections to end, so they are cut first. A test may stop the server
    // itself: the second call at teardown still resolves, because close also calls back when the
    // server is not running.
    const stop = async () => {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    };
    await use({ url: `http://localhost:${(server.address() as AddressInfo).port}`, pages, stop });
    await stop();
  },
});

async function openControlled(page: Page, url: string): Promise<void> {
  await page.goto(url);
  // The controller is null on a first visit until the worker claims the page, and it may still be
  // activating after that.
  await page.waitForFunction(() => navigator.serviceWorker.controller?.state === "activated");
}

test("after one visit every page opens without a network, and nothing stale is passed off as an answer", async ({
  page,
  site,
}) => {
  await openControlled(page, site.url);
  const devtools = await page.context().newCDPSession(page);
  const { installabilityErrors } = await devtools.send("Page.getInstallabilityErrors");
  // Playwright's contexts count as incognito, so that error says nothing about the application.
  expect(installabilityErrors.filter(({ errorId }) => errorId !== "in-incognito")).toEqual([]);

  // A 200 while the server runs shows that the address works, so the failure after the stop means
  // the worker did not answer from a cache.
  expect(await page.evaluate(() => fetch("/api/health").then(({ status }) => status))).toBe(200);
  await site.stop();
  const answer = page.evaluate(() => fetch("/api/health").then(({ status }) => status));
  await expect(answer).rejects.toThrow("Failed to fetch");

  await page.goto(`${site.url}/#/parametres`);
  // The goto changes only the fragment and loads nothing, so it takes the reload to fetch the
  // document without a server.
  await page.reload();
  await expect(page.getByRole("heading", { level: 1, name: "Paramètres" })).toBeVisible();
  await page.getByRole("navigation").getByRole("link", { name: "Comptes" }).click();
  await expect(page.getByRole("heading", { level: 1, name: "Comptes" })).toBeVisible();

  await page.goto(`${site.url}/#/aide?chapter=02-saisir-portefeuille`);
  const picture = page.getByRole("article").getByRole("img").first();
  // A broken picture still has its element, but its natural width stays 0.
  await expect
    .poll(() => picture.evaluate((img: HTMLImageElement) => img.naturalWidth))
    .toBeGreaterThan(0);
});

test("a new version waits for the user, and reloads only the window in which he accepts it", async ({
  page,
  site,
}) => {
  await store(page, { settings: { wizardSeen: true } });
  const other = await page.context().newPage();
  const windows = [page, other];
  for (const each of windows) {
    await openControlled(each, site.url);
    // The mark exists only in the live document, so a reload wipes it: a count of 1 means
    // untouched, 0 means reloaded.
    await each.evaluate(() => document.documentElement.setAttribute("data-unsaved", ""));
  }
  const isUntouched = (each: Page) => each.locator("html[data-unsaved]").count();

  // One changed byte in the worker's script is enough for the browser to install it as a new
  // version.
  appendFileSync(`${site.pages}/sw.js`, "\n// another version\n");
  await page.evaluate(async () => (await navigator.serviceWorker.ready).update());
  for (const each of windows) {
    await expect(each.getByText("Nouvelle version disponible")).toBeVisible();
    expect(await isUntouched(each)).toBe(1);
  }

  await page.getByRole("button", { name: "Mettre à jour" }).click();
  await expect.poll(() => isUntouched(page)).toBe(0);
  await expect(page.getByRole("heading", { level: 1 })).toBeVisible();
  await expect(page.getByText("Nouvelle version disponible")).toBeHidden();
  // Both windows share one worker, yet accepting in the first must not cost the other its unsaved
  // work.
  expect(await isUntouched(other)).toBe(1);
  await other.getByRole("button", { name: "Mettre à jour" }).click();
  await expect.poll(() => isUntouched(other)).toBe(0);
});
