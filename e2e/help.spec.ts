/*
 * Follows a reader through the texts of the app: the privacy policy in a dialog, then the manual
 * by its table of contents, the next button and the back link. The second half repeats the choice
 * of a chapter at 360 px, where the contents are folded away.
 */
import { expect, expectAccessible, expectOnlyMainScrolls, open, store, test } from "./kit";

test("a reader goes from the settings into the manual, from chapter to chapter and back", async ({
  page,
}) => {
  await store(page, { settings: { wizardSeen: true } });
  await open(page, "/parametres?tab=about");
  await page.getByRole("button", { name: "politique de confidentialité" }).click();
  const policy = page.getByRole("dialog");
  await expect(policy.getByRole("heading", { name: /fournisseur d.IA/ })).toBeVisible();
  await expectAccessible(page);
  await page.keyboard.press("Escape");

  await page.getByRole("link", { name: "Lire la documentation" }).click();
  const article = page.getByRole("article");
  const contents = page.getByRole("navigation", { name: "Aide & documentation" });
  await contents.getByRole("button", { name: /Fiscalité française/ }).click();
  await expect(article.getByRole("heading", { name: /^6\. / })).toBeVisible();
  await expectAccessible(page);
  await article.getByRole("button", { name: /^Suivant/ }).click();
  await expect(page).toHaveURL(/chapter=07-mode-demo-backup/);
  await expect(page.getByRole("heading", { level: 1 })).toBeInViewport();
  await page.getByTestId("back-link").click();
  // Back leads to chapter 6, which was read before, and not to the settings.
  await expect(article.getByRole("heading", { name: /^6\. / })).toBeAttached();

  await page.setViewportSize({ width: 360, height: 740 });
  await expectOnlyMainScrolls(page);
  await page.locator("summary").click();
  await contents.getByRole("button", { name: /Analyses IA/ }).click();
  await expect(article.getByRole("heading", { name: /^3\. / })).toBeVisible();
  // Choosing a chapter folds the contents that the click on the summary had opened.
  await expect(contents).toBeHidden();
});
