/*
 * Imports small tables given as text and checks what the journal then holds: shares with their
 * cost, cash, boxes, or questions to the user. The tests share the stores, so these are reset
 * before each one, and the rate of the day is fixed so that the euro figures can be worked out by
 * hand.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { questionsOf } from "../../../core/journal/questions";
import { transactionStore } from "../../../core/journal/transactionStore";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { account } from "../../../testing/accounts";
import { installLocalStorage } from "../../../testing/browserStorage";
import { buy } from "../../../testing/entries";
import { figuresOf, importFileText } from "../../../testing/importedFiles";

// At 0.5 euro for a dollar, 4 shares at 100 dollars are 200 euros, which with 1 of costs makes the
// 201 paid below.
vi.mock("../../../core/market/rateOfDay", () => ({ fetchRateOfDay: async () => 0.5 }));

const ACCOUNT = "cto-default";

beforeEach(async () => {
  installLocalStorage();
  await transactionStore.getState().clearAll();
  portfolioStore.setState({ hydrated: true, positions: [], accounts: [account(ACCOUNT)] });
});

const SHARE = "US0000000001;Exemple Corp";
/** A dollar share that was paid for in euros, costs included. */
const ROWS = `05/01/2026;Achat;${SHARE};4;100,00;USD;-201,00;-1,00
01/07/2026;Vente;${SHARE};1;120,00;USD;59,00;-1,00
01/09/2026;Dividende;${SHARE};;;USD;90,00;`;
/**
 * Three of the four shares are left, so 150.75 is three quarters of the 201 paid, and the one sold
 * had cost 50.25.
 */
const SHOWN = {
  shares: { US0000000001: [3, 150.75] },
  // -201 + 59 + 90
  cashEur: -52,
  // 59 - 50.25
  boxes: { "3VG": 8.75, "2DC": 90 },
  doubts: [],
};

/* With "Type" beside the ISIN it looks like a table of Trade Republic. */
test.each([
  ["Opération", "Montant EUR"],
  ["Opération", "Montant"],
  ["Type", "Montant EUR"],
  ["Type", "Montant"],
])("amounts in euros stay so beside a price in dollars: %s, %s", async (type, amount) => {
  const header = `Date;${type};ISIN;Nom;Quantité;Cours;Devise;${amount};Frais`;
  await importFileText(`${header}\n${ROWS}`, ACCOUNT);
  expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
});

test("a purchase that the first journals have for 1.50 instead of 1,500 is the same one", async () => {
  const day = "2026-01-06T00:00:00.000Z";
  // The id ends in the quantity and the misread amount, 1.5, while the row imported below is worth
  // 1500.
  const id = `generic:buy:${ACCOUNT}:${day}:BUY:EXM:10:1.5`;
  const misread = {
    id,
    date: day,
    accountId: ACCOUNT,
    ticker: "EXM",
    source: "broker_import",
  } as const;
  await transactionStore.getState().bulkAdd([buy(10, 1.5, misread)]);
  const header = "Date,Operation,Symbol,Quantity,Price,Amount";
  // 10 times 150 is 1500, which tells that the comma in the amount parts thousands.
  await importFileText(`${header}\n2026-01-06,Buy,EXM,10,150,"1,500"`, ACCOUNT);
  expect(figuresOf(ACCOUNT, 2026)).toMatchObject({ shares: { EXM: [10, 1500] }, cashEur: -1500 });
});

test("two purchases of one day stay two, when each comes in a file of its own", async () => {
  // Date, share and quantity are the same in both files; only the price and the debit differ, and
  // 202 + 212 gives the 414 expected.
  for (const [price, debit] of [
    ["20,00", "202,00"],
    ["21,00", "212,00"],
  ]) {
    const header = "Date;Opération;Valeur;Code ISIN;Quantité;Cours;Débit;Crédit";
    const row = `06/01/2026;Achat;EXEMPLE SA;FR0000000001;10;${price};${debit};`;
    await importFileText(`${header}\n${row}`, ACCOUNT);
  }
  expect(figuresOf(ACCOUNT, 2026).shares).toEqual({ FR0000000001: [20, 414] });
});

test.each(["Type", "Transaction type"])(
  "shares that move in an unknown way are asked about: %s",
  async (type) => {
    const rows = `2026-01-05,Buy,FR0000000002,10,100,-1000,EUR
2026-06-01,Stock split,FR0000000002,10,,0,EUR
2026-06-02,Transfer in,FR0000000003,5,,,EUR`;
    await importFileText(`Date,${type},ISIN,Quantity,Price,Amount,Currency\n${rows}`, ACCOUNT);
    // An array given to toMatchObject must match in length too, so the plain purchase may raise no
    // question.
    expect(questionsOf([], transactionStore.getState())).toMatchObject([
      { kind: "unread", day: "2026-06-01", security: { ticker: "FR0000000002" } },
      { kind: "unread", day: "2026-06-02", security: { ticker: "FR0000000003" } },
    ]);
  },
);
