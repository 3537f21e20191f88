/*
 * Feeds small exports of many brokers through the registry, as a user's file would go, and
 * compares the entries, errors and warnings. A shared helper writes the lines into a file, lets
 * the registry find the importer and shortens the entries to rows of figures. The amounts in the
 * samples agree with each other, so an expected fee, rate or tax can be recalculated from its row.
 * The last tests use the generic importer and broken input.
 */
import { describe, expect, it, test } from "vitest";
import { readImportFile } from "../files/readImportFile";
import { detectImporter, runImport } from "../registry";

/**
 * Takes one text or several lines; flat() makes a list of both before they are joined.
 */
const read = (lines: string | string[], name = "export.csv") =>
  readImportFile(new File([[lines].flat().join("\n")], name));

/**
 * Runs the import for the account "a". Since no importer is named, each test also checks that its
 * headers are recognised.
 */
async function importLines(...lines: string[]) {
  const file = await read(lines);
  const result = runImport(file, "a");
  const figures = result.transactions.map((entry) => {
    const { type, date, amountEur } = entry as { type: string; date: string; amountEur: number };
    const { ticker, quantity, feeEur } = entry as unknown as Record<string, unknown>;
    // Missing values are dropped, so the tuples vary in length: a dividend has no quantity, and an
    // entry without a fee ends with its amount. A fee of 0 is kept.
    return [type, date.slice(0, 10), ticker, quantity, amountEur, feeEur].filter(
      (value) => value !== undefined,
    );
  });
  return { file, result, figures, ids: result.transactions.map(({ id }) => id) };
}

describe("Trade Republic", () => {
  // Notes and status stand at the end, so the sample rows can leave either empty.
  const header = "Date,Type,ISIN,Name,Shares,Price,Amount,Fee,Tax,Note,Status";

  it("reads trades, dividends, cash and taxes, and tells what it leaves out", async () => {
    const { result, figures } = await importLines(
      header,
      "2024-03-15T10:30,Buy,FR0000120271,TotalEnergies,10,25,,-1,,,Executed",
      "15/03/2024,Dividend,US0378331005,Apple,,,8.5,,-1.5,,",
      "2024-03-16,Dividend,US0378331005,Apple,,,-8.5,,1.5,,",
      "2024-03-17,Interest,,,,,1.25,,,,",
      "2024-03-18,Buy,FR0000120271,TotalEnergies,1,25,,,,,Cancelled",
      "2024-03-19,Saveback,FR0000120271,,,,1,,,,",
      "32/13/2024,Buy,FR0000120271,,1,1,,,,,",
    );
    expect(result.brokerId).toBe("tr");
    // The buy has no amount in the file: 10 at 25 plus the fee of 1 make the 251 that left the
    // account.
    expect(figures).toEqual([
      ["BUY", "2024-03-15", "FR0000120271", 10, -251, 1],
      ["DIVIDEND", "2024-03-15", "US0378331005", 8.5],
      ["DIVIDEND", "2024-03-16", "US0378331005", -8.5],
      ["INTEREST", "2024-03-17", 1.25],
    ]);
    // A time without a zone is taken as UTC, so the result doesn't depend on the machine that runs
    // the test.
    expect(result.transactions[0]?.date).toBe("2024-03-15T10:30:00.000Z");
    expect(result.transactions[1]).toMatchObject({ withholdingTaxEur: 1.5 });
    // A dividend that is taken back turns the sign of its tax as well, so the pair adds up to 0.
    expect(result.transactions[2]).toMatchObject({ withholdingTaxEur: -1.5 });
    // Rows are counted from 0 below the header: 4 is the cancelled buy and 5 the saveback. The
    // unreadable date in row 6 is an error, not a warning.
    expect(result.warnings.map(({ row }) => row)).toEqual([0, 4, 5]);
    expect(result.errors).toMatchObject([{ row: 6, reason: "Date illisible: « 32/13/2024 »" }]);
  });

  it("takes the fee out of the price where the file has the amount alone", async () => {
    const { result } = await importLines(
      "Date;Type;Value;Note;ISIN;Shares;Fees;Taxes",
      "2024-03-15;Buy;-251;;FR0000120271;10;-1;",
    );
    // No price column exists: 251 less the fee of 1, over 10 shares, gives 25.
    expect(result.transactions).toMatchObject([{ amountEur: -251, priceLocal: 25, feeEur: 1 }]);
  });

  it("reads French headers in capitals, which have no accents", async () => {
    const { figures } = await importLines(
      "DATE;TYPE;ISIN;NOM;QUANTITE;PRIX;MONTANT;DEVISE",
      "15/03/2024;ACHAT;FR0000120271;TotalEnergies;3;50;-150;EUR",
    );
    expect(figures).toEqual([["BUY", "2024-03-15", "FR0000120271", 3, -150]]);
  });

  it("takes the day that the app's export names: its clock is another time zone's", async () => {
    // The same instant is used for the time and the transaction id, which keeps the three rows
    // distinct.
    const row = (datetime: string, day: string) =>
      `${datetime},${day},DEFAULT,CASH,DIVIDEND,STOCK,Corp,US0000000001,1,,9,,,EUR,${datetime}`;
    const { result } = await importLines(
      "datetime,date,account_type,category,type,asset_class,name,symbol,shares,price,amount,fee,tax,currency,transaction_id",
      row("2025-12-31T23:30:00.000Z", "2026-01-01"),
      row("2026-01-01T10:00:00.000Z", "2026-01-01"),
      row("2026-01-02T00:30:00.000Z", "2026-01-01"),
    );
    expect(result.errors).toEqual([]);
    // The clock is kept while it falls within the named day, and otherwise moved to that day's
    // nearest edge. 23:30 on 31 December becomes the first moment of 1 January, which also decides
    // the tax year; 00:30 on the 2nd becomes the last moment of the 1st.
    expect(result.transactions.map(({ date }) => date)).toEqual([
      "2026-01-01T00:00:00.000Z",
      "2026-01-01T10:00:00.000Z",
      "2026-01-01T23:59:59.999Z",
    ]);
  });

  it("reads the app's own export: what moved is the amount with its fee and tax", async () => {
    const { figures, result } = await importLines(
      "datetime,date,account_type,category,type,asset_class,name,symbol,shares,price,amount,fee,tax,currency,transaction_id",
      '"2026-03-02T08:00:00.000Z",,"PEA","TRADING","BUY","FUND","Monde","IE0000000002","3.0","50.0","-150.00","-1.00","","EUR","i1"',
      '"2026-03-02T09:00:00.000Z",,"PEA","CASH","DISTRIBUTION","FUND","Monde","IE0000000002","3.0","","0.30","","","EUR","i0"',
      '"2026-03-03T08:00:00.000Z",,"PEA","CORPORATE_ACTION","SPLIT","FUND","Monde","IE0000000002","6.0","","","","","EUR","i2"',
      '"2026-03-05T09:00:00.000Z",,"DEFAULT","CASH","DIVIDEND","STOCK","Corp","US0000000001","10.0","","9.00","","-1.35","EUR","i3"',
      '"2026-03-06T09:00:00.000Z",,"DEFAULT","CASH","CARD_TRANSACTION","","Café","","","","-4.20","","","EUR","i4"',
      '"2026-03-07T09:00:00.000Z",,"DEFAULT","CASH","BENEFITS_SAVEBACK","","","","","","0.50","","","EUR","i5"',
      '"2026-03-08T09:00:00.000Z",,"DEFAULT","CASH","FINAL_MATURITY","BOND","Obligation","FR0000000003","","","100.00","","","EUR","i6"',
      '"2026-03-08T10:00:00.000Z",,"DEFAULT","CORPORATE_ACTION","REDEMPTION","BOND","Obligation","FR0000000003","-100.0","","","","","EUR","i7"',
      '"2026-03-09T10:00:00.000Z",,"DEFAULT","CASH","TAX_OPTIMIZATION","","","","","","","","0.30","EUR","i8"',
      '"2026-03-10T10:00:00.000Z",,"DEFAULT","DELIVERY","MIGRATION","STOCK","Corp","US0000000001","-10.0","","","","","EUR","i9"',
      '"2026-03-11T10:00:00.000Z",,"DEFAULT","CASH","SOMETHING_NEW","","","","","","7.00","","","EUR","i10"',
      '"2026-03-12T10:00:00.000Z",,"DEFAULT","DELIVERY","FREE_RECEIPT","STOCK","Corp","US0000000001","5.0","","","","","EUR","i11"',
    );
    // Fee and tax are added to the amount: -150 - 1 = -151 for the buy and 9 - 1.35 = 7.65 for the
    // dividend. A bond's end comes in two rows, 100 in money and 100 units out, which make one
    // sale. The optimisation row has its 0.30 in the tax column alone.
    expect(figures).toEqual([
      ["BUY", "2026-03-02", "IE0000000002", 3, -151, 1],
      ["DIVIDEND", "2026-03-02", "IE0000000002", 0.3],
      ["SPLIT", "2026-03-03", "IE0000000002"],
      ["DIVIDEND", "2026-03-05", "US0000000001", 7.65],
      ["CASH_WITHDRAWAL", "2026-03-06", -4.2],
      ["CORRECTION", "2026-03-07", 0.5],
      ["SELL", "2026-03-08", "FR0000000003", 100, 100],
      ["CORRECTION", "2026-03-09", 0.3],
      ["BUY", "2026-03-12", "US0000000001", 5, 0],
    ]);
    // Free shares enter with an amount of 0, so they need the mark that their cost isn't known.
    expect(result.transactions[8]).toMatchObject({ isReceived: true, isCostUnknown: true });
    // The tuple above can't show it: a split tells the 6 added shares in a field of its own.
    expect(result.transactions[2]).toMatchObject({ type: "SPLIT", addedShares: 6 });
    expect(result.transactions[3]).toMatchObject({ withholdingTaxEur: 1.35 });
    // The unknown type in row 10 is reported. The migration in row 9 gives neither an entry nor a
    // warning of its own.
    expect(result.warnings.slice(1)).toMatchObject([{ row: 10 }]);
  });

  it("keeps equal savings plans apart, whatever their note, and finds them again", async () => {
    const plan = "2024-03-15,Savings plan,FR0000120271,,1,25,25,,,my plan,";
    const { ids } = await importLines(header, plan, plan);
    // Two equal rows of one file are two purchases and both must stay.
    expect(new Set(ids).size).toBe(2);
    expect(ids[1]).toBe(`${ids[0]}#dup2`);
    // Reading the same file again must give the same ids in the same order, suffix included, so
    // that a repeated import can be recognised.
    expect((await importLines(header, plan, plan)).ids).toEqual(ids);
  });
});

describe("DEGIRO", () => {
  // The headers are in a language of their own and some are empty, so position is what identifies
  // the columns here.
  it("knows its trades by the places of their columns in other languages", async () => {
    const { result, figures } = await importLines(
      "Datum,Tijd,Product,ISIN,Beurs,Uitvoering,Aantal,Koers,,Lokaal,,Waarde,Wisselkoers,AutoFX,Kosten,Totaal,Order",
      '15-03-2024,10:30,APPLE,US0378331005,NDQ,XNAS,-5,"100,00",USD,"500,00",USD,"400,00","1,25","-0,40","-2,00","397,60",id1',
    );
    // The two costs add up to 2.40, and 400 less that is the total of 397.60. The quantity of -5
    // makes it a sale of 5.
    expect(figures).toEqual([["SELL", "2024-03-15", "US0378331005", 5, 397.6, 2.4]]);
    // 1.25 dollars per euro is stored the other way round, as 0.8 euros per dollar. The id is
    // built from the side, the account and the order's own id.
    expect(result.transactions[0]).toMatchObject({ fxRate: 0.8, id: "degiro:sell:a:id1" });
  });

  // In the first case 12.52 looks nearer to 10 × 1.05 = 10.50, but without the fee of 3 it is
  // 9.52, which is 10 / 1.05. In the second 250 pence are 2.50 pounds, and 2.50 / 0.875 gives the
  // 2.86. The third has no amount to compare with, so the rate stands as given and the total is 10
  // × 1.1 = 11.
  it.each([
    // The fee hides which way round the rate is given, until it is taken off.
    ["10,1.05,USD,,-3.00,-12.52", { fxRate: 1 / 1.05, priceLocal: 10, deviseInstrument: "USD" }],
    ["250,87.5,GBX,,,-2.86", { fxRate: 1 / 0.875, priceLocal: 2.5, deviseInstrument: "GBP" }],
    ["10,1.1,USD,,,", { fxRate: 1.1, amountEur: -11 }],
  ])("stores euros per unit: %s", async (cells, expected) => {
    const { result } = await importLines(
      "Date,Product,ISIN,Quantity,Price,Exchange rate,Currency,Value,Costs,Total",
      `15-03-2024,SHELL,GB00BP6MXD84,1,${cells}`,
    );
    for (const [name, value] of Object.entries(expected)) {
      const read = (result.transactions[0] as unknown as Record<string, unknown>)[name];
      // Numbers are compared loosely because a reciprocal such as 1 / 1.05 has no exact binary
      // form; text must match exactly.
      if (typeof value === "number") expect(read).toBeCloseTo(value, 10);
      else expect(read).toBe(value);
    }
  });

  it("reads the account's own movements, and no trade's cash side", async () => {
    const { figures, result } = await importLines(
      "Date,Time,Product,ISIN,Description,FX,Change,Currency,Balance,Order ID",
      "15-03-2024,10:30,VANGUARD,IE00B8GKDB10,Buy 3 High Dividend Yield@50 EUR,,-150,EUR,0,",
      "16-03-2024,10:30,APPLE,US0378331005,Dividend,,10,USD,0,",
      "17-03-2024,10:30,,,Flatex Interest,,-0.12,EUR,0,",
      "17-03-2024,10:30,,,Flatex Interest Income,,0.00,EUR,0,",
      "18-03-2024,10:30,,,Custody fee,,-2.50,EUR,0,",
      "19-03-2024,10:30,,,Deposit,,100,EUR,0,",
      "20-03-2024,10:30,,,Something new,,1,EUR,0,",
    );
    // The buy gives no entry, as this kind of file shows a trade's cash side alone, and neither
    // does the interest of 0.00.
    expect(figures).toEqual([
      ["DIVIDEND", "2024-03-16", "US0378331005", 10],
      ["INTEREST", "2024-03-17", -0.12],
      ["FEE", "2024-03-18", -2.5],
      ["CASH_DEPOSIT", "2024-03-19", 100],
    ]);
    // The dividend's 10 are still dollars: without an exchange row the entry says which currency
    // its amounts are in.
    expect(result.transactions[0]).toMatchObject({ amountsIn: "USD" });
    expect(result.warnings[1]?.reason).toContain("Something new");
  });

  it("finds the older form of the trades by the currency beside each amount", async () => {
    const { figures, result } = await importLines(
      "Date,Heure,Produit,Code ISIN,Place boursière,Lieu d'exécution,Quantité,Cours,,Montant devise locale,,Montant,,Taux de change,Frais de courtage,,Montant négocié,,ID Ordre",
      "12-05-2025,15:40,CORP,US0000000001,NDQ,XNAS,4.000000,50.000000,USD,-200.00,USD,-180.18,EUR,1.110000,-2.00,EUR,-182.18,EUR,1a2b",
      "13-05-2025,09:10,SOCIETE,FR0000000001,EPA,XPAR,-10.000000,20.000000,EUR,200.00,EUR,200.00,EUR,,-3.00,EUR,197.00,EUR,3c4d",
    );
    // Both totals contain the fee: 180.18 + 2 = 182.18 went out and 200 - 3 = 197 came in.
    expect(figures).toEqual([
      ["BUY", "2025-05-12", "US0000000001", 4, -182.18, 2],
      ["SELL", "2025-05-13", "FR0000000001", 10, 197, 3],
    ]);
    // 200 dollars for 180.18 euros is a rate of 1.11 dollars per euro, stored as its reciprocal.
    expect(result.transactions[0]).toMatchObject({ id: "degiro:buy:a:1a2b", fxRate: 1 / 1.11 });
  });

  it("reads the form of before 2021, whose currencies stand before their amounts", async () => {
    const { figures, result } = await importLines(
      "Date,Heure,Produit,Code ISIN,Place boursière,Quantité,,Cours,,Montant devise locale,,Montant,Taux de change,,Frais de courtage,,Montant négocié,ID Ordre",
      '11-05-2020,09:30,SHELL,GB00BP6MXD84,LSE,10,GBX,"1 250,00",GBX,"-12 500,00",EUR,"-140,00","89,2857",EUR,"-4,00",EUR,"-144,00",id1',
      '12-05-2020,00:00,SHELL,GB00BP6MXD84,LSE,-10,GBX,"1 250,00",GBX,"12 500,00",EUR,"140,00","89,2857",,,EUR,"140,00",',
      '12-05-2020,00:00,SHELL,GB00BP6MXD84,LSE,1,GBX,"12 500,00",GBX,"-12 500,00",EUR,"-140,00","89,2857",,,EUR,"-140,00",',
    );
    // The last two rows have no order id and cancel out in money: 10 shares at 1,250 leave and 1
    // at 12,500 arrives. That is an exchange of shares, so no sale may appear.
    expect(figures).toEqual([
      ["BUY", "2020-05-11", "GB00BP6MXD84", 10, -144, 4],
      ["MERGER", "2020-05-12", "GB00BP6MXD84", -10],
      ["MERGER", "2020-05-12", "GB00BP6MXD84", 1],
    ]);
    // The price of 1,250 pence is stored as 12.50 pounds.
    expect(result.transactions[0]).toMatchObject({ priceLocal: 12.5, deviseInstrument: "GBP" });
  });

  it("joins a dividend with its tax and with the exchange that made euros of it", async () => {
    const { figures, result } = await importLines(
      "Date,Heure,Date de,Produit,Code ISIN,Description,FX,Mouvements,,Solde,,ID Ordre",
      '05-06-2026,08:00,04-06-2026,,,Retrait flatex,,EUR,"-50,00",EUR,"256,18",',
      '05-06-2026,08:00,04-06-2026,,,Processed Flatex Withdrawal,,EUR,"50,00",EUR,"306,18",',
      '03-06-2026,07:20,02-06-2026,,,Operation de change - Crédit,,EUR,"6,18",EUR,"306,18",',
      '03-06-2026,07:20,02-06-2026,,,Opération de change - Débit,"1,1003",USD,"-6,80",USD,"0,00",',
      '02-06-2026,07:10,01-06-2026,CORP,US0000000001,Dividende,,USD,"8,00",USD,"6,80",',
      '02-06-2026,07:10,01-06-2026,CORP,US0000000001,Impôts sur dividende,,USD,"-1,20",USD,"-1,20",',
      '01-06-2026,11:00,01-06-2026,,,Dépôt flatex,,EUR,"300,00",EUR,"300,00",',
    );
    // The dividend of 8 less 1.20 tax leaves 6.80 dollars, which the exchange a day later turned
    // into 6.18 euros. This quotient is the rate actually obtained, and the tax is converted with
    // it too.
    const rate = 6.18 / 6.8;
    // The withdrawal stands twice in the file, with opposite signs, and must count once.
    expect(figures).toEqual([
      ["CASH_WITHDRAWAL", "2026-06-05", -50],
      ["DIVIDEND", "2026-06-02", "US0000000001", expect.closeTo(6.18, 9)],
      ["CASH_DEPOSIT", "2026-06-01", 300],
    ]);
    expect(result.transactions[1]).toMatchObject({ fxRate: rate, withholdingTaxEur: 1.2 * rate });
    expect(result.warnings).toHaveLength(1);
  });
});

test("Fortuneo names securities by their cleaned label, and takes no fee for a dividend", async () => {
  const { figures, result } = await importLines(
    "libellé;Opération;Place;Date;Qté;Prix d'éxé;Courtage/Prélèvement;Montant net;Devise",
    "L'Oréal;Achat Comptant;Paris;05/03/2024;2;350,5;1,95;-702,95;EUR",
    "L'Oréal;Coupon;Paris;06/05/2024;;;;13,20;EUR",
    ";FRAIS DIVERS;;07/05/2024;;;;-3;EUR",
    ";VIREMENT ENTRANT;;08/05/2024;;;;1 000,00;EUR",
  );
  // 2 × 350.50 + 1.95 = 702.95. There is no ISIN column, so the label loses its accent and
  // apostrophe to serve as the ticker; both rows must give the same one to belong together.
  expect(figures).toEqual([
    ["BUY", "2024-03-05", "LOREAL", 2, -702.95, 1.95],
    ["DIVIDEND", "2024-05-06", "LOREAL", 13.2],
    ["CASH_DEPOSIT", "2024-05-08", 1000],
  ]);
  // A fee row without a security is reported and leaves no entry among the figures.
  expect(result.warnings[0]?.reason).toContain("FRAIS DIVERS");
});

describe("Bourse Direct", () => {
  it("turns place codes into market tickers, and knows unlisted funds", async () => {
    const { result } = await importLines(
      "Nom;Ticker;Place;Quantité;PRU (EUR)",
      "LVMH;MC;XPAR;3;1 234,50",
      "Air Liquide Prime;AL;XPAR;1;150",
      "NETFLIX;NFLX;XNAS;1;400",
      "SCPI Corum;SCPI00000123;;10;200",
      "Siemens;SIE;XETR;1;0",
    );
    expect(result.kind).toBe("positions_snapshot");
    // XPAR adds .PA, XNAS adds nothing, and AL.PA is replaced by the share that it is quoted as.
    // The fund keeps its code, having no market.
    expect(result.positions).toMatchObject([
      { ticker: "MC.PA", prixRevient: 1234.5, bourse: "EURONEXT", type: "ACTION" },
      { ticker: "AI.PA", isin: "FR0000120073" },
      { ticker: "NFLX", type: "ACTION" },
      { ticker: "SCPI00000123", type: "SCPI" },
    ]);
    // A cost of 0 refuses that line alone; the four above it are still imported.
    expect(result.errors[0]?.reason).toContain("PRU invalide pour SIE");
  });

  it("reads movements, with the fee that the amounts tell", async () => {
    const { figures } = await importLines(
      "Date;Désignation;Titre;ISIN;Quantité;Cours;Débit (€);Crédit (€)",
      "05/03/2024;Achat Comptant;LVMH;FR0000121014;10;20;201,5;",
      "06/03/2024;Coupon;LVMH;FR0000121014;;;;12",
      "06/03/2024;TTF;LVMH;FR0000121014;;;0,6;",
      "07/03/2024;Règlement espèces;;;;;50;",
    );
    // The fee isn't in the file: 201.50 less 10 × 20 gives 1.50. The purchase tax is a correction
    // of the security, and the debit makes the cash row a withdrawal.
    expect(figures).toEqual([
      ["BUY", "2024-03-05", "FR0000121014", 10, -201.5, 1.5],
      ["DIVIDEND", "2024-03-06", "FR0000121014", 12],
      ["CORRECTION", "2024-03-06", "FR0000121014", -0.6],
      ["CASH_WITHDRAWAL", "2024-03-07", -50],
    ]);
  });
});

test("Linxea gives each support its last value", async () => {
  const { result } = await importLines(
    "Nom du support;Catégorie;ISIN;Nbre de parts;Dernière cotation;Somme en Compte;Plus ou Moins Value;N° Contrat;Date",
    "Fonds Actions;Actions;LU0000000018;12,5;100;1250;;C1;05/03/2024",
    "Fonds Euro;Fonds en euros;;;;10 000,00;250;C1;",
    "Vide;Actions;;;;;;C2;",
  );
  // The first support has 12.5 units and no gain, so its last price also serves as its cost. The
  // euro fund has no units: it is stored as 1 unit worth 10,000, whose cost is that less the gain
  // of 250, so 9,750.
  expect(result.positions).toMatchObject([
    { quantite: 12.5, prixRevient: 100, coursManuel: 100, secteur: "fonds_actions" },
    { quantite: 1, prixRevient: 9750, coursManuel: 10_000, type: "OBLIGATION" },
  ]);
  // Without an ISIN a ticker has to be made up, and its prefix marks it as such.
  expect(result.positions?.[1]?.ticker).toMatch(/^manual:/);
  // The empty line of C2 gives no position, yet its contract number is still offered.
  expect(result.summary.accountIdCandidates).toEqual(["C1", "C2"]);
});

test("Trading 212 keeps American symbols and names other shares by their ISIN", async () => {
  const { figures, result } = await importLines(
    "Action,Time,ISIN,Ticker,Name,No. of shares,Price / share,Currency (Price / share),Exchange rate,Total (EUR),Withholding tax,Currency conversion fee (EUR),ID",
    "Market buy,2024-03-05 10:00:00,US0378331005,AAPL,Apple,2,200,USD,1.25,320.5,,0.5,E1",
    "Limit sell,2024-03-06 10:00:00,GB0007980591,BP,BP,10,250,GBX,0.8,31.25,,,E2",
    "Dividend (Dividend),2024-03-07 10:00:00,US0378331005,AAPL,Apple,2,1,USD,,1.4,0.3,,",
    "Card debit,2024-03-08 10:00:00,,,,,,,,5,,,",
  );
  // The buy is 2 × 200 / 1.25 = 320 plus the conversion fee of 0.50. The sale is 10 × 2.50 pounds
  // / 0.8 = 31.25. The card payment has no sign in the file and must still come out negative.
  expect(figures).toEqual([
    ["BUY", "2024-03-05", "AAPL", 2, -320.5, 0.5],
    ["SELL", "2024-03-06", "GB0007980591", 10, 31.25, 0],
    ["DIVIDEND", "2024-03-07", "AAPL", 1.4],
    ["CASH_WITHDRAWAL", "2024-03-08", -5],
  ]);
  // Pence are turned into pounds, so price and currency change together.
  expect(result.transactions[1]).toMatchObject({ priceLocal: 2.5, deviseInstrument: "GBP" });
});

test("Trading 212 has taxes in a currency of their own, pence too, and rows without a security", async () => {
  const { figures, result } = await importLines(
    "Action,Time (UTC),ISIN,Ticker,Name,Notes,ID,No. of shares,Price / share,Currency (Price / share),Exchange rate,Total,Currency (Total),Withholding tax,Currency (Withholding tax)",
    "Dividend (Dividend),2026-04-02 10:00:00+00:00,US0000000001,EXM,Corp,,,100.0,0.170000,USD,Not available,15.30,EUR,3.00,USD",
    "Dividend (Dividend),2026-04-02 10:00:00+00:00,GB0000000001,EXG,Plc,,,100.0,17.0,GBX,Not available,19.55,EUR,200,GBX",
    'Dividend adjustment,2026-04-03 10:00:00+00:00,,,,"Plc - FX conversion",id-3,,,,,0.02,EUR,,',
    "Stock distribution,2026-04-04 10:00:00+00:00,US0000000001,EXM,Corp,,id-4,2,,USD,,,EUR,,",
    "Market buy,2026-04-05 10:00:00+00:00,US0000000001,EXM,Corp,,id-5,2,50,USD,Not available,90.00,EUR,,",
  );
  // The distributed shares cost nothing. closeTo is used since toEqual tells 0 from -0, and the
  // sign doesn't matter here.
  expect(figures).toEqual([
    ["DIVIDEND", "2026-04-02", "EXM", 15.3],
    ["DIVIDEND", "2026-04-02", "GB0000000001", 19.55],
    ["CORRECTION", "2026-04-03", 0.02],
    ["BUY", "2026-04-04", "EXM", 2, expect.closeTo(0), 0],
    ["BUY", "2026-04-05", "EXM", 2, -90, 0],
  ]);
  // Gives false for entries without the field, so the indices stay those of the transactions.
  const taxes = result.transactions.map((entry) => "withholdingTaxEur" in entry && entry);
  // 100 × 0.17 = 17 dollars net came as 15.30 euros, a rate of 0.9. The tax of 3 dollars is thus
  // 2.70 euros, and the gross is 17 + 3 = 20.
  expect(taxes[0]).toMatchObject({ withholdingTaxEur: expect.closeTo(2.7, 9), amountLocal: 20 });
  // The same in pence: 17 pounds net for 19.55 euros is 1.15, so 200 pence of tax are 2.30 euros
  // and the gross is 19 pounds.
  expect(taxes[1]).toMatchObject({ withholdingTaxEur: expect.closeTo(2.3, 9), amountLocal: 19 });
  expect(result.transactions[2]).toMatchObject({ notes: "Plc - FX conversion" });
  // "Not available" is no rate, so it is derived from the amounts: 90 euros for 2 × 50 dollars.
  expect(result.transactions[4]).toMatchObject({ fxRate: 0.9 });
});

test("Swissquote is read in three languages, and by its columns' places in any other", async () => {
  // The same rows go under each header. The amount has an apostrophe between its thousands, and 10
  // × 100.50 + 5 confirms it as 1,010.
  const rows = [
    "05-03-2024 10:00;12345678;Kauf;NESN;Nestlé;CH0038863350;10;100.50;5.00;0;-1'010.00;0;CHF",
    "06-03-2024 10:00;12345679;Depotgebühren;;;;;;;;-20;0;CHF",
  ];
  // The third header means nothing in any language, which leaves the number and order of the
  // columns as the clue.
  const headers = [
    "Datum;Auftrag #;Transaktionen;Symbol;Name;ISIN;Anzahl;Stückpreis;Kosten;Aufgelaufene Zinsen;Nettobetrag;Saldo;Währung",
    "Date;Order #;Transaction;Symbol;Name;ISIN;Quantity;Unit price;Costs;Accrued Interest;Net Amount;Balance;Currency",
    "a;b;c;d;e;f;g;h;i;j;k;l;m",
  ];
  for (const header of headers) {
    expect((await importLines(header, ...rows)).figures).toEqual([
      ["BUY", "2024-03-05", "CH0038863350", 10, -1010, 5],
      ["FEE", "2024-03-06", -20],
    ]);
  }
});

test("Swissquote sends money away as a debit, and charges interest", async () => {
  const { figures, result } = await importLines(
    "Date;Order #;Transaction;Symbol;Name;ISIN;Quantity;Unit price;Costs;Accrued Interest;Net Amount;Balance;Currency",
    "03-02-2026 07:00:10;00000000;Debit;;;;1.0;500.00;2.00;0.00;-502.00;1000.00;CHF",
    "01-01-2026 11:00:00;00000000;Interests;;;;1.0;4.20;0.00;0.00;-4.20;1502.00;CHF",
  );
  // The net amount counts, not the unit price: 500 sent plus 2 in costs make 502.
  expect(figures).toEqual([
    ["CASH_WITHDRAWAL", "2026-02-03", -502],
    ["INTEREST", "2026-01-01", -4.2],
  ]);
  // The figures above are francs and not euros, and this mark is what says so.
  expect(result.transactions).toMatchObject([{ amountsIn: "CHF" }, { amountsIn: "CHF" }]);
});

test("Interactive Brokers joins dividends with their taxes, given back ones included", async () => {
  const { figures, result } = await importLines(
    "Statement,Header,Field Name,Field Value",
    "Account Information,Header,Field Name,Field Value",
    "Account Information,Data,Account,U123",
    "Trades,Header,DataDiscriminator,Asset Category,Currency,Symbol,Date/Time,Quantity,T. Price,Proceeds,Comm/Fee",
    'Trades,Data,Order,Stocks,USD,AAPL,"2024-03-05, 10:00:00",10,15,-150,-1',
    'Trades,Data,Trade,Stocks,USD,AAPL,"2024-03-05, 10:00:00",10,15,-150,-1',
    'Trades,Data,Order,Forex,USD,EUR.USD,"2024-03-05, 10:00:00",10,1,-10,0',
    "Dividends,Header,Currency,Date,Description,Amount",
    'Dividends,Data,USD,2024-04-05,AAPL(US0378331005) Cash Dividend,"1,100"',
    "Dividends,Data,Total,,,1100",
    "Withholding Tax,Header,Currency,Date,Description,Amount",
    "Withholding Tax,Data,USD,2024-04-05,AAPL(US0378331005) Tax,-165",
    "Withholding Tax,Data,USD,2024-04-05,AAPL(US0378331005) Tax,15",
  );
  // The Order and Trade rows describe one purchase and give one entry. The currency exchange and
  // the Total row give none. The dividend is 1,100 - 165 + 15 = 950, where the comma separates
  // thousands.
  expect(figures).toEqual([
    ["BUY", "2024-03-05", "AAPL", 10, -151, 1],
    ["DIVIDEND", "2024-04-05", "AAPL", 950],
  ]);
  // Of the 165 withheld 15 came back, so both tax rows are summed before they are joined to the
  // dividend.
  expect(result.transactions[1]).toMatchObject({ withholdingTaxEur: 150 });
  expect(result.summary.accountIdCandidates).toEqual(["U123"]);
});

test("Interactive Brokers: AI is Air Liquide in euros, and C3.ai in dollars", async () => {
  // The section headers are named because each kind of row is understood by the header of its own
  // section.
  const dividends = "Dividends,Header,Currency,Date,Description,Amount";
  const taxes = "Withholding Tax,Header,Currency,Date,Description,Amount";
  // Two securities share the symbol AI, and the trades don't name an ISIN. The currency of each
  // trade links it to the right one; the instrument section at the end lists both.
  const { result } = await importLines(
    "Statement,Header,Field Name,Field Value",
    "Trades,Header,DataDiscriminator,Asset Category,Currency,Symbol,Date/Time,Quantity,T. Price,Proceeds,Comm/Fee",
    'Trades,Data,Order,Stocks,EUR,AI,"2026-03-05, 10:00:00",10,150,-1500,-1',
    'Trades,Data,Order,Stocks,USD,AI,"2026-03-06, 10:00:00",20,30,-600,-1',
    'Trades,Data,Order,Stocks,EUR,MC,"2026-03-07, 10:00:00",1,600,-600,-1',
    dividends,
    "Dividends,Data,USD,2026-05-04,AI(US12468P1049) Cash Dividend USD 0.10 per Share,2",
    "Dividends,Data,EUR,2026-05-04,AI(FR0000120073) Cash Dividend EUR 3.30 per Share,33",
    "Dividends,Data,EUR,2026-05-05,MC(FR0000121014) Cash Dividend EUR 7.50 per Share,7.5",
    taxes,
    "Withholding Tax,Data,EUR,2026-05-04,AI(FR0000120073) Cash Dividend - FR Tax,-8.25",
    "Withholding Tax,Data,USD,2026-05-04,AI(US0000000001) Cash Dividend - US Tax,-0.3",
    "Financial Instrument Information,Header,Asset Category,Symbol,Description,Conid,Security ID",
    "Financial Instrument Information,Data,Stocks,AI,L'AIR LIQUIDE SA,1,FR0000120073",
    "Financial Instrument Information,Data,Stocks,AI,C3.AI INC-CLASS A,2,US12468P1049",
  );
  const [airLiquide, c3] = [
    { ticker: "FR0000120073", isin: "FR0000120073", instrumentName: "L'AIR LIQUIDE SA" },
    { ticker: "AI", isin: "US12468P1049", instrumentName: "C3.AI INC-CLASS A" },
  ];
  const lvmh = { isin: "FR0000121014", instrumentName: "MC" }; // which only its dividend describes
  // The dollar tax row has an ISIN that stands nowhere else in the file, and still joins the
  // dollar dividend. The last trade gets its ISIN from a dividend, while its name stays the
  // symbol.
  expect(result.transactions).toMatchObject([
    { ...airLiquide, quantity: 10 },
    { ...c3, quantity: 20 },
    { ...lvmh, quantity: 1 },
    { ...c3, withholdingTaxEur: 0.3 },
    { ...airLiquide, withholdingTaxEur: 8.25 },
    lvmh,
  ]);
});

test("a bank statement is refused by name", async () => {
  const { result } = await importLines(
    "dateOp;dateVal;label;amount;accountbalance",
    "2024-03-05;2024-03-05;CARTE;-3;1",
  );
  // The reason names the bank that the five columns belong to, so the user sees that the file was
  // recognised and why it is of no use.
  expect(result.errors[0]?.reason).toContain("Boursorama / BoursoBank");
});

describe("any other broker", () => {
  it("is read by its headers in four languages, below a preamble", async () => {
    const { figures, result } = await importLines(
      "Mon courtier;;;;;",
      "Date opération;Code ISIN;Sens;Nombre;Cours;Montant net;Frais",
      "05/03/2024;FR0000121014;Achat;2;100;-201;-1",
      "06/03/2024;FR0000121014;;-1;;110;",
      "07/03/2024;;Intérêts;;;2;",
      "08/03/2024;FR0000121014;Achat au comptant;1;100;;-1",
      "09/03/2024;;Virement émis;;;-20;",
      "10/03/2024;;Droits de garde;;;-3;",
      "11/03/2024;;Mystère;;;-3;",
    );
    // A quantity of -1 without a direction is a sale of 1. The row without an amount gets 1 × 100
    // + 1 = 101. The row with an unknown label makes no entry.
    expect(figures).toEqual([
      ["BUY", "2024-03-05", "FR0000121014", 2, -201, 1],
      ["SELL", "2024-03-06", "FR0000121014", 1, 110],
      ["INTEREST", "2024-03-07", 2],
      ["BUY", "2024-03-08", "FR0000121014", 1, -101, 1],
      ["CASH_WITHDRAWAL", "2024-03-09", -20],
      ["FEE", "2024-03-10", -3],
    ]);
    // The mapping found is returned with the file's own header names, the form in which a user's
    // mapping is given below.
    expect(result.meta?.columnMapping).toMatchObject({ isin: "Code ISIN", quantity: "Nombre" });
  });

  it("gives positions when there is no history, and follows the user's own mapping", async () => {
    const { file, result } = await importLines("ISIN;Quantité;PRU", "FR0000121014;2;100");
    // Without a date column the rows can't be movements, so they are taken as holdings.
    expect(result).toMatchObject({ kind: "positions_snapshot", positions: [{ quantite: 2 }] });
    // Quantity and cost are swapped on purpose: the detection would never choose this, so 100 and
    // 2 prove that the user's mapping was followed.
    const columnMapping = { isin: "ISIN", quantity: "PRU", cost_basis: "Quantité" };
    const mapped = runImport(file, "a", { columnMapping });
    expect(mapped.positions).toMatchObject([{ quantite: 100, prixRevient: 2 }]);
  });
});

// Input that no importer can use must end as an empty result, not an exception.
test.each([
  ["noise", '\u0001\u0002;;,,\n"""\n'.repeat(1000)],
  ["a header alone", "Date;Type;ISIN;Montant"],
  ["no table", "hello\nworld"],
])("%s gives no transactions and raises nothing", async (_name, text) => {
  const file = await read(text);
  expect(runImport(file, "a").transactions).toEqual([]);
  // A file may have no sheet at all, and detection asks the importers in turn, so one that expects
  // a first sheet would break the import for the rest.
  expect(() => detectImporter({ ...file, sheets: [] })).not.toThrow();
});
