/*
 * Closes one month of a bank account on a phone: the rent is ticked, a receipt is read from its
 * photo, the bank's balance is entered, the month is locked and the workbook exported. The figures
 * form one chain, from 1000 down to 178.90, which is looked up in the exported file at the end.
 * The receipt is laid out as a page and photographed by the browser, so no picture has to be kept
 * beside the test.
 */
import { readFile } from "node:fs/promises";
import { read } from "@e965/xlsx";
import { devices } from "@playwright/test";
import { expect, expectAccessible, expectOnlyMainScrolls, open, store, test } from "./kit";

const RECEIPT = `<pre style="font: 28px monospace; padding: 40px">
BOULANGERIE MARTIN
12 rue du Port

2 BAGUETTES      2,60
1 TARTE CITRON  18,50
TOTAL TTC       21,10 €
ESPECES         50,00
RENDU           28,90</pre>`;

const { defaultBrowserType: _, ...phone } = devices["Galaxy S9+"];
// The device brings the touch screen that `tap` needs. Its default browser is left out above, so
// the choice of browser stays with the configuration.
test.use({ ...phone, locale: "fr-FR" });

test("somebody closes his bank account's month on a phone", async ({ page, context }) => {
  test.slow();
  const photo = await context.newPage();
  await photo.setContent(RECEIPT);
  const receipt = await photo.locator("pre").screenshot();
  await photo.close();

  // By the page's own clock: the machine's may already be in another month.
  const today = await page.evaluate(() => [new Date().getFullYear(), new Date().getMonth() + 1]);
  // March 2026 comes as `[2026, 3]` and becomes `2026-03`; the padding keeps the month at two
  // digits, as the stored dates need it.
  const month = today.map((part) => String(part).padStart(2, "0")).join("-");
  const createdAt = `${month}-01T12:00:00.000Z`;
  const account = { id: "joint", label: "Compte joint", category: "checking", devise: "EUR" };
  const rent = { id: "rent", accountId: "joint", label: "Loyer", amount: -800, dayOfMonth: 5 };
  await store(page, {
    settings: { wizardSeen: true },
    wealth_items: [{ ...account, value: 1000, createdAt, updatedAt: createdAt }],
    reconciliation: { templates: [{ ...rent, frequency: "monthly", createdAt }], months: [] },
  });
  await open(page, "/comptes-courants/joint");
  const tick = (label: string) =>
    page.getByRole("button", { name: `Pointer / dépointer ${label}` }).tap();
  await tick("Loyer");
  // The balance of 1000 less the ticked rent of 800.
  await expect(page.getByTestId("header-pointed-balance")).toHaveText("200,00 €");
  await expectOnlyMainScrolls(page);
  await expectAccessible(page);

  await page.getByTestId("recon-add-open").tap();
  await page.getByTestId("recon-scan-input").setInputFiles({
    name: "ticket.png",
    mimeType: "image/png",
    buffer: receipt,
  });
  await expect(page.getByTestId("recon-entry-label")).toHaveValue("BOULANGERIE MARTIN", {
    timeout: 60_000, // a slow machine reads slowly
  });
  // Added only after the label has been filled in from the photo, or the entry would be saved
  // without what was read.
  await page.getByRole("dialog").getByRole("button", { name: "Ajouter" }).tap();
  await tick("BOULANGERIE MARTIN");

  // 200.00 less the receipt's total of 21.10. Had the 50.00 in cash or the 28.90 of change been
  // read instead, the balances wouldn't agree.
  await page.getByTestId("recon-real-balance").fill("178,90");
  await page.getByTestId("recon-real-balance-validate").tap();
  await expect(page.getByTestId("recon-reconciled")).toBeVisible();
  await page.getByTestId("recon-lock-toggle").tap();
  await expect(page.getByText("Mois verrouillé : lecture seule")).toBeVisible();

  // The wait starts together with the tap; started afterwards, it could miss a quick download.
  const [file] = await Promise.all([
    page.waitForEvent("download"),
    page.getByTestId("recon-export").tap(),
  ]);
  const { Sheets } = read(await readFile(await file.path()));
  // The months stand below one heading row: March, `03`, gives 3 + 1, row 4.
  const row = Number(month.slice(5)) + 1;
  expect(Sheets["Synthèse mensuelle"]?.[`E${row}`]?.v).toBe(178.9);
});
