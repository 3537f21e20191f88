/*
 * Drives the account pages in a real browser, on phone, tablet and default window sizes. Tests
 * that need data put it into storage before they open a page, while the newcomer's test starts
 * with none and builds its account through the interface. Besides the figures shown, the checks
 * cover accessibility and that nothing but the main area scrolls.
 */
import type { Page } from "@playwright/test";
import {
  expect,
  expectAccessible,
  expectOnlyMainScrolls,
  open,
  peaPortfolio,
  store,
  test,
} from "./kit";

const createdAt = "2019-03-15T00:00:00.000Z";

const household = {
  portfolio: peaPortfolio,
  wealth_items: [
    {
      id: "wi-1",
      label: "Compte joint",
      category: "checking",
      value: 3250.4,
      devise: "EUR",
      createdAt,
      updatedAt: createdAt,
    },
  ],
};

test("a newcomer opens an account on his phone, fills its cash and closes it again", async ({
  page,
}) => {
  await page.setViewportSize({ width: 360, height: 740 });
  await open(page, "/comptes");
  await page.getByRole("button", { name: "Ouvrir un nouveau compte" }).click();
  await page.getByRole("radio", { name: "Assurance-Vie" }).check();
  await page.getByLabel("Libellé (facultatif)").fill("Linxea Spirit");
  // Checked while the form is still open and filled in, since the next click leaves it.
  await expectAccessible(page);
  await page.getByRole("button", { name: "Ouvrir le compte" }).click();
  await expect(page.getByRole("heading", { level: 1, name: "Linxea Spirit" })).toBeVisible();

  await page.getByRole("button", { name: "Modifier Liquidités" }).click();
  // The keys go to whatever has the focus, so this relies on the click above having put it into
  // the amount field.
  await page.keyboard.type("1 250,50");
  await page.keyboard.press("Enter");
  await expect(page.getByText("dont 1 250,50 € liquidités")).toBeVisible();

  await page.getByRole("button", { name: "Actions sur ce compte" }).click();
  await page.getByRole("menuitem", { name: "Archiver" }).click();
  // The menu item and the confirming button share a name, so the search is narrowed to the dialog.
  await page.getByRole("dialog").getByRole("button", { name: "Archiver" }).click();
  // The pattern is anchored at its end, so the address of a single account would not pass.
  await expect(page).toHaveURL(/#\/comptes$/);
  // After a reload the archived account can only come from what was stored, not from memory.
  await page.reload();
  await page.getByRole("button", { name: "Voir les comptes archivés" }).click();
  await page.getByRole("link", { name: "Linxea Spirit" }).click();
  await expect(page.getByText(/Compte archivé le/)).toBeVisible();
  await page.getByRole("button", { name: "Retour" }).click();
  await expect(page).toHaveURL(/#\/comptes$/);
});

for (const path of ["/comptes", "/pea"]) {
  test(`${path} can be read by everyone, on any screen`, async ({ page }) => {
    await store(page, { ...household, settings: { themeMode: "white" } });
    await open(page, path);
    // Waits for a known amount, so that the checks do not run on a page that is still loading.
    await showsFigures(page);
    await expectAccessible(page);
    // The same page is then narrowed without a reload, which also tests how it adapts.
    await page.setViewportSize({ width: 360, height: 740 });
    await expectOnlyMainScrolls(page);
    await expectAccessible(page);
  });
}

async function showsFigures(page: Page): Promise<void> {
  // The amount may stand in several places, and Playwright refuses an assertion on more than one
  // match, hence `first()`.
  await expect(page.getByRole("main").getByText("1 723,70 €").first()).toBeVisible();
}

test("on a phone and a tablet long names stay within the page, and menus off the navigation", async ({
  page,
}) => {
  const [line] = peaPortfolio.positions;
  // One long word without a space offers no place to wrap, which is the hardest case for a narrow
  // layout.
  const nom = "FondsCommunDePlacementDEntrepriseDiversifieSolidaireEquilibreCapitalisation";
  // The unknown ticker leaves the line without a quote, which brings up the notice awaited below.
  const positions = [{ ...line, nom, ticker: "UNKNOWN1.PA" }];
  await store(page, { portfolio: { ...peaPortfolio, positions } });
  await page.setViewportSize({ width: 360, height: 740 });
  await open(page, "/comptes/pea-default");
  await expect(page.getByText("Une ligne sans cours compte à son prix de revient")).toBeVisible();
  await expectOnlyMainScrolls(page);
  await page.setViewportSize({ width: 820, height: 1180 });
  await expectOnlyMainScrolls(page);
  await page.getByRole("button", { name: "Actions sur ce compte" }).click();
  const menu = await page.getByRole("menu").boundingBox();
  const main = await page.locator("main").boundingBox();
  // The menu may not begin left of the main area, where the navigation lies on a tablet. If either
  // box is missing the comparison fails, as no number is at least NaN.
  expect(menu?.x).toBeGreaterThanOrEqual(main?.x ?? Number.NaN);
});
