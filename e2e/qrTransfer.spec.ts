/*
 * Carries a portfolio from one browser to another by QR codes alone. The first browser shows the
 * codes and a PIN, `photographCodes` turns the codes into pictures, and these become a film that a
 * second Chromium takes for its camera. The headline figures read before sending are compared with
 * those of the receiver at the end. The film has to be written before the second browser starts,
 * because its path is a launch argument.
 */
import { writeFile } from "node:fs/promises";
import type { Page } from "@playwright/test";
import { expect, expectAccessible, headlineFigures, open, peaPortfolio, store, test } from "./kit";

const settings = { wizardSeen: true };

/** Many lines, so that they don't fit into a single code. */
const portfolio = {
  ...peaPortfolio,
  positions: Array.from({ length: 12 }, (_, index) => ({
    ...peaPortfolio.positions[0],
    ticker: index === 0 ? "MC.PA" : `LINE${index}.PA`,
    ...(index === 3 && { valorisationManuelle: true, coursManuel: 81.5 }),
    nom: `Société ${index} de la place ${(index * 7919) % 101}`,
    quantite: index + 1,
  })),
};

/** Each code in turn, as a camera in front of the screen sees it: no hand holds quite still. */
async function photographCodes(page: Page): Promise<Buffer[]> {
  // The picture is looked up again at each use, so this one locator serves for whichever code is
  // shown.
  const picture = page.getByRole("img", { name: /^QR code de transfert/ });
  const photos: Buffer[] = [];
  // `all()` takes the buttons present at this moment and doesn't wait, so the codes must be on the
  // page before the call.
  for (const dot of await page.getByRole("button", { name: /^Aller au QR/ }).all()) {
    await dot.click();
    const seen = await picture.evaluate(async (image: HTMLImageElement) => {
      // Drawing before the picture is decoded could leave the canvas empty.
      await image.decode();
      // Four shots per code, each a little larger and nearer the corner: at 1 the picture starts
      // at 60 pixels, at 1.18 at 60 / 1.18, about 51.
      return [1, 1.06, 1.12, 1.18].map((nearness) => {
        const canvas = document.createElement("canvas");
        canvas.width = canvas.height = 640;
        const [width, height] = [image.width * nearness, image.height * nearness];
        canvas.getContext("2d")?.drawImage(image, 60 / nearness, 60 / nearness, width, height);
        return canvas.toDataURL("image/jpeg");
      });
    });
    // In a data URL the Base64 text follows the comma; what stands before it names the type.
    photos.push(...seen.map((photo) => Buffer.from(photo.split(",")[1] ?? "", "base64")));
  }
  return photos;
}

/**
 * An entry of the receiver's own: 30 shares at 50 make 1500, negative because the money leaves the
 * account. The transfer has to announce that it goes.
 */
const purchase = {
  id: "own",
  type: "BUY",
  date: "2026-01-05T10:00:00.000Z",
  accountId: "pea-default",
  source: "manual",
  ticker: "TTE.PA",
  quantity: 30,
  priceLocal: 50,
  amountEur: -1500,
  deviseInstrument: "EUR",
  fxRate: 1,
};

test("the codes of one device bring its figures to another, whose journal goes", async ({
  page,
  playwright,
  launchOptions,
  baseURL,
}, testInfo) => {
  test.slow(); // two browsers, one after the other
  await store(page, { portfolio, settings });
  // Read before the dialog opens, as the measure for the receiver at the end.
  const sent = await headlineFigures(page);
  await open(page, "/parametres?tab=data");
  await page.getByRole("button", { name: "Émettre via QR" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Générer un PIN" }).click();
  const pin =
    (await page
      .getByRole("dialog")
      .getByText(/^\d{6}$/)
      .textContent()) ?? "";
  await page.getByRole("button", { name: "Générer les QR" }).click();
  await expect(page.getByText("Contient 12 positions")).toBeVisible();
  await expectAccessible(page);
  const film = testInfo.outputPath("codes.mjpeg");
  // JPEG pictures one after the other form a motion JPEG, which Chromium accepts as a fake camera.
  // It plays the film in a loop, so a code missed once comes round again.
  await writeFile(film, Buffer.concat(await photographCodes(page)));

  // The camera's film can be given only at launch, hence a second browser. The fake media
  // interface grants the camera without a prompt that nobody could answer.
  const browser = await playwright.chromium.launch({
    ...launchOptions,
    args: [
      ...(launchOptions.args ?? []),
      "--use-fake-ui-for-media-stream",
      "--use-fake-device-for-media-stream",
      `--use-file-for-fake-video-capture=${film}`,
    ],
  });
  const other = await browser.newPage({ ...(baseURL && { baseURL }), locale: "fr-FR" });
  // The receiver starts with another portfolio and a journal of one entry, so that both the
  // replacement and its warning can be seen.
  await store(other, { settings, portfolio: peaPortfolio, transactions: [purchase] });
  await open(other, "/parametres?tab=data");
  await other.getByRole("button", { name: "Recevoir via QR" }).click();
  await other.getByRole("button", { name: "Démarrer la caméra" }).click();
  await other.getByLabel(/saisissez maintenant le PIN/).fill(pin);
  await other.keyboard.press("Enter");
  await expect(other.getByRole("dialog")).toContainText("Positions : 12");
  await expect(other.getByText(/journal de cet appareil \(1 transaction\)/)).toBeVisible();
  await other.getByRole("button", { name: "Confirmer l'écrasement" }).click();
  await expect(other.getByRole("dialog")).toHaveCount(0); // the page has started again
  expect(await headlineFigures(other)).toEqual(sent);
  // This browser was launched by hand, so the test has to close it itself.
  await browser.close();
});
