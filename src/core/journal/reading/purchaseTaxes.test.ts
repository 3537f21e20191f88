/*
 * Checks that a tax booked in a row of its own ends up in the cost of the purchase that it belongs
 * to. Each case puts told rows beside one purchase and one sale of 10 shares, has the journal read
 * them in three orders, and compares the gain under both cost methods and the cash of the account.
 * Gain and cash are checked together because a tax that finds no purchase must still leave the
 * account.
 */
import { expect, test } from "vitest";
import { buy, correct, sell } from "../../../testing/entries";
import { readTold } from "../../../testing/journals";
import { roundCents } from "../../format/numbers";
import { computeAccountCash } from "../engine";
import { computeRealizedGains } from "../realizedGains";
import type { ToldEntry } from "../records";

const on = (day: string) => ({ date: `${day}T09:30:00.000Z`, source: "broker_import" as const });
const of = (brokerReference: string) => ({ brokerReference });
/**
 * The amount is signed as cash: -4 is charged, 4 is given back. No shares move.
 */
const tax = (day: string, amountEur: number, fields = {}) =>
  correct(0, { ...on(day), id: `b:tax:cto:${day}`, amountEur, isPurchaseTax: true, ...fields });
/**
 * The quantity is part of the id, so that the 10 and the 30 shares bought on 3 March stay two
 * rows.
 */
const bought = (day: string, quantity: number, costEur: number, fields = {}) =>
  buy(quantity, costEur, { ...on(day), id: `b:buy:cto:${day}:${quantity}`, ...fields });

const first = bought("2025-03-03", 10, 1000, of("A"));
const sold = sell(10, 1500, on("2025-07-01"));

test.each<[string, ToldEntry[], { cmp: number; fifo: number; cashEur: number }]>([
  ["charged on the same day", [tax("2025-03-03", -4)], { cmp: 496, fifo: 496, cashEur: 496 }],
  [
    "charged after another purchase, and named by its order",
    [bought("2025-03-10", 10, 1000, of("B")), tax("2025-04-01", -4, of("A"))],
    { cmp: 498, fifo: 496, cashEur: -504 },
  ],
  [
    "of several purchases, by what each has cost",
    [bought("2025-03-03", 30, 3000), tax("2025-04-01", -16)],
    { cmp: 496, fifo: 496, cashEur: -2516 },
  ],
  [
    "given back with a purchase that was cancelled, though another has the same tax",
    [
      bought("2025-02-24", 5, 900),
      tax("2025-02-24", -4),
      tax("2025-03-03", -4),
      correct(-5, { ...on("2025-03-10"), amountEur: 900, reason: "cancel" }),
      tax("2025-03-10", 4),
    ],
    { cmp: 496, fifo: 496, cashEur: 496 },
  ],
  [
    "of a purchase that nobody has told",
    [tax("2025-03-01", -4)],
    { cmp: 500, fifo: 500, cashEur: 496 },
  ],
])("a tax on a purchase is part of its cost, in any order: %s", (_name, told, expected) => {
  const all = [first, ...told, sold];
  // The purchase may be told before or after its tax, so the outcome must not hang on the order.
  for (const order of [all, all.toReversed(), [...told, first, sold]]) {
    const journal = readTold(order);
    const gain = (method: "cmp" | "fifo") =>
      roundCents(computeRealizedGains(journal, { method })[0]?.gainEur ?? 0);
    const cashEur = roundCents(computeAccountCash(journal, "pea-default"));
    // With the tax named by order A, 20 shares cost 2004: on average 10 of them cost 1002, which
    // leaves 498, while first in, first out takes the 1004 of the first purchase and leaves 496.
    expect({ cmp: gain("cmp"), fifo: gain("fifo"), cashEur }).toEqual(expected);
  }
});
