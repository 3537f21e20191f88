import type { Account } from "../accounts/records";
import { roundCents } from "../format/numbers";
import { computeNetContributions } from "../journal/engine";
import { depositedEur } from "../journal/importMerge";
import { dateOfManualEntry, handKeptIds } from "../journal/manualEntries";
import type { CashEntry, CorrectionEntry, Transaction } from "../journal/records";
import type { FxRates } from "../market/records";
import { deriveAccountsFromJournal } from "../valuation/derivedAccounts";
import { dayBefore, type Holdings } from "../valuation/handKeptShares";

interface FirstEntries extends Holdings {
  /** What the user enters. */
  added: readonly Transaction[];
  /** The shares kept by hand that come with it. */
  handKept: readonly Transaction[];
  fxRates: FxRates | null;
  notes: string;
}

/**
 * From its first entry on, the journal alone says what cash an account has and what was paid
 * into it. What the user had typed enters before: else his money would be gone.
 */
export function typedAmountsBefore(first: FirstEntries): Transaction[] {
  const withJournal = new Set(first.journal.map(({ accountId }) => accountId));
  return first.accounts
    .filter(({ id, archivedAt }) => !withJournal.has(id) && !archivedAt)
    .flatMap((account) => entriesOfTyped(account, first));
}

/** Who begins with the first deposit of all goes on with the others: they'd count twice. */
function tellsWholeStory(
  added: readonly Transaction[],
  { createdAt, apportsNets }: Account,
): boolean {
  if (!added.every(({ type }) => type === "CASH_DEPOSIT")) return false;
  const opening = createdAt.slice(0, 10);
  const isOfOpening = added.some(({ date }) => date.slice(0, 10) <= opening);
  return isOfOpening || (apportsNets > 0 && depositedEur(added) >= apportsNets);
}

function entriesOfTyped(account: Account, first: FirstEntries): Transaction[] {
  const { id: accountId, liquidites: cashEur, apportsNets: contributionsEur } = account;
  const added = first.added.filter((entry) => entry.accountId === accountId);
  const [earliest] = added.map(({ date }) => date).sort();
  if (!earliest || (cashEur === 0 && contributionsEur === 0)) return [];
  if (tellsWholeStory(added, account)) return [];

  // The cost of the shares counts among the contributions; what is left of the cash was earned.
  const [derived] = deriveAccountsFromJournal(
    [account],
    [...first.handKept, ...added],
    first.lines,
    first.fxRates,
  );
  const countedEur = (derived?.apportsNets ?? 0) - computeNetContributions(added, accountId);
  const paidInEur = roundCents(contributionsEur > 0 ? contributionsEur - countedEur : cashEur);
  const earnedEur = roundCents(cashEur - paidInEur);

  const idOf = handKeptIds();
  const [day = earliest] = [account.createdAt.slice(0, 10), dayBefore(earliest)].sort();
  const shared = {
    accountId,
    date: dateOfManualEntry(day),
    notes: first.notes,
    source: "manual" as const,
  };
  const type = paidInEur > 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL";
  const entries: (CashEntry | CorrectionEntry)[] = [
    { ...shared, id: idOf(type), type, amountEur: paidInEur },
    {
      ...shared,
      id: idOf("CORRECTION"),
      type: "CORRECTION",
      amountEur: earnedEur,
      reason: "other",
    },
  ];
  return entries.filter(({ amountEur }) => amountEur !== 0);
}
