/*
 * Goes on a phone from the notice of coming results to the passive income, exports the calendar
 * and opens a share from it. The answers of the quotes service are rewritten on their way to the
 * page, so the expected texts don't depend on the date.
 */
import { readFile } from "node:fs/promises";
import type { Page } from "@playwright/test";
import {
  expect,
  expectAccessible,
  expectOnlyMainScrolls,
  open,
  peaPortfolio,
  store,
  test,
} from "./kit";

const household = {
  settings: { wizardSeen: true, themeMode: "white" },
  portfolio: peaPortfolio,
};

/** The made-up data follow the calendar: here everything is due tomorrow, whatever the day. */
async function makeAllDueTomorrow(page: Page): Promise<void> {
  const tomorrow = new Date(Date.now() + 86_400_000).toISOString();
  // The route has to be in place before the page is opened, or the first answer would pass
  // unchanged.
  await page.route("**/quotes/fundamentals-batch", async (route) => {
    const response = await route.fetch();
    const text = await response.text();
    const dates = {
      exDividendDate: tomorrow,
      dividendDate: tomorrow,
      earningsDates: [tomorrow],
    };
    // The reviver sees every key at every depth, so each calendarEvents is replaced wherever it
    // stands.
    const body = JSON.parse(text, (key, value) => (key === "calendarEvents" ? dates : value));
    await route.fulfill({ response, json: body });
  });
}

test("somebody sees on his phone what is due and puts it into his calendar", async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 740 });
  await store(page, household);
  await makeAllDueTomorrow(page);
  await open(page);
  await page.getByRole("button", { name: "Résultats imminents 1 dans 7 j" }).click();
  await page.getByRole("button", { name: "Revenus passifs", exact: true }).click();
  await page.getByRole("button", { name: /Prochains résultats/ }).click();
  // Three dates are set to tomorrow, hence three times "demain".
  await expect(page.getByText("demain")).toHaveCount(3);
  await expectOnlyMainScrolls(page);
  await expectAccessible(page);

  await page.getByRole("button", { name: "Exporter l'agenda" }).first().click();
  // Listening starts before the click, or a quick download could be missed.
  const download = page.waitForEvent("download");
  await page.getByRole("menuitem", { name: "Agenda (.ics)" }).click();
  const file = await download;
  expect(file.suggestedFilename()).toBe("kvn-dividendes-30j.ics");
  expect(await readFile(await file.path(), "utf8")).toContain("SUMMARY:TTE.PA — Ex-dividende\r\n");

  await page
    .getByRole("button", { name: /TTE\.PA — TotalEnergies.*demain/ })
    .first()
    .click();
  await expect(page.getByTestId("position-detail")).toBeVisible();
});
