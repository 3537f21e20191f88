/*
 * Imports DEGIRO files as text into one account and checks what the journal makes of them: shares
 * with their cost, cash, tax boxes and doubts. Each test starts over, feeds texts to
 * importFileText, then asks figuresOf or looks at an entry. TRANSACTIONS and STATEMENT partly tell
 * of the same events, so EXPECTED holds only if these are counted once. Rows, sums and expected
 * figures have to change together.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { lacksExchangeRate } from "../../../../core/journal/lacksExchangeRate";
import { transactionStore } from "../../../../core/journal/transactionStore";
import { currentEntries } from "../../../../core/portfolio/journal";
import { buy, sell } from "../../../../testing/entries";
import { figuresOf, importFileText, startWithAccount } from "../../../../testing/importedFiles";

// No rate of the day can be had here, so every rate has to come out of the files. Vitest lifts
// this call above the imports, which is why it works from below them.
vi.mock("../../../../core/market/rateOfDay", () => ({ fetchRateOfDay: async () => null }));

const ACCOUNT = "cto-default";

/* Both files of one customer, with every kind of row that these hold. */

const TRANSACTIONS = `Date,Heure,Produit,Code ISIN,Place boursière,Lieu d'exécution,Quantité,Cours,,Montant devise locale,,Montant EUR,Taux de change,Frais conversion AutoFX,Frais de courtage et/ou de parties,Montant négocié EUR,ID Ordre
01-09-2026,11:00,EXEMPLE SA,FR0000000001,EPA,XPAR,-5,"120,0000",EUR,"600,00",EUR,"600,00",,"0,00","-3,00","597,00",o9
03-08-2026,16:00,EXEMPLE CORP,US0000000001,NDQ,XNAS,-10,"18,0000",USD,"180,00",USD,"150,00","1,2000","-0,38","-2,00","147,62",o8
01-07-2026,00:00,PETIT SA NOUVEAU,FR0000000004,EPA,,2,"50,0000",EUR,"-100,00",EUR,"-100,00",,"0,00",,"-100,00",
01-07-2026,00:00,PETIT SA,FR0000000003,EPA,,-25,"5,0000",EUR,"125,00",EUR,"125,00",,"0,00",,"125,00",
20-06-2026,00:00,EXEMPLE SA-RTS,FR0000000009,EPA,,-10,"0,0000",EUR,"0,00",EUR,"0,00",,"0,00",,"0,00",
10-06-2026,00:00,EXEMPLE CORP,US0000000001,NDQ,,20,"15,0000",USD,"-300,00",USD,"-250,00","1,2000","0,00",,"-250,00",
10-06-2026,00:00,EXEMPLE CORP,US0000000001,NDQ,,-2,"150,0000",USD,"300,00",USD,"250,00","1,2000","0,00",,"250,00",
01-06-2026,00:00,EXEMPLE SA-RTS,FR0000000009,EPA,,10,"0,0000",EUR,"0,00",EUR,"0,00",,"0,00",,"0,00",
11-05-2026,00:00,EXEMPLE FILIALE,FR0000000008,EPA,,1,"0,0000",EUR,"0,00",EUR,"0,00",,"0,00",,"0,00",
11-05-2026,00:00,AUTRE FILIALE,FR0000000007,EPA,,0,"0,0000",EUR,"0,00",EUR,"0,00",,"0,00",,"0,00",
04-05-2026,00:00,REPRIS NV,NL0000000005,EAM,,-13,"0,0000",EUR,"0,00",EUR,"0,00",,"0,00",,"0,00",
02-03-2026,00:00,NOUVEAU NOM,NL0000000002,EAM,,4,"55,0000",EUR,"-220,00",EUR,"-220,00",,"0,00",,"-220,00",
02-03-2026,00:00,ANCIEN NOM,NL0000000001,EAM,,-4,"55,0000",EUR,"220,00",EUR,"220,00",,"0,00",,"220,00",
16-01-2026,09:00,PETIT SA,FR0000000003,EPA,XPAR,25,"4,0000",EUR,"-100,00",EUR,"-100,00",,"0,00",,"-100,00",o5
15-01-2026,09:00,REPRIS NV,NL0000000005,EAM,XAMS,13,"30,0000",EUR,"-390,00",EUR,"-390,00",,"0,00","-2,00","-392,00",o4
14-01-2026,09:00,ANCIEN NOM,NL0000000001,EAM,XAMS,4,"50,0000",EUR,"-200,00",EUR,"-200,00",,"0,00",,"-200,00",o3
13-01-2026,09:10,EXEMPLE SA,FR0000000001,EPA,XPAR,10,"100,0000",EUR,"-1 000,00",EUR,"-1 000,00",,"0,00","-3,00","-1 003,00",0a1b2c3d-
,,,,,,,,,,,,,,,,4e5f
12-01-2026,16:00,EXEMPLE CORP,US0000000001,NDQ,XNAS,2,"120,0000",USD,"-240,00",USD,"-200,00","1,2000","-0,50","-2,00","-202,50",o1`;

/**
 * The purchases, sales, split and change of ISIN in here are the cash side of rows in TRANSACTIONS
 * and add nothing. The other rows come to 10 608.38 €: 10 000 paid in, 650 and 10 for shares, 5.48
 * of dividend after tax, less 4 of purchase tax, 50 paid out, 2.98 of fees and 0.12 of interest.
 * The trades come to -1 127.88 €, which leaves the 9 480.50 expected.
 */
const STATEMENT = `Date,Heure,Date de,Produit,Code ISIN,Description,FX,Mouvements,,Solde,,ID Ordre
05-10-2026,08:00,04-10-2026,,,Retrait flatex,,EUR,"-50,00",EUR,"9 480,50",
05-10-2026,08:00,04-10-2026,,,Processed Flatex Withdrawal,,EUR,"50,00",EUR,"9 530,50",
05-10-2026,08:00,04-10-2026,,,Processed Flatex Withdrawal,,EUR,"-50,00",EUR,"9 480,50",
01-10-2026,08:00,30-09-2026,,,Flatex Interest,,EUR,"-0,12",EUR,"9 530,50",
01-10-2026,08:00,30-09-2026,,,Flatex Interest Income,,EUR,"0,00",EUR,"9 530,62",
15-09-2026,08:00,15-09-2026,EXEMPLE SA,FR0000000001,Ligne d'un genre nouveau,,EUR,"7,00",EUR,"0,00",
02-09-2026,08:00,31-08-2026,,,Frais de connexion aux places boursières 2026 (New York,,EUR,"-2,50",EUR,"0,00",
,,,,,Stock Exchange - NSY),,,,,,
01-09-2026,11:00,01-09-2026,EXEMPLE SA,FR0000000001,Vente 5 EXEMPLE SA@120 EUR (FR0000000001),,EUR,"600,00",EUR,"0,00",o9
01-09-2026,11:00,01-09-2026,EXEMPLE SA,FR0000000001,Frais DEGIRO de courtage et/ou de parties tierces,,EUR,"-3,00",EUR,"0,00",o9
26-06-2026,07:20,26-06-2026,,,Operation de change - Crédit,,EUR,"1,00",EUR,"0,00",
26-06-2026,07:20,26-06-2026,,,Opération de change - Débit,"1,2000",USD,"-1,20",USD,"0,00",
25-06-2026,07:10,01-06-2026,EXEMPLE CORP,US0000000001,Impôts sur dividende,,USD,"1,20",USD,"1,20",
10-06-2026,07:00,10-06-2026,EXEMPLE CORP,US0000000001,Fractionnement d'actions: Achat 20 EXEMPLE CORP@15 USD (US0000000001),,USD,"-300,00",USD,"0,00",
10-06-2026,07:00,10-06-2026,EXEMPLE CORP,US0000000001,Fractionnement d'actions: Vente 2 EXEMPLE CORP@150 USD (US0000000001),,USD,"300,00",USD,"0,00",
03-06-2026,07:20,02-06-2026,,,Operation de change - Crédit,,EUR,"4,00",EUR,"0,00",
03-06-2026,07:20,02-06-2026,,,Opération de change - Débit,"1,2500",USD,"-5,00",USD,"0,00",
02-06-2026,07:10,01-06-2026,,,Frais d’opération sur titres,,USD,"-0,60",USD,"5,00",
02-06-2026,07:10,01-06-2026,EXEMPLE CORP,US0000000001,Dividende,,USD,"8,00",USD,"5,60",
02-06-2026,07:10,01-06-2026,EXEMPLE CORP,US0000000001,Impôts sur dividende,,USD,"-2,40",USD,"-2,40",
04-05-2026,10:30,04-05-2026,REPRIS NV,NL0000000005,Règlement espèces opérations sur titres - Action,,EUR,"650,00",EUR,"0,00",
01-04-2026,10:30,01-04-2026,EXEMPLE SA,FR0000000001,Remboursement de capital,,EUR,"10,00",EUR,"0,00",
02-03-2026,07:00,02-03-2026,ANCIEN NOM,NL0000000001,Changement ISIN: Vente 4 ANCIEN NOM@55 EUR (NL0000000001),,EUR,"220,00",EUR,"0,00",
02-03-2026,07:00,02-03-2026,NOUVEAU NOM,NL0000000002,Changement ISIN: Achat 4 NOUVEAU NOM@55 EUR (NL0000000002),,EUR,"-220,00",EUR,"0,00",
13-01-2026,09:10,13-01-2026,EXEMPLE SA,FR0000000001,French Transaction Tax,,EUR,"-4,00",EUR,"0,00",0a1b2c3d-4e5f
05-01-2026,09:00,05-01-2026,,,Dépôt flatex,,EUR,"10 000,00",EUR,"10 000,00",`;

/*
 * REPRIS NV: 650 - 392 = 258. PETIT SA: 25 shares for 100 € became 2.5, of which half a one was paid
 * with 25 €: 25 - 20 = 5. EXEMPLE SA: 1003 + 4 of tax - 10 paid back are 997 for ten, and 597 - 498.50
 * = 98.50 for five. EXEMPLE CORP: 147.62 - 202.50 / 2 = 46.37.
 * The dividend of 8 dollars was changed at 1.25: 6.40 €, of which 1.92 were withheld and 1 given back.
 */
const EXPECTED = {
  shares: {
    US0000000001: [10, 101.25],
    FR0000000001: [5, 498.5],
    NL0000000002: [4, 200],
    FR0000000004: [2, 80],
    FR0000000008: [1, "unknown"],
  },
  cashEur: 9480.5,
  boxes: { "3VG": 407.87, "2DC": 6.4, "2AB": 0.92 },
  doubts: [],
};

beforeEach(() => startWithAccount(ACCOUNT));

// The order of the files must not matter, nor a second reading. Entries read again have to meet
// the earlier ones by their ids, made from a reference or the row's content; otherwise the last
// case would double shares and cash.
test.each([
  ["the trades first", [TRANSACTIONS, STATEMENT]],
  ["the statement first", [STATEMENT, TRANSACTIONS]],
  ["both read twice", [STATEMENT, TRANSACTIONS, STATEMENT, TRANSACTIONS]],
])("both files together tell what happened, %s", async (_name, files) => {
  for (const file of files) {
    const { errors, warnings } = await importFileText(file, ACCOUNT);
    expect(errors).toEqual([]);
    const missed = warnings.filter(({ isMissed }) => isMissed);
    // The row of 15 September has a description that no pattern knows. It has to be reported as
    // missed, with its ISIN, at each reading of the statement, and its 7 € stay out of the cash.
    expect(missed.map(({ about }) => about?.isin)).toEqual(
      file === STATEMENT ? ["FR0000000001"] : [],
    );
  }
  // The gains in 3VG are the four sums above: 258 + 5 + 98.50 + 46.37 = 407.87. The tax in 2AB is
  // what was withheld less what was given back: 1.92 - 1 = 0.92.
  expect(figuresOf(ACCOUNT, 2026)).toEqual(EXPECTED);
});

// A cent in dollars was changed into a cent in euros, so dividing the rounded amounts would give a
// rate of 1. The column says 1.2500 dollars to the euro, and 1 / 1.25 = 0.8.
test("a dividend of a cent has the rate of its column, and needs no other", async () => {
  const [header] = STATEMENT.split("\n");
  const rows = [
    '26-06-2026,07:20,26-06-2026,,,Operation de change - Crédit,,EUR,"0,01",EUR,"0,01",',
    '26-06-2026,07:20,26-06-2026,,,Opération de change - Débit,"1,2500",USD,"-0,01",USD,"0,00",',
    '25-06-2026,07:10,24-06-2026,EXEMPLE CORP,US0000000001,Dividende,,USD,"0,01",USD,"0,01",',
  ];
  await importFileText([header, ...rows].join("\n"), ACCOUNT);
  const [dividend] = currentEntries();
  expect(dividend).toMatchObject({ deviseInstrument: "USD", fxRate: 0.8 });
  expect(dividend && lacksExchangeRate(dividend)).toBe(false);
});

test("what the first importer took for trades is put right", async () => {
  // Builds the id of a stored trade: kind, account, instant, then ISIN, signed quantity and price,
  // as in US0000000001:-2:150. readCorporateActions keeps the trade's type as idKind, so that the
  // new entry gets this same id and replaces the old one instead of standing beside it.
  const stored = (kind: string, day: string, key: string) => ({
    source: "broker_import" as const,
    accountId: ACCOUNT,
    id: `degiro:${kind}:${ACCOUNT}:${day}T00:00:00.000Z:${key}`,
    date: `${day}T00:00:00.000Z`,
    ticker: key.split(":")[0] ?? "",
  });
  // Both sides of the split, the rights that came and went, and the share that came for nothing,
  // each stored as a purchase or a sale. The import below has to turn them into corporate actions.
  await transactionStore
    .getState()
    .replaceAll([
      sell(2, 250, stored("sell", "2026-06-10", "US0000000001:-2:150")),
      buy(20, 250, stored("buy", "2026-06-10", "US0000000001:20:15")),
      buy(10, 0, stored("buy", "2026-06-01", "FR0000000009:10:0")),
      sell(10, 0, stored("sell", "2026-06-20", "FR0000000009:-10:0")),
      buy(1, 0, stored("buy", "2026-05-11", "FR0000000008:1:0")),
    ]);
  await importFileText(TRANSACTIONS, ACCOUNT);
  await importFileText(STATEMENT, ACCOUNT);
  expect(figuresOf(ACCOUNT, 2026)).toEqual(EXPECTED);
});

test("a split is none of the trades in a file of 2020 that has no order", async () => {
  // Eighteen columns with a currency before each amount: place 15, counted from nought, holds EUR,
  // which picks POSITIONS_18. No row of the split names an order or a venue, so it is the Order ID
  // column of that layout that lets them count as rows without an order.
  const header =
    "Date,Heure,Produit,Code ISIN,Place boursière,Quantité,,Cours,,Montant devise locale,,Montant,Taux de change,,Frais,,Total,ID Ordre";
  const rows = [
    '12-06-2020,00:00,CORP,US0000000001,NDQ,40,EUR,"5,0000",EUR,"-200,00",EUR,"-200,00",,EUR,,EUR,"-200,00",',
    '12-06-2020,00:00,CORP,US0000000001,NDQ,-4,EUR,"50,0000",EUR,"200,00",EUR,"200,00",,EUR,,EUR,"200,00",',
  ];
  const bought =
    '12-05-2020,15:40,CORP,US0000000001,NDQ,4,EUR,"40,0000",EUR,"-160,00",EUR,"-160,00",,EUR,"-2,00",EUR,"-162,00",o1';
  // The split is imported before the purchase that it applies to. The figures must follow the
  // dates, not the order of import: 4 shares for 162 € become 40 that still cost 162 €.
  await importFileText([header, ...rows].join("\n"), ACCOUNT);
  await importFileText([header, bought].join("\n"), ACCOUNT);
  expect(figuresOf(ACCOUNT, 2020)).toMatchObject({
    shares: { US0000000001: [40, 162] },
    boxes: {},
  });
});

// In the first case 1 000 € went and 750 came. The missing 250 exceed the price of one new share,
// 750 / 5 = 150, so only the last, loosest pairing joins the rows; cash is -500 + 250. In the
// second, 0.20 € too much came, within the tolerance of 1 000 / 1000 = 1 €, and cash is -500 -
// 0.20.
test.each([
  {
    name: "shares and money for shares: nobody knows the gain yet",
    rows: [
      '11-03-2026,00:00,NEUF,NL0000000002,EAM,,5,"150,00",EUR,"-750,00",EUR,"-750,00",,,,"-750,00",',
      '11-03-2026,00:00,VIEUX,NL0000000001,EAM,,-10,"100,00",EUR,"1 000,00",EUR,"1 000,00",,,,"1 000,00",',
    ],
    shares: { NL0000000002: [5, 500] },
    cashEur: -250,
    doubts: ["moneyBeside"],
  },
  {
    name: "a rounded price, which tells with many shares",
    rows: [
      '11-03-2026,00:00,VIEUX,NL0000000001,EAM,,-10,"100,00",EUR,"1 000,00",EUR,"1 000,00",,,,"1 000,00",',
      '11-03-2026,00:00,NEUF,NL0000000002,EAM,,30000,"0,0334",EUR,"-1 000,20",EUR,"-1 000,20",,,,"-1 000,20",',
    ],
    shares: { NL0000000002: [30000, 500] },
    cashEur: -500.2,
    doubts: [],
  },
])("$name", async ({ rows, shares, cashEur, doubts }) => {
  const [header] = TRANSACTIONS.split("\n");
  const bought =
    '12-01-2026,16:00,VIEUX,NL0000000001,EAM,XAMS,10,"50,00",EUR,"-500,00",EUR,"-500,00",,,,"-500,00",o1';
  await importFileText([header, ...rows, bought].join("\n"), ACCOUNT);
  expect(figuresOf(ACCOUNT, 2026)).toEqual({ shares, cashEur, doubts, boxes: {} });
});
