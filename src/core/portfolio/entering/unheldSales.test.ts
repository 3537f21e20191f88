/*
 * Checks which sale, if any, would lack shares after an entry is added, corrected or deleted, and
 * how many shares were there for it. The tests build facts from told entries, and at times typed
 * positions, and pass them to `oversellAfterEntering` or `oversellAfterDeleting`. Null means that
 * the change leaves no sale newly short. Nothing is stored, so the tests don't depend on each
 * other.
 */
import { expect, test } from "vitest";
import { buy, cash, sell, split } from "../../../testing/entries";
import { position } from "../../../testing/positions";
import type { JournalEntry, ToldEntry } from "../../journal/records";
import { byId } from "../../journal/storedJournal";
import type { Facts } from "../facts";
import { emptyPortfolio } from "../state";
import { holdingsIf } from "./factsAfter";
import { oversellAfterDeleting, oversellAfterEntering } from "./unheldSales";

const on = (date: string) => ({ date: `${date}T23:59:39.000Z` });
/**
 * Of 10 shares 4 are sold, and the split doubles the 6 left to 12.
 */
const PURCHASE = buy(10, 1000, on("2024-03-01"));
const SALE = sell(4, 480, on("2024-05-02"));
const JOURNAL = [PURCHASE, SALE, split(1, 2, on("2024-06-10"))];

const facts = (told: readonly ToldEntry[], typed: Partial<Facts> = {}): Facts => ({
  ...emptyPortfolio(),
  fxRates: null,
  transactions: byId(told),
  deleted: new Map(),
  ...typed,
});

// The last row sells 7 of 10 in April, which leaves 3 for the 4 sold in May. One is missing, so 7
// − 1 = 6 could be sold, and the answer names the new sale, not the later one.
test.each([
  ["all that is left", 12, "2024-07-01", null],
  ["more than that", 12.5, "2024-07-01", 12],
  ["before the shares were bought", 2, "2023-07-01", 0],
  ["more than there were before a split", 8, "2024-06-03", 6],
  ["what a later sale needs", 7, "2024-04-02", 6],
])("selling %s", (_name, quantity, day, held) => {
  const sale = sell(quantity, 1, on(day));
  const expected = held === null ? null : { sale, held };
  expect(oversellAfterEntering(facts(JOURNAL), sale)).toEqual(expected);
});

test("a sale that is being corrected doesn't count against itself", () => {
  // In place of the old sale, all 10 are free; beside it, under another id, 6 are.
  const corrected = { ...SALE, quantity: 10 };
  expect(oversellAfterEntering(facts(JOURNAL), corrected, SALE)).toBeNull();
  const another = { ...corrected, id: "another" };
  expect(oversellAfterEntering(facts(JOURNAL), another)).toMatchObject({ held: 6 });
});

test("what lacked shares already isn't asked for again", () => {
  // This sale of 20 lacks 8 of its shares from the start. Saving it with a note leaves the
  // shortage at 8, and a deposit touches no shares.
  const known = facts([...JOURNAL, sell(20, 1, { id: "known", ...on("2024-07-01") })]);
  const [sale] = [...known.transactions.values()].slice(-1) as [JournalEntry];
  expect(oversellAfterEntering(known, { ...sale, notes: "x" }, sale)).toBeNull();
  expect(oversellAfterEntering(known, cash("CASH_DEPOSIT", 5))).toBeNull();
});

test("typed shares can be sold", () => {
  const typed = { positions: [position({ ticker: "AIR.PA", quantite: 20, asOf: "2024-01-01" })] };
  const sale = (quantity: number) => sell(quantity, 1, { ticker: "AIR.PA" });
  // The typed 20 count as held: a sale of 21 lacks one, and 21 − 1 = 20.
  expect(oversellAfterEntering(facts(JOURNAL, typed), sale(20))).toBeNull();
  expect(oversellAfterEntering(facts(JOURNAL, typed), sale(21))).toMatchObject({ held: 20 });
});

test("shares that a broker's file brought under their ISIN can be sold by their symbol", () => {
  const isin = "FR0000120271";
  const told = [buy(10, 1000, { ticker: isin, isin })];
  const marketSymbols = { [isin]: "TTE.PA" };
  expect(oversellAfterEntering(facts(told, { marketSymbols }), sell(10, 1))).toBeNull();
  expect(oversellAfterEntering(facts(told), sell(10, 1))).toMatchObject({ held: 0 });
});

// A corrected purchase can take shares from a sale, unlike a new one. The answer is then that
// later sale: with 1 share bought, 3 of its 4 are missing. For a move, the former account has to
// be looked at too.
test.each<[string, Partial<typeof PURCHASE>, number]>([
  ["a mistyped date", on("2025-03-01"), 0],
  ["a mistyped number of shares", { quantity: 1 }, 1],
  ["another security", { ticker: "MC.PA" }, 0],
  ["another account", { accountId: "cto" }, 0],
])("a purchase with %s leaves a later sale without shares", (_name, mistyped, held) => {
  const edited = { ...PURCHASE, ...mistyped };
  const found = oversellAfterEntering(facts(JOURNAL), edited, PURCHASE);
  expect(found).toEqual({ sale: SALE, held });
});

test("so does a deleted purchase, and what is left of typed shares", () => {
  expect(oversellAfterDeleting(facts(JOURNAL), PURCHASE)).toEqual({ sale: SALE, held: 0 });
  expect(oversellAfterDeleting(facts(JOURNAL), SALE)).toBeNull();
  const typed = facts([SALE], { positions: [position({ asOf: "2024-04-01" })] });
  // The typed shares aren't among the told entries, so their purchase is taken from the journal
  // worked out for the account. Cut to 3, it leaves the sale of 4 one short.
  const figure = holdingsIf(typed, "pea-default").journal.find(({ type }) => type === "BUY");
  if (figure?.type !== "BUY") throw new Error("not shown");
  expect(oversellAfterDeleting(typed, figure)).toEqual({ sale: SALE, held: 0 });
  const fewer = { ...figure, quantity: 3 };
  expect(oversellAfterEntering(typed, fewer, figure)).toEqual({ sale: SALE, held: 3 });
});
