/*
 * Checks how accounts get their figures from the journal and what each holder sees. The derivation
 * tests build holdings from entries and positions and compare cash and contributions; the last
 * group runs one small household through the three filters by holder.
 */
import { describe, expect, test } from "vitest";
import { buy, cash } from "../../../testing/entries";
import { holdings } from "../../../testing/holdings";
import { position } from "../../../testing/positions";
import type { Account, Titulaire } from "../../accounts/records";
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
 * Cash 7 and contributions 8 match no computed result, so an account that was left alone can be
 * told from a derived one.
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

/**
 * Spread over the fixture where the journal alone should give the amounts.
 */
const NOTHING_TYPED = { liquidites: 0, apportsNets: 0 };
/** Of what a file tells and the user has typed since. */
const ofBroker = { accountId: "a", source: "broker_import" as const };
const asOf = "2025-12-31";

test("the journal gives cash and contributions, except to archived accounts and those without entries", () => {
  const accountId = "a";
  const told = [
    cash("CASH_DEPOSIT", 5000, { accountId }),
    buy(10, 1200.5, { accountId }),
    cash("CASH_DEPOSIT", 5000, { accountId: "old" }),
  ];
  // "old" has a deposit but is archived, "typed" has no entry: two different reasons to stay
  // unchanged.
  const accounts = [
    account("a", NOTHING_TYPED),
    account("old", { archivedAt: createdAt }),
    account("typed"),
  ];
  const [derived, ...others] = deriveAccountsFromJournal(holdings({ accounts, told }));
  // 5000 paid in less 1200.50 for the purchase leaves 3799.50; buying doesn't change the
  // contributions.
  expect(derived).toMatchObject({ liquidites: 3799.5, apportsNets: 5000 });
  expect(others).toEqual(accounts.slice(1));
});

test("shares that the journal doesn't know were paid for as well", () => {
  const told = [cash("CASH_DEPOSIT", 500, ofBroker), buy(1, 50, ofBroker)];
  const positions = [
    position({ compteId: "a", asOf, ticker: "AIR.PA", quantite: 20, prixRevient: 100 }),
    position({ compteId: "a", asOf, ticker: "NVDA", prixRevient: 100, devise: "USD" }),
    position({ compteId: "a", asOf, quantite: 1 }),
  ];
  // One dollar counts as 0.80 euros, which turns the NVDA cost of 1000 into 800.
  const fxRates = { USD: 0.8 };
  const [derived] = deriveAccountsFromJournal(
    holdings({ accounts: [account("a", NOTHING_TYPED)], told, positions, fxRates }),
  );
  // Contributions are 500 + 20 × 100 + 800 = 3300. The third position adds nothing, its one share
  // being the one bought in the journal. Cash stays at 500 - 50, as the untold shares don't draw
  // on it.
  expect(derived).toMatchObject({ liquidites: 450, apportsNets: 3300 });
});

test("a share that the journal knows by its ISIN was paid for once", () => {
  const isin = "FR0000120271";
  const told = [buy(10, 500, { ...ofBroker, ticker: isin, isin })];
  const positions = [position({ compteId: "a", asOf })];
  // Links the ISIN of the entry to the symbol of the position; without it the ten shares would
  // count as untold and their cost as paid in.
  const marketSymbols = { [isin]: "TTE.PA" };
  const [derived] = deriveAccountsFromJournal(
    holdings({ accounts: [account("a", NOTHING_TYPED)], told, positions, marketSymbols }),
  );
  // Nothing was deposited, so the purchase leaves the cash negative.
  expect(derived).toMatchObject({ liquidites: -500, apportsNets: 0 });
});

// "gone" isn't among the holders, so what it owns falls to "moi".
describe("what belongs to a holder", () => {
  const accounts = [
    account("pea-default", { ownerId: "lea" }),
    account("b", { ownerId: "gone" }),
    account("c", { ownerId: "moi" }),
  ];
  // The first has no compteId and reaches "pea-default" through its envelope. The one of the
  // "deleted" account shows up only under "all".
  const positions = [
    { compte: "PEA" as const },
    { compte: "CTO" as const, compteId: "b" },
    { compte: "CTO" as const, compteId: "deleted" },
  ];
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
