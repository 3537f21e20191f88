/*
 * Opens an investor's sheet from the markets page and reads it from the summary down to one share.
 * The stored portfolio shares one ticker with the investor's filing, so the overlap count has
 * something to find. The sheet stays open throughout, while the window shrinks to phone width and
 * a position detail opens and closes above it.
 */
import {
  expect,
  expectAccessible,
  expectOnlyMainScrolls,
  open,
  peaPortfolio,
  store,
  test,
} from "./kit";

test("what an investor has filed is read down to one share, and shows what one holds too", async ({
  page,
}) => {
  const [share] = peaPortfolio.positions;
  const positions = [{ ...share, ticker: "KO", nom: "Coca-Cola", devise: "USD" }];
  await store(page, { portfolio: { ...peaPortfolio, positions } });
  await open(page, "/marches");
  await page.getByTestId("marches-tab-investisseurs").click();
  await page.getByRole("button", { name: /Alix Exemple/ }).click();
  const sheet = page.getByTestId("investor-sheet");
  await expect(sheet.getByText("1 ligne que vous détenez également")).toBeVisible();
  await sheet.getByRole("button", { name: "Performance estimée" }).click();
  await sheet.getByRole("combobox").selectOption({ label: "Monde entier – VT" });
  await expect(sheet.getByTestId("investor-perf-coverage")).toBeVisible();
  await expectAccessible(page);

  // Remembered before the switch, since the next filing is recognised only by its text differing
  // from this one.
  const filed = await sheet.getByText("Déposée le").locator("..").textContent();
  await sheet.getByRole("radio").nth(1).check();
  await expect(sheet.getByText("Déposée le").locator("..")).not.toHaveText(filed ?? "");

  await page.setViewportSize({ width: 360, height: 740 });
  await expectOnlyMainScrolls(page);
  await sheet.getByRole("button", { name: /^AAPL APPLE/ }).click();
  await sheet.getByRole("button", { name: "Ouvrir la fiche de AAPL" }).click();
  const detail = page.getByTestId("position-detail");
  await expect(detail.getByText("la fiche s'ouvre en consultation")).toBeVisible();
  // Checked after the consultation notice is visible. Before that, a count of zero would also pass
  // on a detail still being drawn.
  await expect(detail.getByRole("button", { name: /portefeuille|favoris/ })).toHaveCount(0);
  await page.keyboard.press("Escape");
  await expect(detail).toHaveCount(0);
  await expect(sheet).toBeVisible();
  await expectAccessible(page);
});
