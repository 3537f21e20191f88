import { useMemo } from "react";
import { dayOf, daysBetween, earliestDay } from "../../core/format/calendar";
import { formatDateAs } from "../../core/format/dates";
import { MISSING } from "../../core/format/locale";
import { roundCents } from "../../core/format/numbers";
import { lowestAccountCash } from "../../core/journal/engine";
import { dayOfEntry } from "../../core/journal/reading/told";
import { computeRealizedGains } from "../../core/journal/realizedGains";
import type { Transaction } from "../../core/journal/records";
import { useJournalOf } from "../../core/valuation/useAccountContents";

export function formatOpeningDate(createdAt: string | undefined): string {
  const day = dayOf(createdAt);
  return day ? formatDateAs(day, { dateStyle: "short" }) : MISSING;
}

/** Written out; a text that is no date stays as it is. */
export function formatLongOpeningDate(createdAt: string): string {
  return formatDateAs(dayOf(createdAt) || createdAt, { dateStyle: "long" });
}

/**
 * The first deposit, where the journal begins with the account. It doesn't where something was there before,
 * or where more went than came.
 */
export function openingDeposit(
  journal: readonly Transaction[],
  accountId: string,
): Transaction | undefined {
  const firstDay = earliestDay(journal.map(dayOfEntry)) ?? "";
  const deposit = journal.find(
    (entry) => entry.type === "CASH_DEPOSIT" && dayOfEntry(entry) === firstDay,
  );
  const isWhole =
    deposit &&
    !journal.some(({ opening }) => opening) &&
    roundCents(lowestAccountCash(journal, accountId, firstDay)) >= 0 &&
    !computeRealizedGains(journal, { accountId }).some(({ oversoldQty }) => oversoldQty);
  return isWhole ? deposit : undefined;
}

export function useOpeningDeposit(accountId: string): Transaction | undefined {
  const journal = useJournalOf(accountId);
  return useMemo(() => openingDeposit(journal, accountId), [journal, accountId]);
}

const NOTICEABLE_GAP_DAYS = 90;

interface EarlierOpening {
  /** Of the first deposit, "YYYY-MM-DD". */
  day: string;
  gapDays: number;
}

/** Money was there long before the account is said to have been opened. */
export function findEarlierOpening(
  firstDeposit: string | undefined,
  openedOn: string | undefined,
): EarlierOpening | null {
  const day = (firstDeposit ?? "").slice(0, 10);
  const gapDays = daysBetween(day, openedOn ?? "");
  return gapDays >= NOTICEABLE_GAP_DAYS ? { day, gapDays } : null;
}
