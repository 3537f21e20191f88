/*
 * Checks the tax rules with figures worked out by hand: holding periods, latent tax, rates by
 * year, and withdrawals. Rates and the present moment are handed over as arguments, so that
 * neither the rate store nor the clock decides a result. The one state that is changed is the time
 * zone of the process, for the anniversaries. Amounts are compared with a tolerance where
 * fractions are multiplied.
 */
import { afterEach, describe, expect, test } from "vitest";
import { dayKey } from "../format/calendar";
import {
  FISCAL_RATES_DEFAULT,
  fiscalRatesOf,
  fiscalRatesOfYear,
  regimeOfAccountType,
  taxRateForRegime,
} from "./fiscalRates";
import { peaEligibilityStatus } from "./holdingPeriods";
import { compareLatentTaxPeaCto, computeLatentTax } from "./latentTax";
import {
  computeAvWithdrawalTax,
  grossUpForTax,
  peaPmeRemainingRoom,
  perDeductionSaving,
} from "./withdrawals";

/**
 * The sums below rest on these defaults: 17.2 % of levies and 12.8 % of income tax, thus 30 % for
 * a securities account.
 */
const RATES = FISCAL_RATES_DEFAULT;
/**
 * Months count from zero: this is noon on 5 March 2026, local time.
 */
const NOW = new Date(2026, 2, 5, 12);
/**
 * Noon keeps the day the same once the text is in UTC, in zones less than twelve hours away from
 * it.
 */
const opened = (day: string) => new Date(`${day}T12:00:00`).toISOString();

// The window of thirty days includes its last one: 4 April is still imminent, 5 April is not. An
// opening that is no date never becomes eligible.
test.each([
  ["its fifth anniversary", opened("2021-03-05"), "eligible", 0],
  ["thirty days before", opened("2021-04-04"), "imminent", 30],
  ["thirty-one days before", opened("2021-04-05"), "en-cours", 31],
  ["an unreadable opening", "someday", "en-cours", Number.POSITIVE_INFINITY],
])("a PEA on %s", (_name, createdAt, status, joursRestants) => {
  expect(peaEligibilityStatus(createdAt, NOW)).toMatchObject({ status, joursRestants });
});

describe("the days until an anniversary are those of the calendar, where the user is", () => {
  const zone = process.env.TZ;
  afterEach(() => {
    process.env.TZ = zone;
  });
  // In the Paris row the clock goes back in between: 31 days and 50 minutes pass, so that hours
  // rounded up would give 32. The other rows stand just before or at a local midnight, where the
  // day in UTC can be another one.
  test.each([
    [
      "over the end of summer time",
      "Europe/Paris",
      "2021-11-05T00:00:00.000Z",
      "2026-10-05T00:10",
      31,
    ],
    [
      "on its eve in Martinique",
      "America/Martinique",
      "2021-03-05T00:00:00.000Z",
      "2026-03-04T23:50",
      1,
    ],
    [
      "at its midnight in Martinique",
      "America/Martinique",
      "2021-03-05T00:00:00.000Z",
      "2026-03-05T00:00",
      0,
    ],
    [
      "at its midnight in Auckland",
      "Pacific/Auckland",
      "2021-03-05T00:00:00.000Z",
      "2026-03-05T00:00",
      0,
    ],
  ])("%s", (_name, timeZone, createdAt, now, joursRestants) => {
    // The zone has to be set before the dates are made: `now` has no offset and is read as local
    // time.
    process.env.TZ = timeZone;
    const status = peaEligibilityStatus(createdAt, new Date(now));
    expect(status.joursRestants).toBe(joursRestants);
    // The anniversary is a local midnight written in UTC, in Auckland still 4 March, so its day
    // must be read back in the local zone.
    expect(dayKey(new Date(status.dateEligibilite))).toBe(`2026${createdAt.slice(4, 10)}`);
  });
});

describe("latent tax", () => {
  // A rate of zero is usable and replaces the 30 %, whereas -1 is dropped and leaves the 17.2 % of
  // the regime. For metals 11.5 % falls on the 10,000 of the sale, not on the gain of 200.
  test.each([
    ["a gain in a securities account", 1000, "cto", null, {}, 300],
    ["a loss is never a credit", -500, "cto", null, {}, 0],
    ["the user's own rate wins, also when it is zero", 1000, "cto", 0, {}, 0],
    ["a negative rate is no rate", 1000, "pea", -1, {}, 172],
    ["metals are taxed on the whole sale", 200, null, 11.5, { grossBaseEUR: 10_000 }, 1150],
  ] as const)("%s", (_name, gain, regime, overrideRatePct, options, tax) => {
    const result = computeLatentTax(
      { plusValueEUR: gain, regime, overrideRatePct, ...options },
      RATES,
    );
    expect(result?.impotLatent).toBeCloseTo(tax, 8);
    // The net starts from the gain even when the sale is taxed whole: the metals end at 200 - 1150
    // = -950.
    expect(result?.netApresImpot).toBeCloseTo(gain - tax, 8);
  });

  test("without regime or rate there is none", () => {
    expect(computeLatentTax({ plusValueEUR: 1000, regime: null }, RATES)).toBeNull();
  });

  test("a young PEA saves by waiting, one without opening date has waited", () => {
    const line = {
      plusValueEUR: 1000,
      accountType: "pea",
      overrideRatePct: null,
      now: NOW,
    } as const;
    const young = compareLatentTaxPeaCto(
      { ...line, accountCreatedAt: opened("2024-01-01") },
      RATES,
    );
    expect(young?.maintenant).toMatchObject({ clotureePea: true });
    // Closing the plan now costs 30 % of 1000, waiting only the levies of 172: the difference is
    // 128.
    expect(young?.economie).toBeCloseTo(128, 8);
    const old = compareLatentTaxPeaCto({ ...line, accountCreatedAt: null }, RATES);
    expect(old?.maintenant.impot).toBeCloseTo(172, 8);
    // A life insurance belongs to neither family that is compared, hence null and not a saving of
    // zero.
    expect(
      compareLatentTaxPeaCto({ ...line, accountType: "av", accountCreatedAt: null }, RATES),
    ).toBeNull();
  });
});

test("assets without an envelope are taxed like a securities account", () => {
  expect((["crypto", "metaux", "pee", "av"] as const).map(regimeOfAccountType)).toEqual([
    "cto",
    "cto",
    "pea",
    "av",
  ]);
});

test("the rates that the user set decide; without them the legal ones", () => {
  // Only the levies are set, so the income tax keeps its default: 18.5 + 12.8 = 31.3 %, and 18.5 +
  // 7.5 = 26 % for a life insurance.
  const rates = fiscalRatesOf({ fiscalSettings: { prelevementsSociauxPct: 18.5 } });
  expect(taxRateForRegime("cto", rates)).toBeCloseTo(0.313, 8);
  expect(taxRateForRegime("av", rates)).toBeCloseTo(0.26, 8);
  expect(fiscalRatesOf(undefined)).toEqual(FISCAL_RATES_DEFAULT);
});

test("a year that is over keeps its own rates, and in 2025 gains have others than dividends", () => {
  const rates = { prelevementsSociaux: 0.2, irPfu: 0.13 };
  const flatTaxes = (year: number) =>
    (["gains", "dividends"] as const).map((income) =>
      Number(taxRateForRegime("cto", fiscalRatesOfYear(year, income, rates)).toFixed(4)),
    );
  // The user's 20 % and 13 % count from 2026 alone. Gains of 2025 take the raised levies on top of
  // the default income tax: 18.6 + 12.8 = 31.4 %.
  expect([2024, 2025, 2026].map(flatTaxes)).toEqual([
    [0.3, 0.3],
    [0.314, 0.3],
    [0.33, 0.33],
  ]);
  // Levies equal to the default pass for not set by the user, so 2026 raises them to 18.6 %.
  const ratesOf2026 = fiscalRatesOfYear(2026, "dividends", FISCAL_RATES_DEFAULT);
  expect(taxRateForRegime("cto", ratesOf2026)).toBeCloseTo(0.314, 8);
});

// Levies fall on the whole gain of 20,000, income tax on the 15,400 left after the allowance of
// 4,600. Premiums above 150,000 lose the reduced rate but keep the allowance; before eight years
// there is neither.
test.each([
  ["after eight years", 120_000, 100_000, true, 20_000 * 0.172 + 15_400 * 0.075],
  ["with high premiums", 220_000, 200_000, true, 20_000 * 0.172 + 15_400 * 0.128],
  ["before eight years", 120_000, 100_000, false, 20_000 * 0.3],
  ["with a loss", 90_000, 100_000, true, 0],
])("a life insurance withdrawn %s", (_name, valeurEUR, primesVerseesEUR, apres8Ans, total) => {
  const tax = computeAvWithdrawalTax(
    { valeurEUR, primesVerseesEUR, apres8Ans, foyer: "seul" },
    RATES,
  );
  expect(tax.total).toBeCloseTo(total, 6);
});

test("ceilings never turn negative, and a tax of everything stays finite", () => {
  expect(peaPmeRemainingRoom(150_000, 80_000)).toBe(0);
  // Only the 4000 under the ceiling save tax, at 30 %; the other 1000 are reported as excess.
  expect(perDeductionSaving({ versementsEUR: 5000, tmi: 0.3, plafondEUR: 4000 })).toEqual({
    economie: 1200,
    versementsRetenus: 4000,
    depassementPlafond: 1000,
  });
  expect(grossUpForTax(70, 30)).toBeCloseTo(100, 8);
  // The rate is capped at 99 %, which makes 1 / 0.01 = 100; at 100 % the division would be by
  // zero.
  expect(grossUpForTax(1, 150)).toBeCloseTo(100, 8);
});
