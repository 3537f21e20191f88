import type { Transaction } from "../../../core/journal/records";
import { buildManualTransaction } from "./buildManualTransaction";
import { type ManualTxForm, transactionToFormState } from "./manualTxForm";

/** The entry's fields, each with the fields of the form that it comes from. */
const SOURCES: Record<string, (keyof ManualTxForm)[]> = {
  date: ["date"],
  accountId: ["accountId"],
  notes: ["notes"],
  ticker: ["ticker"],
  isin: ["isin"],
  instrumentName: ["instrumentName"],
  instrumentType: ["instrumentType"],
  quantity: ["quantity"],
  priceLocal: ["priceLocal"],
  deviseInstrument: ["deviseInstrument"],
  fxRate: ["fxRate"],
  amountEur: ["amountEur"],
  feeEur: ["feeEur"],
  amountLocal: ["amountLocal"],
  withholdingTaxEur: ["withholdingTaxEur"],
  drippedQuantity: ["drippedQuantity"],
  successorTicker: ["successorTicker"],
  ratio: ["ratioFrom", "ratioTo"],
  reason: ["reason"],
  fromAmount: ["fromAmount"],
  fromDevise: ["fromDevise"],
  toAmount: ["toAmount"],
  toDevise: ["toDevise"],
  rate: ["fromAmount", "toAmount"],
};

/**
 * The stored entry with what the user has changed, and nothing else: its time of day,
 * its unrounded amounts and what the form doesn't show stay as the broker gave them.
 */
export function editedEntry(stored: Transaction, form: ManualTxForm): Transaction {
  const shown = transactionToFormState(stored);
  const rebuilt = buildManualTransaction(form, () => stored.id) as unknown as Record<
    string,
    unknown
  >;
  const edited = { ...stored } as unknown as Record<string, unknown>;
  let hasChanged = false;
  for (const [field, sources] of Object.entries(SOURCES)) {
    if (sources.every((source) => form[source] === shown[source])) continue;
    hasChanged = true;
    if (rebuilt[field] === undefined) delete edited[field];
    else edited[field] = rebuilt[field];
  }
  return hasChanged ? ({ ...edited, userEdited: true } as unknown as Transaction) : stored;
}
