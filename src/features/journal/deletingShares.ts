import { findAccount } from "../../core/accounts/rules";
import { formatDate } from "../../core/format/dates";
import { formatQuantity } from "../../core/format/numbers";
import type { TradeEntry } from "../../core/journal/records";
import { withLessPaidIn } from "../../core/portfolio/contributions";
import { deriveAccountsFromJournal } from "../../core/portfolio/derivedAccounts";
import { leavingJournal } from "../../core/portfolio/enteringInJournal";
import { type Facts, factsWithout, holdingsIf, type Typed } from "../../core/portfolio/facts";
import { currentFacts } from "../../core/portfolio/journal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { type Oversell, oversellAfterDeleting } from "../../core/portfolio/unheldSales";
import { openConfirm } from "../../core/requests/dialogs";
import { changeTogether, type DocumentChange } from "../../core/storage/changeTogether";
import { i18n } from "../../i18n/i18n";

type Format = (amountEur: number) => string;

/** What a later sale would be short of, in the words of all that warn of it. */
export function laterSaleText({ sale, held }: Oversell): string {
  return i18n.t("txDialogs.addTransaction.oversell.laterMessage", {
    name: sale.instrumentName || sale.ticker,
    day: formatDate(sale.date.slice(0, 10)),
    sold: formatQuantity(sale.quantity),
    missing: formatQuantity(sale.quantity - held),
  });
}

function contributionsIn(facts: Facts, accountId: string): number {
  const derived = deriveAccountsFromJournal(holdingsIf(facts, accountId));
  return findAccount(derived, accountId)?.apportsNets ?? 0;
}

interface SharesToDelete {
  name: string;
  accountId: string;
  /** The keys of their lines. */
  lines: readonly string[];
  costEur: number;
  /** All that is said once they are gone. */
  after: Facts;
  oversell?: Oversell | null;
}

/**
 * Asks before shares go that the user typed. Answers with what is to be written along, or with
 * null when they stay.
 */
export async function confirmDeletingShares(
  { name, accountId, lines, costEur, after, oversell }: SharesToDelete,
  format: Format,
): Promise<DocumentChange[] | null> {
  const lessPaidIn = (state: Typed) => withLessPaidIn(state, accountId, costEur, lines);
  const isTyped = findAccount(after.accounts, accountId)?.apportsNetsAsOf !== undefined;
  const [before, kept, paidBack] = [currentFacts(), after, { ...after, ...lessPaidIn(after) }].map(
    (facts) => format(contributionsIn(facts, accountId)),
  );
  let isPaidBack = false;
  const isConfirmed = await openConfirm({
    title: i18n.t("deletePosition.confirmTitle", { name }),
    ...(oversell && { warning: laterSaleText(oversell) }),
    tone: "danger",
    confirmLabel: i18n.t("deletePosition.confirmLabel"),
    // What the user typed holds their cost. Only he knows whether they were a mistake, or were sold.
    ...(isTyped &&
      kept === before &&
      kept !== paidBack && {
        checkboxLabel: i18n.t("deletePosition.paidBack", { before: kept, after: paidBack }),
        onCheckbox: (isChecked) => {
          isPaidBack = isChecked;
        },
      }),
  });
  if (!isConfirmed) return null;
  return isPaidBack ? [portfolioStore.changingDated(lessPaidIn)] : [];
}

/** Those that the journal shows as an entry. Answers whether they are gone. */
export async function deleteTypedShares(figure: TradeEntry, format: Format): Promise<boolean> {
  const facts = currentFacts();
  const along = await confirmDeletingShares(
    {
      name: figure.instrumentName || figure.ticker,
      accountId: figure.accountId,
      lines: figure.opening?.lines ?? [],
      costEur: -figure.amountEur,
      after: factsWithout(facts, figure),
      oversell: oversellAfterDeleting(facts, figure),
    },
    format,
  );
  if (along) await changeTogether([...leavingJournal(figure.id), ...along]);
  return along !== null;
}
