/*
 * Renders the section over the real portfolio store and saves a programme through its dialog, as a
 * user would. It then empties the positions, so the programme outlives the fund it pays into, and
 * checks that the row still names that fund and also warns that it is gone.
 */
import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import { useStore } from "zustand";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { position } from "../../testing/positions";
import { VersementsProgrammesSection } from "./VersementsProgrammesSection";

vi.mock(import("../../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});

/**
 * Takes the account from the store on each change, so a programme that the dialog saves comes back
 * as a new prop; a fixed account would go on showing the empty list.
 */
function Section() {
  const [account] = useStore(portfolioStore, ({ accounts }) => accounts);
  return account ? <VersementsProgrammesSection account={account} onAddSupport={() => {}} /> : null;
}

test("a programme calls a fund by its name, also once it is deleted", async () => {
  const av = { id: "av", type: "av", label: "Contrat", currency: "EUR", createdAt: "" } as const;
  const fund = { ticker: "manual:euros", nom: "Fonds en euros", valorisationManuelle: true };
  portfolioStore.setState({
    hydrated: true,
    positions: [position({ ...fund, id: "euros", compteId: "av" })],
    accounts: [{ ...av, liquidites: 0, apportsNets: 0 }],
  });
  render(<Section />);
  await userEvent.click(screen.getByRole("button", { name: "Programmer un versement" }));
  await userEvent.type(screen.getByLabelText(/^Montant par échéance/), "150");
  await userEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  expect(await screen.findByText(/^Fonds en euros 100/)).toBeVisible();
  // The store changes outside any user event, so act has to flush the render before the
  // synchronous queries below.
  act(() => portfolioStore.setState({ positions: [] }));
  expect(screen.getByText(/n'est plus dans ce contrat/)).toBeVisible();
  // With no position left, the name can only come from the one kept in the share.
  expect(screen.getByText(/^Fonds en euros 100/)).toBeVisible();
});
