import { i18n } from "../../../i18n/i18n";
import { earliestDay, latestDay } from "../../format/calendar";
import { changesShares, isEmptying, isTrade, type SecurityEntry } from "../families";
import { compareEntries, SHARE_TOLERANCE, withoutCancelledPairs } from "../order";
import type { Shares, TradeEntry } from "../records";
import { type SharesBefore, sharesAfter, sharesBefore } from "../sharesBefore";
import { dayOfEntry, isToldByBroker, partOfTyped } from "./told";
import type { TypedShares } from "./typedFigures";

/*
 * What the user typed was true on its day. What is told of the time before was part of it: the
 * opening is what is left, and stands before it. 10 shares typed on 1 June, a purchase of 4 in
 * March is told later: 6 were there before. What came afterwards lies on top.
 */

const daysFrom = (day: string, count: number) =>
  new Date(Date.parse(day) + count * 24 * 3_600_000).toISOString().slice(0, 10);

interface DaysOfShares {
  /** When the figures were true. */
  day: string;
  typedOn: string;
  boughtOn: string | undefined;
}

/**
 * When the shares of an opening were there: before all that is told of them. But a merger leaves
 * none of the older shares, so that those held after it have come later.
 */
function firstDayOfShares(
  told: readonly SecurityEntry[],
  { day, typedOn, boughtOn = typedOn }: DaysOfShares,
): string {
  const emptied = latestDay(partOfTyped(told, day).filter(isEmptying).map(dayOfEntry)) ?? "";
  const days = [boughtOn, typedOn, ...told.map(dayOfEntry)];
  return earliestDay(days.filter((other) => other > emptied)) ?? daysFrom(emptied, 1);
}

const heldAfter = (entries: readonly SecurityEntry[]): Shares =>
  sharesAfter(withoutCancelledPairs([...entries]).toSorted(compareEntries));

const sum = (lines: readonly TypedShares[], amountOf: (line: TypedShares) => number) =>
  lines.reduce((total, line) => total + amountOf(line), 0);

/** Where nobody knows the rate of their purchase, that of the nearest other one is closer than today's. */
function atToldRate(line: TypedShares, told: readonly SecurityEntry[]): TypedShares {
  if (line.isRateKnown) return line;
  const distance = (entry: SecurityEntry) =>
    Math.abs(Date.parse(dayOfEntry(entry)) - Date.parse(line.boughtOn ?? line.day));
  const [nearest] = told
    .filter(isTrade)
    .filter(({ deviseInstrument, fxRate }) => deviseInstrument === line.devise && fxRate !== 1)
    .sort((a, b) => distance(a) - distance(b));
  if (!nearest) return line;
  const { fxRate } = nearest;
  return { ...line, fxRate, costEur: (line.costEur * fxRate) / line.fxRate };
}

const isSame = (one: Shares, other: Shares) =>
  Math.abs(one.quantity - other.quantity) < 1e-6 && Math.abs(one.costEur - other.costEur) < 0.005;

function addedTo(lines: readonly TypedShares[]): Shares | undefined {
  const added = lines.flatMap((line) => line.added);
  return added.length > 0
    ? {
        quantity: added.reduce((total, { quantity }) => total + quantity, 0),
        costEur: added.reduce((total, { costEur }) => total + costEur, 0),
      }
    : undefined;
}

/** The shares of one security that were there before what is told of it. */
export function openingShares(
  lines: readonly TypedShares[],
  told: readonly SecurityEntry[],
  { accountId, ticker, isReached }: { accountId: string; ticker: string; isReached: boolean },
): SecurityEntry[] {
  const typed = lines.map((line) => atToldRate(line, told));
  const [line] = typed;
  if (!line) return [];
  const held = {
    quantity: sum(typed, ({ quantity }) => quantity),
    costEur: sum(typed, ({ costEur }) => costEur),
  };
  const { isin, name, devise, fxRate, boughtOn } = line;
  const day = latestDay(typed.map((one) => one.day)) ?? line.day;
  const typedOn = latestDay(typed.map((one) => one.typedOn ?? one.day)) ?? day;
  const partOfHeld = partOfTyped(told, day);
  const missing = sharesBefore(held, partOfHeld);
  if (missing.quantity === 0) return [];

  const keys = typed.map((one) => one.line);
  const added = addedTo(typed);
  const security = {
    accountId,
    source: "manual" as const,
    ticker,
    notes: i18n.t("manualTx.handKeptNote"),
    ...(line.ticker !== ticker && { toldAs: line.ticker }),
    ...(isin && { isin }),
    ...(name && { instrumentName: name }),
  };
  const openingOf = (heldOn: string) => ({
    day: typedOn,
    lines: keys,
    ...(heldOn !== typedOn && { heldOn }),
    ...(added && { added }),
  });
  const isRateOfDay = devise !== "EUR" && !boughtOn;
  const bought = (
    kind: "buy" | "held",
    date: string,
    heldOn: string,
    { quantity, costEur, isCostUnknown }: SharesBefore,
  ): TradeEntry => ({
    ...security,
    id: `typed:${kind}:${accountId}:${keys[0]}`,
    type: "BUY",
    date,
    quantity,
    priceLocal: costEur / quantity / fxRate,
    deviseInstrument: devise,
    fxRate,
    amountEur: -costEur,
    ...(isCostUnknown && { isCostUnknown }),
    opening: { ...openingOf(heldOn), ...(isRateOfDay && { isRateOfDay }) },
  });
  const removed = (date: string, { quantity, costEur }: Shares): SecurityEntry => ({
    ...security,
    id: `typed:correction:${accountId}:${keys[0]}`,
    type: "CORRECTION",
    date,
    quantity: -quantity,
    amountEur: costEur,
    reason: "other",
    opening: openingOf(day),
  });

  const entries: SecurityEntry[] = [];
  if (missing.quantity > 0) {
    const firstDay = firstDayOfShares(told, { day, typedOn, boughtOn });
    const heldOn = partOfHeld.some(changesShares) ? daysFrom(firstDay, -1) : day;
    entries.push(bought("buy", `${firstDay}T00:00:00.000Z`, heldOn, missing));
  }
  const after = heldAfter([...entries, ...partOfHeld]);
  const excess = after.quantity - held.quantity;
  // A file without all of its rows may lack a split, or a sale: what was typed is true, cost included.
  const isPartial = partOfHeld.some(({ isOfPartialFile }) => isOfPartialFile);
  if (isPartial && !isSame(after, held)) {
    const lastDay = latestDay(partOfHeld.map(dayOfEntry)) ?? day;
    // What the user enters on that day comes after it.
    const again = bought("held", `${lastDay}T23:59:38.500Z`, day, held);
    return [...entries, removed(`${lastDay}T23:59:38.000Z`, after), again];
  }
  // 30 shares told, 10 typed: a file that reaches that day knows better. After one that ends months
  // before, 20 were sold.
  const isOutdone = isReached && partOfHeld.some(isToldByBroker);
  if (excess <= SHARE_TOLERANCE || isOutdone) return entries;
  return [...entries, removed(`${day}T23:59:59.000Z`, { quantity: excess, costEur: 0 })];
}
