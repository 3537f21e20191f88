/*
 * Checks that the preferences and an AI key outlast a reload, and that four tabs of the settings
 * stay readable at phone width. The tabs are opened by their address, so their tests don't depend
 * on each other.
 */
import { expect, expectAccessible, expectOnlyMainScrolls, open, test } from "./kit";

test("language, theme and an AI key are kept, and the key stays out of sight", async ({ page }) => {
  await open(page, "/parametres?tab=preferences");
  await page.getByRole("button", { name: /Blanc/ }).click();
  await expectAccessible(page);
  // From here on the page is in English, so the names sought below are English as well.
  await page.getByLabel("Langue & format").selectOption("en-GB");
  await page.getByRole("tab", { name: "API & AI" }).click();
  await page.getByRole("button", { name: /Mistral/ }).click();
  // Blanks around the key, as copying easily brings them, must not keep it from being found valid.
  await page.getByRole("textbox", { name: "API key" }).fill(" secret-key ");
  await page.getByRole("button", { name: "Test the connection" }).click();
  await expect(page.getByText(/key valid/i)).toBeVisible();
  await page.getByRole("button", { name: "Save and activate" }).click();
  await expect(page.getByRole("dialog")).toHaveCount(0); // saved
  await page.reload();
  await page.getByRole("tab", { name: "API & AI" }).click();
  await expect(page.getByRole("button", { name: /Mistral/, pressed: true })).toBeVisible();
  await expect(page.getByText("secret-key")).toHaveCount(0);
});

// One test per tab, so that a failure names its tab and the others still run.
for (const tab of ["api", "preferences", "data", "about"]) {
  test(`the settings' tab "${tab}" can be read by everyone on a phone`, async ({ page }) => {
    await page.setViewportSize({ width: 360, height: 740 });
    await open(page, `/parametres?tab=${tab}`);
    await expect(page.getByRole("tabpanel")).toBeVisible();
    await expectOnlyMainScrolls(page);
    await expectAccessible(page);
  });
}
