import { latestDay } from "../../format/calendar";
import { isCorrection, isTrade, type SecurityEntry } from "../families";
import type { CorrectionEntry, TradeEntry } from "../records";
import { isOfOneBroker, originOf } from "../rowOrigin";
import { dayOfEntry, isToldByBroker } from "./told";

type Tax = CorrectionEntry & { ticker: string };

/** Some brokers charge it with those of the whole month. */
const LONGEST_WAIT_MS = 45 * 86_400_000;

/**
 * Those of the order that it names, or else of the last day on which that broker has told any. What was
 * paid before the shares came belongs to the next ones.
 */
function taxedPurchases(tax: Tax, purchases: readonly TradeEntry[]): readonly TradeEntry[] {
  const ofBroker = purchases.filter(
    (one) => !isToldByBroker(one) || isOfOneBroker(originOf(one), originOf(tax)),
  );
  const { brokerReference } = tax;
  const ofOrder = ofBroker.filter((one) => one.brokerReference === brokerReference);
  if (brokerReference && ofOrder.length > 0) return ofOrder;
  const day = dayOfEntry(tax);
  const days = ofBroker.map(dayOfEntry);
  const nearest = tax.isPurchaseTax
    ? latestDay(days.filter((other) => other <= day))
    : days.filter((other) => other >= day).sort()[0];
  if (!nearest || Math.abs(Date.parse(day) - Date.parse(nearest)) > LONGEST_WAIT_MS) return [];
  return ofBroker.filter((one) => dayOfEntry(one) === nearest);
}

/** What the user has typed in the place of the broker's amount may be all that he paid. */
function isIncluded({ amountEur, asRead, userEdited }: TradeEntry, taxEur: number): boolean {
  const beyondEur = (asRead?.amountEur ?? amountEur) - amountEur;
  return userEdited === true && beyondEur > taxEur / 2;
}

/**
 * A tax on a purchase is part of what the shares have cost. Brokers charge it in a row of its own,
 * which may stand in another file than the purchase: only here they meet.
 */
export function withPurchaseTaxes(entries: readonly SecurityEntry[]): readonly SecurityEntry[] {
  const taxes = entries.filter(
    (entry): entry is Tax => isCorrection(entry) && Boolean(entry.isPurchaseTax || entry.feeEur),
  );
  if (taxes.length === 0) return entries;
  const purchases = entries.filter(isTrade).filter(({ type }) => type === "BUY");
  const taxOf = new Map<SecurityEntry, number>();
  const included = new Map<SecurityEntry, number>();
  for (const tax of taxes) {
    const taxed = taxedPurchases(tax, purchases);
    const chargedEur = tax.isPurchaseTax ? -tax.amountEur : (tax.feeEur ?? 0);
    const paidEur = taxed.reduce((sum, { amountEur }) => sum + amountEur, 0);
    for (const one of taxed) {
      const part = paidEur === 0 ? 1 / taxed.length : one.amountEur / paidEur;
      const taxEur = chargedEur * part;
      const [sums, entry] = isIncluded(one, taxEur) ? [included, tax] : [taxOf, one];
      sums.set(entry, (sums.get(entry) ?? 0) + taxEur);
    }
  }
  return entries.map((entry) => {
    const taxEur = taxOf.get(entry);
    const includedEur = included.get(entry);
    if (isCorrection(entry) && includedEur) {
      return { ...entry, amountEur: entry.amountEur + includedEur };
    }
    return entry.type === "BUY" && taxEur ? { ...entry, taxEur } : entry;
  });
}
