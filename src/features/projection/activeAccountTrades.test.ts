/*
 * Checks which journal entries collectActiveAccountTrades hands to a backtest, and in which share
 * units. Entries of an archived or unknown account, of another type or without an amount must drop
 * out.
 */
import { expect, test } from "vitest";
import type { Transaction } from "../../core/journal/records";
import { buy, sell, split } from "../../testing/entries";
import { collectActiveAccountTrades } from "./activeAccountTrades";

test("a backtest replays the whole purchases and sales of active accounts only", () => {
  const date = "2026-03-02T09:00:00.000Z";
  const trade = {
    date,
    accountId: "pea",
    type: "BUY",
    ticker: "AI.PA",
    quantity: 2,
    amountEur: -340,
  };
  const journal = [
    trade,
    { ...trade, type: "SELL", amountEur: 350 },
    { ...trade, accountId: "old" },
    { ...trade, accountId: "gone" },
    { ...trade, type: "DIVIDEND" },
    { ...trade, amountEur: undefined },
  ] as unknown as Transaction[];
  const accounts = [{ id: "pea" }, { id: "old", archivedAt: date }];

  expect(collectActiveAccountTrades(journal, accounts)).toEqual([
    { ticker: "AI.PA", date, type: "BUY", quantity: 2, amountEur: -340 },
    { ticker: "AI.PA", date, type: "SELL", quantity: 2, amountEur: 350 },
  ]);
});

test("what was traded before a split counts in the shares of today", () => {
  const journal = [
    buy(10, 1000),
    buy(1, 50, { accountId: "other" }),
    split(1, 4),
    sell(8, 300),
    split(10, 11),
  ];
  // The first 10 shares pass both splits: 10 × 4 × 11 / 10 = 44. The 8 sold after the first split
  // become 8.8. The purchase in the other account stays 1, as a split counts only for its own
  // account.
  const trades = collectActiveAccountTrades(journal, [{ id: "pea-default" }, { id: "other" }]);
  expect(trades.map(({ quantity }) => quantity)).toEqual([44, 1, 8.8]);
});
