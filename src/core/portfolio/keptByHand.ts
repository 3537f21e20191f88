import type { Account } from "../accounts/records";
import { findAccount, positionsOfAccount } from "../accounts/rules";
import { isSecurityEntry } from "../journal/families";
import { dayOfEntry, isOpening } from "../journal/opening";
import type { Transaction } from "../journal/records";
import { isSameSecurity, type NamedSecurity } from "../reference/sameSecurity";
import { belongsInJournal } from "./accountOpening";
import type { Position } from "./records";

/** A figure that the user typed of an account, and the day on which it was true. */
export interface KeptFigure {
  day: string;
  /** Of shares; without it the figure is the cash or what was paid in. */
  security?: NamedSecurity;
}

interface Holdings {
  journal: readonly Transaction[];
  lines: readonly Position[];
  accounts: readonly Account[];
}

/** What still counts of it: the opening of the account's journal, or the figures themselves. */
export function figuresKeptByHand(
  accountId: string,
  { journal, lines, accounts }: Holdings,
): KeptFigure[] {
  const entries = journal.filter((entry) => entry.accountId === accountId);
  const opened = entries.filter(isOpening).flatMap((entry): KeptFigure[] => {
    if (isSecurityEntry(entry)) {
      return [{ day: entry.opening?.shares ?? dayOfEntry(entry), security: entry }];
    }
    const { cash, contributions } = entry.opening ?? {};
    return [cash, contributions].flatMap((day) => (day ? [{ day }] : []));
  });
  if (entries.length > 0) return opened;
  const { liquiditesAsOf, apportsNetsAsOf } = findAccount(accounts, accountId) ?? {};
  const held = positionsOfAccount(lines, accountId).filter(({ quantite }) => quantite > 0);
  const shareDays = held.filter(belongsInJournal).flatMap(({ asOf }) => asOf ?? []);
  // Cash that nobody typed was none on the day of the shares: so it will enter the journal.
  const cashDay = liquiditesAsOf ?? apportsNetsAsOf ?? shareDays.sort().at(-1);
  return [
    ...[cashDay, apportsNetsAsOf].flatMap((day) => (day ? [{ day }] : [])),
    ...held.flatMap((line) => (line.asOf ? [{ day: line.asOf, security: line }] : [])),
  ];
}

/**
 * The day on which the user typed a figure that may hold the operation already. Nothing for
 * one of that day or later: it comes on top.
 */
export function dayTypedAfter(
  operation: { day: string; security?: NamedSecurity | undefined },
  figures: readonly KeptFigure[],
): string | undefined {
  const { day: operationDay, security } = operation;
  const concerned = figures.filter(
    (figure) => !figure.security || (security && isSameSecurity(figure.security, security)),
  );
  return concerned
    .map(({ day }) => day)
    .filter((day) => operationDay !== "" && day > operationDay)
    .sort()
    .at(-1);
}

/** How the rows of a file lie to what an account was kept by hand with. */
export interface RowsBesideKept {
  /** The last day on which something was typed. */
  day: string;
  hasEarlier: boolean;
  hasLater: boolean;
  /** Nobody knows whether these came before the figure was typed, or after. */
  isOnDay: boolean;
}

export function rowsBesideKept(
  rows: readonly Transaction[],
  figures: readonly KeptFigure[],
): RowsBesideKept | undefined {
  const day = figures
    .map((figure) => figure.day)
    .sort()
    .at(-1);
  if (!day || rows.length === 0) return undefined;
  const days = new Set(figures.map((figure) => figure.day));
  return {
    day,
    hasEarlier: rows.some((row) => dayOfEntry(row) <= day),
    hasLater: rows.some((row) => dayOfEntry(row) > day),
    isOnDay: rows.some((row) => days.has(dayOfEntry(row))),
  };
}
