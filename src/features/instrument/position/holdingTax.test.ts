/*
 * Checks what `taxOfHolding` tells of a line's tax, one table row per case, with the default rates
 * and a fixed day. Each row pairs a gain on a line worth 5000 with an account, then compares the
 * tax, the saving and the life insurance status. A column that a row leaves out must come back
 * undefined.
 */
import { expect, test } from "vitest";
import type { Account } from "../../../core/accounts/records";
import { FISCAL_RATES_DEFAULT } from "../../../core/tax/fiscalRates";
import { valuedPosition } from "../../../testing/positions";
import { taxOfHolding } from "./holdingTax";

const now = new Date("2026-03-05T10:00:00Z");
const line = (plusValueEUR: number, compte: "PEA" | "CTO" = "PEA") =>
  valuedPosition({ plusValueEUR, valeurTotaleEUR: 5000, compte });
const account = (type: Account["type"], createdAt: string, tauxImpositionMoyenPct?: number) =>
  ({ type, createdAt, tauxImpositionMoyenPct }) as Account;

// The young PEA is four years old on the fixed day: 300 now against 172 past the threshold, hence
// 128 saved. Metals ignore the loss of 9, as 11.5% of the whole 5000 is 575.
test.each([
  { name: "a young PEA", of: account("pea", "2022-03-05"), gain: 1000, tax: 300, saves: 128 },
  { name: "an old PEA", of: account("pea", "2020-03-05"), gain: 1000, tax: 172 },
  { name: "a young company savings plan", of: account("pee", "2022-03-05"), gain: 1000, tax: 172 },
  { name: "a PEA of one's own rate", of: account("pea", "2022-03-05", 10), gain: 1000, tax: 100 },
  { name: "a loss", of: account("pea", "2022-03-05"), gain: -200 },
  { name: "an account that isn't found", of: undefined, gain: 1000, tax: 172 },
  {
    name: "metals, taxed on the whole sale",
    of: account("metaux", "2022-03-05", 11.5),
    gain: -9,
    tax: 575,
  },
  { name: "a life insurance", of: account("av", "2020-03-05"), gain: 1000, waits: "en-cours" },
])("$name", ({ of, gain, tax, saves, waits }) => {
  const found = taxOfHolding(line(gain), of, FISCAL_RATES_DEFAULT, now);
  expect(found.latentTax?.impotLatent).toEqual(tax && expect.closeTo(tax));
  expect(found.timing?.economie).toEqual(saves && expect.closeTo(saves));
  expect(found.lifeInsurance?.status).toBe(waits);
});
