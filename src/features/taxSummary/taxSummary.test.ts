import { describe, expect, it, test } from "vitest";
import type { Account, AccountType } from "../../core/accounts/records";
import type { Transaction } from "../../core/journal/records";
import { buy, correct, dividend, sell, split } from "../../testing/entries";
import { taxSummaryDetailCsv } from "./detailCsv";
import { exportName } from "./exportNames";
import { foreignTaxCredit } from "./foreignTaxCredit";
import { formatFrAmount, formatFrDate } from "./summaryPdf";
import { ALL_ACCOUNTS, ALL_OWNERS, taxBoxes, taxSummary } from "./taxSummary";

const account = (id: string, type: AccountType, fields: Partial<Account> = {}): Account => ({
  id,
  type,
  label: id,
  currency: "EUR",
  liquidites: 0,
  apportsNets: 0,
  createdAt: "2020-01-01T00:00:00.000Z",
  ...fields,
});

const TYPES: AccountType[] = ["cto", "pea", "pea-pme", "av", "per", "pee", "crypto", "metaux"];
const accounts = TYPES.map((type) => account(type, type));
const inCto = { accountId: "cto" };
const on = (date: string) => ({ ...inCto, date });

describe("the gain of the year", () => {
  // Ten shares at 100 and ten at 200, twelve sold for 3,000: average cost 150, oldest first 1,400.
  const trades = [
    buy(10, 1000, on("2023-02-01")),
    buy(10, 2000, on("2024-02-01")),
    sell(12, 2990, { ...on("2025-03-01"), feeEur: 10 }),
  ];
  it.each([
    ["cmp", 1800, 1190],
    ["fifo", 1400, 1590],
  ] as const)("by %s", (method, totalCostBasisEur, totalRealizedGainEur) => {
    expect(taxSummary(trades, accounts, { year: 2025, method })).toMatchObject({
      totalCostBasisEur,
      totalRealizedGainEur,
      totalProceedsGrossEur: 3000,
      totalProceedsEur: 2990,
      totalFeesEur: 10,
    });
  });

  it("follows splits, corrections that cancel out, and each account by itself", () => {
    const second = { accountId: "gone", date: "2025-05-01" };
    const entries = [
      ...trades.slice(0, 1),
      split(1, 2, on("2023-06-01")),
      correct(-5, { ...on("2023-07-01"), brokerReference: "r", reason: "cancel" }),
      correct(5, { ...on("2023-07-02"), brokerReference: "r", reason: "rebook" }),
      sell(10, 700, on("2025-01-01")),
      buy(1, 500, { ...second, date: "2024-01-01" }),
      sell(1, 400, second),
    ];
    const { sales } = taxSummary(entries, accounts, { year: 2025 });
    expect(sales.map((sale) => [sale.accountId, sale.gainEur])).toEqual([
      ["cto", 200],
      ["gone", -100],
    ]);
  });

  it("counts a sale in the year of its stored day", () => {
    const dated = (date: string) => sell(1, 100, on(date));
    const entries = [
      buy(9, 900, on("2020-01-01")),
      ...["2024-01-01", "2024-12-31T23:59:39.000Z", "2025-01-01"].map(dated),
    ];
    const countOf = (year: number) => taxSummary(entries, accounts, { year }).sales.length;
    expect([2023, 2024, 2025].map(countOf)).toEqual([0, 2, 1]);
  });

  it("warns when shares are missing or a split has no size", () => {
    const entries = [
      buy(10, 1000, on("2024-01-01")),
      sell(15, 3000, on("2024-02-01")),
      split(undefined, undefined, { ...on("2024-03-01"), ticker: "OR.PA" }),
      sell(2, 700, { ...on("2024-04-01"), ticker: "OR.PA" }),
    ];
    const summary = taxSummary(entries, accounts, { year: 2024 });
    expect(summary.oversoldSales.map((sale) => sale.oversoldQty)).toEqual([5, 2]);
    expect(summary.problematicSplits).toMatchObject([{ ticker: "OR.PA", proceedsAtRiskEur: 700 }]);
  });
});

it("declares securities accounts only, and the holder's alone when one is asked for", () => {
  const everywhere = [...TYPES, "gone"].flatMap((accountId) => [
    buy(1, 10, { accountId, date: "2024-01-01" }),
    sell(1, 30, { accountId, date: "2024-02-01" }),
    dividend(5, { accountId, date: "2024-02-01" }),
  ]);
  const all = taxSummary(everywhere, accounts, { year: 2024 });
  expect(all.sales.map((sale) => sale.accountId)).toEqual(["cto", "gone"]);
  expect(all.totalDividendsNetEur).toBe(10);

  const holders = ["moi", "b"].map((id) => ({ id, nom: id, createdAt: "" }));
  const shared = [...accounts, account("gone", "cto", { ownerId: "b" })];
  const ofB = { year: 2024, ownerId: "b", ownerLabel: "Conjoint B", titulaires: holders };
  const summary = taxSummary(everywhere, shared, ofB);
  expect(summary).toMatchObject({ ownerFilter: "Conjoint B", totalRealizedGainEur: 20 });
  expect(exportName(summary, shared)).toBe("kvn-ifu-2024-conjoint-b-tous-comptes");
});

test.each([
  ["AAPL", 30, 100, 15],
  ["700:xhkg", 30, 100, 10],
  ["MC:xpar", 30, 100, 0],
  ["0700.HK", 30, 100, 15],
  ["AAPL", 5, 100, 5],
])("the credit for %s, %d withheld of %d, is %d", (ticker, withheld, gross, credit) => {
  expect(foreignTaxCredit(withheld, gross, ticker)).toBeCloseTo(credit);
});

it("fills the boxes from dividends and the taxes withheld on them, less what was reversed", () => {
  const french = { socialTaxEur: 17.2, advancedIncomeTaxEur: 12.8, ...on("2024-05-01") };
  const entries = [
    dividend(70, french),
    dividend(70, { withholdingTaxEur: 30, ...on("2024-06-01") }),
    ...[1, -1].flatMap((sign) => [
      dividend(sign * 80, { withholdingTaxEur: sign * 20, ...on("2024-07-01") }),
      dividend(sign * 90, { socialTaxEur: sign * 10, ...on("2024-07-01") }),
    ]),
    buy(1, 350.4, on("2024-01-01")),
    sell(1, 100, on("2024-02-01")),
  ];
  const boxes = taxBoxes(taxSummary(entries, accounts, { year: 2024 }));
  const amounts = Object.fromEntries(boxes.map(({ code, amountEur }) => [code, amountEur]));
  expect(amounts).toEqual({
    "3VH": expect.closeTo(250.4),
    "2DC": 200,
    "2CG": 100,
    "2AB": 15,
    "2CK": 12.8,
    "2CA": null,
    "2BH": null,
  });
});

test.each([
  ["CTO Principal", "cto-principal"],
  ["Épargne", "pargne"],
  ["É!", "compte"],
])("an account named %s gives the file name %s", (label, part) => {
  const named = [account("a", "cto", { label })];
  const scope = { year: 2024, accountFilter: "a", ownerFilter: ALL_OWNERS };
  expect(exportName(scope, named)).toBe(`kvn-ifu-2024-${part}`);
  expect(exportName({ ...scope, accountFilter: ALL_ACCOUNTS }, named)).toContain("tous-comptes");
});

test("French forms of amounts and days", () => {
  expect([2000.5, -0.5].map(formatFrAmount)).toEqual(["2 000,50", "-0,50"]);
  expect(["2024-12-31T23:59:39.000Z", "?"].map(formatFrDate)).toEqual(["31/12/2024", "?"]);
});

describe("the detailed file", () => {
  const label = 'Compte "A";=HYPERLINK("x")\n=1+1';
  const entries: Transaction[] = [
    buy(4, 40, on("2024-01-01")),
    sell(1.5, 2.5, { ...on("2024-02-01"), fxRate: 1.1, deviseInstrument: "USD", priceLocal: 2 }),
    dividend(7, { ...on("2024-03-01"), brokerReference: "=cmd" }),
  ];
  const options = { year: 2024, accountId: "cto" };
  const { csv, filename } = taxSummaryDetailCsv(
    entries,
    [account("cto", "cto", { label })],
    options,
  );

  it("writes figures as a French spreadsheet reads them", () => {
    const row = "TTE.PA;1,5000;USD;2,0000;1,100000;2,50;0,00;2,50;15,00;-12,50;CMP;";
    expect(csv).toContain(row);
    expect(csv).toContain("TOTAL;;;;;;;2,50;0,00;2,50;15,00;-12,50;;");
    expect(csv).toContain("# 2DC total : 7.00 EUR");
    expect(csv.startsWith("\ufeff# Récapitulatif")).toBe(true);
    expect(filename).toMatch(/^kvn-ifu-2024-.*-detail\.csv$/);
  });

  it("keeps what the user typed inside its cell, and runs none of it", () => {
    const outsideQuotes = csv.replace(/"(?:[^"]|"")*"/g, "«»");
    expect(outsideQuotes).not.toMatch(/(^|;)=/m);
    expect(outsideQuotes).toContain("2024-02-01;«»;TTE.PA");
    expect(csv).toContain(";'=cmd");
  });
});
