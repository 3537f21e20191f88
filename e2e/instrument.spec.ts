/*
 * Opens a position from the account page and reads its detail. The first test unfolds the sections
 * down to the AI's analysis, in a wide and a narrow window. The second starts with a journal entry
 * alone, gives its security a quoted ticker and checks after a reload that price and entry belong
 * together.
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

test("a share is read from its value down to what the AI says of it", async ({ page }) => {
  await store(page, { portfolio: peaPortfolio, settings: { apiKeys: { gemini: "a key" } } });
  await open(page, "/comptes/pea-default");
  await page.getByRole("button", { name: "TotalEnergies", exact: true }).click();
  const detail = page.getByTestId("position-detail");
  await expect(detail.getByText("Court terme (MA 50 j)")).toBeVisible();
  await detail.getByRole("button", { name: "États financiers", exact: true }).click();
  await expect(detail.getByText("Montants en Md USD").first()).toBeVisible();
  await detail.getByRole("button", { name: "Consensus analystes", exact: true }).click();
  await detail.getByRole("button", { name: "Fondamentaux", exact: true }).click();
  await detail.getByTestId("section-analyse-deep").click();
  await expect(detail.getByTestId("avertissement-ia")).toBeVisible();
  await expectAccessible(page);

  await page.setViewportSize({ width: 360, height: 740 });
  await expectOnlyMainScrolls(page);
  await expectAccessible(page);
});

test("a security that a file names by its ISIN gets its price, and its journal stays", async ({
  page,
}) => {
  // The ISIN stands where a ticker belongs, and no position is stored, so the line shown must come
  // from this entry. Until it has a price it counts at cost, 4 × 350 = 1400.
  const entry = {
    id: "b1",
    type: "BUY",
    date: "2025-02-03T15:00:00.000Z",
    accountId: "pea-default",
    source: "broker_import",
    ticker: "FR0000120321",
    instrumentName: "L'Oréal",
    quantity: 4,
    priceLocal: 350,
    deviseInstrument: "EUR",
    fxRate: 1,
    amountEur: -1400,
  };
  await store(page, { portfolio: { ...peaPortfolio, positions: [] }, transactions: [entry] });
  await open(page, "/comptes/pea-default");
  const totals = page.getByRole("main").getByText("sans cours compte à son prix de revient");
  await expect(totals).toBeVisible();
  await page.getByRole("table").getByRole("button", { name: "L'Oréal" }).click();
  const detail = page.getByTestId("position-detail");
  // Typed without accent or apostrophe, the name still has to be found.
  await detail.getByRole("combobox").fill("oreal");
  await page.getByRole("option", { name: /OR\.PA/ }).click();
  await expect(detail.getByText("Cotation & performance")).toBeVisible();
  await page.reload();
  await page.getByRole("button", { name: "L'Oréal", exact: true }).click();
  await expect(detail.getByText("Cours actuel").first()).toBeVisible();
  await detail.getByRole("button", { name: "Position", exact: true }).click();
  // The entry was recorded under the ISIN and still counts for the ticker chosen since.
  await expect(detail.getByText("1 transaction")).toBeVisible();
});
