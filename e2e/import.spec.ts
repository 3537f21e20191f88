/*
 * Brings files into the journal through the import dialog and checks what arrives. The broker's
 * lines below are shared by several tests, in overlapping files, so that entries already known can
 * be told from new ones. Other tests cover names without an ISIN, a file dropped on the empty
 * overview and a workbook whose reading has to be broken off. The files are built in memory and
 * handed over as buffers or as a dropped File, so nothing is read from disk.
 */
import type { Locator } from "@playwright/test";
import { strToU8, zipSync } from "fflate";
import { expect, expectAccessible, open, peaPortfolio, store, test } from "./kit";

const HEADER = "Date,Type,ISIN,Name,Shares,Price,Amount,Fee,Tax,Note,Status";
const DEPOSIT = "2024-03-14,Deposit,,,,,500,,,,";
/**
 * An empty field keeps its comma, so the values stay under their headings: here Shares is 10,
 * Price 25, Amount empty and Fee -1.
 */
const PURCHASE = "2024-03-15T10:30,Buy,FR0000120271,TotalEnergies,10,25,,-1,,,Executed";
const SECOND = "2024-05-15,Buy,FR0000120271,TotalEnergies,2,30,,,,,Executed";

test("a broker's files become the journal, and the next one adds only what is new", async ({
  page,
}) => {
  const [pea] = peaPortfolio.accounts;
  const cto = { ...pea, id: "cto-default", type: "cto", label: "Compte-titres" };
  // No positions are stored, so a line that shows up later has to come from the journal.
  await store(page, {
    settings: { wizardSeen: true },
    portfolio: { ...peaPortfolio, positions: [], accounts: [cto] },
  });
  // Each call opens the accounts anew and returns when the dialog has gone, so a second import
  // starts after the first has ended. The number on the button isn't checked here, the journal's
  // total is.
  const importFile = async (...lines: string[]) => {
    await open(page, "/comptes");
    await page.getByRole("button", { name: "Importer broker" }).click();
    const dialog = page.getByTestId("import-broker");
    const buffer = Buffer.from([HEADER, ...lines].join("\n"));
    await dialog.locator("input[type=file]").setInputFiles({
      name: "export.csv",
      mimeType: "text/csv",
      buffer,
    });
    await dialog.getByRole("button", { name: /^Importer \d+ transaction/ }).click();
    await expect(dialog).toBeHidden();
  };
  await importFile(DEPOSIT, PURCHASE);
  await expect(page.getByText("2 entrées au total")).toBeVisible();
  // Five lines in two files make three entries, since the first two are known from the file
  // before.
  await importFile(DEPOSIT, PURCHASE, SECOND);
  await expect(page.getByText("3 entrées au total")).toBeVisible();
  await open(page, "/comptes/cto-default");
  // 10 shares from the first purchase and 2 from the second.
  await expect(page.getByRole("row", { name: /TotalEnergies/ })).toContainText("12");
});

test("a purchase typed by hand counts once when the broker's file tells it too", async ({
  page,
}) => {
  const [pea] = peaPortfolio.accounts;
  // The same purchase as in PURCHASE by day, security, quantity and price. The time of day, the
  // name and the missing fee differ, and the import has to recognise it despite them.
  const typed = {
    id: "manual:buy:1",
    type: "BUY",
    source: "manual",
    accountId: "cto-default",
    date: "2024-03-15T23:59:39.000Z",
    ticker: "TTE.PA",
    instrumentName: "TotalEnergies SE",
    quantity: 10,
    priceLocal: 25,
    deviseInstrument: "EUR",
    fxRate: 1,
    amountEur: -250,
    notes: "pour Léa",
  };
  await store(page, {
    settings: { wizardSeen: true },
    portfolio: { accounts: [{ ...pea, id: "cto-default", type: "cto", label: "Compte-titres" }] },
    transactions: [typed],
  });
  await open(page, "/transactions");
  await page.getByRole("button", { name: "Importer broker" }).click();
  const dialog = page.getByTestId("import-broker");
  const buffer = Buffer.from([HEADER, PURCHASE, SECOND].join("\n"));
  await dialog.locator("input[type=file]").setInputFiles({
    name: "export.csv",
    mimeType: "text/csv",
    buffer,
  });
  await expect(dialog.getByText("1 opération de ce fichier est déjà")).toBeVisible();
  await expectAccessible(page);
  await dialog.getByRole("button", { name: "Importer 1 transaction" }).click();
  await dialog.getByRole("button", { name: "Fermer" }).last().click();
  await expect(page.getByText("2 entrées au total")).toBeVisible();
  // The filter finds the typed entry by its note, and 250,00 is its own 10 × 25: the import
  // neither replaced it nor took its note away.
  await page.getByPlaceholder(/notes/).fill("Léa");
  await expect(page.getByRole("row", { name: /TotalEnergies/ })).toContainText("250,00");
});

test("a file of names alone asks once which security is meant", async ({ page }) => {
  const [pea] = peaPortfolio.accounts;
  await store(page, {
    settings: { wizardSeen: true },
    portfolio: { accounts: [{ ...pea, id: "cto-default", type: "cto", label: "Compte-titres" }] },
  });
  // The rows name a security by words, without an ISIN. The month makes the second file's rows new
  // ones, and answer gets its turn between the loading of the file and the submission.
  const importMonth = async (month: string, answer: (dialog: Locator) => Promise<void>) => {
    await open(page, "/comptes");
    await page.getByRole("button", { name: "Importer broker" }).click();
    const dialog = page.getByTestId("import-broker");
    const rows = ["L'ORÉAL", "BNP PARIBAS MIDCAP FRANCE"].map(
      (name) => `${name};Achat Comptant;05/${month}/2024;2;50;0;-100;EUR`,
    );
    const header = "libellé;Opération;Date;Qté;Prix d'exécution;Courtage;Montant net;Devise";
    await dialog.locator("input[type=file]").setInputFiles({
      name: "export.csv",
      mimeType: "text/csv",
      buffer: Buffer.from([header, ...rows].join("\n")),
    });
    const submit = dialog.getByRole("button", { name: "Importer 2 transactions" });
    await expect(submit).toBeEnabled(); // the market has answered
    await answer(dialog);
    await submit.click();
    await expect(dialog).toBeHidden();
  };
  await importMonth("03", async (dialog) => {
    await expect(dialog.getByLabel("L'ORÉAL")).toHaveValue("OR.PA");
    const fund = dialog.getByLabel("BNP PARIBAS MIDCAP FRANCE");
    // The share is matched at once, while the fund waits for a decision. That none of the
    // proposals fits counts as an answer too.
    await expect(fund.locator("option:checked")).toHaveText("À choisir");
    await fund.selectOption("Aucun de ceux-là");
  });
  // The answers given for March hold for April, so the order of these two calls matters.
  await importMonth("04", (dialog) => expect(dialog.getByText("Quel est leur cours")).toBeHidden());
});

test("a newcomer drops his first file on the empty overview and finds his portfolio with quotes", async ({
  page,
}) => {
  await store(page, { settings: { wizardSeen: true } });
  await open(page);
  const text = [HEADER, DEPOSIT, PURCHASE].join("\n");
  // A DataTransfer has to be made in the page. What crosses over is a handle, which the drop event
  // then carries.
  const dataTransfer = await page.evaluateHandle((content) => {
    const dropped = new DataTransfer();
    dropped.items.add(new File([content], "export.csv", { type: "text/csv" }));
    return dropped;
  }, text);
  await page.getByText("Bienvenue sur Kestrovane").dispatchEvent("drop", { dataTransfer });
  const dialog = page.getByTestId("import-broker");
  await dialog.getByRole("button", { name: /Créer un compte/ }).click();
  await expect(page.getByRole("radio", { name: "Compte courant" })).toHaveCount(0);
  await page.getByRole("radio", { name: "Compte-Titres" }).check();
  await page.getByRole("button", { name: "Ouvrir le compte" }).click();
  await dialog.getByRole("button", { name: "Importer 2 transactions" }).click();
  await expect(page.getByText("2 entrées au total")).toBeVisible();
  await page.getByRole("link", { name: "Synthèse" }).click();
  await expect(page.getByText(/%\s24h/).first()).toBeVisible(); // only a quote tells the day's change
});

test("a workbook made to keep the page busy leaves it usable, and is refused after a minute", async ({
  page,
}) => {
  // The page's timers must be replaced before it loads, or the minute would have to be waited for
  // in real time.
  await page.clock.install();
  await store(page, {
    settings: { wizardSeen: true, apiKeys: { gemini: "a key" } },
    portfolio: peaPortfolio,
  });
  await open(page);
  await page.getByText("Importer (IA)").click();
  const dialog = page.getByTestId("image-import");
  const mimeType = "application/vnd.oasis.opendocument.spreadsheet";
  const file = { name: "a.ods", mimeType, buffer: endlessWorkbook() };
  await dialog.locator("input[type=file]").setInputFiles(file);
  await dialog.getByRole("button", { name: /^Analyser/ }).click();
  await expect(dialog.getByText("Analyse en cours…")).toBeVisible();
  await page.clock.fastForward(61_000);
  await expect(dialog.getByText(/sa lecture dure trop longtemps/)).toBeVisible();
});

/** A few hundred bytes that claim a thousand million filled cells. */
function endlessWorkbook(): Buffer {
  // One row and one cell stand for 1,048,576 × 1,024 = 1,073,741,824 cells through their repeat
  // counts.
  const row = `<table:table-row table:number-rows-repeated="1048576">
    <table:table-cell office:value-type="float" office:value="1" table:number-columns-repeated="1024">
    <text:p>1</text:p></table:table-cell></table:table-row>`;
  const files = {
    mimetype: "application/vnd.oasis.opendocument.spreadsheet",
    "META-INF/manifest.xml": "<manifest:manifest/>",
    "styles.xml": "<office:document-styles/>",
    "content.xml": `<office:document-content><office:body><office:spreadsheet><table:table
      table:name="A">${row}</table:table></office:spreadsheet></office:body></office:document-content>`,
  };
  // zipSync wants bytes, not strings, for each name in the archive.
  const entries = Object.entries(files).map(([name, text]) => [name, strToU8(text)]);
  return Buffer.from(zipSync(Object.fromEntries(entries)));
}
