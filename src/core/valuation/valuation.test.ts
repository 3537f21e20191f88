/*
 * Checks how a line and its quote become a valued position, and how valued positions add up to a
 * portfolio summary. The fixtures give one Apple line in dollars, a quote, fixed rates and a fixed
 * clock, so the expected figures can be worked out by hand. The cases also pin down the difference
 * between a figure that is 0 and one that is unknown.
 */
import { describe, expect, test } from "vitest";
import { position, valuedPosition } from "../../testing/positions";
import type { Quote } from "../market/records";
import { convertToEur, FX_SNAPSHOT } from "../reference/currencies";
import { eurToDisplay } from "./displayCurrency";
import type { EffectivePosition } from "./effectivePositions";
import {
  knownFigure,
  linesAtCost,
  priceInLineCurrency,
  summarizePortfolio,
  valuePosition,
} from "./valuation";

const now = new Date("2026-03-05T10:00:00.000Z");
/**
 * Euros per unit of the currency: 110 $ × 0.8 = 88 €.
 */
const fxRates = { EUR: 1, USD: 0.8 };

const apple = (fields: Partial<EffectivePosition> = {}): EffectivePosition => ({
  ...position({ ticker: "AAPL", nom: "Apple", prixRevient: 100, devise: "USD", compte: "CTO" }),
  ...fields,
});

function quote(fields: Partial<Quote> = {}): Quote {
  return {
    ticker: "AAPL",
    prix: 110,
    devise: "USD",
    variation: 1,
    variationPct: 0.9,
    marketState: "OPEN",
    timestamp: "2026-03-05T09:59:00.000Z",
    ...fields,
  };
}

describe("the value of a position", () => {
  test("a stored line costs what today's rate says, a journal line what it cost", () => {
    // Ten shares cost 10 × 100 × 0.8 = 800 € and are worth 880 €, hence the gain of 80 €.
    expect(valuePosition(apple(), quote(), fxRates, now)).toMatchObject({
      coursActuelEUR: 88,
      valeurTotale: 1100,
      valeurTotaleEUR: 880,
      plusValue: 100,
      plusValueEUR: 80,
      plusValuePct: 10,
      signal: "gain",
      variationPct24h: 0.9,
      marketState: "OPEN",
      lastUpdate: "2026-03-05T09:59:00.000Z",
    });
    // With a historical cost of 90 € a share, the ten cost 900 €, so the same value of 880 € is
    // now a loss of 20 €.
    const bought = apple({ prixRevientEurHistorique: 90 });
    expect(valuePosition(bought, quote(), fxRates, now).plusValueEUR).toBe(-20);
  });

  // A price of 0 is handled as a missing quote: the line falls back to its cost of 100 and is
  // dated with the clock passed in.
  test.each([
    { name: "no quote", stored: undefined, price: 100, isQuoted: false },
    { name: "a quote of 0", stored: quote({ prix: 0 }), price: 100, isQuoted: false },
    { name: "a quote", stored: quote(), price: 110, isQuoted: true },
  ])("with $name", ({ stored, price, isQuoted }) => {
    const valued = valuePosition(apple(), stored, fxRates, now);
    expect(valued).toMatchObject({ coursActuel: price, quoteDisponible: isQuoted });
    if (!isQuoted)
      expect(valued).toMatchObject({ signal: "normal", lastUpdate: now.toISOString() });
  });

  // The quote is worth 88 €, which makes 88 / 1.1 = 80 in pounds. Without a rate for pounds the
  // quoted 110 comes back unconverted.
  test.each([
    { devise: "EUR", rates: fxRates, expected: 88 },
    { devise: "USD", rates: fxRates, expected: 110 },
    { devise: "GBP", rates: { ...fxRates, GBP: 1.1 }, expected: 80 },
    { devise: "GBP", rates: fxRates, expected: 110 },
  ])("is proposed in $devise to the user who holds it so", ({ devise, rates, expected }) => {
    const valued = valuePosition(apple({ devise }), quote(), rates, now);
    expect(priceInLineCurrency(valued, rates)).toBe(expected);
  });

  test("a value entered by hand wins over any quote", () => {
    const byHand = { valorisationManuelle: true, coursManuelDate: "2026-01-01T00:00:00.000Z" };
    const valued = valuePosition(apple({ ...byHand, coursManuel: 120 }), quote(), fxRates, now);
    expect(valued).toMatchObject({
      coursActuel: 120,
      quoteDisponible: true,
      lastUpdate: byHand.coursManuelDate,
    });
    expect(valued.variation24h).toBeUndefined();
    // Marked as valued by hand but without a price, the line counts at its cost, not at the
    // quote's 110.
    expect(valuePosition(apple(byHand), quote(), fxRates, now)).toMatchObject({
      plusValueEUR: 0,
      signal: "normal",
    });
  });

  test("without a quote each line counts at its own cost, and nobody knows what it has gained", () => {
    const lines = [150, 200].map((prixRevientEurHistorique) =>
      valuePosition(apple({ prixRevientEurHistorique }), undefined, fxRates, now),
    );
    expect(lines.map((line) => line.valeurTotaleEUR)).toEqual([1500, 2000]);
    expect(summarizePortfolio(lines)).toMatchObject({
      valeurTotaleEUR: 3500,
      plusValueTotaleEUR: 0,
      delta24hEUR: null,
    });
    // The cost only stands in for the price here, so these figures must read as unknown, although
    // the totals above still count them.
    for (const figure of ["coursActuel", "plusValueEUR", "plusValuePct"] as const) {
      expect(lines.map((line) => knownFigure(line, figure))).toEqual([null, null]);
    }
    expect(linesAtCost([...lines, valuePosition(apple(), quote(), fxRates, now)])).toEqual(lines);
  });

  // The whole 880 € is gain, but a percentage would divide by a cost of 0, so it is null. An empty
  // portfolio gives 0 instead.
  test("shares that cost nothing have gained, but no percentage of it", () => {
    const given = valuePosition(apple({ prixRevient: 0 }), quote(), fxRates, now);
    expect(given).toMatchObject({ plusValueEUR: 880, plusValuePct: null });
    expect(summarizePortfolio([given]).plusValuePct).toBeNull();
    expect(summarizePortfolio([]).plusValuePct).toBe(0);
  });

  test("prices in two currencies are compared in euros", () => {
    // 95 € is more than 100 $ at 0.80.
    const valued = valuePosition(apple(), quote({ prix: 95, devise: "EUR" }), fxRates, now);
    // 950 € of value less 800 € of cost is 150 €. Comparing the bare numbers 95 and 100 would have
    // shown a loss.
    expect(valued).toMatchObject({ signal: "gain", plusValue: 150, plusValueEUR: 150 });
  });
});

// An unknown currency, a rate of 0 and missing rates all convert one for one. Both directions must
// do the same, or an amount wouldn't survive the round trip.
test.each([
  { currency: "USD", rates: FX_SNAPSHOT, eur: 85.7 },
  { currency: "XXX", rates: FX_SNAPSHOT, eur: 100 },
  { currency: "USD", rates: { USD: 0 }, eur: 100 },
  { currency: "USD", rates: null, eur: 100 },
])("100 $currency are $eur €", ({ currency, rates, eur }) => {
  expect(convertToEur(100, currency, rates)).toBeCloseTo(eur, 10);
  expect(eurToDisplay(eur, currency, rates)).toBeCloseTo(100, 10);
});

describe("the summary", () => {
  test("adds values and finds the previous close of each position", () => {
    const summary = summarizePortfolio([
      valuedPosition({
        valeurTotaleEUR: 1250,
        plusValueEUR: 1000,
        variationPct24h: 25,
        secteur: "or",
      }),
      valuedPosition({
        valeurTotaleEUR: 750,
        plusValueEUR: 0,
        variationPct24h: -100,
        devise: "USD",
      }),
    ]);
    // 1250 after a rise of 25 % was 1000, which gives the 250. A fall of 100 % has no previous
    // close to divide back to, so that line adds nothing to the day's change. The gain of 1000 on
    // a cost of 2000 − 1000 makes 100 %.
    expect(summary).toMatchObject({
      valeurTotaleEUR: 2000,
      plusValuePct: 100,
      nombrePositions: 2,
      repartitionParSecteur: { or: 1250, autre: 750 },
      repartitionParDevise: { EUR: 1250, USD: 750 },
      delta24hEUR: 250,
    });
  });

  test("no day change isn't a change of 0", () => {
    const summary = summarizePortfolio([
      valuedPosition({ valeurTotaleEUR: 90, plusValueEUR: -10 }),
    ]);
    // The cost was 90 + 10 = 100, hence −10 %. The day's change stays null because no line has a
    // variation.
    expect(summary).toMatchObject({ delta24hEUR: null, plusValuePct: -10 });
  });
});
