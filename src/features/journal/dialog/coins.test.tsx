import { render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test } from "vitest";
import { transactionStore } from "../../../core/journal/transactionStore";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { metalPresetGrams } from "../../../core/reference/metalPresets";
import { deriveEffectivePositions } from "../../../core/valuation/effectivePositions";
import { account } from "../../../testing/accounts";
import { currentHoldings } from "../../../testing/holdings";
import { position } from "../../../testing/positions";
import { AddTransactionDialog } from "./AddTransactionDialog";

const coins = (count: number, presetId: string, libelle: string) =>
  position({
    id: `metal-${presetId}`,
    ticker: "XAU.GRAM",
    nom: "Or",
    type: "METAL",
    quantite: metalPresetGrams(presetId, count),
    prixRevient: 80,
    libelle,
    metalUnit: { presetId, count },
    compte: "CTO",
    compteId: "metaux",
    asOf: "2026-01-05",
  });
const napoleons = coins(5, "or-napoleon-20", "5 × Napoléon 20 F");
const krugerrands = coins(2, "or-krugerrand-1oz", "2 × Krugerrand 1 oz");

beforeEach(async () => {
  localStorage.clear();
  await transactionStore.getState().clearAll();
  portfolioStore.setState({
    hydrated: true,
    accounts: [account("metaux", { type: "metaux" })],
    refreshQuotes: async () => {},
  });
});

async function trade(type: "BUY" | "SELL", count: string, line = /5 × Napoléon/): Promise<void> {
  const { unmount } = render(
    <AddTransactionDialog open proposed={{ accountId: "metaux" }} onClose={() => {}} />,
  );
  const user = userEvent.setup();
  await user.selectOptions(screen.getByLabelText("Type de transaction"), type);
  await user.click(screen.getByRole("combobox", { name: /^Tapez un nom/ }));
  await user.click(await screen.findByRole("option", { name: line }));
  await user.type(screen.getByLabelText(/^Quantité/), count);
  await user.type(screen.getByLabelText(/^Prix unitaire/), "500");
  await user.click(screen.getByRole("button", { name: "Ajouter" }));
  await screen.findByText(/ajoutée/);
  unmount();
}

const held = () =>
  deriveEffectivePositions(currentHoldings()).map(({ quantite, libelle }) => [
    Number(quantite.toFixed(2)),
    libelle,
  ]);

test("coins are sold and bought in coins, down to the last one", async () => {
  portfolioStore.setState({ positions: [napoleons] });
  await trade("SELL", "2");
  expect(held()).toEqual([[17.42, "3 × Napoléon 20 F"]]);
  await trade("BUY", "1", /3 × Napoléon/);
  expect(held()).toEqual([[23.23, "4 × Napoléon 20 F"]]);
  await trade("SELL", "4", /4 × Napoléon/);
  expect(held()).toEqual([]);
});

test("of several kinds, the others stay as they are", async () => {
  portfolioStore.setState({ positions: [krugerrands, napoleons] });
  await trade("SELL", "2");
  expect(held()).toEqual([[79.63, "2 × Krugerrand 1 oz + 3 × Napoléon 20 F"]]);
});

test("an entry in coins opens as it was typed, and stays so", async () => {
  portfolioStore.setState({ positions: [napoleons] });
  await trade("SELL", "2");
  const [sale] = currentHoldings().journal.filter(({ type }) => type === "SELL");
  render(<AddTransactionDialog open editingTransaction={sale} onClose={() => {}} />);
  const dialog = within(screen.getByRole("dialog"));
  expect(dialog.getByLabelText("Unité")).toHaveValue("or-napoleon-20");
  const quantity = dialog.getByLabelText(/^Quantité/);
  expect(quantity).toHaveValue("2");
  expect(dialog.getByLabelText(/^Prix unitaire/)).toHaveValue("500");
  await userEvent.clear(quantity);
  await userEvent.type(quantity, "3");
  await userEvent.click(dialog.getByRole("button", { name: "Enregistrer" }));
  await screen.findByText(/modifiée|enregistrée/i);
  expect(held()).toEqual([[11.61, "2 × Napoléon 20 F"]]);
});
