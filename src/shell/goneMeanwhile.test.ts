/*
 * Refuses, for each kind of save, to write to something that was deleted after the form had
 * opened. Each row of the table gives a name, the deletion, a `prepare` that does what the open
 * form has already done and returns the save, and the words of the refusal. The stores are filled
 * anew before each test, since every case deletes something.
 */
import { beforeEach, expect, test } from "vitest";
import { transactionStore } from "../core/journal/transactionStore";
import { enteringInJournal } from "../core/portfolio/entering/enteringInJournal";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { changeTogether } from "../core/storage/changeTogether";
import type { WealthItem } from "../core/wealth/records";
import { wealthStore } from "../core/wealth/wealthStore";
import { moveMoney } from "../features/networth/moveMoney";
import { addBoughtLine } from "../features/positions/enterPurchase";
import { deleteItem } from "../features/reconciliation/items";
import { account } from "../testing/accounts";
import { installLocalStorage } from "../testing/browserStorage";
import { cash } from "../testing/entries";
import { enterMoney } from "../testing/fundMoney";
import { position } from "../testing/positions";

/*
 * A form is open while another window deletes what it writes to: the account, the entry, the bank account. The
 * save is refused in words, and nothing has moved.
 */

const { getState } = portfolioStore;
/**
 * The one entry of the journal: a row below corrects it under its own id, and another copies it
 * under a new id to add an entry.
 */
const ENTRY = cash("CASH_DEPOSIT", 100, { accountId: "cto" });
const FUND = position({ compteId: "cto", valorisationManuelle: true, coursManuel: 100 });
/**
 * Filled again for each test, in place: the table is built before the first item exists, so its
 * functions must look items up when they run.
 */
const items: WealthItem[] = [];

beforeEach(async () => {
  installLocalStorage();
  await transactionStore.getState().replaceAll([ENTRY]);
  await wealthStore.getState().clearAll();
  portfolioStore.setState({ hydrated: true, positions: [FUND], accounts: [account("cto")] });
  items.length = 0;
  // The order counts, as the table goes by place: 0 and 1 are bank accounts, 2 and 3 are other
  // things.
  for (const category of ["checking", "savings", "other", "other"] as const) {
    const item = { label: category, category, value: 1000, devise: "EUR" };
    items.push(await wealthStore.getState().addWealthItem(item));
  }
});

/**
 * All that a refused save could have moved: entries, positions and the value of each item.
 */
const told = () => [
  [...transactionStore.getState().transactions.values()],
  getState().positions,
  wealthStore.getState().items.map(({ id, value }) => [id, value]),
];
/**
 * Gives the item as it was when added, even after its deletion, just as an open form still holds
 * it.
 */
const itemAt = (place: number): WealthItem => {
  const item = items[place];
  if (!item) throw new Error("no item");
  return item;
};
const deleteAccount = () => getState().deleteAccount("cto", true);

test.each<[string, () => Promise<unknown>, () => Promise<() => Promise<unknown>>, RegExp]>([
  [
    "money moved to a bank account",
    () => deleteItem(itemAt(1).id),
    async () => () => moveMoney(itemAt(0), itemAt(1), 800),
    /n’existe plus/,
  ],
  [
    "money moved to another thing",
    () => deleteItem(itemAt(3).id),
    async () => () => moveMoney(itemAt(2), itemAt(3), 800),
    /n’existe plus/,
  ],
  [
    "an entry of an account",
    deleteAccount,
    async () => {
      // The change is worked out while the account still exists, so the refusal has to come when
      // it is written.
      const entering = await enteringInJournal([{ ...ENTRY, id: "new" }]);
      return () => changeTogether(entering);
    },
    /Compte introuvable/,
  ],
  [
    "a correction",
    () => transactionStore.getState().removeTransaction(ENTRY.id),
    async () => {
      const entering = await enteringInJournal([{ ...ENTRY, amountEur: 5 }]);
      return () => changeTogether(entering);
    },
    /opération n’existe plus/,
  ],
  [
    "a position of an account",
    deleteAccount,
    async () => () => addBoughtLine(FUND, getState().addPosition, {}),
    /Compte introuvable/,
  ],
  [
    "the cash of an account",
    deleteAccount,
    async () => () => getState().setAccountLiquidites("cto", 5),
    /Compte introuvable/,
  ],
  [
    "a withdrawal from a fund",
    deleteAccount,
    async () => () => enterMoney("CASH_WITHDRAWAL", FUND, 5, { date: "2026-01-05" }),
    /Compte introuvable/,
  ],
])("%s that has gone meanwhile", async (_name, deleteElsewhere, prepare, reason) => {
  const save = await prepare();
  await deleteElsewhere();
  // Taken after the deletion, which itself changes the stores; from here on nothing may move, not
  // even the first half of a transfer.
  const before = told();
  await expect(save()).rejects.toThrow(reason);
  expect(told()).toEqual(before);
});
