/*
 * The bench scripts share this ground. Vite builds the pages, a relay on the loopback interface
 * serves them beside its sample routes, and Chromium is launched to visit them. A generated
 * household is turned into the local storage texts that such a visit starts from, and repeated
 * timings are reduced to their median.
 */
import type { AddressInfo } from "node:net";
import { type Browser, chromium } from "playwright-core";
import { build, type Plugin } from "vite";
import type { Routes } from "../relay/router";
import { sampleRoutes } from "../relay/sample/routes";
import { createRelay } from "../relay/server";
import { findChromium } from "../scripts/chromium.mjs";
import { makeHousehold } from "./household";

/** Builds the pages into the folder and serves them with a relay of sample data. */
export async function serve(pages: string, plugins: Plugin[] = [], more: Routes = {}) {
  await build({ plugins, logLevel: "error", build: { outDir: pages, emptyOutDir: true } });
  // Routes in `more` are spread last, so one with the same key replaces a sample route.
  const server = createRelay({
    pages,
    routes: { "GET /health": () => "up", ...sampleRoutes(), ...more },
  });
  // Port 0 lets the system choose a free one, which can be read only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  return { url: `http://localhost:${port}/`, close: () => server.close() };
}

/** What local storage holds of a household that has invested for ten years. */
export function storedDocuments(entryCount: number): Record<string, string> {
  const { accounts, positions, quotes, fxRates, storedJournal } = makeHousehold(entryCount);
  return {
    "kvn:portfolio": JSON.stringify({ accounts, positions }),
    "kvn:history": JSON.stringify({ quotes, fxRates, lastUpdate: new Date().toISOString() }),
    "kvn:transactions": storedJournal,
    "kvn:settings": JSON.stringify({ wizardSeen: true }),
  };
}

export function launchBrowser(): Promise<Browser> {
  const executablePath = findChromium();
  return chromium.launch(executablePath ? { executablePath } : {});
}

export function median(times: number[]): number {
  // An even count yields the upper middle value: four times give index 2, the third smallest. No
  // times give NaN.
  return times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? Number.NaN;
}
