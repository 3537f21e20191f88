/*
 * Two walks through the app in a real browser. One finds a share and adds it to the PEA on a
 * narrow screen, the other sorts, compares and sets a target among 301 positions. Each test stores
 * its own portfolio before it opens an address, and the accessibility check runs again after a
 * change of view or of width.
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

test("a new share is found and goes into the PEA, on a phone", async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 740 });
  await store(page, { portfolio: peaPortfolio });
  await open(page, "/decouverte");
  await expectAccessible(page);
  await page.getByRole("combobox").fill("airbus");
  await page.getByRole("option", { name: /AIR\.PA/ }).click();
  await page
    .getByTestId("position-detail")
    .getByRole("button", { name: "Ajouter au portefeuille" })
    .click();
  const purchase = page.getByTestId("add-discovery-dialog");
  await purchase.getByLabel("Quantité").fill("2,5");
  await purchase.getByRole("checkbox").check();
  await expectAccessible(page);
  await purchase.getByRole("button", { name: "Valider l'ajout" }).click();
  await page.getByRole("button", { name: "Voir dans le PEA" }).click();
  await expect(page.getByRole("button", { name: /^Airbus/ })).toBeVisible();
});

test("300 positions are compared by the columns that one chooses", async ({ page }) => {
  const [line] = peaPortfolio.positions;
  // The copies share the quantity of the first line and differ in price, from 48 for index 0 to
  // 347 for index 299, so the order by value is known beforehand: Share 299 comes first.
  const positions = Array.from({ length: 300 }, (_, index) => {
    const name = { ticker: `SHARE${index}`, nom: `Share ${index}` };
    return { ...line, ...name, valorisationManuelle: true, coursManuel: 48 + index };
  });
  await store(page, { portfolio: { ...peaPortfolio, positions: [line, ...positions] } });
  await open(page, "/decisions");
  const rows = page.getByRole("row").filter({ hasText: "Share " });
  await expect(rows.first()).toContainText("Share 299");
  // count() reads once without retrying, so the line above has to wait for the rows first. Fewer
  // than 60 of 300 in the document means that the table draws just a part of them.
  expect(await rows.count()).toBeLessThan(60);
  await page.getByRole("button", { name: "Colonnes (7)" }).click();
  await page.getByRole("checkbox", { name: "PER" }).check();
  await page.getByRole("button", { name: "PER" }).click();
  await expect(page.getByRole("row").nth(1)).toContainText("TotalEnergies");
  await page.getByRole("checkbox", { name: "Sélectionner TTE.PA" }).check();
  const comparison = page.getByRole("heading", { name: "Comparaison côte-à-côte (1 position)" });
  await expect(comparison).toBeVisible();
  await expectAccessible(page);
  await page.setViewportSize({ width: 360, height: 740 });
  await page.getByRole("button", { name: "Comparaison côte-à-côte" }).click();
  await expect(comparison).toBeInViewport();
  await expectOnlyMainScrolls(page);
  await expectAccessible(page);
  await page.getByRole("button", { name: "Trier par" }).click();
  await page.getByRole("menuitem", { name: "Valeur EUR" }).click();
  await expect(page.getByRole("listitem").filter({ hasText: "Share" }).first()).toContainText(
    "Share 299",
  );

  await page.getByRole("tab", { name: "Allocation" }).click();
  await page.getByRole("button", { name: "Définir ma cible" }).first().click();
  await page.getByLabel("Actions").fill("60");
  await page.getByRole("button", { name: "Enregistrer" }).click();
  // The whole portfolio is in shares, so a target of 60 leaves 100 − 60 = 40 points too many.
  await expect(page.getByText("Surpondéré (+40,00 %)")).toBeVisible();
  await expectAccessible(page);
  // The same figure after a reload shows that the target was stored and not just held in the page.
  await page.reload();
  await page.getByRole("tab", { name: "Allocation" }).click();
  await expect(page.getByText("Surpondéré (+40,00 %)")).toBeVisible();
  await expectOnlyMainScrolls(page);
});
