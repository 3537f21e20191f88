import type { Shares } from "./costBooks";
import { computeAccountCash, computeNetContributions } from "./engine";
import { changesShares, isSecurityEntry, isTrade, type SecurityEntry } from "./families";
import { handKeptIds, handKeptPairOf } from "./manualEntries";
import { compareEntries, SHARE_TOLERANCE, withoutCancelledPairs } from "./order";
import type { OpeningDays, TradeEntry, Transaction } from "./records";
import { isEmptying, isRounding, sharesAfter, sharesBefore } from "./sharesBefore";

/*
 * What the user kept by hand was true on the day on which he typed it. It enters the journal as
 * the account's opening. What is told later of the time before was part of it already: the
 * opening shrinks by as much and moves before it, so that the account holds on that day what it
 * held. What came afterwards comes on top.
 */

type Journal = ReadonlyMap<string, Transaction>;

export const isOpening = ({ id }: Pick<Transaction, "id">) => handKeptPairOf(id) !== undefined;

/** "YYYY-MM-DD": when the operation changed what the account holds. */
export const dayOfEntry = ({ executionDate, date }: Transaction) =>
  (executionDate || date).slice(0, 10);

const earliest = (days: readonly string[]) => days.toSorted()[0] ?? "";
const latest = (days: readonly string[]) => days.toSorted().at(-1) ?? "";

const atDawn = (day: string) => `${day}T00:00:00.000Z`;
const atMidnight = (day: string) => `${day}T23:59:59.000Z`;

/**
 * Whether an entry comes on top of what was typed on a day, though it is no later. So does what
 * the user enters of that very day; a broker's file tells all of a day, most of it before.
 */
function isOnTop(entry: Transaction, day: string): boolean {
  const isEnteredLater = entry.source === "manual" && dayOfEntry(entry) >= day;
  return isEnteredLater || (entry.onTopOf ?? "") >= day;
}

/** What an account's entries tell of the time until something was typed: it was part of that. */
function partOfTyped<Entry extends Transaction>(entries: readonly Entry[], day: string): Entry[] {
  return entries.filter((entry) => dayOfEntry(entry) <= day && !isOnTop(entry, day));
}

/** An account's entries, its opening apart, before a change of the journal and after it. */
interface Change<Entry extends Transaction = Transaction> {
  known: readonly Entry[];
  told: readonly Entry[];
}

function addedBy({ known, told }: Change): Transaction[] {
  const before = new Set(known);
  return told.filter((entry) => !before.has(entry));
}

const isNone = (change: Change) =>
  change.known.length === change.told.length && addedBy(change).length === 0;

/**
 * Who tells of that day and later knows better than a typed figure that is smaller than what
 * he tells. Older news leave it to the user's figure: something was sold or spent since.
 */
const reaches = (change: Change, day: string) =>
  addedBy(change).some((entry) => dayOfEntry(entry) >= day);

/**
 * A broker's file that tells of the time until a figure was typed knows better than that figure.
 * What the user enters himself leaves it as it was.
 */
const isToldByBroker = (change: Change, day: string) =>
  partOfTyped(addedBy(change), day).some(
    ({ source, userEdited }) => source !== "manual" && !userEdited,
  );

const dayAfter = (day: string) =>
  new Date(Date.parse(day) + 24 * 3_600_000).toISOString().slice(0, 10);

/**
 * When the shares of an opening were there, those of `day`: before all that is told of them, but
 * after a merger that they have outlived.
 */
function firstDayOfShares(entries: readonly SecurityEntry[], day: string, boughtOn = day): string {
  const emptiedOn = latest(partOfTyped(entries, day).filter(isEmptying).map(dayOfEntry));
  const days = [boughtOn, day, ...entries.map(dayOfEntry)].filter((other) => other > emptiedOn);
  return earliest(days) || dayAfter(emptiedOn);
}

const heldAfter = (entries: readonly SecurityEntry[]): Shares =>
  sharesAfter(withoutCancelledPairs([...entries]).toSorted(compareEntries));

const isSameHolding = (one: Shares, other: Shares) =>
  Math.abs(one.quantity - other.quantity) < 1e-6 && Math.abs(one.costEur - other.costEur) < 0.005;

/** What the user had typed of a security on that day, and when he bought it. */
function typedShares(
  opening: readonly SecurityEntry[],
  known: readonly SecurityEntry[],
  day: string,
) {
  const isAsTyped = opening.every((entry) => entry.opening?.typed);
  const typed = isAsTyped ? opening[0]?.opening?.typed : undefined;
  if (typed) {
    const held = { quantity: typed.quantity, costEur: -typed.amountEur };
    return { held, purchase: typed, boughtOn: dayOfEntry(typed) };
  }
  const held = heldAfter([...opening, ...partOfTyped(known, day)]);
  const purchase = opening.find(isTrade);
  const placedOn = purchase ? dayOfEntry(purchase) : day;
  // Where the other entries account for its date, he hasn't said when he bought the shares.
  const boughtOn = placedOn === firstDayOfShares(known, day) ? day : placedOn;
  return { held, purchase, boughtOn };
}

/** The opening of one security, made so that the account holds on its day what it held before. */
function revisedShares(opening: readonly SecurityEntry[], change: Change): Transaction[] {
  const [first] = opening;
  if (!first) return [];
  const isOfSecurity = (entry: Transaction): entry is SecurityEntry =>
    isSecurityEntry(entry) && entry.ticker === first.ticker && changesShares(entry);
  const [known, told] = [change.known.filter(isOfSecurity), change.told.filter(isOfSecurity)];
  if (isNone({ known, told })) return [...opening];

  const day = latest(opening.map((entry) => entry.opening?.shares ?? dayOfEntry(entry)));
  const { held, purchase, boughtOn } = typedShares(opening, known, day);
  const partOfHeld = partOfTyped(told, day);
  const missing = sharesBefore(held, partOfHeld);
  if (missing.quantity === 0) return [];

  const { ticker, isin, instrumentName, accountId, notes } = first;
  const { typed: _, ...days } = purchase?.opening ?? {};
  const security = {
    accountId,
    source: "manual" as const,
    ticker,
    ...(isin && { isin }),
    ...(instrumentName && { instrumentName }),
    ...(notes && { notes }),
    opening: { ...days, shares: day },
  };
  const purchaseOf = ({ quantity, costEur }: Shares, date: string): TradeEntry => {
    const { deviseInstrument, fxRate } = purchase ?? { deviseInstrument: "EUR", fxRate: 1 };
    return {
      ...security,
      id: purchase?.id ?? handKeptIds()("BUY"),
      type: "BUY",
      date: atDawn(date),
      quantity,
      priceLocal: costEur / quantity / fxRate,
      deviseInstrument,
      fxRate,
      amountEur: -costEur,
    };
  };

  const firstDay = firstDayOfShares(told, day, boughtOn);
  const revised: SecurityEntry[] = missing.quantity > 0 ? [purchaseOf(missing, firstDay)] : [];
  const excess = heldAfter([...revised, ...partOfHeld]).quantity - held.quantity;
  // An older purchase that the user enters himself leaves the figure: he has sold some since.
  if (excess > SHARE_TOLERANCE && !isToldByBroker({ known, told }, day)) {
    revised.push({
      ...security,
      id: handKeptIds()("CORRECTION"),
      type: "CORRECTION",
      date: atMidnight(day),
      quantity: -excess,
      amountEur: 0,
      reason: "other",
    });
  }
  const isDateKept = boughtOn === day || boughtOn === firstDay;
  if (isDateKept && isSameHolding(heldAfter([...revised, ...partOfHeld]), held)) return revised;
  // He may have mistyped what he told: once he corrects it, his first figures hold again.
  const opened = { ...security.opening, typed: purchaseOf(held, boughtOn) };
  return revised.map((entry) => ({ ...entry, opening: opened }));
}

interface Money {
  cashEur: number;
  contributionsEur: number;
}

/**
 * The money of an account's opening: what was paid in until then, and what it earned or lost.
 * The shares of the opening were paid for out of it.
 */
export function moneyEntries(
  { cashEur, contributionsEur }: Money,
  costEur: number,
  shared: {
    accountId: string;
    day: string;
    opening: OpeningDays;
    notes?: string | undefined;
    /** Amounts of zero were typed too: an entry remembers their day. */
    isKeptEmpty?: boolean;
  },
): Transaction[] {
  const { accountId, day, opening, notes, isKeptEmpty } = shared;
  const idOf = handKeptIds();
  const base = {
    accountId,
    source: "manual" as const,
    date: atDawn(day),
    ...(notes && { notes }),
    opening,
  };
  const type = contributionsEur > 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL";
  const payment: Transaction = { ...base, id: idOf(type), type, amountEur: contributionsEur };
  const rest: Transaction = {
    ...base,
    id: idOf("CORRECTION"),
    type: "CORRECTION",
    amountEur: cashEur + costEur - contributionsEur,
    reason: "other",
  };
  const entries = [payment, rest].filter(({ amountEur }) => Math.abs(amountEur) >= 0.005);
  return entries.length === 0 && isKeptEmpty ? [{ ...rest, amountEur: 0 }] : entries;
}

const costOf = (shares: readonly Transaction[], accountId: string) =>
  -computeAccountCash(shares, accountId);

function revisedMoney(
  accountId: string,
  opening: { shares: Transaction[]; money: Transaction[] },
  shares: readonly Transaction[],
  change: Change,
): Transaction[] {
  const days = daysOfMoney(opening.money);
  const entries = [...opening.shares, ...opening.money];
  const costEur = costOf(shares, accountId);
  const cashIn = (list: readonly Transaction[]) => computeAccountCash(list, accountId);
  const paidInto = (list: readonly Transaction[]) => computeNetContributions(list, accountId);

  let cashEur = 0;
  if (days.cash) {
    const heldEur = cashIn([...entries, ...partOfTyped(change.known, days.cash)]);
    cashEur = heldEur - cashIn(partOfTyped(change.told, days.cash));
    // Cash that was left empty says nothing against the file's.
    const isOutdone = cashEur < 0 && (reaches(change, days.cash) || Math.abs(heldEur) < 0.005);
    const isCorrected = isOutdone || isRounding(cashEur, heldEur);
    if (isCorrected && isToldByBroker(change, days.cash)) {
      cashEur = 0;
      delete days.cash;
    }
  }
  let contributionsEur = cashEur + costEur;
  if (days.contributions) {
    const paidInEur = paidInto([...entries, ...partOfTyped(change.known, days.contributions)]);
    contributionsEur = paidInEur - paidInto(partOfTyped(change.told, days.contributions));
    // Who tells all that the account ever held tells all that was paid into it.
    const isWhole =
      cashEur + costEur === 0 && cashIn(entries) + costOf(opening.shares, accountId) !== 0;
    const isCorrected = isWhole || isRounding(contributionsEur, paidInEur);
    if (isCorrected && isToldByBroker(change, days.contributions)) contributionsEur = 0;
  }
  const lastDay = latest([days.cash ?? "", days.contributions ?? ""]);
  const firstDay = earliest([
    ...[lastDay, ...change.told.map(dayOfEntry)].filter((day) => day !== "" && day <= lastDay),
    ...shares.filter(isTrade).map(dayOfEntry),
  ]);
  const notes = opening.money[0]?.notes;
  return moneyEntries({ cashEur, contributionsEur }, costEur, {
    accountId,
    day: firstDay,
    opening: days,
    notes,
    isKeptEmpty: opening.money.length > 0 && !isToldByBroker(change, lastDay),
  });
}

/** Entries of earlier versions have their date alone, and a deposit for each purchase. */
function daysOfMoney(money: readonly Transaction[]): OpeningDays {
  const days = money.flatMap(({ opening }) => opening ?? []);
  const earlier = money.filter(({ opening }) => !opening);
  const cash = [...days.flatMap((day) => day.cash ?? []), ...earlier.map(dayOfEntry)];
  const isTyped = earlier.some(({ type }) => type === "CORRECTION");
  const contributions = [
    ...days.flatMap((day) => day.contributions ?? []),
    ...(isTyped ? earlier.map(dayOfEntry) : []),
  ];
  return {
    ...(cash.length > 0 && { cash: latest(cash) }),
    ...(contributions.length > 0 && { contributions: latest(contributions) }),
  };
}

const isOfShares = (entry: Transaction): entry is SecurityEntry =>
  isSecurityEntry(entry) && changesShares(entry);

/** The new journal with the openings of its accounts as what it tells now leaves them. */
export function withRevisedOpenings(before: Journal, after: Journal): Journal {
  const openings = [...after.values()].filter(isOpening);
  if (openings.length === 0) return after;
  const revised: Transaction[] = [];
  const replaced = new Set<Transaction>();
  for (const accountId of new Set(openings.map((entry) => entry.accountId))) {
    const isTold = (entry: Transaction) => entry.accountId === accountId && !isOpening(entry);
    const change = {
      known: [...before.values()].filter(isTold),
      told: [...after.values()].filter(isTold),
    };
    const ofAccount = openings.filter((entry) => entry.accountId === accountId);
    const shares = ofAccount.filter(isOfShares);
    const sharesBefore = [...before.values()].filter(
      (entry) => entry.accountId === accountId && isOpening(entry) && isOfShares(entry),
    );
    // A cost that the user corrects leaves his cash as it was.
    if (isNone(change) && isNone({ known: sharesBefore, told: shares })) continue;
    const money = ofAccount.filter((entry) => !isOfShares(entry));
    const tickers = new Set(shares.map(({ ticker }) => ticker));
    const newShares = [...tickers].flatMap((ticker) =>
      revisedShares(
        shares.filter((entry) => entry.ticker === ticker),
        change,
      ),
    );
    const newMoney = revisedMoney(accountId, { shares: sharesBefore, money }, newShares, change);
    for (const entry of ofAccount) replaced.add(entry);
    revised.push(...newMoney, ...newShares);
  }
  const left = [...after.values()].filter((entry) => !replaced.has(entry));
  return new Map([...revised, ...left].map((entry) => [entry.id, entry]));
}
