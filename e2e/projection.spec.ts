/*
 * Works through the projection page: a scenario is saved and recalled, taxes and the backtest are
 * opened, and amounts are typed on a phone. The tests start from the same stored portfolio and
 * compare what the page says before and after a change, so they hardly depend on exact results.
 */
import { expect, open, peaPortfolio, store, test } from "./kit";

test("somebody learns when he can stop working, and keeps the assumptions", async ({ page }) => {
  await store(page, { settings: { wizardSeen: true }, portfolio: peaPortfolio });
  await open(page, "/projection");
  await page.getByRole("radio", { name: "Ma date de départ" }).check();
  await expect(page.getByTestId("decrochage-kpis")).toBeVisible();
  await page.getByRole("button", { name: "Sauvegarder cette configuration" }).click();
  await page.getByRole("textbox", { name: "Nom du scénario" }).fill("Prudent");
  // `exact` is needed because a name given as text also matches a part, and "Sauvegarder cette
  // configuration" begins with the same word.
  await page.getByRole("button", { name: "Sauvegarder", exact: true }).click();
  // One step of the slider is enough to differ from the saved scenario, which the notice has to
  // tell.
  await page.getByRole("slider", { name: "Inflation annuelle" }).press("ArrowRight");
  await expect(page.getByText("Modifications non sauvegardées")).toBeVisible();
  await open(page, "/comptes");
  // A button of the other page shows that the projection has really been left. What comes back
  // afterwards was kept, not just still on the screen.
  await expect(page.getByRole("button", { name: "Importer broker" })).toBeVisible();
  await open(page, "/projection");
  await page.getByRole("combobox", { name: "Choisir un scénario" }).selectOption("Prudent");
  // Choosing the scenario restores its inflation too, so nothing unsaved is left.
  await expect(page.getByText("Modifications non sauvegardées")).toBeHidden();
});

test("somebody sees what the taxes take, and what his portfolio would have brought", async ({
  page,
}) => {
  await store(page, { settings: { wizardSeen: true }, portfolio: peaPortfolio });
  await open(page, "/projection?tab=fiscalite");
  await expect(page.getByTestId("fiscalite-comptes")).toBeVisible();
  await page.getByTestId("projection-tab-backtest").click();
  await expect(page.getByTestId("backtest-valeur-finale")).toContainText("€");
  await page.getByTestId("backtest-sujet-portefeuille").check();
  await expect(page.getByTestId("backtest-pf-surperf")).toBeVisible();
});

test("on a phone an amount is typed to the euro, and the answer stays in sight", async ({
  page,
}) => {
  await page.setViewportSize({ width: 390, height: 740 });
  await store(page, { settings: { wizardSeen: true }, portfolio: peaPortfolio });
  await open(page, "/projection");
  const answer = page.getByTestId("projection-answer");
  const capital = page.getByRole("textbox", { name: "Capital initial" });
  await capital.fill("123 456");
  // A capital typed by hand takes the place of the accounts' total, and the page offers the way
  // back to it.
  await expect(page.getByText("reprendre le total de mes comptes")).toBeVisible();
  const withdrawal = page.getByRole("textbox", { name: "Retrait mensuel" });
  await withdrawal.fill("4321");
  // The answer to 4321 is kept as text and only has to differ from the answer to 1234; no figure
  // is fixed here.
  const before = await answer.innerText();
  await withdrawal.fill("1234");
  await expect(answer).not.toHaveText(before);
  // A ratio of 1 asks for the whole answer to be in sight, although the page may have scrolled to
  // the field.
  await expect(answer).toBeInViewport({ ratio: 1 });
  // The separator of thousands may be a no-break space, hence `\s` instead of a typed blank.
  await expect(capital).toHaveValue(/^123\s456$/);
});
