import type { RowFields, Transaction } from "../../../core/journal/records";
import { entryOfForm, refuseFaulty } from "./buildManualTransaction";
import { type ManualTxForm, transactionToFormState } from "./manualTxForm";
import { type ManualTxErrors, validateManualTx } from "./validateManualTx";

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

/** Whether the user has changed one of the fields of a stored entry. */
export function hasChanged(
  stored: Transaction,
  form: ManualTxForm,
  fields: readonly (keyof ManualTxForm)[],
): boolean {
  const shown = transactionToFormState(stored);
  return fields.some((field) => form[field] !== shown[field]);
}

/** Fields that are judged together, and written together. */
const PAIRS: (keyof ManualTxForm)[][] = [
  ["ratioFrom", "ratioTo"],
  ["fromAmount", "toAmount"],
  ["fromDevise", "toDevise"],
];

/** A reversed dividend or a correction of nothing but shares is no fault of the user's. */
export function validateEdit(stored: Transaction, form: ManualTxForm): ManualTxErrors {
  return validateManualTx(form, (field) =>
    hasChanged(stored, form, PAIRS.find((pair) => pair.includes(field)) ?? [field]),
  );
}

/**
 * The stored entry with what the user has changed, and nothing else: its time of day,
 * its unrounded amounts and what the form doesn't show stay as the broker gave them.
 */
export function editedEntry(stored: Transaction, form: ManualTxForm): Transaction {
  refuseFaulty(validateEdit(stored, form));
  const rebuilt = entryOfForm(form, () => stored.id) as unknown as Record<string, unknown>;
  const edited = { ...stored } as unknown as Record<string, unknown>;
  let isEdited = false;
  for (const [field, sources] of Object.entries(SOURCES)) {
    if (!hasChanged(stored, form, sources)) continue;
    isEdited = true;
    if (rebuilt[field] === undefined) delete edited[field];
    else edited[field] = rebuilt[field];
  }
  // The day of execution comes first wherever days count: the corrected one must be it.
  if (edited.executionDate && edited.date !== stored.date) edited.executionDate = edited.date;
  // This entry alone was about another security: the broker's other rows keep their ticker.
  if (hasChanged(stored, form, ["ticker"])) delete edited.brokerTicker;
  if (stored.opening) {
    const { isRateOfDay, typed, ...days } = stored.opening;
    edited.opening = {
      ...days,
      ...(isRateOfDay &&
        !hasChanged(stored, form, ["date", "fxRate", "amountEur"]) && { isRateOfDay }),
      // These are his figures now.
      ...(typed && !hasChanged(stored, form, ["date", "quantity", "amountEur"]) && { typed }),
    };
  }
  if (!isEdited) return stored;
  const row = rowBefore(stored, edited);
  return { ...edited, userEdited: true, ...(row && { asRead: row }) } as unknown as Transaction;
}

const ROW_FIELDS = ["date", "accountId", "ticker", "isin", "quantity", "amountEur"] as const;

/** What the file says in the fields that the user has changed, now or before. */
function rowBefore(stored: Transaction, edited: Record<string, unknown>): RowFields | undefined {
  if (stored.source !== "broker_import") return undefined;
  const before = stored as Transaction & RowFields;
  const changed = ROW_FIELDS.filter((field) => edited[field] !== before[field]);
  const row = Object.fromEntries(changed.map((field) => [field, before[field]]));
  return changed.length > 0 || stored.asRead ? { ...row, ...stored.asRead } : undefined;
}
