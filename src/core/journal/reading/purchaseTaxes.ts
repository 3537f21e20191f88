import { daysBetween } from "../../format/calendar";
import { groupBy } from "../../format/groupBy";
import { nearAmounts } from "../../format/nearAmounts";
import { roundCents, sum } from "../../format/numbers";
import { isCorrection, isTrade, type SecurityEntry } from "../families";
import type { CorrectionEntry, TradeEntry } from "../records";
import { isOfOneBroker, originOf } from "../rowOrigin";
import { dayOfEntry, daysApart, isToldByBroker } from "./told";

type Tax = CorrectionEntry & { ticker: string };

/** Some brokers charge it with those of the whole month. */
const LONGEST_WAIT_DAYS = 45;

interface Purchases {
  byOrder: ReadonlyMap<string | undefined, readonly TradeEntry[]>;
  byDay: ReadonlyMap<string, readonly TradeEntry[]>;
  /** Oldest first. */
  days: readonly string[];
}

/** Those of a tax's own broker, and what was typed. A file may have thousands of taxes of one broker. */
function purchasesByBroker(purchases: readonly TradeEntry[]) {
  const known = new Map<string, Purchases>();
  return (tax: Tax): Purchases => {
    const origin = originOf(tax);
    const before = known.get(origin.importer);
    if (before) return before;
    const ofBroker = purchases.filter(
      (one) => !isToldByBroker(one) || isOfOneBroker(originOf(one), origin),
    );
    const byDay = groupBy(ofBroker, dayOfEntry);
    const byOrder = groupBy(ofBroker, ({ brokerReference }) => brokerReference);
    const found = { byOrder, byDay, days: [...byDay.keys()].sort() };
    known.set(origin.importer, found);
    return found;
  };
}

/**
 * Those of the order that it names, or else of the last day on which that broker has told any. What was
 * paid before the shares came belongs to the next ones.
 */
function taxedPurchases(tax: Tax, { byOrder, byDay, days }: Purchases): readonly TradeEntry[] {
  const { brokerReference } = tax;
  const ofOrder = brokerReference && byOrder.get(brokerReference);
  if (ofOrder) return ofOrder;
  const day = dayOfEntry(tax);
  const nearest = tax.isPurchaseTax
    ? days.findLast((other) => other <= day)
    : days.find((other) => other >= day);
  if (!nearest || Math.abs(daysBetween(day, nearest)) > LONGEST_WAIT_DAYS) return [];
  return byDay.get(nearest) ?? [];
}

interface Charge {
  tax: Tax;
  chargedEur: number;
  taxed: readonly TradeEntry[];
}

/** A tax whose purchase was cancelled finds only one of another day, or none. */
const distanceOf = ({ tax, taxed: [purchase] }: Charge) =>
  purchase ? daysApart(tax, purchase) : LONGEST_WAIT_DAYS + 1;

/** The broker gives a tax back, mostly with a purchase that he cancels: no other purchase costs less for it. */
function withoutGivenBack(charges: readonly Charge[]): readonly Charge[] {
  const left = new Set(charges);
  const near = nearAmounts(charges, ({ chargedEur }) => chargedEur, 0.01);
  for (const refund of charges.filter(({ chargedEur }) => chargedEur < 0)) {
    const [charge] = near(-refund.chargedEur)
      .filter((one) => {
        const isSame = roundCents(one.chargedEur + refund.chargedEur) === 0;
        return left.has(one) && isSame && dayOfEntry(one.tax) <= dayOfEntry(refund.tax);
      })
      .sort((a, b) => distanceOf(b) - distanceOf(a));
    if (!charge) continue;
    left.delete(charge);
    left.delete(refund);
  }
  return [...left];
}

/** What each of some purchases bears of an amount, by what it has cost. */
function bear(taxOf: Map<SecurityEntry, number>, purchases: readonly TradeEntry[], eur: number) {
  const paidEur = sum(purchases.map(({ amountEur }) => amountEur));
  for (const one of purchases) {
    const part = paidEur === 0 ? 1 / purchases.length : one.amountEur / paidEur;
    taxOf.set(one, (taxOf.get(one) ?? 0) + eur * part);
  }
}

/**
 * What the user has typed of a day's purchases in the place of the broker's amounts may be all that he
 * paid. Answers with what the others bear of the taxes then, and with nothing if he typed them without.
 */
function leftBesideTyped(charges: readonly Charge[], ofDay: readonly TradeEntry[]) {
  const typed = ofDay.filter(({ userEdited, asRead }) => userEdited && asRead?.amountEur);
  const taxed = new Set(charges.flatMap((charge) => charge.taxed));
  const others = [...taxed].filter((one) => !typed.includes(one));
  const chargedEur = sum(charges.map((charge) => charge.chargedEur));
  const beyondEur = sum(typed.map(({ amountEur, asRead }) => (asRead?.amountEur ?? 0) - amountEur));
  const typedEur = sum(typed.map(({ amountEur }) => amountEur));
  const share = typedEur / (typedEur + sum(others.map(({ amountEur }) => amountEur)));
  if (!(beyondEur > (chargedEur * share) / 2)) return undefined;
  const leftEur = others.length > 0 ? Math.max(0, chargedEur - beyondEur) : 0;
  return { others, leftEur, chargedEur };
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
  const purchasesOfBroker = purchasesByBroker(purchases);
  const charged = taxes.map((tax): Charge => {
    const chargedEur = tax.isPurchaseTax ? -tax.amountEur : (tax.feeEur ?? 0);
    return { tax, chargedEur, taxed: taxedPurchases(tax, purchasesOfBroker(tax)) };
  });
  const charges = withoutGivenBack(charged);
  const taxOf = new Map<SecurityEntry, number>();
  const paidBefore = new Map<SecurityEntry, number>();
  const boughtOn = groupBy(purchases, dayOfEntry);
  for (const [day, ofDay] of groupBy(charges, ({ taxed: [first] }) => first && dayOfEntry(first))) {
    if (day === undefined) continue;
    const left = leftBesideTyped(ofDay, boughtOn.get(day) ?? []);
    if (left) bear(taxOf, left.others, left.leftEur);
    for (const { tax, taxed, chargedEur } of ofDay) {
      if (left) paidBefore.set(tax, chargedEur * (1 - left.leftEur / left.chargedEur));
      else bear(taxOf, taxed, chargedEur);
    }
  }
  return entries.map((entry) => {
    const taxEur = taxOf.get(entry);
    const paidEur = paidBefore.get(entry);
    if (isCorrection(entry) && paidEur) return { ...entry, amountEur: entry.amountEur + paidEur };
    return entry.type === "BUY" && taxEur ? { ...entry, taxEur } : entry;
  });
}
