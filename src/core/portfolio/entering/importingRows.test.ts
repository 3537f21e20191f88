/*
 * Checks that a file's row can reveal a duplicate between two entries that the journal already
 * has. The pair is reported whichever way the user decides, and his choice only settles how many
 * entries remain.
 */
import { expect, test } from "vitest";
import { buy } from "../../../testing/entries";
import type { TypedChoice } from "../../journal/importing/typedDecision";
import type { JournalEntry } from "../../journal/records";
import { byId } from "../../journal/storedJournal";
import { currentFacts } from "../journal";
import { withImportedRows } from "./importingRows";

const ISIN = "FR0000120271";
const day = { date: "2025-01-10T10:00:00.000Z" };
/**
 * Same day, 10 shares and 500 as `told`, but under another ticker: only `naming`, with both the
 * ISIN and "TOTAL SE", links them.
 */
const typed = buy(10, 500, { ...day, id: "manual:1", ticker: "TTE.PA", isin: ISIN });
const told = buy(10, 500, {
  ...day,
  id: "fortuneo:buy:pea-default:hash-1",
  ticker: "TOTAL SE",
  instrumentName: "TOTAL SE",
  source: "broker_import",
});
/** The file that says what the other one calls the share. */
const naming = buy(1, 60, {
  date: "2025-05-10T10:00:00.000Z",
  id: "generic:buy:pea-default:hash-2",
  ticker: ISIN,
  isin: ISIN,
  instrumentName: "TOTAL SE",
  source: "broker_import",
});

test.each<[TypedChoice, number]>([
  ["typed", 2],
  ["both", 3],
])("a purchase that a new name makes one with another is named first: %s", (choice, left) => {
  const journal = { transactions: byId<JournalEntry>([typed, told]), deleted: new Map() };
  const choices = { typed: choice, figures: "included" } as const;
  const outcome = withImportedRows([naming], "pea-default", choices, journal, currentFacts());
  expect(outcome.overlap.twice.map((one) => [one.typed.id, one.row.id])).toEqual([
    [typed.id, told.id],
  ]);
  // Two entries plus the imported row make 3; "typed" counts the pair once, which leaves 2.
  expect(outcome.transactions.size).toBe(left);
});
