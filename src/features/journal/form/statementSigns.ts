import type { TransactionType } from "../../../core/journal/records";
import type { ManualTxForm } from "./formFields";

const WITHHELD: (keyof ManualTxForm)[] = ["withholdingTaxEur", "foreignTaxEur"];

/** What can only leave the account: many a statement writes it with a minus. */
const LEAVING: Partial<Record<TransactionType, (keyof ManualTxForm)[]>> = {
  BUY: ["amountEur", "feeEur"],
  SELL: ["quantity", "feeEur"],
  CASH_WITHDRAWAL: ["amountEur"],
  FEE: ["amountEur"],
  DIVIDEND: WITHHELD,
  DIVIDEND_DRIP: WITHHELD,
  FX_CONVERSION: ["fromAmount"],
};

/** The form as if the user had typed these amounts without the statement's minus. */
export function withoutStatementSigns(form: ManualTxForm): ManualTxForm {
  const fields = LEAVING[form.type] ?? [];
  const plain = fields.map((field) => [field, form[field].replace(/^\s*[-\u2212]/, "")]);
  return { ...form, ...Object.fromEntries(plain) };
}
