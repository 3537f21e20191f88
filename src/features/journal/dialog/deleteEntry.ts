/*
 * Deletes a journal entry once the user has agreed, and tells the caller whether it happened. The
 * question is put together from the facts as they stand before the deletion, since the payment and
 * any later sale left uncovered have to be looked up while the entry is still there.
 */
import { formatCurrency } from "../../../core/format/numbers";
import { paymentOf } from "../../../core/journal/manualEntries";
import type { Transaction } from "../../../core/journal/records";
import { leavingJournal } from "../../../core/portfolio/entering/enteringInJournal";
import { oversellAfterDeleting } from "../../../core/portfolio/entering/unheldSales";
import type { Facts } from "../../../core/portfolio/facts";
import { openConfirm } from "../../../core/requests/dialogs";
import { changeTogether } from "../../../core/storage/changeTogether";
import { i18n } from "../../../i18n/i18n";
import { deleteTypedShares, laterSaleText } from "../deletingShares";
import { txTypeKey } from "../entryCells";
import { TEXTS } from "./fields";

/**
 * Optional parts are spread in as arrays of one or none, so an absent one leaves no blank
 * paragraph or line behind when the parts are joined.
 */
function confirmDeleting(entry: Transaction, facts: Facts): Promise<boolean> {
  const payment = paymentOf(facts.transactions, entry);
  const oversell = oversellAfterDeleting(facts, entry);
  const text = (key: string, values = {}) => i18n.t(`${TEXTS}.delete.${key}`, values);
  const type = i18n.t(txTypeKey(entry));
  const message = [
    text("message", { type, date: entry.date.slice(0, 10) }),
    ...(payment
      ? [text(`payment.${payment.type}`, { amount: formatCurrency(Math.abs(payment.amountEur)) })]
      : []),
    ...(entry.source === "broker_import" ? [text("notImportedAgain")] : []),
  ];
  return openConfirm({
    title: text("title"),
    message: message.join("\n\n"),
    warning: [...(oversell ? [laterSaleText(oversell)] : []), text("warning")].join("\n"),
    tone: "danger",
    confirmLabel: text("confirmLabel"),
  });
}

/** Answers with false where the user thinks better of it. */
export async function deleteEntry(
  entry: Transaction,
  facts: Facts,
  format: (amountEur: number) => string,
): Promise<boolean> {
  // Purchases that open a holding with `lines` are handed over entirely, and the question below
  // isn't asked for them.
  if (entry.opening?.lines && entry.type === "BUY") return deleteTypedShares(entry, format);
  if (!(await confirmDeleting(entry, facts))) return false;
  // Runs only after a yes; a refusal returns before anything is written.
  await changeTogether(leavingJournal(entry.id));
  return true;
}
