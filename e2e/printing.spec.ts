/*
 * Prints pages to PDF in the browser and reads their text back, to prove that nothing is cut off
 * and that an open dialog is printed without the page behind it. `printed` gives one string per
 * sheet; the tests join them where the sheet doesn't matter.
 */
import type { Page } from "@playwright/test";
import { getDocument } from "pdfjs-dist/legacy/build/pdf.mjs";
import { expect, open, peaPortfolio, store, test } from "./kit";

/** What stands on each sheet of paper. */
async function printed(page: Page): Promise<string[]> {
  const file = await getDocument({ data: new Uint8Array(await page.pdf()), verbosity: 0 }).promise;
  const sheets = Array.from({ length: file.numPages }, async (_, index) => {
    // The library counts pages from 1, the array from 0.
    const { items } = await (await file.getPage(index + 1)).getTextContent();
    // Entries without `str` carry no text. The pieces are joined without a space, since one word
    // may come in several of them.
    return items.map((item) => ("str" in item ? item.str : "")).join("");
  });
  return Promise.all(sheets);
}

test("a page is printed to its last line, on white, and an open dialog by itself", async ({
  page,
}) => {
  test.slow(); // the browser lays out each page anew
  const [share] = peaPortfolio.positions;
  // The dot ends the name, so that `Titre1.` isn't also found in `Titre10.`.
  const names = Array.from({ length: 40 }, (_, index) => `Titre${index}.`);
  const positions = names.map((nom, index) => ({ ...share, nom, ticker: `T${index}.PA` }));
  await store(page, {
    settings: { wizardSeen: true, themeMode: "dark" },
    portfolio: { ...peaPortfolio, positions },
  });
  await open(page, "/decisions");
  await expect(page.getByText("Titre1.").first()).toBeVisible();
  const text = (await printed(page)).join("");
  // Comparing the list of lost names with an empty one makes a failure tell which lines are
  // missing.
  expect(names.filter((name) => !text.includes(name))).toEqual([]);

  await page.evaluate(() => {
    const noteTheme = () =>
      document.body.setAttribute("data-printed", document.documentElement.dataset.theme ?? "");
    // The theme is noted at the moment of printing, as the page is dark again once the PDF is
    // there. `once` keeps the change back to the screen from overwriting the note.
    matchMedia("print").addEventListener("change", noteTheme, { once: true });
  });
  await page.getByText("Titre1.").first().click();
  await expect(page.getByTestId("position-detail")).toBeVisible();
  const sheets = await printed(page);
  expect(sheets.filter((text) => text.includes("Titre1."))).toHaveLength(1);
  expect(sheets.join("")).not.toContain("Titre2.");
  await expect(page.locator("body")).toHaveAttribute("data-printed", "white");
  await expect(page.locator("html")).toHaveAttribute("data-theme", "dark");
});

test("a chart that is wider than the paper is printed to its end", async ({ page }) => {
  test.slow();
  // Sheets are in Letter format by default, 8.5 inches or 816 CSS pixels wide, so a page laid out
  // for 1200 doesn't fit by itself.
  await page.setViewportSize({ width: 1200, height: 900 });
  await store(page, { settings: { wizardSeen: true } });
  await open(page, "/projection");
  const atItsEnd = "50 % capital initial";
  await expect(page.getByText(atItsEnd)).toBeVisible();
  // `\s` also matches the no-break spaces of French figures, which would otherwise defeat the
  // comparison.
  expect((await printed(page)).join("").replace(/\s/g, " ")).toContain(atItsEnd);
});
