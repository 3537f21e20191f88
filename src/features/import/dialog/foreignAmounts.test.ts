/*
 * Checks how amounts in a foreign currency become euros on their way from a CSV text to the
 * journal. `importFile` takes the same steps for each test: read the file, parse it, apply the
 * rates of the day, store the result. The market's rate is a mock that each test sets before it
 * imports, and the tests then compare the stored entries through `figures`. Some put older entries
 * into the journal first, to see them corrected rather than doubled.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { Account } from "../../../core/accounts/records";
import { lacksExchangeRate } from "../../../core/journal/lacksExchangeRate";
import type { JournalEntry } from "../../../core/journal/records";
import { transactionStore } from "../../../core/journal/transactionStore";
import { fetchRateOfDay } from "../../../core/market/rateOfDay";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { installLocalStorage } from "../../../testing/browserStorage";
import { buy } from "../../../testing/entries";
import { importResult } from "../../../testing/importResult";
import { readImportFile } from "../files/readImportFile";
import { runImport } from "../registry";
import { withRatesOfDay } from "./ratesOfDay";

// Vitest lifts this above the imports, so `withRatesOfDay` gets the mock and no test asks the
// network. The bare mock gives `undefined`, so a test has to set a rate first.
vi.mock("../../../core/market/rateOfDay", () => ({ fetchRateOfDay: vi.fn() }));

const ACCOUNT: Account = {
  id: "cto-default",
  type: "cto",
  label: "CTO",
  broker: "Swissquote",
  currency: "EUR",
  liquidites: 0,
  apportsNets: 0,
  createdAt: "2020-01-01T00:00:00.000Z",
};
const HEADER =
  "Date;Order #;Transaction;Symbol;Name;ISIN;Quantity;Unit price;Costs;Accrued Interest;Net Amount;Balance;Currency";
/**
 * 10 × 20 and 5 of costs make the 205 dollars of the net amount.
 */
const PURCHASE = "05-03-2026 10:00:00;10000002;Buy;EXM;Corp;US0000000001;10;20;5;0;-205;0;USD";
const INTEREST = "01-01-2026 11:00:00;00000000;Interests;;;;1.0;4.20;0;0;-4.20;0;CHF";
/**
 * Differs from `INTEREST` in its date alone; even the order number is the same.
 */
const LATER = "06-04-2026 11:00:00;00000000;Interests;;;;1.0;4.20;0;0;-4.20;0;CHF";

const journal = (): JournalEntry[] => [...transactionStore.getState().transactions.values()];
/**
 * `sort` without a comparison compares the pairs as text, so "DIVIDEND,160" comes before
 * "DIVIDEND,32". Expected lists have to follow that order.
 */
const figures = () =>
  journal()
    .map(({ type, ...entry }) => [type, (entry as { amountEur: number }).amountEur])
    .sort();

const importRows = (...rows: string[]) => importFile(HEADER, ...rows);

async function importFile(...lines: string[]) {
  const file = await readImportFile(new File([lines.join("\n")], "a.csv"));
  const result = await withRatesOfDay(runImport(file, "cto-default"));
  await importResult(result, "cto-default");
  // Returns just the warnings at row 0, where the notices about rates are found.
  return result.warnings.filter(({ row }) => row === 0).map(({ reason }) => reason);
}

// The stores outlive a single test, so each one starts again with one account and an empty
// journal.
beforeEach(async () => {
  installLocalStorage();
  await portfolioStore.getState().init();
  portfolioStore.setState({ accounts: [ACCOUNT] });
  await transactionStore.getState().replaceAll([]);
});

it("takes the rate of the day, and says so; without one the entry tells it", async () => {
  vi.mocked(fetchRateOfDay).mockImplementation(async (currency) =>
    currency === "USD" ? 0.5 : null,
  );
  const notices = await importRows(PURCHASE, INTEREST);
  expect(notices.slice(0, 2)).toEqual([
    expect.stringMatching(/CHF n'a pas de taux/),
    expect.stringMatching(/USD est converti/),
  ]);
  // The dollars are halved, 205 × 0.5 = 102.5, while the francs keep their figure for want of a
  // rate. That is why `lacksExchangeRate` is true for the interest alone.
  expect(figures()).toEqual([
    ["BUY", -102.5],
    ["INTEREST", -4.2],
  ]);
  expect(journal()[0]).toMatchObject({ fxRate: 0.5, feeEur: 2.5, priceLocal: 20 });
  expect(journal().map(lacksExchangeRate)).toEqual([false, true]);
  expect(journal().some((entry) => "amountsIn" in entry)).toBe(false);
});

// 1.25 and 0.8 tell the same rate from either side: 100 / 1.25 = 80 and 200 × 0.8 = 160. The entry
// stores 0.8 in both cases, as euros for one dollar.
it("keeps to the rate of the file where it has one, whichever way round that is", async () => {
  const header = "Date,Opération,ISIN,Quantité,Prix,Montant,Devise,Taxe,Taux de change";
  const rows = [
    "2026-03-02,Dividende,US0000000001,,,100,USD,-10,1.25",
    "2026-03-03,Dividende,US0000000001,,,200,USD,,0.8",
    "2026-03-04,Dividende,US0000000001,10,4,32,USD,,1.25", // in euros already: 10 × $4 × 0.8
    "2026-03-05,Dividende,US0000000001,10,150,5,USD,,1.25", // beside the price of the share
    "2026-03-06,Achat,US0000000001,1,50,-50,USD,,1.25",
    "2026-03-07,Dividende,US0000000001,,,10,USD,,",
  ];
  const expected = [
    ["BUY", -40],
    ["DIVIDEND", 160],
    ["DIVIDEND", 32],
    ["DIVIDEND", 4],
    ["DIVIDEND", 80],
  ];
  vi.mocked(fetchRateOfDay).mockResolvedValue(0.5);
  const notices = await importFile(header, ...rows);
  // The last row has no rate of its own and takes the mocked one: 10 × 0.5 = 5. It is the one
  // amount that the notice counts.
  expect(figures()).toEqual([...expected, ["DIVIDEND", 5]].sort());
  expect(notices[0]).toMatch(/^1 montant en USD est converti/);
  expect(journal()[0]).toMatchObject({ withholdingTaxEur: 8, amountLocal: 100, fxRate: 0.8 });

  await transactionStore.getState().replaceAll([]);
  vi.mocked(fetchRateOfDay).mockResolvedValue(null); // nobody knows the market's
  // Leaves out the row without a rate, so the figures must come from the file's rates alone.
  await importFile(header, ...rows.slice(0, -1));
  expect(figures()).toEqual(expected);
});

it("puts right what was imported as euros, and a longer file at another rate doubles nothing", async () => {
  // Stored at a rate of 1, so its 205 dollars stand there as 205 euros.
  const purchase = buy(10, 205, {
    id: "swissquote:buy:cto-default:10000002",
    date: "2026-03-05",
    accountId: ACCOUNT.id,
    source: "broker_import",
    ticker: "EXM",
    priceLocal: 20,
    deviseInstrument: "USD",
    fxRate: 1,
  });
  const interest: JournalEntry = {
    id: "swissquote:interest:cto-default:00000000",
    type: "INTEREST",
    date: "2026-01-01",
    accountId: ACCOUNT.id,
    source: "broker_import",
    amountEur: 4.2,
  };
  await transactionStore.getState().replaceAll([purchase, interest]);
  vi.mocked(fetchRateOfDay).mockResolvedValue(0.5);
  await importRows(PURCHASE, INTEREST);
  expect(figures()).toEqual([
    ["BUY", -102.5],
    ["INTEREST", -2.1],
  ]);
  // The rate moves between the two imports, so the stored amounts no longer match the new ones:
  // 205 × 0.6 = 123 and 4.2 × 0.6 = 2.52. `LATER` comes first and shares its order number with
  // `INTEREST`. Two interests, not three, show that the stored one was found again.
  vi.mocked(fetchRateOfDay).mockResolvedValue(0.6);
  await importRows(LATER, PURCHASE, INTEREST);
  expect(figures()).toEqual([
    ["BUY", -123],
    ["INTEREST", -2.52],
    ["INTEREST", -2.52],
  ]);
});

it("finds again what earlier importers had read in another way", async () => {
  const imported = { accountId: ACCOUNT.id, source: "broker_import" as const };
  // Stored without the fee of 2.00, which the file below includes: 180.18 + 2.00 = 182.18.
  const degiro = buy(4, 180.18, {
    ...imported,
    id: "degiro:buy:cto-default:-182.18",
    date: "2025-05-12T15:40:00.000Z",
    ticker: "US0000000001",
  });
  // Has another importer's prefix in its id, midnight for a time and no fee. The file tells 15:30
  // and a fee of 1.00, which makes 151.
  const generic = buy(3, 150, {
    ...imported,
    id: "generic:buy:cto-default:i1",
    date: "2026-03-02T00:00:00.000Z",
    ticker: "IE0000000002",
  });
  await transactionStore.getState().replaceAll([degiro, generic]);
  await importFile(
    "Date,Heure,Produit,Code ISIN,Place boursière,Lieu d'exécution,Quantité,Cours,,Montant devise locale,,Montant,,Taux de change,Frais de courtage,,Montant négocié,,ID Ordre",
    "12-05-2025,15:40,CORP,US0000000001,NDQ,XNAS,4.0,50.0,USD,-200.00,USD,-180.18,EUR,1.11,-2.00,EUR,-182.18,EUR,1a2b",
  );
  await importFile(
    "datetime,date,account_type,category,type,name,symbol,shares,price,amount,fee,tax,currency,transaction_id",
    "2026-03-02T15:30:00.000Z,2026-03-02,DEFAULT,TRADING,BUY,Monde,IE0000000002,3.0,50.0,-150.00,-1.00,,EUR,i1",
  );
  // Two entries, not four: the new readings have taken the place of the old ones.
  expect(figures()).toEqual([
    ["BUY", -151],
    ["BUY", -182.18],
  ]);
});

// In the second case the trade gives it away: 10 × 50 dollars at 0.8 are 400 euros, close to the
// 401 in the file, so the amounts are in euros although the currency says USD. The dividend then
// stays at 90 instead of becoming 90 × 0.8 = 72.
it.each([
  ["the column's header", "Montant EUR", ""],
  ["the file's trades", "Montant", "2026-03-01,Achat,US0000000001,10,50,-401,USD,"],
])("%s tells that a dividend's amount is in euros", async (_name, amount, trade) => {
  vi.mocked(fetchRateOfDay).mockResolvedValue(0.8);
  await importFile(
    `Date,Opération,ISIN,Quantité,Prix,${amount},Devise,Taxe`,
    ...(trade ? [trade] : []),
    "2026-03-02,Dividende,US0000000001,10,50,90,USD,",
  );
  expect(journal().find(({ type }) => type === "DIVIDEND")).toMatchObject({ amountEur: 90 });
});
