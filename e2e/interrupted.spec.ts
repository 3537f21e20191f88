import type { CDPSession, Page } from "@playwright/test";
import { expect, peaPortfolio, store, test } from "./kit";

const ENTRY_COUNT = 10_000;

/** A journal that fills more than half of what a browser keeps for a site. */
function journal(year: number) {
  return Array.from({ length: ENTRY_COUNT }, (_, index) => ({
    id: `manual:buy:${year}-${index}`,
    type: "BUY",
    date: `${year}-03-${String((index % 28) + 1).padStart(2, "0")}T10:00:00.000Z`,
    accountId: "pea-default",
    source: "manual",
    ticker: `SOC${index % 50}.PA`,
    instrumentName: `Société numéro ${index % 50}`,
    quantity: 1,
    priceLocal: 40,
    deviseInstrument: "EUR",
    fxRate: 1,
    amountEur: -40,
  }));
}

const DOCUMENTS = {
  portfolio: peaPortfolio,
  transactions: journal(2020),
  settings: { autoUpdateAuLancement: false, wizardSeen: true },
};

const BACKUP = {
  version: 3,
  exported: "2026-01-02T10:00:00.000Z",
  scope: "portfolio",
  portfolio: { ...peaPortfolio, positions: [] },
  transactions: journal(2021),
};

interface Operation {
  name: string;
  /** Ends before the last click, which is given back. */
  prepare: (page: Page) => Promise<ReturnType<Page["getByRole"]>>;
  /** Some of its first writes, and some moments after the click in milliseconds. */
  writes: number[];
  moments: number[];
}

async function enterDemo(page: Page) {
  await page.getByRole("button", { name: "Charger un portefeuille de démo" }).click();
  return page.getByRole("dialog").getByRole("button", { name: "Charger la démo" });
}

const OPERATIONS: Operation[] = [
  {
    name: "entering the demonstration",
    prepare: enterDemo,
    writes: [2, 3, 4, 6, 9],
    moments: [50, 150, 300],
  },
  {
    name: "leaving the demonstration",
    prepare: async (page) => {
      await (await enterDemo(page)).click();
      await page.getByRole("button", { name: "Quitter le mode démo" }).click();
      return page.getByRole("button", { name: "Quitter la démo" });
    },
    writes: [2, 3, 4, 6, 9],
    moments: [50, 150, 300],
  },
  {
    name: "restoring a backup",
    prepare: async (page) => {
      await page
        .locator("input[type=file]")
        .first()
        .setInputFiles({
          name: "kvn.kvnbackup",
          mimeType: "application/json",
          buffer: Buffer.from(JSON.stringify(BACKUP)),
        });
      return page.getByRole("dialog").getByRole("button", { name: "Remplacer mes données" });
    },
    writes: [2, 3, 4],
    moments: [50, 150, 300],
  },
];

/** The page stops at its n-th write, until the test ends its process. */
async function stopAtWrite(page: Page, count: number): Promise<void> {
  await page.evaluate((last) => {
    let writes = 0;
    for (const name of ["setItem", "removeItem"] as const) {
      const write = Storage.prototype[name] as (...args: string[]) => void;
      Storage.prototype[name] = function (this: Storage, ...args: string[]) {
        writes += 1;
        while (writes >= last); // the write before is on its way, this one never comes
        write.apply(this, args);
      };
    }
  }, count);
}

async function endProcess(page: Page, session: CDPSession): Promise<void> {
  const crashed = page.waitForEvent("crash");
  void session.send("Page.crash").catch(() => {});
  await crashed;
  await page.close();
}

/** What a start makes of the documents once it has settled. */
async function startAgain(page: Page) {
  await page.goto("/#/parametres?tab=data");
  await expect(page.getByRole("button", { name: "Charger un portefeuille de démo" })).toBeEnabled();
  const read = () =>
    page.evaluate(() => {
      const stored = (key: string) => JSON.parse(localStorage.getItem(`kvn:${key}`) ?? "null");
      const ids: string[] = stored("transactions").map(({ id }: { id: string }) => id);
      return {
        isDemo: stored("portfolio").isDemoMode === true || stored("pre_demo_backup") !== null,
        entries: new Set(ids).size,
        years: [...new Set(ids.map((id) => id.slice(11, 15)))],
        lines: stored("portfolio").positions.length,
      };
    });
  await expect.poll(async () => (await read()).isDemo).toBe(false);
  return read();
}

for (const { name, prepare, writes, moments } of OPERATIONS) {
  test(`whenever the page dies while ${name}, the next start finds every entry`, async ({
    context,
  }) => {
    test.setTimeout(240_000);
    const old = { isDemo: false, entries: ENTRY_COUNT, years: ["2020"], lines: 1 };
    const restored = { isDemo: false, entries: ENTRY_COUNT, years: ["2021"], lines: 0 };
    const ends = [
      ...writes.map((write) => ({ write, moment: 2_500 })),
      ...moments.map((moment) => ({ write: Number.POSITIVE_INFINITY, moment })),
    ];
    let page = await context.newPage();
    await store(page, DOCUMENTS);
    expect(await startAgain(page)).toEqual(old);
    for (const { write, moment } of ends) {
      const button = await prepare(page);
      const session = await context.newCDPSession(page);
      await stopAtWrite(page, write);
      void button.click({ noWaitAfter: true }).catch(() => {});
      await new Promise((resolve) => setTimeout(resolve, moment));
      await endProcess(page, session);

      page = await context.newPage();
      const found = await startAgain(page);
      const possible = name === "restoring a backup" ? [old, restored] : [old];
      expect(possible, `killed at write ${write}, after ${moment} ms`).toContainEqual(found);
    }
  });
}
