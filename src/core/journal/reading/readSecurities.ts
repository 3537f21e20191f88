import { earliestDay, latestDay } from "../../format/calendar";
import { isSameList } from "../../format/sameList";
import { isIsin } from "../../reference/tickerKinds";
import { changesShares, type SecurityEntry } from "../families";
import type { ToldEntry, Transaction } from "../records";
import { settleAdded } from "./addedShares";
import { findCancelled } from "./cancelledTrades";
import { asKnown, readMoves } from "./movedShares";
import { laterPurchases, openingShares, sharesOfKnownCost } from "./openingShares";
import { withPurchaseTaxes } from "./purchaseTaxes";
import { readRepeatedSplits } from "./repeatedSplits";
import { withoutRepeats } from "./repeats";
import type { Security, ToldSecurity } from "./securityNames";
import { readSharesOfSplits } from "./sharesOfSplits";
import { withTaxHeldBack } from "./taxHeldBack";
import { type DaysTold, dayOfEntry, reaches } from "./told";
import type { TypedShares } from "./typedAccount";

const renamed = new WeakMap<SecurityEntry, SecurityEntry>();

/** The very entry where it is called so already, and the same answer for the same question. */
function underTicker(entry: SecurityEntry, ticker: string): SecurityEntry {
  if (entry.ticker === ticker) return entry;
  const known = renamed.get(entry);
  if (known?.ticker === ticker) return known;
  const isin = entry.isin ?? (isIsin(entry.ticker) ? entry.ticker : undefined);
  const read = { ...entry, ticker, toldAs: entry.ticker, ...(isin && { isin }) };
  renamed.set(entry, read);
  return read;
}

/** By what was told: what it means, or nothing for what another entry tells too. */
type Meanings = ReadonlyMap<ToldEntry, Transaction | undefined>;

type Meant = readonly [entry: ToldEntry, meaning: ToldSecurity];

/** One step further: without those that another entry tells. */
const readAs = (
  all: readonly Meant[],
  meanings: ReadonlyMap<ToldSecurity, ToldSecurity | undefined>,
): Meant[] =>
  all.flatMap(([entry, before]): Meant[] => {
    const meaning = meanings.has(before) ? meanings.get(before) : before;
    return meaning ? [[entry, meaning]] : [];
  });

/**
 * Shares were typed months after the last file. Some may have been bought in between: then those that
 * were sold before had another cost than is read off the typed ones.
 */
function withDoubtOfCost(
  opening: readonly SecurityEntry[],
  typed: readonly TypedShares[],
  entries: readonly SecurityEntry[],
): readonly SecurityEntry[] {
  const typedOn = latestDay(typed.map(({ day }) => day)) ?? "";
  const sales = entries.filter((entry) => entry.type === "SELL" && dayOfEntry(entry) <= typedOn);
  const firstSale = earliestDay(sales.map(dayOfEntry));
  // Who says when he bought them leaves no doubt.
  const isKnown = ({ boughtOn = "" }: TypedShares) =>
    boughtOn !== "" && boughtOn <= (firstSale ?? "");
  if (firstSale === undefined || typed.every(isKnown)) return opening;
  return opening.map((entry) =>
    entry.type === "BUY" && !entry.isCostUnknown ? { ...entry, doubt: "boughtSince" } : entry,
  );
}

export interface ReadSecurity {
  security: Security;
  isReached: boolean;
  opening: readonly SecurityEntry[];
  /** Of the entries that don't stay as they are. */
  meanings: Meanings;
  /** Whether the journal says how many are held. */
  isCounted: boolean;
}

function readSecurity(security: Security, accountId: string, isReached: boolean): ReadSecurity {
  const { ticker, told, typed } = security;
  const once = withoutRepeats(told);
  const cancelled = new Set(findCancelled(once).flat());
  const counted = cancelled.size > 0 ? once.filter((entry) => !cancelled.has(entry)) : once;
  const splitsOnce = readAs(
    counted.map((entry) => [entry, entry]),
    readRepeatedSplits(counted),
  );
  const sharesOnce = readAs(splitsOnce, readSharesOfSplits(splitsOnce.map(([, entry]) => entry)));
  const meant = sharesOnce.map(
    ([entry, meaning]) => [entry, underTicker(withTaxHeldBack(meaning), ticker)] as const,
  );
  const entries = withPurchaseTaxes(meant.map(([, entry]) => entry));
  const isCounted = entries.some(changesShares) || typed.some(({ isApart }) => !isApart);
  const place = { accountId, ticker, isReached };
  const { lines, later } = settleAdded(typed, entries);
  const typedToo = sharesOfKnownCost(lines, entries);
  const counting = entries.filter((entry) => !typedToo.has(entry));
  const read = new Map(
    meant.flatMap(([entry], index) => {
      const meaning = entries[index];
      return meaning && !typedToo.has(meaning) ? [[entry, meaning] as const] : [];
    }),
  );
  const opened = isCounted ? openingShares(lines, asKnown(counting), place) : [];
  const opening = [
    ...(isReached ? opened : withDoubtOfCost(opened, lines, entries)),
    ...laterPurchases(later, place),
  ];
  const moves = readMoves([...opening, ...counting]);
  const meanings = new Map<ToldEntry, Transaction | undefined>();
  for (const entry of told) {
    const meant = read.get(entry);
    const meaning = meant && moves.has(meant) ? moves.get(meant) : meant;
    if (meaning !== entry) meanings.set(entry, meaning);
  }
  return { security, isReached, opening, meanings, isCounted };
}

/** What neither a new entry nor a new figure concerns has the same outcome as the last time. */
export function readSecurities(
  accountId: string,
  securities: readonly Security[],
  days: DaysTold,
  last: readonly ReadSecurity[] = [],
): ReadSecurity[] {
  const byTicker = new Map(last.map((one) => [one.security.ticker, one]));
  return securities.map((security) => {
    const day = latestDay(security.typed.map((line) => line.day));
    const isReached = day !== undefined && reaches(days, day);
    const known = byTicker.get(security.ticker);
    const isKnown =
      known?.isReached === isReached &&
      isSameList(known.security.typed, security.typed) &&
      isSameList(known.security.told, security.told);
    return isKnown ? known : readSecurity(security, accountId, isReached);
  });
}
