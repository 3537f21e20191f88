/*
 * Checks how accounts take their balances from the journal, and how accounts, positions and other
 * owned items are shared out among holders. The second part runs one set of data through three
 * filters for each holder, so that they must agree on whom a missing or unknown owner falls to.
 */
import { describe, expect, test } from "vitest";
import type { Account, Titulaire } from "../accounts/records";
import type { Transaction } from "../journal/records";
import {
  deriveAccountsFromJournal,
  filterAccountsByHolder,
  filterOwnedByHolder,
  filterPositionsByHolder,
} from "./derivedAccounts";

const createdAt = "2020-01-01T00:00:00.000Z";
const titulaires: Titulaire[] = [
  { id: "moi", nom: "Moi", createdAt },
  { id: "lea", nom: "Léa", createdAt },
];

/**
 * Cash of 7 and contributions of 8 match no sum of the entries, which shows whether an account was
 * recomputed or left alone.
 */
function account(id: string, fields: Partial<Account> = {}): Account {
  return {
    id,
    type: "cto",
    label: id,
    currency: "EUR",
    liquidites: 7,
    apportsNets: 8,
    createdAt,
    ...fields,
  };
}

test("the journal gives cash and contributions, except to archived accounts and those without entries", () => {
  const base = { date: createdAt, source: "manual", accountId: "a" } as const;
  const entries: Transaction[] = [
    { ...base, id: "1", type: "CASH_DEPOSIT", amountEur: 5000 },
    { ...base, id: "2", type: "FEE", amountEur: -1200.5 },
    { ...base, id: "3", type: "CASH_DEPOSIT", amountEur: 5000, accountId: "old" },
  ];
  const accounts = [account("a"), account("old", { archivedAt: createdAt }), account("typed")];
  const [derived, ...others] = deriveAccountsFromJournal(accounts, entries);
  // The fee lowers the cash, 5000 - 1200.5 = 3799.5, but not the contributions, which count the
  // deposit alone.
  expect(derived).toMatchObject({ liquidites: 3799.5, apportsNets: 5000 });
  expect(others).toEqual(accounts.slice(1));
});

describe("what belongs to a holder", () => {
  const accounts = [
    account("pea-default", { ownerId: "lea" }),
    account("b", { ownerId: "gone" }),
    account("c", { ownerId: "moi" }),
  ];
  // Without a `compteId` the first position is expected with the account "pea-default". The one
  // whose account no longer exists shows up under "all" only.
  const positions = [
    { compte: "PEA" as const },
    { compte: "CTO" as const, compteId: "b" },
    { compte: "CTO" as const, compteId: "deleted" },
  ];
  // An item without an owner goes to "moi", as does the one of the unknown holder: hence two
  // there.
  const items = [{ ownerId: "lea" }, {}, { ownerId: "gone" }];

  test.each([
    { holder: "all", accountIds: ["pea-default", "b", "c"], positionCount: 3, itemCount: 3 },
    { holder: "lea", accountIds: ["pea-default"], positionCount: 1, itemCount: 1 },
    { holder: "moi", accountIds: ["b", "c"], positionCount: 1, itemCount: 2 },
  ])("$holder", ({ holder, accountIds, positionCount, itemCount }) => {
    expect(filterAccountsByHolder(accounts, titulaires, holder).map(({ id }) => id)).toEqual(
      accountIds,
    );
    expect(filterPositionsByHolder(positions, accounts, titulaires, holder)).toHaveLength(
      positionCount,
    );
    expect(filterOwnedByHolder(items, titulaires, holder)).toHaveLength(itemCount);
  });
});
