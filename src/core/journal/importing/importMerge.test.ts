/*
 * Checks how the rows of broker files merge into a journal that already holds earlier ones. Most
 * tests run whole files through `importAll`, where each file meets the journal that the one before
 * it left, so the order of the files is part of the case. Tests that look at preserved ids, or
 * pass a decision or deleted rows, call `mergeImportedTransactions` directly. Expectations mostly
 * go by quantities and amounts, since a row may end up under another id than its file gave it.
 */
import { describe, expect, test } from "vitest";
import { buy, cash, merge, split } from "../../../testing/entries";
import type { ToldEntry, TradeEntry } from "../records";
import { mergeImportedTransactions } from "./importMerge";

const DAY = "2026-03-05";
const imported = { source: "broker_import", date: DAY } as const;
/** The id holds the row's line, as where the broker gives no reference. */
const trade = (line: number, quantity: number, fields: Partial<TradeEntry> = {}) => {
  // At ten euros a share the amount follows the quantity: 5 shares are booked as -50.
  const costEur = quantity * 10;
  return buy(quantity, costEur, { ...imported, id: `b:buy:cto:TTE-${DAY}-${line}`, ...fields });
};
const system = (line: number, amountEur: number, date = DAY) =>
  cash("CASH_DEPOSIT", amountEur, { ...imported, id: `b:deposit:cto:sys-${line}`, date });

/** Imports one file after the other; says what the journal then holds. */
function importAll(...files: ToldEntry[][]) {
  let journal: ReadonlyMap<string, ToldEntry> = new Map();
  for (const file of files) journal = mergeImportedTransactions(journal, file).merged;
  return [...journal.values()];
}
/**
 * Without a comparator `sort` compares numbers as text, so 1000 stands before 300 in the expected
 * lists.
 */
const figures = (entries: ToldEntry[]) =>
  entries.map((entry) => ("quantity" in entry ? entry.quantity : cashOf(entry))).sort();
const cashOf = (entry: ToldEntry) => ("amountEur" in entry ? entry.amountEur : undefined);

const ORDER = "b:buy:cto:ORDER";
test.each<{ name: string; files: ToldEntry[][]; held: number[] }>([
  {
    name: "a longer file, whose new rows stand on the lines of the old ones",
    files: [
      [trade(2, 1), trade(3, 2)],
      [trade(2, 3), trade(3, 1), trade(4, 2)],
    ],
    held: [1, 2, 3],
  },
  {
    name: "another file whose rows have the same ids, read twice",
    files: [[system(2, 100)], [system(2, 100, "2026-04-05")], [system(2, 100, "2026-04-05")]],
    held: [100, 100],
  },
  {
    name: "two equal orders with references of their own",
    files: [[trade(0, 1, { id: `${ORDER}-A` })], [trade(0, 1, { id: `${ORDER}-B` })]],
    held: [1, 1],
  },
  {
    name: "the parts of one order, the later one first",
    files: [
      [trade(0, 1, { id: ORDER })],
      [trade(0, 2, { id: ORDER }), trade(0, 1, { id: `${ORDER}#dup2` })],
    ],
    held: [1, 2],
  },
  {
    name: "a row whose amount a newer importer reads better",
    files: [[trade(2, 1)], [trade(2, 1, { amountEur: -11 })]],
    held: [1],
  },
])("nothing doubled, nothing lost: $name", ({ files, held }) => {
  const entries = importAll(...files);
  expect(figures(entries)).toEqual(held);
  // The keys of a map are unique anyway: this shows that an entry's own `id` changed along with
  // its key.
  expect(new Set(entries.map(({ id }) => id)).size).toBe(held.length);
});

test("an entry that the user corrected is found on its new line, and stays as he left it", () => {
  const corrected = trade(2, 1, { amountEur: -12, userEdited: true });
  // The row of 5 shares comes with the id of the corrected entry. That entry keeps its id, so the
  // new row is stored with the ending `#2`.
  const { merged, preservedIds } = mergeImportedTransactions(new Map([[corrected.id, corrected]]), [
    trade(2, 5),
    trade(3, 1),
  ]);
  expect(preservedIds).toEqual([corrected.id]);
  expect([...merged.values()].map(cashOf)).toEqual([-12, -50]);
});

describe("operations that no order has made, all under one number", () => {
  const paidIn = (amountEur: number, day: string, fields = {}) =>
    cash("CASH_DEPOSIT", amountEur, {
      ...imported,
      id: "swissquote:cash_deposit:cto:00000000",
      date: day,
      ...fields,
    });
  const first = paidIn(1000, DAY);
  const typed = cash("CASH_DEPOSIT", 1000, { accountId: first.accountId, date: DAY });
  const takeover = {
    choice: "typed" as const,
    twice: [{ typed, row: first }],
    deposits: [],
    left: [],
  };
  const [second, third] = [paidIn(700, "2026-04-05"), paidIn(300, "2026-05-05")];
  const noted = { ...first, notes: "prime", userEdited: true };
  // One file with all three tells them apart by endings that the separate files lack, so the rows
  // must be recognised by date and amount.
  const all = [first, { ...second, id: `${first.id}#dup2` }, { ...third, id: `${first.id}#dup3` }];

  test.each([
    { name: "a note on one", told: [noted], held: [1000, 300, 700] },
    { name: "one typed by hand before", told: [typed], decision: takeover, held: [1000, 300, 700] },
    { name: "one that was deleted", told: [], deleted: [noted], held: [300, 700] },
  ])("$name hides no other", ({ told, decision, deleted = [], held }) => {
    const byId = (entries: ToldEntry[]) => new Map(entries.map((entry) => [entry.id, entry]));
    let merged: ReadonlyMap<string, ToldEntry> = byId(told);
    const read = (file: ToldEntry[]) => {
      // The journal doesn't hold deleted rows, so each reading needs them again: otherwise the
      // first deposit would come back as news.
      const known = { decision, deleted: byId(deleted) };
      ({ merged } = mergeImportedTransactions(merged, file, known));
      return figures([...merged.values()]);
    };
    for (const file of [[first], [second]]) read(file);
    expect(read([third])).toEqual(held);
    expect(read(all)).toEqual(held);
  });
});

test("what the broker's own file tells isn't replaced by a reading that says less", () => {
  const isin = "FR0000120271";
  const told = { id: "tr:buy:cto:REF", date: `${DAY}T16:00:00.000Z`, isin, feeEur: 1 };
  const own = trade(0, 1, told);
  const older = trade(0, 1, { id: `tr:buy:cto:${DAY}:BUY` });
  const generic = trade(0, 1, { id: "generic:buy:cto:REF", ticker: isin });
  for (const file of [[older], [generic]]) {
    expect(importAll([own], file)).toEqual([own]);
    // Compared in part only, as the fuller row may take over details from the one it replaces.
    expect(importAll(file, [own])).toMatchObject([{ id: own.id, feeEur: 1 }]);
  }
});

test("a row that a whole file has told is whole, whatever other files lack", () => {
  const partial = { isOfPartialFile: true };
  const [whole, lacking] = [trade(2, 1), trade(2, 1, partial)];
  const edited = trade(2, 1, { ...partial, userEdited: true, notes: "x" });
  for (const files of [
    [whole, lacking],
    [lacking, whole],
    [edited, whole],
  ]) {
    const entries = importAll(...files.map((row) => [row]));
    expect(entries.map(({ isOfPartialFile }) => isOfPartialFile)).toEqual([undefined]);
  }
  // The mark goes only once a file without it has told the row.
  expect(importAll([lacking], [lacking])).toEqual([lacking]);
});

test("a split keeps the ratio found by an earlier import", () => {
  const row = { ...imported, id: "b:split:cto:1" };
  const [entry] = importAll([split(1, 2, row)], [split(undefined, undefined, row)]);
  expect(entry).toMatchObject({ ratio: { from: 1, to: 2 } });
});

test("a split that the first importers took for a sale and a purchase is put right", () => {
  const rows = [trade(0, 20, { id: "b:buy:cto:X:20" }), trade(0, 2, { id: "b:sell:cto:X:-2" })];
  const told = rows.map(({ id, quantity }) => merge({ ...imported, id, quantity } as ToldEntry));
  expect(importAll(rows, told)).toEqual(told);
  // An edit by the user outweighs the new type: the purchase isn't turned into a merger.
  expect(
    importAll([{ ...rows[0], userEdited: true } as ToldEntry], told.slice(0, 1)),
  ).toMatchObject([{ type: "BUY" }]);
});

test("a long file is merged twice without comparing each with all others", () => {
  // The shift leaves no id in common between the two files, so each row must be found by its
  // content. The dates repeat after 3650 rows, which gives five or six equal trades a day that
  // have to be paired one to one.
  const file = (shift: number) =>
    Array.from({ length: 20_000 }, (_, index) => {
      const date = new Date(Date.UTC(2016, 0, 1 + (index % 3650))).toISOString().slice(0, 10);
      return trade(0, 1, { id: `b:buy:cto:TTE-${date}-${index + shift}`, date });
    });
  expect(importAll(file(0), file(7))).toHaveLength(20_000);
}, 60_000); // it would take minutes
