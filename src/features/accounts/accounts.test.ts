/*
 * Checks the account rules as plain functions, without rendering a page: figures and latent tax,
 * order, opening day, durations, the PEA-PME ceiling, the year to date and outdated imports. Two
 * helpers build an account and a valued line, and each test overrides the fields it is about. Most
 * expectations are amounts that can be worked out by hand from those fields.
 */
import { describe, expect, test } from "vitest";
import type { Account, AccountType, Titulaire } from "../../core/accounts/records";
import { dayOf } from "../../core/format/calendar";
import type { Transaction } from "../../core/journal/records";
import { FISCAL_RATES_DEFAULT } from "../../core/tax/fiscalRates";
import { type ValuedPosition, valuePosition } from "../../core/valuation/valuation";
import { buy, cash, sell } from "../../testing/entries";
import { position } from "../../testing/positions";
import {
  findObsoleteSaxoImports,
  formatParserVersion,
  SAXO_PARSER_VERSION,
} from "../import/brokers/saxo/parserVersions";
import { computeAccountStats, orderAccounts } from "./accountStats";
import { computeYtd } from "./detail/ytdPerformance";
import { formatDuration } from "./duration";
import { findEarlierOpening, openingDeposit } from "./openingDay";
import { peaCeilingOf } from "./tax/peaCeiling";

/**
 * The figures take the present as an argument. With a fixed one, a plan's age doesn't depend on
 * the day the tests run.
 */
const NOW = new Date("2026-03-05T12:00:00.000Z");

/**
 * The id is the type, so two accounts of one type need an id of their own. By default the plan is
 * over ten years old at NOW, and contributions of 0 count as unknown.
 */
function account(type: AccountType, fields: Partial<Account> = {}): Account {
  return {
    id: type,
    type,
    label: type,
    currency: "EUR",
    liquidites: 0,
    apportsNets: 0,
    createdAt: "2015-03-05T00:00:00.000Z",
    ...fields,
  };
}

/** One share bought at `costEur`, worth `valueEur` now. */
function line(costEur: number, valueEur: number, fields: Partial<ValuedPosition> = {}) {
  const share = position({ quantite: 1, prixRevient: costEur });
  const quote = {
    ticker: "TTE.PA",
    prix: valueEur,
    devise: "EUR",
    variation: 0,
    variationPct: 0,
    timestamp: NOW.toISOString(),
  };
  // The fields replace what was computed and nothing is computed again: a line given a quantite of
  // 10 keeps the value of one share.
  return { ...valuePosition(share, quote as never, null, NOW), ...fields };
}

describe("the figures of an account", () => {
  // A gain of 1000 and a loss of 400: 600 net, on a total value of 2600. The amounts of tax below
  // follow from these.
  const gainAndLoss = [line(1000, 2000), line(1000, 600)];

  // Where losses are set off, the base is 600: 17.2% gives 103.2 and 30% gives 180. The life
  // insurance is taxed on the gain of 1000 alone, the metals on all 2600. The undated PEA has the
  // day of NOW in createdAt; were that taken for its opening, it would count as young and pay 30%.
  test.each([
    { name: "a PEA past five years", of: account("pea"), tax: 103.2, rate: 17.2 },
    {
      name: "a young PEA, taxed like a securities account",
      of: account("pea", { createdAt: "2022-03-05T00:00:00.000Z" }),
      tax: 180,
      rate: 30,
    },
    {
      name: "a PEA that nobody has dated: the levies, due at any age",
      of: account("pea", { createdAt: "2026-03-05T09:12:31.004Z" }),
      tax: 103.2,
      rate: 17.2,
    },
    { name: "a securities account", of: account("cto"), tax: 180, rate: 30 },
    { name: "a life insurance without a rate", of: account("av"), tax: null, rate: null },
    {
      name: "a life insurance with one: losses aren't set off",
      of: account("av", { tauxImpositionMoyenPct: 10 }),
      tax: 100,
      rate: 10,
    },
    {
      name: "metals, taxed on their whole value",
      of: account("metaux", { tauxImpositionMoyenPct: 5 }),
      tax: 130,
      rate: 5,
    },
  ])("latent tax of $name", ({ of, tax, rate }) => {
    const stats = computeAccountStats(gainAndLoss, of, FISCAL_RATES_DEFAULT, NOW);
    if (tax === null) expect(stats.impotLatentEUR).toBeNull();
    else expect(stats.impotLatentEUR).toBeCloseTo(tax);
    if (rate === null) expect(stats.tauxImpositionEffectifPct).toBeNull();
    else expect(stats.tauxImpositionEffectifPct).toBeCloseTo(rate);
    // An unknown tax takes nothing off, so the life insurance without a rate keeps its full 2600.
    expect(stats.valeurNetteFiscaliteEUR).toBeCloseTo(2600 - (tax ?? 0));
  });

  test.each([
    { name: "a PEA: what was sold counts too", type: "pea", tax: 888.21 },
    { name: "a securities account: its sales are taxed already", type: "cto", tax: 48.9 },
  ] as const)("after sales, the tax of $name", ({ type, tax }) => {
    // 10,163 in shares and 15,001 in cash make 25,164, which is 5164 above the contributions. The
    // PEA owes 17.2% of that, 888.21; the securities account owes 30% of the 163 still latent,
    // 48.90.
    const of = account(type, { liquidites: 15_001, apportsNets: 20_000 });
    const stats = computeAccountStats([line(10_000, 10_163)], of, FISCAL_RATES_DEFAULT, NOW);
    expect(stats.gainGlobal).toBe(5164);
    expect(stats.impotLatentEUR).toBeCloseTo(tax, 2);
  });

  test("performance counts the cash, against what was paid in", () => {
    // 2600 and 400 in cash make 3000, a gain of 1000 on the 2000 paid in, so 50%. The latent gain
    // ignores the cash: 600 on a cost of 2000, so 30%.
    const of = account("pea", { liquidites: 400, apportsNets: 2000 });
    expect(computeAccountStats(gainAndLoss, of, FISCAL_RATES_DEFAULT, NOW)).toMatchObject({
      valeurTotale: 3000,
      gainGlobal: 1000,
      perfGlobale: 50,
      plusValueLatentePct: 30,
    });
    // No positions means a known latent gain of zero, whereas without contributions the overall
    // gain can't be told and stays null.
    expect(computeAccountStats([], account("pea"), FISCAL_RATES_DEFAULT, NOW)).toMatchObject({
      gainGlobal: null,
      perfGlobale: null,
      plusValueLatentePct: 0,
      delta24hEUR: null,
    });
  });

  // A share at 110 after a rise of 10% gained 10. With 100 in cash the account was worth 200
  // before, hence 5%. A change of -100% would mean dividing by zero to find the previous value, so
  // nothing is told.
  test.each([
    { name: "cash dilutes it", lines: [line(100, 110, { variationPct24h: 10 })], eur: 10, pct: 5 },
    {
      name: "no usable change",
      lines: [line(1, 9, { variationPct24h: -100 })],
      eur: null,
      pct: null,
    },
  ])("day change: $name", ({ lines, eur, pct }) => {
    const stats = computeAccountStats(
      lines,
      account("cto", { liquidites: 100 }),
      FISCAL_RATES_DEFAULT,
      NOW,
    );
    expect([stats.delta24hEUR, stats.delta24hPct]).toEqual([
      eur === null ? null : expect.closeTo(eur),
      pct === null ? null : expect.closeTo(pct),
    ]);
  });
});

test("PEA come first, then the oldest; of the archived ones the latest", () => {
  // The PEA is the youngest of the active ones and still leads, as the type outranks the age. Bare
  // years do as dates here, because they are compared as text.
  const { active, archived } = orderAccounts([
    account("cto", { createdAt: "2019" }),
    account("pea-pme", { createdAt: "2020" }),
    account("av", { archivedAt: "2021" }),
    account("pea", { createdAt: "2024" }),
    account("per", { archivedAt: "2023" }),
  ]);
  expect(active.map(({ id }) => id)).toEqual(["pea", "pea-pme", "cto"]);
  expect(archived.map(({ id }) => id)).toEqual(["per", "av"]);
});

describe("the opening date", () => {
  test("a day that was typed stays that day west of Greenwich", () => {
    const zone = process.env.TZ;
    // Four hours behind UTC. Midnight UTC sharp is how a typed day is stored and keeps its date,
    // while 02:30 UTC is a real moment and falls on the evening before.
    process.env.TZ = "America/Martinique";
    expect(dayOf("2020-03-15T00:00:00.000Z")).toBe("2020-03-15");
    expect(dayOf("2020-03-15T02:30:00.000Z")).toBe("2020-03-14");
    expect(dayOf("unreadable")).toBe("");
    process.env.TZ = zone;
  });

  const onDay = (day: string) => ({ date: `${day}T10:00:00.000Z` });
  const deposit = cash("CASH_DEPOSIT", 1000, onDay("2019-04-02"));
  const purchase = buy(10, 900, onDay("2019-04-03"));
  const opening = { day: "2026-01-05" };
  // The deposit of 1000 covers the purchase of 900, and the order in the array doesn't matter.
  // Each other row breaks one condition: 12 sold against 10 bought, or 1400 paid out of 1000. The
  // row with a typed opening spends just 950, so it is the opening that rules it out.
  test.each<[string, Transaction[], boolean]>([
    ["that begins with it", [purchase, deposit], true],
    ["whose deposits come later", [buy(1, 90, onDay("2019-03-01")), deposit], false],
    ["where more was sold than bought", [deposit, purchase, sell(12, 1300)], false],
    ["where more was paid than came in", [deposit, purchase, buy(5, 500)], false],
    ["beside what was typed", [deposit, purchase, buy(5, 50, { opening })], false],
    ["without a deposit", [purchase], false],
  ])("is proposed from a journal %s: %#", (_name, journal, isFound) => {
    expect(openingDeposit(journal, "pea-default")).toBe(isFound ? deposit : undefined);
  });

  // From 1 January to 31 March 2020 is 90 days, and one day less is no longer reported. Whole days
  // are counted: by the clock, the first row would fall short of 90 too.
  test.each([
    { deposit: "2020-01-01T23:59:39.000Z", openedAt: "2020-03-31", gapDays: 90 },
    {
      deposit: "2020-01-02T23:59:39.000Z",
      openedAt: "2020-03-31",
      gapDays: undefined,
    },
    { deposit: "2021-01-01", openedAt: "2020-03-31", gapDays: undefined },
    { deposit: undefined, openedAt: "2020-03-31", gapDays: undefined },
    { deposit: "2020-01-01", openedAt: undefined, gapDays: undefined },
  ])("first deposit $deposit, opened $openedAt: $gapDays", ({ deposit, openedAt, gapDays }) => {
    expect(findEarlierOpening(deposit, openedAt)?.gapDays).toBe(gapDays);
  });
});

// Days beyond the last full month are dropped: 400 is a year and 35 days, which reads as one
// month.
test.each([
  [20, "20 jours"],
  [365, "1 an"],
  [400, "1 an, 1 mois"],
])("%i days read as %s", (days, text) => {
  expect(formatDuration(days)).toBe(text);
});

describe("the ceiling of a PEA-PME", () => {
  const titulaires: Titulaire[] = ["moi", "camille"].map((id) => ({ id, nom: id, createdAt: "" }));
  const holdsMoney = () => false;
  const pme = account("pea-pme", { apportsNets: 40_000, ownerId: "moi" });
  const pea = (fields: Partial<Account>) => account("pea", { apportsNets: 100_000, ...fields });

  // The shared ceiling comes to 225,000. The holder's own PEA takes 100,000 of it and this plan
  // 40,000, which leaves 85,000; when the other plan doesn't count, 185,000 is left.
  test.each([
    { name: "shares it with the holder's PEA", other: pea({ ownerId: "moi" }), left: 85_000 },
    { name: "not with a spouse's", other: pea({ ownerId: "camille" }), left: 185_000 },
    { name: "nor with an archived one", other: pea({ archivedAt: "2024" }), left: 185_000 },
  ])("$name", ({ other, left }) => {
    expect(peaCeilingOf(pme, [other, pme], titulaires, holdsMoney).leftEur).toBe(left);
  });

  test("leaves as much in the PEA as the PEA-PME's own card says", () => {
    // 100,000 and 120,000 leave 5,000 of the 225,000, whichever of the two plans is asked.
    const full = account("pea-pme", { apportsNets: 120_000, ownerId: "moi" });
    const own = pea({ ownerId: "moi" });
    const leftIn = (one: Account) => peaCeilingOf(one, [own, full], titulaires, holdsMoney).leftEur;
    expect([leftIn(own), leftIn(full)]).toEqual([5_000, 5_000]);
  });

  test("is unknown as long as nobody has told what was paid into one of them", () => {
    const untold = pea({ ownerId: "moi", apportsNets: 0 });
    // The last argument answers whether a plan is empty. Contributions of 0 are believed for an
    // empty plan; for one that isn't, they mean that nobody has told them.
    const unknownPlan = (isEmpty: boolean) =>
      peaCeilingOf(pme, [untold, pme], titulaires, () => isEmpty).unknownPlan;
    expect([unknownPlan(false), unknownPlan(true)]).toEqual([untold, undefined]);
  });
});

test("the year to date leaves out lines that had no price in January", () => {
  const point = (date: string, prix: number) => ({ date, prix });
  const held = (ticker: string) => line(1, 1, { ticker, quantite: 10 });
  const histories = {
    OLD: [point("2025-12-30", 90), point("2026-01-02", 100), point("2026-03-04", 120)],
    NEW: [point("2026-02-10", 50), point("2026-03-04", 80)],
    REST: [point("2025-12-31", 10), point("2026-01-05", 11), point("2026-03-04", 10)],
  };
  const lines = [held("OLD"), held("NEW"), held("REST"), held("UNQUOTED")];
  // OLD went from 100 to 120 on ten shares, so 200. REST has no price on the baseline day and
  // takes the 10 of 31 December, not the later 11, so it adds 100 to the base and no gain. NEW and
  // UNQUOTED stay out of both sums, or the base wouldn't be 1100.
  expect(computeYtd(lines, histories, null, 2026)).toEqual({
    baselineDate: "2026-01-02",
    ytdEur: 200,
    ytdPct: expect.closeTo((200 / 1100) * 100),
  });
  // A history that stops before the year begins gives no baseline, so there is no percentage.
  expect(
    computeYtd([held("OLD")], { OLD: [point("2025-12-30", 90)] }, null, 2026).ytdPct,
  ).toBeNull();
});

test("imports of an older parser are counted by version", () => {
  const imported = (id: string, parserVersion?: string) =>
    buy(1, 1, { id, source: "broker_import", ...(parserVersion && { parserVersion }) });
  const entries = [
    imported("saxo:1", "saxo-abc-2025-01-01"),
    imported("saxo:2"),
    imported("saxo:3"),
    imported("saxo:4", SAXO_PARSER_VERSION),
    imported("degiro:5"),
    buy(1, 1),
  ];
  // Outdated are the one with another version and the two without any, which are grouped under
  // null. The current version, the other broker and the entry typed by hand don't count.
  expect(findObsoleteSaxoImports(entries, "pea-default")).toMatchObject({
    outdatedCount: 3,
    storedVersions: [
      { version: null, count: 2 },
      { version: "saxo-abc-2025-01-01", count: 1 },
    ],
  });
  expect(findObsoleteSaxoImports(entries, "other")).toBeNull();
  expect(formatParserVersion(SAXO_PARSER_VERSION)).toBe("2026-05-22 (vrv)");
});
