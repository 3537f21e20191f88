/*
 * Reads the same broker history cut into files in different ways and checks that the account ends
 * up the same each time. A story gives two pieces of rows; the main test builds a text from each
 * piece and one from both, then plays fourteen reading orders, each on a fresh account, against
 * one expected result. The later tests cover what a file tells without its counterpart: a
 * cancellation of something unknown, shares moved between brokers, and shares that were typed by
 * hand. Each test starts an empty account, reads its files one after another, then asks figuresOf
 * for the outcome.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { setDay } from "../testing/clock";
import { figuresOf } from "../testing/importedFiles";
import { position } from "../testing/positions";
import { readFile, startWithEmptyAccount, turnTo } from "../testing/tellApplication";

/*
 * What one file of a broker can't know, since another one tells the rest: in pieces, as a whole, in any
 * order and read twice.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  // Vitest hoists this mock above the imports, so the helper has to be imported inside the
  // factory. The known market is spread last: its functions replace the real ones of the same
  // name, and the rest of the module stays real.
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
// Fake timers installed by one test would otherwise still hold the clock in the next.
afterEach(() => vi.useRealTimers());

/**
 * Rows with the result they must lead to. Expectations that a story leaves out count as empty, so
 * a story without boxes or doubts also asserts that there are none.
 */
interface Story {
  name: string;
  header: string;
  /** Each file's own rows, oldest first. */
  pieces: readonly [first: string, second: string];
  /** How a whole file says otherwise what the pieces say. */
  inWhole?: (rows: string) => string;
  /**
   * Each pair is a quantity with the cost of the whole line, not of one share: 5 shares left from
   * 10 that cost 40 in all are [5, 20].
   */
  shares?: readonly (readonly [quantity: number, costEur: number])[];
  /**
   * The balance after all rows, so purchases alone leave it negative: paying 30 and 10, then
   * selling for 30, gives -10.
   */
  cashEur: number;
  /**
   * Keep the keys in the order in which figuresOf gives them: the comparison is made on JSON text,
   * where "2DC" before "2AB" differs from the reverse.
   */
  boxes?: Record<string, number>;
  doubts?: string[];
}

/**
 * Column names as the reader meets them on a file's first line. The rows below must keep the same
 * number and order of fields.
 */
const FORTUNEO =
  "libellé;Opération;Place;Date;Qté;Prix d'éxé;Montant brut;Courtage/Prélèvement;Montant net;Devise;";
const SWISSQUOTE =
  "Date;Order #;Transaction;Symbol;Name;ISIN;Quantity;Unit price;Costs;Accrued Interest;Net Amount;Balance;Currency";
const SAXO =
  "ID client;Date d'opération;Type;Événement;Montant comptabilisé;Ordre ID;Symbole;Instrument";
/**
 * Unlike the others, this format has a header line for each section, and a row names its section
 * in its first field. The headers can therefore all stand at the top, before rows of either kind.
 */
const INTERACTIVE_BROKERS = `Statement,Header,Field Name,Field Value
Dividends,Header,Currency,Date,Description,Amount
Withholding Tax,Header,Currency,Date,Description,Amount,Code`;
const TRADE_REPUBLIC =
  "datetime,date,account_type,category,type,asset_class,name,symbol,shares,price,amount,fee,tax,currency,original_amount,original_currency,fx_rate,description,transaction_id,counterparty_name,counterparty_iban,payment_reference,mcc_code";
/**
 * Amounts use a decimal comma here, which is why the rows quote them: "-0,75" must stay one field.
 */
const DEGIRO = "Date,Heure,Date de,Produit,Code ISIN,Description,FX,Mouvements,,Solde,,ID Ordre";

/**
 * Dividend and tax rows share this text, and differ in what follows it. It holds no comma, since
 * the rows insert it unquoted into comma-separated fields.
 */
const PAID = "AAA(US0000000001) Cash Dividend EUR 1.00 per Share";

/**
 * Amounts are chosen so that a row dropped or counted twice changes the result. When a tax of 15
 * is given back and withheld again, the second file repeats a row of the first word for word: 100
 * - 15 + 15 - 15 = 85. Taking that row for one already read would leave 100, while counting it
 * again in a whole file read after the pieces would leave 70.
 */
const STORIES: Story[] = [
  {
    name: "Fortuneo exchanges 40 shares for 10, of which an earlier file tells the most",
    header: FORTUNEO,
    pieces: [
      "PETIT SA;Achat Comptant;;05/01/2026;30.0;1.0;-30.0;0.0;-30.0;EUR;",
      `PETIT SA;Achat Comptant;;03/03/2026;10.0;1.0;-10.0;0.0;-10.0;EUR;
PETIT SA;OST de mutation - Echange automatique;;05/06/2026;10.0;0.0;0.0;0.0;0.0;EUR;
PETIT SA;OST de mutation - Echange automatique;;05/06/2026;40.0;0.0;0.0;0.0;0.0;EUR;
PETIT SA;Vente comptant;;01/10/2026;5.0;6.0;30.0;0.0;30.0;EUR;`,
    ],
    shares: [[5, 20]],
    cashEur: -10,
    boxes: { "3VG": 10 },
  },
  {
    name: "Fortuneo exchanges shares for those of another company",
    header: FORTUNEO,
    pieces: [
      "ANCIENNE SA;Achat Comptant;;05/01/2026;40.0;1.0;-40.0;0.0;-40.0;EUR;",
      `NOUVELLE SA;OST de mutation - Echange automatique;;05/06/2026;10.0;0.0;0.0;0.0;0.0;EUR;
ANCIENNE SA;OST de mutation - Echange automatique;;05/06/2026;40.0;0.0;0.0;0.0;0.0;EUR;
NOUVELLE SA;Vente comptant;;01/10/2026;5.0;6.0;30.0;0.0;30.0;EUR;`,
    ],
    shares: [[5, 20]],
    cashEur: -10,
    boxes: { "3VG": 10 },
  },
  ...[
    ["Sell", "Reversal (Sale)", "Sale (Reversed)"],
    ["Verkauf", "Storno (Verkauf)", "Verkauf (Storniert)"],
  ].map(
    ([sale = "", reversal = "", reversed = ""]): Story => ({
      name: `Swissquote takes a sale back: ${reversal}`,
      header: SWISSQUOTE,
      pieces: [
        `02-03-2026 09:00:00;10000002;Buy;EXM;Exemple SA;FR0000000001;20.0;40.00;4.00;0.00;-804.00;0;EUR
02-06-2026 10:00:00;10000005;${sale};EXM;Exemple SA;FR0000000001;10.0;90.00;4.00;0.00;896.00;0;EUR`,
        `03-06-2026 10:00:00;10000005;${reversal};EXM;Exemple SA;FR0000000001;10.0;90.00;4.00;0.00;-896.00;0;EUR
04-07-2026 09:00:00;10000006;Sell;EXM;Exemple SA;FR0000000001;5.0;50.00;0.00;0.00;250.00;0;EUR`,
      ],
      // A string pattern replaces its first match alone. The pieces are joined oldest first, so
      // that is the sale taken back; the real sale of 5 shares in July keeps its word. It brings
      // 250 for a cost of 5 × 40.20 = 201, hence the gain of 49.
      inWhole: (rows) => rows.replace(`;${sale};`, `;${reversed};`),
      shares: [[15, 603]],
      cashEur: -554,
      boxes: { "3VG": 49 },
    }),
  ),
  {
    name: "Saxo pays twice the same for the shares of one merger",
    header: SAXO,
    pieces: [
      `1;2026-01-10;Opération;Acheter 10 @ 10,00 EUR;-100;77;OLD:xpar;Ancienne SA
1;2026-05-01;Opération sur titres;Fusion;60;;OLD:xpar;Ancienne SA`,
      "1;2026-05-08;Opération sur titres;Fusion;60;;OLD:xpar;Ancienne SA",
    ],
    cashEur: 20,
    boxes: { "3VG": 20 },
    // This file never says whether other shares came too.
    doubts: ["takeover"],
  },
  {
    name: "Interactive Brokers gives a tax back and withholds less",
    header: INTERACTIVE_BROKERS,
    pieces: [
      `Dividends,Data,EUR,2026-03-02,${PAID} (Ordinary Dividend),100
Withholding Tax,Data,EUR,2026-03-02,${PAID} - US Tax,-30,`,
      `Withholding Tax,Data,EUR,2026-03-02,${PAID} - US Tax,30,
Withholding Tax,Data,EUR,2026-03-02,${PAID} - US Tax,-15,`,
    ],
    cashEur: 85,
    boxes: { "2DC": 100, "2AB": 15 },
  },
  {
    name: "Interactive Brokers gives a tax back and withholds the same again",
    header: INTERACTIVE_BROKERS,
    pieces: [
      `Dividends,Data,EUR,2026-03-02,${PAID} (Ordinary Dividend),100
Withholding Tax,Data,EUR,2026-03-02,${PAID} - US Tax,-15,`,
      `Withholding Tax,Data,EUR,2026-03-02,${PAID} - US Tax,15,
Withholding Tax,Data,EUR,2026-03-02,${PAID} - US Tax,-15,`,
    ],
    cashEur: 85,
    boxes: { "2DC": 100, "2AB": 15 },
  },
  {
    name: "Interactive Brokers tells a tax before its dividend",
    header: INTERACTIVE_BROKERS,
    pieces: [
      `Withholding Tax,Data,EUR,2026-03-02,${PAID} - US Tax,-15,`,
      `Dividends,Data,EUR,2026-03-02,${PAID} (Ordinary Dividend),100`,
    ],
    cashEur: 85,
    boxes: { "2DC": 100, "2AB": 15 },
  },
  {
    name: "Interactive Brokers takes a dividend back and pays less",
    header: INTERACTIVE_BROKERS,
    pieces: [
      `Dividends,Data,EUR,2026-03-02,${PAID} (Ordinary Dividend),100
Withholding Tax,Data,EUR,2026-03-02,${PAID} - US Tax,-15,`,
      `Dividends,Data,EUR,2026-03-02,${PAID} (Ordinary Dividend),-100
Dividends,Data,EUR,2026-03-02,${PAID} (Ordinary Dividend),80
Withholding Tax,Data,EUR,2026-03-02,${PAID} - US Tax,15,
Withholding Tax,Data,EUR,2026-03-02,${PAID} - US Tax,-12,`,
    ],
    cashEur: 68,
    boxes: { "2DC": 80, "2AB": 12 },
  },
  {
    name: "Interactive Brokers takes a dividend back and pays it again",
    header: INTERACTIVE_BROKERS,
    pieces: [
      `Dividends,Data,EUR,2026-03-02,${PAID} (Ordinary Dividend),100
Withholding Tax,Data,EUR,2026-03-02,${PAID} - US Tax,-15,`,
      `Dividends,Data,EUR,2026-03-02,${PAID} (Ordinary Dividend),-100
Dividends,Data,EUR,2026-03-02,${PAID} (Ordinary Dividend),100
Withholding Tax,Data,EUR,2026-03-02,${PAID} - US Tax,15,
Withholding Tax,Data,EUR,2026-03-02,${PAID} - US Tax,-15,`,
    ],
    cashEur: 85,
    boxes: { "2DC": 100, "2AB": 15 },
  },
  {
    name: "shares leave Trade Republic",
    header: TRADE_REPUBLIC,
    pieces: [
      `2026-01-10T09:00:00.000Z,2026-01-10,DEFAULT,TRADING,BUY,STOCK,Alpha,US0000000001,10,10,-100,,,EUR,,,,,i1,,,,
2026-01-11T09:00:00.000Z,2026-01-11,DEFAULT,TRADING,BUY,STOCK,Alpha,US0000000001,10,20,-200,,,EUR,,,,,i2,,,,`,
      "2026-03-10T09:00:00.000Z,2026-03-10,DEFAULT,DELIVERY,FREE_RECEIPT,STOCK,Alpha,US0000000001,-10,,,,,EUR,,,,,i3,,,,",
    ],
    shares: [[10, 150]],
    cashEur: -300,
  },
  {
    name: "DEGIRO withholds the same tax a second time, weeks later",
    header: DEGIRO,
    pieces: [
      `02-03-2026,07:10,01-03-2026,EXEMPLE SA,US0000000001,Dividende,,EUR,"10,00",EUR,"10,00",
02-04-2026,07:10,01-03-2026,EXEMPLE SA,US0000000001,Impôts sur dividende,,EUR,"-0,75",EUR,"9,25",`,
      `02-05-2026,07:10,01-03-2026,EXEMPLE SA,US0000000001,Impôts sur dividende,,EUR,"-0,75",EUR,"8,50",`,
    ],
    cashEur: 8.5,
    boxes: { "2DC": 10, "2AB": 1.5 },
  },
];

/** The first and the second piece, and the whole. */
const ORDERS = "12 21 W 12W 21W W12 W21 1W 2W W1 W2 WW 1212 12W12".split(" ");

// One test per story goes through all orders, so that a failure lists each order that went wrong
// beside those that didn't.
test.each(STORIES)("$name", async ({ header, pieces, inWhole = (rows) => rows, ...story }) => {
  const { shares = [], cashEur, boxes = {}, doubts = [] } = story;
  // Stories are written oldest first, but these files list the newest row first, except at
  // Interactive Brokers, whose rows keep their order. The split is on line ends, so a row must fit
  // on one line.
  const file = (rows: string) => {
    const lines = rows.split("\n");
    return [header, ...(header === INTERACTIVE_BROKERS ? lines : lines.toReversed())].join("\n");
  };
  // The keys are the single characters that the orders are made of. The whole is joined before it
  // is reversed, which keeps its dates in sequence across both pieces.
  const texts = new Map([
    ["1", file(pieces[0])],
    ["2", file(pieces[1])],
    ["W", file(inWhole(pieces.join("\n")))],
  ]);
  const shown: string[] = [];
  // Text makes each outcome one line of a diff. It also makes the order of properties count, so
  // shares is put first on both sides.
  const told = (figures: object) => JSON.stringify(figures);
  for (const order of ORDERS) {
    // Without a new account, the files of the previous order would count as already read.
    await startWithEmptyAccount();
    // Iterates over characters: "12W" reads the first piece, the second and then the whole. Each
    // reading ends before the next begins, as the order is what is tested.
    for (const name of order) await readFile(texts.get(name) ?? "");
    // The record's keys are dropped, since stories tell quantities and costs but not how a holding
    // is identified.
    const { shares, ...figures } = figuresOf("cto", 2026);
    shown.push(`${order} ${told({ shares: Object.values(shares), ...figures })}`);
  }
  const right = told({ shares, cashEur, boxes, doubts });
  // The order's name is in both texts, so an unequal line tells which sequence of files led to it.
  expect(shown).toEqual(ORDERS.map((order) => `${order} ${right}`));
});

test.each([
  {
    name: "a sale at Swissquote",
    header: SWISSQUOTE,
    rows: "03-06-2026 10:00:00;10000005;Reversal (Sale);EXM;Exemple SA;FR0000000001;10.0;90.00;4.00;0.00;-896.00;0;EUR",
  },
  {
    name: "a purchase at Fortuneo",
    header: FORTUNEO,
    rows: "PETIT SA;ANNUL. Achat Comptant;;05/01/2026;30.0;1.0;30.0;0.0;30.0;EUR;",
  },
  {
    name: "a dividend at Interactive Brokers",
    header: INTERACTIVE_BROKERS,
    rows: `Dividends,Data,EUR,2026-03-02,${PAID} (Ordinary Dividend),-100`,
  },
  {
    name: "a tax at Interactive Brokers",
    header: INTERACTIVE_BROKERS,
    rows: `Withholding Tax,Data,EUR,2026-03-02,${PAID} - US Tax,15,`,
  },
])("what takes back $name that nobody has told is asked about", async ({ header, rows }) => {
  // The account has no earlier row, so the cancellation has nothing to match.
  await startWithEmptyAccount();
  await readFile([header, rows].join("\n"));
  // The amount must not reach the cash either: the reversed sale of 896 leaves 0, not -896, and a
  // doubt stands in its place.
  const nothing = { shares: {}, cashEur: 0, boxes: {}, doubts: ["cancelled"] };
  expect(figuresOf("cto", 2026)).toEqual(nothing);
});

describe("shares that go from one broker to another keep their cost", () => {
  // Fills in the constant columns of a Trade Republic row. The figures run from the type to the
  // amount, so a row without price and amount must still end with their two commas.
  const row = (id: string, day: string, figures: string) =>
    `2026-${day}T09:00:00.000Z,2026-${day},DEFAULT,TRADING,${figures},,,EUR,,,,,${id},,,,`;
  // Two purchases cost 300 for 20 shares, an average of 15. The 10 that leave therefore take 150
  // with them and leave 150 behind.
  const sent = [
    TRADE_REPUBLIC,
    row("i1", "01-10", "BUY,STOCK,Alpha,US0000000001,10,10,-100"),
    row("i2", "01-11", "BUY,STOCK,Alpha,US0000000001,10,20,-200"),
    row("i3", "03-10", "FREE_RECEIPT,STOCK,Alpha,US0000000001,-10,,"),
  ].join("\n");
  // The arrival states a price of 0, so the cost can come from the sender's file alone. The added
  // column gives the ISIN that both files share.
  const arrived = `${SAXO};Code ISIN de l'instrument
1;2026-03-12;Opération;Transfert entrant 10 @ 0,00 EUR;0;;ALP:xnas;Alpha;US0000000001`;
  // No ISIN here, and the name is in capitals: the match has to do with the name, the quantity and
  // the near date.
  const arrivedAtFortuneo = `${FORTUNEO}
ALPHA;Transfert de portefeuille entrant;;12/03/2026;10.0;0.0;0.0;0.0;0.0;EUR;`;

  // Within one account both halves join again as 20 shares for 300. Between two accounts they stay
  // apart, at 150 each.
  test.each<[string, string, string, [number, number][]]>([
    ["of the same account", "cto", arrived, [[20, 300]]],
    [
      "of another account",
      "other",
      arrivedAtFortuneo,
      [
        [10, 150],
        [10, 150],
      ],
    ],
  ])("%s", async (_name, account, arrival, expected) => {
    const files: [string, string][] = [
      ["cto", sent],
      [account, arrival],
    ];
    // The arrival may be read before anything is known of the purchases, and the cost must still
    // follow once the sender's file comes.
    for (const inOrder of [files, files.toReversed()]) {
      await startWithEmptyAccount("other");
      for (const [id, text] of inOrder) {
        // Has to come before the reading, which puts the rows into the account turned to.
        turnTo(id);
        await readFile(text);
      }
      const { shares, cashEur } = figuresOf("cto", 2026);
      // Cash stays at the 300 paid for the purchases: moving shares neither costs nor brings
      // money.
      expect({ shares: Object.values(shares), cashEur }).toEqual({
        shares: expected,
        cashEur: -300,
      });
    }
  });
});

// Typed shares have no purchase row in any file. Sending 10 of 40 away leaves 30 for 300, while an
// exchange of 40 for 10 keeps the whole cost of 400.
test.each([
  {
    name: "Trade Republic sends some away",
    file: `${TRADE_REPUBLIC}
2025-03-10T09:00:00.000Z,2025-03-10,DEFAULT,DELIVERY,FREE_RECEIPT,STOCK,Petit SA,FR0000000001,-10,,,,,EUR,,,,,i3,,,,`,
    shares: [30, 300],
  },
  {
    name: "Fortuneo exchanges them",
    file: `${FORTUNEO}
PETIT SA;OST de mutation - Echange automatique;;05/06/2025;10.0;0.0;0.0;0.0;0.0;EUR;
PETIT SA;OST de mutation - Echange automatique;;05/06/2025;40.0;0.0;0.0;0.0;0.0;EUR;`,
    shares: [10, 400],
  },
])("shares that were typed: $name", async ({ file, shares }) => {
  await startWithEmptyAccount();
  // Set before the position is added, and earlier than the rows of March and June, so that they
  // act on shares already held.
  setDay("2025-02-01");
  const named = { ticker: "PETIT SA", nom: "Petit SA", isin: "FR0000000001", devise: "EUR" };
  // The cost is per share here, unlike in the expected pairs: 40 at 10 make 400.
  const line = { ...named, quantite: 40, prixRevient: 10, compteId: "cto" };
  await portfolioStore.getState().addPosition(position({ ...line, compte: "CTO" }));
  await readFile(file);
  // A list of exactly one line: the file must change the typed holding, not add a second one
  // beside it.
  expect(Object.values(figuresOf("cto", 2025).shares)).toEqual([shares]);
});
