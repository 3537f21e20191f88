import type { JournalEntry } from "../core/journal/records";
import { enteringInJournal } from "../core/portfolio/entering/enteringInJournal";
import { changeTogether } from "../core/storage/changeTogether";
import {
  buildManualTransaction,
  withSuccessor,
} from "../features/journal/form/buildManualTransaction";
import type { ManualTxForm } from "../features/journal/form/formFields";
import { changeForm, withRateOfDay } from "../features/journal/form/formRules";
import { emptyManualTxForm } from "../features/journal/form/manualTxForm";
import { RATES } from "./knownMarket";
import { toldAccount } from "./tellApplication";

export type Typed = Partial<ManualTxForm>;

/** What a dollar was worth on a day, as far as these forms are asked. */
export const eurPerUsdOn = (day: string) => (800 + 5 * Number(day.slice(8, 10))) / 1000;

/** Key by key, as the dialog hears it: what follows from a half-typed amount must not stay. */
export function fillIn(form: ManualTxForm, typed: Typed): ManualTxForm {
  const [field, text, ...others] = Object.entries(typed).flat();
  const isAmount = others.length === 0 && /^[-\d][\d,]*$/.test(text ?? "");
  const filled =
    field && text && isAmount
      ? [...text].reduce(
          (before, _, index) => changeForm(before, { [field]: text.slice(0, index + 1) }, RATES),
          form,
        )
      : changeForm(form, typed, RATES);
  return withRateOfDay(filled, eurPerUsdOn(filled.date));
}

/** What the dialog writes after all that was typed, one field or choice after the other. */
function entriesOfTyped(...typed: Typed[]): JournalEntry[] {
  const form = typed.reduce(fillIn, { ...emptyManualTxForm(), accountId: toldAccount() });
  return withSuccessor(buildManualTransaction(form), form);
}

export async function typeInForm(...typed: Typed[]): Promise<void> {
  await changeTogether(await enteringInJournal(entriesOfTyped(...typed)));
}
