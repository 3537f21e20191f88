/*
 * Pins down what is read from the text of French receipts: amount, day and merchant, through
 * parseReceiptText alone. Most cases are tables whose first lines would mislead a simpler reading,
 * such as change given back or a bank's name above the shop's.
 */
import { describe, expect, test } from "vitest";
import { parseReceiptText } from "./receiptText";

describe("the amount paid", () => {
  // Each row holds the name, the expected amount and then the lines. A row that expects undefined
  // must yield no amount at all, not zero.
  test.each([
    [
      "the total, and neither sub-total nor tax",
      23.4,
      "SOUS-TOTAL 25,00",
      "REMISE 1,60",
      "TOTAL TTC 23,40 €",
      "dont TVA 20% 3,90",
    ],
    ["a sub-total whose hyphen was read with blanks", 21.8, "SOUS - TOTAL 22,90", "TOTAL 21,80"],
    [
      "not the banknote and its change",
      21.8,
      "NET A PAYER 21,80",
      "ESPECES 50,00",
      "RENDU MONNAIE 28,20",
    ],
    ["the largest one where no total is readable", 12.5, "CAFE 1,80", "MENU 12,50"],
    ["not the rate of a tax", 3.5, "CAFE 3,50", "TVA 20,00 % 0,58", "T.V.A. 10,00 0,32"],
    ["not what a customer card holds", 9.9, "TOTAL 9,90", "TOTAL FIDELITE 35,20"],
    ["what is to pay, whatever else is totalled", 9.9, "TOTAL A PAYER 9,90", "TOTAL BONUS 35,20"],
    ["of the account's currency", 10.9, "TOTAL 12,00 USD", "TOTAL 10,90 €"],
    ["in another currency when there is nothing else", 12, "TOTAL 12,00 USD", "CAFE 3,00 $"],
    ["with thousands", 1234.56, "TOTAL 1 234,56"],
    ["with thousands as the English write them", 1234.56, "TOTAL 1,234.56"],
    ["without the number of articles before it", 12.5, "TOTAL 2 12,50"],
    ["without the weight before it", 150, "0,250 150,00"],
    ["not the date", 8.2, "15.03.2024", "CAFE 8,20"],
    ["not a date that was misread", undefined, "31.02.2024"],
    ["nothing with one decimal or broken groups", undefined, "TOTAL 12,5", "A 1.234.56"],
  ])("is %s", (_name, amount, ...lines) => {
    // Joined with carriage returns, which the parser has to trim off each line.
    expect(parseReceiptText(lines.join("\r\n")).amountEur).toBe(amount);
  });

  test("is read in the account's own currency", () => {
    expect(parseReceiptText("TOTAL 12,00 USD\nTOTAL 10,90 €", "USD").amountEur).toBe(12);
  });
});

// Separators may be mixed and a year of two digits counts from 2000. An impossible date is passed
// over for the next one: month 13 fails, so 05/06/2024 is taken. The year 202 is out of range.
test.each([
  ["15/03/2024", "2024-03-15"],
  ["le 5-6.24 à 12:30", "2024-06-05"],
  ["12/13/2024 puis 05/06/2024", "2024-06-05"],
  ["31/02/2024", undefined],
  ["29/02/2024", "2024-02-29"],
  ["15/03/202", undefined],
])("%s is the day %s", (text, date) => {
  expect(parseReceiptText(text).date).toBe(date);
});

describe("the merchant", () => {
  // A bank's name above a date is what makes these lines a card slip.
  const SLIP = ["CARTE BANCAIRE", "CREDIT AGRICOLE", "22/12/26 A 08:14"];
  // In the row that is cut, the first 40 characters end in four blanks, which are trimmed to leave
  // 36.
  test.each([
    [
      "first line with a name",
      "BOULANGERIE MARTIN",
      ["TICKET N 12", "BOULANGERIE MARTIN", "PARIS"],
    ],
    [
      "under the date of a card slip",
      "CB SUPERMARCHE DU PORT PARIS 15",
      [...SLIP, "SUPERMARCHE DU PORT", "PARIS 15", "A0000000421010"],
    ],
    ["of a card slip that names none", undefined, [...SLIP, "0123456A", "12,00 EUR"]],
    ["of a voucher, which is no card", "CHEZ LULU", ["SWILE", "22/12/26", "CHEZ LULU", "12,50 €"]],
    [
      "cut to 40 characters",
      "LIBRAIRIE DU PORT ET DES QUAIS DE LA",
      ["LIBRAIRIE DU PORT ET DES QUAIS DE LA    SEINE PARIS"],
    ],
    ["that isn't a price", undefined, ["12,50 €", "REF1234567"]],
  ])("%s", (_name, merchant, lines) => {
    expect(parseReceiptText(lines.join("\n")).merchant).toBe(merchant);
  });
});

test("nothing is found on an empty receipt", () => {
  expect(parseReceiptText("")).toEqual({});
});
