/*
 * Checks when a line kept by hand lends its market symbol to a holding that the journal knows by
 * name alone. Each case pairs one line with one security in account "a" and compares the resulting
 * map.
 */
import { expect, test } from "vitest";
import { buy, sell } from "../../testing/entries";
import { position } from "../../testing/positions";
import { symbolsOfKeptLines } from "./keptUnderOtherNames";

const named = (ticker: string, instrumentName: string) => ({ ticker, instrumentName });
const LOREAL = named("LOREAL", "L'Oréal");

test.each([
  ["as many shares of a longer name", "OR.PA L'Oréal S.A.", 6, LOREAL, { LOREAL: "OR.PA" }],
  ["another number of shares", "OR.PA L'Oréal S.A.", 7, LOREAL, {}],
  ["another company", "AI.PA Air Liquide", 6, LOREAL, {}],
  ["a symbol of the market stays", "APC.DE Apple", 6, named("AAPL", "Apple Inc."), {}],
])("%s", (_name, line, quantite, security, symbols) => {
  const [ticker = "", ...nom] = line.split(" ");
  // Buying 10 and selling 4 leaves 6 shares, so a line of 6 matches and one of 7 doesn't.
  const journal = [buy(10, 100, security), sell(4, 50, security)];
  const found = symbolsOfKeptLines({
    lines: [position({ ticker, nom: nom.join(" "), quantite, compte: "CTO", compteId: "a" })],
    journal: journal.map((entry) => ({ ...entry, accountId: "a" })),
    accounts: [],
  });
  expect(found).toEqual(symbols);
});
