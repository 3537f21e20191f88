/*
 * Enters, corrects, sells and confirms transactions through the interface, then checks the amounts
 * that come out. Each test calls store before open, because the seed is an init script that acts
 * when a page loads. Results are mostly read back somewhere other than where they were typed: a
 * journal row, an account page or the same page after a reload. The expected figures follow from
 * the seeded portfolios, so changing a seed means recalculating them.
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

const createdAt = "2021-03-15T00:00:00.000Z";

/**
 * Gives the ids pea-default and cto-default, which the tests use in addresses and in the account
 * selector. The PEA comes first.
 */
const twoAccounts = (["pea", "cto"] as const).map((type) => ({
  id: `${type}-default`,
  type,
  label: type.toUpperCase(),
  currency: "EUR",
  liquidites: 0,
  apportsNets: 0,
  createdAt,
}));

/**
 * One fund valued by hand at 1 × 5200 with no cash beside it, so the account is worth 5200. The
 * plan starts and ends in the same month and therefore yields a single payment, 100 on 1 November
 * 2026, all of it into the fund. Selling 2600 leaves 2600, and confirming the payment gives 5300.
 */
const lifeInsurance = {
  portfolio: {
    accounts: [
      {
        id: "av-1",
        type: "av",
        label: "Linxea Spirit",
        currency: "EUR",
        liquidites: 0,
        apportsNets: 5000,
        createdAt,
        versementsProgrammes: [
          {
            id: "programme-1",
            createdAt,
            montant: 100,
            frequency: "monthly",
            dayOfMonth: 1,
            startMonth: "2026-11",
            endMonth: "2026-11",
            repartition: [{ ticker: "manual:euro", partPct: 100 }],
          },
        ],
      },
    ],
    positions: [
      {
        id: "line-1",
        ticker: "manual:euro",
        nom: "Fonds en euros",
        quantite: 1,
        prixRevient: 5000,
        stopLoss: null,
        devise: "EUR",
        type: "ACTION",
        secteur: "non-classe",
        compte: "CTO",
        compteId: "av-1",
        valorisationManuelle: true,
        coursManuel: 5200,
        coursManuelDate: "2026-10-31T00:00:00.000Z",
      },
    ],
  },
};

test("a purchase is entered in seconds, stays after a reload and can be corrected", async ({
  page,
}) => {
  await store(page, { portfolio: { accounts: twoAccounts } });
  await open(page, "/transactions");
  await page.getByRole("button", { name: "Ajouter", exact: true }).click();
  const dialog = page.getByTestId("transaction-dialog");
  await dialog
    .getByPlaceholder("Tapez un nom de société ou un ticker (NVDA, NexGen, AAPL.DE…)")
    .fill("nvidia");
  await page.getByRole("option", { name: /NVDA/ }).click();
  await expect(dialog.getByLabel("Quantité")).toBeFocused();
  // No account has been chosen yet, so the warning shows that the PEA was preselected. The next
  // step moves the purchase to the CTO.
  await expect(dialog.getByText(/n'est pas acceptée par le PEA/)).toBeVisible();
  await dialog.getByLabel("Compte").selectOption("cto-default");
  await dialog.getByLabel("Quantité").fill("3");
  await dialog.getByLabel("Prix unitaire").fill("120,5");
  await dialog.getByLabel("Taux de change").fill("0,9");
  // 3 × 120.5 × 0.9 = 325.35. The field is filled from quantity, price and rate, without being
  // typed.
  await expect(dialog.getByLabel("Montant EUR décaissé")).toHaveValue("325,35");
  await expectAccessible(page);
  await dialog.getByRole("button", { name: "Ajouter", exact: true }).click();
  // A click fails when several buttons match, so last() settles on the final one in document
  // order.
  await page
    .getByRole("dialog")
    .getByRole("button", { name: "Fermer", exact: true })
    .last()
    .click();

  await page.reload();
  const row = page.getByRole("row", { name: /NVDA/ });
  await expect(row).toContainText("325,35");
  // Locators are looked up afresh at each use, so `dialog` also finds the one opened here for
  // editing.
  await row.getByRole("button").click();
  await dialog.getByLabel("Quantité").fill("4");
  await dialog.getByRole("button", { name: "Enregistrer" }).click();
  await page
    .getByRole("dialog")
    .getByRole("button", { name: "Fermer", exact: true })
    .last()
    .click();
  // 4 × 120.5 × 0.9 = 433.80: price and rate were kept, and the amount followed the new quantity.
  await expect(row).toContainText("433,80");
});

test("typed shares can be sold in the journal, and then not be too few", async ({ page }) => {
  await store(page, { portfolio: peaPortfolio });
  await open(page, "/transactions?accountId=pea-default");
  await page.getByRole("button", { name: "Ajouter", exact: true }).click();
  const dialog = page.getByTestId("transaction-dialog");
  await dialog.getByLabel("Type").selectOption("SELL");
  await dialog.getByPlaceholder(/^Tapez un nom de société/).fill("total");
  await page.getByRole("option", { name: /TTE\.PA/ }).click();
  await dialog.getByLabel("Quantité").fill("5");
  await dialog.getByLabel("Prix unitaire").fill("60");
  await dialog.getByRole("button", { name: "Ajouter", exact: true }).click();
  // The dialog closes once the sale is accepted. Leaving earlier could open the account page
  // before the sale counts, and 30 − 5 = 25 would not be there yet.
  await expect(dialog).toHaveCount(0);
  await open(page, "/comptes/pea-default");
  await expect(page.getByRole("row", { name: /TotalEnergies/ })).toContainText("25");

  await open(page, "/transactions?accountId=pea-default");
  // "Achat" in the pattern keeps the sale of the same ticker out, as both rows now name TTE.PA.
  await page
    .getByRole("row", { name: /Achat.*TTE\.PA/ })
    .getByRole("button")
    .click();
  await dialog.getByLabel("Quantité").fill("2");
  // With the purchase cut to 2, the later sale of 5 lacks 3 shares. The entry must be refused even
  // though 2 is a valid quantity by itself.
  await expect(dialog.getByText(/il vous en manquerait 3 ce jour-là/)).toBeVisible();
  await expect(dialog.getByRole("button", { name: "Enregistrer" })).toBeDisabled();
});

test("a fund that no market knows can be sold: the account's own securities come first", async ({
  page,
}) => {
  await store(page, lifeInsurance);
  await open(page, "/transactions?accountId=av-1");
  await page.getByRole("button", { name: "Ajouter", exact: true }).click();
  const dialog = page.getByTestId("transaction-dialog");
  await dialog.getByLabel("Type").selectOption("SELL");
  await dialog.getByPlaceholder(/^Tapez un nom de société/).click();
  await page.getByRole("option", { name: /Fonds en euros/ }).click();
  // A fund valued by hand is sold by amount, so no quantity is asked for.
  await expect(dialog.getByLabel("Quantité")).toHaveCount(0);
  await dialog.getByLabel("Montant EUR").fill("2600");
  await dialog.getByRole("button", { name: "Ajouter", exact: true }).click();
  await expect(dialog).toHaveCount(0);
  await open(page, "/comptes/av-1");
  // 5200 − 2600 = 2600. A regular expression is matched without whitespace being normalised, and
  // \s also accepts the no-break spaces of French number formatting.
  await expect(page.getByRole("row", { name: /Fonds en euros/ })).toContainText(/2\s600,00/);
});

test("an entry whose account another window deletes meanwhile asks for one", async ({
  page,
  context,
}) => {
  await store(page, { portfolio: { accounts: twoAccounts } });
  await open(page, "/transactions?accountId=cto-default");
  await page.getByRole("button", { name: "Ajouter", exact: true }).click();
  const dialog = page.getByTestId("transaction-dialog");
  await dialog.getByLabel("Type").selectOption("CASH_DEPOSIT");
  await dialog.getByLabel("Montant").fill("500");

  // A page of the same context shares local storage with the first one, so it finds the seeded
  // accounts without a store call of its own. The half-filled dialog stays open meanwhile.
  const other = await context.newPage();
  await open(other, "/comptes/cto-default");
  await other.getByRole("button", { name: "Gérer ce compte" }).click();
  await other.getByRole("menuitem", { name: "Supprimer définitivement" }).click();
  await other.getByRole("button", { name: "Supprimer", exact: true }).click();

  // The selection must fall back to empty, not to the remaining PEA, or the deposit could land in
  // an account nobody chose.
  await expect(dialog.getByLabel("Compte")).toHaveValue("");
  await dialog.getByRole("button", { name: "Ajouter", exact: true }).click();
  await expect(dialog.getByLabel("Compte")).toHaveAttribute("aria-invalid", "true");
  await dialog.getByLabel("Compte").selectOption("pea-default");
  await dialog.getByRole("button", { name: "Ajouter", exact: true }).click();
  await expect(dialog).toHaveCount(0);
});

test("the journal shows every figure on any screen, and is put in order on a phone", async ({
  page,
}) => {
  const trade = { type: "BUY", accountId: "pea-default", source: "broker_import", fxRate: 1 };
  // 100 × 1234.5678 + 12.5 in fees = 123469.28, the amount of the first entry. Such long figures
  // are what strains the layout.
  const price = { deviseInstrument: "EUR", priceLocal: 1234.5678, feeEur: 12.5, quantity: 100 };
  const entries = [
    { ticker: "ABC.PA", instrumentName: "Ancienne Société des Bains", amountEur: -123469.28 },
    { ticker: "ZZZ.PA", instrumentName: "Zone", amountEur: -99 },
  ].map((entry, index) => ({
    ...trade,
    ...price,
    ...entry,
    id: `b${index}`,
    date: `2025-02-0${index + 1}T15:00:00Z`,
    tradeOrderType: "Market",
  }));
  await store(page, { portfolio: peaPortfolio, transactions: entries });
  await open(page, "/transactions");
  for (const width of [640, 768, 1024, 1280, 1320]) {
    await page.setViewportSize({ width, height: 900 });
    // An upright tablet shows rows of two lines, where the unit price has no place.
    const hasTable = width >= 1024;
    // Below 1024 pixels the entries are list items and from there on table rows, so the role
    // changes with the width. The list is checked for its total and the table for its unit price.
    const row = page.getByRole(hasTable ? "row" : "listitem").filter({ hasText: "Ancienne" });
    await expect(row).toContainText(hasTable ? /1234[.,]5678/ : /123\s469,28/);
    await expectOnlyMainScrolls(page);
  }
  await page.setViewportSize({ width: 360, height: 740 });
  const rows = page.getByRole("listitem").filter({ hasText: "Achat" });
  await expect(rows.first()).toContainText("TotalEnergies"); // typed today
  // Sorting by title must bring "Ancienne" ahead of "TotalEnergies" and "Zone". By date it is the
  // oldest of the three, so it cannot be first already.
  await page.getByRole("button", { name: "Titre" }).click();
  await expect(rows.first()).toContainText("Ancienne Société");
  await expectOnlyMainScrolls(page);
});

test("a scheduled contribution is confirmed on a phone", async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 740 });
  await store(page, lifeInsurance);
  await open(page, "/comptes/av-1");
  await expectOnlyMainScrolls(page);
  await page.getByTestId("echeances-a-confirmer").getByRole("button").click();
  await expectAccessible(page);
  await page.getByRole("button", { name: "Confirmer le versement" }).click();
  await expect(page.getByTestId("echeances-a-confirmer")).toHaveCount(0);
  // The confirmation has to survive a reload: 5200 + 100 = 5300, and the same payment is not
  // offered again.
  await page.reload();
  await expect(page.getByText("5 300,00 €").first()).toBeVisible();
  await expect(page.getByTestId("echeances-a-confirmer")).toHaveCount(0);
});
