/*
 * Imports realistic Saxo exports into the transaction store and compares what the account then
 * shows: shares with their cost, cash, and the boxes of the tax return. The plain file and the
 * detailed workbook have their own sets of rows, written from oldest to newest for reading and
 * reversed before the import, as the broker lists the newest first. Exchange rates and splits are
 * mocked, so that the figures depend on nothing outside the tests. Imports within one test add up
 * in the same store, which is how repeated and overlapping files are tested.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { transactionStore } from "../../../../core/journal/transactionStore";
import { currentHoldings } from "../../../../testing/holdings";
import {
  figuresOf,
  importFileText,
  importWholeFile,
  startWithAccount,
} from "../../../../testing/importedFiles";
import { workbookFile } from "../../../../testing/workbook";
import { taxSummary } from "../../../taxSummary/taxSummary";

/* A dollar is worth half a euro on every day, and one company has split its shares. */
vi.mock("../../../../core/market/rateOfDay", () => ({ fetchRateOfDay: async () => 0.5 }));
// The rest of the module stays real; just the lookup of splits is replaced. EXM gets a split of 2
// for 1 on 10 March 2026, the day on which the files book it, and other tickers get none.
vi.mock(import("../../../../core/market/marketData"), async (importOriginal) => {
  const split = { date: "2026-03-10", numerator: 2, denominator: 1, direction: "forward" as const };
  return {
    ...(await importOriginal()),
    fetchSplits: async (ticker) => ({ ticker, splits: ticker === "EXM" ? [split] : [] }),
  };
});

const ACCOUNT = "cto-default";

// Several tests import the same rows into this account, so each has to begin from the starting
// state and not from what the test before it left.
beforeEach(() => startWithAccount(ACCOUNT));

/**
 * A function, as the store has to be read after the import and not when the test is declared.
 */
const journal = () => [...transactionStore.getState().transactions.values()];

describe("the plain file", () => {
  const HEADER =
    "ID client,Date d'opération,Date de valeur,Type,Instrument,Code ISIN de l'instrument,Devise de l'instrument,Description de la place boursière,Symbole,Événement,Montant comptabilisé,Ordre ID,Taux de change,From Derivative,Underlying asset type";
  const EXM = "Exemple Corp,US0000000001,USD,NASDAQ,EXM:xnas";
  const VEN = "Venue Inc,US0000000002,USD,NASDAQ,VEN:xnas";
  const AUT = "Autre SA,FR0000000003,EUR,Euronext Paris,AUT:xpar";
  // Among the rows are pairs that must cancel out: the dividend of 8 and its reversal, and the
  // purchase of AUT with its correction, after which AUT is no longer held. The bond is priced in
  // percent, so 5,000 at 98 costs 4,900 and, with 5 more, 4,905.
  const ROWS = `12,02/01/2026,02/01/2026,Transfert d'espèces,,,,,,Dépôt,8000,,1,,
12,05/01/2026,07/01/2026,Opération,${EXM},Acheter 10 @ 100.00 USD,-905,71,0.9,Non,Stock
12,06/01/2026,06/01/2026,Opération,${VEN},Transfert entrant 20 @ 30.00 USD,0,,1,Non,Stock
12,02/03/2026,02/03/2026,Opération sur titres,${EXM},Dividende en espèces,8,,0.9,Non,Stock
12,05/03/2026,02/03/2026,Opération sur titres,${EXM},Dividende en espèces - Contre-passation,-8,,0.9,Non,Stock
12,05/03/2026,02/03/2026,Opération sur titres,${EXM},Dividende en espèces,7.5,,0.9,Non,Stock
12,10/03/2026,10/03/2026,Opération sur titres,${EXM},Division d'actions,0,,0.9,Non,Stock
12,01/04/2026,03/04/2026,Opération,${EXM},Vendre -5 @ 60.00 USD,268,72,0.9,Non,Stock
12,02/04/2026,04/04/2026,Opération,Exemple 3% 2030,FR0000000009,EUR,Euronext Paris,,Acheter 5000 @ 98.00 EUR,-4905,73,1,Non,Bond
12,03/04/2026,03/04/2026,Opération sur titres,${EXM},Réinvestissement de dividendes,3,,0.9,Non,Stock
12,04/04/2026,04/04/2026,Montant de liquidités,,,,,,Frais de garde,-6,,1,,
12,05/05/2026,07/05/2026,Opération,${AUT},Acheter 4 @ 25.00 EUR,-100,75,1,Non,Stock
12,06/05/2026,07/05/2026,Correction de l'opération,${AUT},Cancel -4 @ 25.00 EUR,100,75,1,Non,Stock
12,07/05/2026,07/05/2026,Opération sur titres,Exemple Rights,US0000000004,USD,NASDAQ,EXMR:xnas,Exchange,2.4,,0.9,Non,Rights
12,08/05/2026,08/05/2026,Opération,${VEN},Transfert sortant -10 @ 30.00 USD,0,,1,Non,Stock`;

  // EXM goes from 10 shares to 20 by the split, so the 5 sold take 905 × 5 / 20 = 226.25 of the
  // cost with them. Half of the 20 VEN shares left again, and as they came by transfer without an
  // amount, the cost of the other 10 is unknown. The 2.40 from the rights is missing from the
  // cash, since that row is asked about and not booked.
  const SHOWN = {
    // 20 shares for 905, of which 5 are sold.
    shares: { EXM: [15, 678.75], VEN: [10, "unknown"], FR0000000009: [5000, 4905] },
    // 8,000 - 905 + 7.50 + 268 - 4,905 + 3 - 6
    cashEur: 2462.5,
    // 268 - 226.25, and 7.50 + 3.
    boxes: { "3VG": 41.75, "2DC": 10.5 },
    doubts: [],
  };

  // Turns the rows around but keeps the header on top. If the importer took them in the order of
  // the file, the sale of EXM would come before its purchase.
  const newestFirst = (header: string, rows: string) =>
    [header, ...rows.split("\n").toReversed()].join("\n");

  test("shows what the account held and earned, and asks about what nobody knows", async () => {
    const { warnings, errors } = await importFileText(newestFirst(HEADER, ROWS), ACCOUNT);
    expect(errors).toEqual([]);
    expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
    // The exchange of rights is the one row that raises a question about an instrument; the
    // transfers of VEN don't, even though their cost is unknown.
    expect(warnings.flatMap(({ about }) => about?.instrumentName ?? [])).toEqual([
      "Exemple Rights",
    ]);
    // The four are 8, its reversal of -8, 7.50 and the reinvested 3. The plain file has no column
    // for tax, so each is marked as lacking the amount, which the detailed workbook can supply.
    const dividends = journal().filter(({ type }) => type === "DIVIDEND");
    expect(dividends).toHaveLength(4);
    for (const dividend of dividends) expect(dividend).toHaveProperty("untoldTax", "amount");
  });

  // The order counts, because the pairs are replaced one after another: "Opération sur titres" has
  // to come before "Opération", and the reversal before the plain "Dividende en espèces", or the
  // shorter phrase would spoil the longer one.
  const ENGLISH = new Map([
    ["Transfert d'espèces", "Cash Transfer"],
    ["Opération sur titres", "Corporate action"],
    ["Correction de l'opération", "Trade correction"],
    ["Montant de liquidités", "Cash Amount"],
    ["Opération", "Trade"],
    ["Transfert entrant", "Transfer in"],
    ["Transfert sortant", "Transfer out"],
    ["Acheter", "Buy"],
    ["Vendre", "Sell"],
    ["Dépôt", "Deposit"],
    ["Dividende en espèces - Contre-passation", "Cash dividend - Reversal"],
    ["Dividende en espèces", "Cash dividend"],
    ["Réinvestissement de dividendes", "Dividend reinvestment"],
    ["Division d'actions", "Stock split"],
    ["Frais de garde", "Custody fee"],
  ]);

  // The column of the booked amount is known by two English names, and both must give the figures
  // of the French file.
  test.each(["Amount", "Booked Amount"])("is the same in English, with its %s", async (amount) => {
    const header = `Client ID,Trade Date,Value Date,Type,Instrument,Instrument ISIN,Instrument currency,Exchange Description,Instrument Symbol,Event,${amount},Order ID,Conversion Rate,From Derivative,Underlying asset type`;
    const rows = [...ENGLISH].reduce((text, words) => text.replaceAll(...words), ROWS);
    // English groups thousands with a comma, which is also the separator of this file, so the cell
    // needs quotes; "$&" puts the matched text back between them.
    const grouped = rows.replace("5000 @", "5,000 @").replace(/Buy 5,000 @ 98.00 EUR/, '"$&"');
    const { errors } = await importFileText(newestFirst(header, grouped), ACCOUNT);
    expect(errors).toEqual([]);
    expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
  });
});

describe("the detailed file", () => {
  // Unlike in the plain file, "Type" is here the kind of instrument, and the last columns hold the
  // keys to the other two sheets: the operation, the booking and the corporate action.
  const COLUMNS =
    "ID client;Compte ID;Currency;Date d'opération;Date de valeur;Type de transaction;Type;Instrument;Code ISIN de l'instrument;Devise de l'instrument;Symbole;Événement;Montant comptabilisé;Quantité;Taux de change;ID d'opération;Bk Record Id;Coût total;Numéro d'identification de l'OST";
  const EXM = "Stock;Exemple Corp;US0000000001;USD;EXM:xnas";
  const OLD = "Stock;Ancienne SA;FR0000000002;EUR;OLD:xpar";
  const PRI = "Stock;Prise SA;FR0000000004;EUR;PRI:xpar";
  const GRA = "Stock;Gratuite SA;FR0000000005;EUR;GRA:xpar";
  // The first three cells of each row: client, account and the currency of the account.
  const EUR = "12;12EUR;EUR";
  // The rows of corporate actions don't say how many shares moved; their last cell leads to the
  // operations that do. The merger of PRI is paid in two parts, 100 and then 20 seven weeks later,
  // under one number, so its shares must leave once while both payments count.
  const TRANSACTIONS = `${EUR};2026-01-02;2026-01-02;Transfert d'espèces;;;;;;Dépôt;3000;3000;1;;;;
${EUR};2026-01-05;2026-01-07;Opération;${EXM};Acheter 2 @ 500.00 USD;-902;-902;0.9;801;B1;-2;
${EUR};2026-01-06;2026-01-08;Opération;${OLD};Acheter 10 @ 20.00 EUR;-200;-200;1;802;B2;;
${EUR};2026-01-07;2026-01-09;Opération;${PRI};Acheter 4 @ 20.00 EUR;-80;-80;1;803;B3;;
${EUR};2026-01-08;2026-01-10;Opération;${GRA};Acheter 10 @ 9.00 EUR;-90;-90;1;804;B4;;
${EUR};2026-03-02;2026-03-02;Opération sur titres;${EXM};Dividende en espèces;8.5;8.5;0.9;;B5;;899
${EUR};2026-03-10;2026-03-10;Opération sur titres;${EXM};Division d'actions;0;0;0.9;;;;900
${EUR};2026-04-01;2026-04-01;Opération sur titres;${OLD};Fusion;0;0;1;;;;901
${EUR};2026-04-02;2026-04-02;Opération sur titres;${PRI};Fusion;100;100;1;;B6;;902
${EUR};2026-05-20;2026-05-20;Opération sur titres;${PRI};Fusion;20;20;1;;B7;;902
${EUR};2026-04-04;2026-04-04;Opération sur titres;${GRA};Émission d'actions gratuites;0;0;1;;;;903`;
  // Action 900 moves 4 and -2, so EXM goes from 2 shares to 4. Action 901 takes 10 OLD and brings
  // 5 NEW, which inherit the cost of 200. Action 902 takes the 4 PRI, and 903 brings one free GRA,
  // making 11 for the same 90.
  const OPERATIONS = `ID d'opération;Ordre ID;Instrument;Code ISIN de l'instrument;Devise de l'instrument;Symbole;Traded Quantity;Numéro d'identification de l'OST
801;71;Exemple Corp;US0000000001;USD;EXM:xnas;2;
811;;Exemple Corp;US0000000001;USD;EXM:xnas;4;900
812;;Exemple Corp;US0000000001;USD;EXM:xnas;-2;900
813;;Ancienne SA;FR0000000002;EUR;OLD:xpar;-10;901
814;;Nouvelle SA;FR0000000003;EUR;NEW:xpar;5;901
815;;Prise SA;FR0000000004;EUR;PRI:xpar;-4;902
816;;Gratuite SA;FR0000000005;EUR;GRA:xpar;1;903`;
  // The gross dividend of 10 less the tax of 1.50 is the 8.50 that the transaction books.
  const BOOKINGS = `Bk Record Id;Amount Type;Montant comptabilisé;Dividende par action
B5;Opérations sur titres - Dividendes en espèces;10;5
B5;Opérations sur titres - Retenue à la source;-1.5;`;

  // A test may pass fewer rows or other operations; the bookings stay the same.
  const detailed = (rows = TRANSACTIONS, operations = OPERATIONS) =>
    workbookFile({
      Transactions: [COLUMNS, ...rows.split("\n").toReversed()].join("\n"),
      Opérations: operations,
      Bookings: BOOKINGS,
    });

  /** The same rows, without what only the detailed file tells. */
  const plain = () => {
    // Skips the account, its currency and the kind of instrument. Of the remaining cells it keeps
    // the first six, from the instrument to the amount, passes over the quantity and takes the
    // exchange rate at index 7; the cost and the keys are dropped.
    const left = (line: string) => {
      const [client, , , day, valueDay, type, , ...cells] = line.split(";");
      return [client, day, valueDay, type, ...cells.slice(0, 6), cells[7]].join(";");
    };
    const header =
      "ID client;Date d'opération;Date de valeur;Type;Instrument;Code ISIN de l'instrument;Devise de l'instrument;Symbole;Événement;Montant comptabilisé;Taux de change";
    return [header, ...TRANSACTIONS.split("\n").map(left).toReversed()].join("\n");
  };

  const SHOWN = {
    shares: { EXM: [4, 902], "NEW.PA": [5, 200], "GRA.PA": [11, 90] },
    // 3,000 - 902 - 200 - 80 - 90 + 8.50 + 120
    cashEur: 1856.5,
    // 120 - 80; 10 before the tax of 1.50.
    boxes: { "3VG": 40, "2DC": 10, "2AB": 1.5 },
    doubts: [],
  };

  test("tells what became of the shares, and the tax on dividends", async () => {
    const { errors } = await importWholeFile(detailed(), ACCOUNT);
    expect(errors).toEqual([]);
    expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
  });

  test("adds to the plain one what that leaves out, and loses nothing to it", async () => {
    const seen: unknown[] = [];
    // The two kinds of file take turns, so that each is imported both before and after the other.
    for (const read of [
      () => importFileText(plain(), ACCOUNT),
      () => importWholeFile(detailed(), ACCOUNT),
      () => importFileText(plain(), ACCOUNT),
      () => importWholeFile(detailed(), ACCOUNT),
    ]) {
      await read();
      seen.push(figuresOf(ACCOUNT, 2026));
    }
    // The first figures are left out, because the plain file alone can't tell where merged shares
    // went or what tax was withheld. From then on nothing may change: a plain file read again must
    // neither count rows twice nor undo the details.
    expect(seen.slice(1)).toEqual([SHOWN, SHOWN, SHOWN]);
  });

  test("counts the shares of a split that the plain one and the market don't know", async () => {
    const [plainHeader, share] = ["ID client;Date d'opération;Type", "Petite SA;FR0000000009"];
    const names = "Instrument;Code ISIN de l'instrument;Symbole;Événement;Montant comptabilisé";
    const rows = [
      `12;2026-05-05;Opération;${share};PET:xpar;Acheter 10 @ 2.00 EUR;-21`,
      `12;2026-06-05;Opération sur titres;${share};PET:xpar;Regroupement d'actions;0`,
    ];
    // The plain row says that shares were regrouped but not at what ratio, and the mocked market
    // has no split for PET either.
    await importFileText([`${plainHeader};${names}`, ...rows].join("\n"), ACCOUNT);
    const number = "Numéro d'identification de l'OST";
    // The number 77 is appended after the last row alone, so it belongs to the regrouping and the
    // purchase has none. Its operations take 10 shares and bring 1, which leaves 1 share with the
    // whole cost of 21.
    const workbook = workbookFile({
      Transactions: `${plainHeader};${names};${number}\n${rows.join("\n")};77`,
      // They name no ISIN.
      Opérations: `ID d'opération;Symbole;Traded Quantity;${number}\n1;PET:xpar;-10;77\n2;PET:xpar;1;77`,
      Bookings: BOOKINGS,
    });
    await importWholeFile(workbook, ACCOUNT);
    expect(figuresOf(ACCOUNT, 2026).shares).toEqual({ "PET.PA": [1, 21] });
  });

  test("tells the tax on a dividend of a month without any operation", async () => {
    // With its header alone the sheet of operations has no rows, yet it still makes the workbook a
    // detailed one, and the tax is found through the bookings.
    const [header = ""] = OPERATIONS.split("\n");
    const ofMarch = TRANSACTIONS.split("\n").filter((row) => row.includes("Dividende"));
    await importWholeFile(detailed(ofMarch.join("\n"), header), ACCOUNT);
    expect(figuresOf(ACCOUNT, 2026).boxes).toEqual({ "2DC": 10, "2AB": 1.5 });
  });
});

const BOUGHT = "Acheter 10 @ 20.00 USD";
// Each case gives a different hint that the amounts are in dollars and not in euros. In the last,
// the file has no column for the account's currency: a share in USD booked at a rate of 1 is the
// one sign.
test.each([
  ["its identifier", "Compte ID;Taux de change", "12USD;1"],
  ["a column of its own", "Currency;Taux de change", "USD;1"],
  ["its identifier, with a rate in euros", "Compte ID;Taux de change", "12USD;0.5"],
  ["a dollar share at a rate of 1", "Taux de change", "1"],
])("an account in dollars is known by %s", async (_name, columns, cells) => {
  const header = `ID client;Date d'opération;Type;Instrument;Code ISIN de l'instrument;Devise de l'instrument;Symbole;Événement;Montant comptabilisé;${columns}`;
  const security = "Exemple Corp;US0000000001;USD;EXM:xnas";
  const rows = [
    `12;05/05/2026;Opération;${security};${BOUGHT};-202;${cells}`,
    `12;06/06/2026;Opération sur titres;${security};Dividende en espèces;5;${cells}`,
  ];
  await importFileText([header, ...rows].join("\n"), ACCOUNT);
  // The mocked rate of 0.5 turns the 202 dollars paid into a cost of 101 euros and the dividend of
  // 5 into 2.50, so the cash is -101 + 2.50.
  expect(figuresOf(ACCOUNT, 2026)).toMatchObject({
    shares: { EXM: [10, 101] },
    cashEur: -98.5,
    boxes: { "2DC": 2.5 },
  });
  // The price stays in dollars, and the rate stored is that of the day, even where the file says
  // 1.
  expect(journal()[0]).toMatchObject({ priceLocal: 20, deviseInstrument: "USD", fxRate: 0.5 });
});

test("the tax summary asks what shares had cost that came at the price of the day", async () => {
  const header =
    "ID client;Date d'opération;Type;Instrument;Code ISIN de l'instrument;Devise de l'instrument;Symbole;Événement;Montant comptabilisé;Taux de change";
  const security = "Venue Inc;US0000000002;USD;VEN:xnas";
  // The shares arrive with an amount of zero and are all sold for 400, so the file gives proceeds
  // but nothing that was paid.
  const rows = [
    `12;06/01/2026;Opération;${security};Transfert entrant 20 @ 30.00 USD;0;1`,
    `12;07/02/2026;Opération;${security};Vendre -20 @ 40.00 USD;400;0.5`,
  ];
  await importFileText([header, ...rows].join("\n"), ACCOUNT);
  // This journal hides the helper of the same name above and is the one that the summary is given.
  const { journal, accounts } = currentHoldings();
  const { salesWithoutCost } = taxSummary(journal, accounts, { year: 2026 });
  expect(salesWithoutCost).toMatchObject([{ ticker: "VEN", quantitySold: 20 }]);
});
