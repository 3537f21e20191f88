/*
 * Checks how the browser's history and the application's dialogs, menus and tabs work together. An
 * open menu or dialog is expected to use up one step back without changing the address, and one
 * closed by other means must leave no step behind. Each test stores its portfolio, and mostly one
 * purchase, before opening a page. The last two tests follow the ways that lead from a share or an
 * old address to the journal.
 */
import { expect, open, peaPortfolio, store, test } from "./kit";

/**
 * The amount agrees with the other fields: 30 shares at 48 EUR and a rate of 1 make 1,440,
 * negative because it is paid out.
 */
const purchase = {
  id: "b1",
  type: "BUY",
  date: "2025-02-03T15:00:00.000Z",
  accountId: "pea-default",
  source: "manual",
  ticker: "TTE.PA",
  instrumentName: "TotalEnergies",
  quantity: 30,
  priceLocal: 48,
  deviseInstrument: "EUR",
  fxRate: 1,
  amountEur: -1440,
};

test("Back closes the open dialogs one by one, and only then leaves the page", async ({ page }) => {
  await store(page, {
    portfolio: peaPortfolio,
    transactions: [purchase],
    settings: { wizardSeen: true },
  });
  await open(page, "/comptes");
  await page.getByRole("link", { name: "PEA Boursorama" }).first().click();
  const dialogs = page.locator("[role=dialog]");
  const openDetail = () => page.getByRole("button", { name: "TotalEnergies", exact: true }).click();

  // The list that is left has a menu of that name too.
  await expect(page.getByTestId("back-link")).toBeVisible();
  await page.getByRole("button", { name: "Gérer ce compte" }).click();
  await expect(page.getByRole("menu")).toBeVisible();
  // This step may only close the menu; the address checked below must still be that of the
  // account.
  await page.goBack();
  await expect(page.getByRole("menu")).toHaveCount(0);
  await expect(page).toHaveURL(/pea-default$/);

  await openDetail();
  await expect(dialogs).toBeVisible();
  // Closed with Escape and opened anew, so the steps back counted below also show that the first
  // opening left nothing in the history.
  await page.keyboard.press("Escape");
  await openDetail();
  await dialogs.getByRole("button", { name: "Position", exact: true }).click();
  await dialogs.getByRole("button", { name: "Historique des transactions" }).click();
  await dialogs.getByRole("button", { name: "3 févr. 2025" }).click();
  // The transaction lies over the position's dialog. Two steps back take them away one at a time,
  // from 2 to 1 to 0, with the address unchanged.
  await expect(dialogs).toHaveCount(2);
  await page.goBack();
  await expect(dialogs).toHaveCount(1);
  await page.goBack();
  await expect(dialogs).toHaveCount(0);
  await expect(page).toHaveURL(/pea-default$/);

  await openDetail();
  await dialogs.getByRole("button", { name: "Position", exact: true }).click();
  await dialogs.getByRole("button", { name: "Historique des transactions" }).click();
  // This time a link inside the dialog leads to another page. The dialog must go with it, and a
  // single step back must reach the account.
  await dialogs.getByRole("link", { name: "Tout voir" }).click();
  await expect(page).toHaveURL(/transactions\?ticker=TTE\.PA$/);
  await expect(dialogs).toHaveCount(0);
  await page.goBack();
  await expect(page).toHaveURL(/pea-default$/);
  await page.getByTestId("back-link").click();
  await expect(page).toHaveURL(/comptes$/);
  // Going forward works only if the back link went back in the history. Had it opened the list as
  // a new page, there would be nothing ahead.
  await page.goForward();
  await expect(page).toHaveURL(/pea-default$/);
});

test("a dialog stays open on a page whose address was typed again", async ({ page }) => {
  await store(page, { portfolio: peaPortfolio });
  // The same address is opened three times, so that history left by one round can disturb the
  // next.
  for (let visit = 0; visit < 3; visit += 1) {
    await open(page, "/comptes/pea-default");
    await page.getByRole("button", { name: "TotalEnergies", exact: true }).click();
    // Hovering waits until the button is visible, still and not covered, and presses nothing.
    await page.getByRole("dialog").getByRole("button", { name: "Supprimer" }).hover();
    await page.waitForTimeout(200); // a step of the browser's history comes late
    await expect(page.getByRole("dialog")).toBeVisible();
    await page.keyboard.press("Escape");
    await expect(page.getByRole("dialog")).toHaveCount(0);
  }
});

test("the page to which Back leads keeps its open tab", async ({ page }) => {
  await store(page, { portfolio: peaPortfolio, settings: { wizardSeen: true } });
  await open(page, "/parametres?tab=data");
  // Only the part after the # changes, so the browser keeps the document and its history instead
  // of loading the page anew.
  await page.goto("/#/comptes/pea-default");
  await page.getByRole("button", { name: "TotalEnergies", exact: true }).click();
  await expect(page.getByRole("dialog")).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(page.getByRole("dialog")).toHaveCount(0);
  // One step must suffice, although a dialog was opened and closed in between. The selected tab
  // shows that the query of the earlier address came back too.
  await page.goBack();
  await expect(page.getByRole("tab", { selected: true })).toHaveText("Données");
});

test("a share that the journal holds is deleted there", async ({ page }) => {
  await store(page, { portfolio: peaPortfolio, transactions: [purchase] });
  await open(page, "/comptes/pea-default");
  await page.getByRole("button", { name: "TotalEnergies", exact: true }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Supprimer" }).click();
  // Deleting does not take the share away at once: the answer offers the way to its transactions,
  // where the purchase must still be listed.
  await page.getByRole("button", { name: "Voir les transactions" }).click();
  await expect(page.getByRole("row", { name: /TotalEnergies/ })).toBeVisible();
  await expect(page.getByRole("dialog")).toHaveCount(0);
});

test("the way back to the journal of a deleted account shows that of all", async ({ page }) => {
  await store(page, {
    portfolio: peaPortfolio,
    transactions: [purchase],
    settings: { wizardSeen: true },
  });
  // The purchase belongs to "pea-default", so it could not appear if the list were still filtered
  // by the account in the address.
  await open(page, "/transactions?accountId=gone");
  await expect(page.getByRole("heading", { level: 1, name: "Journal global" })).toBeVisible();
  await expect(page.getByText("TotalEnergies").first()).toBeVisible();
});
