/*
 * Drives the open questions as a user would: entries are typed or read from a file, the notice is
 * rendered, answered, and must then vanish. One case answers which of two trades of a day came
 * first, the other tells what was held before a file begins. The journal and the accounts live in
 * shared stores, so each test begins with an empty account.
 */
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import { dayKey } from "../../../core/format/calendar";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { typeInForm } from "../../../testing/dialogForms";
import { figuresOf } from "../../../testing/importedFiles";
import { readFile, startWithEmptyAccount } from "../../../testing/tellApplication";
import { OpenQuestions } from "./OpenQuestions";

// The factory imports knownMarket itself because vitest hoists vi.mock above the file's imports.
// The real module is spread first, so only what knownMarket defines is replaced.
vi.mock(import("../../../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../../../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});

test("beside this year's gain stands what it hangs on, until that is answered", async () => {
  await startWithEmptyAccount();
  // The sale must fall in the current year, the only one for which the order of a day is asked.
  const date = dayKey(new Date());
  const share = { ticker: "TTE.PA", isin: "FR0000120271" };
  await typeInForm(share, { date: "2020-01-06", quantity: "10", priceLocal: "50" });
  await typeInForm(share, { type: "SELL", date, quantity: "10", priceLocal: "40" });
  await typeInForm(share, { date, quantity: "10", priceLocal: "41" });

  render(<OpenQuestions accounts={portfolioStore.getState().accounts} />);
  // Sold first, 10 shares bought at 50 go for 40: a loss of 100. Bought first, the average cost
  // would be (500 + 410) / 20 = 45.50 and the loss 55. The notice loads lazily, hence the wait.
  expect(await screen.findByText(/^Vous avez vendu et acheté/)).toHaveTextContent(/100,00/);
  await userEvent.click(screen.getByRole("button", { name: "Vendu d'abord" }));
  await waitFor(() => expect(screen.queryByText(/^Vous avez vendu/)).not.toBeInTheDocument());
});

test("shares that were there before a file are asked about, until the user says what he held", async () => {
  await startWithEmptyAccount();
  await readFile(
    `Date;Opération;Valeur;Code ISIN;Quantité;Cours;Montant
03/02/2025;Vente;TOTALENERGIES;FR0000120271;4;60,00;240,00`,
  );
  render(<OpenQuestions accounts={portfolioStore.getState().accounts} />);
  const notice = /^Aucun achat connu pour TOTALENERGIES \(avant le 3 févr. 2025\)/;
  expect(await screen.findByText(notice)).toBeVisible();
  await userEvent.click(screen.getByRole("button", { name: "Indiquer : TOTALENERGIES" }));
  await userEvent.type(screen.getByRole("textbox", { name: /Quantité/ }), "10");
  await userEvent.type(screen.getByRole("textbox", { name: /Prix de revient/ }), "50");
  await userEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await waitFor(() => expect(screen.queryByText(notice)).not.toBeInTheDocument());
  // Of 10 shares at 50, 4 are sold at 60: 6 remain at a cost of 300, and the gain is 4 × 10 = 40.
  expect(figuresOf("cto", 2025)).toMatchObject({
    shares: { FR0000120271: [6, 300] },
    boxes: { "3VG": 40 },
  });
});
