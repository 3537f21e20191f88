/*
 * Tells the application operations through broker files and checks that the same figures come out
 * whichever file is read first. A case holds what was typed beforehand, the files, the splits that
 * the market knows and the figures expected at the end. For each order the test empties the
 * account, enters the typed operations, reads the files one by one and compares through
 * expectShown. The operations are constants that several files share, because one purchase told by
 * two files of a broker must count once.
 */
import { afterEach, expect, test, vi } from "vitest";
import { brokerFile } from "../testing/brokerFiles";
import { setKnownSplits } from "../testing/knownMarket";
import {
  bareSymbol,
  enter,
  expectShown,
  type Figures,
  readFile,
  startWithEmptyAccount,
  typedEntry,
} from "../testing/tellApplication";
import {
  buy,
  exchange,
  type Operation,
  pay,
  SECURITIES,
  type Security,
  type Split,
  sell,
  split,
} from "../testing/trueHistory";

/*
 * Small histories that once ended in wrong figures, or in others when their files came in another
 * order. Each is told in every order.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

const {
  alphabetA,
  alphabetC,
  total,
  totalInNewYork,
  michelin,
  moneyLion,
  bnp,
  fundOfBnp,
  atosBefore,
  atos,
} = SECURITIES;
/** The market search doesn't know them. */
const apple = { ...alphabetA, name: "Apple Inc.", isin: "US0378331005", symbol: "AAPL" };
/**
 * What isn't overwritten comes from alphabetA by way of apple, so the two differ only in name,
 * ISIN and symbol.
 */
const hp: Security = { ...apple, name: "HP Inc.", isin: "US40434L1052", symbol: "HPQ" };
/**
 * The same share before its split: splitWithNewIsin starts from this ISIN, and the purchase after
 * it uses that of michelin.
 */
const michelinWithOldIsin: Security = { ...michelin, isin: "FR0000121261" };

/**
 * 10 shares at 50 with a fee of 1 cost 501, and 4 sold at 60 less 1 bring 239. The sale takes four
 * tenths of the cost, 200.4, so it gains 38.6, and 6 shares stay at 300.6. The cash is 239 - 501 =
 * -262.
 */
const purchase = buy("2025-01-10", total, [10, 50, 1]);
const sale = sell("2025-02-10", total, [4, 60, 1]);
/**
 * A function, so that each call makes a purchase of its own: twoPlans holds two that look alike
 * and must both count.
 */
const savingsPlan = () => buy("2025-01-10", total, [2, 50]);
const twoPlans = [savingsPlan(), savingsPlan()];

/**
 * The Trade Republic part of the four files that overlap: 501 and 601 buy 20 shares for 1102,
 * which the split makes 40. Selling 20 of them brings 799 for half the cost, 551, hence the gain
 * of 248. With 4 shares for 120 at the other broker, 24 remain at 671. The cash is 2000 - 501 -
 * 601 + 799 + 500 - 120 = 2077.
 */
const deposit = pay("2025-01-02", 2000);
const laterPurchase = buy("2025-02-10", total, [10, 60, 1]);
/**
 * The number beside a broker is what is held there just before the split, here 10 + 10. It must
 * agree with the purchases that a case tells for this broker.
 */
const splitOf20 = split("2025-03-03", total, [1, 2], { tradeRepublic: 20 });
const laterSale = sell("2025-04-10", total, [20, 40, 1]);

const twentyShares = buy("2025-01-10", total, [20, 50]);
/**
 * The 20 shares bought for 1000 become 80 at the same cost. One file of the case holds this split
 * alone, so in one of the orders it is read before any purchase is known.
 */
const splitInFour = split("2025-03-03", total, [1, 4], { tradeRepublic: 20 });
const tenShares = buy("2025-01-10", total, [10, 60]);
/**
 * One split meets 10 shares at one broker and 5 at the other. Together they become 15 × 4 = 60,
 * and their cost stays 600 + 300 = 900.
 */
const splitAtBoth = split("2025-03-03", total, [1, 4], { tradeRepublic: 10, saxo: 5 });
/**
 * 10 shares bought for 1000 become 40 under the new ISIN, and the later 10 for 300 must join them:
 * 50 shares for 1300.
 */
const splitWithNewIsin = split("2025-03-03", michelinWithOldIsin, [1, 4], { saxo: 10 });

const sharesOfAtos = buy("2025-01-10", atosBefore, [20, 50]);
/**
 * 20 old shares become 2 new ones, which keep the cost of 1000. With the 10 that laterAtos buys
 * for 500, 12 shares for 1500 remain.
 */
const sharesOfNewAtos = exchange("2025-04-24", [atosBefore, atos], {
  quantity: 20,
  ratio: [10, 1],
  priceEur: 500,
});

const laterAtos = buy("2025-08-04", atos, [10, 50]);

/**
 * The fees decide the result: 126 × 79.24 + 1 = 9985.24 and 6 × 50.03 + 1.95 = 302.13 make
 * 10287.37. A table that tells the same trades without fees mustn't lower it, nor add them a
 * second time.
 */
const tradesInDollars = [
  buy("2025-01-10", totalInNewYork, [126, 79.24, 1]),
  buy("2025-01-13", totalInNewYork, [6, 50.03, 1.95]),
];
/**
 * Two purchases that agree in everything a table shows. One case hands each to a different broker
 * through slice, while the table tells both, and 20 shares for 1002 must come out.
 */
const equalPurchases = [purchase, buy("2025-01-10", total, [10, 50, 1])];

const firstPart = buy("2025-01-31", total, [4, 50]);
/**
 * Takes over the order of the first part, so that order can't tell a second fill from a repeated
 * row. Only 4 + 6 shares for 500 are right, even when a third file repeats both.
 */
const secondPart = { ...buy("2025-02-03", total, [6, 50]), order: firstPart.order };
const sharesOfBnp = buy("2025-01-10", bnp, [10, 60]);
const sharesOfMichelin = buy("2025-01-10", michelin, [10, 30]);

const lines = (...rows: string[]) => rows.join("\n");
const SWISSQUOTE =
  "Date;Order #;Transaction;Symbol;Name;ISIN;Quantity;Unit price;Costs;Accrued Interest;Net Amount;Balance;Currency";
/**
 * All fields but the day are equal, the order number included, so the day alone keeps the rows
 * apart. Three months of 4.20 make 12.60.
 */
const interest = (day: string) =>
  `${day} 11:00:00;00000000;Interests;;;;1.0;4.20;0.00;0.00;4.20;1000.00;EUR`;
const SAXO =
  "ID client;Date d'opération;Type;Événement;Montant comptabilisé;Ordre ID;Symbole;Instrument";
const sharesOfOld = "1;2025-01-10;Opération;Acheter 10 @ 50,00 EUR;-500,00;77;OLD:xpar;Ancienne SA";
/**
 * The same event is booked twice, first without cash and a week later with 620. The 10 old shares
 * had cost 500, so no share remains and the gain is 120, whichever of the two rows is read first.
 */
const merger = (day: string, cash: string) =>
  `1;${day};Opération sur titres;Fusion;${cash};;OLD:xpar;Ancienne SA`;
/** Columns that were renamed in a spreadsheet: no broker's importer knows them. */
const renamed = (file = "") =>
  file.replace(
    /^.*/,
    "Jour,Date,Compte,Catégorie,Opération,Classe,Nom,ISIN,Quantité,Prix,Montant,Frais,Impôts,Devise,A,B,C,D,Référence,E,F,G,H",
  );

interface Case extends Partial<Figures> {
  name: string;
  /** Before any file is read. */
  typed?: Operation[];
  /**
   * The type allows undefined, but the test fails on such an entry before it reads any file.
   */
  files: (string | undefined)[];
  /** Those that the market data know. */
  splits?: Split[];
  /**
   * Pairs of quantity and cost in euros, one for each holding that remains, written here by rising
   * cost.
   */
  shares: Figures["shares"];
  cashEur: number;
}

/**
 * What is typed or told again by another export of the same broker counts once, but equal
 * purchases at two brokers count twice: 2 shares at 50 from each make 4 for 200. One symbol may
 * also stand for two securities: ML is 12 shares for 360 in Paris and 6 for 480 in New York.
 */
const CASES: Case[] = [
  {
    name: "four files that overlap",
    files: [
      brokerFile("tradeRepublic", [deposit, purchase, laterPurchase]),
      brokerFile("tradeRepublic", [laterPurchase, splitOf20, laterSale]),
      brokerFile("tradeRepublicStatement", [deposit, purchase, laterPurchase, laterSale]),
      brokerFile("trading212", [pay("2025-05-02", 500), buy("2025-05-05", total, [4, 30])]),
    ],
    shares: [[24, 671]],
    cashEur: 2077,
    contributionsEur: 2500,
    gains: [248],
  },
  {
    name: "a company and its fund",
    typed: [sharesOfBnp],
    files: [
      brokerFile("tradeRepublic", [sharesOfBnp]),
      brokerFile("fortuneo", [buy("2025-01-13", fundOfBnp, [5, 20])]),
    ],
    shares: [
      [5, 100],
      [10, 600],
    ],
    cashEur: -700,
  },
  {
    name: "two companies that are both an Inc.",
    typed: [buy("2025-01-10", apple, [10, 60])],
    files: [brokerFile("tradeRepublic", [buy("2025-01-13", hp, [5, 20])])],
    shares: [
      [5, 100],
      [10, 600],
    ],
    cashEur: -700,
  },
  {
    name: "ML in Paris and ML in New York",
    typed: [sharesOfMichelin],
    files: [
      brokerFile("trading212", [sharesOfMichelin, buy("2025-01-13", moneyLion, [5, 80])]),
      brokerFile("saxo", [buy("2025-02-10", michelin, [2, 30])], { withoutIsin: true }),
      brokerFile("saxo", [buy("2025-02-13", moneyLion, [1, 80])], { withoutIsin: true }),
    ],
    shares: [
      [12, 360],
      [6, 480],
    ],
    cashEur: -840,
  },
  {
    name: "one name for two listings, and for two classes of shares",
    files: [
      brokerFile("trading212", [
        buy("2025-01-10", total, [10, 10]),
        buy("2025-01-13", totalInNewYork, [10, 20]),
      ]),
      brokerFile("saxo", [buy("2025-01-10", alphabetA, [10, 30])], { withoutIsin: true }),
      brokerFile("saxo", [buy("2025-01-13", alphabetC, [10, 40])], { withoutIsin: true }),
    ],
    shares: [
      [10, 100],
      [10, 200],
      [10, 300],
      [10, 400],
    ],
    cashEur: -1000,
  },
  {
    name: "TTE that was typed in euros",
    typed: [purchase],
    files: [brokerFile("tradeRepublic", [purchase]), brokerFile("tradeRepublic", [sale])],
    shares: [[6, 300.6]],
    cashEur: -262,
    gains: [38.6],
  },
  {
    name: "a split alone, and the whole history",
    files: [
      brokerFile("tradeRepublic", [splitInFour]),
      brokerFile("tradeRepublic", [twentyShares, splitInFour]),
    ],
    shares: [[80, 1000]],
    cashEur: -1000,
  },
  {
    name: "a split of 10 shares at one broker and 5 at another",
    splits: [splitAtBoth],
    files: [
      brokerFile("tradeRepublic", [tenShares, splitAtBoth]),
      brokerFile("saxo", [buy("2025-01-10", total, [5, 60]), splitAtBoth]),
    ],
    shares: [[60, 900]],
    cashEur: -900,
  },
  {
    name: "a split that brought a new ISIN",
    splits: [splitWithNewIsin],
    files: [
      brokerFile("saxo", [buy("2025-01-10", michelinWithOldIsin, [10, 100]), splitWithNewIsin]),
      brokerFile("saxo", [buy("2025-05-05", michelin, [10, 30])]),
    ],
    shares: [[50, 1300]],
    cashEur: -1300,
  },
  {
    name: "a symbol that has another ISIN since an exchange, and was typed",
    typed: [sharesOfAtos],
    files: [
      brokerFile("tradeRepublic", [sharesOfAtos]),
      brokerFile("tradeRepublic", [sharesOfNewAtos]),
      brokerFile("tradeRepublic", [laterAtos]),
    ],
    shares: [[12, 1500]],
    cashEur: -1500,
  },
  {
    name: "the same, of which only one of the broker's two exports tells the exchange",
    typed: [sharesOfAtos],
    files: [
      brokerFile("tradeRepublicStatement", [sharesOfAtos, laterAtos]),
      brokerFile("tradeRepublic", [sharesOfAtos, sharesOfNewAtos, laterAtos]),
    ],
    shares: [[12, 1500]],
    cashEur: -1500,
  },
  {
    name: "two equal rows of one day",
    files: [
      brokerFile("tradeRepublicStatement", twoPlans),
      brokerFile("tradeRepublicStatement", [...twoPlans, pay("2025-02-10", 500)]),
      brokerFile("tradeRepublic", twoPlans),
    ],
    shares: [[4, 200]],
    cashEur: 300,
    contributionsEur: 500,
  },
  {
    name: "equal purchases at two brokers",
    files: [
      brokerFile("tradeRepublic", [savingsPlan()]),
      brokerFile("trading212", [savingsPlan()]),
    ],
    shares: [[4, 200]],
    cashEur: -200,
  },
  {
    name: "an order that was filled on two days",
    files: [
      brokerFile("saxo", [firstPart]),
      brokerFile("saxo", [secondPart]),
      brokerFile("saxo", [firstPart, secondPart]),
    ],
    shares: [[10, 500]],
    cashEur: -500,
  },
  {
    name: "rows without an order, which are all called 00000000",
    files: [
      lines(SWISSQUOTE, interest("31-01-2025")),
      lines(SWISSQUOTE, interest("28-02-2025")),
      lines(SWISSQUOTE, interest("31-03-2025"), interest("28-02-2025"), interest("31-01-2025")),
    ],
    shares: [],
    cashEur: 12.6,
  },
  {
    name: "fees in a broker's older export and in that of his app",
    files: [
      brokerFile("tradeRepublicStatement", [purchase, sale]),
      brokerFile("tradeRepublic", [purchase, sale]),
    ],
    shares: [[6, 300.6]],
    cashEur: -262,
    gains: [38.6],
  },
  {
    name: "a broker's file, and the same with renamed columns",
    files: [
      brokerFile("tradeRepublic", [purchase, sale]),
      renamed(brokerFile("tradeRepublic", [purchase, sale])),
    ],
    shares: [[6, 300.6]],
    cashEur: -262,
    gains: [38.6],
  },
  {
    name: "a table of one's own without fees, with rounded prices, that is read twice",
    files: [
      brokerFile("saxo", tradesInDollars),
      brokerFile("ownTable", tradesInDollars),
      brokerFile("ownTable", tradesInDollars),
    ],
    shares: [[132, 10_287.37]],
    cashEur: -10_287.37,
  },
  {
    name: "such a table, and a bank whose amounts in euros hold the fee",
    files: [brokerFile("boursobank", tradesInDollars), brokerFile("ownTable", tradesInDollars)],
    shares: [[132, 10_287.37]],
    cashEur: -10_287.37,
  },
  {
    name: "such a table, and equal purchases at two brokers, of whom one tells his twice",
    files: [
      brokerFile("ownTable", equalPurchases),
      brokerFile("tradeRepublic", equalPurchases.slice(0, 1)),
      brokerFile("fortuneo", equalPurchases.slice(1)),
      brokerFile("fortuneo", [...equalPurchases.slice(1), sharesOfMichelin]),
    ],
    shares: [
      [10, 300],
      [20, 1002],
    ],
    cashEur: -1302,
  },
  {
    name: "a merger whose cash came later",
    files: [
      lines(SAXO, sharesOfOld, merger("2025-03-28", "0,00")),
      lines(SAXO, merger("2025-04-04", "620,00")),
      lines(SAXO, sharesOfOld, merger("2025-03-28", "0,00"), merger("2025-04-04", "620,00")),
    ],
    shares: [],
    cashEur: 120,
    gains: [120],
  },
];

/**
 * Puts each item first in turn, followed by every order of the others, so 3 files give 6 orders
 * and 4 give 24. Items are taken out by their place, which keeps equal ones apart, and toSpliced
 * leaves the list that was passed in as it is.
 */
function ordersOf<Item>(items: readonly Item[]): Item[][] {
  if (items.length < 2) return [[...items]];
  return items.flatMap((first, index) =>
    ordersOf(items.toSpliced(index, 1)).map((others) => [first, ...others]),
  );
}

// The name is taken out so that figures holds nothing but what expectShown is to compare.
test.each(CASES)("$name", async ({ name: _, typed = [], files, splits = [], ...figures }) => {
  setKnownSplits(splits);
  // Numbered before the files are reordered, so that a failure can name the order by their places
  // in the case.
  const numbered = files.map((file, index) => ({ number: index + 1, text: file ?? "" }));
  expect(files.every(Boolean)).toBe(true);
  for (const order of ordersOf(numbered)) {
    await startWithEmptyAccount();
    // Typed entries come before the files in each round; only the files change places.
    for (const operation of typed) await enter(typedEntry(operation, bareSymbol));
    for (const { text } of order) await readFile(text);
    const told = order.map(({ number }) => number).join(", ");
    // The defaults stand before the case's own figures, which override them. A case that names no
    // contributions or gains therefore claims that there are none.
    expectShown({ contributionsEur: 0, gains: [], ...figures }, `files in the order ${told}`);
  }
});
