/*
 * Imports a small Swissquote file and compares the figures the account then shows with ones worked
 * out by hand. The first two tests expect the same figures from a first reading, a second one, and
 * a reading over a sale stored earlier. The last one checks that rows sharing the order number of
 * zeros stay separate questions.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { transactionStore } from "../../../core/journal/transactionStore";
import { sell } from "../../../testing/entries";
import { figuresOf, importFileText, startWithAccount } from "../../../testing/importedFiles";

// This fixed rate differs from each rate the file implies, so a figure that used it instead of the
// file's own euros would not match.
vi.mock("../../../core/market/rateOfDay", () => ({ fetchRateOfDay: async () => 0.5 }));

const ACCOUNT = "cto-default";

/* A longer file: the last currency is the account's, and what was paid in it stands there too. */
const FILE = `Date;Order #;Transaction;Symbol;Name;ISIN;Quantity;Unit price;Costs;Accrued Interest;Net Amount;Net amount currency;Net amount in account currency;Balance;Currency
01-12-2026 09:00:00;10000009;Buy;EXM;Exemple Corp;US0000000001;10.0;30.00;0.00;0.00;-300.00;USD;-250.00;0;EUR
01-12-2026 08:00:00;10000008;Sell;EXM;Exemple Corp;US0000000001;10.0;60.00;4.00;0.00;596.00;USD;500.00;0;EUR
03-09-2026 11:00:00;00000000;Rights Issuance;EXMR;Exemple Rights;US0000000009;10.0;0.00;0.00;0.00;0.00;USD;0.00;0;EUR
02-09-2026 11:00:00;00000000;Capital Gain;EXM;Exemple Corp;US0000000001;1.0;20.00;0.00;0.00;20.00;USD;18.00;0;EUR
01-07-2026 11:00:00;00000000;Fx-Gutschrift Comp.;;;;1.0;100.00;0.00;0.00;100.00;USD;90.00;0;EUR
03-06-2026 10:00:00;10000005;Reversal (Sale);EXM;Exemple Corp;US0000000001;10.0;90.00;4.00;0.00;-896.00;USD;-800.00;0;EUR
02-06-2026 10:00:00;10000005;Verkauf (Storniert);EXM;Exemple Corp;US0000000001;10.0;90.00;4.00;0.00;896.00;USD;800.00;0;EUR
05-05-2026 09:00:00;00000000;Dividend;EXM;Exemple Corp;US0000000001;1.0;10.00;1.50;0.00;8.50;USD;7.00;0;EUR
01-04-2026 09:00:00;00000000;Interests;;;;1.0;4.00;0.00;0.00;-4.00;EUR;-4.00;0;EUR
02-03-2026 09:00:00;10000002;Buy;EXM;Exemple Corp;US0000000001;10.0;40.00;4.00;0.00;-404.00;USD;-350.00;0;EUR
01-03-2026 09:00:00;00000000;Debit;;;;1.0;50.00;2.00;0.00;-52.00;EUR;-52.00;0;EUR
02-01-2026 09:00:00;10000001;Vergütung;;;;1.0;1'000.00;0.00;0.00;1'000.00;EUR;1'000.00;0;EUR`;

/**
 * The dividend of 8.50 dollars net paid 7 euros, so a dollar is worth 0.8235: 10 dollars before
 * tax give 8.24, and the 1.50 withheld give 1.24. The sale of June and its reversal cancel out.
 */
const SHOWN = {
  shares: { EXM: [10, 250] },
  // 1,000 - 52 - 350 - 4 + 7 + 18 + 500 - 250
  cashEur: 869,
  // The sale of the morning: 500 - (350 - 18). The purchase came after it.
  boxes: { "3VG": 168, "2DC": 8.24, "2AB": 1.24 },
  doubts: [],
};

beforeEach(() => startWithAccount(ACCOUNT));

test("a year of a securities account shows what the account held and earned", async () => {
  const { warnings } = await importFileText(FILE, ACCOUNT);
  expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
  // The exchange of currencies has no security to ask about, which leaves the rights as the one
  // ISIN.
  expect(warnings.flatMap(({ about }) => about?.isin ?? [])).toEqual(["US0000000009"]);
  await importFileText(FILE, ACCOUNT);
  expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
});

test("a sale that was cancelled since goes when the file is read again", async () => {
  // Has the order number that the sale and its reversal share in the file. 448 is the file's 896
  // dollars at the rate of 0.5.
  const cancelled = sell(10, 448, {
    id: `swissquote:sell:${ACCOUNT}:10000005`,
    date: "2026-06-02",
    accountId: ACCOUNT,
    ticker: "EXM",
    isin: "US0000000001",
    deviseInstrument: "USD",
    fxRate: 0.5,
    brokerReference: "10000005",
    source: "broker_import",
  });
  await transactionStore.getState().bulkAdd([cancelled]);
  await importFileText(FILE, ACCOUNT);
  expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
});

test("rows without an order share one number, but not one question", async () => {
  const [header = "", ...rows] = FILE.split("\n");
  const rights = rows.find((row) => row.includes("Rights Issuance")) ?? "";
  const others = rights.replace("03-09", "04-10").replace("US0000000009", "US0000000008");
  // Each row comes in a file of its own, so the second import meets the question left by the
  // first.
  for (const row of [rights, others]) await importFileText(`${header}\n${row}`, ACCOUNT);
  const asked = Array.from(transactionStore.getState().unread.values(), ({ isin }) => isin);
  expect(asked).toEqual(["US0000000009", "US0000000008"]);
});
