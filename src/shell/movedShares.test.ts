/*
 * Checks what shares cost, and how many are counted, when they arrive from another broker in a
 * file that doesn't say what was paid for them. The tests feed broker files and hand-made entries
 * into the shared stores, then compare holdings and tax boxes, while previewOf shows what an
 * import would ask or recognise before it is read. The cost may come from the account the shares
 * left, from the user's answer or from purchases read later. Steps within a test build on each
 * other, so their order is part of the case.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { findAccount } from "../core/accounts/rules";
import { lacksCost } from "../core/journal/families";
import type { TypedChoice } from "../core/journal/importing/typedDecision";
import { transactionStore } from "../core/journal/transactionStore";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { forecastImport, importForAccount } from "../features/import/dialog/accountImport";
import { readImportFile } from "../features/import/files/readImportFile";
import { runImport } from "../features/import/registry";
import { editedEntry } from "../features/journal/form/editedEntry";
import { transactionToFormState } from "../features/journal/form/manualTxForm";
import { taxSummary } from "../features/taxSummary/taxSummary";
import { brokerFile } from "../testing/brokerFiles";
import { correct } from "../testing/entries";
import { currentHoldings } from "../testing/holdings";
import { figuresOf } from "../testing/importedFiles";
import {
  enter,
  readFile,
  startWithEmptyAccount,
  turnTo,
  typedEntry,
  typeFigures,
} from "../testing/tellApplication";
import { buy, move, SECURITIES, truthOf } from "../testing/trueHistory";

/* Shares that go from one broker to another: none tells what they had cost. */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
beforeEach(() => startWithEmptyAccount("other"));
afterEach(() => vi.useRealTimers());

const ISIN = "FR0000000001";

/** 20 shares for 100 € each, and 10 of them go. */
const LEAVING = `Action,Time (UTC),ISIN,Ticker,Name,ID,No. of shares,Price / share,Currency (Price / share),Exchange rate,Total,Currency (Total)
Market buy,2025-01-06 10:00:00,${ISIN},EXM,Exemple SA,E1,20,100,EUR,1,2000,EUR
Transfer out,2025-03-03 10:00:00,${ISIN},EXM,Exemple SA,E2,10,,,,,`;

const SAXO =
  "ID client;Date d'opération;Type;Événement;Montant comptabilisé;Taux de change;Symbole;Instrument;Code ISIN de l'instrument";
/**
 * The price stands inside the event text, and the amount stays 0 for an arrival because no cash is
 * booked.
 */
const saxoRow = (day: string, event: string, amount = 0) =>
  `1;${day};Opération;${event} EUR;${amount};1;EXM:xpar;Exemple SA;${ISIN}`;
/** They come at the price of that day, and are sold for 2,100 €. */
const ARRIVAL = [
  SAXO,
  saxoRow("2025-03-06", "Transfert entrant 10 @ 200,00"),
  saxoRow("2025-06-02", "Vendre -10 @ 210,00", 2100),
].join("\n");

const salesWithoutCost = () => {
  const { journal, accounts } = currentHoldings();
  return taxSummary(journal, accounts, { year: 2025, accountId: "other" }).salesWithoutCost;
};

/**
 * Takes a file through reading, parsing and matching to one account, then returns the forecast in
 * place of calling readFile. An undefined areArrivalsOnTop stands for a user who hasn't answered.
 */
async function previewOf(text: string, accountId = "other", areArrivalsOnTop?: boolean) {
  const { accounts } = portfolioStore.getState();
  const account = findAccount(accounts, accountId);
  if (!account) throw new Error("There is no such account");
  const result = runImport(await readImportFile(new File([text], "export.csv")), account.id);
  const journal = transactionStore.getState();
  const one = importForAccount({ result, snapshot: [] }, account, new Map(), journal);
  const choices = { typed: "typed", figures: "included", areArrivalsOnTop } as const;
  return forecastImport(one, choices, journal, portfolioStore.getState());
}

const arrivalsAskedAbout = async (text: string) =>
  (await previewOf(text)).arrivals.map(({ quantity }) => quantity);

describe("shares that leave Trading 212 for Saxo take their cost along", () => {
  // readFile is given no account here, so each step first turns to the one its file belongs to.
  const leave = () => {
    turnTo("cto");
    return readFile(LEAVING);
  };
  const arrive = () => {
    turnTo("other");
    return readFile(ARRIVAL);
  };
  /** As it was once recommended where shares arrive without a cost. */
  const takeOut = () =>
    enter(
      correct(-10, {
        accountId: "cto",
        ticker: ISIN,
        isin: ISIN,
        date: "2025-03-06T23:59:39.000Z",
      }),
    );

  // In the last case the user's own -10 and the broker's transfer of 10 tell of the same shares,
  // three days apart. Counting both would leave 20 - 10 - 10 = 0 in the old account instead of 10.
  test.each([
    ["before they come", [leave, arrive]],
    ["after they have come", [arrive, leave]],
    ["and the user has taken them out himself", [arrive, takeOut, leave]],
  ])("%s", async (_name, steps) => {
    for (const step of steps) await step();
    // 2,100 for what had cost 1,000.
    expect(figuresOf("other", 2025).boxes).toEqual({ "3VG": 1100 });
    // Half of the 2,000 cost stays with the 10 shares that are left. Cash is -2,000 because the
    // file has a purchase but no deposit, and the transfer brings no money in.
    expect(figuresOf("cto", 2025)).toMatchObject({
      shares: { [ISIN]: [10, 1000] },
      cashEur: -2000,
    });
    expect(salesWithoutCost()).toEqual([]);
  });

  test("and are asked about once where nobody tells it", async () => {
    expect(await arrivalsAskedAbout(ARRIVAL)).toEqual([10]);
    await arrive();
    // Once read, the arrival is no longer asked about, but its sale of 10 stays listed as lacking
    // a cost.
    expect(salesWithoutCost()).toMatchObject([{ quantitySold: 10 }]);
    expect(await arrivalsAskedAbout(ARRIVAL)).toEqual([]);
  });

  test("and aren't asked about where the other account tells it", async () => {
    await leave();
    expect(await arrivalsAskedAbout(ARRIVAL)).toEqual([]);
  });
});

/** What one of the shares had cost that came without a price. */
async function answerCosts(priceLocal: string): Promise<void> {
  // The filter makes its list before the first entry is changed, so answering one doesn't disturb
  // the loop.
  for (const entry of currentHoldings().journal.filter(lacksCost)) {
    const stored = transactionStore.getState().getById(entry.id);
    const form = transactionToFormState(entry);
    // The form wants the total as well as the price: 25 for each of 30 shares gives 750. Number()
    // needs a decimal point, so a price with a comma would give NaN.
    const amountEur = String(Number(priceLocal) * Number(form.quantity));
    if (stored) await enter(editedEntry(stored, { ...form, priceLocal, amountEur }, entry));
  }
}

describe("a deposit of shares is an arrival", () => {
  // The earlier bank's file names the share but has no ISIN column. It tells of 30 bought at 20,
  // two months before the deposit.
  const BOUGHT = `libellé;Opération;Place;Date;Qté;Prix d'éxé;Montant brut;Courtage/Prélèvement;Montant net;Devise;
EXEMPLE SA;Achat Comptant;Euronext;06/01/2025;30.0;20.0;-600.0;0.0;-600.0;EUR;`;

  test.each([
    [
      "at BoursoBank",
      `Date opération;Date valeur;Opération;Valeur;Code ISIN;Montant;Quantité;Cours
03/03/2025;03/03/2025;DEPOT DE TITRES VIFS;EXEMPLE SA;${ISIN};0,00;30;25,00 €
02/06/2025;04/06/2025;VENTE COMPTANT;EXEMPLE SA;${ISIN};300,00;10;30,00 €`,
    ],
    [
      "at Bourse Direct",
      `Date;Désignation;Titre;ISIN;Qté;Cours;Débit (€);Crédit (€)
03/03/2025;DEPOT DE TITRES VIFS;EXEMPLE SA;${ISIN};30;;;
02/06/2025;VTE CPT;EXEMPLE SA;${ISIN};10;30,00;;300,00`,
    ],
    [
      "in another bank's words",
      `Date opération;Date valeur;Opération;Valeur;Code ISIN;Montant;Quantité;Cours
03/03/2025;03/03/2025;TRANSFERT TITRES ENTRANT;EXEMPLE SA;${ISIN};0,00;30;25,00 €
02/06/2025;04/06/2025;VENTE COMPTANT;EXEMPLE SA;${ISIN};300,00;10;30,00 €`,
    ],
    [
      "in other words at Bourse Direct",
      `Date;Désignation;Titre;ISIN;Qté;Cours;Débit (€);Crédit (€)
03/03/2025;TRANSFERT TITRES ENTRANT;EXEMPLE SA;${ISIN};30;;;
02/06/2025;VTE CPT;EXEMPLE SA;${ISIN};10;30,00;;300,00`,
    ],
  ])("%s: the purchases of the bank before are of the same shares", async (_name, file) => {
    await readFile(file);
    // 30 arrive and 10 are sold. The cost is unknown even in the files that show a price of 25
    // beside the deposit, as that price isn't taken for what was paid.
    expect(figuresOf("cto", 2025).shares).toEqual({ [ISIN]: [20, "unknown"] });
    await answerCosts("25");
    // 30 at 25 make 750, and the sale takes 250 of it.
    expect(figuresOf("cto", 2025).shares).toEqual({ [ISIN]: [20, 500] });
    await readFile(BOUGHT);
    const { shares, boxes } = figuresOf("cto", 2025);
    // The purchase replaces the answered cost and adds no shares: 600 less 200 for the 10 sold
    // leaves 400, where counting both would give 50 shares before the sale. The gain becomes 300 -
    // 200 = 100.
    expect(Object.values(shares)).toEqual([[20, 400]]);
    expect(boxes).toEqual({ "3VG": 100 });
  });
});

describe("an arrival that the user has told before its broker does", () => {
  const { total } = SECURITIES;
  const bought = buy("2025-03-03", total, [10, 50]);
  // move gives the departure first and the arrival second, and only the arrival is wanted here.
  const [, arrival] = move("2025-07-10", total, [8, 0]);
  const BROKERS = ["fortuneo", "interactiveBrokers", "boursobank"] as const;

  describe.each(BROKERS)("%s", (broker) => {
    const file = brokerFile(broker, [arrival]) ?? "";

    // Counted once, the holding is 10 + 8 shares for 500 + 400, and the user's cost is kept even
    // when the broker's entry is chosen. Counted twice, it is 10 + 8 + 8, and the broker's 8 have
    // no cost, so the total is unknown.
    test.each<[TypedChoice, unknown]>([
      ["typed", [18, 900]],
      ["broker", [18, 900]],
      ["both", [26, "unknown"]],
    ])("as a correction, which counts as he says: %s", async (choice, held) => {
      await typeFigures(truthOf([bought]), "2025-06-02");
      const { symbol: ticker, isin, name: instrumentName } = total;
      const named = { accountId: "cto", ticker, isin, instrumentName };
      // Dated two days before the broker's arrival, so the two have to be matched without sharing
      // a day.
      await enter(correct(8, { ...named, date: "2025-07-08T23:59:39.000Z", costEur: 400 }));
      expect((await previewOf(file, "cto")).overlap.twice).toHaveLength(1);
      // The second reading must change nothing, whichever choice was made.
      for (let time = 0; time < 2; time += 1) await readFile(file, choice);
      expect(Object.values(figuresOf("cto", 2025).shares)).toEqual([held]);
      expect((await previewOf(file, "cto")).overlap.twice).toEqual([]);
    });
  });

  /** From one of his accounts at this broker to another: earlier versions couldn't read it, and asked. */
  test.each([
    ["interactiveBrokers", "ibkr:unread:cto:TTE-2025-07-10-"],
    [
      "boursobank",
      `generic:unread:cto:2025-07-10T00:00:00.000Z:DEPOT DE TITRES VIFS:${total.isin}:8:0`,
    ],
  ] as const)("as nothing to enter: %s", async (broker, id) => {
    const file = brokerFile(broker, [bought, arrival]) ?? "";
    const question = { id, accountId: "cto" };
    // The question has to be in the store before it can be dismissed. Dismissing it is how the
    // user says that there is nothing to enter.
    await transactionStore
      .getState()
      .replaceAll([{ type: "UNREAD", ...question, date: arrival.day, reason: "?" }]);
    await transactionStore.getState().dismissQuestion(question);
    for (let time = 0; time < 2; time += 1) {
      // The dismissed question makes the arrival count as held already, so the file brings in its
      // purchase of 10 for 500 and leaves the 8 out, on both readings.
      expect((await previewOf(file, "cto")).heldAlready).toMatchObject([
        { entry: { quantity: 8 } },
      ]);
      await readFile(file);
      expect(Object.values(figuresOf("cto", 2025).shares)).toEqual([[10, 500]]);
    }
    // Asking again withdraws that answer. The next reading adds the 8 shares without a cost, which
    // makes the whole cost unknown, and leaves no question open.
    await transactionStore.getState().askAgain(id);
    expect((await previewOf(file, "cto")).heldAlready).toEqual([]);
    await readFile(file);
    expect(Object.values(figuresOf("cto", 2025).shares)).toEqual([[18, "unknown"]]);
    expect(transactionStore.getState().unread.size).toBe(0);
  });
});

describe("shares that arrive where the account holds some already", () => {
  const { total } = SECURITIES;
  const bought = buy("2024-03-15", total, [10, 40]);
  const [, may] = move("2025-05-06", total, [6, 0]);
  const [, june] = move("2025-06-20", total, [6, 0]);
  // Keeps the number of shares and drops the cost, which these tests don't look at.
  const sharesHeld = () => Object.values(figuresOf("cto", 2025).shares).map(([held]) => held);

  // The number beside each case is what is held before the file is read. It needn't equal the 6
  // that arrive for the question to be raised.
  test.each([
    ["a purchase that was entered", () => enter(typedEntry(bought)), 10],
    ["an arrival that was entered", () => enter(typedEntry(may)), 6],
    ["a table of his own", () => readFile(brokerFile("ownTable", [bought]) ?? ""), 10],
  ])("are asked about where %s may tell of the broker before", async (_name, tell, held) => {
    await tell();
    const file = brokerFile("interactiveBrokers", [june]) ?? "";
    // The question has to stay visible under either answer. A preview mustn't store the answer it
    // was given: the first reading below says nothing and still expects the shares to count once,
    // although the last preview said true.
    for (const areOnTop of [false, true]) {
      const asked = { perhapsHeld: [{ quantity: 6 }], areArrivalsOnTop: areOnTop };
      expect(await previewOf(file, "cto", areOnTop)).toMatchObject(asked);
    }
    // What he says holds when he reads the file again, until he says something else.
    const answers = [
      [undefined, held],
      [true, held + 6],
      [undefined, held + 6],
      [false, held],
      [undefined, held],
    ] as const;
    for (const [said, shares] of answers) {
      await readFile(file, "typed", said);
      expect(sharesHeld()).toEqual([shares]);
    }
  });

  test("are those that were bought and entered, as long as he says nothing else", async () => {
    await enter(typedEntry(buy("2024-01-15", total, [20, 50])));
    await readFile(`Date;Désignation;Titre;ISIN;Qté;Cours;Débit (€);Crédit (€)
03/03/2025;DEPOT DE TITRES VIFS;TOTALENERGIES SE;${total.isin};20;;;
02/06/2025;VTE CPT;TOTALENERGIES SE;${total.isin};5;60,00;;300,00`);
    // The 20 that arrive are taken for the 20 bought at 50, so selling 5 leaves 15 for 750.
    // Counted on top, 35 would be left.
    expect(Object.values(figuresOf("cto", 2025).shares)).toEqual([[15, 750]]);
  });
});
