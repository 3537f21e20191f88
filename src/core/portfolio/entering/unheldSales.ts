import { isSecurityEntry } from "../../journal/families";
import { computeRealizedGains, type RealizedGain } from "../../journal/realizedGains";
import type { JournalEntry, TradeEntry, Transaction } from "../../journal/records";
import type { Facts } from "../facts";
import { factsWith, factsWithout, holdingsIf } from "./factsAfter";

/** The sales of an account of more than it held: each makes a gain out of nothing, and a wrong tax return. */
const oversoldIn = (facts: Facts, accountId: string): RealizedGain[] =>
  computeRealizedGains(holdingsIf(facts, accountId).journal).filter(
    ({ oversoldQty }) => oversoldQty,
  );

const countShares = (gains: readonly RealizedGain[]) =>
  gains.reduce((sum, { oversoldQty = 0 }) => sum + oversoldQty, 0);

const ROUNDING = 1e-6;

interface UnheldSale {
  sale: TradeEntry;
  /** How many shares more than before would be sold without being held. */
  missing: number;
}

/** The sale that a change leaves without shares. What lacked them before isn't news. */
function findUnheldSale(
  before: Facts,
  after: Facts,
  accountIds: Iterable<string>,
): UnheldSale | undefined {
  for (const accountId of new Set(accountIds)) {
    const unheld = oversoldIn(after, accountId);
    if (unheld.length === 0) continue;
    const known = oversoldIn(before, accountId);
    const missing = countShares(unheld) - countShares(known);
    if (missing <= ROUNDING) continue;
    const knownOf = new Map(known.map(({ entry, oversoldQty = 0 }) => [entry.id, oversoldQty]));
    const isNews = ({ entry, oversoldQty = 0 }: RealizedGain) =>
      oversoldQty - (knownOf.get(entry.id) ?? 0) > ROUNDING;
    const sale = unheld.find(isNews)?.entry;
    if (sale) return { sale, missing };
  }
  return undefined;
}

export interface Oversell {
  /** The entry itself, or a later sale that the change leaves without shares. */
  sale: TradeEntry;
  held: number;
}

const oversellOf = (sale: TradeEntry, { missing }: UnheldSale): Oversell => ({
  sale,
  held: Math.max(0, sale.quantity - missing),
});

/** What would be sold without being held, were this entered, or put in the place of `before`. */
export function oversellAfterEntering(
  facts: Facts,
  entry: JournalEntry,
  before?: Transaction,
): Oversell | null {
  if (!isSecurityEntry(entry) || entry.type === "DIVIDEND") return null;
  if (entry.type === "BUY" && !before) return null; // more shares leave no sale without
  const after = factsWith(facts, entry, before);
  const accountIds = [entry.accountId, ...(before ? [before.accountId] : [])];
  const unheld = findUnheldSale(facts, after, accountIds);
  if (!unheld || entry.type !== "SELL") return unheld ? oversellOf(unheld.sale, unheld) : null;
  const others = before ? factsWithout(facts, before) : facts;
  return oversellOf(entry, findUnheldSale(others, after, [entry.accountId]) ?? unheld);
}

export function oversellAfterDeleting(facts: Facts, entry: Transaction): Oversell | null {
  const unheld = findUnheldSale(facts, factsWithout(facts, entry), [entry.accountId]);
  return unheld ? oversellOf(unheld.sale, unheld) : null;
}
