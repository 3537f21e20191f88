import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installLocalStorage } from "../../testing/browserStorage";
import { buy } from "../../testing/entries";
import { dedupeImportedTransactions } from "./importing/dedupeImports";
import { buildBuyWithDeposit } from "./manualEntries";
import type { TradeEntry } from "./records";
import { transactionStore } from "./transactionStore";

// The fresh storage has to be in place before the store is cleared, or the clearing would go to
// the storage of the test before.
beforeEach(async () => {
  installLocalStorage();
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(console, "info").mockImplementation(() => {});
  await transactionStore.getState().clearAll();
});
afterEach(() => vi.restoreAllMocks());

const DAY = "2026-01-05";
/** A row that an importer named by its content. */
const row = (hash: string, fields: Partial<TradeEntry> = {}) =>
  buy(10, 12.341, {
    id: `broker:buy:pea:hash-${hash}`,
    date: `${DAY}T10:00:00.000Z`,
    source: "broker_import",
    ...fields,
  });

/**
 * Keeps only the last character, in the order of the map, so rows checked this way need hashes
 * that end differently.
 */
const ids = () => [...transactionStore.getState().transactions.keys()].map((id) => id.slice(-1));

test("what the user edited survives a second import of the file", async () => {
  const { bulkAddFromImport, editTransaction, getById } = transactionStore.getState();
  await bulkAddFromImport([row("a"), row("b", { quantity: 3 })]);
  await editTransaction(row("a", { notes: "mine", userEdited: true }));
  // Only "a" holds something of the user's; "b" comes again unchanged and isn't counted.
  expect(await bulkAddFromImport([row("a"), row("b", { quantity: 3 })])).toBe(1);
  expect(ids()).toEqual(["a", "b"]);
  expect(getById(row("a").id)?.notes).toBe("mine");
});

// Amounts are compared as cents: -12.344 rounds to -12.34 as the first row does, -12.35 doesn't.
// Where both are one operation, the newer id is the one that stays.
test.each([
  ["three hours apart, to the cent", { date: `${DAY}T13:00:00.000Z`, amountEur: -12.344 }, ["b"]],
  ["twelve hours apart", { date: `${DAY}T22:00:00.000Z` }, ["a", "b"]],
  ["a cent apart", { amountEur: -12.35 }, ["a", "b"]],
  ["of another quantity", { quantity: 11 }, ["a", "b"]],
])("an operation named anew by the importer, %s", async (_name, fields, expected) => {
  const { bulkAddFromImport } = transactionStore.getState();
  await bulkAddFromImport([row("a")]);
  await bulkAddFromImport([row("b", fields)]);
  expect(ids()).toEqual(expected);
});

test("old doubles are removed, two real operations of one day are not", async () => {
  const edited = row("b", { userEdited: true });
  expect(dedupeImportedTransactions([row("a"), edited, row("c")])).toEqual({
    kept: [edited],
    removedIds: [row("a").id, row("c").id],
  });
  // Replacing the whole journal ends in the same single entry, so doubles that were stored earlier
  // go too.
  await transactionStore.getState().replaceAll([row("a"), edited, row("c")]);
  expect(ids()).toEqual(["b"]);
  // `asRead` holds what the file said: with -99 there, this was another operation, though its
  // amount now equals that of "a".
  const corrected = row("b", { userEdited: true, asRead: { amountEur: -99 } });
  for (const two of [
    [row("a"), row("a#dup2")],
    [row("a"), corrected],
  ]) {
    expect(dedupeImportedTransactions(two).kept).toEqual(two);
  }
});

test("a start with a long import doesn't compare each row with all others", () => {
  // 5,000 amounts come four times each: rows 0, 5000, 10000 and 15000 share amount 0. Comparing
  // all pairs would take about 200 million steps.
  const rows = Array.from({ length: 20_000 }, (_, index) =>
    row(String(index), { amountEur: index % 5000 }),
  );
  expect(dedupeImportedTransactions(rows).kept).toHaveLength(5000);
}, 60_000); // it took more than a minute

test("an entry that can't be written is told, and not there", async () => {
  const { addTransaction } = transactionStore.getState();
  const local = installLocalStorage();
  local.isFull = true;
  await expect(addTransaction(row("a"))).rejects.toThrow("Quota");
  // A failed write must leave the entry out of memory too, or the user would see something that is
  // lost at the next start.
  expect(ids()).toEqual([]);
});

test("an entry is added once and edited only where it exists", async () => {
  const { addTransaction, editTransaction } = transactionStore.getState();
  await addTransaction(row("a"));
  await expect(addTransaction(row("a"))).rejects.toThrow("existe déjà");
  await expect(editTransaction(row("b"))).rejects.toThrow("introuvable");
});

test("the deposit that paid for a purchase is corrected and deleted with it", async () => {
  const { bulkAdd, editTransaction, removeTransaction, getAll } = transactionStore.getState();
  const purchase = { ticker: "MC.PA", deviseInstrument: "EUR", quantity: 1, priceLocal: 500 };
  const pair = buildBuyWithDeposit({ ...purchase, accountId: "pea", date: DAY, fxRate: 1 });
  await bulkAdd(Object.values(pair));
  // The edit names the purchase alone; the deposit is rebuilt from it, so 450 comes in and 450
  // goes out.
  await editTransaction({ ...pair.buy, amountEur: -450 });
  expect(getAll().find(({ id }) => id === pair.deposit.id)).toMatchObject({ amountEur: 450 });
  await removeTransaction(pair.buy.id);
  expect(getAll()).toEqual([]);
});

test("entries that this version can't read stay stored, until their account's journal is purged", async () => {
  const { addTransaction, clearAllForAccount, replaceAll } = transactionStore.getState();
  const local = installLocalStorage();
  const stored = () => JSON.parse(local.getItem("kvn:transactions") ?? "null");
  const newer = { ...row("n"), type: "CASHBACK" };
  const broken = { ...row("x"), quantity: null };
  await replaceAll([newer, row("a"), broken]);
  await addTransaction(row("b"));
  expect(ids()).toEqual(["a", "b"]);
  // Readable entries are written first, then the unread ones just as they came.
  expect(stored()).toEqual([row("a"), row("b"), newer, broken]);
  await clearAllForAccount(newer.accountId);
  expect(stored()).toEqual([]);
});

test("a broker's row can be deleted where nothing more can be saved, and stays away", async () => {
  const { bulkAddFromImport, removeTransaction, replaceAll } = transactionStore.getState();
  const local = installLocalStorage();
  await bulkAddFromImport([row("a"), row("b", { quantity: 3 })]);
  local.room = local.used;
  await removeTransaction(row("a").id);
  // Reading back what was stored stands for a new start: the deletion must survive in storage, not
  // just in memory.
  await replaceAll(JSON.parse(local.getItem("kvn:transactions") ?? "null"));
  await bulkAddFromImport([row("a")]);
  expect(ids()).toEqual(["b"]);
  // The whole row is remembered, not its id alone.
  expect([...transactionStore.getState().deleted.values()]).toEqual([row("a")]);
});
