import { expect, test } from "vitest";
import { buy, dividend } from "../../../testing/entries";
import { readTold } from "../../../testing/journals";
import { roundCents } from "../../format/numbers";
import type { MarketSymbols } from "../../reference/securities";
import { computeAccountCash, positionFromJournal } from "../engine";

/*
 * The first importers stored less of a row than today's do. Rows of later files stand beside such entries
 * as long as nobody reads the first file again.
 */

const ACCOUNT = "pea-default";
const onDay = (day: string) => ({ date: day, source: "broker_import" as const });

/** A row of a tax on its own, as later files tell it. */
const tax = (amount: number) =>
  dividend(amount, {
    ...onDay("2025-05-05"),
    id: `ibkr:tax:cto:TTE-${amount}`,
    amountLocal: 0,
    withholdingTaxEur: -amount,
    taxRows: [{ amount, rank: 1 }],
  });

test.each([
  ["withheld once, and corrected later", 30, [30, -15], 85],
  ["corrected already, which a later file tells too", 15, [30, -15], 85],
])("a dividend with the sum of its taxes alone: %s", (_name, withholdingTaxEur, rows, cashEur) => {
  const stored = dividend(100 - withholdingTaxEur, {
    ...onDay("2025-05-05"),
    id: "ibkr:dividend:cto:TTE-2025-05-05-9",
    amountLocal: 100,
    withholdingTaxEur,
  });
  const journal = readTold([stored, ...rows.map(tax)]);
  expect(roundCents(computeAccountCash(journal, ACCOUNT))).toBe(cashEur);
  expect(journal.filter((entry) => "doubt" in entry)).toEqual([]);
});

test("two equal purchases that another file tells too, under a name that was found out since", () => {
  const bought = (id: string, fields: object) =>
    buy(10, 500, { ...onDay("2025-03-03"), id, ...fields });
  const listed = { ticker: "TTE.PA" };
  const byIsin = { ticker: "FR0000120271", isin: "FR0000120271" };
  const symbols: MarketSymbols = { FR0000120271: "TTE.PA" };
  const told = [
    bought("generic:buy:cto:hash-1", listed),
    bought("generic:buy:cto:hash-1#dup2", listed),
    bought("degiro:buy:cto:hash-2", byIsin),
    bought("degiro:buy:cto:hash-2#dup2", { ...byIsin, rank: 2 }),
  ];
  const journal = readTold(told, undefined, symbols);
  expect(positionFromJournal(journal, ACCOUNT, "TTE.PA")?.quantity).toBe(20);
});
