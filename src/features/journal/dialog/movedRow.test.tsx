/*
 * Checks in the rendered dialog that an imported purchase can't be moved to an account with the
 * same purchase until the user says it is another operation. Both rows go into the store first;
 * then one dialog goes through an account without a twin, an account with one, a refused save and
 * an accepted save.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import type { Transaction } from "../../../core/journal/records";
import { transactionStore } from "../../../core/journal/transactionStore";
import { buy } from "../../../testing/entries";
import { startWithEmptyAccount } from "../../../testing/tellApplication";
import { AddTransactionDialog } from "./AddTransactionDialog";

vi.mock(import("../../../core/market/marketData"), async (importOriginal) => ({
  ...(await importOriginal()),
  // Empty quotes keep the test off the network; the module's other exports stay real.
  fetchQuotes: async () => ({ quotes: {}, fxRates: { EUR: 1, timestamp: "" }, timestamp: "" }),
}));

test("a row is moved to an account that has the same one only if it is another operation", async () => {
  await startWithEmptyAccount("other", "empty");
  const purchase = { source: "broker_import", date: "2025-01-06T08:00:00.000Z" } as const;
  const [row, twin] = ["cto", "other"].map((accountId) =>
    buy(10, 1000, { ...purchase, accountId, id: `degiro:buy:${accountId}:1` }),
  );
  // The ids differ by account, so the likeness lies in date, quantity and amount.
  await transactionStore.getState().bulkAddFromImport([row, twin] as never);
  const edited = vi.fn();
  const dialog = { editingTransaction: row as Transaction, onEdited: edited, onClose: () => {} };
  render(<AddTransactionDialog open {...dialog} />);
  const save = () => userEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  const [account] = screen.getAllByLabelText(/^Compte/);
  if (!account) throw new Error("no account to choose");
  await userEvent.selectOptions(account, "empty");
  expect(screen.queryByText(/contient déjà cette opération/)).toBeNull();
  await userEvent.selectOptions(account, "other");
  await save();
  // The click alone proves nothing: the callback shows that the save was held back.
  expect(edited).not.toHaveBeenCalled();
  await userEvent.click(screen.getByLabelText(/C’est une autre opération/));
  await save();
  await screen.findByText("Transaction modifiée 🎉");
});
