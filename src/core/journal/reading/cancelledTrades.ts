import { isCorrection, isTrade } from "../families";
import type { CorrectionEntry, TradeEntry } from "../records";
import type { ToldSecurity } from "./securityNames";
import { dayOfEntry, isToldByBroker } from "./told";

const LONGEST_WAIT_MS = 60 * 86_400_000;

type Cancellation = ToldSecurity & CorrectionEntry;

const isCancellation = (entry: ToldSecurity): entry is Cancellation =>
  isCorrection(entry) &&
  entry.reason === "cancel" &&
  isToldByBroker(entry) &&
  Boolean(entry.quantity);

const centsOf = ({ amountEur }: Pick<Undone, "amountEur">) => Math.round(amountEur * 100);

/** Free shares are taken back like those that were bought. */
type Undone = TradeEntry | CorrectionEntry;

const canBeUndone = (entry: ToldSecurity): entry is ToldSecurity & Undone =>
  isTrade(entry) || (isCorrection(entry) && entry.reason !== "cancel");

function undoes(cancellation: Cancellation, trade: Undone): boolean {
  const { quantity = 0 } = trade;
  const signed = trade.type === "SELL" ? -quantity : quantity;
  const waited = Date.parse(dayOfEntry(cancellation)) - Date.parse(dayOfEntry(trade));
  return (
    signed === -(cancellation.quantity ?? 0) &&
    centsOf(trade) === -centsOf(cancellation) &&
    waited >= 0 &&
    waited <= LONGEST_WAIT_MS
  );
}

/**
 * A broker takes a trade back, perhaps in another file: it never was. Shares taken out at the average cost
 * of all would change what the others have cost.
 */
export function withoutCancelledTrades(entries: readonly ToldSecurity[]): readonly ToldSecurity[] {
  const cancellations = entries.filter(isCancellation);
  if (cancellations.length === 0) return entries;
  const gone = new Set<ToldSecurity>();
  for (const cancellation of cancellations) {
    const { brokerReference } = cancellation;
    // A cancellation and its rebooking are a pair already.
    const isRebooked = entries.some(
      (other) =>
        other !== cancellation &&
        isCorrection(other) &&
        brokerReference !== undefined &&
        other.brokerReference === brokerReference,
    );
    const undone = entries.findLast(
      (entry) => canBeUndone(entry) && !gone.has(entry) && undoes(cancellation, entry),
    );
    if (undone && !isRebooked) gone.add(cancellation).add(undone);
  }
  return gone.size === 0 ? entries : entries.filter((entry) => !gone.has(entry));
}
