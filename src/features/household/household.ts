/*
 * Sorts what a household owns and owes by holder, for lists of links. Accounts, wealth items and
 * liabilities are reduced to one small shape with a label and a path, and the kind tells them
 * apart afterwards. Within a holder they follow in that order.
 */
import type { Account, Titulaire } from "../../core/accounts/records";
import {
  accountDisplayLabel,
  accountOwnerId,
  itemOwnerId,
  titulaireDisplayName,
} from "../../core/accounts/rules";
import { isCashCategory } from "../../core/wealth/categories";
import type { Liability, WealthCategory, WealthItem } from "../../core/wealth/records";

export interface Holding {
  id: string;
  label: string;
  path: string;
  kind: WealthCategory | "account" | "liability";
}

export interface HolderGroup {
  titulaire: Titulaire;
  name: string;
  holdings: Holding[];
}

interface Household {
  titulaires: Titulaire[];
  accounts: Account[];
  wealthItems: WealthItem[];
  liabilities: Liability[];
}

/** Every holder with what he owns and owes. */
export function groupByHolder(household: Household): HolderGroup[] {
  const { titulaires, accounts, wealthItems, liabilities } = household;
  // Archived accounts are dropped once, ahead of the grouping. hasHouseholdContent applies the
  // same test, so the two have to change together.
  const activeAccounts = accounts.filter((account) => !account.archivedAt);
  // Goes through the holders and not through the holdings, so the groups keep the order of the
  // holders and one who has nothing still gets a group with an empty list.
  return titulaires.map((titulaire) => ({
    titulaire,
    name: titulaireDisplayName(titulaire),
    holdings: [
      ...activeAccounts
        .filter((account) => accountOwnerId(account, titulaires) === titulaire.id)
        .map((account) => ({
          id: account.id,
          label: accountDisplayLabel(account),
          path: `/comptes/${account.id}`,
          kind: "account" as const,
        })),
      ...wealthItems
        .filter((item) => itemOwnerId(item, titulaires) === titulaire.id)
        .map(({ id, label, category }) => ({
          id,
          label,
          path: itemPath(id, category),
          kind: category,
        })),
      ...liabilities
        .filter((item) => itemOwnerId(item, titulaires) === titulaire.id)
        .map(
          ({ id, label }): Holding => ({ id, label, path: netWorthLine(id), kind: "liability" }),
        ),
    ],
  }));
}

/**
 * A cash item with the id "7" leads to "/comptes-courants/7", one of another category to
 * "/synthese#patrimoine-7", the form that liabilities use too.
 */
function itemPath(id: string, category: WealthCategory): string {
  return isCashCategory(category) ? `/comptes-courants/${id}` : netWorthLine(id);
}

function netWorthLine(id: string): string {
  return `/synthese#patrimoine-${id}`;
}

/** A single holder without anything has no choice to make. */
export function hasHouseholdContent(household: Household): boolean {
  return (
    household.titulaires.length > 1 ||
    household.accounts.some((account) => !account.archivedAt) ||
    household.wealthItems.length > 0 ||
    household.liabilities.length > 0
  );
}
