import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Browser, CDPSession, Locator, Page } from "playwright-core";
import { launchBrowser, median, serve, storedDocuments } from "./application";

/**
 * What a person waits for in a large portfolio, until he sees the answer, and the work that the page
 * has with it: all that its main thread computes and draws, other programs left aside. Once on this
 * processor and once on one four times slower, as phones have it. The work of parsing the journal
 * stands beside, so that the figures mean the same on any machine.
 */
const ENTRY_COUNT = 15_000;
const ROUNDS = 5;
const SLOWDOWNS = [1, 4];
/** A page that has done next to nothing for so long has finished what was set off before. */
const QUIET_MS = 1_000;
const NEXT_TO_NOTHING_MS = 30;

/** What is pressed, or the page that is opened, and how the answer shows. */
type Action = [press: Locator | string, answer: string];

/** Runs in the page: the time until the frame that first shows such an element. */
function actAndSee(pressed: Element, [address = "", answer = ""]: string[]): Promise<number> {
  return new Promise((resolve) => {
    const start = performance.now();
    const observer = new MutationObserver(() => {
      if (!document.querySelector(answer)) return;
      observer.disconnect();
      requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)));
    });
    observer.observe(document, { childList: true, subtree: true });
    if (address) location.hash = address;
    else (pressed as HTMLElement).click();
  });
}

/** Opens another page first, and lets it come to rest. */
type OpenPage = (path: string) => Promise<void>;

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name }).first();

/** The answer takes the dialog's place once the page behind it shows the new figures. */
async function enterPurchase(page: Page, openPage: OpenPage): Promise<Action> {
  await openPage("/transactions");
  await page.getByRole("button", { name: "Ajouter", exact: true }).click();
  const dialog = page.getByTestId("transaction-dialog");
  await dialog.getByRole("combobox", { name: /^Tapez/ }).fill("Company");
  await page
    .getByRole("option", { name: /Company/ })
    .first()
    .click();
  await dialog.getByLabel("Quantité").fill("3");
  await dialog.getByLabel("Prix unitaire").fill("120");
  return [dialog.locator("[type=submit]"), "[role=dialog]:not([data-testid=transaction-dialog])"];
}

/** Each begins with what leads to it. The dialogs are opened for the first time since the start. */
const ACTIONS: Record<string, (page: Page, openPage: OpenPage) => Promise<Action>> = {
  "a position opened": async (page) => [
    page.locator("main li button").filter({ hasText: "Company" }).first(),
    "[data-testid=position-detail]",
  ],
  "an import opened": async (page) => [
    button(page, "Importer un fichier broker"),
    "[data-testid=import-broker]",
  ],
  "a sector opened": async (page) => [button(page, /Non catégorisé.*%/), "[role=dialog]"],
  "the tax summary opened": async (page, openPage) => {
    await openPage("/comptes/pea-default");
    return [button(page, "IFU"), "[data-testid=ifu-export]"];
  },
  "a purchase saved": enterPurchase,
  "an account opened": async (_, openPage) => {
    await openPage("/comptes");
    return ["#/comptes/pea-default", "[data-testid=account-detail-net-of-tax]"];
  },
  "the projection opened": async (_, openPage) => {
    await openPage("/comptes");
    return ["#/projection", "[data-testid=perimetre-capital]"];
  },
  "all positions side by side": async (page, openPage) => {
    await openPage("/decisions?tab=comparer");
    return [page.getByRole("checkbox", { name: /^Sélectionner toutes/ }), "th[scope=row]"];
  },
};

/** What the page's main thread has worked so far. */
async function mainThreadMs(session: CDPSession): Promise<number> {
  const { metrics } = await session.send("Performance.getMetrics");
  return (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN) * 1000;
}

async function settle(session: CDPSession): Promise<void> {
  let worked = Number.NEGATIVE_INFINITY;
  for (;;) {
    const now = await mainThreadMs(session);
    if (now - worked < NEXT_TO_NOTHING_MS) return;
    worked = now;
    await new Promise((resolve) => setTimeout(resolve, QUIET_MS));
  }
}

const PARSING = "the journal parsed";

/** Runs in the page. */
function parseJournal(): number {
  const start = performance.now();
  JSON.parse(localStorage.getItem("kvn:transactions") ?? "");
  return performance.now() - start;
}

/** A page that has just started, as a person finds it who opens the application. */
async function startPage(browser: Browser, url: string): Promise<Page> {
  const page = await browser.newPage({ locale: "fr-FR", serviceWorkers: "block" });
  await page.goto(`${url}api/health`);
  await page.evaluate((stored) => {
    for (const [key, text] of Object.entries(stored)) localStorage.setItem(key, text);
  }, storedDocuments(ENTRY_COUNT));
  await page.goto(url);
  await page.getByRole("heading", { name: "Répartition globale par secteur" }).waitFor();
  return page;
}

interface Times {
  seenMs: number[];
  workMs: number[];
}

/** Every action once, each at its own time. */
async function measure(
  browser: Browser,
  url: string,
  slowdown: number,
  note: (action: string, seenMs: number, workMs: number) => void,
): Promise<void> {
  const page = await startPage(browser, url);
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const time = async (action: string, act: () => Promise<number>) => {
    await settle(session);
    await session.send("Emulation.setCPUThrottlingRate", { rate: slowdown });
    const before = await mainThreadMs(session);
    const seenMs = await act();
    note(action, seenMs, (await mainThreadMs(session)) - before);
    await session.send("Emulation.setCPUThrottlingRate", { rate: 1 });
  };
  const openPage = async (path: string) => {
    await page.evaluate((hash) => {
      location.hash = hash;
    }, path);
    await settle(session);
  };
  for (const [action, prepare] of Object.entries(ACTIONS)) {
    const [press, answer] = await prepare(page, openPage);
    const isAddress = typeof press === "string";
    const pressed = isAddress ? page.locator("body") : press;
    await time(action, () => pressed.evaluate(actAndSee, [isAddress ? press : "", answer]));
    await page.keyboard.press("Escape");
  }
  await time(PARSING, () => page.evaluate(parseJournal));
  await page.close();
}

const folder = mkdtempSync(join(tmpdir(), "kvn-pages-"));
const application = await serve(folder);
const browser = await launchBrowser();
try {
  for (const slowdown of SLOWDOWNS) {
    const times = new Map<string, Times>();
    for (let round = 0; round < ROUNDS; round += 1) {
      await measure(browser, application.url, slowdown, (action, seenMs, workMs) => {
        const known = times.get(action) ?? { seenMs: [], workMs: [] };
        known.seenMs.push(seenMs);
        known.workMs.push(workMs);
        times.set(action, known);
      });
    }
    const parsing = median(times.get(PARSING)?.workMs ?? []);
    console.info(`${ENTRY_COUNT} entries, processor ${slowdown} times slower`);
    console.table(
      Array.from(times, ([action, { seenMs, workMs }]) => ({
        action,
        "seen after ms": median(seenMs).toFixed(0),
        "work ms": median(workMs).toFixed(0),
        "times the parsing": (median(workMs) / parsing).toFixed(1),
      })),
    );
  }
} finally {
  await browser.close();
  application.close();
  rmSync(folder, { recursive: true, force: true });
}
