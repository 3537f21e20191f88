import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import type { AddressInfo } from "node:net";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { Plugin } from "vite";
import { findChromium } from "../scripts/chromium.mjs";
import { median, serve, storedDocuments } from "./application";

/**
 * Times the way from opening the application to its first figures. Each time stands beside
 * the one that an empty page with the same toolkit and the same start page needs to show a
 * figure, so that it means the same on any machine. The start page's splash, which goes at
 * its own time, lies above both.
 *
 * The page tells its times itself: with an inspector attached, the browser reads the whole
 * script anew for the stack of every request.
 */
const ROUNDS = 7;
const ENTRY_COUNTS = [1_000, 15_000];
const VISITS = ["first visit", "second visit", "third visit"];

/** Runs in the page, before anything of its own. */
function watchForFigures(): void {
  if (location.search === "?household") {
    const request = new XMLHttpRequest();
    request.open("GET", "./api/documents", false);
    request.send();
    for (const [key, text] of Object.entries(JSON.parse(request.responseText))) {
      localStorage.setItem(key, String(text));
    }
    stop();
    setTimeout(() => fetch("./api/seen?ms=0"), 1_000); // the browser hears of them by then
    return;
  }
  const observer = new MutationObserver(() => {
    if (!/\d\s*€/.test(document.querySelector("main")?.textContent ?? "")) return;
    observer.disconnect();
    // Once the frame that holds them is drawn.
    requestAnimationFrame(() =>
      setTimeout(async () => {
        const ms = performance.now();
        await navigator.serviceWorker.ready; // the worker keeps the files for the next visit
        setTimeout(() => fetch(`./api/seen?ms=${ms}`), 1_500);
      }),
    );
  });
  observer.observe(document, { childList: true, subtree: true, characterData: true });
}

const watched: Plugin = {
  name: "watch-for-figures",
  transformIndexHtml: () => [
    { tag: "script", children: `(${watchForFigures})()`, injectTo: "head-prepend" },
  ],
};

const emptyPage: Plugin = {
  name: "empty-page",
  transformIndexHtml: {
    order: "pre",
    handler: (html) => html.replace("/src/main.tsx", "/bench/emptyPage.tsx"),
  },
};

const folder = mkdtempSync(join(tmpdir(), "kvn-start-"));
let documents: Record<string, string> = {};
let seen = (_ms: number) => {};
const routes = {
  "GET /documents": () => documents,
  "GET /seen": ({ query }: { query: URLSearchParams }) => seen(Number(query.get("ms"))),
};
const application = await serve(join(folder, "application"), [watched], routes);
const empty = await serve(join(folder, "empty"), [watched, emptyPage], routes);

async function findFreePort(): Promise<number> {
  const server = createServer();
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  await new Promise((resolve) => server.close(resolve));
  return port;
}

/** The visits of a household to this address, in a browser that has never been there. */
async function visit(url: string): Promise<number[]> {
  const port = await findFreePort();
  const profile = mkdtempSync(join(folder, "profile-"));
  const browser = spawn(
    findChromium() ?? "chromium",
    [
      "--headless=new",
      "--no-sandbox",
      "--no-first-run",
      "--lang=fr-FR",
      `--remote-debugging-port=${port}`,
      `--user-data-dir=${profile}`,
      "about:blank",
    ],
    { stdio: "ignore" },
  );
  const tabs = `http://127.0.0.1:${port}/json`;
  const timeOf = async (address: string) => {
    const time = new Promise<number>((resolve) => {
      seen = resolve;
    });
    const opened = await fetch(`${tabs}/new?${address}`, { method: "PUT" });
    const { id } = (await opened.json()) as { id: string };
    const ms = await Promise.race([time, wait(30_000, Number.NaN, { ref: false })]);
    if (Number.isNaN(ms)) throw new Error(`${address} has shown no figure.`);
    await fetch(`${tabs}/close/${id}`);
    await wait(300);
    return ms;
  };
  try {
    while (!(await fetch(tabs).catch(() => null))) await wait(50);
    await wait(500); // for what a browser does when it starts
    await timeOf(`${url}?household`);
    const times: number[] = [];
    for (const _ of VISITS) times.push(await timeOf(url));
    return times;
  } finally {
    browser.kill();
  }
}

try {
  const rows = [];
  for (const entryCount of ENTRY_COUNTS) {
    documents = storedDocuments(entryCount);
    const rounds: { ofApplication: number[]; ofEmpty: number[] }[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      rounds.push({ ofApplication: await visit(application.url), ofEmpty: await visit(empty.url) });
    }
    for (const [index, name] of VISITS.entries()) {
      const ms = median(rounds.map(({ ofApplication }) => ofApplication[index] as number));
      const emptyMs = median(rounds.map(({ ofEmpty }) => ofEmpty[index] as number));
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
  application.close();
  empty.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 200 });
}
