/*
 * Checks the frame around the pages: navigation, addresses, language and themes. Routes stand
 * behind the `#`, so the tests read them from the end of the URL.
 */
import { expect, expectAccessible, expectOnlyMainScrolls, open, store, test } from "./kit";

test("the navigation leads to every page, and Back returns", async ({ page }) => {
  await store(page, { settings: { wizardSeen: true } });
  await open(page, "/");
  await expect(page).toHaveURL(/#\/synthese$/);
  // The order counts: "Projection" comes just before the last entry, so going back once from
  // "Paramètres" has to end there.
  for (const name of ["Comptes", "Analyse", "Marchés", "Projection", "Paramètres"]) {
    await page.getByRole("navigation").getByRole("link", { name }).click();
    await expect(page.getByRole("heading", { level: 1 })).toBeVisible();
  }
  await page.goBack();
  await expect(page).toHaveURL(/#\/projection$/);
});

test("an old link and an unknown one still lead somewhere", async ({ page }) => {
  // The old address leads to the comparison tab with the favourites filter already set, not merely
  // to the page.
  await open(page, "/watchlist");
  await expect(page).toHaveURL(/#\/decisions\?tab=comparer&favoris=only$/);
  await page.goto("/#/nowhere");
  await expect(page).toHaveURL(/#\/synthese$/);
});

test("an English user finds English from the first text on", async ({ page }) => {
  await store(page, { settings: { langue: "en", wizardSeen: true } });
  await open(page);
  await expect(page.getByRole("navigation").getByRole("link", { name: "Overview" })).toBeVisible();
  // Screen readers choose their pronunciation by this attribute, so it has to follow the stored
  // language too.
  await expect(page.locator("html")).toHaveAttribute("lang", "en");
});

for (const themeMode of ["medium", "dark", "light", "white", "linear", "bloomberg"]) {
  test(`the theme ${themeMode} is readable, on a phone too`, async ({ page }) => {
    await store(page, { settings: { themeMode } });
    await open(page);
    await expect(page.locator("html")).toHaveAttribute("data-theme", themeMode);
    await expectAccessible(page);
    await page.setViewportSize({ width: 360, height: 740 });
    // Checked again at phone width, where other elements may be shown, with colours of their own.
    await expectAccessible(page);
    await expectOnlyMainScrolls(page);
  });
}
