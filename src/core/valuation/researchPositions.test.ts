/*
 * Checks positions made up for instruments that nobody holds, with a quote and without one. Both
 * have to keep the full shape of a valued position while counting for nothing.
 */
import { expect, test } from "vitest";
import { syntheticPositionFromQuote, syntheticPositionWithoutQuote } from "./researchPositions";

const apple = { ticker: "AAPL", nom: "Apple" };

test("an instrument that isn't held has a price and no value", () => {
  const quote = {
    ticker: "AAPL",
    prix: 100,
    devise: "USD",
    variation: 1,
    variationPct: 1.01,
    marketState: "REGULAR",
    timestamp: "2026-03-05T09:59:00.000Z",
  };
  // At 0.92 the price of 100 $ is 92 €, but with 0 shares the value stays 0, and so does the
  // percentage.
  expect(syntheticPositionFromQuote({ ...apple, quote, fxRates: { USD: 0.92 } })).toMatchObject({
    type: "ACTION",
    compte: "CTO",
    quantite: 0,
    prixRevient: 100,
    devise: "USD",
    coursActuel: 100,
    coursActuelEUR: 92,
    quoteDisponible: true,
    valeurTotaleEUR: 0,
    plusValuePct: 0,
    signal: "normal",
    variation24h: 1,
    lastUpdate: quote.timestamp,
  });
  // A rate of 0 counts as no rate: the price stays 100 instead of becoming 0 €.
  const withoutRate = syntheticPositionFromQuote({ ...apple, quote, fxRates: { USD: 0 } });
  expect(withoutRate.coursActuelEUR).toBe(100);
});

test("without a quote its price is unknown, whatever it is listed in", () => {
  expect(syntheticPositionWithoutQuote({ ...apple, secteur: "technologie" })).toMatchObject({
    secteur: "technologie",
    devise: "EUR",
    coursActuel: 0,
    quoteDisponible: false,
    lastUpdate: "",
    horsPortefeuille: true,
  });
});
