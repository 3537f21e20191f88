/*
 * Checks what visitors need from the pages whatever they use them with: headings in order, targets
 * large enough, keys that work and colours that can be told apart. Each test starts from the
 * demonstration portfolio that beforeEach loads, and goTo moves on inside the same loaded app.
 * barriersIn does the measuring in the browser and returns its findings as text, so a failed
 * comparison with an empty list prints the elements concerned.
 */
import type { Locator, Page } from "@playwright/test";
import { expect, open, store, test } from "./kit";

const PAGES: [address: string, title: RegExp][] = [
  ["/synthese", /Synthèse globale/],
  ["/comptes", /Comptes/],
  ["/comptes/pea-default", /PEA/],
  ["/transactions", /Journal global/],
  ["/decisions", /Analyse/],
  ["/marches", /Marchés/],
  ["/projection", /Projection/],
  ["/parametres", /Paramètres/],
  ["/aide", /Aide/],
];

test.beforeEach(async ({ page }) => {
  await store(page, { settings: { wizardSeen: true } });
  await open(page);
  await page.getByRole("button", { name: /portefeuille de démonstration$/ }).click();
  await expect(page.getByTestId("net-worth-value")).toBeVisible();
});

/**
 * Changing just the hash keeps the page loaded with its state. The assignment returns before the
 * view is drawn, so the heading of level 1 is what tells that the new page is there.
 */
async function goTo(page: Page, address: string, title: RegExp): Promise<void> {
  await page.evaluate((to) => location.assign(`#${to}`), address);
  await expect(page.getByRole("heading", { level: 1, name: title })).toBeVisible();
}

/** What a keyboard, a screen reader or an unsteady hand would stumble over. */
async function barriersIn(part: Locator, levelAbove: number): Promise<string[]> {
  await expect(part.locator(".animate-spin")).toHaveCount(0);
  // This function runs in the browser and can't see the test's variables, so its constant and
  // helpers are inside and levelAbove is passed in.
  return part.evaluate((root, above) => {
    const MIN_TARGET_PX = 24;
    const shown = (selector: string) =>
      [...root.querySelectorAll(selector)].filter((element) => element.checkVisibility());
    const found: string[] = [];
    const report = (what: string, element: Element) =>
      found.push(`${what}: ${element.outerHTML.slice(0, 160)}`);

    let level = above;
    for (const heading of shown("h1, h2, h3, h4, h5, h6")) {
      const next = Number(heading.tagName[1]);
      // Going deeper is allowed by one step, going back by any number: h2 then h4 is reported
      // because 4 > 3, h4 then h2 is not.
      if (next > level + 1) report(`skips from level ${level}`, heading);
      level = next;
    }

    for (const chart of shown(".recharts-wrapper")) {
      const stops = [...chart.querySelectorAll("[tabindex='0']")];
      if (stops.length > 1) report("several stops in a chart", chart);
      for (const stop of stops) if (!stop.ariaLabel) report("no name", stop);
    }

    for (const control of shown("a[href], button, summary, select, input, textarea")) {
      // A link in a sentence is as high as its line.
      if (control.matches("a") && getComputedStyle(control).display === "inline") continue;
      const target = control.closest("label") ?? control;
      const own = target.getBoundingClientRect().height;
      const isForReadersOnly = own <= 1;
      // What reacts may be larger than what is seen.
      const around = getComputedStyle(target, "::after");
      // A button 16 px high whose absolute ::after measures 24 px counts as 24.
      const reach = around.position === "absolute" ? Number.parseFloat(around.height) : 0;
      const height = Math.max(own, reach);
      if (!isForReadersOnly && height < MIN_TARGET_PX) report(`${height} px high`, control);
    }
    return found;
  }, levelAbove);
}

test("every page has its headings in order, named charts and targets to hit", async ({ page }) => {
  test.slow(); // nine pages with their tabs
  const main = page.getByRole("main");
  for (const [address, title] of PAGES) {
    await goTo(page, address, title);
    expect(await barriersIn(main, 0), address).toEqual([]);
    // A page without a tablist gives an empty list here, and the loop is skipped.
    const tabs = main.getByRole("tablist").first().getByRole("tab");
    for (const tab of await tabs.all()) {
      await tab.click();
      expect(await barriersIn(main, 0), `${address}, ${await tab.innerText()}`).toEqual([]);
    }
  }
});

test("a dialog's parts belong to it, and the keys scroll what is only read", async ({ page }) => {
  const dialog = page.getByRole("dialog");
  const expectOwnParts = async () => {
    expect(await barriersIn(dialog, 1)).toEqual([]);
    await expect(dialog.getByRole("banner").or(dialog.getByRole("contentinfo"))).toHaveCount(0);
  };
  const losers = page.getByRole("heading", { name: "Plus fortes baisses" }).locator("../..");
  await losers.getByRole("button").first().click();
  await expectOwnParts();
  await page.keyboard.press("Escape");

  await page.getByRole("button", { name: /Nouveautés/ }).click();
  await expectOwnParts();
  const lastEntry = dialog.getByRole("listitem").last();
  // Without this the check after the End key would pass even if nothing had scrolled.
  await expect(lastEntry).not.toBeInViewport();
  await page.keyboard.press("End");
  await expect(lastEntry).toBeInViewport();
});

test("the arrow keys move a chart's figures, and a slider says what it shows", async ({ page }) => {
  const chart = page.getByRole("application", { name: "Évolution sur 30 jours" });
  await chart.focus();
  await page.keyboard.press("ArrowRight");
  const figures = page.getByRole("main").locator("dl[aria-live]");
  const first = await figures.innerText();
  await page.keyboard.press("ArrowRight");
  // The text was read with innerText and has to be compared in the same form. The default is
  // textContent, which may lack the line breaks and so differ although the figures stayed the
  // same.
  await expect(figures).not.toHaveText(first, { useInnerText: true });
  await page.keyboard.press("Tab");
  await expect(figures).toHaveCount(0);

  await goTo(page, "/projection", /Projection/);
  await expect(page.getByRole("slider", { name: "Décrocher dans" })).toHaveAttribute(
    "aria-valuetext",
    /^Maintenant/,
  );
});

test("forced colours still tell what is chosen", async ({ page }) => {
  await page.emulateMedia({ forcedColors: "active" });
  await goTo(page, "/parametres", /Paramètres/);
  await page.getByRole("tab", { name: "Préférences" }).click();
  const background = (element: Locator) =>
    element.evaluate((each) => getComputedStyle(each).backgroundColor);
  const navigation = page.getByRole("navigation");
  const theme = (name: string) => page.getByRole("button", { name });
  // Forced colours replace the page's own backgrounds, so each chosen element is compared with one
  // of its kind that isn't chosen.
  for (const [chosen, other] of [
    [navigation.getByRole("link", { name: "Paramètres" }), navigation.getByRole("link").first()],
    [page.getByRole("tab", { name: "Préférences" }), page.getByRole("tab").first()],
    [theme("Moyen"), theme("Sombre Très")],
  ] as const) {
    expect(await background(chosen)).not.toBe(await background(other));
  }
  await expect(page.getByRole("checkbox").first()).toHaveCSS("appearance", "auto");
});
