import { positionAccountId } from "../core/accounts/rules";
import { amountToText } from "../core/format/parseAmount";
import { requireEntry } from "../core/journal/transactionStore";
import { currentFacts } from "../core/portfolio/journal";
import { isOneSum } from "../core/portfolio/lines/playSaid";
import type { Position } from "../core/portfolio/records";
import { enterEntry } from "../features/journal/dialog/enterEntry";
import { typedAfterEntry } from "../features/journal/dialog/guards";
import { buildManualTransaction } from "../features/journal/form/buildManualTransaction";
import { editedEntry } from "../features/journal/form/editedEntry";
import type { ManualTxForm } from "../features/journal/form/formFields";
import { emptyManualTxForm, transactionToFormState } from "../features/journal/form/manualTxForm";

/** Its amount was mistyped: the entry is opened, and saved with another one. */
export async function correctMoney(id: string, eur: number): Promise<void> {
  const stored = requireEntry(currentFacts(), id);
  const form = { ...transactionToFormState(stored), amountEur: amountToText(eur) };
  await enterEntry(editedEntry(stored, form), form, {
    typedAfter: typedAfterEntry(form, currentFacts()),
    isIncluded: undefined,
  });
}

/** Money that goes into a fund or comes out of it, as the journal's dialog enters it. Answers with the entry's id. */
export async function enterMoney(
  type: "BUY" | "SELL" | "CASH_WITHDRAWAL" | "INTEREST",
  fund: Position,
  eur: number,
  { date, price = 1, isIncluded = true }: { date: string; price?: number; isIncluded?: boolean },
): Promise<string> {
  const isSum = isOneSum(fund);
  const isTraded = type === "BUY" || type === "SELL";
  const ofUnits = { quantity: amountToText(eur / price), priceLocal: amountToText(price) };
  const form: ManualTxForm = {
    ...emptyManualTxForm(),
    type,
    date,
    accountId: positionAccountId(fund),
    ...((isSum || isTraded) && { ticker: fund.ticker, instrumentName: fund.nom }),
    amountEur: amountToText(eur),
    ...(isSum ? { isOfMoney: "yes" as const } : isTraded && ofUnits),
  };
  const entry = buildManualTransaction(form);
  await enterEntry(entry, form, {
    units: isSum ? undefined : { fund, price },
    typedAfter: typedAfterEntry(form, currentFacts()),
    isIncluded,
  });
  return entry.id;
}
