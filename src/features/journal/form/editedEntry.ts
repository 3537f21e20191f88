import { formatDate } from "../../../core/format/dates";
import { isTrade } from "../../../core/journal/families";
import { tradeOf } from "../../../core/journal/manualEntries";
import type {
  JournalEntry,
  RowFields,
  ToldEntry,
  Transaction,
} from "../../../core/journal/records";
import { i18n } from "../../../i18n/i18n";
import { entryOfForm, refuseFaulty } from "./buildManualTransaction";
import type { ManualTxForm } from "./formFields";
import { transactionToFormState } from "./manualTxForm";
import { type ManualTxErrors, validateManualTx } from "./validateManualTx";

const COST: (keyof ManualTxForm)[] = ["priceLocal", "amountEur", "costEur"];
const HELD_BACK: (keyof ManualTxForm)[] = ["withholdingTaxEur", "foreignTaxEur"];

/** What is stored of the cost of traded shares: each says nothing without the others. */
const COST_OF_TRADE = ["priceLocal", "deviseInstrument", "fxRate", "amountEur"];

/** The entry's fields, each with the fields of the form that it comes from. */
const SOURCES: Record<string, (keyof ManualTxForm)[]> = {
  date: ["date"],
  accountId: ["accountId"],
  notes: ["notes"],
  ticker: ["ticker"],
  isin: ["isin"],
  instrumentName: ["instrumentName"],
  instrumentType: ["instrumentType"],
  isListed: ["listedTicker"],
  metalPreset: ["metalPreset"],
  quantity: ["quantity", "metalPreset", "reason", "isOfMoney"],
  priceLocal: ["priceLocal", "metalPreset", "isOfMoney"],
  deviseInstrument: ["deviseInstrument"],
  fxRate: ["fxRate"],
  amountEur: ["amountEur"],
  feeEur: ["feeEur"],
  amountLocal: ["amountLocal"],
  withholdingTaxEur: HELD_BACK,
  socialTaxEur: HELD_BACK,
  advancedIncomeTaxEur: HELD_BACK,
  untoldTax: HELD_BACK,
  drippedQuantity: ["drippedQuantity"],
  successorTicker: ["successorTicker"],
  costEur: ["costEur"],
  isCostUnknown: COST,
  ratio: ["ratioFrom", "ratioTo"],
  splitDay: ["splitDay"],
  reason: ["reason"],
  isCapitalPaidBack: ["reason"],
  fromAmount: ["fromAmount"],
  fromDevise: ["fromDevise"],
  toAmount: ["toAmount"],
  toDevise: ["toDevise"],
  rate: ["fromAmount", "toAmount"],
};

/**
 * What a journal shows of shares that became others is worked out: what can be corrected is the row that
 * tells it. A payment that was entered with a trade follows that.
 */
export function correctable(
  shown: Transaction,
  told: ReadonlyMap<string, ToldEntry>,
): JournalEntry {
  const stored = told.get(shown.toldBy ?? shown.id);
  if (stored?.type === "MERGER") return stored as JournalEntry;
  return tradeOf(told, shown) ?? shown;
}

/** Whether the user has changed one of the fields of a stored entry. */
export function hasChanged(
  stored: JournalEntry,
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
  ["successorTicker", "successorQuantity"],
];

/** A reversed dividend or a correction of nothing but shares is no fault of the user's. */
export function validateEdit(stored: JournalEntry, form: ManualTxForm): ManualTxErrors {
  // Who only writes a note needn't know it.
  const isCostMissing =
    isTrade(stored) &&
    stored.isCostUnknown === true &&
    hasChanged({ ...stored, notes: form.notes }, form, Object.keys(form) as (keyof ManualTxForm)[]);
  const isAskedFor = (field: keyof ManualTxForm) => isCostMissing && COST.includes(field);
  const errors = validateManualTx(
    form,
    (field) =>
      isAskedFor(field) ||
      hasChanged(stored, form, PAIRS.find((pair) => pair.includes(field)) ?? [field]),
  );
  const typedOn = stored.opening?.day;
  // Who typed on that day what he holds had bought it by then.
  return typedOn && form.date > typedOn && hasChanged(stored, form, ["date"])
    ? { ...errors, date: i18n.t("manualTx.validation.afterTyped", { day: formatDate(typedOn) }) }
    : errors;
}

/** Raises when the user has changed something into what can't be. */
export function editedEntry(
  stored: JournalEntry,
  form: ManualTxForm,
  shown: JournalEntry = stored,
): JournalEntry {
  refuseFaulty(validateEdit(shown, form));
  return entryWithForm(stored, form, shown);
}

/**
 * The stored entry with what the user has changed of what he was shown, and nothing else: its time of
 * day, its unrounded amounts and what the form doesn't show stay as the broker gave them.
 */
export function entryWithForm(
  stored: JournalEntry,
  form: ManualTxForm,
  shown: JournalEntry,
): JournalEntry {
  const rebuilt = entryOfForm(form, () => stored.id) as unknown as Record<string, unknown>;
  const edited = { ...stored } as unknown as Record<string, unknown>;
  let isEdited = false;
  // What he was shown may be the cost that another account knows: who corrects a part of it says all of it.
  const isCostSaid =
    isTrade(stored) && stored.isCostUnknown === true && hasChanged(shown, form, COST);
  for (const [field, sources] of Object.entries(SOURCES)) {
    const isSaidAlong = isCostSaid && COST_OF_TRADE.includes(field);
    if (!isSaidAlong && !hasChanged(shown, form, sources)) continue;
    isEdited = true;
    if (rebuilt[field] === undefined) delete edited[field];
    else edited[field] = rebuilt[field];
  }
  // The day of execution comes first wherever days count: the corrected one must be it.
  if (edited.executionDate && edited.date !== stored.date) edited.executionDate = edited.date;
  if (!isEdited) return stored;
  const row = rowBefore(stored, edited);
  return { ...edited, userEdited: true, ...(row && { asRead: row }) } as unknown as JournalEntry;
}

const ROW_FIELDS = [
  "date",
  "accountId",
  "ticker",
  "isin",
  "quantity",
  "priceLocal",
  "amountEur",
] as const;

/** What the file says in the fields that the user has changed, now or before. */
function rowBefore(stored: JournalEntry, edited: Record<string, unknown>): RowFields | undefined {
  if (stored.source !== "broker_import") return undefined;
  const before = stored as JournalEntry & RowFields;
  const changed = ROW_FIELDS.filter((field) => edited[field] !== before[field]);
  const row = Object.fromEntries(changed.map((field) => [field, before[field]]));
  return changed.length > 0 || stored.asRead ? { ...row, ...stored.asRead } : undefined;
}
