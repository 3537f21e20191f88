/*
 * Puts money into a fund, takes it out or corrects such an entry, by way of the form and the
 * functions of the journal's dialog instead of writing to the store. Entering answers with an id,
 * and correcting starts from one. Both build a form, make an entry of it and save the two
 * together, judged against the facts of that moment.
 */
import { positionAccountId } from "../core/accounts/rules";
import { amountToText } from "../core/format/parseAmount";
import { paymentOf } from "../core/journal/manualEntries";
import type { CashEntry, JournalEntry } from "../core/journal/records";
import { requireEntry } from "../core/journal/transactionStore";
import { currentFacts } from "../core/portfolio/journal";
import { isOneSum } from "../core/portfolio/lines/playSaid";
import type { Position } from "../core/portfolio/records";
import { enterEntry } from "../features/journal/dialog/enterEntry";
import { typedAfterEntry } from "../features/journal/dialog/guards";
import { buildManualTransaction } from "../features/journal/form/buildManualTransaction";
import { correctable, editedEntry } from "../features/journal/form/editedEntry";
import type { ManualTxForm } from "../features/journal/form/formFields";
import { changeForm } from "../features/journal/form/formRules";
import { emptyManualTxForm, transactionToFormState } from "../features/journal/form/manualTxForm";
import { withUnitsOfAmount } from "../features/journal/form/reckonedAmount";

/** Its amount was mistyped: the entry is opened, and saved with another one. */
export async function correctMoney(id: string, eur: number): Promise<void> {
  const { transactions } = currentFacts();
  // Raises for an id that isn't in the journal; what is then opened is the entry that
  // `correctable` names for it.
  const stored = correctable(requireEntry({ transactions }, id) as JournalEntry, transactions);
  const shown = transactionToFormState(stored);
  const changes = { amountEur: amountToText(eur) };
  const isPaid = paymentOf(transactions, stored) !== undefined;
  // With a payment that belongs to the entry, the units are reckoned along with the new amount.
  // Otherwise the amount is the only field that changes.
  const form = changeForm(shown, isPaid ? withUnitsOfAmount(shown, changes) : changes, null);
  await enterEntry(editedEntry(stored, form), form, {
    typedAfter: typedAfterEntry(form, currentFacts()),
    isIncluded: undefined,
  });
}

/** Money that goes into a fund or comes out of it, as the journal's dialog enters it. Answers with the entry's id. */
export async function enterMoney(
  type: "BUY" | "SELL" | CashEntry["type"],
  fund: Position,
  eur: number,
  { date, price = 1, isIncluded = true }: { date: string; price?: number; isIncluded?: boolean },
): Promise<string> {
  // A fund kept as one sum has no units, so its form says that it is about money.
  const isSum = isOneSum(fund);
  const isTraded = type === "BUY" || type === "SELL";
  // 500 euros at a price of 2 are 250 units; at the default price of 1 the units equal the euros.
  // Only purchases and sales use them, and the price must not be 0.
  const ofUnits = { quantity: amountToText(eur / price), priceLocal: amountToText(price) };
  const form: ManualTxForm = {
    ...emptyManualTxForm(),
    type,
    date,
    accountId: positionAccountId(fund),
    ticker: fund.ticker,
    instrumentName: fund.nom,
    amountEur: amountToText(eur),
    ...(isSum ? { isOfMoney: "yes" as const } : isTraded && ofUnits),
  };
  const entry = buildManualTransaction(form);
  // Units go along for each fund that isn't one sum, also when the entry is a cash movement whose
  // form names neither quantity nor price.
  await enterEntry(entry, form, {
    units: isSum ? undefined : { fund, price },
    typedAfter: typedAfterEntry(form, currentFacts()),
    isIncluded,
  });
  return entry.id;
}
