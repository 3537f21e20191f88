import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { useStore } from "zustand";
import type { Account } from "../../core/accounts/records";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { position } from "../../testing/positions";
import { VersementsProgrammesSection } from "./VersementsProgrammesSection";

const CONTRACT: Account = {
  id: "av",
  type: "av",
  label: "Contrat",
  currency: "EUR",
  liquidites: 0,
  apportsNets: 0,
  createdAt: "",
};

function Section() {
  const account = useStore(portfolioStore, (state) => state.accounts[0]) ?? CONTRACT;
  return <VersementsProgrammesSection account={account} onAddSupport={() => {}} />;
}

test("a programme calls a fund by its name, also once that is gone", async () => {
  const fund = { ticker: "manual:support-1", nom: "Fonds en euros", valorisationManuelle: true };
  portfolioStore.setState({
    hydrated: true,
    accounts: [CONTRACT],
    positions: [position({ ...fund, id: "euros", compteId: "av", coursManuel: 5000 })],
  });
  render(<Section />);
  await userEvent.click(screen.getByRole("button", { name: "Programmer un versement" }));
  await userEvent.type(screen.getByLabelText(/^Montant par échéance/), "150");
  await userEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  expect(await screen.findByText("Fonds en euros 100 %")).toBeVisible();

  await act(() => portfolioStore.getState().removePositionById("euros"));
  expect(screen.getByText(/n'est plus dans ce contrat/)).toBeVisible();
  expect(screen.getByText("Fonds en euros 100 %")).toBeVisible();
});
