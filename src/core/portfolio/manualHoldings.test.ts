/*
 * Follows typed text on its way to a holding valued by hand: amounts are read, a position is built
 * or refused, and a later value is parsed. One valid form is the base, and a refusal case changes
 * a single field of it, so the error can come from that field alone.
 */
import { describe, expect, test } from "vitest";
import { isQuotableTicker } from "../reference/tickerKinds";
import {
  buildManualPosition,
  type ManualHoldingForm,
  parseDecimalText,
  parseManualValuation,
} from "./manualHoldings";

const form: ManualHoldingForm = {
  nom: " Fonds € ",
  quantite: "1",
  coursManuel: "10 250,50",
  prixRevient: "10 000",
  dateValeur: "2026-03-05",
  devise: "EUR",
  compte: "PEA",
  compteId: "av-1",
};

test.each([
  ["12,5", 12.5],
  ["10 250", 10250],
  ["10\u202f250,50", 10250.5],
  ["1.234,50", 1234.5],
  ["1,234,5", Number.NaN],
  ["12abc", Number.NaN],
  ["abc", Number.NaN],
])("%j is typed for %d", (text, value) => {
  // toBe compares with Object.is, so NaN equals NaN here.
  expect(parseDecimalText(text)).toBe(value);
});

describe("a holding valued by hand", () => {
  test("takes its ISIN as ticker, or an id of its own", () => {
    const known = buildManualPosition({ ...form, isin: " fr0011223344 " });
    expect(known).toMatchObject({
      position: {
        ticker: "FR0011223344",
        isin: "FR0011223344",
        nom: "Fonds €",
        coursManuel: 10250.5,
        prixRevient: 10000,
        coursManuelDate: "2026-03-05T00:00:00.000Z",
        valorisationManuelle: true,
      },
    });
    // A blank ISIN is empty once trimmed, so the ticker falls back to the id maker, passed in here
    // to make the result predictable.
    const unknown = buildManualPosition({ ...form, isin: " " }, () => "id-1");
    expect(unknown).toMatchObject({ position: { ticker: "manual:id-1" } });
    // The key itself has to be absent; one that holds undefined would fail.
    expect(unknown.ok && "isin" in unknown.position).toBe(false);
  });

  // A quantity of zero is refused, though a price of zero would pass. JavaScript may roll 31
  // February over into March, so the day is compared with what was typed. No clock is passed in,
  // hence the far year 9999.
  test.each([
    [{ nom: " " }, "Le libellé du support est requis."],
    [{ quantite: "0" }, "Quantité invalide (mettez 1 pour un fonds € / livret)."],
    [{ coursManuel: "-1" }, "Valeur actuelle invalide."],
    [{ prixRevient: "" }, "Montant investi (prix de revient unitaire) invalide."],
    [{ dateValeur: "2026-02-31" }, "Date de valeur requise."],
    [{ dateValeur: "9999-01-01" }, "Cette date n'est pas encore passée."],
  ])("with %j is refused", (change, error) => {
    expect(buildManualPosition({ ...form, ...change })).toEqual({ ok: false, error });
  });

  test("takes a new value on a day", () => {
    expect(parseManualValuation("99,9", "2026-01-31")).toEqual({
      ok: true,
      updates: { coursManuel: 99.9, coursManuelDate: "2026-01-31T00:00:00.000Z" },
    });
    expect(parseManualValuation("-2", "2026-01-31")).toMatchObject({ error: "Valeur invalide." });
    expect(parseManualValuation("2", "")).toMatchObject({ error: "Date de valeur requise." });
    // Months count from 0, so this is 11 p.m. on 30 January, local time: the 31st hasn't come yet.
    const eve = new Date(2026, 0, 30, 23);
    expect(parseManualValuation("2", "2026-01-31", eve)).toMatchObject({ ok: false });
  });

  test.each([
    ["XAU.GRAM", "METAL", true],
    ["MC.PA", "ACTION", true],
    ["FR0011223344", "ACTION", false],
    ["manual:id-1", "ACTION", false],
  ])("%s of type %s has a market quote: %s", (ticker, type, isQuotable) => {
    expect(isQuotableTicker(ticker, type)).toBe(isQuotable);
  });
});
