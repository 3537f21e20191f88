/*
 * Checks that a security known first by its ISIN and later by a ticker stays one security. The
 * buys share the ISIN, and what was saved under the older name, such as sector, kind, favorite and
 * analysis, is looked up from the line as it is now called.
 */
import { expect, test } from "vitest";
import { symbolsOfAllNames } from "../core/portfolio/securities/marketSymbols";
import { findSecurity } from "../core/reference/securities";
import { deriveEffectivePositions } from "../core/valuation/effectivePositions";
import { stockAnalysisKey } from "../features/ai/analysis/analysisStore";
import { isPepiteFavorite } from "../features/ai/analysis/favorites";
import { buy } from "../testing/entries";
import { holdings } from "../testing/holdings";
import { readTold } from "../testing/journals";

const ISIN = "FR001400AJ45";
const MICHELIN = { instrumentName: "Michelin", isin: ISIN };

/** A file that knows a security by its ISIN, and what came to hang on that. */
const file = buy(10, 300, { ...MICHELIN, ticker: ISIN });

test("what hangs on a security is found once another file has given it a better ticker", () => {
  const told = [file, buy(5, 160, { ...MICHELIN, ticker: "ML.PA" })];
  const marketKinds = { [ISIN]: "ETF" };
  const tickerSectors = { [ISIN]: "energie" };
  const [held] = deriveEffectivePositions(holdings({ told, tickerSectors, marketKinds }));
  if (!held) throw new Error("not held");
  // The two buys add up to one line, 10 + 5 = 15, under the better ticker.
  expect(held).toMatchObject({ ticker: "ML.PA", secteur: "energie", type: "ETF", quantite: 15 });
  const favorite = { ticker: ISIN, nom: "Michelin", favorite: true };
  expect(isPepiteFavorite([favorite as never], held)).toBe(true);
  // An analysis saved under the old name keeps its key; with none saved, the key is made of the
  // new ticker.
  expect(stockAnalysisKey(held, { [`CTO-${ISIN}`]: {} })).toBe(`CTO-${ISIN}`);
  expect(stockAnalysisKey(held, {})).toBe("CTO-ML.PA");
  expect(findSecurity([held], { ticker: ISIN })).toBe(held);
});

test("a bare symbol is asked for as what the security is, unless New York has it too", () => {
  const read = readTold([file, buy(5, 160, { ...MICHELIN, ticker: "ML" })]);
  const journal = new Map(read.map((entry) => [entry.id, entry]));
  const symbols = { [ISIN]: "ML.PA" };
  expect(symbolsOfAllNames(journal, [], symbols, {})).toEqual({ ...symbols, ML: "ML.PA" });
  // This buy has the same bare symbol but not the ISIN, so ML could mean either security and gets
  // no market symbol.
  const american = buy(1, 10, { ticker: "ML", deviseInstrument: "USD", accountId: "cto" });
  const both = new Map(journal).set(american.id, american);
  expect(symbolsOfAllNames(both, [], symbols, {})).toEqual(symbols);
});
