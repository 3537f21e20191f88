import type { JournalEntry } from "../core/journal/records";
import { enteringInJournal } from "../core/portfolio/entering/enteringInJournal";
import { changeTogether } from "../core/storage/changeTogether";
import {
  buildManualTransaction,
  withSuccessor,
} from "../features/journal/form/buildManualTransaction";
import { changeForm } from "../features/journal/form/formRules";
import { emptyManualTxForm, type ManualTxForm } from "../features/journal/form/manualTxForm";
import { RATES } from "./knownMarket";
import { toldAccount } from "./tellApplication";

export type Typed = Partial<ManualTxForm>;

/** Key by key, as the dialog hears it: what follows from a half-typed amount must not stay. */
export function fillIn(form: ManualTxForm, typed: Typed): ManualTxForm {
  const [field, text, ...others] = Object.entries(typed).flat();
  const isAmount = others.length === 0 && /^[-\d][\d,]*$/.test(text ?? "");
  if (!field || !text || !isAmount) return changeForm(form, typed, RATES);
  return [...text].reduce(
    (filled, _, index) => changeForm(filled, { [field]: text.slice(0, index + 1) }, RATES),
    form,
  );
}

/** What the dialog writes after all that was typed, one field or choice after the other. */
export function entriesOfTyped(...typed: Typed[]): JournalEntry[] {
  const form = typed.reduce(fillIn, { ...emptyManualTxForm(), accountId: toldAccount() });
  return withSuccessor(buildManualTransaction(form), form);
}

export async function typeInForm(...typed: Typed[]): Promise<void> {
  await changeTogether(await enteringInJournal(entriesOfTyped(...typed)));
}
