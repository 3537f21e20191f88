/*
 * Drives the first steps in the application through the texts and roles a user meets: the
 * demonstration entered and left, a first share typed by hand, and the way to the backup import.
 * The tests hand their settings to `store` before `open`, then go on through the page itself.
 * Accessibility and scrolling are checked between the steps, since dialogs and narrow screens
 * change what is shown.
 */
import { expect, expectAccessible, expectOnlyMainScrolls, open, store, test } from "./kit";

test("a newcomer enters the demonstration, finds his worst position and leaves again", async ({
  page,
}) => {
  await store(page, { settings: { wizardSeen: true } });
  await open(page);
  await expectAccessible(page);
  await page.getByRole("button", { name: /portefeuille de démonstration$/ }).click();
  await expect(page.getByTestId("net-worth-value")).toBeVisible();
  await expectAccessible(page);
  await page.setViewportSize({ width: 360, height: 740 });
  await expectOnlyMainScrolls(page);
  // Back to the width of the configuration, so that the steps below meet the wide layout again.
  await page.setViewportSize({ width: 1280, height: 900 });
  // The list is reached from its heading, two elements up. Another wrapper around the heading
  // would make this box too small to hold the buttons.
  const losers = page.getByRole("heading", { name: "Plus fortes baisses" }).locator("../..");
  await losers.getByRole("button").first().click();
  await expect(page.getByTestId("position-detail")).toBeVisible();
  await expectAccessible(page);
  await page.keyboard.press("Escape");
  await page.getByTestId("demo-mode-banner").first().click();
  await page.getByRole("button", { name: "Quitter la démo" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "OK" }).click();
  await expect(page.getByText("Bienvenue sur Kestrovane")).toBeVisible();
});

test("a first share is added by hand on a phone", async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 740 });
  await store(page, { settings: { wizardSeen: true } });
  await open(page);
  await page.getByRole("button", { name: /Saisie manuelle/ }).click();
  await page.getByRole("radio", { name: /^PEA$/ }).check();
  await page.getByRole("button", { name: "Ouvrir le compte" }).click();
  const dialog = page.getByTestId("add-position-dialog");
  await dialog.getByRole("combobox").fill("total");
  await page.getByRole("option", { name: /TTE\.PA/ }).click();
  await dialog.getByLabel("Quantité").fill("10");
  await dialog.getByLabel(/Prix de revient/).fill("52,5");
  await expectAccessible(page);
  await dialog.getByRole("button", { name: "Ajouter la position" }).click();
  await expect(page.getByRole("button", { name: /TotalEnergies/ }).first()).toBeVisible();
  // After the reload the share can come only from what was stored, so the performance list proves
  // that it was kept.
  await page.reload();
  await page.getByRole("link", { name: "Synthèse" }).last().click();
  await expect(page.getByText("Meilleures performances")).toBeVisible();
  await expectOnlyMainScrolls(page);
});

test("the empty overview leads to the button that imports a backup", async ({ page }) => {
  await store(page, { settings: { wizardSeen: true } });
  await open(page);
  await page.getByRole("link", { name: /importer une sauvegarde/ }).click();
  const button = page.getByRole("button", { name: "Importer un fichier", exact: true });
  await expect(button).toBeFocused();
  // Focus and sight are checked apart, because a focused button can still lie outside the
  // viewport.
  await expect(button).toBeInViewport();
});
