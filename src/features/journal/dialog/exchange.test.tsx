/*
 * Checks that an answer given by hand to an incomplete merger survives later imports of the
 * broker's file. The file first only takes ten shares away; the user adds the successor in the
 * dialog, and the same file is then imported again, without and with the arrival. The steps share
 * one journal, so their order matters.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import type { JournalEntry } from "../../../core/journal/records";
import { deriveEffectivePositions } from "../../../core/valuation/effectivePositions";
import { currentHoldings } from "../../../testing/holdings";
import { importIntoJournal } from "../../../testing/importRows";
import { startWithEmptyAccount } from "../../../testing/tellApplication";
import { AddTransactionDialog } from "./AddTransactionDialog";

vi.mock(import("../../../core/market/marketData"), async (importOriginal) => ({
  ...(await importOriginal()),
  // No quotes come back, so the figures below can't stem from a market price.
  fetchQuotes: async () => ({ quotes: {}, fxRates: { EUR: 1, timestamp: "" }, timestamp: "" }),
}));

const common = { accountId: "cto", source: "broker_import", ticker: "OLD" } as const;
const purchase = {
  ...common,
  id: "degiro:buy:cto:1",
  type: "BUY",
  date: "2025-01-06T08:00:00.000Z",
  quantity: 10,
  priceLocal: 100,
  deviseInstrument: "EUR",
  fxRate: 1,
  amountEur: -1000,
} as const;
/**
 * Takes the ten shares away and names nothing that replaces them, which is the gap the user fills
 * in.
 */
const departure = {
  ...common,
  id: "degiro:merger:cto:1",
  type: "MERGER",
  date: "2025-06-10T08:00:00.000Z",
  quantity: -10,
} as const;

/**
 * The same exchange as the broker tells it later: two days after the departure, under the new
 * ticker and with an id of its own.
 */
const arrival = {
  ...common,
  ticker: "NEW",
  id: "degiro:merger:cto:2",
  type: "MERGER",
  date: "2025-06-12T08:00:00.000Z",
  quantity: 5,
  brokerCorporateActionId: "OST 1",
} as const;

/**
 * Purchase and departure keep their ids in each import, as a broker's file that is exported again
 * would.
 */
const importFile = (...more: JournalEntry[]) =>
  importIntoJournal([purchase, departure, ...more], "cto", { typed: "typed", figures: "included" });
const held = () =>
  deriveEffectivePositions(currentHoldings()).map(({ ticker, quantite, prixRevient }) => [
    ticker,
    quantite,
    prixRevient,
  ]);

test("the user says what came for shares that a file only takes away, and the next import keeps it, or tells it too", async () => {
  await startWithEmptyAccount();
  await importFile();
  const asked = currentHoldings().journal.find(({ type }) => type === "MERGER");
  render(<AddTransactionDialog open editingTransaction={asked} onClose={() => {}} />);
  await userEvent.type(screen.getByLabelText(/^Titre successeur/), "NEW");
  await userEvent.type(screen.getByLabelText(/^Titres reçus/), "5");
  await userEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await screen.findByText("Transaction modifiée 🎉");
  // The cost of 1,000 € moves over to the five new shares, which makes 200 € each.
  expect(held()).toEqual([["NEW", 5, 200]]);
  await importFile();
  expect(held()).toEqual([["NEW", 5, 200]]);
  // If the arrival were added to the user's answer, ten shares would be held instead of five.
  await importFile(arrival);
  expect(held()).toEqual([["NEW", 5, 200]]);
});
