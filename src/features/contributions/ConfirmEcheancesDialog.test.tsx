/*
 * Opens the dialog on one past instalment that is split between two funds valued by hand, and
 * confirms it. One fund's figures are newer than the instalment and are taken to hold it already;
 * the other's are older, so its share is bought. The store is filled before rendering and read
 * again after the click.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import { dayKey } from "../../core/format/calendar";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { position } from "../../testing/positions";
import { ConfirmEcheancesDialog } from "./ConfirmEcheancesDialog";

// Known market data replaces the real one, while the other exports stay. The helper is imported
// inside because vi.mock is moved above the imports of the file.
vi.mock(import("../../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});

test("an instalment says what it buys and which figures may hold it, and then does that", async () => {
  const now = new Date();
  const month = dayKey(now).slice(0, 7);
  // An old date for both funds. The euro fund overrides it with today, which is the whole
  // difference between the two cases.
  const shared = { compteId: "av", valorisationManuelle: true, asOf: "2020-01-01" };
  const euros = { ticker: "manual:euros", nom: "Fonds en euros", quantite: 1, prixRevient: 5000 };
  const dollars = { ticker: "manual:dollars", nom: "Fonds en dollars", devise: "USD" };
  // The schedule starts and ends in this month of last year, so exactly one instalment of 200 is
  // due, whatever the day of the run.
  portfolioStore.setState({
    hydrated: true,
    fxRates: { EUR: 1, USD: 0.8 },
    positions: [
      position({ ...shared, ...euros, id: "euros", coursManuel: 5100, asOf: dayKey(now) }),
      position({ ...shared, ...dollars, id: "dollars", coursManuel: 80 }),
    ],
    accounts: [
      {
        id: "av",
        type: "av",
        label: "Contrat",
        currency: "EUR",
        liquidites: 0,
        apportsNets: 0,
        createdAt: "",
        versementsProgrammes: [
          {
            id: "p1",
            createdAt: "",
            montant: 200,
            frequency: "annual",
            dayOfMonth: 1,
            startMonth: `${now.getFullYear() - 1}-${month.slice(5)}`,
            endMonth: `${now.getFullYear() - 1}-${month.slice(5)}`,
            repartition: [
              { ticker: "manual:euros", partPct: 50 },
              { ticker: "manual:dollars", partPct: 50 },
            ],
          },
        ],
      },
    ],
  });
  render(<ConfirmEcheancesDialog open onClose={() => {}} accountId="av" />);
  expect(screen.getByText("Déjà compris", { selector: "p" })).toBeVisible();
  expect(screen.getByText(/vous avez saisi la valeur et le prix de revient/)).toBeVisible();
  expect(screen.getByText(/Le versement s'ajoute aux autres/)).toBeVisible();
  // 100 € are 125 $, at 80 $ each.
  expect(await screen.findByText("Parts acquises : 1,5625")).toBeVisible();
  await userEvent.click(screen.getByRole("button", { name: "Confirmer le versement" }));
  // The euro fund keeps its value and cost. The dollar fund had 10 shares and gains 1.5625.
  expect(portfolioStore.getState().positions).toMatchObject([
    { coursManuel: 5100, prixRevient: 5000 },
    { quantite: 11.5625 },
  ]);
});
