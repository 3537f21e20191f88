/*
 * Checks which sections `concernsOf` grants to each kind of instrument. Every case lists the
 * granted sections in full, so one too many fails as surely as one missing.
 */
import { expect, test } from "vitest";
import type { InstrumentType } from "../../core/portfolio/records";
import { type Concerns, concernsOf } from "./concerns";

/**
 * The defaults make a listed share that isn't valued by hand; a case names only what departs from
 * that.
 */
const instrument = (ticker: string, type: InstrumentType = "ACTION", isByHand = false) => ({
  ticker,
  type,
  valorisationManuelle: isByHand,
});

// The second argument is the symbol asked of the market, which may differ from the ticker: the
// same ISIN gains a quotation and a company section once it comes with "OR.PA".
test.each<[string, Parameters<typeof concernsOf>, (keyof Concerns)[]]>([
  [
    "a share",
    [instrument("TTE.PA"), "TTE.PA"],
    ["quotation", "company", "analysis", "sectorAnalysis"],
  ],
  ["a fund", [instrument("DCAM.PA", "ETF"), "DCAM.PA"], ["quotation", "fundProfile", "analysis"]],
  [
    "a fund that an AI found out",
    [instrument("X"), "X", "etf"],
    ["quotation", "fundProfile", "analysis"],
  ],
  [
    "gold",
    [instrument("XAU.GRAM", "METAL"), "XAU.GRAM"],
    ["quotation", "analysis", "sectorAnalysis"],
  ],
  [
    "a crypto asset",
    [instrument("BTC-USD", "CRYPTO"), "BTC-USD"],
    ["quotation", "analysis", "sectorAnalysis"],
  ],
  ["an unlisted fund", [instrument("manual:1", "ACTION", true), "manual:1"], []],
  ["a share valued by hand", [instrument("TTE.PA", "ACTION", true), "TTE.PA"], ["quotation"]],
  [
    "an ISIN without symbol",
    [instrument("FR0000120321"), "FR0000120321"],
    ["analysis", "sectorAnalysis"],
  ],
  [
    "an ISIN with one",
    [instrument("FR0000120321"), "OR.PA"],
    ["quotation", "company", "analysis", "sectorAnalysis"],
  ],
])("%s", (_name, given, concerned) => {
  const concerns = concernsOf(...given);
  // Keeps the names of the sections that are true. They come in the order in which `concernsOf`
  // writes its fields, and the expected lists must follow that order.
  const shown = Object.entries(concerns).flatMap(([section, isShown]) => (isShown ? section : []));
  expect(shown).toEqual(concerned);
});
