import AxeBuilder from "@axe-core/playwright";
import { test as base, expect, type Page } from "@playwright/test";

/** Every test fails on an uncaught error or on something that the page's own policy blocked. */
export const test = base.extend<{ pageFaults: string[] }>({
  pageFaults: [
    async ({ page }, use) => {
      const faults: string[] = [];
      page.on("pageerror", (error) => faults.push(error.message));
      page.on("console", (message) => {
        if (message.type() === "error" && message.text().includes("Content Security Policy")) {
          faults.push(message.text());
        }
      });
      await use(faults);
      expect(faults).toEqual([]);
    },
    { auto: true },
  ],
});

export { expect };

/** Opens a page of the application and waits until the splash has gone. */
export async function open(page: Page, path = "/synthese"): Promise<void> {
  await page.goto(`/#${path}`);
  await expect(page.locator("#kvn-splash")).toHaveCount(0);
}

/** What the next start finds in the browser's storage, as if it had been saved before. */
export async function store(page: Page, documents: Record<string, unknown>): Promise<void> {
  await page.addInitScript((entries) => {
    if (sessionStorage.getItem("seeded")) return; // a reload keeps what the test has done
    sessionStorage.setItem("seeded", "yes");
    for (const [key, value] of Object.entries(entries)) {
      localStorage.setItem(`kvn:${key}`, JSON.stringify(value));
    }
  }, documents);
}

/** Leaves room for so many more characters in local storage. */
export async function leaveRoom(page: Page, length: number): Promise<void> {
  await page.evaluate((left) => {
    let [fits, fitsNot] = [0, 10_000_000];
    while (fitsNot - fits > 1) {
      const middle = Math.floor((fits + fitsNot) / 2);
      try {
        localStorage.setItem("filler", " ".repeat(middle));
        fits = middle;
      } catch {
        fitsNot = middle;
      }
    }
    localStorage.setItem("filler", " ".repeat(fits - left));
  }, length);
}

/** The amounts with which the overview begins, as they are written there. */
export async function headlineFigures(page: Page): Promise<string[]> {
  await open(page, "/synthese");
  const cards = page.locator("main .grid").first().locator("> *");
  const read = async () => (await cards.allInnerTexts()).slice(0, 3);
  await expect.poll(async () => (await read()).join()).toContain("24h"); // the quotes have come
  return read();
}

/** No barrier for people who read by keyboard, screen reader or with low vision. */
export async function expectAccessible(page: Page): Promise<void> {
  const { violations } = await new AxeBuilder({ page })
    .withTags(["wcag2a", "wcag2aa", "wcag21a", "wcag21aa"])
    .analyze();
  const found = violations.map(({ id, nodes }) => ({
    rule: id,
    places: nodes.slice(0, 3).map((node) => node.html.slice(0, 160)),
  }));
  expect(found).toEqual([]);
}

/** And only downwards: a page that moves as a whole takes its navigation along. */
export async function expectOnlyMainScrolls(page: Page): Promise<void> {
  const overflow = await page.evaluate(() => {
    const main = document.querySelector("main");
    return Math.max(
      document.documentElement.scrollWidth - innerWidth,
      document.documentElement.scrollHeight - innerHeight,
      main ? main.scrollWidth - main.clientWidth : 0,
    );
  });
  expect(overflow).toBeLessThanOrEqual(0);
}

const openedAt = "2019-03-15T00:00:00.000Z";

/** A PEA with thirty shares of TotalEnergies. */
export const peaPortfolio = {
  positions: [
    {
      ticker: "TTE.PA",
      nom: "TotalEnergies",
      quantite: 30,
      prixRevient: 48,
      stopLoss: null,
      devise: "EUR",
      type: "ACTION",
      compte: "PEA",
      compteId: "pea-default",
    },
  ],
  accounts: [
    {
      id: "pea-default",
      type: "pea",
      label: "PEA Boursorama",
      currency: "EUR",
      liquidites: 1723.7,
      apportsNets: 1500,
      createdAt: openedAt,
      ownerId: "moi",
    },
  ],
  liquidites: { PEA: 1723.7, CTO: 0 },
  apportsNets: { PEA: 1500, CTO: 0 },
};
