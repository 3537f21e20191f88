/*
 * Ends pages, windows and the whole browser around a save and checks what the next start finds.
 * Documents are made per year, so that a mixture of old and new can be recognised. startAgain
 * opens the app and sums up the stored documents, typeDeposit prepares an entry up to its last
 * click, and the tests differ in what they break in between: the process, a lock, local storage,
 * the disk or the browser's database. An entry counts as promised once the page has shown the
 * message in ADDED.
 */
import type { BrowserContext, CDPSession, Page } from "@playwright/test";
import { expect, leaveRoom, open, peaPortfolio, store, test } from "./kit";

const ENTRY_COUNT = 10_000;
/** A busy machine needs so much to read them. */
const START_MS = 60_000;

/** Unless it is shorter, a journal that fills more than half of what a browser keeps for a site. */
function journal(year: number, length = ENTRY_COUNT) {
  // The year must stay directly behind the prefix "manual:buy:", whose 11 characters startAgain
  // skips to read it. Days run from 1 to 28, valid in any month, and 50 tickers share the entries.
  return Array.from({ length }, (_, index) => ({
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

/** Documents that belong together: those of even years have a line, the others none. */
function documentsOf(year: number) {
  // The number of lines tells whether portfolio and journal are of the same year: 2000 goes with
  // one line, 2001 with none.
  const positions = year % 2 === 0 ? peaPortfolio.positions : [];
  return { portfolio: { ...peaPortfolio, positions }, transactions: journal(year) };
}

function backupOf(year: number): Buffer {
  const head = { version: 3, exported: "2026-01-02T10:00:00.000Z", scope: "portfolio" };
  return Buffer.from(JSON.stringify({ ...head, ...documentsOf(year) }));
}

interface Operation {
  name: string;
  /** Ends before the last click, which is given back. */
  prepare: (page: Page, year: number) => Promise<ReturnType<Page["getByRole"]>>;
  /** Some of its first writes, and some moments after the click in milliseconds. */
  writes: number[];
  moments: number[];
}

/**
 * The button comes back unclicked, so it can be the fatal last click of one operation and a mere
 * step in the preparation of the next.
 */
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
    // The backup is of another year than the stored documents, since the caller passes year + 1.
    // That is how old and new are told apart afterwards.
    prepare: async (page, year) => {
      await page
        .locator("input[type=file]")
        .first()
        .setInputFiles({
          name: "kvn.kvnbackup",
          mimeType: "application/json",
          buffer: backupOf(year),
        });
      return page.getByRole("dialog").getByRole("button", { name: "Importer et recharger" });
    },
    writes: [2, 3, 4],
    moments: [1_100, 1_400, 1_800, 2_500], // the copy of the old data takes its second first
  },
];

/** The page stops at its n-th write, until the test ends its process. */
async function stopAtWrite(page: Page, count: number): Promise<void> {
  // setItem and removeItem share one counter. With count 3 the first two writes go through and the
  // third loops forever before it touches the storage. With infinity the condition is never met
  // and the page runs on.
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
  let isDead = false;
  const crashed = page.waitForEvent("crash").then(() => {
    isDead = true;
  });
  // The command may be lost, so it is sent again each second until the crash event arrives. Its
  // answer isn't awaited, as a dead page may give none.
  while (!isDead) {
    void session.send("Page.crash").catch(() => {}); // lost on a page that begins to load again
    await Promise.race([crashed, new Promise((resolve) => setTimeout(resolve, 1_000))]);
  }
  await page.close();
}

/** What a start makes of the documents once it has settled. */
async function startAgain(page: Page) {
  await page.goto("/#/parametres?tab=data");
  await expect(page.getByRole("button", { name: "Charger un portefeuille de démo" })).toBeEnabled({
    timeout: START_MS,
  });
  const read = () =>
    page.evaluate(() => {
      const stored = (key: string) => JSON.parse(localStorage.getItem(`kvn:${key}`) ?? "null");
      const entries: { id: string; date?: string }[] = stored("transactions");
      // Entries without a date are left out, and an id that occurs twice counts once.
      const ids = entries.filter(({ date }) => date).map(({ id }) => id);
      return {
        isDemo: stored("portfolio").isDemoMode === true || stored("pre_demo_backup") !== null,
        entries: new Set(ids).size,
        years: [...new Set(ids.map((id) => id.slice(11, 15)))],
        lines: stored("portfolio").positions.length,
      };
    });
  // The start may still be putting the old documents back, so the end of the demonstration is
  // awaited before the figures are read for good.
  await expect.poll(async () => (await read()).isDemo).toBe(false);
  return read();
}

for (const { name, prepare, writes, moments } of OPERATIONS) {
  test(`whenever the page dies while ${name}, the next start finds every entry`, async ({
    context,
  }) => {
    test.setTimeout(240_000);
    // lines is 1 for even years and 0 for odd ones, as in documentsOf: (2000 + 1) % 2 = 1.
    const whole = (year: number) => {
      return { isDemo: false, entries: ENTRY_COUNT, years: [String(year)], lines: (year + 1) % 2 };
    };
    // Two ways to die: stuck at a given write, which gets five seconds to be reached, or at a
    // given moment with no write held up.
    const ends = [
      ...writes.map((write) => ({ write, moment: 5_000 })),
      ...moments.map((moment) => ({ write: Number.POSITIVE_INFINITY, moment })),
    ];
    let page = await context.newPage();
    await store(page, {
      ...documentsOf(2000),
      settings: { autoUpdateAuLancement: false, wizardSeen: true },
    });
    expect(await startAgain(page)).toEqual(whole(2000));
    let year = 2000;
    for (const { write, moment } of ends) {
      const button = await prepare(page, year + 1);
      const session = await context.newCDPSession(page);
      await stopAtWrite(page, write);
      // The click may never be answered because the page hangs or dies, so it is neither awaited
      // nor allowed to fail the test.
      void button.click({ noWaitAfter: true }).catch(() => {});
      await new Promise((resolve) => setTimeout(resolve, moment));
      await endProcess(page, session);

      page = await context.newPage();
      const found = await startAgain(page);
      // A restored backup may have arrived or not, but whole: if 2001 is found instead of 2000, it
      // becomes the state expected from here on. A mixture of both years still fails below, as
      // years then has two members. The demonstration must leave the year as it was.
      if (name === "restoring a backup" && found.years[0] !== String(year)) year += 1;
      expect(found, `killed at write ${write}, after ${moment} ms`).toEqual(whole(year));
    }
  });
}

/** Gives back the button that saves it. */
async function typeDeposit(page: Page) {
  await page.goto("/#/transactions");
  await page.getByRole("button", { name: "Ajouter", exact: true }).click();
  const dialog = page.getByTestId("transaction-dialog");
  await dialog.getByLabel("Type").selectOption("CASH_DEPOSIT");
  await dialog.getByLabel(/^Montant/).fill("100");
  return dialog.getByRole("button", { name: "Ajouter", exact: true });
}

const ADDED = /Transaction ajoutée/;
const settings = { autoUpdateAuLancement: false, wizardSeen: true };

test("an entry that was said to be saved is there after the page died at once, in every window", async ({
  context,
}) => {
  const dying = await context.newPage();
  await store(dying, { ...documentsOf(2001), settings });
  const other = await context.newPage();
  await other.goto("/#/transactions");
  const session = await context.newCDPSession(dying);
  await (await typeDeposit(dying)).click();
  await expect(dying.getByText(ADDED)).toBeVisible();
  await endProcess(dying, session);
  await expect(other.getByText(String(ENTRY_COUNT + 1), { exact: true })).toBeVisible();
  await other.close();
  const next = await context.newPage();
  await expect
    .poll(async () => (await startAgain(next)).entries, { timeout: 2 * START_MS })
    .toBe(ENTRY_COUNT + 1);
});

test("two windows that save at the same moment keep both entries", async ({ context }) => {
  const windows = [await context.newPage(), await context.newPage()];
  if (windows[0]) await store(windows[0], { ...documentsOf(2000), settings });
  const buttons = [];
  for (const page of windows) buttons.push(await typeDeposit(page));
  // Two clicks from the test would come one after the other. Instead each page sets its own timer
  // to a common time 1.5 seconds ahead.
  const moment = Date.now() + 1_500;
  for (const save of buttons) {
    await save.evaluate(
      (button, at) => void setTimeout(() => (button as HTMLElement).click(), at - Date.now()),
      moment,
    );
  }
  for (const page of windows) {
    await expect(page.getByText(ADDED)).toBeVisible({ timeout: START_MS });
  }
  const count = () =>
    windows[0]?.evaluate(() => {
      const entries: { date?: string }[] = JSON.parse(
        localStorage.getItem("kvn:transactions") ?? "[]",
      );
      return entries.filter(({ date }) => date).length;
    });
  await expect.poll(count).toBe(ENTRY_COUNT + 2);
});

test("a window that slept in the middle of its save, and another that saved meanwhile, keep both entries", async ({
  context,
}) => {
  const [sleeping, awake] = [await context.newPage(), await context.newPage()];
  await store(sleeping, { ...documentsOf(2000), transactions: journal(2000, 10), settings });
  const saves = [await typeDeposit(sleeping), await typeDeposit(awake)];
  await sleeping.evaluate(() => {
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = function (...args) {
      // The original is put back first, so just one write sleeps. The loop blocks the whole page,
      // as if it were suspended, and then writes as if no time had passed.
      IDBObjectStore.prototype.put = put;
      const wakesAt = Date.now() + 25_000; // by then others take its lock away
      while (Date.now() < wakesAt);
      return put.apply(this, args);
    };
  });
  // Both clicks go off without waiting, since the first page can't answer while it sleeps.
  for (const save of saves) void save.click({ noWaitAfter: true }).catch(() => {});
  for (const page of [sleeping, awake]) {
    await expect(page.getByText(ADDED)).toBeVisible({ timeout: START_MS });
  }
  await expect.poll(async () => (await startAgain(awake)).entries).toBe(12);
});

test("an entry of another window that this one deletes doesn't come back after the browser's death", async ({
  context,
}) => {
  const [ours, theirs] = [await context.newPage(), await context.newPage()];
  await store(ours, { ...documentsOf(2000), settings });
  await (await typeDeposit(ours)).click();
  await expect(ours.getByText(ADDED)).toBeVisible();
  await ours.keyboard.press("Escape");
  const save = await typeDeposit(theirs);
  await theirs
    .getByTestId("transaction-dialog")
    .getByLabel(/^Montant/)
    .fill("250");
  await save.click();
  await ours
    .getByRole("row", { name: /250,00/ })
    .getByRole("button")
    .click();
  await ours.getByRole("button", { name: "Supprimer", exact: true }).click();
  const question = ours.getByRole("dialog", { name: /^Supprimer cette transaction/ });
  await question.getByRole("button", { name: "Supprimer" }).click();
  await expect(ours.getByRole("row", { name: /250,00/ })).toHaveCount(0);
  await theirs.close();
  await ours.waitForTimeout(2_000); // local storage has followed
  // Local storage loses its entries, as if they had not reached the disk. The start has to get
  // them from elsewhere in the browser, with the first deposit and without the deleted one: 10,000
  // + 1.
  await ours.evaluate(() => {
    localStorage.setItem("kvn:transactions", "[]");
    localStorage.removeItem("kvn:saves");
  });
  await ours.close();
  expect((await startAgain(await context.newPage())).entries).toBe(ENTRY_COUNT + 1);
});

/** As in a crash or without power: nothing more reaches the disk. */
async function killBrowser(context: BrowserContext): Promise<void> {
  const session = await context.browser()?.newBrowserCDPSession();
  const { processInfo = [] } = (await session?.send("SystemInfo.getProcessInfo")) ?? {};
  const id = processInfo.find(({ type }) => type === "browser")?.id;
  if (!id) throw new Error("no browser");
  const closed = context.waitForEvent("close");
  // The minus sign addresses a process group on POSIX systems. SIGKILL can't be caught, so the
  // browser gets no chance to write anything in closing.
  process.kill(-id, "SIGKILL"); // with all processes that it has started
  await closed;
}

for (const entryCount of [100, ENTRY_COUNT]) {
  test(`entries that were said to be saved are there after the browser died, beside ${entryCount} others`, async ({
    playwright,
  }, testInfo) => {
    test.setTimeout(240_000);
    const start = async () => {
      // The profile is a folder on disk that every start of this test shares, so a new browser
      // finds what the killed one left. A persistent context usually has a page already, which is
      // then used.
      const context = await playwright.chromium.launchPersistentContext(
        testInfo.outputPath("profile"),
      );
      const [page = await context.newPage()] = context.pages();
      return { context, page };
    };
    const first = await start();
    await store(first.page, {
      ...documentsOf(2000),
      transactions: journal(2000, entryCount),
      settings,
    });
    await open(first.page, "/aide");
    await first.context.close(); // in peace: what was there before is on the disk

    let expected = entryCount;
    // Each round adds two entries and kills the browser, first at once, then after three seconds:
    // 100 becomes 102, then 104.
    for (const secondsLater of [0, 3]) {
      const { context, page } = await start();
      for (const _ of ["one", "another"]) {
        await (await typeDeposit(page)).click();
        await expect(page.getByText(ADDED)).toBeVisible();
        // The reload makes the next entry start from what a new page reads, not from the memory of
        // the one before.
        await page.reload();
        expected += 1;
      }
      await page.waitForTimeout(1_000 * secondsLater);
      await killBrowser(context);
      const next = await start();
      expect((await startAgain(next.page)).entries).toBe(expected);
      await next.context.close();
    }
  });
}

const FULL = /l'espace réservé aux données de KVN est plein/i;

test("in a browser that is nearly full a position is refused in words, and a deletion makes room", async ({
  page,
}) => {
  await store(page, { portfolio: peaPortfolio, settings });
  await open(page, "/comptes/pea-default");
  await leaveRoom(page, 950);
  const dialog = page.getByTestId("add-position-dialog");
  const add = async (name: string) => {
    await page.getByRole("button", { name: "Ajouter une position" }).click();
    await dialog.getByRole("combobox").fill(name);
    await page.getByRole("option").first().click();
    await dialog.getByLabel("Quantité").fill("4");
    await dialog.getByLabel(/^Prix de revient/).fill("100");
    await page.keyboard.press("Enter");
  };
  const rows = page.getByRole("row", { name: /^(TotalEnergies|Airbus|Danone|Orange)/ });
  let lines = 1;
  for (const name of ["airbus", "danone", "orange"]) {
    await add(name);
    // nth counts from 0, so with one line nth(1) is the row just added. Either it or the refusal
    // appears, depending on how much room is left.
    await expect(dialog.getByText(FULL).or(rows.nth(lines))).toBeVisible();
    if (await dialog.getByText(FULL).isVisible()) break;
    lines += 1;
  }
  // All three accepted would make 4, so at least one refusal is required.
  expect(lines).toBeLessThan(4);
  await page.reload();
  await expect(rows).toHaveCount(lines);
  await rows.first().hover();
  await rows.first().getByRole("button", { name: "Supprimer" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Supprimer" }).click();
  await expect(page.getByRole("dialog")).toHaveCount(0);
  await expect(rows).toHaveCount(lines - 1);
  await page.reload();
  // If there was one line, none is expected now, and a page that is still loading would pass for
  // that. The button shows that the account is drawn.
  await expect(page.getByRole("button", { name: "Ajouter une position" })).toBeVisible();
  await expect(rows).toHaveCount(lines - 1);
});

/** The browser's database ends a write as Chromium's does without room on the disk. */
function fillDisk(): void {
  const { put } = IDBObjectStore.prototype;
  const words = "Connection is closing because of: IO error: FILE_ERROR_NO_SPACE";
  // A transaction that a script aborts has null as its error, so this getter supplies the words
  // that a full disk would leave there.
  Object.defineProperty(IDBTransaction.prototype, "error", {
    get: () => new DOMException(words, "UnknownError"),
  });
  const ended = new Set<IDBTransaction>();
  IDBObjectStore.prototype.put = function (...args) {
    const { transaction } = this;
    // put itself returns its request as usual, and the transaction is aborted right after the
    // running code. The set keeps a second put in the same transaction from aborting it again,
    // which would throw.
    if (!ended.has(transaction)) queueMicrotask(() => transaction.abort());
    ended.add(transaction);
    return put.apply(this, args);
  };
  window.addEventListener("room", () => {
    IDBObjectStore.prototype.put = put;
  });
}

test("on a full disk an entry is refused in words, and saved once there is room", async ({
  page,
}) => {
  await store(page, { ...documentsOf(2000), transactions: journal(2000, 10), settings });
  const save = await typeDeposit(page);
  await page.evaluate(fillDisk);
  await save.click();
  await expect(page.getByText(/Le disque est plein/)).toBeVisible();
  await page.evaluate(() => window.dispatchEvent(new Event("room")));
  // The same button is still there after the refusal, so the deposit is saved without being typed
  // again.
  await save.click();
  await expect(page.getByText(ADDED)).toBeVisible();
  await expect.poll(async () => (await startAgain(page)).entries).toBe(11);
});

test("a database that opens slowly after a crash is waited for, and no older state is shown", async ({
  page,
}) => {
  await store(page, { ...documentsOf(2000), transactions: journal(2000, 10), settings });
  await (await typeDeposit(page)).click();
  await expect(page.getByText(ADDED)).toBeVisible();
  await page.reload(); // local storage has followed
  // Local storage is set back to the 10 entries without the deposit, an older state that the page
  // must not show while the database is slow.
  await page.evaluate(
    (entries) => {
      localStorage.setItem("kvn:transactions", entries);
      localStorage.removeItem("kvn:saves");
    },
    JSON.stringify(journal(2000, 10)),
  );
  await page.addInitScript(() => {
    const open = indexedDB.open.bind(indexedDB);
    // The real request is made on "answer" and not before. The object handed out until then has no
    // events of its own, just the onsuccess that the page sets on it.
    indexedDB.open = (...args) => {
      const slow = {} as IDBOpenDBRequest;
      window.addEventListener("answer", () => {
        const request = open(...args);
        request.onsuccess = (event) => {
          Object.assign(slow, { result: request.result });
          slow.onsuccess?.(event);
        };
      });
      return slow;
    };
  });
  await page.reload();
  await expect(page.getByText("Ouverture de vos données…")).toBeVisible();
  await page.waitForTimeout(6_000); // longer than a healthy database ever takes
  await expect(page.getByRole("button")).toHaveCount(0);
  await page.evaluate(() => window.dispatchEvent(new Event("answer")));
  await expect(page.getByRole("row", { name: /100,00/ })).toHaveCount(1);
});

/**
 * Both run before the page's own code, by addInitScript. In one case there is no database object,
 * in the other opening it throws at once instead of reporting an error event later.
 */
const REFUSALS: Record<string, () => void> = {
  "is missing": () => Object.defineProperty(window, "indexedDB", { value: undefined }),
  refuses: () => {
    indexedDB.open = () => {
      throw new DOMException("refused", "SecurityError");
    };
  },
};

for (const [refusal, refuse] of Object.entries(REFUSALS)) {
  test(`where the browser's database ${refusal}, an entry is saved all the same`, async ({
    page,
  }) => {
    await page.addInitScript(refuse);
    await store(page, { ...documentsOf(2000), transactions: journal(2000, 10), settings });
    await (await typeDeposit(page)).click();
    await expect(page.getByText(ADDED)).toBeVisible();
    expect((await startAgain(page)).entries).toBe(11);
  });
}
