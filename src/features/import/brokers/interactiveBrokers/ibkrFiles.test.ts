/*
 * Imports whole files as text and compares the holdings, cash and tax boxes that come of them with
 * sums worked out by hand. The samples are an activity statement in two halves, a transaction
 * history and a Flex Query, and several tests import them in turn to show that the same event told
 * twice counts once. The expected figures are exact, so a changed sample row usually means a
 * changed sum in SHOWN or in the test that uses it.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { transactionStore } from "../../../../core/journal/transactionStore";
import { sell } from "../../../../testing/entries";
import { figuresOf, importFileText, startWithAccount } from "../../../../testing/importedFiles";

// Vitest lifts this above the imports, so the import code already gets the fixed rate. It holds
// for each currency and day, francs included.
vi.mock("../../../../core/market/rateOfDay", () => ({ fetchRateOfDay: async () => 0.5 }));

/**
 * Also part of the ids that two tests write into the store beforehand.
 */
const ACCOUNT = "cto-default";

/* A dollar is worth half a euro here. Two companies are called SUN: one of Canada, one of France. */
const HEADERS = `Statement,Header,Field Name,Field Value
Statement,Data,Title,Activity Statement
Account Information,Header,Field Name,Field Value
Account Information,Data,Base Currency,EUR
Trades,Header,DataDiscriminator,Asset Category,Currency,Symbol,Date/Time,Quantity,T. Price,C. Price,Proceeds,Comm/Fee,Basis,Realized P/L,MTM P/L,Code
Corporate Actions,Header,Asset Category,Currency,Report Date,Date/Time,Description,Quantity,Proceeds,Value,Realized P/L,Code
Transaction Fees,Header,Asset Category,Currency,Date/Time,Symbol,Description,Quantity,Trade Price,Amount,Code
Deposits & Withdrawals,Header,Currency,Settle Date,Description,Amount
Fees,Header,Subtitle,Currency,Date,Description,Amount
Dividends,Header,Currency,Date,Description,Amount
Withholding Tax,Header,Currency,Date,Description,Amount,Code
Financial Instrument Information,Header,Asset Category,Symbol,Description,Conid,Security ID
Financial Instrument Information,Data,Stocks,SUN,SUNRISE ENERGY INC,1,CA0000000001
Financial Instrument Information,Data,Stocks,SUN,SUNDIAL SE,2,FR0000000001
Financial Instrument Information,Data,Stocks,AAA,AAA INC,3,US0000000001
Financial Instrument Information,Data,Stocks,BBB,BBB INC,4,US0000000002
Financial Instrument Information,Data,Stocks,CCC,CCC INC,5,US0000000004
Financial Instrument Information,Data,Stocks,CCC.OLD,CCC INC,6,US0000000003
Financial Instrument Information,Data,Stocks,DDD,DDD SA,7,FR0000000005
Financial Instrument Information,Data,Stocks,ZZZ,ZZZ SA,8,FR0000000007`;
/**
 * Rows that must leave no trace stand among the others: the total, the closed lot, the forex
 * trade, and the purchase of 5 SUN that its Ca row takes back (-202 and +202). The two taxes stand
 * in the reverse order of their dividends, so only the text of the payment can join them. Together
 * they are 4.50 dollars, or 2.25 euros.
 */
const BEFORE_JUNE = `Deposits & Withdrawals,Data,EUR,2026-01-02,Electronic Fund Transfer,10000
Deposits & Withdrawals,Data,Total,,,10000
Fees,Data,Other Fees,EUR,2026-01-03,Market data,-1
Trades,Data,Order,Stocks,EUR,ZZZ,"2026-01-05, 09:30:00",10,10,10,-100,0,100,0,0,O
Trades,Data,Order,Stocks,EUR,SUN,"2026-02-02, 09:30:00",10,200,200,-2000,-2,2002,0,0,O
Trades,Data,Order,Stocks,USD,SUN,"2026-02-02, 10:30:00",100,40,40,-4000,-2,4002,0,0,O
Trades,Data,Order,Stocks,USD,SUN,"2026-03-02, 10:30:00",-50,48,48,2400,-2,-2001,397,0,C
Trades,Data,ClosedLot,Stocks,USD,SUN,2026-02-02,50,40,,,,2001,397,,ST
Trades,Data,Order,Stocks,USD,SUN,"2026-03-10, 10:30:00",5,40,40,-200,-2,202,0,0,O
Trades,Data,Order,Stocks,USD,SUN,"2026-03-10, 10:30:00",-5,40,40,200,2,-202,0,0,Ca;O
Trades,Data,Order,Stocks,USD,AAA,"2026-02-03, 10:30:00",10,100,100,-1000,-2,1002,0,0,O
Trades,Data,Order,Stocks,USD,BBB,"2026-02-03, 10:30:00",30,10,10,-300,-2,302,0,0,O;P
Trades,Data,Order,Stocks,USD,CCC,"2026-02-03, 10:30:00",100,2,2,-200,-2,202,0,0,O
Trades,Data,Order,Stocks,EUR,DDD,"2026-02-04, 10:30:00",10,50,50,-500,0,500,0,0,O
Trades,Data,Order,Forex,USD,EUR.USD,"2026-02-04, 10:30:00",-100,2,,200,-2,,,0,
Transaction Fees,Data,Stocks,EUR,"2026-02-02, 20:20:00",SUN,French Daily Trade Charge Tax,-,200,-8,
Dividends,Data,USD,2026-05-04,SUN(CA0000000001) Cash Dividend USD 0.40 per Share (Ordinary Dividend),20
Dividends,Data,USD,2026-05-04,SUN(CA0000000001) Cash Dividend USD 0.20 per Share (Bonus Dividend),10
Dividends,Data,USD,2026-05-04,SUN(CA0000000001) Cash Dividend USD 0.10 per Share (Return of Capital),5
Withholding Tax,Data,USD,2026-05-04,SUN(CA0000000001) Cash Dividend USD 0.20 per Share - CA Tax,-1.5,
Withholding Tax,Data,USD,2026-05-04,SUN(CA0000000001) Cash Dividend USD 0.40 per Share - CA Tax,-3,`;
/**
 * Each action tries another path. The merger at 120 is cancelled and told anew at 130, so 1300
 * dollars give 650 euros. The split of BBB is corrected from 60 added shares to 90, which makes 30
 * + 90 = 120. CCC goes from 100 shares to 10 under a new ISIN, DDD becomes EEE and some cash, and
 * the last row is of no known kind.
 */
const FROM_JUNE = `Corporate Actions,Data,Stocks,USD,2026-06-02,"2026-06-01, 20:25:00","AAA(US0000000001) Merged(Acquisition) for USD 120.00 per Share (AAA, AAA INC, US0000000001)",-10,1200,-1190,199,
Corporate Actions,Data,Stocks,USD,2026-06-02,"2026-06-01, 20:25:00","AAA(US0000000001) Merged(Acquisition) for USD 120.00 per Share (AAA, AAA INC, US0000000001)",10,-1200,1190,-199,Ca
Corporate Actions,Data,Stocks,USD,2026-06-02,"2026-06-01, 20:25:00","AAA(US0000000001) Merged(Acquisition) for USD 130.00 per Share (AAA, AAA INC, US0000000001)",-10,1300,-1290,299,
Corporate Actions,Data,Closed Lot:,USD,2026-02-03,,,10,,1002,,ST
Corporate Actions,Data,Stocks,USD,2026-06-03,"2026-06-02, 20:25:00","BBB(US0000000002) Split 3 for 1 (BBB, BBB INC, US0000000002)",60,0,0,0,
Corporate Actions,Data,Stocks,USD,2026-06-04,"2026-06-02, 20:25:00","BBB(US0000000002) Split 3 for 1 (BBB, BBB INC, US0000000002)",-60,0,0,0,Ca
Corporate Actions,Data,Stocks,USD,2026-06-04,"2026-06-02, 20:25:00","BBB(US0000000002) Split 4 for 1 (BBB, BBB INC, US0000000002)",90,0,0,0,
Corporate Actions,Data,Stocks,USD,2026-06-05,"2026-06-04, 20:25:00","CCC(US0000000003) Split 1 for 10 (CCC, CCC INC, US0000000004)",10,0,0,0,
Corporate Actions,Data,Stocks,USD,2026-06-05,"2026-06-04, 20:25:00","CCC(US0000000003) Split 1 for 10 (CCC.OLD, CCC INC, US0000000003)",-100,0,0,0,
Corporate Actions,Data,Stocks,EUR,2026-06-09,"2026-06-08, 20:25:00","DDD(FR0000000005) CASH and STOCK MERGER (Acquisition) FR0000000006 600 FOR 1000 AND EUR 4.00 (DDD, DDD SA, FR0000000005)",-10,40,-640,0,
Corporate Actions,Data,Stocks,EUR,2026-06-09,"2026-06-08, 20:25:00","DDD(FR0000000005) CASH and STOCK MERGER (Acquisition) FR0000000006 600 FOR 1000 AND EUR 4.00 (EEE, EEE SA, FR0000000006)",6,0,600,0,
Corporate Actions,Data,Stocks,USD,2026-06-10,"2026-06-09, 20:25:00","BBB(US0000000002) Spinoff  1 for 5 (SPN, SPIN INC, US0000000008)",24,0,240,0,
Corporate Actions,Data,Stocks,EUR,2026-06-11,"2026-06-10, 20:25:00","SUN(FR0000000001) Stock Dividend 1 for 4 (SUN, SUNDIAL SE, FR0000000001)",2.5,0,500,0,
Corporate Actions,Data,Stocks,USD,2026-06-12,"2026-06-11, 20:25:00","BBB(US0000000002) Something new (BBB, BBB INC, US0000000002)",1,0,0,0,
Trades,Data,Order,Stocks,EUR,ZZZ,"2026-07-01, 09:30:00",-10,15,15,150,0,-100,50,0,C
Trades,Data,Order,Stocks,EUR,ZZZ,"2026-07-01, 15:30:00",10,20,20,-200,0,200,0,0,O`;

/**
 * Shares are pairs of quantity and cost in euros. A split leaves the cost alone: BBB stays at 302
 * / 2 = 151 for 120 shares. In the merger of DDD the cost of 500 is divided by value, 40 of cash
 * against 600 of shares: 500 × 40 / 640 = 31.25 goes with the cash and 468.75 stays. The spun-off
 * SPN has no cost that the rows could tell.
 */
const SHOWN = {
  shares: {
    SUN: [50, 998], // 2001 for 100, half of them sold, and 2.50 of capital paid back
    FR0000000001: [12.5, 2010], // 2002, and 8 of tax
    BBB: [120, 151],
    US0000000004: [10, 101], // CCC, as those before the split were called too
    FR0000000006: [6, 468.75], // of 500 for 6.4, of which 0.4 became money
    SPN: [24, "unknown"],
    FR0000000007: [10, 200],
  },
  // 10,000 - 1 - 100 - 2002 - 8 - 2001 + 1199 - 501 - 151 - 101 - 500 + 15 - 2.25 + 2.50 + 650 + 40 + 150 - 200
  cashEur: 6489.25,
  // (1199 - 1000.50) + (650 - 501) + (40 - 31.25) + (150 - 100)
  boxes: { "3VG": 406.25, "2DC": 15, "2AB": 2.25 },
  doubts: [],
};

// The sums hold only for an account that starts without the entries of the test before.
beforeEach(() => startWithAccount(ACCOUNT));

/**
 * The rows of the samples carry no column names, so the headers have to come first, whichever part
 * is imported.
 */
const importRows = (...rows: string[]) => importFileText([HEADERS, ...rows].join("\n"), ACCOUNT);

// Both halves in one file, the plain case that the next tests vary.
test("a year of an account shows what it held and earned", async () => {
  const { warnings, errors } = await importRows(BEFORE_JUNE, FROM_JUNE);
  expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
  expect(errors).toEqual([]);
  // Of the warnings that name a row, exactly one may remain: toMatchObject also compares the
  // length of a list. It is the "Something new" of BBB, so the cancelled and closed rows raise
  // none.
  expect(warnings.flatMap(({ about }) => about ?? [])).toMatchObject([
    { ticker: "BBB", date: "2026-06-11T20:25:00.000Z" },
  ]);
});

// With the later half first, shares are merged and split before their purchases are known. The
// third round repeats each row and may add nothing.
test("the year may come in two files, the later one first, and once more as a whole", async () => {
  // One after the other, since each import has to find what the earlier ones stored.
  for (const part of [[FROM_JUNE], [BEFORE_JUNE], [BEFORE_JUNE, FROM_JUNE]]) {
    await importRows(...part);
  }
  expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
});

// The stored entry is the dividend of 20 dollars, with an id of another form and no taxRows.
// Counted beside the imported one, it would raise box 2DC from 15 to 25; taken as complete, it
// would leave the tax of 3 dollars out of 2AB.
test("a noted dividend of the first importer, without rows of taxes, takes the tax that a later file tells", async () => {
  const date = "2026-05-04";
  await transactionStore.getState().bulkAdd([
    {
      type: "DIVIDEND",
      id: `ibkr:dividend:${ACCOUNT}:CA0000000001-${date}-9`,
      date,
      accountId: ACCOUNT,
      source: "broker_import",
      ticker: "SUN",
      isin: "CA0000000001",
      deviseInstrument: "USD",
      fxRate: 0.5,
      amountLocal: 20,
      amountEur: 10,
      notes: "Vu",
      userEdited: true,
    },
  ]);
  // The statement brings the same dividend again, this time with its tax.
  await importRows(BEFORE_JUNE, FROM_JUNE);
  expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
});

// Starts with a sale that stands for the Ca row of 10 March, booked on the French SUN although the
// row is in dollars.
test("a purchase that was taken back is no sale any more, of another company of its symbol", async () => {
  const asFirstRead = {
    id: `ibkr:sell:${ACCOUNT}:SUN-2026-03-10-30`,
    accountId: ACCOUNT,
    date: "2026-03-10",
    source: "broker_import",
    ticker: "SUN",
    isin: "FR0000000001",
    deviseInstrument: "USD",
  } as const;
  await transactionStore.getState().bulkAdd([sell(5, 202, asFirstRead)]);
  await importRows(BEFORE_JUNE, FROM_JUNE);
  // Were the sale still there, FR0000000001 would lack 5 of its 12.5 shares.
  expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
});

/**
 * Amounts are in euros here while prices stay in dollars: 10 shares at 100 dollars are -500, and
 * -501 with the commission.
 */
const HISTORY = `Statement,Header,Field Name,Field Value
Statement,Data,Title,Transaction History
Transaction History,Header,Date,Account,Description,Transaction Type,Symbol,Quantity,Price,Price Currency,Gross Amount ,Commission,Net Amount
Transaction History,Data,2026-01-02,U***1,Electronic Fund Transfer,Deposit,-,-,-,-,2000,-,2000
Transaction History,Data,2026-02-03,U***1,AAA INC,Buy,AAA,10,100,USD,-500,-1,-501
Transaction History,Data,2026-03-03,U***1,AAA INC,Sell,AAA,-4,120,USD,240,-1,239
Transaction History,Data,2026-03-04,U***1,Net Amount in Base from Forex Trade,Forex Trade Component,EUR.USD,-100,2,USD,0.2,-,0.2
Transaction History,Data,2026-04-03,U***1,AAA(US0000000001) Cash Dividend USD 1.00 per Share (Ordinary Dividend),Dividend,AAA,-,-,-,3,-,3
Transaction History,Data,2026-04-03,U***1,AAA(US0000000001) Cash Dividend USD 1.00 per Share - US Tax,Foreign Tax Withholding,AAA,-,-,-,-0.45,-,-0.45
Transaction History,Data,2026-05-03,U***1,FX Translations P&L,Adjustment,-,-,-,-,0.1,-,0.1`;
/**
 * The same trades and payments in dollars, in two tables with a header each. At the rate of 0.5
 * the dividend of 6 and the tax of -0.9 equal the 3 and -0.45 of the history. The sale without an
 * ISIN is the forex trade.
 */
const FLEX = `Buy/Sell,TradeDate,ISIN,Quantity,TradePrice,TradeMoney,CurrencyPrimary,IBCommission,IBCommissionCurrency
BUY,20260203,US0000000001,10,100,1000,USD,-2,USD
SELL,20260303,US0000000001,-4,120,-480,USD,-2,USD
SELL,20260304,,-100,2,-200,USD,-2,USD
Type,SettleDate,ISIN,Description,Amount,CurrencyPrimary
Deposits/Withdrawals,20260102,,Electronic Fund Transfer,2000,EUR
Dividends,20260403,US0000000001,AAA(US0000000001) CASH DIVIDEND USD 1.00 PER SHARE (Ordinary Dividend),6,USD
Withholding Tax,20260403,US0000000001,AAA(US0000000001) CASH DIVIDEND USD 1.00 PER SHARE - US TAX,-0.9,USD`;

// The last case has the Flex Query first, so the history must recognise each trade and payment
// although its keys, currency and capital letters differ.
test.each([
  ["a transaction history", [HISTORY], 1],
  ["a Flex Query", [FLEX], 0],
  ["both, which tell the same", [FLEX, HISTORY], 1],
])("%s shows the same", async (_, files, missedCount) => {
  // Counts the errors and those warnings that are marked as missed, over all files of the case.
  // The forex row of the Flex Query doesn't count, hence its 0.
  let missed = 0;
  for (const file of files) {
    const { warnings, errors } = await importFileText(file, ACCOUNT);
    missed += warnings.filter(({ isMissed }) => isMissed).length + errors.length;
  }
  const { shares, ...figures } = figuresOf(ACCOUNT, 2026);
  // Compared without their names, so it doesn't matter whether a file lists them by symbol or by
  // ISIN. Of 10 shares for 501, 4 are sold, and 501 × 6 / 10 = 300.60 remains.
  expect(Object.values(shares)).toEqual([[6, 300.6]]);
  // 2000 - 501 + 239 + 3 - 0.45, and 239 for what had cost 200.40
  expect(figures).toEqual({
    cashEur: 1740.55,
    boxes: { "3VG": 38.6, "2DC": 3, "2AB": 0.45 },
    doubts: [],
  });
  // Importing both may miss no more than the history alone.
  expect(missed).toBe(missedCount);
});

// The section brings its own header, as HEADERS has none for transfers. Besides the two moves of
// shares it holds a row of cash without a quantity, and a total.
test("shares that go to another broker leave, and those that come are asked for their cost", async () => {
  const { warnings } = await importRows(
    BEFORE_JUNE,
    `Transfers,Header,Asset Category,Currency,Symbol,Date,Type,Direction,Xfer Company,Xfer Account,Qty,Xfer Price,Market Value,Realized P/L,Cash Amount,Code
Transfers,Data,Stocks,USD,AAA,2026-06-10,FOP,Out,--,BANQUE,-4,--,-480,0,0,
Transfers,Data,Stocks,EUR,EEE,2026-06-11,FOP,In,--,BANQUE,7,--,700,0,0,
Transfers,Data,Stocks,EUR,ZZZ,2026-06-12,FOP,In,--,BANQUE,--,--,--,0,50,
Transfers,Data,Total,,,,,,,,,,220,0,50,`,
  );
  const { shares } = figuresOf(ACCOUNT, 2026);
  // Only these two are looked at, since the other holdings of the first half remain as well. AAA
  // cost 1002 / 2 = 501 for 10 shares, and the 4 that leave take their part of it along.
  expect(shares).toMatchObject({ AAA: [6, 300.6], EEE: [7, "unknown"] });
  // The row of ZZZ has 50 in cash but no quantity, and it alone is reported with a date. The total
  // below it raises nothing of the kind.
  expect(warnings.flatMap(({ about }) => about?.date ?? [])).toEqual(["2026-06-12"]);
});

/**
 * Three trades of one share on one day, which only their times put in order, and a purchase in
 * francs. The dividend of 8 dollars from March is taken back in April and paid anew as 6, so a
 * negative dividend has to be matched too.
 */
const DAY_TRADES = `Trades,Data,Order,Stocks,USD,AAA,"2026-02-03, 10:00:00",10,100,100,-1000,-2,1002,0,0,O
Trades,Data,Order,Stocks,USD,AAA,"2026-02-03, 15:00:00",-5,120,120,600,-2,-501,97,0,C
Trades,Data,Order,Stocks,USD,AAA,"2026-02-03, 16:00:00",5,140,140,-700,-2,702,0,0,O
Trades,Data,Order,Stocks,CHF,ZZZ,"2026-02-04, 10:00:00",10,33.33,33.33,-333.3,-5,338.3,0,0,O
Dividends,Data,USD,2026-04-03,AAA(US0000000001) Cash Dividend USD 1.00 per Share (Ordinary Dividend),10
Dividends,Data,USD,2026-03-03,AAA(US0000000001) Cash Dividend USD 0.80 per Share (Ordinary Dividend),8
Dividends,Data,USD,2026-04-20,AAA(US0000000001) Cash Dividend USD 0.80 per Share (Ordinary Dividend),-8
Dividends,Data,USD,2026-04-20,AAA(US0000000001) Cash Dividend USD 0.60 per Share (Ordinary Dividend),6
Withholding Tax,Data,USD,2026-04-03,AAA(US0000000001) Cash Dividend USD 1.00 per Share - US Tax,-1.5,`;
// The broker's own rate is 0.502, and another in March, where the market's was 0.5.
const IN_EUR = `Statement,Header,Field Name,Field Value
Summary,Data,Base Currency,EUR
Transaction History,Header,Date,Account,Description,Transaction Type,Symbol,Quantity,Price,Price Currency,Gross Amount ,Commission,Net Amount
Transaction History,Data,2026-04-20,U***1,AAA(US0000000001) Cash Dividend USD 0.60 per Share (Ordinary Dividend),Dividend,AAA,-,-,-,3.01,-,3.01
Transaction History,Data,2026-04-20,U***1,AAA(US0000000001) Cash Dividend USD 0.80 per Share (Ordinary Dividend),Dividend,AAA,-,-,-,-4.02,-,-4.02
Transaction History,Data,2026-03-03,U***1,AAA(US0000000001) Cash Dividend USD 0.80 per Share (Ordinary Dividend),Dividend,AAA,-,-,-,3.98,-,3.98
Transaction History,Data,2026-04-03,U***1,AAA(US0000000001) Cash Dividend USD 1.00 per Share (Ordinary Dividend),Dividend,AAA,-,-,-,5.02,-,5.02
Transaction History,Data,2026-04-03,U***1,AAA(US0000000001) Cash Dividend USD 1.00 per Share - US Tax,Foreign Tax Withholding,AAA,-,-,-,-0.75,-,-0.75
Transaction History,Data,2026-02-04,U***1,ZZZ SA,Buy,ZZZ,10,33.33,CHF,-167.32,-2.52,-169.84
Transaction History,Data,2026-02-03,U***1,AAA INC,Buy,AAA,5,140,USD,-351.4,-1,-352.4
Transaction History,Data,2026-02-03,U***1,AAA INC,Sell,AAA,-5,120,USD,301.2,-1,300.2
Transaction History,Data,2026-02-03,U***1,AAA INC,Buy,AAA,10,100,USD,-502,-1,-503`;

// The second file lists the same events from the latest to the earliest, in euros at a slightly
// different rate. Neither amounts nor order agree, so they must be recognised by other signs.
test("a history in euros tells nothing anew of what a statement has told in other currencies", async () => {
  await importRows(DAY_TRADES);
  // The euros of the broker take the place of the converted amounts. The statement alone would
  // give (600 - 2) / 2 - 501 / 2 = 48.50 for the sale and 16 / 2 = 8 of dividends, where 48.70 and
  // 7.99 are expected below.
  await importFileText(IN_EUR, ACCOUNT);
  const told = [...transactionStore.getState().transactions.values()];
  // Two of AAA and one of ZZZ. Counted in the store itself, as a doubled purchase need not show in
  // the boxes.
  expect(told.filter(({ type }) => type === "BUY")).toHaveLength(3);
  // Sold before the second purchase, which only the statement's times say: 300.20 - 503 / 2
  expect(figuresOf(ACCOUNT, 2026).boxes).toEqual({ "3VG": 48.7, "2DC": 7.99, "2AB": 0.75 });
});

// The column names in French and in German.
test.each(["Nom du champ,Valeur du champ", "Feldname,Feldwert"])(
  "a statement of the columns %s is refused, and the customer told how to get another",
  async (columns) => {
    // The section names are English even so, which leaves the columns alone to give the language
    // away.
    const text = `Statement,Header,${columns}\nStatement,Data,Title,Relevé`;
    const { errors, transactions } = await importFileText(text, ACCOUNT);
    // Refused as a whole: nothing is stored, and there is one error rather than one for each row.
    expect(transactions).toEqual([]);
    expect(errors).toMatchObject([{ reason: expect.stringContaining("« English »") }]);
  },
);
