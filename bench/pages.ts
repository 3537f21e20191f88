import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { CDPSession, Page } from "playwright-core";
import { launchBrowser, median, serve, storedDocuments } from "./application";

/**
 * The work that a page has with what a person does in a large journal, until he sees the answer:
 * all that its main thread computes and draws, other programs left aside. It stands beside the
 * work of parsing the journal.
 */
const ENTRY_COUNT = 15_000;
const ROUNDS = 5;
/** Longer than anything that an action sets off. */
const SETTLED_MS = 2_000;

async function openPage(page: Page, path: string): Promise<void> {
  await page.evaluate((hash) => {
    location.hash = hash;
  }, path);
}

/** Runs in the page: ends with the frame that first shows such an element. */
function actAndSee([act = "", answer = ""]: string[]): Promise<void> {
  return new Promise((resolve) => {
    const observer = new MutationObserver(() => {
      if (!document.querySelector(answer)) return;
      observer.disconnect();
      requestAnimationFrame(() => setTimeout(resolve));
    });
    observer.observe(document, { childList: true, subtree: true });
    if (act.startsWith("#")) location.hash = act;
    else document.querySelector<HTMLElement>(act)?.click();
  });
}

async function enterDeposit(page: Page) {
  await openPage(page, "/transactions");
  await page.getByRole("button", { name: "Ajouter", exact: true }).click();
  const dialog = page.getByTestId("transaction-dialog");
  await dialog.getByLabel("Type").selectOption("CASH_DEPOSIT");
  await dialog.getByLabel(/^Montant/).fill("100");
  return () =>
    page.evaluate(actAndSee, [
      "[data-testid=transaction-dialog] [type=submit]",
      "[role=dialog]:not([data-testid=transaction-dialog])",
    ]);
}

/** Each is prepared first, and gives back what is measured. */
const ACTIONS: Record<string, (page: Page) => Promise<() => Promise<unknown>>> = {
  "an entry saved": enterDeposit,
  "an account opened": async (page) => {
    await openPage(page, "/comptes");
    return () =>
      page.evaluate(actAndSee, [
        "#/comptes/pea-default",
        "[data-testid=account-detail-net-of-tax]",
      ]);
  },
  "the projection opened": async (page) => {
    await openPage(page, "/comptes");
    return () => page.evaluate(actAndSee, ["#/projection", "[data-testid=perimetre-capital]"]);
  },
  "the journal parsed": async (page) => () =>
    page.evaluate(() => JSON.parse(localStorage.getItem("kvn:transactions") ?? "").length),
};

async function mainThreadMs(session: CDPSession): Promise<number> {
  const { metrics } = await session.send("Performance.getMetrics");
  return (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN) * 1000;
}

const folder = mkdtempSync(join(tmpdir(), "kvn-pages-"));
const application = await serve(folder);
const browser = await launchBrowser();
try {
  const page = await browser.newPage({ locale: "fr-FR", serviceWorkers: "block" });
  await page.goto(`${application.url}api/health`);
  await page.evaluate((stored) => {
    for (const [key, text] of Object.entries(stored)) localStorage.setItem(key, text);
  }, storedDocuments(ENTRY_COUNT));
  await page.goto(application.url);
  await page.waitForTimeout(2 * SETTLED_MS);
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });

  const work = new Map(Object.keys(ACTIONS).map((name) => [name, [] as number[]]));
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const [name, prepare] of Object.entries(ACTIONS)) {
      const act = await prepare(page);
      await page.waitForTimeout(SETTLED_MS);
      const before = await mainThreadMs(session);
      await act();
      work.get(name)?.push((await mainThreadMs(session)) - before);
      await page.waitForTimeout(SETTLED_MS);
      await page.keyboard.press("Escape");
    }
  }
  const parsing = median(work.get("the journal parsed") ?? []);
  console.table(
    Array.from(work, ([name, times]) => ({
      entries: ENTRY_COUNT,
      action: name,
      "work ms": median(times).toFixed(0),
      "times the parsing": (median(times) / parsing).toFixed(1),
    })),
  );
} finally {
  await browser.close();
  application.close();
  rmSync(folder, { recursive: true, force: true });
}
