/*
 * Imports a purchase, then proposes the same one to the dialog and checks that it can be added
 * only after the user calls it another operation. Both cases expect the same, with and without a
 * question being answered.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { buy } from "../../../testing/entries";
import { importIntoJournal } from "../../../testing/importRows";
import { startWithEmptyAccount } from "../../../testing/tellApplication";
import { AddTransactionDialog } from "./AddTransactionDialog";

test.each([
  ["by itself", undefined],
  ["as the answer to a question", "generic:unread:cto:row"],
])(
  "what a file has told already is entered only as another operation: %s",
  async (_name, answers) => {
    await startWithEmptyAccount();
    const row = { source: "broker_import", accountId: "cto", date: "2025-03-04" } as const;
    const choices = { typed: "typed", figures: "included" } as const;
    await importIntoJournal([buy(10, 500, row)], "cto", choices);
    // The quantity is left out; typing 10 completes the match with the imported row, as 10 × 50 =
    // 500. The button is therefore disabled by the likeness, not by an empty field.
    const told = { ticker: "TTE.PA", date: "2025-03-04", priceLocal: "50", amountEur: "500" };
    render(<AddTransactionDialog open proposed={told} answers={answers} onClose={() => {}} />);
    const quantity = screen.getByLabelText(/^Quantité/);
    const add = screen.getByRole("button", { name: "Ajouter" });
    await userEvent.type(quantity, "10");
    expect(add).toBeDisabled();
    await userEvent.click(screen.getByLabelText("C’est une autre opération."));
    expect(add).toBeEnabled();
  },
);
