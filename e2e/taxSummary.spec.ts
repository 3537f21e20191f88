/*
 * Builds the tax summary of a securities account from stored transactions and checks its boxes,
 * its exported files and the questions it leaves to the user. No positions are stored, so the
 * figures come from the journal. The tests open the summary, give an answer or choose a year, and
 * then read the same rows again.
 */
import { readFile } from "node:fs/promises";
import { expect, open, peaPortfolio, store, test } from "./kit";

/**
 * The past year is the one the summary opens with, since the tests read its boxes without choosing
 * it. The dates below are built from it, so they don't grow old.
 */
const year = new Date().getFullYear() - 1;
/**
 * What the entries have in common. It is spread first, so an entry can replace any of these
 * fields; its `accountId` has to equal the `id` of `cto`.
 */
const trade = {
  accountId: "cto-default",
  source: "manual",
  ticker: "TTE.PA",
  deviseInstrument: "EUR",
  fxRate: 1,
};

const cto = { ...peaPortfolio.accounts[0], id: "cto-default", type: "cto", label: "Compte-titres" };

test("somebody reads the boxes of his return and keeps the detail", async ({ page }) => {
  // Ten shares bought at 40 and five sold at 50: the sale brings 250, its cost is 5 × 40 = 200,
  // and the gain of 50 belongs in box 3VG. The references hold Polish letters for the sake of the
  // PDF.
  await store(page, {
    settings: { wizardSeen: true },
    portfolio: { ...peaPortfolio, positions: [], accounts: [cto] },
    transactions: [
      { id: "b", type: "BUY", date: "2020-01-02", quantity: 10, priceLocal: 40, amountEur: -400 },
      { id: "s", type: "SELL", date: `${year}-12-31`, quantity: 5, priceLocal: 50, amountEur: 250 },
    ].map((entry) => ({ ...trade, ...entry, brokerReference: `Łódź-${entry.id}` })),
  });
  await open(page, "/comptes/cto-default");
  await page.getByRole("button", { name: "IFU" }).click();
  // The notice has to be accepted once before the summary shows. The other tests store
  // `fiscalDisclaimerAck` and so skip this step.
  await page.getByRole("button", { name: "J'ai compris" }).click();
  const dialog = page.getByTestId("ifu-export");
  await expect(dialog.getByRole("row", { name: "3VG" })).toContainText("50,00 €");
  // Clicks an export and returns its download. The name of the file has to appear in the dialog,
  // in sight, so that the user learns what was saved.
  const save = async (button: string) => {
    const [saved] = await Promise.all([
      page.waitForEvent("download"),
      dialog.getByRole("button", { name: button }).click(),
    ]);
    await expect(dialog.getByText(saved.suggestedFilename())).toBeInViewport();
    return saved;
  };
  const file = await save("Exporter le CSV");
  expect(file.suggestedFilename()).toBe(`kvn-ifu-${year}-compte-titres-detail.csv`);
  // The total repeats the worked figures, 250 from the sale, 200 of cost and 50 of gain, with
  // commas for decimals and semicolons between the columns.
  expect(await readFile(await file.path(), "utf8")).toContain(
    "TOTAL;;;;;;;250,00;0,00;250,00;200,00;50,00;;",
  );
  // The font of every reader of PDF files lacks the letters of the broker's reference.
  const pdf = await save("Générer le PDF");
  // `latin1` turns each byte into one character, so a binary file can be searched for plain text.
  expect(await readFile(await pdf.path(), "latin1")).toContain("/BaseFont /LiberationSans");

  // The sale is dated 31 December, on the edge of two years, which the dialog has to point out.
  await expect(dialog.getByText("Ventes de fin décembre")).toBeVisible();
  await dialog.getByLabel("Année fiscale").selectOption(`${year + 1}`);
  // The file belongs to the year left behind, so its name must not stay beside the figures of the
  // next one.
  await expect(dialog.getByText(pdf.suggestedFilename())).toBeHidden();
  await expect(dialog.getByText(`la case 3VG de ${year + 1} est de 50,00 €`)).toBeVisible();
});

test("on a phone the boxes come first, and one answer tells the tax of all dividends", async ({
  page,
}) => {
  await page.setViewportSize({ width: 360, height: 740 });
  // 100 gross less 32.2 withheld leaves 67.8. `untoldTax` marks that the file doesn't say what the
  // withheld amount is made of.
  const paid = { amountLocal: 100, amountEur: 67.8, withholdingTaxEur: 32.2, untoldTax: "kind" };
  const apple = { ...trade, source: "broker_import", ticker: "AAPL", type: "DIVIDEND", ...paid };
  await store(page, {
    settings: { wizardSeen: true, fiscalDisclaimerAck: true },
    portfolio: { ...peaPortfolio, positions: [], accounts: [cto] },
    transactions: ["03", "06", "09"].map((month) => ({
      ...apple,
      id: `tr:dividend:cto-default:${month}`,
      date: `${year}-${month}-20`,
    })),
  });
  await open(page, "/comptes/cto-default");
  // At phone width the summary is reached through a menu instead of a button of its own.
  await page.getByRole("button", { name: "Actions" }).click();
  await page.getByRole("menuitem", { name: "IFU" }).click();
  const summary = page.getByTestId("ifu-export");
  const credit = summary.getByRole("row", { name: "2AB" });
  await expect(credit).toBeInViewport({ ratio: 1 });
  // As long as the foreign part of the tax is open, the box refers to another paper instead of
  // showing a guessed amount.
  await expect(credit).toContainText("cf. IFU");
  // Three dividends of the same share make one question, not three.
  await summary.getByRole("button", { name: "1 point à vérifier" }).click();
  await summary.getByRole("button", { name: "Préciser pour AAPL" }).click();
  // The answer is given for one dividend of 100 and holds for the three alike: 3 × 15 = 45 in box
  // 2AB, and 3 × 100 = 300 in box 2BH.
  await page.getByLabel("Dont impôt étranger").fill("15");
  await page.getByRole("button", { name: "Enregistrer" }).click();
  // More than one "Fermer" may be on the page while dialogs lie on top of each other, so the last
  // one is taken.
  await page.getByRole("button", { name: "Fermer" }).last().click();
  await expect(credit).toContainText("45,00 €");
  await expect(summary.getByRole("row", { name: "2BH" })).toContainText("300,00 €");
});

test("somebody enters what his broker's file left open", async ({ page }) => {
  // Stands for a line of the broker's file that couldn't be understood; its `reason` is shown to
  // the user as it is.
  const row = { type: "UNREAD", id: "degiro:unread:cto-default:1", accountId: "cto-default" };
  await store(page, {
    settings: { wizardSeen: true, fiscalDisclaimerAck: true },
    portfolio: { ...peaPortfolio, positions: [], accounts: [cto] },
    transactions: [
      { ...trade, id: "b", type: "BUY", date: "2020-01-02", quantity: 10, amountEur: -400 },
      { ...row, date: `${year}-05-04`, ticker: "TTE.PA", reason: "« OST 99 » est inconnu." },
    ],
  });
  await open(page, "/comptes/cto-default");
  await page.getByRole("button", { name: "IFU" }).click();
  const summary = page.getByTestId("ifu-export");
  await expect(summary.getByText("« OST 99 » est inconnu.")).toBeVisible();
  await summary.getByRole("button", { name: "Saisir l'opération" }).click();
  const entry = page.getByTestId("transaction-dialog");
  await entry.getByLabel("Type de transaction").selectOption("DIVIDEND");
  // Date and share come from the unread line, so the user doesn't have to type them again.
  await expect(entry.getByLabel("Date de l'opération")).toHaveValue(`${year}-05-04`);
  await expect(entry.getByText("TTE.PA")).toBeVisible();
  await entry.getByLabel("Montant local (brut)").fill("12");
  await entry.getByRole("button", { name: "Ajouter" }).click();
  await page.getByRole("button", { name: "Fermer" }).last().click();
  // The question has to go once its operation is entered, and the 12 then count in box 2DC.
  await expect(summary.getByText("« OST 99 » est inconnu.")).toBeHidden();
  await expect(summary.getByRole("row", { name: "2DC" })).toContainText("12,00 €");
});
