/*
 * Follows shares on the page of one account: one is added, corrected and deleted, 300 are sorted
 * on a phone, and one without a known cost gets its price. The tests store a variant of
 * `peaPortfolio` first and read the outcome from the rows. Row locators are looked up anew at each
 * use, so the same one serves before and after a reload or a change.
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

test("a share is added, corrected and deleted", async ({ page }) => {
  await store(page, { portfolio: peaPortfolio });
  await open(page, "/comptes/pea-default");
  await page.getByRole("button", { name: "Ajouter une position" }).click();
  const adding = page.getByTestId("add-position-dialog");
  await adding.getByRole("combobox").fill("airbus");
  await page.getByRole("option", { name: /AIR\.PA/ }).click();
  // Typed without naming a field: choosing the option has to move the focus to the quantity, or
  // the 4 is lost.
  await page.keyboard.type("4");
  // The amount is written the French way, with a space and a comma, and has to be read as 1120.5.
  await adding.getByLabel("Prix de revient (EUR)").fill("1 120,50");
  await expectAccessible(page);
  await page.keyboard.press("Enter");
  // The dialog has to be gone before the reload, which could otherwise cut the saving short.
  await expect(adding).toHaveCount(0);

  await page.reload();
  const row = page.getByRole("row", { name: /^Airbus/ });
  await expect(row).toContainText("1 120,50 €");
  await row.getByRole("button", { name: /^Airbus/ }).click();
  const detail = page.getByTestId("position-detail");
  await detail.getByRole("button", { name: "Position", exact: true }).click();
  await detail.getByRole("button", { name: "Modifier la position" }).click();
  await detail.getByLabel("Quantité").fill("5,5");
  await detail.getByRole("button", { name: "Enregistrer" }).click();
  await page.keyboard.press("Escape");
  await expect(row.getByRole("cell", { name: "5,5", exact: true })).toBeVisible();

  await row.hover();
  await row.getByRole("button", { name: "Supprimer" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Supprimer" }).click();
  await expect(row).toHaveCount(0);
  await page.reload();
  // This row shows that the table is drawn. Without it, the count of zero below would also hold on
  // a page that is still loading.
  await expect(page.getByRole("row", { name: /^TotalEnergies/ })).toBeVisible();
  await expect(row).toHaveCount(0);
});

test("300 shares are put in order on a phone, and only those in sight are drawn", async ({
  page,
}) => {
  // The lines share one cost and differ in price, from 48 for index 0 to 48 + 299 = 347 for index
  // 299. So the gain grows with the index, and both ends of the order are known.
  const [line] = peaPortfolio.positions;
  const positions = Array.from({ length: 300 }, (_, index) => ({
    ...line,
    ticker: `SHARE${index}`,
    nom: `Share ${index}`,
    valorisationManuelle: true,
    coursManuel: 48 + index,
  }));
  await page.setViewportSize({ width: 360, height: 740 });
  await store(page, { portfolio: { ...peaPortfolio, positions } });
  await open(page, "/comptes/pea-default");
  const rows = page.getByRole("listitem").filter({ hasText: "30 · " });
  await expect(rows.first()).toContainText("Share 299");
  // Two clicks in a row have to count as two changes of order, which puts the smallest gain,
  // `Share 0`, on top.
  await page.getByRole("button", { name: "+/- %" }).click({ clickCount: 2, delay: 50 });
  await expect(rows.first()).toContainText("Share 0");
  // `count()` doesn't wait or retry. It can be read here because the line above has already waited
  // for the new order.
  expect(await rows.count()).toBeLessThan(60);
  await expectOnlyMainScrolls(page);
  await expectAccessible(page);
});

test("shares that came without a price have no gain until their cost is entered", async ({
  page,
}) => {
  const ofBroker = {
    accountId: "pea-default",
    source: "broker_import",
    type: "BUY",
    date: "2026-01-06T10:00:00.000Z",
    deviseInstrument: "EUR",
    fxRate: 1,
    quantity: 10,
  };
  const total = { ...ofBroker, id: "a", ticker: "TTE.PA", instrumentName: "TotalEnergies" };
  const airbus = { ...ofBroker, id: "b", ticker: "AIR.PA", instrumentName: "Airbus" };
  // No positions are stored, so both rows have to be worked out from the journal. Airbus has a
  // price and an amount of 0 together with `isCostUnknown`, which must not be taken for a purchase
  // at zero with a gain of its whole value.
  await store(page, {
    portfolio: { ...peaPortfolio, positions: [] },
    transactions: [
      { ...total, priceLocal: 10, amountEur: -100 },
      { ...airbus, priceLocal: 0, amountEur: 0, isCostUnknown: true, isReceived: true },
    ],
  });
  await open(page, "/comptes/pea-default");
  const rowOf = (name: RegExp) => page.getByRole("row", { name });
  // `useInnerText` keeps white space between the cells, which the patterns rely on; the plain text
  // content would run the cells together.
  const endsWith = async (name: RegExp, end: RegExp) =>
    expect(rowOf(name)).toHaveText(end, { useInnerText: true });
  const gain = /\+[\d\s,]+€\s+\+[\d\s,]+%\s*$/;
  await endsWith(/^TotalEnergies/, gain);
  await endsWith(/^Airbus/, /—[^—]+€[^—]+—\s+—\s*$/); // cost, price and value, gain and its percentage
  // The first amount in euros with a plus sign is the gain of TotalEnergies. The row has already
  // matched `gain`, so there is one. While the cost of Airbus is unknown, the account's total has
  // to show this same amount.
  const [known = ""] = (await rowOf(/^TotalEnergies/).innerText()).match(/\+[\d\s,]+€/) ?? [];
  const unrealized = page.getByText("+/- value latente").locator("..");
  await expect(unrealized).toContainText(known);

  await page.getByRole("main").getByRole("button", { name: "Airbus", exact: true }).first().click();
  const detail = page.getByTestId("position-detail");
  await expectAccessible(page);
  await detail.getByRole("button", { name: "Indiquer le prix d'achat" }).click();
  await page.getByLabel("Prix unitaire").fill("20");
  await page.getByRole("button", { name: "Enregistrer" }).click();
  await expect(page.getByRole("dialog", { name: /^Transaction modifiée/ })).toBeVisible();
  // Two dialogs lie on top of each other: this Escape closes the notice of the changed
  // transaction, the next one the detail.
  await page.keyboard.press("Escape");
  await expect(detail.getByText("Prix d'achat inconnu")).toHaveCount(0);
  await page.keyboard.press("Escape");
  await expect(detail).toHaveCount(0);
  await endsWith(/^Airbus/, gain);
  await expect(page.getByRole("row", { name: /^Airbus/ })).toContainText("20,00 €");
  // With a cost of 20 Airbus has a gain of its own, so the total is no longer that of
  // TotalEnergies alone.
  await expect(unrealized).not.toContainText(known);
});
