/*
 * Checks the totals and the ranking of the overview, with worked amounts. The simple cases build
 * valued lines by hand; those about shares of unknown cost send a journal through the real
 * derivation of positions and accounts first, so they also cover how the steps fit together. One
 * rule runs through them: what can't be known comes out as null, not as zero, and doesn't spoil
 * the figures that can still be told.
 */
import { describe, expect, it } from "vitest";
import { hasKnownContributions } from "../../core/accounts/rules";
import { portfolioCsv } from "../../core/files/portfolioCsv";
import type { ToldEntry } from "../../core/journal/records";
import { deriveAccountsFromJournal } from "../../core/portfolio/accounts/derivedAccounts";
import { FISCAL_RATES_DEFAULT } from "../../core/tax/fiscalRates";
import { deriveEffectivePositions } from "../../core/valuation/effectivePositions";
import { gainOfLine, type ValuedPosition, valuePosition } from "../../core/valuation/valuation";
import { account } from "../../testing/accounts";
import { buy, cash, sell } from "../../testing/entries";
import { holdings } from "../../testing/holdings";
import { valuedPosition } from "../../testing/positions";
import { bestAndWorst, overviewFigures } from "./figures";

/**
 * A line of account a that is worth nothing. The fields are spread last, so a test names only what
 * it is about.
 */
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
    // The 500 and 900 of archived account b must not show. Assets are 8,000 + 2,000 = 10,000
    // against 8,000 paid in, so the gain is 2,000, or 25%.
    const accounts = [
      account("a", { liquidites: 2000, apportsNets: 8000 }),
      account("b", { liquidites: 500, apportsNets: 900, archivedAt: "2025-01-01" }),
    ];
    const change = (200 / 7800) * 100; // 8,000 today, 7,800 the day before
    const held = line({ valeurTotaleEUR: 8000, variationPct24h: change });
    const figures = overviewFigures([held], accounts, FISCAL_RATES_DEFAULT);
    expect(figures).toMatchObject({ totalAssets: 10_000, cash: 2000, gain: 2000 });
    expect(figures.performancePct).toBe(25);
    // The day is measured against all assets of the day before, cash included: 200 / 9,800 gives
    // 2.04%, not the 2.56% of the line alone.
    expect(figures.dayChangePct).toBeCloseTo(2.04, 2);
  });

  it("leave out of the performance what was paid with unknown contributions", () => {
    // Nothing is told of what was paid into b. It counts in the assets, 1,100 + 3,000 + 50 =
    // 4,150, but the gain comes from a alone: 1,100 - 1,000 = 100, or 10%.
    const accounts = [account("a", { apportsNets: 1000 }), account("b", { liquidites: 50 })];
    const lines = [line({ valeurTotaleEUR: 1100 }), line({ valeurTotaleEUR: 3000, compteId: "b" })];
    const figures = overviewFigures(lines, accounts, FISCAL_RATES_DEFAULT);
    expect(figures).toMatchObject({ totalAssets: 4150, gain: 100, performancePct: 10 });
    expect(figures.unmeasured).toEqual([accounts[1]]);
  });

  it("count an account from which all that was paid in was taken out again", () => {
    // The date marks contributions of zero as known, which keeps this account out of unmeasured.
    // Its 50 is all gain: 1,150 - 1,000 = 150, or 15%.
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

  it("compare nothing with the fraction of a cent that is left of contributions taken out again", () => {
    // Sums of such decimals can leave a tiny remainder in binary floating point. Divided by it, a
    // gain of 25 would become an absurd percentage, hence the null expected below.
    const payments = [100.1, 200.2, -300.3];
    const of = (id: string, amountEur: number) =>
      cash(amountEur > 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL", amountEur, { accountId: id });
    const told = [...payments.map((eur) => of("a", eur)), cash("INTEREST", 25, { accountId: "a" })];
    const oneAccount = deriveAccountsFromJournal(holdings({ accounts: [account("a")], told }));
    // The same payments with one account each: here a remainder can arise when the accounts are
    // added up, in the first case when one journal is.
    const several = payments.map((apportsNets, at) =>
      account(`${at}`, { apportsNets, liquidites: at === 0 ? 25 : 0 }),
    );
    for (const accounts of [oneAccount, several]) {
      const figures = overviewFigures([], accounts, FISCAL_RATES_DEFAULT);
      expect(figures.gain).toBeCloseTo(25);
      expect(figures.performancePct).toBeNull();
    }
    // The derived account must come out at exactly zero, not merely close to it.
    expect(oneAccount).toMatchObject([{ apportsNets: 0, liquidites: 25 }]);
  });

  it("tell no gain while nothing has a price", () => {
    // The helper's line has a gain of 0, so without a look at quoteDisponible the figures would
    // claim a gain of zero.
    const unquoted = [line({ quoteDisponible: false })];
    const figures = overviewFigures(unquoted, [account("a")], FISCAL_RATES_DEFAULT);
    expect(figures).toMatchObject({ unrealizedGain: null, unrealizedGainPct: null });
  });
});

describe("shares that come from another broker without a price", () => {
  // Fixed and handed to the valuation and the figures, so that neither depends on the day of the
  // run.
  const now = new Date("2026-03-05T10:00:00.000Z");
  const ofAccount = { accountId: "a", source: "broker_import" as const };
  // The second argument of buy is the whole amount: 1,000 paid in less 400 leaves 600 of cash, and
  // the ten shares are worth 600 at a price of 60.
  const told = [cash("CASH_DEPOSIT", 1000, ofAccount), buy(10, 400, ofAccount)];
  const received = { ...ofAccount, ticker: "MC.PA", isReceived: true };
  // The amount of 0 is no price here; isCostUnknown says so.
  const arrival = buy(10, 0, { ...received, isCostUnknown: true });
  const prices: Record<string, number> = { "TTE.PA": 60, "MC.PA": 700 };

  function shown(entries: readonly ToldEntry[]) {
    const held = holdings({ accounts: [account("a")], told: [...told, ...entries] });
    // Closed lines are kept for the export and for the test of the sale; only open ones enter the
    // figures and the ranking.
    const lines = deriveEffectivePositions(held, { includeClosed: true }).map((position) => {
      const { ticker, devise } = position;
      const quote = { ticker, devise, prix: prices[ticker] ?? 0, variation: 0, variationPct: 0 };
      const stored = { ...quote, marketState: "OPEN" as const, timestamp: "" };
      return valuePosition(position, stored, null, now);
    });
    const accounts = deriveAccountsFromJournal(held);
    const open = lines.filter(({ isClosed }) => !isClosed);
    return {
      figures: overviewFigures(open, accounts, FISCAL_RATES_DEFAULT, now),
      best: bestAndWorst(open).best.map(({ ticker }) => ticker),
      exported: portfolioCsv(lines).split("\n")[2]?.split('","'),
      lines,
    };
  }

  it("have no gain in any total until the user says what they have cost", () => {
    const { figures, best, exported } = shown([arrival]);
    // The received shares count in the assets, 600 + 600 + 7,000 = 8,200, but not in the
    // unrealized gain, which stays with the bought ones: 600 - 400 = 200, or 50%. The overall gain
    // is null because what was paid in is no longer known.
    expect(figures).toMatchObject({
      totalAssets: 8200,
      unrealizedGain: 200,
      unrealizedGainPct: 50,
      gain: null,
      performancePct: null,
    });
    // The tax is 30% of the known gain of 200; the received shares add nothing to it.
    expect(figures.latentTax).toBeCloseTo(60, 10);
    expect(best).toEqual(["TTE.PA"]);
    // The keys are columns of the exported row. Those that depend on the cost are blank, while the
    // value, 10 × 700, is known.
    expect(exported).toMatchObject({ 4: "", 7: "7000.00", 9: "", 10: "" });

    // A told cost of 5,000 counts as paid in: 1,000 + 5,000 = 6,000, which leaves 8,200 - 6,000 =
    // 2,200 of gain and 660 of tax.
    const known = shown([buy(10, 5000, received)]);
    expect(known.figures).toMatchObject({
      totalAssets: 8200,
      netContributions: 6000,
      unrealizedGain: 2200,
      gain: 2200,
    });
    expect(known.figures.latentTax).toBeCloseTo(660, 10);
    // The order follows the percentage, 50 before 40, although the second gain is ten times as
    // large in euros.
    expect(known.best).toEqual(["TTE.PA", "MC.PA"]);
    expect(known.exported).toMatchObject({ 4: "500.0000", 9: "2000.00", 10: "40.00" });
  });

  it("bring no gain that anybody knows of when they are sold", () => {
    // The sale turns 7,000 of shares into cash, so the assets stay at 8,200. The proceeds don't
    // reveal the cost, and the closed line keeps a null gain.
    const { figures, lines } = shown([arrival, sell(10, 7000, { ...ofAccount, ticker: "MC.PA" })]);
    expect(figures).toMatchObject({ totalAssets: 8200, gain: null });
    expect(lines.map(gainOfLine)).toEqual([200, null]);
  });

  it("leave an archived account without a performance, too", () => {
    // The account has a contribution amount and a date, but what was typed before the archiving is
    // zero without a date. The arrival of unknown cost therefore still leaves the contributions
    // unknown.
    const typedBeforeArchive = { liquidites: 0, apportsNets: 0 };
    const archivedOn = { archivedAt: now.toISOString(), apportsNetsAsOf: "2026-03-05" };
    const archived = account("a", { apportsNets: 1000, ...archivedOn, typedBeforeArchive });
    const held = holdings({ accounts: [archived], told: [...told, arrival] });
    expect(deriveAccountsFromJournal(held).map(hasKnownContributions)).toEqual([false]);
  });

  it("were paid in, where the user typed later how much that was in all", () => {
    // The typed 6,000 takes the place of what the entries can't tell and makes the contributions
    // known again. Cash is still derived from the entries: 1,000 - 400 = 600.
    const typed = account("a", { apportsNets: 6000, apportsNetsAsOf: "2026-03-01" });
    const held = holdings({ accounts: [typed], told: [...told, arrival] });
    const [shownAccount] = deriveAccountsFromJournal(held);
    expect(shownAccount && hasKnownContributions(shownAccount)).toBe(true);
    expect(shownAccount).toMatchObject({ apportsNets: 6000, liquidites: 600 });
  });
});

it("lists winners and losers, and nothing at zero", () => {
  const changes = [12, 3, 0, -1, -7, -2, -9];
  // At -50 this line would lead the losers, but without a price it must not be ranked.
  const unquoted = line({ plusValuePct: -50, quoteDisponible: false });
  const lines = [unquoted, ...changes.map((plusValuePct) => line({ plusValuePct }))];
  const { best, worst } = bestAndWorst(lines);
  expect(best.map(({ plusValuePct }) => plusValuePct)).toEqual([12, 3]);
  // Of the four losers the three worst remain, the largest loss first, so -1 is dropped.
  expect(worst.map(({ plusValuePct }) => plusValuePct)).toEqual([-9, -7, -2]);
});
