/*
 * Sends a portfolio from one browser context to another with a code, then checks that it arrived.
 * The host is seeded and shows the code, the guest types it in, and both report success before the
 * guest replaces its own data.
 */
import { expect, expectAccessible, open, peaPortfolio, store, test } from "./kit";

test("a portfolio goes from one computer to the other over the local network", async ({
  page: host,
  browser,
}) => {
  test.slow(); // two browsers start
  await store(host, { portfolio: peaPortfolio });
  await open(host, "/parametres?tab=data");
  await host.getByRole("button", { name: "Envoyer mon portefeuille" }).click();
  const sending = host.getByRole("dialog", { name: "Envoyer mon portefeuille" });
  await sending.getByRole("button", { name: "Envoyer mon portefeuille" }).click();
  const code = await sending.getByRole("textbox", { name: "Ou collez ce code" }).inputValue();
  await expectAccessible(host);

  // A new context has its own empty storage, so TotalEnergies can appear there only through the
  // transfer.
  const guest = await (await browser.newContext()).newPage();
  await open(guest, "/parametres?tab=data");
  await guest.getByRole("button", { name: "Recevoir un portefeuille" }).click();
  await guest.getByRole("button", { name: "Saisir son code" }).click();
  await guest.getByRole("textbox", { name: "Code de l'autre appareil" }).fill(code);
  await guest.getByRole("button", { name: "Recevoir le portefeuille" }).click();
  await expect(guest.getByText("Portefeuille reçu")).toBeVisible();
  await expect(sending.getByText("Portefeuille envoyé")).toBeVisible();
  // The wait is set up before the click, since a load that came first would be missed and the test
  // would hang.
  const restart = guest.waitForEvent("load");
  await guest.getByRole("button", { name: "Remplacer mes données" }).click();
  await restart;
  await open(guest, "/positions");
  await expect(guest.getByText("TotalEnergies").first()).toBeVisible();
});
