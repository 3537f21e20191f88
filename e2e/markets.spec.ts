/*
 * Walks through the markets page at phone width: the index list, the currency converter, the
 * history of a central bank rate and a section that can be folded away. No portfolio is stored,
 * only settings.
 */
import { expect, expectAccessible, expectOnlyMainScrolls, open, store, test } from "./kit";

test("somebody looks at the markets on his phone: a rate, an amount, a history", async ({
  page,
}) => {
  await page.setViewportSize({ width: 360, height: 740 });
  await store(page, { settings: { wizardSeen: true, themeMode: "white" } });
  await open(page, "/marches");
  await expect(page.getByTestId("index-row-cac40")).toContainText("CAC 40");
  await expectOnlyMainScrolls(page);
  await expectAccessible(page);

  const result = page.getByText(/^≈ /);
  await page.getByLabel("Montant").fill("1 000,50");
  await expect(result).toContainText("EUR");
  await page.getByLabel("Devise d'arrivée").selectOption("USD");
  // The amount comes back unchanged, as it does when source and target are both USD and the rate
  // is 1.
  await expect(result).toHaveText("≈ 1 000,50 USD");

  await page.getByTestId("centralbank-row-ecb").click();
  const history = page.getByRole("dialog");
  await expect(history.getByTestId("marches-history-stats")).toContainText("Plus haut");
  await expectAccessible(page);
  await history.getByText("3M", { exact: true }).click();
  await expect(history.getByTestId("marches-history-stats")).toContainText("0,00 %");
  await page.keyboard.press("Escape");

  await page.getByTestId("marches-toggle-fx").click();
  await expect(page.getByTestId("fx-row-USD")).toHaveCount(0);
  await page.reload();
  // Waiting for the index row first proves the page is drawn, so the missing currency row means
  // the section stayed folded.
  await expect(page.getByTestId("index-row-cac40")).toBeVisible();
  await expect(page.getByTestId("fx-row-USD")).toHaveCount(0);
});
