/*
 * Tests the vault that locks the application behind a code and seals its stored documents, along
 * with the backup and transfer files. Most tests store `DOCUMENTS`, switch the vault on with
 * `enableVault` and then check both the page and the browser's storage. An empty list from
 * `clearDocuments` means that the portfolio and the settings are sealed. With the vault on, a
 * reload ends at the lock screen, so the code has to be entered before the page can be used again.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "@playwright/test";
import { expect, expectAccessible, leaveRoom, open, store, test } from "./kit";

/**
 * The keys are the names under which the documents are stored. `clearDocuments` looks for exactly
 * these two, so the lists have to change together.
 */
const DOCUMENTS = {
  portfolio: {
    positions: [
      {
        id: "p1",
        ticker: "TTE.PA",
        nom: "TotalEnergies",
        quantite: 12,
        prixRevient: 50,
        stopLoss: 0,
        devise: "EUR",
        type: "ACTION",
        compte: "PEA",
        compteId: "pea-default",
      },
    ],
  },
  settings: { autoUpdateAuLancement: false, wizardSeen: true },
};

const lockScreen = (page: Page) => page.getByTestId("lock-screen");

/**
 * Expects the data tab to be open and the vault to be off. The recovery code is read while the
 * dialog still shows it, and returned because the confirmation that follows closes the dialog.
 */
async function enableVault(page: Page, code: string): Promise<string> {
  await page.getByRole("button", { name: "Activer le verrouillage" }).click();
  await page.getByLabel("Nouveau code").fill(code);
  await page.getByLabel("Confirmer le code").fill(code);
  await page.keyboard.press("Enter");
  const recoveryCode = await page.getByTestId("recovery-code").innerText();
  await page.getByRole("checkbox", { name: /J'ai noté/ }).check();
  await page.getByRole("button", { name: "J'ai noté ce code" }).click();
  await expect(page.getByText("Coffre-fort activé.")).toBeVisible();
  return recoveryCode;
}

/** The stored documents whose text anyone could read. */
const clearDocuments = (page: Page) =>
  page.evaluate(() =>
    ["portfolio", "settings"].filter((key) => localStorage.getItem(`kvn:${key}`)?.startsWith("{")),
  );

/** As the browser's own search in page does, from the top again when it reaches the end. */
const canFind = (page: Page, text: string) =>
  page.evaluate((wanted) => {
    // TypeScript's own types for the window lack `find`, hence the cast.
    const { find } = window as unknown as { find: (...options: unknown[]) => boolean };
    // The three flags ask for a search that ignores case, runs forwards and wraps around. `call`
    // gives the function back its window, which it lost when it was taken out.
    return find.call(window, wanted, false, false, true);
  }, text);

test("the vault opens with the code or the recovery code alone, until it is switched off", async ({
  page,
}) => {
  await store(page, DOCUMENTS);
  await open(page, "/parametres?tab=data");
  const recoveryCode = await enableVault(page, "1234");
  expect(await clearDocuments(page)).toEqual([]);

  await page.reload();
  // The focus matters to the steps below, which type without naming a field.
  await expect(page.getByLabel("Code de déverrouillage")).toBeFocused();
  await expect(page.locator("#kvn-splash")).toHaveCount(0);
  await expectAccessible(page);
  await page.keyboard.type("9999\n");
  await expect(page.getByText("Code incorrect.")).toBeVisible();
  // Typed without emptying the field first: the refused code has to be gone or selected, or the
  // field would hold `99991234`.
  await page.keyboard.type("1234\n");
  await expect(page.getByText("Coffre-fort actif")).toBeVisible();

  await page.getByRole("button", { name: "Changer le code" }).click();
  await page.getByLabel("Code actuel").fill("1234");
  // `exact` keeps this from also matching "Confirmer le nouveau code", which contains the same
  // words.
  await page.getByLabel("Nouveau code", { exact: true }).fill("abcd");
  await page.getByLabel("Confirmer le nouveau code").fill("abcd");
  await page.keyboard.press("Enter");
  await expect(page.getByText("Code mis à jour.")).toBeVisible();

  await page.reload();
  await page.getByRole("button", { name: "Code oublié ?" }).click();
  // The recovery code dates from before the change of code and has to work still, in small letters
  // too.
  await page.getByLabel("Code de secours").fill(recoveryCode.toLowerCase());
  await page.keyboard.press("Enter");

  await page.getByRole("button", { name: "Désactiver le verrouillage" }).click();
  await page.getByRole("button", { name: "Désactiver", exact: true }).click();
  await expect(page.getByText("Verrouillage désactivé.")).toBeVisible();
  // Polled, because the documents may be written back in clear a moment after the message appears.
  await expect.poll(() => clearDocuments(page)).toEqual(["portfolio", "settings"]);
  await page.reload();
  await expect(page.getByText("Coffre-fort inactif")).toBeVisible();
});

test("a lock leaves nothing to read or reach, and the open dialog comes back as it was", async ({
  page,
}) => {
  // The clock has to be replaced before the page loads, so that the page's timers run on it and
  // five minutes needn't be waited for.
  await page.clock.install();
  await store(page, DOCUMENTS);
  await open(page, "/comptes/pea-default"); // its charts leave their last label behind
  await expect(page.locator("#recharts_measurement_span")).toBeAttached();
  await page.goto("/#/parametres?tab=data");
  await enableVault(page, "1234");
  await page.locator("main").evaluate((main) => main.scrollTo(0, 200));
  await page.getByRole("button", { name: "Changer le code" }).click();
  await page.getByLabel("Code actuel").fill("typed before");
  // The position is read back instead of assuming 200, as a short page may stop earlier. It has to
  // be above 0, or the comparison at the end would prove nothing.
  const scrolled = await page.locator("main").evaluate((main) => main.scrollTop);
  expect(scrolled).toBeGreaterThan(0);

  // Five minutes and one second without any input, just past the point at which the lock has to
  // fall.
  await page.clock.fastForward("05:01");
  await expect(lockScreen(page)).toBeVisible();
  await expect(page.getByLabel("Code de déverrouillage")).toBeFocused();
  // `innerText` leaves out what isn't displayed. The application may still be in the document,
  // which is how its dialog can come back, but nothing of it may show.
  expect(await page.locator("#kvn-app").innerText()).toBe("");
  // The whole body is searched as well, since dialogs and the charts' measuring text may lie
  // outside `#kvn-app`.
  expect(await page.locator("body").innerText()).not.toContain("€");
  // The word stands on the page behind the lock. The same search has to find it again after
  // unlocking, which proves that the search works.
  expect(await canFind(page, "Sauvegarde")).toBe(false);
  await expect(page.getByRole("button")).toHaveCount(2);
  await page.keyboard.press("Escape");
  await page.mouse.click(20, 20);
  // Four rounds, one for each letter of the word. With a field and two buttons to stop at, four
  // Tabs go past the last of them, where the focus could slip into the page behind.
  for (const _ of "four") await page.keyboard.press("Tab");
  await expect(page.locator("#kvn-app :focus")).toHaveCount(0);

  await page.getByLabel("Code de déverrouillage").fill("1234");
  await page.keyboard.press("Enter");
  // Neither text nor focus is restored by the test: the dialog has to have been hidden, not closed
  // and built again.
  await expect(page.getByLabel("Code actuel")).toHaveValue("typed before");
  await expect(page.getByLabel("Code actuel")).toBeFocused();
  expect(await page.locator("main").evaluate((main) => main.scrollTop)).toBe(scrolled);
  expect(await canFind(page, "Sauvegarde")).toBe(true);
});

test("without room to seal everything, the vault stays off and says so", async ({ page }) => {
  // Large enough that sealing this list under two names, along with the rest, needs more room than
  // is left below.
  const finds = Array.from({ length: 500 }, (_, at) => ({
    ticker: `T${at}`,
    nom: "Une trouvaille",
  }));
  await store(page, { ...DOCUMENTS, pepites: finds, external_analyses: finds });
  await open(page, "/parametres?tab=data");
  await leaveRoom(page, 10_000); // enough for any of them
  await page.getByRole("button", { name: "Activer le verrouillage" }).click();
  await page.getByLabel("Nouveau code").fill("1234");
  await page.getByLabel("Confirmer le code").fill("1234");
  await page.keyboard.press("Enter");
  await expect(page.getByRole("dialog")).toContainText("est plein");
  await page.getByRole("button", { name: "Annuler" }).click();
  await expect(page.getByText("Coffre-fort inactif")).toBeVisible();
  await page.reload();
  await expect(page.getByText("Coffre-fort inactif")).toBeVisible();
  // The attempt must not stop halfway. Both documents have to be readable as before, since with
  // the vault off nobody would be asked for a code to open them.
  expect(await clearDocuments(page)).toEqual(["portfolio", "settings"]);
});

test("what is typed with the vault on lies nowhere in the browser's files", async ({
  playwright,
}, testInfo) => {
  // A folder known to the test, so that the files the browser writes can be searched afterwards.
  const profile = testInfo.outputPath("profile");
  const context = await playwright.chromium.launchPersistentContext(profile);
  const page = await context.newPage();
  await store(page, DOCUMENTS);
  await open(page, "/parametres?tab=data");
  await enableVault(page, "1234");
  await page.goto("/#/comptes");
  await page.getByRole("button", { name: "Ouvrir un nouveau compte" }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByText("Livret / épargne").click();
  // Typed key by key, so that anything saved while typing would leave its trace too. The word is
  // rare enough not to turn up in the browser's files by chance.
  await dialog.getByRole("textbox").first().pressSequentially("Zanzibarium");
  await page.keyboard.press("Enter");
  await expect(dialog).toHaveCount(0);
  await expect(page.getByText("Zanzibarium").first()).toBeVisible();
  await page.reload();
  // The browser has to be closed before the search, so that it has finished writing its files.
  await context.close();
  const files = readdirSync(profile, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name));
  // The files are read as bytes, whatever their format, and those that hold the word are listed so
  // that a failure names them.
  expect(files.filter((file) => readFileSync(file).includes("Zanzibarium"))).toEqual([]);
});

test("a damaged document is named wherever it is missed, until the user goes on without it", async ({
  page,
}) => {
  const wealth = { id: "home", label: "Maison", category: "real_estate", value: 250000 };
  const deposit = { id: "d", type: "CASH_DEPOSIT", date: "2026-01-05T10:00:00.000Z" };
  // Two further documents, damaged one after the other below: the first counts in the net worth,
  // the second is the journal.
  await store(page, {
    ...DOCUMENTS,
    wealth_items: [{ ...wealth, devise: "EUR", createdAt: "2026-01-05T10:00:00.000Z" }],
    transactions: [{ ...deposit, accountId: "pea-default", amountEur: 700, source: "manual" }],
  });
  await open(page, "/parametres?tab=data");
  await enableVault(page, "1234");
  // Spoils one sealed document and unlocks the page at `path`. The last eight characters are
  // replaced by eight others, so the length stays the same while the content no longer opens.
  const damageAndReopen = async (key: string, path: string) => {
    await page.evaluate((name) => {
      const sealed = localStorage.getItem(name) ?? "";
      localStorage.setItem(name, `${sealed.slice(0, -8)}AAAAAAA=`);
    }, `kvn:${key}`);
    await page.goto(`/#${path}`);
    // Changing what follows the `#` doesn't load the page anew, so the reload is needed for the
    // damaged document to be read.
    await page.reload();
    await page.getByLabel("Code de déverrouillage").fill("1234");
    await page.keyboard.press("Enter");
  };
  const main = page.locator("main");
  const goOn = page.getByRole("button", { name: "Le mettre de côté et continuer sans lui" });

  await damageAndReopen("wealth_items", "/synthese");
  await expect(main).toContainText("impossible à ouvrir : biens et comptes bancaires");
  await expect(main).toContainText("Actifs financiers");
  // Without the house the total would be too low by 250,000, so no net worth may be shown until
  // the user has decided.
  await expect(page.getByTestId("net-worth-card")).toHaveCount(0);
  await goOn.click();
  await expect(main).toContainText("une copie en a été gardée");
  await expect(page.getByTestId("net-worth-card")).toBeVisible();

  await damageAndReopen("transactions", "/transactions");
  await expect(main).toContainText("impossible à ouvrir : journal des transactions");
  // A journal that can't be opened must not look like an empty one.
  await expect(main).not.toContainText("0 entrée");
  await page.goto("/#/parametres?tab=data");
  await page.getByRole("button", { name: /^Exporter/ }).click();
  // The backup has to say what it lacks, or the user would take it for complete.
  await expect(page.getByRole("alert")).toContainText("journal des transactions");
  await page.getByRole("button", { name: "Désactiver le verrouillage" }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("button", { name: "Désactiver", exact: true }).click();
  // Switching off means opening each document, which fails here. Only when the user has set the
  // journal aside does the same step succeed.
  await expect(dialog).toContainText("impossible à ouvrir : journal des transactions");
  await dialog.getByRole("button", { name: "Annuler" }).click();
  await goOn.click();
  await page.getByRole("button", { name: "Désactiver le verrouillage" }).click();
  await dialog.getByRole("button", { name: "Désactiver", exact: true }).click();
  await expect(page.getByText("Verrouillage désactivé.")).toBeVisible();
});

test("a saved backup brings everything back into an empty browser", async ({ page }) => {
  await store(page, DOCUMENTS);
  await open(page, "/parametres?tab=data");
  // The wait is started before the click and awaited after it, so that a quick download isn't
  // missed.
  const download = page.waitForEvent("download");
  await page.getByRole("button", { name: /^Exporter/ }).click();
  const file = await download;
  expect(file.suggestedFilename()).toMatch(
    /^kvn-portfolio-ai-\d{4}-\d\d-\d\d_\d\dh\d\d\.kvnbackup$/,
  );

  // Both kinds of storage are emptied, so what appears later can come only from the file.
  await page.evaluate(() => {
    localStorage.clear();
    indexedDB.deleteDatabase("kvn");
  });
  await page.reload();
  await enableVault(page, "1234"); // what is restored is sealed like everything else
  await page.getByLabel("Importer un fichier", { exact: true }).setInputFiles(await file.path());
  // Importing replaces what is there, so a copy of the present state is downloaded first. It is
  // awaited from before the click that sets it off.
  const safetyCopy = page.waitForEvent("download");
  // Label and number stand in neighbouring elements, whose texts join without a space.
  await expect(page.getByRole("dialog")).toContainText("Positions1");
  await page.getByRole("button", { name: "Importer et recharger" }).click();
  expect((await safetyCopy).suggestedFilename()).toMatch(/^kvn-full-/);
  // The import reloads the page, and the vault switched on before it still asks for its code.
  await page.getByLabel("Code de déverrouillage").fill("1234");
  await page.keyboard.press("Enter");
  await expect(page.getByText(/^Sauvegarde du .+ restaurée$/)).toBeVisible();
  expect(await clearDocuments(page)).toEqual([]);
  await page.goto("/#/comptes/pea-default");
  await expect(page.getByText("TotalEnergies").first()).toBeVisible();
});

test("a transfer file opens with its PIN alone, and shows what it holds", async ({ page }) => {
  await store(page, DOCUMENTS);
  await open(page, "/parametres?tab=data");
  await page.getByRole("button", { name: "Générer un PIN" }).click();
  const pin = (await page.getByText(/^\d{6}$/).textContent()) ?? "";
  const download = page.waitForEvent("download");
  await page.getByRole("button", { name: "Télécharger le fichier chiffré" }).click();
  const file = await (await download).path();
  await page.getByRole("tab", { name: "À propos" }).click();
  await page.getByRole("tab", { name: "Données" }).click();
  // The PIN has to outlast a change of tab, or the file just saved could no longer be opened.
  await expect(page.getByText(pin)).toBeVisible();

  await page.getByLabel("Importer un fichier .kvnbackup").setInputFiles(file);
  const field = page.getByLabel("PIN à 6 chiffres");
  // A PIN that is wrong for certain: `000000`, or `111111` should the drawn one be `000000`
  // itself.
  await field.fill(pin === "000000" ? "111111" : "000000");
  await field.press("Enter");
  await expect(page.getByRole("alert")).toContainText("PIN incorrect");
  // Typed in two groups, as in `123 456`, which the field has to accept like the plain six digits.
  await field.fill(`${pin.slice(0, 3)} ${pin.slice(3)}`);
  await field.press("Enter");
  await expect(page.getByRole("dialog")).toContainText("Positions1");
});
