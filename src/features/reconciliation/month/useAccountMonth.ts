/*
 * Brings together what a page needs to show one month of an account. The stores are subscribed to,
 * an effect asks for the month to be opened, and the record then arrives through the subscription
 * on a later render. Until there is one, both balances fall back on the account's stored value and
 * the gap stays null.
 */
import { useEffect, useMemo, useState } from "react";
import { useStore } from "zustand";
import { currentMonth } from "../../../core/format/calendar";
import { messageOf } from "../../../core/format/messageOf";
import { liabilitiesStore } from "../../../core/wealth/liabilitiesStore";
import { reconcileAnchorMonth } from "../../../core/wealth/months";
import type { WealthItem } from "../../../core/wealth/records";
import {
  bankDifference,
  closingBalance,
  cumulativePointedBalance,
  isReconciled,
} from "../balances";
import { findMonthSheet, isMonthLocked } from "../ledger";
import { reconciliationStore } from "../reconciliationStore";

/** The month on the page, opened when it wasn't yet. */
export function useAccountMonth(account: WealthItem) {
  const { id: accountId, value } = account;
  const months = useStore(reconciliationStore, (state) => state.months);
  const allTemplates = useStore(reconciliationStore, (state) => state.templates);
  const liabilities = useStore(liabilitiesStore, (state) => state.liabilities);
  const [chosenMonth, goToMonth] = useState(() => currentMonth());
  const [failure, setFailure] = useState<string | null>(null);

  const anchorMonth = reconcileAnchorMonth(account);
  // The start of the account's months can be moved past the one on the page.
  const isBeforeStart = chosenMonth < anchorMonth && anchorMonth <= currentMonth();
  // Worked out on each render, so the choice itself stays in state. With 2024-01 chosen and a
  // start moved to 2024-03, the page shows 2024-03. A start that lies in the future doesn't pull
  // the page along: the chosen month stays and counts as not followed.
  const month = isBeforeStart ? anchorMonth : chosenMonth;

  const isFollowed = month >= anchorMonth;
  useEffect(() => {
    // A month before the start is never asked for, so none gets opened there by browsing.
    if (!isFollowed) return;
    const { ensureMonth } = reconciliationStore.getState();
    ensureMonth(accountId, month).then(
      () => setFailure(null),
      (error) => setFailure(messageOf(error)),
    );
  }, [accountId, month, isFollowed]);

  const record = isFollowed ? findMonthSheet(months, accountId, month) : undefined;
  const pointedBalance = record
    ? cumulativePointedBalance(months, accountId, month, anchorMonth)
    : null;
  // Filtering gives a new array each time, so it is kept until the templates or the account
  // change.
  const templates = useMemo(
    () => allTemplates.filter((template) => template.accountId === accountId),
    [allTemplates, accountId],
  );
  const loans = useMemo(
    () => liabilities.filter((loan) => loan.debitedFromAccountId === accountId),
    [liabilities, accountId],
  );
  return {
    month,
    goToMonth,
    record,
    templates,
    loans,
    failure,
    isAtStart: month <= anchorMonth,
    isLocked: isMonthLocked(record),
    closing: record ? closingBalance(record) : value,
    pointedBalance: pointedBalance ?? value,
    gap: record ? bankDifference(record, pointedBalance) : null,
    isReconciled: record ? isReconciled(record, pointedBalance) : false,
  };
}

export type AccountMonth = ReturnType<typeof useAccountMonth>;
