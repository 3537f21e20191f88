/*
 * Checks the way of a journal entry from the texts in its form to the stored record and back.
 * Validation names the faulty fields, changeForm works out what follows from a change, and
 * buildManualTransaction or editedEntry turns the result into an entry. Many cases chain these
 * steps, each taking the form that the last one returned, because what was typed and what was
 * reckoned is remembered in the form itself. A rate that arrives later is played by calling
 * withRateOfDay between the change and the build. Figures in the form are texts, those in entries
 * are signed numbers.
 */
import { describe, expect, test } from "vitest";
import { signedAmountEur } from "../../../core/journal/engine";
import { buildBuyWithDeposit } from "../../../core/journal/manualEntries";
import type { Transaction } from "../../../core/journal/records";
import { FX_SNAPSHOT } from "../../../core/reference/currencies";
import { buy, cash, correct, dividend, split } from "../../../testing/entries";
import { buildManualTransaction } from "./buildManualTransaction";
import { editedEntry } from "./editedEntry";
import type { ManualTxForm } from "./formFields";
import { changeForm, withRateOfDay } from "./formRules";
import { emptyManualTxForm, transactionToFormState } from "./manualTxForm";
import { validateManualTx } from "./validateManualTx";

/**
 * The fields come last so that a case can override the day and the account, and so that a whole
 * form from an earlier step can be passed in again.
 */
const form = (fields: Partial<ManualTxForm>): ManualTxForm => ({
  ...emptyManualTxForm(),
  date: "2024-03-15",
  accountId: "a",
  ...fields,
});
/**
 * The amount agrees with the rest, 3 × 100 = 300, so a case that alters one field tests that field
 * alone.
 */
const PURCHASE = { ticker: "MC.PA", quantity: "3", priceLocal: "100", amountEur: "300" };

test("an empty purchase says what is missing, in the order of the fields", () => {
  // Object.keys follows the order in which the errors were added and toEqual compares by position,
  // so the order is checked too, not just the set.
  expect(Object.keys(validateManualTx(emptyManualTxForm()))).toEqual([
    "accountId",
    "ticker",
    "quantity",
    "priceLocal",
    "amountEur",
  ]);
});

// The last column lists the fields that must be refused; an empty list means that the form is
// accepted. The currency case sets only toDevise, so it needs USD as the fromDevise of an empty
// form.
test.each([
  ["a decimal comma", { ...PURCHASE, quantity: "1,5" }, []],
  ["a share for nothing", { ...PURCHASE, priceLocal: "0", amountEur: "0" }, []],
  [
    "a sale for nothing",
    { ...PURCHASE, type: "SELL", priceLocal: "0", amountEur: "0" },
    ["priceLocal", "amountEur"],
  ],
  ["a fee that is no number", { ...PURCHASE, feeEur: "2 €" }, ["feeEur"]],
  ["interest that was paid", { type: "INTEREST", amountEur: "-3" }, []],
  [
    "a change into the same currency",
    { type: "FX_CONVERSION", fromAmount: "1", toAmount: "1", toDevise: "USD" },
    ["toDevise"],
  ],
  [
    "a reverse split that adds shares",
    { type: "REVERSE_SPLIT", ticker: "MC.PA", ratioFrom: "1", ratioTo: "5" },
    ["ratioTo"],
  ],
  [
    "shares that leave",
    { type: "CORRECTION", ticker: "MC.PA", quantity: "-3", amountEur: "0" },
    [],
  ],
  [
    "but not of nobody knows what",
    { type: "CORRECTION", quantity: "-3", amountEur: "0" },
    ["ticker"],
  ],
  [
    "a correction of nothing",
    { type: "CORRECTION", ticker: "MC.PA", amountEur: "0" },
    ["amountEur"],
  ],
  [
    "capital paid back by nobody knows whom",
    { type: "CORRECTION", reason: "capital", amountEur: "10" },
    ["ticker"],
  ],
  ["a reverse split", { type: "REVERSE_SPLIT", ticker: "MC.PA", ratioFrom: "5", ratioTo: "1" }, []],
] as const)("%s", (_name, fields, faulty) => {
  expect(Object.keys(validateManualTx(form(fields)))).toEqual(faulty);
});

// Amounts are typed without a sign and get theirs from the type. A correction can go either way,
// so there the typed sign counts.
test.each([
  ["a purchase leaves the account", { ...PURCHASE, amountEur: "300" }, -300],
  ["a sale comes in", { ...PURCHASE, type: "SELL", amountEur: "300" }, 300],
  ["a withdrawal leaves", { type: "CASH_WITHDRAWAL", amountEur: "50" }, -50],
  ["a correction keeps its sign", { type: "CORRECTION", amountEur: "-5" }, -5],
] as const)("%s", (_name, fields, amountEur) => {
  const entry = buildManualTransaction(form(fields));
  // The form knows only a day; the time is added when the entry is built. A corrected day gets the
  // same time further down.
  expect(entry).toMatchObject({ amountEur, date: "2024-03-15T23:59:39.000Z", source: "manual" });
  expect(entry.id).toMatch(new RegExp(`^manual:${entry.type.toLowerCase()}:`));
});

test("capital that was paid back changes no number of shares", () => {
  const fields = { type: "CORRECTION", ticker: "MC.PA", quantity: "3", amountEur: "10" } as const;
  const entry = buildManualTransaction(form({ ...fields, reason: "capital" }));
  expect(entry).toMatchObject({ reason: "other", isCapitalPaidBack: true, amountEur: 10 });
  expect(entry).not.toHaveProperty("quantity");
  // "capital" exists only in the form; the entry holds "other" and a flag. The form must show
  // "capital" again, or choosing "other" would be no change and entryWithForm would leave the flag
  // in place.
  const income = { ...transactionToFormState(entry), reason: "other" } as const;
  expect(editedEntry(entry, income)).not.toHaveProperty("isCapitalPaidBack");
});

test("a purchase with its deposit leaves the cash as it was", () => {
  const input = { accountId: "a", date: "2024-03-15", ticker: "NVDA", deviseInstrument: "USD" };
  // In binary 0.1 × 3 isn't exact, so the sum is 0 only if the deposit carries the very same
  // figure as the purchase.
  const pair = buildBuyWithDeposit({ ...input, quantity: 0.1, priceLocal: 3, fxRate: 0.9 });
  expect(signedAmountEur(pair.buy) + signedAmountEur(pair.deposit)).toBe(0);
  const free = { ...input, quantity: 1, priceLocal: 0, fxRate: 1 };
  expect(() => buildBuyWithDeposit(free)).toThrow(/> 0/);
});

describe("what follows from a change", () => {
  // By default today is the day of the form, so a rate can be proposed at once. A later today, or
  // an earlier date in the form, leaves the rate empty until withRateOfDay brings it.
  const changing = (
    start: Partial<ManualTxForm>,
    changes: Partial<ManualTxForm>,
    today = "2024-03-15",
  ) => changeForm(form(start), changes, FX_SNAPSHOT, today);

  test("a share that was given costs its fee alone, whatever its price was before", () => {
    const priced = changing({ ticker: "MC.PA", quantity: "3" }, { priceLocal: "100" });
    const given = changing(priced, { priceLocal: "0" });
    // The fee moves the amount here because that was reckoned: 3 × 0 + 2 = 2. A typed one would
    // stay.
    const charged = changing(given, { feeEur: "2" });
    const amounts = [priced, given, charged].map(({ amountEur }) => amountEur);
    expect(amounts).toEqual(["300,00", "0,00", "2,00"]);
  });

  test("the ticker gives the currency, the currency its rate, and all of them the amount", () => {
    const changed = changing({ quantity: "2", priceLocal: "10" }, { ticker: "NVDA" });
    // 2 × 10 × 0.8570 = 17.14.
    expect(changed).toMatchObject({
      deviseInstrument: "USD",
      fxRate: "0,8570",
      amountEur: "17,14",
    });
    expect(changing(changed, { deviseInstrument: "EUR" })).toMatchObject({
      fxRate: "1",
      amountEur: "20,00",
    });
    expect(changing({}, { ticker: "X.UNKNOWN" }).deviseInstrument).toBe("EUR");
  });

  test("an earlier day has a rate of its own, which the history or the user gives", () => {
    const abroad = { quantity: "2", priceLocal: "10", ticker: "NVDA" };
    const waiting = changing({}, abroad, "2024-03-16");
    expect(waiting).toMatchObject({ fxRate: "", amountEur: "" });
    // 2 × 10 × 0.9187 = 18.374, shown as 18,37. The rate is also kept as the proposed one, which
    // is why the next change of date clears it again.
    const filled = withRateOfDay(waiting, 0.9187);
    expect(filled).toMatchObject({ fxRate: "0,9187", amountEur: "18,37" });
    const moved = changing(filled, { date: "2024-03-14" });
    expect(moved).toMatchObject({ fxRate: "", amountEur: "" });
    expect(withRateOfDay({ ...moved, amountEur: "18" }, 0.9).amountEur).toBe("18");
    // Below 0.5 a rate gets six decimals instead of four.
    expect(withRateOfDay(waiting, 0.08834).fxRate).toBe("0,088340");
    const typed = changing(waiting, { fxRate: "0,5" });
    // A typed rate means that the form no longer waits, so the very same object comes back.
    expect(withRateOfDay(typed, 0.9187)).toBe(typed);
    expect(changing(typed, { date: "2024-03-14" }).fxRate).toBe("0,5");
  });

  test.each([
    ["a purchase includes its fee", { type: "BUY" }, "302,00"],
    ["a sale is less its fee", { type: "SELL" }, "298,00"],
  ] as const)("%s", (_name, type, amountEur) => {
    // PURCHASE doesn't list its amount in ownAmounts, so it counts as reckoned and follows the
    // fee: 300 + 2 or 300 - 2.
    expect(changing({ ...PURCHASE, ...type }, { feeEur: "2" }).amountEur).toBe(amountEur);
  });

  test("a dividend is net of tax", () => {
    const paid = changing(
      { type: "DIVIDEND", fxRate: "0,92", withholdingTaxEur: "1,38" },
      { amountLocal: "10" },
    );
    // 10 × 0.92 = 9.20 before tax, less 1.38 held back, is 7.82.
    expect(paid.amountEur).toBe("7,82");
  });

  test("the ratio of the market has its day, another one hasn't", () => {
    const markets = { ratioFrom: "1", ratioTo: "4", splitDay: "2024-03-14" };
    const taken = changing({ type: "SPLIT", ticker: "MC.PA" }, markets);
    const day = { splitDay: "2024-03-14" };
    expect(buildManualTransaction(changing(taken, { notes: "x" }))).toMatchObject(day);
    // The new ratio comes without a splitDay of its own, so changeForm clears the day that
    // belonged to the old one.
    expect(buildManualTransaction(changing(taken, { ratioTo: "5" }))).not.toHaveProperty(
      "splitDay",
    );
  });

  test("the amount for all shares gives the price of each, until that is typed", () => {
    // Whoever types 500 passes through 5. The price reckoned from that, 0.625, must not count as
    // typed, or it would stay when the amount grows.
    const paid = changing({ ticker: "MC.PA", quantity: "8" }, { amountEur: "5" });
    const whole = changing(paid, { amountEur: "500" });
    expect(whole).toMatchObject({ priceLocal: "62,5", amountEur: "500" });
    expect(buildManualTransaction(whole)).toMatchObject({ priceLocal: 62.5, amountEur: -500 });
    // The fee is part of what was paid: (500 - 2) / 10 = 49.8. For a sale it was taken off, so the
    // price becomes (500 + 2) / 10 = 50.2.
    const more = changing(changing(whole, { quantity: "10" }), { feeEur: "2" });
    expect(more).toMatchObject({ priceLocal: "49,8", amountEur: "500" });
    expect(changing(more, { type: "SELL" }).priceLocal).toBe("50,2");
    expect(changing(more, { amountEur: "" }).priceLocal).toBe("");
    const typed = changing(more, { priceLocal: "60" });
    expect(typed.amountEur).toBe("602,00");
    expect(changing(typed, { amountEur: "603" }).priceLocal).toBe("60");
    const abroad = changing(whole, { ticker: "NVDA", date: "2024-03-14" });
    expect(abroad).toMatchObject({ priceLocal: "", amountEur: "500" });
    // 500 / (8 × 0.5) = 125. The typed euros are handed on with the rate, so the price gives way
    // and not the amount.
    expect(withRateOfDay(abroad, 0.5)).toMatchObject({ priceLocal: "125", amountEur: "500" });
  });

  test("an amount that was typed stays until one of its inputs changes", () => {
    const typed = changing(PURCHASE, { amountEur: "7" });
    expect(changing(typed, { notes: "x" }).amountEur).toBe("7");
    expect(changing(typed, { feeEur: "2" }).amountEur).toBe("7");
    // A typed amount outlasts a change of the fee alone, but not one of the quantity: 4 × 100 =
    // 400.
    expect(changing(typed, { quantity: "4" }).amountEur).toBe("400,00");
  });
});

describe("editing", () => {
  // Amount, price and rate have more decimals than a form would need, and both dates have a time,
  // so a field that is needlessly rewritten from the form shows up as a difference.
  const imported = buy(3, 301.987654, {
    date: "2021-06-01T08:15:00.000Z",
    executionDate: "2021-06-01T08:14:59.000Z",
    priceLocal: 120.1234567,
    deviseInstrument: "USD",
    fxRate: 0.83127,
    feeEur: 2.5,
    source: "broker_import",
    brokerReference: "r1",
    notes: "old",
  });
  const edit = (entry: Transaction, changes: Partial<ManualTxForm>) =>
    editedEntry(entry, changeForm(transactionToFormState(entry), changes, FX_SNAPSHOT));

  test("a note changes the note alone", () => {
    expect(edit(imported, { notes: "new" })).toEqual({
      ...imported,
      notes: "new",
      userEdited: true,
    });
    // Without a change the stored object itself comes back, not a copy marked as edited.
    expect(edit(imported, {})).toBe(imported);
  });

  test.each<[string, Transaction]>([
    ["a reversed dividend", dividend(-4.2, { amountLocal: -5 })],
    ["a correction of shares alone", correct(3)],
    ["a split of unknown size", split()],
  ])("%s accepts a note, but no new fault", (_name, entry) => {
    expect(edit(entry, { notes: "x" })).toEqual({ ...entry, notes: "x", userEdited: true });
    // Only changed fields are judged, which is why the note passes. A changed ratioFrom has
    // ratioTo judged with it, so half a ratio is refused.
    expect(() => edit(entry, { amountEur: "?", ratioFrom: "2" })).toThrow(/invalide/);
  });

  test("a corrected dividend stays net of the taxes that the form doesn't show", () => {
    const taxes = { withholdingTaxEur: 1, socialTaxEur: 1.72, advancedIncomeTaxEur: 1.28 };
    const entry = dividend(6, { ...taxes, amountLocal: 10 });
    // The form holds the three taxes as one sum, 1 + 1.72 + 1.28 = 4, and 20 - 4 = 16. As that sum
    // is unchanged, each stored tax stays as it was.
    expect(edit(entry, { amountLocal: "20" })).toMatchObject({ ...taxes, amountEur: 16 });
  });

  test("a corrected day is the one that counts", () => {
    const date = "2021-05-28T23:59:39.000Z";
    // Left at the old day, executionDate would still win wherever days count.
    expect(edit(imported, { date: "2021-05-28" })).toMatchObject({ date, executionDate: date });
  });

  test("typed shares take the rate of their purchase once its day is known", () => {
    const opening = { day: "2024-03-14", isRateOfDay: true };
    const kept = buy(3, 276, { deviseInstrument: "USD", priceLocal: 100, fxRate: 0.92, opening });
    const shown = changeForm(transactionToFormState(kept), { date: "2021-05-28" }, FX_SNAPSHOT);
    const edited = editedEntry(kept, withRateOfDay(shown, 0.8));
    // Moving the day clears the old rate, and only then does withRateOfDay fill in the new one: 3
    // × 100 × 0.8 = 240.
    expect(edited).toMatchObject({ fxRate: 0.8, amountEur: -240 });
    // The holding was typed on 14 March, so a purchase on the 15th is refused.
    expect(() => edit(kept, { date: "2024-03-15" })).toThrow(/date=/);
  });

  test("a cost that nobody has told is asked for, and may be none", () => {
    const kept = buy(3, 0, { isCostUnknown: true, notes: "x" });
    expect(() => edit(kept, { quantity: "4" })).toThrow(/priceLocal=/);
    const { isCostUnknown: _, ...known } = kept;
    const bought = { priceLocal: 20, amountEur: -60, userEdited: true };
    // Price and amount give each other, 3 × 20 = 60, and either one removes the flag for the
    // unknown cost.
    expect(edit(kept, { priceLocal: "20" })).toEqual({ ...known, ...bought });
    expect(edit(kept, { notes: "y" })).toEqual({ ...kept, notes: "y", userEdited: true });
    expect(edit(kept, { amountEur: "60" })).toEqual({ ...known, ...bought });
    const given = edit(kept, { priceLocal: "0", amountEur: "0" });
    // The sign of a purchase can turn 0 into -0, which toEqual tells apart from 0 and closeTo
    // doesn't.
    expect(given).toEqual({ ...known, amountEur: expect.closeTo(0), userEdited: true });
  });

  test("what foreign shares from another broker have cost in all is at the rate of their day", () => {
    const cost = { isReceived: true, isCostUnknown: true } as const;
    const arrival = buy(20, 0, { ...cost, deviseInstrument: "USD", date: "2024-03-14T08:00:00Z" });
    const shown = changeForm(transactionToFormState(arrival), { amountEur: "500" }, FX_SNAPSHOT);
    const told = editedEntry(arrival, withRateOfDay(shown, 0.5));
    // 500 / (20 × 0.5) = 50.
    expect(told).toMatchObject({ amountEur: -500, priceLocal: 50, fxRate: 0.5 });
    expect(told).not.toHaveProperty("isCostUnknown");
  });

  test("a field that was emptied is gone", () => {
    const { notes, feeEur, ...rest } = imported;
    const edited = edit(imported, { notes: " ", feeEur: "", amountEur: "301,99" });
    // Only the amount is kept as the file gave it: notes and fee aren't among the ROW_FIELDS.
    const asRead = { amountEur: imported.amountEur };
    expect(edited).toEqual({ ...rest, amountEur: -301.99, userEdited: true, asRead });
  });

  test.each([
    ["a dividend", dividend(4.2, { withholdingTaxEur: 0.1 })],
    ["a deposit", cash("CASH_DEPOSIT", 1e-7)],
    ["a split", split(1, 5)],
  ])("%s comes back from its form as it was", (_name, entry) => {
    expect(edit(entry, { notes: "x" })).toEqual({ ...entry, notes: "x", userEdited: true });
  });
});
