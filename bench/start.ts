import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import type { Plugin } from "vite";
import { launchBrowser, median, serve, storedDocuments } from "./application";

/**
 * Times the way from opening the application to its first figures. Each time stands beside
 * the one that an empty page with the same toolkit and the same start page needs to show a
 * figure, so that it means the same on any machine. The start page's splash, which goes at
 * its own time, lies above both.
 */
const ROUNDS = 11;
const ENTRY_COUNTS = [1_000, 15_000];

const emptyPage: Plugin = {
  name: "empty-page",
  transformIndexHtml: {
    order: "pre",
    handler: (html) => html.replace("/src/main.tsx", "/bench/emptyPage.tsx"),
  },
};

/** Runs in the page, before anything of its own. */
function watchForFigures(): void {
  const observer = new MutationObserver(() => {
    if (!/\d\s*€/.test(document.querySelector("main")?.textContent ?? "")) return;
    observer.disconnect();
    // Once the frame that holds them is drawn.
    requestAnimationFrame(() => setTimeout(() => performance.mark("first-figures")));
  });
  observer.observe(document, { childList: true, subtree: true, characterData: true });
}

async function timeToFigures(page: Page): Promise<number> {
  const mark = await page.waitForFunction(
    () => performance.getEntriesByName("first-figures")[0]?.startTime,
  );
  return (await mark.jsonValue()) as number;
}

/** The first visit, with nothing kept from an earlier one, and the next. */
async function visit(
  browser: Browser,
  url: string,
  documents: Record<string, string>,
): Promise<[first: number, next: number]> {
  const context = await browser.newContext({ locale: "fr-FR" });
  const page = await context.newPage();
  await page.goto(`${url}api/health`); // any answer of that address: its storage is what counts
  await page.evaluate((stored) => {
    for (const [key, text] of Object.entries(stored)) localStorage.setItem(key, text);
  }, documents);
  await page.addInitScript(watchForFigures);
  await page.goto(url);
  const first = await timeToFigures(page);
  await page.waitForTimeout(1_500); // for the worker, which keeps the files for the next visit
  await page.reload();
  const next = await timeToFigures(page);
  await context.close();
  return [first, next];
}

const folder = mkdtempSync(join(tmpdir(), "kvn-start-"));
const application = await serve(join(folder, "application"));
const empty = await serve(join(folder, "empty"), [emptyPage]);
const browser = await launchBrowser();
try {
  await visit(browser, application.url, storedDocuments(1)); // the browser's own start counts for neither
  const rows = [];
  for (const entryCount of ENTRY_COUNTS) {
    const documents = storedDocuments(entryCount);
    const visits: { application: [number, number]; empty: [number, number] }[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      visits.push({
        application: await visit(browser, application.url, documents),
        empty: await visit(browser, empty.url, documents),
      });
    }
    for (const [index, name] of ["first visit", "next visit"].entries()) {
      const ms = median(visits.map((times) => times.application[index] as number));
      const emptyMs = median(visits.map((times) => times.empty[index] as number));
      rows.push({
        entries: entryCount,
        "": name,
        "first figures ms": ms.toFixed(0),
        "empty page ms": emptyMs.toFixed(0),
        times: (ms / emptyMs).toFixed(2),
      });
    }
  }
  console.table(rows);
} finally {
  await browser.close();
  application.close();
  empty.close();
  rmSync(folder, { recursive: true, force: true });
}
