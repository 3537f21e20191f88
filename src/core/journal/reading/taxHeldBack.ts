import { roundCents } from "../../format/numbers";
import { isDividend, type SecurityEntry } from "../families";
import { lacksExchangeRate } from "../lacksExchangeRate";
import { isToldByBroker } from "./told";

const read = new WeakMap<SecurityEntry, SecurityEntry>();

/** Brokers convert a foreign dividend at rates of their own: so large a part of it is no tax. */
const RATE_DIFFERENCE = 0.03;

export const toleranceOf = (grossEur: number, devise: string) =>
  (devise || "EUR") === "EUR" ? 0.005 : RATE_DIFFERENCE * Math.abs(grossEur);

/**
 * Who typed a dividend before tax, and less as received, has told that the rest was held back, though no
 * form asked him for which tax.
 */
export function withTaxHeldBack<Entry extends SecurityEntry>(entry: Entry): Entry {
  if (!isDividend(entry) || isToldByBroker(entry) || lacksExchangeRate(entry)) return entry;
  const { amountLocal, fxRate, amountEur, deviseInstrument } = entry;
  const { withholdingTaxEur, socialTaxEur } = entry;
  if ((withholdingTaxEur ?? socialTaxEur) !== undefined || !(amountEur > 0)) return entry;
  const grossEur = amountLocal * fxRate;
  const missingEur = roundCents(grossEur - amountEur);
  if (!(missingEur > toleranceOf(grossEur, deviseInstrument))) return entry;
  const known = read.get(entry) ?? { ...entry, withholdingTaxEur: missingEur, untoldTax: "kind" };
  read.set(entry, known);
  return known as Entry;
}
