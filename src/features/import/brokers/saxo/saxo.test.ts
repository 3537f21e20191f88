/*
 * Checks the Saxo import on small workbooks built in memory, from the bytes of the file to the
 * resulting entries. Helpers make a row with sensible defaults, which a test overrides cell by
 * cell; the rows become sheets, are written as xlsx, and go through the same file reader and
 * registry as a user's file. The tests then compare entries, warnings and errors, whose row
 * numbers count from zero in the order of the rows given.
 */
import { utils, write } from "@e965/xlsx";
import { describe, expect, it, test } from "vitest";
import { readImportFile } from "../../files/readImportFile";
import { runImport } from "../../registry";

type Row = Record<string, string | number | Date>;

/**
 * The account id defaults to "a", which is why the expected ids below contain ":a:".
 */
async function importSheets(sheets: Record<string, Row[]>, accountId = "a") {
  const book = utils.book_new();
  for (const [name, rows] of Object.entries(sheets)) {
    // With UTC set, the dates made at midnight UTC keep their day whatever the time zone of the
    // machine.
    utils.book_append_sheet(book, utils.json_to_sheet(rows, { UTC: true }), name);
  }
  const bytes = write(book, { type: "array", bookType: "xlsx" }) as ArrayBuffer;
  const result = runImport(await readImportFile(new File([bytes], "saxo.xlsx")), accountId);
  return { result, entries: result.transactions as unknown as Record<string, unknown>[] };
}

const on = (day: string) => new Date(`${day}T00:00:00Z`);
const history = (rows: Row[]) => importSheets({ Transactions: rows });

/**
 * The given cells are spread last, so they replace the defaults. Some headers and types here have
 * a curly apostrophe and others a straight one; both must be recognised.
 */
const row = (type: string, event: string, cells: Row = {}): Row => ({
  "ID client": "C1",
  "Date d’opération": on("2024-03-15"),
  Type: type,
  Événement: event,
  "Montant comptabilisé": 0,
  Symbole: "AIR:xpar",
  Instrument: "Airbus",
  "Code ISIN de l'instrument": "",
  ...cells,
});
const trade = (event: string, cells: Row = {}) => row("Opération", event, cells);
const action = (event: string, cells: Row = {}) => row("Opération sur titres", event, cells);

describe("a trade", () => {
  // The cases cover a grouped thousand, a sale written with a minus that is stored as 40, pence
  // turned into pounds (1234 GBp is 12.34 GBP), a Hong Kong code padded to four digits, and a
  // missing currency, which follows the market or else is USD.
  test.each([
    ["Acheter 1 000 @ 12,50 EUR", "AIR:xpar", { type: "BUY", quantity: 1000, priceLocal: 12.5 }],
    ["Vendre -40 @ 101.2 USD", "AAPL:xnas", { ticker: "AAPL", type: "SELL", quantity: 40 }],
    ["Acheter 10 @ 1234 GBp", "SHEL:xlon", { priceLocal: 12.34, deviseInstrument: "GBP" }],
    ["Acheter  10 @\u00a05", "700:xhkg", { ticker: "0700.HK", deviseInstrument: "HKD" }],
    ["Acheter 1 @ 5", "XYZ:xwar", { ticker: "XYZ", deviseInstrument: "USD" }],
  ])("%s of %s", async (event, symbol, expected) => {
    const { entries } = await history([
      trade(event, { Symbole: symbol, "Montant comptabilisé": -7 }),
    ]);
    expect(entries).toMatchObject([{ ...expected, parserVersion: "saxo-vrv-2026-05-22" }]);
  });

  // A row without an order number gets an id with a hash, and an equal row after it gets "#dup2";
  // a row with an order number uses that instead. A change to how the hash is made would change
  // the ids, and a repeated import would no longer match what is stored.
  it("keeps equal rows apart, and gives the same ids each time", async () => {
    const twice = [trade("Acheter 1 @ 5 EUR"), trade("Acheter 1 @ 5 EUR")];
    const { entries } = await history([...twice, trade("Vendre -1 @ 5 EUR", { "Ordre ID": "77" })]);
    const ids = entries.map(({ id }) => id);
    // As entries of earlier imports are stored.
    expect(ids).toEqual([
      "saxo:buy:a:hash-d84d6e9f",
      "saxo:buy:a:hash-d84d6e9f#dup2",
      "saxo:sell:a:77",
    ]);
    expect((await history(twice)).entries.map(({ id }) => id)).toEqual(ids.slice(0, 2));
  });

  it("is named by its ISIN when its market is unknown: the bare symbol is an American share", async () => {
    // The market code is the part after the colon. As it is not a known one, the ISIN becomes the
    // ticker and the warning quotes the symbol.
    const cells = { Symbole: "EBS:xyyy", "Code ISIN de l'instrument": "AT0000652011" };
    const { entries, result } = await history([trade("Acheter 1 @ 40 EUR", cells)]);
    expect(entries).toMatchObject([{ ticker: "AT0000652011", deviseInstrument: "EUR" }]);
    expect(result.warnings[0]?.reason).toContain("EBS:xyyy");
  });

  it("waits for its valuation, unless the whole file has no amounts", async () => {
    const priced = trade("Acheter 2 @ 5 EUR", { "Montant comptabilisé": -10.5 });
    // Taking the key out, rather than setting it to zero, matters: a zero is a booked amount,
    // while a missing cell is not.
    const { "Montant comptabilisé": _, ...pending } = priced;
    const mixed = await history([priced, pending]);
    expect(mixed.entries).toMatchObject([{ amountEur: -10.5 }]);
    expect(mixed.result.warnings[0]?.reason).toContain("en cours de valorisation");
    const { "Montant comptabilisé": __, ...dividend } = action("Dividende");
    // No row here has an amount, so the trade is worked out from its text: 2 at 5 EUR is -10. The
    // dividend has no such text to work from and is refused, as row 1.
    const minimal = await history([pending, dividend]);
    expect(minimal.entries).toMatchObject([{ amountEur: -10 }]);
    expect(minimal.result.errors).toMatchObject([{ row: 1 }]);
  });
});

test("cash, dividends, corrections and what can't be read", async () => {
  const booked = (amount: number) => ({ "Montant comptabilisé": amount });
  // The dividend of -8 at a rate of 0.8 is -10 in the currency of the share. Rows 6 to 8 are an
  // unknown event, a currency that is not handled and a long run of blanks without a price: they
  // end as warnings. Row 9 has an impossible date and ends as an error.
  const { entries, result } = await history([
    row("Transfert d’espèces", "Dépôt", booked(500)),
    row("Transfert d'espèces", "Retrait", booked(-20)),
    action("Dividende en espèces", { ...booked(-8), "Taux de change": 0.8 }),
    row("Montant de liquidités", "Intérêts débiteurs", booked(-1)),
    row("Correction de l'opération", "Cancel -3 @ 5 EUR", booked(15)),
    action("Émission d'actions gratuites"),
    action("Inconnue", booked(1)),
    trade("Acheter 10 @ 5 BRL"),
    trade(`Acheter ${" ".repeat(30_000)}@`),
    row("Opération", "Acheter 1 @ 5", { "Date d’opération": "32/13/2024" }),
  ]);
  // The array must match in length too, so the four unreadable rows may leave no entry behind.
  expect(entries).toMatchObject([
    { type: "CASH_DEPOSIT", amountEur: 500 },
    { type: "CASH_WITHDRAWAL", amountEur: -20 },
    { type: "DIVIDEND", amountEur: -8, amountLocal: -10, ticker: "AIR.PA" },
    { type: "INTEREST", amountEur: -1 },
    { type: "CORRECTION", reason: "cancel", quantity: -3, amountEur: 15 },
    { type: "SPLIT", isBonusIssue: true },
  ]);
  const asked = result.warnings.filter(({ about }) => about?.ticker === "AIR.PA");
  expect(asked.map(({ row }) => row)).toEqual([6, 7, 8]);
  expect(result.errors.map((error) => error.row)).toEqual([9]);
  expect(result.summary.accountIdCandidates).toEqual(["C1"]);
});

test("a corporate action booked twice within a fortnight is one, with the cash of both", async () => {
  const split = (day: string, amount: number) =>
    action("Regroupement", { "Date d’opération": on(day), "Montant comptabilisé": amount });
  // The 1st and the 15th are 14 days apart and become one entry, which takes the 2.5. The 21st is
  // 20 days after the first and stays an entry of its own, although it is only 6 days after the
  // second.
  const { entries, result } = await history([
    split("2024-03-01", 0),
    split("2024-03-15", 2.5),
    split("2024-03-21", 0),
  ]);
  expect(entries).toMatchObject([{ type: "REVERSE_SPLIT", amountEur: 2.5 }, {}]);
  expect(result.summary).toMatchObject({ parsed: 2, types: { REVERSE_SPLIT: 2 } });
  // Row -1 marks a warning that belongs to the merge and not to a single row.
  expect(result.warnings.at(-1)).toMatchObject({ row: -1 });
});

describe("the detailed workbook", () => {
  // In this workbook "Type" holds the kind of instrument, and the kind of transaction moves to
  // "Type de transaction", so the usual row is rebuilt with the two columns set that way.
  const detailed = (type: string, event: string, cells: Row) => {
    const { Type: _, ...common } = row(type, event, cells);
    return { ...common, "Type de transaction": type, Type: "Stock" };
  };
  const OST = "Numéro d'identification de l'OST";

  it("adds an order's details and a dividend's share of the taxes", async () => {
    const dividend = (amount: number) =>
      detailed("Opération sur titres", "Dividende", {
        "Montant comptabilisé": amount,
        "Bk Record Id": "B1",
      });
    // The id of the operation is text in one sheet and a number in the other, and the join must
    // still find it. The total cost of -2 becomes a fee of 2.
    const { entries, result } = await importSheets({
      Transactions: [
        detailed("Opération", "Acheter 1 @ 5 EUR", { "ID d'opération": "7", "Coût total": -2 }),
        dividend(60),
        dividend(40),
      ],
      Opérations: [
        {
          "ID d'opération": 7,
          "Ordre ID": 99,
          "Trade Type": "Limit",
          "Ouv./Clôture": "Pour ouvrir",
        },
      ],
      Bookings: [
        {
          "Bk Record Id": "B1",
          "Amount Type": "Opérations sur titres - Retenue à la source",
          "Montant comptabilisé": -15,
        },
      ],
    });
    // The tax of 15 is divided by the parts of the booking of 100: 60 bears 9 and 40 bears 6.
    expect(entries).toMatchObject([
      { id: "saxo:buy:a:99", feeEur: 2, tradeOrderType: "Limit", openOrClose: "open" },
      { withholdingTaxEur: 9, instrumentType: "Stock" },
      { withholdingTaxEur: 6 },
    ]);
    expect(result.meta?.format).toBe("detailed");
  });

  it("takes in the shares and the cash of a spin-off, and leaves the parent's shares alone", async () => {
    const spinoff = (amount: number) =>
      detailed("Opération sur titres", "Scission", { [OST]: "5", "Montant comptabilisé": amount });
    // The bookings tell nothing of this action, but the sheet has to be there: without it the
    // workbook would be read as a plain one.
    const { entries, result } = await importSheets({
      Transactions: [spinoff(3.456), spinoff(0), spinoff(0)],
      Opérations: [{ "ID d'opération": "8", [OST]: "5", "Traded Quantity": 4 }],
      Bookings: [{ "Bk Record Id": "B1" }],
    });
    // The cash becomes a correction, the 4 shares a purchase at no cost, and the split of 1 for 1
    // leaves the number of the parent's shares as it was.
    expect(entries).toMatchObject([
      { type: "CORRECTION", amountEur: 3.456 },
      { type: "BUY", quantity: 4, amountEur: 0, ticker: "AIR.PA" },
      { type: "SPLIT", ratio: { from: 1, to: 1 } },
    ]);
    // The message rounds to cents, while the entry keeps 3.456.
    expect(result.warnings[0]?.reason).toContain("3.46");
    // The new shares are still booked under the parent's ticker, so this record points to the
    // purchase that the user may want to rename.
    expect(result.meta?.scissionsAReaffecter).toMatchObject([
      { transactionId: "saxo:bonus-buy:a:5", nomParent: "Airbus", quantite: 4, referenceOst: "5" },
    ]);
  });
});
