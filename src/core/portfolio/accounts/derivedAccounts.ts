/*
 * Turns stored accounts into those to be shown, with cash and contributions computed from the
 * journal, and narrows accounts, positions and other items to one holder or to active accounts.
 * The functions share no state and return new objects where something differs, leaving their input
 * untouched. Archived accounts keep their amounts here, which is what archiving relies on.
 */
import { type Account, ALL_TITULAIRES, type Titulaire } from "../../accounts/records";
import {
  accountOwnerId,
  accountsOfOwner,
  hasKnownContributions,
  itemOwnerId,
  positionAccountId,
} from "../../accounts/rules";
import { groupBy } from "../../format/groupBy";
import { roundCents } from "../../format/numbers";
import { computeAccountCash, computeNetContributions } from "../../journal/engine";
import { isOfMoneyAlone, lacksCost } from "../../journal/families";
import { dayOfEntry } from "../../journal/reading/told";
import type { Holdings } from "../facts";
import { untoldHoldings } from "../holdings/untoldHoldings";
import type { Position } from "../records";

/**
 * The accounts with the cash and contributions of their journal; archived ones keep their
 * last figures. What it doesn't know was paid for too: were its cost missing among the
 * contributions, the whole value would pass for a gain.
 */
export function deriveAccountsFromJournal(holdings: Holdings): Account[] {
  const { journal, accounts } = holdings;
  if (journal.length === 0) return accounts;
  const entriesByAccount = groupBy(journal, ({ accountId }) => accountId);
  // Worked out once for all accounts, as untoldHoldings looks at the holdings as a whole.
  const withUntold = new Set(untoldHoldings(holdings).map(({ accountId }) => accountId));
  return accounts.map((account) => {
    const ofAccount = entriesByAccount.get(account.id);
    if (!ofAccount) return account;
    // What the user typed later holds them.
    const { apportsNetsAsOf: typedOn = "" } = account.typedBeforeArchive ?? account;
    // Days are compared as text. With contributions typed on 2025-03-01, an entry without cost on
    // that day is covered, one on 2025-03-02 isn't. Without a typed day the empty text sorts
    // before every day, so each such entry counts.
    const hasUnknownCosts =
      withUntold.has(account.id) ||
      ofAccount.some((entry) => lacksCost(entry) && dayOfEntry(entry) > typedOn);
    // The frozen amounts stay, but the mark for unknown costs is still set.
    if (account.archivedAt) return hasUnknownCosts ? { ...account, hasUnknownCosts } : account;
    // Takes the last payment in journal order, so it is the latest one only if the entries are
    // sorted by day.
    const lastPayment = ofAccount.findLast(
      ({ type }) => type === "CASH_DEPOSIT" || type === "CASH_WITHDRAWAL",
    );
    const liquidites = roundCents(computeAccountCash(ofAccount, account.id));
    // Here the journal gives the cash alone: contributions stay as stored instead of being
    // computed from entries that don't tell them.
    if (!hasKnownContributions(account) && ofAccount.some(isOfMoneyAlone)) {
      return { ...account, liquidites };
    }
    // The spreads add a key only when there is something to say; without any payment the stored
    // apportsNetsAsOf stays.
    return {
      ...account,
      ...(hasUnknownCosts && { hasUnknownCosts }),
      ...(lastPayment && { apportsNetsAsOf: dayOfEntry(lastPayment) }),
      liquidites,
      apportsNets: roundCents(computeNetContributions(ofAccount, account.id)),
    };
  });
}

export function filterAccountsByHolder(
  accounts: Account[],
  titulaires: readonly Titulaire[],
  activeTitulaireId: string,
): Account[] {
  return activeTitulaireId === ALL_TITULAIRES
    ? accounts
    : accountsOfOwner(accounts, titulaires, activeTitulaireId);
}

/** A position of an account that isn't in the list belongs to nobody. */
export function filterPositionsByHolder<Line extends Pick<Position, "compte" | "compteId">>(
  positions: Line[],
  accounts: readonly Account[],
  titulaires: readonly Titulaire[],
  activeTitulaireId: string,
): Line[] {
  if (activeTitulaireId === ALL_TITULAIRES) return positions;
  // Compares the resolved owner, so an account whose stored holder no longer exists is still
  // assigned to somebody.
  const accountIds = new Set(
    accounts
      .filter((account) => accountOwnerId(account, titulaires) === activeTitulaireId)
      .map((account) => account.id),
  );
  return positions.filter((position) => accountIds.has(positionAccountId(position)));
}

/** The very list that it was given when no account is archived. */
export function excludeArchivedAccountPositions<Line extends Pick<Position, "compteId">>(
  positions: Line[],
  accounts: readonly Account[],
): Line[] {
  const archived = new Set(accounts.filter(({ archivedAt }) => archivedAt).map(({ id }) => id));
  if (archived.size === 0) return positions;
  return positions.filter(({ compteId }) => !compteId || !archived.has(compteId));
}

export function openPositionsOfActiveAccounts<
  Line extends Pick<Position, "compteId"> & { isClosed?: true },
>(positions: Line[], accounts: readonly Account[]): Line[] {
  // The filter makes a new list on each call, even when nothing is left out, so the result can't
  // be compared by reference.
  return excludeArchivedAccountPositions(positions, accounts).filter(({ isClosed }) => !isClosed);
}

/**
 * An item without an ownerId isn't lost: itemOwnerId decides whose it is.
 */
export function filterOwnedByHolder<Item extends { ownerId?: string | undefined }>(
  items: Item[],
  titulaires: readonly Titulaire[],
  activeTitulaireId: string,
): Item[] {
  return activeTitulaireId === ALL_TITULAIRES
    ? items
    : items.filter((item) => itemOwnerId(item, titulaires) === activeTitulaireId);
}
