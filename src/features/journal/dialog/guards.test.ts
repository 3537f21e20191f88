import { expect, test } from "vitest";
import { buy, sell, split } from "../../../testing/entries";
import { position } from "../../../testing/positions";
import { emptyManualTxForm } from "../form/manualTxForm";
import { findOversell, peaStatus } from "./guards";

const on = (date: string) => ({ date: `${date}T23:59:39.000Z` });
const JOURNAL = [
  buy(10, 1000, on("2024-03-01")),
  sell(4, 480, { id: "spring", ...on("2024-05-02") }),
  split(1, 2, on("2024-06-10")),
];

const HOLDINGS = { lines: [], journal: JOURNAL, accounts: [] };

test.each([
  ["all that is left", "12", "2024-07-01", null],
  ["more than that", "12,5", "2024-07-01", { sold: 12.5, held: 12 }],
  ["before the shares were bought", "2", "2023-07-01", { sold: 2, held: 0 }],
  ["more than there were before a split", "8", "2024-06-03", { sold: 8, held: 6 }],
  ["what a later sale needs", "7", "2024-04-02", { sold: 7, held: 6 }],
])("selling %s", (_name, quantity, date, expected) => {
  const form = { ...emptyManualTxForm(), type: "SELL", accountId: "pea-default" } as const;
  const sale = { ...form, ticker: "TTE.PA", quantity, date };
  expect(findOversell(sale, HOLDINGS)).toEqual(expected);
});

test("a sale that is being corrected doesn't count against itself", () => {
  const form = { ...emptyManualTxForm(), type: "SELL", accountId: "pea-default" } as const;
  const sale = { ...form, ticker: "TTE.PA", quantity: "10", date: "2024-05-02" };
  expect(findOversell(sale, HOLDINGS, "spring")).toBeNull();
  expect(findOversell(sale, HOLDINGS)).toEqual({ sold: 10, held: 6 });
});

test("shares that the account keeps by hand can be sold", () => {
  const kept = position({ ticker: "AIR.PA", quantite: 20 });
  const form = { ...emptyManualTxForm(), type: "SELL", accountId: "pea-default" } as const;
  const sale = (quantity: string) => ({ ...form, ticker: "AIR.PA", quantity });
  const holdings = { ...HOLDINGS, lines: [kept] };
  expect(findOversell(sale("20"), holdings)).toBeNull();
  expect(findOversell(sale("21"), holdings)).toEqual({ sold: 21, held: 20 });
});

test("shares that a broker's file brought under their ISIN can be sold by their symbol", () => {
  const isin = "FR0000120271";
  const holdings = { ...HOLDINGS, journal: [buy(10, 1000, { ticker: isin, isin })] };
  const form = { ...emptyManualTxForm(), type: "SELL", accountId: "pea-default" } as const;
  const sale = { ...form, ticker: "TTE.PA", quantity: "10" };
  expect(findOversell(sale, { ...holdings, marketSymbols: { [isin]: "TTE.PA" } })).toBeNull();
  expect(findOversell(sale, holdings)).toEqual({ sold: 10, held: 0 });
});

test.each([
  ["pea", false],
  ["pea-pme", false],
  ["cto", true],
] as const)("whether a %s may take an American share: %s", (type, answer) => {
  const form = { ...emptyManualTxForm(), ticker: "NVDA", deviseInstrument: "USD" };
  expect(peaStatus(form, { type }, {})).toBe(answer);
});
