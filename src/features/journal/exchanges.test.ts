/*
 * Follows exchanges of shares from the form to the holdings: fields become journal entries, these
 * are entered in the store, and positions and cash are derived from the result. The tests share an
 * account that is emptied before each of them, and cover removing a merger, correcting one and
 * importing one that was already typed in.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { computeAccountCash } from "../../core/journal/engine";
import { transactionStore } from "../../core/journal/transactionStore";
import { deriveEffectivePositions } from "../../core/valuation/effectivePositions";
import { currentHoldings } from "../../testing/holdings";
import { importIntoJournal } from "../../testing/importRows";
import { enter, remove, startWithEmptyAccount } from "../../testing/tellApplication";
import { buildManualTransaction, withSuccessor } from "./form/buildManualTransaction";
import { correctable, editedEntry } from "./form/editedEntry";
import type { ManualTxForm } from "./form/formFields";
import { emptyManualTxForm, transactionToFormState } from "./form/manualTxForm";

beforeEach(() => startWithEmptyAccount());
afterEach(() => vi.useRealTimers());

const formOf = (fields: Partial<ManualTxForm>): ManualTxForm => ({
  ...emptyManualTxForm(),
  accountId: "cto",
  ...fields,
});

/**
 * A merger with a successor quantity gives two entries, first the shares that went and then those
 * that came; other forms give one.
 */
async function enterForm(fields: Partial<ManualTxForm>): Promise<void> {
  const form = formOf(fields);
  for (const entry of withSuccessor(buildManualTransaction(form), form)) await enter(entry);
}

const PURCHASE = { date: "2025-01-06", ticker: "OLD", quantity: "10", priceLocal: "100" };
const MERGER = { type: "MERGER", date: "2025-06-10", ticker: "OLD" } as const;

const held = () =>
  deriveEffectivePositions(currentHoldings()).map(({ ticker, quantite, prixRevient }) => [
    ticker,
    quantite,
    prixRevient,
  ]);
/**
 * Searches the derived journal, whose entries may differ in type from the stored ones.
 */
const shownEntry = (isWanted: (entry: { type: string; ticker?: string }) => boolean) => {
  const entry = currentHoldings().journal.find(isWanted);
  if (!entry) throw new Error("The journal doesn't show it");
  return entry;
};

test("shares that came in a merger are entered with it, and go with it", async () => {
  await enterForm({ ...PURCHASE, amountEur: "1000" });
  await enterForm({ ...MERGER, successorTicker: "NEW", successorQuantity: "20" });
  // The cost moves over whole: 10 × 100 = 1000, spread over 20 new shares, is 50 each.
  expect(held()).toEqual([["NEW", 20, 50]]);
  await remove(shownEntry(({ type, ticker }) => type === "MERGER" && ticker === "NEW"));
  // Removing the half that came also takes back the half that went, or OLD would still be gone.
  expect(held()).toEqual([["OLD", 10, 100]]);
});

test("a merger that is shown as a sale is corrected as what it is", async () => {
  await enterForm({ ...PURCHASE, amountEur: "1000" });
  await enterForm({ ...MERGER, amountEur: "1500" });
  const sale = shownEntry(({ type }) => type === "SELL");
  const { transactions } = transactionStore.getState();
  // The shown entry is a SELL, so the form has to be filled from the stored MERGER behind it.
  const stored = correctable(sale, transactions);
  const form = transactionToFormState(stored);
  expect(form).toMatchObject({ type: "MERGER", amountEur: "1500" });
  // An unchanged form gives back the very same object, not an equal copy.
  expect(editedEntry(stored, form)).toBe(stored);
  const changed = { ...form, successorTicker: "NEW", successorQuantity: "5" };
  for (const entry of withSuccessor(editedEntry(stored, changed), changed)) await enter(entry);
  // The price comes from the old cost, not from the 1500 received: 1000 / 5 = 200.
  expect(held()).toEqual([["NEW", 5, 200]]);
});

test("what was entered of an exchange and is told by a file counts once", async () => {
  await enterForm({ ...PURCHASE, amountEur: "1000" });
  await enterForm({ ...MERGER, successorTicker: "NEW", successorQuantity: "20", amountEur: "3" });
  // The typed pair is linked by an id of its own, so this one can't be what matches the file with
  // it.
  const row = {
    type: "MERGER",
    date: "2025-06-10T08:00:00.000Z",
    accountId: "cto",
    source: "broker_import",
    brokerCorporateActionId: "broker's own",
  } as const;
  // The file splits the exchange into shares that leave, shares that arrive and a row of money
  // alone with quantity 0.
  const rows = [
    { ...row, id: "degiro:merger:cto:1", ticker: "OLD", quantity: -10 },
    { ...row, id: "degiro:merger:cto:2", ticker: "NEW", quantity: 20 },
    { ...row, id: "degiro:merger:cto:3", ticker: "NEW", quantity: 0, amountEur: 3 },
  ];
  await importIntoJournal(rows, "cto", { typed: "typed", figures: "included" });
  expect(held()).toEqual([["NEW", 20, 50]]);
  // -1000 for the purchase plus 3 from the merger; counting the money twice would give -994.
  expect(computeAccountCash(currentHoldings().journal, "cto")).toBe(-997);
});
