/*
 * Checks that the dialog holds back a save while the figures contradict each other or can be read
 * in two ways, and what resolves it. The tests type into the rendered dialog, finding fields by
 * their French labels, and the split test then reads the journal to see what was written. Each one
 * begins with an empty account.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import { currentEntries } from "../../../core/portfolio/journal";
import { typeInForm } from "../../../testing/dialogForms";
import { startWithEmptyAccount } from "../../../testing/tellApplication";
import { AddTransactionDialog } from "./AddTransactionDialog";

// Vitest hoists this call above the imports, so the factory loads its helper itself. `knownMarket`
// is spread last to override the real functions of the same name.
vi.mock(import("../../../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../../../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});

beforeEach(() => startWithEmptyAccount());

const SECURITY = { ticker: "TTE.PA", isin: "FR0000120271" };
const save = () => userEvent.click(screen.getByRole("button", { name: "Ajouter" }));

test("amounts of a dividend that contradict each other: the one that is emptied follows", async () => {
  render(
    <AddTransactionDialog open onClose={() => {}} proposed={{ type: "DIVIDEND", ...SECURITY }} />,
  );
  const received = screen.getByLabelText(/^Montant EUR encaissé/);
  await userEvent.type(screen.getByLabelText(/^Montant local/), "69,30");
  await userEvent.type(screen.getByLabelText(/^Retenue à la source/), "20,79");
  await userEvent.clear(received);
  await userEvent.type(received, "50");
  // 69.30 less 20.79 is 48.51, so the 50 just typed can't be right, and saving ends in an
  // explanation on the field.
  await save();
  expect(received).toHaveAccessibleDescription(/brut moins la retenue/);
  await userEvent.clear(received);
  expect(received).toHaveValue("");
  // The emptied field stays empty while it has the focus; leaving it brings in 48.51.
  await userEvent.tab();
  expect(received).toHaveValue("48,51");
});

// "10 to 1" can mean one share on top of ten, which is stored as 10 → 11, or ten merged into one,
// stored as 10 → 1.
test.each([
  ["Reçu en plus : 10 → 11", "SPLIT", 11],
  ["Regroupement : 10 → 1", "REVERSE_SPLIT", 1],
])("a split from 10 to 1 asks what is meant: %s", async (answer, type, to) => {
  await typeInForm(SECURITY, { date: "2025-01-06", quantity: "10", priceLocal: "50" });
  render(
    <AddTransactionDialog open onClose={() => {}} proposed={{ type: "SPLIT", ...SECURITY }} />,
  );
  await userEvent.type(screen.getByLabelText(/^Pour X/), "10");
  await userEvent.type(screen.getByLabelText(/vous recevez Y/), "1");
  await save();
  // Just the purchase is there: the first save wrote no split and brought up the answers instead.
  expect(currentEntries()).toHaveLength(1);
  await userEvent.click(screen.getByRole("button", { name: answer }));
  await save();
  await screen.findByText("Transaction ajoutée 🎉");
  expect(currentEntries()).toContainEqual(
    expect.objectContaining({ type, ratio: { from: 10, to } }),
  );
});
