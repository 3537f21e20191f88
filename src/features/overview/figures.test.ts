import { describe, expect, it } from "vitest";
import type { Account } from "../../core/accounts/records";
import { FISCAL_RATES_DEFAULT } from "../../core/tax/fiscalRates";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { valuedPosition } from "../../testing/positions";
import { bestAndWorst, overviewFigures } from "./figures";

const account = (id: string, fields: Partial<Account> = {}): Account => ({
  id,
  type: "cto",
  label: id,
  currency: "EUR",
  liquidites: 0,
  apportsNets: 0,
  createdAt: "2020-01-01T00:00:00.000Z",
  ...fields,
});

const line = (fields: Partial<ValuedPosition>): ValuedPosition =>
  valuedPosition({
    compte: "CTO",
    compteId: "a",
    valeurTotaleEUR: 0,
    plusValueEUR: 0,
    plusValuePct: 0,
    ...fields,
  });

describe("the overview's figures", () => {
  it("compare what there is with what was paid in, archived accounts apart", () => {
    const accounts = [
      account("a", { liquidites: 2000, apportsNets: 8000 }),
      account("b", { liquidites: 500, apportsNets: 900, archivedAt: "2025-01-01" }),
    ];
    const change = (200 / 7800) * 100; // 8,000 today, 7,800 the day before
    const held = line({ valeurTotaleEUR: 8000, variationPct24h: change });
    const figures = overviewFigures([held], accounts, FISCAL_RATES_DEFAULT);
    expect(figures).toMatchObject({ totalAssets: 10_000, cash: 2000, gain: 2000 });
    expect(figures.performancePct).toBe(25);
    expect(figures.dayChangePct).toBeCloseTo(2.04, 2);
  });

  it("leave out of the performance what was paid with unknown contributions", () => {
    const accounts = [account("a", { apportsNets: 1000 }), account("b", { liquidites: 50 })];
    const lines = [line({ valeurTotaleEUR: 1100 }), line({ valeurTotaleEUR: 3000, compteId: "b" })];
    const figures = overviewFigures(lines, accounts, FISCAL_RATES_DEFAULT);
    expect(figures).toMatchObject({ totalAssets: 4150, gain: 100, performancePct: 10 });
    expect(figures.unmeasured).toEqual([accounts[1]]);
  });

  it("count an account from which all that was paid in was taken out again", () => {
    const emptied = account("b", { liquidites: 50, apportsNetsAsOf: "2026-01-15" });
    const accounts = [account("a", { liquidites: 1100, apportsNets: 1000 }), emptied];
    expect(overviewFigures([], accounts, FISCAL_RATES_DEFAULT)).toMatchObject({
      gain: 150,
      performancePct: 15,
      unmeasured: [],
    });
  });

  it("say nothing of a performance without contributions, nor of a day without quotes", () => {
    const figures = overviewFigures(
      [line({ valeurTotaleEUR: 100 })],
      [account("a")],
      FISCAL_RATES_DEFAULT,
    );
    expect(figures).toMatchObject({ performancePct: null, gain: null, dayChangePct: null });
  });

  it("tell no gain while nothing has a price", () => {
    const unquoted = [line({ quoteDisponible: false })];
    const figures = overviewFigures(unquoted, [account("a")], FISCAL_RATES_DEFAULT);
    expect(figures).toMatchObject({ unrealizedGain: null, unrealizedGainPct: null });
  });
});

it("lists winners and losers, and nothing at zero", () => {
  const changes = [12, 3, 0, -1, -7, -2, -9];
  const unquoted = line({ plusValuePct: -50, quoteDisponible: false });
  const lines = [unquoted, ...changes.map((plusValuePct) => line({ plusValuePct }))];
  const { best, worst } = bestAndWorst(lines);
  expect(best.map(({ plusValuePct }) => plusValuePct)).toEqual([12, 3]);
  expect(worst.map(({ plusValuePct }) => plusValuePct)).toEqual([-9, -7, -2]);
});
