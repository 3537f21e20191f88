/*
 * Types dividends, orders and corrections into the journal's form and compares boxes, cash and
 * shares with figures worked out by hand. Each object of typed fields is a step, and steps run in
 * the order given, so the order of typing is itself under test. Some dividends are instead
 * imported and then edited, or entered without the form. The accounts are emptied before each
 * test, and what names no account ends up in cto.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { hasKnownContributions } from "../core/accounts/rules";
import type { DividendEntry, JournalEntry } from "../core/journal/records";
import { deriveAccountsFromJournal } from "../core/portfolio/accounts/derivedAccounts";
import { currentEntries } from "../core/portfolio/journal";
import { editedEntry } from "../features/journal/form/editedEntry";
import { transactionToFormState } from "../features/journal/form/manualTxForm";
import { fillIn, type Typed, typeInForm } from "../testing/dialogForms";
import { currentHoldings } from "../testing/holdings";
import { figuresOf } from "../testing/importedFiles";
import { importIntoJournal } from "../testing/importRows";
import { enter, startWithEmptyAccount } from "../testing/tellApplication";

/* Who enters all of it by hand does what the form asks, and finds the right boxes and the right cash. */

beforeEach(() => startWithEmptyAccount("other", "third"));
afterEach(() => vi.useRealTimers());

const TOTAL = { ticker: "TTE.PA", isin: "FR0000120271" };
const APPLE = { ticker: "AAPL", isin: "US0378331005", listedTicker: "AAPL" };

describe("a dividend", () => {
  const PAID = { type: "DIVIDEND", date: "2025-06-10" } as const;
  // Of 69.30 gross, 20.79 is held back, which is 30 percent: 8.87 of advance at 12.8 percent,
  // shown in 2CK, and 11.92 of social levies at 17.2 percent.
  const FRENCH = { "2DC": 69.3, "2BH": 69.3, "2CK": 8.87 };

  // Any two of gross, held back and received settle the third: 69.30 less 20.79 is 48.51. A minus
  // typed before the tax must not turn it into an addition.
  test.each<[string, Typed, Typed]>([
    ["gross and received", { amountLocal: "69,30" }, { amountEur: "48,51" }],
    ["received and gross", { amountEur: "48,51" }, { amountLocal: "69,30" }],
    ["gross and held back", { amountLocal: "69,30" }, { withholdingTaxEur: "20,79" }],
    [
      "the same with the statement's minus",
      { amountLocal: "69,30" },
      { withholdingTaxEur: "-20,79" },
    ],
    ["held back and received", { withholdingTaxEur: "20,79" }, { amountEur: "48,51" }],
  ])("has its boxes and its cash from %s", async (_name, ...typed) => {
    await typeInForm(PAID, TOTAL, ...typed);
    expect(figuresOf("cto", 2025)).toMatchObject({ cashEur: 48.51, boxes: FRENCH });
  });

  // Of 100 gross, 85 received leaves 15, taken as foreign tax. With 67.80 the missing 32.20 is not
  // split until 15 is named as foreign; the other 17.20 are social levies, so 2BH appears without
  // 2CK. With 59 received, 41 less 15 less 17.20 leaves an advance of 8.80.
  test.each([
    ["American tax is credited", { amountEur: "85" }, { "2DC": 100, "2AB": 15 }],
    ["what may be either is no credit", { amountEur: "67,80" }, { "2DC": 100 }],
    [
      "until the user tells the foreign part",
      { amountEur: "67,80", foreignTaxEur: "15" },
      { "2DC": 100, "2AB": 15, "2BH": 100 },
    ],
    [
      "the bank lowers its advance by the foreign tax as it likes",
      { amountEur: "59", foreignTaxEur: "15" },
      { "2DC": 100, "2AB": 15, "2BH": 100, "2CK": 8.8 },
    ],
  ])("of an American share: %s", async (_name, { amountEur, ...more }, boxes) => {
    // The currency is set to euros before the amounts, so the 100 typed is also the 100 expected
    // in 2DC.
    await typeInForm(
      PAID,
      APPLE,
      { deviseInstrument: "EUR" },
      { amountLocal: "100" },
      { amountEur },
      more,
    );
    expect(figuresOf("cto", 2025).boxes).toEqual(boxes);
  });

  // Social levies are 18.60 on 100 here, against 17.20 in the cases of 2025. French: 12.80 and
  // 18.60 leave 68.60. American: 15 and 18.60 leave 66.40, with no advance.
  test.each<[string, Typed, Typed[], Record<string, number>]>([
    ["French", TOTAL, [{ amountEur: "68,60" }], { "2DC": 100, "2BH": 100, "2CK": 12.8 }],
    [
      "American",
      APPLE,
      [{ amountEur: "66,40" }, { foreignTaxEur: "15" }],
      { "2DC": 100, "2AB": 15, "2BH": 100 },
    ],
  ])("%s, has the levies of 2026", async (_name, security, typed, boxes) => {
    const paid = { ...PAID, date: "2026-06-10" };
    await typeInForm(paid, security, { deviseInstrument: "EUR" }, { amountLocal: "100" }, ...typed);
    expect(figuresOf("cto", 2026).boxes).toEqual(boxes);
  });

  test("a foreign part that leaves no French levies is refused", async () => {
    const typed = { amountLocal: "100", amountEur: "67,80", foreignTaxEur: "25" };
    // The message has to name the field, so that a failure for another reason does not pass for
    // the refusal.
    await expect(typeInForm(PAID, APPLE, typed)).rejects.toThrow(/foreignTaxEur=/);
  });

  test("a broker's rate that differs a little is no tax", async () => {
    // 10 at 0.92 would be 9.20. The missing 0.15 is put down to the rate, so the 9.05 received is
    // also the gross, with no tax in any box.
    await typeInForm(PAID, APPLE, { fxRate: "0,92" }, { amountLocal: "10" }, { amountEur: "9,05" });
    expect(figuresOf("cto", 2025).boxes).toEqual({ "2DC": 9.05 });
  });

  test.each([
    ["what was held back", { withholdingTaxEur: "30" }],
    ["the gross amount", { amountLocal: "100" }],
  ])("that a file tells after tax takes %s, and its cash stays", async (_name, typed) => {
    // The file tells 70 and marks the amount of tax as untold. Typing 30 held back or 100 gross
    // must lead to the same boxes, and cash must stay at 70 rather than lose the tax a second
    // time.
    await importDividend({ ...TOTAL, amountLocal: 70, amountEur: 70, untoldTax: "amount" });
    await edit(IMPORTED, typed);
    expect(figuresOf("cto", 2025)).toMatchObject({
      cashEur: 70,
      boxes: { "2DC": 100, "2BH": 100, "2CK": 12.8 },
    });
  });

  test("of which a file doesn't tell the taxes apart takes the foreign part", async () => {
    const taxes = { withholdingTaxEur: 32.2, untoldTax: "kind" } as const;
    await importDividend({ ...APPLE, amountLocal: 100, amountEur: 67.8, ...taxes });
    // Checked before the edit as well, to show that the credit comes from the typed 15 and not
    // from the import. The total of 32.20 is known; only its split is missing.
    expect(figuresOf("cto", 2025).boxes).toEqual({ "2DC": 100 });
    await edit(IMPORTED, { foreignTaxEur: "15" });
    expect(figuresOf("cto", 2025).boxes).toEqual({ "2DC": 100, "2AB": 15, "2BH": 100 });
  });

  test("that was typed without what was held back is declared as the form would tell it", async () => {
    const paid = { ...TOTAL, amountLocal: 69.3, deviseInstrument: "EUR", fxRate: 1 };
    // Entered without the form and without withholdingTaxEur, so the 20.79 has to be derived from
    // 69.30 and 48.51.
    await enter({
      id: "manual:dividend:1",
      type: "DIVIDEND",
      date: "2025-06-10T23:59:39.000Z",
      accountId: "cto",
      source: "manual",
      amountEur: 48.51,
      ...paid,
    });
    expect(figuresOf("cto", 2025)).toMatchObject({ cashEur: 48.51, boxes: FRENCH });
  });
});

/**
 * Shared by the import and the edits that look the entry up again. It is read only while tests
 * run, after the whole module has loaded, so it may stand below its first use.
 */
const IMPORTED = "saxo:dividend:cto:1";

/**
 * Fields in told come last and so override the defaults. Spread objects may also bring fields the
 * type does not list, such as isin or withholdingTaxEur.
 */
async function importDividend(
  told: Pick<DividendEntry, "ticker" | "amountLocal" | "amountEur" | "untoldTax">,
): Promise<void> {
  const row: DividendEntry = {
    id: IMPORTED,
    type: "DIVIDEND",
    date: "2025-06-10T08:00:00.000Z",
    accountId: "cto",
    source: "broker_import",
    deviseInstrument: "EUR",
    fxRate: 1,
    ...told,
  };
  await importIntoJournal([row], "cto", { typed: "typed", figures: "included" });
}

/**
 * The entry must already be in the journal. Its form is filled from what is stored, then each step
 * builds on the one before. reduce also passes an index and the array, which fillIn has to ignore.
 */
async function edit(id: string, ...typed: Typed[]): Promise<void> {
  const shown = currentEntries().find((entry) => entry.id === id) as JournalEntry;
  const form = typed.reduce(fillIn, transactionToFormState(shown));
  await enter(editedEntry(shown, form));
}

describe("shares that go from one of one's accounts to another", () => {
  const PURCHASE = { type: "BUY", date: "2025-01-06", ...TOTAL } as const;
  const LEFT = { type: "CORRECTION", date: "2025-03-03", ...TOTAL, quantity: "-10" } as const;
  // The shares leave on 3 March and arrive a week later, so the two corrections match in quantity
  // but not in date.
  const CAME = { ...LEFT, date: "2025-03-10", accountId: "other", quantity: "10" } as const;
  const SALE = { ...PURCHASE, type: "SELL", date: "2025-05-05", accountId: "other" } as const;
  const boughtThere = () =>
    typeInForm(PURCHASE, { accountId: "other", quantity: "10", priceLocal: "50" });
  const bought = () => typeInForm(PURCHASE, { quantity: "10", priceLocal: "30" });

  // Alone, 10 shares that cost 300 sell for 500, a gain of 200. Beside 10 bought for 500 there are
  // 20 for 800, 40 each, so selling 10 gains 100.
  test.each([
    ["alone", false, 200],
    ["beside others", true, 100],
  ])("keep their cost %s", async (_name, hasOthers, gain) => {
    await bought();
    if (hasOthers) await boughtThere();
    // The arrival is typed before the departure, though it is dated later: the order of entry must
    // not matter. An amount of 0 keeps the move out of the cash.
    await typeInForm(CAME, { amountEur: "0" });
    await typeInForm(LEFT, { amountEur: "0" });
    await typeInForm(SALE, { quantity: "10", priceLocal: "50" });
    expect(figuresOf("other", 2025).boxes).toEqual({ "3VG": gain });
    expect(figuresOf("cto", 2025)).toMatchObject({ cashEur: -300 });
  });

  // Two moves of 10 shares overlap in the journal: cto to third, then other to cto. Third must
  // inherit the 300 paid in cto, for a gain of 200; the 500 paid in other would leave none. The 10
  // shares expected at 500 are those that end up in cto.
  test("keep theirs, though as many leave another account soon after", async () => {
    await bought();
    await boughtThere();
    await typeInForm(LEFT, { amountEur: "0" });
    await typeInForm({ ...CAME, accountId: "third" }, { amountEur: "0" });
    await typeInForm({ ...LEFT, accountId: "other", date: "2025-03-12" }, { amountEur: "0" });
    await typeInForm({ ...CAME, accountId: "cto", date: "2025-03-20" }, { amountEur: "0" });
    await typeInForm({ ...SALE, accountId: "third" }, { quantity: "10", priceLocal: "50" });
    expect(figuresOf("third", 2025)).toMatchObject({
      shares: { "TTE.PA": [10, 500] },
      boxes: { "3VG": 200 },
    });
  });

  test("are asked for what they had cost where no account tells it, and a gift has cost nothing", async () => {
    await boughtThere();
    await typeInForm(CAME, { amountEur: "0" });
    // One unknown cost makes that of all 20 unknown, although 10 of them were bought for 500.
    expect(figuresOf("other", 2025).shares).toEqual({ "TTE.PA": [20, "unknown"] });
    // Without their cost among the contributions, their whole value would pass for a gain.
    const measured = () =>
      deriveAccountsFromJournal(currentHoldings())
        .filter(hasKnownContributions)
        .map(({ id }) => id);
    await typeInForm({ type: "CASH_DEPOSIT", accountId: "other" }, { amountEur: "500" });
    expect(measured()).not.toContain("other");
    // The missing purchase and departure are entered last, and measured derives the accounts anew
    // on each call, so the cost must be found for an arrival already in the journal.
    await bought();
    await typeInForm(LEFT, { amountEur: "0" });
    expect(measured()).toContain("other");
  });

  // The 500 paid for the other 10 is added to the answer. A typed 0 is an answer too, and gives
  // 500 instead of unknown.
  test.each([
    ["300", 800],
    ["0", 500],
  ])("cost what the user says: %s", async (costEur, cost) => {
    await boughtThere();
    await typeInForm(CAME, { amountEur: "0" }, { costEur });
    expect(figuresOf("other", 2025).shares).toEqual({ "TTE.PA": [20, cost] });
  });
});

describe("an order that a correction cancels never was", () => {
  const TRADE = { date: "2025-01-06", ...TOTAL } as const;
  const CANCEL = { type: "CORRECTION", ...TOTAL, date: "2025-02-04" } as const;

  // Each correction undoes the order in both shares and cash. Booked as ordinary trades they would
  // leave other costs: 5 shares at 200 plus 5 taken back at 500 make 700, and 15 shares for 900
  // less 5 at the average make 600. Only striking the order out gives 400.
  test.each([
    ["a sale", "SELL", { quantity: "5", amountEur: "-500" }],
    ["a purchase", "BUY", { quantity: "-5", amountEur: "500" }],
  ] as const)("%s", async (_name, type, correction) => {
    await typeInForm(
      { ...TRADE, type: "BUY", date: "2025-01-02" },
      { quantity: "10", priceLocal: "40" },
    );
    await typeInForm({ ...TRADE, type }, { quantity: "5", priceLocal: "100" });
    await typeInForm(CANCEL, correction);
    expect(figuresOf("cto", 2025)).toMatchObject({
      shares: { "TTE.PA": [10, 400] },
      cashEur: -400,
      boxes: {},
    });
  });
});
