/*
 * Imports the text of whole files as banks and brokers write them, and checks what the account
 * holds afterwards: shares with their cost, cash, tax boxes and the questions left for the user.
 * Most cases are entries of one table, run by a single test that reads each file twice. The others
 * deal with dividends that may be net of tax, and with lists of holdings, which fill the portfolio
 * and not the journal. The stores are shared by all tests, so each begins with startWithAccount.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { questionsOf } from "../../../core/journal/questions";
import { transactionStore } from "../../../core/journal/transactionStore";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { currentHoldings } from "../../../testing/holdings";
import { figuresOf, importFileText, startWithAccount } from "../../../testing/importedFiles";
import { taxSummary } from "../../taxSummary/taxSummary";

// Fixes the rate of any day at 0.5 euro, so that results don't depend on a market. Five shares at
// 200 $ thus cost 5 × 200 × 0.5 = 500. Pence go through pounds first: ten shares at 2000 pence are
// 200 pounds, or 100 euros. A file that brings its own rate is converted with that one instead.
vi.mock("../../../core/market/rateOfDay", () => ({ fetchRateOfDay: async () => 0.5 }));

const ACCOUNT = "a";
const SHARE = "FR0000000001";
const FUND = "LU0000000001";

/**
 * Gives a pair for each open question; the histories compare only the day.
 */
const questions = () =>
  questionsOf([], transactionStore.getState()).map(({ day, security }) => [day, security?.ticker]);
/**
 * Reads the portfolio's own positions, which a list fills. The cost here is that of one unit,
 * unlike the total in a history's shares.
 */
const listed = () =>
  portfolioStore.getState().positions.map(({ ticker, quantite, prixRevient }) => {
    return [ticker, quantite, prixRevient];
  });
const importLines = (...lines: string[]) => importFileText(lines.join("\n"), ACCOUNT);

// Without a fresh account, rows and questions of the test before would count in the next one.
beforeEach(() => startWithAccount(ACCOUNT));

/**
 * buyingPrice is what one unit cost, while amount is what the line is worth today: 6 × 180 = 1080.
 * The date of the last movement on each line could make the list look like a history.
 */
const BOURSO_LIST = [
  "name;isin;quantity;buyingPrice;lastPrice;intradayVariation;amount;amountVariation;variation;lastMovementDate;compensation",
  `EXEMPLE SA;${SHARE};6;160,20;180,00;0,5;1080,00;118,80;12,36;10/06/2026;`,
  `FONDS MONDE;${FUND};5;40,00;39,20;-0,5;196,00;-4,00;-2,00;03/03/2026;`,
];
/**
 * "Prix de revient" doesn't say whether it is the cost of one unit or of all; the figures beside
 * it have to tell.
 */
const INSURER =
  "Code ISIN;Libellé;Performance (%);+/- Value financière (€);Montant (€);Poids (%);Prix de revient (€);Nombre de parts;Valeur liquidative (€);Date de valeur";
const BANK = "Date;Opération;Valeur;Code ISIN;Quantité;Cours;Montant";
/**
 * Ten shares at 20 euros: the base of several cases, which then reckon with 20 as the cost of one
 * share.
 */
const bought = `05/01/2026;Achat comptant;EXEMPLE SA;${SHARE};10;20,00;-200,00`;

interface History {
  name: string;
  lines: string[];
  /**
   * Quantity and total cost in euros, with fees and purchase taxes in it. For four shares at $25
   * with a total of $104 and a rate of 1.25, the cost is 104 / 1.25 = 83.20. A sale takes out its
   * part at average cost: of ten shares bought for 201, the six that stay hold 120.60.
   */
  shares: Record<string, [number, number]>;
  /**
   * Below zero when a file shows purchases but no deposit: 200 paid and 100 received leave -100.
   * Rows that are asked about aren't in it: two coupons of 1.10 and 6.90 make 8, though a tax of
   * 2.00 stands beside them.
   */
  cashEur: number;
  /**
   * Boxes of the French tax return for 2026: 3VG has the gains on sales, 2DC the dividends. With
   * fees, a purchase of ten for 200 + 2 and a sale of four for 100 - 1 give 99 - 80.80 = 18.20.
   */
  boxes?: Record<string, number>;
  /**
   * The days of the questions, in order, and once for each question: three doubtful rows on one
   * day give that day three times.
   */
  asked?: string[];
}

/**
 * Each entry has one trait of real files to get right, such as the order of day and month, the
 * mark for thousands, costs beside or inside the amount, or orders that weren't executed. The
 * figures can be checked by hand. In the first entry, cash is 2000 - 1601.99 - 6.40 + 30 + 718.01
 * - 500 = 639.62, and the gain is 718.01 less four tenths of 1608.39, or 74.65. Entries made with
 * map repeat the same rows under other headers, signs or status words, and must give the same
 * result for each.
 */
const HISTORIES: History[] = [
  {
    name: "movements with coupons, transfers and taxes on purchases",
    lines: [
      "Date opération;Date valeur;Opération;Valeur;Code ISIN;Montant;Quantité;Cours",
      `06/02/2026;10/02/2026;ACHAT COMPTANT;EXEMPLE SA;${SHARE};-1 601,99;10;160,00 €`,
      `06/02/2026;10/02/2026;TAXE TRANSACTIONS FINANCIERES;EXEMPLE SA;${SHARE};-6,40;0;0,00 €`,
      "02/02/2026;02/02/2026;VIR SEPA VENTE VOITURE;;;2 000,00;0;0,00 €",
      `05/05/2026;07/05/2026;COUPONS;EXEMPLE SA;${SHARE};30,00;10;3,00 €`,
      `10/06/2026;12/06/2026;VENTE COMPTANT;EXEMPLE SA;${SHARE};718,01;4;180,00 €`,
      "11/06/2026;11/06/2026;VIR VERS COMPTE BANCAIRE;;;-500,00;0;0,00 €",
    ],
    shares: { [SHARE]: [6, 965.03] }, // (1601.99 + 6.40) × 6 / 10
    cashEur: 639.62,
    boxes: { "3VG": 74.65, "2DC": 30 },
  },
  {
    name: "a book of orders, of which two were never executed, on the day of their execution",
    lines: [
      "Carnet d'ordres",
      "Libellé Valeur;Code Valeur;Type d'actifs;Date de saisie;Sens;Devise cours;Quantité/Montant;Type de règlement;Type d'ordre;Lim./Cours exécuté;Date de validité;Statut;Date de statut",
      `EXEMPLE SA;${SHARE};Actions;05/01/2025;Achat;EUR;10;Comptant;Limite;20,00;31/01/2025;Exécuté;05/01/2025`,
      `EXEMPLE SA;${SHARE};Actions;07/01/2025;Achat;EUR;10;Comptant;Limite;19,00;31/01/2025;Annulé;08/01/2025`,
      `EXEMPLE SA;${SHARE};Actions;09/01/2025;Vente;EUR;5;Comptant;Limite;30,00;31/01/2025;Expiré;31/01/2025`,
      `EXEMPLE SA;${SHARE};Actions;30/12/2025;Vente;EUR;4;Comptant;Limite;25,00;31/01/2026;Exécuté;05/01/2026`,
      `FONDS MONDE;${FUND};OPCVM;02/02/2026;Achat;EUR;500;Comptant;Marché;100,00;28/02/2026;Exécuté;03/02/2026`,
    ],
    shares: { [SHARE]: [6, 120] },
    cashEur: -100,
    boxes: { "3VG": 20 },
    asked: ["2026-02-02"], // 500 parts, or 500 €
  },
  {
    name: "amounts with a comma for thousands, all of them positive",
    lines: [
      "Date,Ticker,Type,Quantity,Price per share,Total Amount,Currency,FX Rate",
      '2026-01-05T10:00:00.000000Z,,CASH TOP-UP,,,"€2,000",EUR,1.0000',
      '2026-01-06T15:00:00.123456Z,EXM,BUY - MARKET,10,€150,"€1,500",EUR,1.0000',
      "2026-03-06T15:00:00.123456Z,EXM,DIVIDEND,,,€12,EUR,1.0000",
      "2026-04-06T15:00:00.123456Z,EXM,SELL - MARKET,4,€200,€800,EUR,1.0000",
      "2026-04-07T15:00:00.123456Z,,CASH WITHDRAWAL,,,-€300,EUR,1.0000",
    ],
    shares: { EXM: [6, 900] },
    cashEur: 1012,
    boxes: { "3VG": 200, "2DC": 12 },
  },
  {
    name: "amounts in the currency that stands beside them, costs in them or not",
    lines: [
      "Date,Ticker,Type,Quantity,Price per share,Total Amount,Currency,FX Rate",
      '2026-01-05T10:00:00.000000Z,,CASH TOP-UP,,,"€2,000",EUR,1.0000',
      "2026-01-06T15:00:00.123456Z,EXM,BUY - MARKET,4,$25,$104,USD,1.2500",
      "2026-03-06T15:00:00.123456Z,EXM,DIVIDEND,,,$5,USD,1.2500",
    ],
    shares: { EXM: [4, 83.2] },
    cashEur: 1920.8,
    boxes: { "2DC": 4 },
  },
  {
    name: "shares in several currencies, each with its sign beside the price",
    lines: [
      "Date;Opération;Valeur;Code ISIN;Quantité;Cours",
      `05/01/2026;ACHAT COMPTANT;EXEMPLE SA;${SHARE};10;20,00 €`,
      "06/01/2026;ACHAT COMPTANT;CORP;US0000000001;5;200,00 $",
    ],
    shares: { [SHARE]: [10, 200], US0000000001: [5, 500] },
    cashEur: -700,
  },
  {
    name: "coupons of foreign shares alone, paid in euros, and a tax on one of them",
    lines: [
      "Date opération;Date valeur;Opération;Valeur;Code ISIN;Montant;Quantité;Cours",
      "20/02/2026;20/02/2026;COUPONS;CORP;US0000000001;1,10;5;0,26 $",
      "25/03/2026;25/03/2026;COUPONS;PLC;GB0000000001;6,90;20;0,30 £",
      "25/03/2026;25/03/2026;PRELEVEMENT SUR COUPONS;PLC;GB0000000001;-2,00;0;0,00 €",
    ],
    shares: {},
    cashEur: 8,
    boxes: { "2DC": 8 },
    asked: ["2026-03-25"],
  },
  {
    name: "prices in pence, beside amounts in pence or pounds",
    lines: [
      "Date,Type,Ticker,ISIN,Quantity,Price,Amount,Currency",
      `2026-01-06,Buy,,${SHARE},10,2000,20000,GBp`,
      `2026-01-07,Buy,,${SHARE},10,2000,200,GBX`,
    ],
    shares: { [SHARE]: [20, 200] },
    cashEur: -200,
  },
  {
    name: "dollars that only their sign tells, with the month first",
    lines: [
      '"Date","Action","Symbol","Description","Quantity","Price","Fees & Comm","Amount"',
      '"04/10/2026","Sell","EXM","EXEMPLE CORP","5","$120.00","$0.10","$599.90"',
      '"03/02/2026","Qualified Dividend","EXM","EXEMPLE CORP","","","","$10.00"',
      '"02/03/2026","Buy","EXM","EXEMPLE CORP","40","$100.00","","-$4,000.00"',
      '"02/01/2026","Wire Received","","WIRED FUNDS RECEIVED","","","","$5,000.00"',
      '"01/12/2026","Stock Plan Activity","EXM","EXEMPLE CORP","12","","",""',
    ],
    shares: { EXM: [35, 1750] },
    cashEur: 804.95,
    boxes: { "3VG": 49.95, "2DC": 5 },
    asked: ["2026-01-12"],
  },
  {
    name: "debits and credits, with the fees beside them",
    lines: [
      "Date;Libellé opération;Valeur;Code ISIN;Quantité;Cours;Débit;Crédit;Frais",
      "05/01/2026;Versement;;;;;;1 000,00;",
      `06/01/2026;Achat;EXEMPLE SA;${SHARE};10;20,00;200,00;;2,00`,
      `07/02/2026;Vente;EXEMPLE SA;${SHARE};4;25,00;;100,00;1,00`,
      `08/02/2026;Coupon;EXEMPLE SA;${SHARE};;;;6,00;`,
      `09/02/2026;Achat;EXEMPLE SA;${SHARE};1;20,00;;20,00;`, // taken back, perhaps
    ],
    shares: { [SHARE]: [6, 121.2] },
    cashEur: 903,
    boxes: { "3VG": 18.2, "2DC": 6 },
    asked: ["2026-02-09"],
  },
  ...["Nature;Libellé", "Libellé;Valeur", "Colonne;Titre"].map((header) => ({
    name: `operations known by what the column holds: ${header}`,
    lines: [
      `Date;${header};Code ISIN;Quantité;Cours;Montant`,
      `05/01/2026;achat;EXEMPLE SA;${SHARE};10;20,00;200,00`,
      `08/02/2026;vente;EXEMPLE SA;${SHARE};4;25,00;100,00`,
      `09/02/2026;coupon;EXEMPLE SA;${SHARE};6;1,00;6,00`,
    ],
    shares: { [SHARE]: [6, 120] as [number, number] },
    cashEur: -94,
    boxes: { "3VG": 20, "2DC": 6 },
  })),
  {
    name: "signs alone: shares that left for money were sold, other money that came is asked about",
    lines: [
      "Date;ISIN;Nom;Quantité;Cours;Montant",
      `05/01/2026;${SHARE};EXEMPLE SA;10;20,00;-200,00`,
      `08/02/2026;${SHARE};EXEMPLE SA;-4;25,00;100,00`,
      `09/02/2026;${SHARE};EXEMPLE SA;6;1,00;6,00`,
    ],
    shares: { [SHARE]: [6, 120] },
    cashEur: -100,
    boxes: { "3VG": 20 },
    asked: ["2026-02-09"],
  },
  ...[
    { name: "signed amounts", bought: "-500,00" },
    { name: "amounts without a sign", bought: "500,00" },
  ].map(({ name, bought: amount }) => ({
    name: `a column of average costs makes no list of a history with ${name}`,
    lines: [
      "Date;ISIN;Libellé;Quantité;Cours;PRU;Montant",
      `05/01/2026;${SHARE};EXEMPLE SA;10;50,00;50,00;${amount}`,
      `08/02/2026;${SHARE};EXEMPLE SA;-5;60,00;50,00;300,00`,
    ],
    shares: { [SHARE]: [5, 250] as [number, number] },
    cashEur: -200,
    boxes: { "3VG": 50 },
  })),
  {
    name: "purchases on two days beside their average cost, with nothing that says what they are",
    lines: [
      "Date;ISIN;Libellé;Quantité;Cours;PRU;Montant",
      `05/01/2026;${SHARE};EXEMPLE SA;10;50,00;50,00;500,00`,
      `08/02/2026;${SHARE};EXEMPLE SA;5;62,00;54,00;310,00`,
    ],
    shares: {},
    cashEur: 0,
    asked: ["2026-01-05", "2026-02-08"],
  },
  ...[
    "Terminé",
    "Réalisé",
    "Effectué",
    "Servi",
    "Validé",
    "Traité",
    "Complete",
    "Closed",
    "Exécution totale",
  ].map((status) => ({
    name: `one cancelled order beside others: ${status}`,
    lines: [
      `${BANK};Statut`,
      `${bought};${status}`,
      `06/01/2026;Vente comptant;EXEMPLE SA;${SHARE};4;25,00;100,00;Annulé`,
      `07/01/2026;Vente comptant;EXEMPLE SA;${SHARE};5;26,00;130,00;${status}`,
    ],
    shares: { [SHARE]: [5, 100] as [number, number] },
    cashEur: -70,
    boxes: { "3VG": 30 },
  })),
  {
    name: "money that came on several days is no list, though none ever left",
    lines: [
      "Date;ISIN;Nom;Quantité;Cours;Montant",
      "05/01/2026;;;;;500,00",
      `09/02/2026;${SHARE};EXEMPLE SA;6;1,00;6,00`,
    ],
    shares: {},
    cashEur: 500,
    asked: ["2026-02-09"],
  },
  {
    name: "a type beside the ISIN, in the words of a French bank",
    lines: [
      "Date;Type;ISIN;Nom;Quantité;Prix;Montant;Devise;Statut",
      "05/01/2026;Virement;;;;;1 000,00;EUR;Exécuté",
      `06/01/2026;Achat comptant;${SHARE};EXEMPLE SA;10;20,00;-201,00;EUR;Exécuté`,
      `07/01/2026;Achat;${SHARE};EXEMPLE SA;-1;20,00;20,00;EUR;Exécuté`, // taken back, perhaps
      `08/01/2026;Dépôt;${SHARE};EXEMPLE SA;3;;0,00;EUR;Exécuté`,
      `09/01/2026;Achat;${SHARE};EXEMPLE SA;10;20,00;-200,00;EUR;Annulé`,
      `07/02/2026;Vente;${SHARE};EXEMPLE SA;4;25,00;100,00;EUR;Exécuté`,
      "08/02/2026;Intérêts;;;;;-3,00;EUR;Exécuté",
    ],
    shares: { [SHARE]: [6, 120.6] },
    cashEur: 896,
    boxes: { "3VG": 19.6 },
    asked: ["2026-01-07", "2026-01-08"],
  },
  {
    name: "a type beside the ISIN, with a comma for thousands and the month first",
    lines: [
      "Date,Type,ISIN,Name,Quantity,Price,Amount,Currency",
      '02/03/2026,Deposit,,,,,"2,000",EUR',
      `02/03/2026,Buy,${SHARE},EXEMPLE SA,10,150,"1,500",EUR`,
      `02/25/2026,Sell,${SHARE},EXEMPLE SA,4,200,800,EUR`,
    ],
    shares: { [SHARE]: [6, 900] },
    cashEur: 1300,
    boxes: { "3VG": 200 },
  },
  {
    name: "words that say something else than the shares beside them",
    lines: [
      BANK,
      bought,
      `07/01/2026;Versement libre;FONDS MONDE;${FUND};5;100,00;500,00`,
      `08/01/2026;Annulation achat comptant;EXEMPLE SA;${SHARE};10;20,00;200,00`,
      `09/01/2026;Extourne vente;EXEMPLE SA;${SHARE};1;20,00;-20,00`,
      `10/01/2026;Storno Kauf;EXEMPLE SA;${SHARE};1;20,00;20,00`,
      `11/01/2026;Paiement du dividende en actions;EXEMPLE SA;${SHARE};2;;0,00`,
      `12/01/2026;Dividende;EXEMPLE SA;${SHARE};2;;0,00`,
      `12/01/2026;Réinvestissement de dividende;EXEMPLE SA;${SHARE};0,5;20,00;10,00`,
      "12/01/2026;Régularisation;;;;;-7,00",
      "13/01/2026;Remboursement de frais;;;;;5,00",
      "14/01/2026;Frais;;;;;-4,00",
    ],
    shares: { [SHARE]: [10, 200] },
    cashEur: -199,
    asked: [7, 8, 9, 10, 11, 12, 12, 12].map((day) => `2026-01-${String(day).padStart(2, "0")}`),
  },
];

test.each(HISTORIES)("$name", async ({ lines, shares, cashEur, boxes = {}, asked = [] }) => {
  // The second reading must change nothing: rows booked before aren't booked again, and a question
  // asked before isn't asked twice.
  for (const _ of ["read", "read again"]) {
    await importLines(...lines);
    // An entry without boxes expects none at all, and no history may leave a doubt behind. The
    // year matters: an order entered on 30/12/2025 but executed on 05/01/2026 has its gain of 4 ×
    // (25 - 20) = 20 in 2026.
    expect(figuresOf(ACCOUNT, 2026)).toEqual({ shares, cashEur, boxes, doubts: [] });
    // Also shows how a date was read: 01/12/2026 in a file with the month first is asked about as
    // 2026-01-12.
    expect(questions().map(([day]) => day)).toEqual(asked);
  }
});

// The last number is how many dividends are reported as perhaps net. It takes three things at
// once: a title that doesn't call the amount gross, no tax told, and a share whose country may
// withhold one. Each of the other rows changes one of them, and the count falls to zero.
test.each([
  ["Total Amount", "", "US0000000001", 1],
  ["Total Amount", "", SHARE, 0],
  ["Gross Amount", "", "US0000000001", 0],
  ["Total Amount", "1.50", "US0000000001", 0],
])("a dividend may be net: %s, tax %s, of %s", async (amount, tax, isin, asked) => {
  // The title of the amount column is itself under test. An empty tax cell means that nothing was
  // told, which isn't the same as a tax of zero.
  await importLines(
    `Date,Type,ISIN,Quantity,Price,${amount},Currency,Tax`,
    `2026-03-06,Dividend,${isin},,,10.00,EUR,${tax}`,
  );
  const { journal, accounts } = currentHoldings();
  expect(taxSummary(journal, accounts, { year: 2026 }).dividendsAfterTax).toHaveLength(asked);
});

describe("a list of what is held", () => {
  // Quantity and cost of one unit: 160.2 and not 6 × 160.2 = 961.2.
  const HELD = [
    [SHARE, 6, 160.2],
    [FUND, 5, 40],
  ];

  // The second case cuts each line to nine fields, and so loses the date of the last movement. The
  // last two hold the same ten units, worth 1100 with a gain of 100, hence a cost of 1000: written
  // as 100 it is that of one unit, written as 1000 that of all. Both must end as 100 a unit.
  test.each([
    ["with the day of each line's last movement", BOURSO_LIST, HELD],
    ["without", BOURSO_LIST.map((line) => line.split(";").slice(0, 9).join(";")), HELD],
    [
      "with what one unit has cost",
      [INSURER, `${FUND};MONDE;10,00;100,00;1 100,00;100;100,00;10,0000;110,00;05/03/2026`],
      [[FUND, 10, 100]],
    ],
    [
      "with what all units have cost",
      [INSURER, `${FUND};MONDE;10,00;100,00;1 100,00;100;1 000,00;10,0000;110,00;05/03/2026`],
      [[FUND, 10, 100]],
    ],
  ])("is no history: %s", async (_, lines, held) => {
    await importLines(...lines);
    expect(listed()).toEqual(held);
    // A list says what is held, not how it came there, so no transaction may be made up from it.
    expect(transactionStore.getState().transactions.size).toBe(0);
  });

  test("tells what a fund in euros is worth, which has neither code nor units", async () => {
    // The three lines are worth 1100, 6500 and 500. The second has no code, number of units or
    // unit value, and the third is plain cash.
    const rows = [
      `${FUND};MONDE;10,00;100,00;1 100,00;14;100,00;10,0000;110,00;05/03/2026`,
      ";Fonds en euros;2,50;500,00;6 500,00;80;6 000,00;;;05/03/2026",
      ";Liquidités en euros;;;500,00;6;;;;05/03/2026",
    ];
    await importLines(INSURER, ...rows);
    const { positions } = portfolioStore.getState();
    // The cash line makes no position.
    expect(positions.map(({ nom }) => nom)).toEqual(["MONDE", "Fonds en euros"]);
    // With no units to count, the fund is held as a single one, so that quantity times price still
    // gives its worth: 1 × 6500, with 6000 as its cost.
    expect(positions[1]).toMatchObject({ quantite: 1, coursManuel: 6500, prixRevient: 6000 });
  });

  test("has each share's cost in its own currency", async () => {
    // No column names a currency: the sign behind each price is what tells it.
    await importLines(
      "Nom;Code ISIN;Quantité;PRU;Cours",
      `EXEMPLE SA;${SHARE};6;20,00 €;21,00 €`,
      "CORP;US0000000001;5;200,00 $;210,00 $",
    );
    const currencies = portfolioStore.getState().positions.map(({ devise }) => devise);
    expect(currencies).toEqual(["EUR", "USD"]);
  });

  test("changes nothing beside a journal, and a history that follows takes its place", async () => {
    const history = [BANK, bought, `06/01/2026;Achat;FONDS MONDE;${FUND};5;40,00;-200,00`];
    await importLines(...history);
    // Taken once the history is in, to compare with the state after the list.
    const before = figuresOf(ACCOUNT, 2026);
    await importLines(...BOURSO_LIST);
    // The journal has the last word: neither its figures nor the portfolio's own positions change.
    expect([figuresOf(ACCOUNT, 2026), listed()]).toEqual([before, []]);

    // Starts over within the test, to try the opposite order.
    await startWithAccount(ACCOUNT);
    await importLines(...BOURSO_LIST);
    await importLines(...history);
    // The fund is in the list and in the history with five units each. Five at 5 × 40 = 200 show
    // that the history replaced the list; added together they would be ten.
    expect(figuresOf(ACCOUNT, 2026).shares[FUND]).toEqual([5, 200]);
  });
});
