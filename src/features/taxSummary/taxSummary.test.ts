import { describe, expect, it, test } from "vitest";
import type { Account, AccountType } from "../../core/accounts/records";
import type { GainMethod } from "../../core/journal/realizedGains";
import type {
  DividendEntry,
  JournalEntry,
  TradeEntry,
  Transaction,
} from "../../core/journal/records";
import { foreignTaxCredit } from "../../core/tax/foreignTaxCredit";
import { buy, cash, correct, dividend, sell, split } from "../../testing/entries";
import { editedEntry } from "../journal/form/editedEntry";
import { transactionToFormState } from "../journal/form/manualTxForm";
import { taxSummaryDetailCsv } from "./detailCsv";
import { exportName } from "./exportNames";
import { formatFrAmount, formatFrDate } from "./frenchForms";
import {
  ALL_ACCOUNTS,
  ALL_OWNERS,
  settledGainBox,
  type TaxSummary,
  taxBoxes,
  taxSummary,
} from "./taxSummary";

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

it("asks for the cost of shares when nobody has told it, until all of them are sold", () => {
  const entries = [
    buy(10, 0, { ...on("2023-01-01"), isCostUnknown: true }),
    buy(5, 500, on("2024-01-02")),
    sell(12, 1200, on("2024-02-01")),
    sell(3, 300, on("2024-02-02")),
    buy(10, 500, on("2024-03-01")),
    sell(2, 130, on("2024-07-01")),
  ];
  const askedFor = (method: GainMethod) =>
    taxSummary(entries, accounts, { year: 2024, method }).salesWithoutCost;
  expect(askedFor("cmp").map(({ quantitySold }) => quantitySold)).toEqual([12, 3]);
  // The oldest shares are the first to go.
  expect(askedFor("fifo").map(({ quantitySold }) => quantitySold)).toEqual([12]);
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
  ["an American share", { ticker: "AAPL" }, 30, 15],
  ["less than the treaty allows", { ticker: "AAPL" }, 5, 5],
  ["a listing in Hong Kong", { ticker: "0700.HK" }, 30, 10],
  ["the same, as a broker writes it", { ticker: "700:xhkg" }, 30, 10],
  ["a seat in a tax haven", { ticker: "0700.HK", isin: "KYG875721634" }, 30, 10],
  ["a listing in Tokyo", { ticker: "7203.T" }, 15.315, 10],
  ["a Taiwanese company in New York", { ticker: "TSM", isin: "TW0002330008" }, 21, 10],
  ["an Irish company in New York", { ticker: "ACN", isin: "IE00B4BNMY34" }, 25, 0],
  ["a French share", { ticker: "TTE.PA" }, 30, 0],
  ["a French share listed abroad", { ticker: "TTE", isin: "FR0000120271" }, 30, 0],
  ["a Dutch company in Paris", { ticker: "STMPA.PA", isin: "NL0000226223" }, 30, 15],
  ["an ISIN in the place of a ticker", { ticker: "FR0000120271" }, 30, 0],
])("the credit for %s", (_name, security, withheld, credit) => {
  expect(foreignTaxCredit(withheld, 100, security)).toBeCloseTo(credit);
});

describe("what a broker's file leaves open of a dividend's tax", () => {
  it("is no foreign tax credit where it may be French levies", () => {
    const paid = (ticker: string, tax: number) =>
      dividend(100 - tax, {
        ...on("2025-05-15"),
        source: "broker_import",
        ticker,
        withholdingTaxEur: tax,
        untoldTax: "kind",
      });
    // Airbus is listed in Paris, and Dutch.
    const entries = [paid("AAPL", 15), paid("NVDA", 45), paid("AIR.PA", 32.2), paid("VOD.L", 30)];
    const summary = taxSummary(entries, accounts, { year: 2025 });
    // French levies alone are more than the 15 % of the first.
    expect(boxesOf(summary)).toMatchObject({ "2DC": 400, "2AB": 15, "2BH": null, "2CK": null });
    const { csv } = taxSummaryDetailCsv(entries, accounts, { year: 2025 });
    expect(csv).toContain(
      "dividendes dont l'impôt retenu n'est pas détaillé : NVDA, AIR.PA, VOD.L",
    );
  });

  it("is French of a French company", () => {
    const paid = (grossEur: number, taxEur: number, isin: string | undefined = "FR0000120271") =>
      dividend(grossEur - taxEur, {
        ...on("2025-05-15"),
        source: "broker_import",
        isin,
        withholdingTaxEur: taxEur,
        untoldTax: "kind",
      });
    const read = (...entries: JournalEntry[]) => {
      const summary = taxSummary(entries, accounts, { year: 2025 });
      return [summary.totalAdvancedIncomeTaxEur, summary.dividendsOfMixedTax.length];
    };
    expect(read(paid(14.8, 4.44))).toEqual([1.89, 0]);
    expect(read(paid(14.8, 2.55))).toEqual([0, 0]); // without the income tax in advance
    expect(read(paid(14.8, 4.44), paid(-14.8, -4.44))).toEqual([0, 0]);
    expect(read(paid(14.8, 3.7))).toEqual([0, 0]); // what France keeps of payments abroad
    expect(read(paid(14.8, 4.44, "NL0000226223"))).toEqual([0, 1]);
    expect(read(paid(14.8, 4.44, ""))).toEqual([1.89, 0]); // listed in Paris, taxed as a French one
  });

  it("is said once for all dividends of a security", () => {
    // 100 $ at 0.90: America has kept 15 %, France its levies of 17.2 %, and no advance.
    const paid = (date: string, grossEur: number, fields: Partial<DividendEntry> = {}) =>
      dividend(grossEur * 0.678, {
        ...on(date),
        source: "broker_import",
        ticker: "NVIDIA",
        withholdingTaxEur: grossEur * 0.322,
        untoldTax: "kind",
        ...fields,
      });
    const first = paid("2025-03-20", 90);
    const others = [paid("2024-06-20", 50), paid("2025-06-20", 100, { accountId: "gone" })];
    const other = paid("2025-06-20", 10, { ticker: "MSFT" });
    const read = (year: number, ...entries: JournalEntry[]) => {
      const { "2AB": credit, "2BH": levied } = boxesOf(taxSummary(entries, accounts, { year }));
      return [credit, levied];
    };
    expect(read(2025, first, ...others, other)).toEqual([null, null]);
    const form = { ...transactionToFormState(first), foreignTaxEur: "13,50" };
    const answered = editedEntry(first, form);
    expect(read(2025, answered, ...others, other)).toEqual([28.5, 190]);
    expect(read(2024, answered, ...others, other)).toEqual([7.5, 50]);
  });

  it("is asked for where only the net amount is known, until the user has typed it", () => {
    const net = dividend(70, { ...on("2025-05-15"), untoldTax: "amount" });
    const typed = editedEntry(net, { ...transactionToFormState(net), withholdingTaxEur: "30" });
    const read = (entry: JournalEntry) => taxSummary([entry], accounts, { year: 2025 });
    expect(read(net).dividendsAfterTax).toHaveLength(1);
    expect(read(typed)).toMatchObject({ dividendsAfterTax: [], totalDividendsGrossEur: 100 });
  });
});

describe("a dividend that is taken back and paid anew", () => {
  const paid = (date: string, grossEur: number, taxEur: number) =>
    dividend(grossEur - taxEur, {
      ...on(date),
      source: "broker_import",
      ticker: "AAPL",
      amountLocal: grossEur,
      withholdingTaxEur: taxEur,
    });
  it.each([
    ["without tax", 0, null],
    ["with less tax", 9, 9],
    ["with the same tax, of which the treaty credits a part", 27, 13.5],
  ])("%s, has one credit", (_name, taxEur, credit) => {
    const [first, back] = [paid("2025-05-15", 90, 27), paid("2025-06-20", -90, -27)];
    const entries = [first, back, paid("2025-06-20", 90, taxEur)];
    const summary = taxSummary(entries, accounts, { year: 2025 });
    expect(boxesOf(summary)).toMatchObject({ "2DC": 90, "2AB": credit });
  });

  it("takes back in the next year what the first one has had", () => {
    const entries = [
      paid("2024-12-15", 90, 13.5),
      paid("2025-01-20", -90, -13.5),
      paid("2025-01-20", 90, 0),
      paid("2025-03-15", 100, 15),
    ];
    const creditOf = (year: number) => boxesOf(taxSummary(entries, accounts, { year }))["2AB"];
    expect([2024, 2025].map(creditOf)).toEqual([13.5, 1.5]);
  });
});

describe("sales that January settles", () => {
  const entries = [
    buy(10, 1000, on("2023-01-02")),
    sell(1, 130, on("2024-12-30")), // +30
    sell(2, 260, on("2025-06-02")), // +60
    sell(3, 210, on("2025-12-31")), // −90
    sell(1, 500, { ...on("2025-12-29"), valueDate: "2026-01-02" }), // +400
  ];
  const read = (year: number) => {
    const summary = taxSummary(entries, accounts, { year });
    return { summary, boxes: [taxBoxes(summary)[0], settledGainBox(summary)] };
  };

  it("stay in the year of their day, and are named in both", () => {
    expect([2024, 2025, 2026].map((year) => read(year).boxes)).toEqual([
      [
        { code: "3VG", amountEur: 30 },
        { code: "3VG", amountEur: 0 },
      ],
      [
        { code: "3VG", amountEur: 370 },
        { code: "3VG", amountEur: 90 }, // 30 + 60
      ],
      [
        { code: "3VG", amountEur: 0 },
        { code: "3VG", amountEur: 310 },
      ],
    ]);
    const gains = (year: number) => {
      const { settledThisYear, settledNextYear } = read(year).summary;
      return [settledThisYear, settledNextYear].map((sales) => sales.map(({ gainEur }) => gainEur));
    };
    expect([2024, 2025, 2026].map(gains)).toEqual([
      [[], [30]],
      [[30], [400, -90]],
      [[400, -90], []],
    ]);
  });

  it("are named in the exported files", () => {
    const { csv } = taxSummaryDetailCsv(entries, accounts, { year: 2026 });
    expect(csv).toContain("TTE.PA (31/12/2025 : -90,00 €)");
    expect(csv).toContain("3VG 2026 selon ces dates : 310,00 €");
  });
});

const boxesOf = (summary: TaxSummary) =>
  Object.fromEntries(taxBoxes(summary).map(({ code, amountEur }) => [code, amountEur]));

describe("a household's return of 2025", () => {
  const holders = ["moi", "b"].map((id) => ({ id, nom: id, createdAt: "" }));
  const household = [
    account("a-cto", "cto"),
    account("a-pea", "pea"),
    account("a-av", "av", { label: "Contrat" }),
    account("b-cto", "cto", { ownerId: "b" }),
  ];
  const apple = { accountId: "a-cto", ticker: "AAPL", deviseInstrument: "USD" };
  const total = { accountId: "b-cto", ticker: "TTE.PA", isin: "FR0000120271" };
  const entries: Transaction[] = [
    // 10 × $150 × 0.90 and a fee of 5 make 1,355 €; after the split 40 shares at 33.875 €.
    buy(10, 1355, { ...apple, date: "2023-03-01", priceLocal: 150, fxRate: 0.9, feeEur: 5 }),
    split(1, 4, { accountId: "a-cto", ticker: "AAPL", date: "2024-06-10" }),
    // 20 × $50 × 0.95 less a fee of 5: 945 − 20 × 33.875 = +267.50.
    sell(20, 945, { ...apple, date: "2025-02-03", priceLocal: 50, fxRate: 0.95, feeEur: 5 }),
    // $100 × 0.92 = 92 €, of which America keeps 15 %: 13.80, all credited.
    dividend(78.2, { ...apple, date: "2025-05-15", fxRate: 0.92, withholdingTaxEur: 13.8 }),
    // 200 €, of which 30 were kept: the treaty with Hong Kong credits 10 %, which is 20.
    dividend(170, {
      accountId: "a-cto",
      ticker: "0700.HK",
      isin: "KYG875721634",
      date: "2025-06-02",
      withholdingTaxEur: 30,
    }),
    // 900 − 1,000 = −100.
    buy(20, 1000, { ...total, date: "2022-01-10" }),
    sell(20, 900, { ...total, date: "2025-09-01" }),
    // 85 €, less levies of 14.62 and an advance of 10.88.
    dividend(59.5, {
      ...total,
      date: "2025-07-01",
      socialTaxEur: 14.62,
      advancedIncomeTaxEur: 10.88,
    }),
    // 85 € again, of which a foreign broker kept 12.75: no credit for a French company. Its ISIN
    // stands in the other entries.
    dividend(72.25, { accountId: "b-cto", date: "2025-10-01", withholdingTaxEur: 12.75 }),
    // Nothing of this is declared here.
    buy(1, 10, { accountId: "a-pea", date: "2025-01-02" }),
    sell(1, 500, { accountId: "a-pea", date: "2025-03-02" }),
    cash("CASH_WITHDRAWAL", -3000, { accountId: "a-av", date: "2025-11-03" }),
  ];

  it("has every box right", () => {
    const summary = taxSummary(entries, household, { year: 2025, titulaires: holders });
    expect(boxesOf(summary)).toEqual({
      "3VG": expect.closeTo(167.5), // 267.50 − 100
      "2DC": expect.closeTo(462), // 92 + 200 + 85 + 85
      "2BH": expect.closeTo(85),
      "2AB": expect.closeTo(33.8), // 13.80 + 20
      "2CK": expect.closeTo(10.88),
      "2CA": null,
      "2CG": null,
    });
    expect(summary.taxedWithdrawals.map(({ label }) => label)).toEqual(["Contrat"]);
    expect(summary.entriesWithoutRate).toEqual([]);
  });

  it("has those of one holder alone", () => {
    const ofB = taxSummary(entries, household, { year: 2025, titulaires: holders, ownerId: "b" });
    expect(boxesOf(ofB)).toEqual({
      "3VH": expect.closeTo(100),
      "2DC": expect.closeTo(170),
      "2BH": expect.closeTo(85),
      "2AB": null,
      "2CK": expect.closeTo(10.88),
      "2CA": null,
      "2CG": null,
    });
    expect(ofB.taxedWithdrawals).toEqual([]);
  });
});

it.each([
  ["nobody says which it is", {}, 0, ["coinOrFund"], []],
  ["it is the coin", { BTC: "BTC-USD" }, 0, [], ["BTC"]],
  ["it is a fund of that name", { BTC: "BTC" }, 50, [], []],
])("of a bare BTC: %s", (_name, marketSymbols, gainEur, asked, left) => {
  const bitcoin = { ticker: "BTC" };
  const entries = [
    buy(1, 100, { ...on("2025-02-01"), ...bitcoin }),
    sell(1, 150, { ...on("2025-03-01"), ...bitcoin }),
  ];
  const summary = taxSummary(entries, accounts, { year: 2025, marketSymbols });
  expect(summary.totalRealizedGainEur).toBe(gainEur);
  expect(summary.questions.map(({ kind }) => kind)).toEqual(asked);
  expect(summary.cryptoLeftOut).toEqual(left);
});

it("leaves crypto-assets to their own form, wherever they are held, and names them", () => {
  const held = [account("cto", "cto"), account("wallet", "crypto"), account("av", "av")];
  const trades = (accountId: string, security: Partial<TradeEntry>, year = 2024) => [
    buy(1, 100, { accountId, ...security, date: "2023-01-01" }),
    sell(1, 300, { accountId, ...security, date: `${year}-05-01` }),
  ];
  const entries = [
    ...trades("cto", { ticker: "BTC-USD", instrumentName: "Bitcoin" }),
    ...trades("cto", { ticker: "XF000ETH0019", isin: "XF000ETH0019", instrumentName: "Ethereum" }),
    ...trades("gone", { ticker: "SOL", instrumentName: "Solana" }),
    ...trades("cto", { ticker: "manual:1", instrumentName: "Jeton" }),
    ...trades("wallet", { ticker: "NEW", instrumentName: "Nouveau" }),
    ...trades("cto", { ticker: "ADA-USD", instrumentName: "Cardano" }, 2025),
    // Securities, whatever their names say.
    ...trades("cto", { ticker: "BRK-B", deviseInstrument: "USD", fxRate: 0.9 }),
    ...trades("cto", { ticker: "BTC", isin: "US3896381072", instrumentName: "Bitcoin" }),
    dividend(5, { accountId: "cto", ticker: "ETH-EUR", date: "2024-06-01" }),
    ...trades("av", { ticker: "DOT-USD" }), // the insurer's
  ];
  const securities = [{ ticker: "manual:1", type: "CRYPTO" as const }];
  const summary = taxSummary(entries, held, { year: 2024, securities });
  expect(summary.sales.map(({ ticker }) => ticker)).toEqual(["BRK-B", "BTC"]);
  expect(boxesOf(summary)).toMatchObject({ "3VG": 400, "2DC": 0 });
  const names = ["Bitcoin", "Ethereum", "Solana", "Jeton", "Nouveau", "ETH-EUR"];
  expect(summary.cryptoLeftOut).toEqual(names);
  expect(taxSummary(entries, held, { year: 2025 }).cryptoLeftOut).toEqual(["Cardano"]);
  const { csv } = taxSummaryDetailCsv(entries, held, { year: 2025 });
  expect(csv).toContain("crypto-actifs de 2025 : Cardano.");
});

it("names the securities accounts whose interest no box counts", () => {
  const held = [account("cto", "cto"), account("pea", "pea"), account("margin", "cto")];
  const interest = (accountId: string, amountEur: number, year = 2024) =>
    cash("INTEREST", amountEur, { accountId, date: `${year}-06-30` });
  const entries = [
    interest("cto", 3.72),
    interest("cto", 4.1),
    interest("pea", 5),
    interest("margin", -8), // charged
    interest("margin", 2, 2025),
  ];
  expect(taxSummary(entries, held, { year: 2024 }).interestLeftOut).toEqual(["cto"]);
  expect(taxSummary(entries, held, { year: 2025 }).interestLeftOut).toEqual(["margin"]);
});

it("takes a sale at its cost for a gain of nothing", () => {
  // In binary three quarters of 0.92 are a little more than 0.69.
  const entries = [buy(4, 0.92, on("2023-01-01")), sell(3, 0.69, on("2024-01-01"))];
  const summary = taxSummary(entries, accounts, { year: 2024 });
  expect(taxBoxes(summary)[0]).toEqual({ code: "3VG", amountEur: 0 });
  expect(formatFrAmount(summary.totalRealizedGainEur)).toBe("0,00");
});

it("adds up its lines as they are written", () => {
  const entries = [
    buy(3, 100, on("2023-01-01")), // 33.333… each
    ...[1, 2, 3].flatMap((month) => [
      sell(1, 40.004, on(`2024-0${month}-01`)),
      dividend(1.004, { ...on(`2024-0${month}-02`), withholdingTaxEur: 0.104 }),
    ]),
  ];
  expect(taxSummary(entries, accounts, { year: 2024 })).toMatchObject({
    totalProceedsEur: 120,
    totalCostBasisEur: 99.99,
    totalRealizedGainEur: 20.01,
    totalDividendsGrossEur: 3.3,
    totalDividendsNetEur: 3,
  });
});

it("names securities as the screens do, in every row and warning", () => {
  const [sap, fund, bond] = ["DE0007164600", "manual:1", "FR0000000000"];
  const entries = [
    sell(1, 40, { ...on("2024-01-01"), ticker: sap }),
    sell(1, 40, { ...on("2024-01-01"), ticker: fund }),
    sell(1, 40, { ...on("2024-01-01"), ticker: bond, instrumentName: "Obligation 2030" }),
    dividend(1, { ...on("2024-01-01"), ticker: sap }),
  ];
  const { csv } = taxSummaryDetailCsv(entries, accounts, {
    year: 2024,
    securities: [{ ticker: fund, nom: "Fonds du foyer", devise: "EUR" }],
    marketSymbols: { [sap]: "SAP.DE" },
  });
  for (const name of ["SAP.DE", "Fonds du foyer", "Obligation 2030"]) expect(csv).toContain(name);
  for (const code of [sap, fund, bond]) expect(csv).not.toContain(code);
});

it("asks for the insurer's form after a withdrawal that is taxed", () => {
  const envelopes = [
    account("av", "av"),
    account("per", "per"),
    account("old", "pea", { createdAt: "2019-05-01" }),
    account("young", "pea-pme", { createdAt: "2020-05-01" }),
    account("undated", "pea", { createdAt: "2026-02-03T09:12:31.004Z" }),
    account("cto", "cto"),
  ];
  const withdrawals = [
    cash("CASH_WITHDRAWAL", -10, { accountId: "per", date: "2023-12-31" }),
    // What was typed of it entered the journal that year: no money was taken out then.
    cash("CASH_WITHDRAWAL", -10, {
      accountId: "per",
      date: "2024-03-01",
      opening: { day: "2024-03-01" },
    }),
    ...["av", "old", "young", "undated", "cto"].map((accountId) =>
      cash("CASH_WITHDRAWAL", -10, { accountId, date: "2024-06-01" }),
    ),
  ];
  const { taxedWithdrawals } = taxSummary(withdrawals, envelopes, { year: 2024 });
  const named = ["av", "young", "undated (s'il a moins de 5 ans)"];
  expect(taxedWithdrawals.map(({ label }) => label)).toEqual(named);

  const said = [
    { date: "2024-06-01", montant: -500 },
    { date: "2025-06-01", montant: 500 },
  ];
  const fund = { ticker: "manual:1", compteId: "av", said };
  const yearsOfFund = [2023, 2024, 2025].filter(
    (year) => taxSummary([], envelopes, { year, securities: [fund] }).taxedWithdrawals.length > 0,
  );
  expect(yearsOfFund, "money taken out of a fund").toEqual([2024]);
});

it("fills the boxes from dividends and the taxes withheld on them, less what was reversed", () => {
  const french = { socialTaxEur: 17.2, advancedIncomeTaxEur: 12.8, ...on("2024-05-01") };
  const entries = [
    dividend(70, french),
    dividend(70, { ticker: "AAPL", withholdingTaxEur: 30, ...on("2024-06-01") }),
    ...[1, -1].flatMap((sign) => [
      dividend(sign * 80, { withholdingTaxEur: sign * 20, ...on("2024-07-01") }),
      dividend(sign * 90, { socialTaxEur: sign * 10, ...on("2024-07-01") }),
    ]),
    buy(1, 350.4, on("2024-01-01")),
    sell(1, 100, on("2024-02-01")),
  ];
  expect(boxesOf(taxSummary(entries, accounts, { year: 2024 }))).toEqual({
    "3VH": expect.closeTo(250.4),
    "2DC": 200,
    "2BH": 100,
    "2AB": 15,
    "2CK": 12.8,
    "2CA": null,
    "2CG": null,
  });
});

test.each([
  ["tr:dividend:cto:1", "Trade Republic"],
  ["generic:dividend:cto:1", "votre courtier"],
  ["manual:dividend:1", "votre courtier"],
])("the files say who has held back the levies of %s: %s", (id, broker) => {
  const levied = dividend(70, { id, ...on("2024-05-01"), socialTaxEur: 17.2 });
  const { csv } = taxSummaryDetailCsv([levied], accounts, { year: 2024 });
  expect(csv).toContain(`PS retenus par ${broker})`);
  expect(csv).not.toContain("Saxo");
});

test("an expected gap is named only where something is estimated", () => {
  const sold = sell(1, 30, on("2024-02-01"));
  const csvOf = (...entries: Transaction[]) =>
    taxSummaryDetailCsv(entries, accounts, { year: 2024 }).csv;
  expect(csvOf(buy(1, 10, on("2023-01-01")), sold)).not.toContain("5 à 15 %");
  expect(csvOf(sold)).toContain("5 à 15 %");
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

  it("carries the warnings that the dialog shows", () => {
    const dollars = { deviseInstrument: "USD", ticker: "AAPL" };
    const opening = { day: "2023-01-02", isRateOfDay: true };
    const doubtful = [
      buy(1, 10, { ...dollars, ...on("2023-01-01") }),
      buy(1, 10, { deviseInstrument: "USD", ticker: "MSFT", ...on("2023-01-01") }), // never sold
      buy(9, 90, { ...dollars, ...on("2023-01-02"), fxRate: 0.9, opening }),
      split(undefined, undefined, { ticker: "AAPL", ...on("2023-06-01") }),
      sell(1, 20, { ...dollars, ...on("2024-01-01"), fxRate: 0.9 }),
      dividend(5, { deviseInstrument: "CHF", ticker: "NESN.SW", ...on("2024-04-01") }),
      cash("CASH_WITHDRAWAL", -10, { accountId: "av", date: "2024-06-01" }),
    ];
    const written = taxSummaryDetailCsv(doubtful, accounts, { year: 2024 }).csv;
    expect(written).toContain("# Tickers concernés : AAPL (split du 01/06/2023, 1 vente(s) après)");
    expect(written).toContain("Tickers : AAPL (1 titre(s) en trop, 01/01/2024)");
    expect(written).toContain("AAPL (USD, 01/01/2023), NESN.SW (CHF, 01/04/2024)\n");
    expect(written).toContain("AAPL (USD, 02/01/2023)\n");
    expect(written).toContain("retrait(s) de 2024 sur : av.");
  });
});
