/*
 * Feeds small semicolon-separated exports through importFileText and compares what the account
 * then shows: shares with their cost, cash, tax boxes and open doubts. Before each case
 * startWithAccount prepares the account, and what was stored is read back from the shared
 * transactionStore. Several cases cut, filter or repeat the same ROWS, so a changed row moves the
 * figures in SHOWN and the outcome of other cases. Within a case the order of imports matters,
 * since a later file is read on top of what the earlier ones left.
 */
import { beforeEach, expect, test } from "vitest";
import { transactionStore } from "../../../core/journal/transactionStore";
import { buy } from "../../../testing/entries";
import { figuresOf, importFileText, startWithAccount } from "../../../testing/importedFiles";

const ACCOUNT = "cto-default";

/* A year of a securities account, with every kind of row that the file holds. */

const HEADER =
  "libellé;Opération;Place;Date;Qté;Prix d'éxé;Montant brut;Courtage/Prélèvement;Montant net;Devise;";
/**
 * Newest row first. The operations depend on one another: both coupon announcements must book
 * nothing, and the cancelled fund purchase of 1,000 must leave no trace beside the one of 150.
 */
const ROWS = `EXEMPLE SA;Vente comptant ;Euronext Paris;01/10/2026;5.0;120.0;600.0;-2.0;598.0;EUR;
FONDS EXEMPLE;RACHAT PART SICAV EXTERNE;;01/09/2026;1.0;60.0;60.0;0.0;60.0;EUR;
RARE SA DS;OST de création avec ou sans droits - Souscription avec droit;Euronext Paris;02/07/2026;2.0;0.0;0.0;0.0;0.0;EUR;
ARRIVEE SA;Transfert de portefeuille entrant;Euronext Paris;01/07/2026;4.0;0.0;0.0;0.0;0.0;EUR;
PETIT SA;OST de mutation - Echange automatique;Euronext Paris;05/06/2026;10.0;0.0;0.0;0.0;0.0;EUR;
PETIT SA;OST de mutation - Echange automatique;Euronext Paris;05/06/2026;100.0;0.0;0.0;0.0;0.0;EUR;
FONDS EXEMPLE;SCRIPT-PARTS SICAV EXTERNE;;16/04/2026;3.0;50.0;-150.0;0.0;-150.0;EUR;
FONDS EXEMPLE;ANNUL. SCRIPT-PARTS SICAV EXTERNE;;16/04/2026;2.0;500.0;1000.0;0.0;1000.0;EUR;
FONDS EXEMPLE;SCRIPT-PARTS SICAV EXTERNE;;15/04/2026;2.0;500.0;-1000.0;0.0;-1000.0;EUR;
EXEMPLE SA PF28;OST de création avec ou sans droits - Attribution automatique;Euronext Paris;10/04/2026;1.0;0.0;0.0;0.0;0.0;EUR;
EXEMPLE SA;ANNUL. OST de création de coupons - Détachement coupon optionnel;Euronext Paris;21/03/2026;10.0;0.0;-20.0;0.0;-20.0;EUR;
EXEMPLE SA;OST de création de coupons - Détachement coupon optionnel;Euronext Paris;20/03/2026;10.0;0.0;20.0;0.0;20.0;EUR;
LOINTAIN CORP;Encaissement coupons intérêt/dividende;NASDAQ;18/03/2026;10.0;0.0;100.0;-30.0;70.0;USD;
LOINTAIN CORP;OST de création de coupons - Détachement coupon optionnel;NASDAQ;12/03/2026;10.0;0.0;100.0;0.0;100.0;USD;
PETIT SA;Achat Comptant;Euronext Paris;03/03/2026;100.0;1.0;-100.0;0.0;-100.0;EUR;
LOINTAIN CORP;Achat Comptant;NASDAQ;06/01/2026;10.0;60.0;-500.0;-5.0;-505.0;USD;
EXEMPLE SA;TAXE TRANSAC FINAN;Euronext Paris;05/01/2026;10.0;0.0;-4.0;0.0;-4.0;EUR;
EXEMPLE SA;Achat Comptant;Euronext Paris;05/01/2026;10.0;100.0;-1000.0;-2.0;-1002.0;EUR;`;
const FILE = `${HEADER}\n${ROWS}`;

/**
 * EXEMPLE SA cost 1,002 plus 4 of tax, and the free share makes it 11 shares: 6 remain after the
 * sale, at 6/11 of 1,006 = 548.73. The 100 shares of PETIT SA became 10 and kept their cost of
 * 100. The dividend counts before tax (100), while the cash takes the 70 received.
 */
const SHOWN = {
  shares: {
    "EXEMPLE SA": [6, 548.73],
    "LOINTAIN CORP": [10, 505],
    "FONDS EXEMPLE": [2, 100],
    "PETIT SA": [10, 100],
    "ARRIVEE SA": [4, "unknown"],
  },
  cashEur: -1033,
  // 60 - 50, and 598 - 5/11 of 1,006. The tax withheld may be French, too: none of it is claimed.
  boxes: { "3VG": 150.73, "2DC": 100 },
  doubts: [],
};

beforeEach(() => startWithAccount(ACCOUNT));

test("a year of a securities account shows what the account held and earned", async () => {
  const { warnings } = await importFileText(FILE, ACCOUNT);
  expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
  // The subscription with rights is the one row that the user is asked about; its name has lost
  // the ending "DS".
  expect(warnings.flatMap(({ about }) => about?.instrumentName ?? [])).toEqual(["RARE SA"]);
  // That it tells no payment doesn't mean that there was none.
  const told = [...transactionStore.getState().transactions.values()];
  // Without this line the next one would also pass if nothing had been imported, as every() is
  // true for an empty list.
  expect(told.filter(({ source }) => source === "broker_import")).not.toHaveLength(0);
  expect(told.every((row) => row.isWithoutPayments || row.source !== "broker_import")).toBe(true);
});

test("in pieces, and read twice, it says the same", async () => {
  const rows = ROWS.split("\n");
  // The first two pieces overlap in two rows, the fund purchase and its cancellation, and the last
  // piece is the whole file. The same row therefore stands on different lines from piece to piece
  // and must still count once.
  for (const part of [rows.slice(0, 9), rows.slice(7), rows]) {
    await importFileText([HEADER, ...part].join("\n"), ACCOUNT);
  }
  expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
});

test("what is taken back was once read as another purchase", async () => {
  const rows = `EXEMPLE SA;ANNUL. OST de création avec ou sans droits - Attribution automatique;;03/02/2026;2.0;0.0;0.0;0.0;0.0;EUR;
EXEMPLE SA;OST de création avec ou sans droits - Attribution automatique;;02/02/2026;2.0;0.0;0.0;0.0;0.0;EUR;
EXEMPLE SA;Achat Comptant;;05/01/2026;4.0;100.0;-400.0;-2.0;-402.0;EUR;
EXEMPLE SA;ANNUL. Achat Comptant;;05/01/2026;5.0;100.0;500.0;2.0;502.0;EUR;
EXEMPLE SA;Achat Comptant;;05/01/2026;5.0;100.0;-500.0;-2.0;-502.0;EUR;`;
  const stored = (type: string, line: number, day: string, ticker: string) => ({
    id: `fortuneo:${type}:${ACCOUNT}:${line}-${day}-${ticker}`,
    date: day,
    accountId: ACCOUNT,
    ticker,
    source: "broker_import" as const,
  });
  // The second of these is the cancellation, stored as a purchase of 5. The import must replace
  // it, or the account would show more than the 4 shares for 402.
  await transactionStore
    .getState()
    .bulkAdd([
      buy(4, 402, stored("buy", 2, "2026-01-05", "EXEMPLE SA")),
      buy(5, 502, stored("buy", 3, "2026-01-05", "EXEMPLE SA")),
      buy(5, 502, stored("buy", 4, "2026-01-05", "EXEMPLE SA")),
    ]);
  await importFileText(`${HEADER}\n${rows}`, ACCOUNT);
  expect(figuresOf(ACCOUNT, 2026)).toMatchObject({
    shares: { "EXEMPLE SA": [4, 402] },
    cashEur: -402,
    boxes: {},
  });
});

test("a row that nobody can read is asked about once, on whichever line it stands", async () => {
  const asked = () =>
    Array.from(transactionStore.getState().unread.values(), ({ ticker }) => ticker);
  // No word of "FRAIS RARES" belongs to a known operation, so the row ends up among the unread
  // ones.
  const fee = "EXEMPLE SA;FRAIS RARES;;02/02/2026;1.0;0.0;-6.0;0.0;-6.0;EUR;";
  await importFileText([HEADER, fee].join("\n"), ACCOUNT);
  expect(asked()).toEqual(["EXEMPLE SA"]);
  await importFileText([HEADER, ROWS, fee].join("\n"), ACCOUNT);
  expect(asked().sort()).toEqual(["EXEMPLE SA", "RARE SA"]);
});

test("which shares were exchanged is asked until a file, the user's figures or he himself tells it", async () => {
  const exchange = ROWS.split("\n").filter((row) => row.includes("Echange automatique"));
  const readExchange = () => importFileText([HEADER, ...exchange].join("\n"), ACCOUNT);
  await readExchange();
  // With no shares known to be held, neither 100 nor 10 can be told to be the side that went, so
  // both rows stay in doubt and no shares are shown.
  expect(figuresOf(ACCOUNT, 2026)).toMatchObject({ shares: {}, doubts: ["side", "side"] });
  const purchase = ROWS.split("\n").filter((row) => row.startsWith("PETIT SA;Achat"));
  // The purchase of 100 shares settles it: the 100 went, the 10 came and took over the cost of
  // 100.
  await importFileText([HEADER, ...purchase].join("\n"), ACCOUNT);
  const exchanged = { shares: { "PETIT SA": [10, 100] }, doubts: [] };
  expect(figuresOf(ACCOUNT, 2026)).toMatchObject(exchanged);

  await startWithAccount(ACCOUNT);
  await readExchange();
  const { transactions, editTransaction } = transactionStore.getState();
  const went = [...transactions.values()].find((row) => "quantity" in row && row.quantity === 100);
  // The user gives the answer by making the quantity negative. The cost stays unknown this time,
  // as no purchase was imported. If no row were found here, the doubts would remain and the
  // expectation below would fail.
  if (went) await editTransaction({ ...went, quantity: -100, userEdited: true } as typeof went);
  expect(figuresOf(ACCOUNT, 2026)).toMatchObject({
    shares: { "PETIT SA": [10, "unknown"] },
    doubts: [],
  });
});
