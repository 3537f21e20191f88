import { i18n } from "../../../i18n/i18n";
import { addDays, earliestDay, latestDay } from "../../format/calendar";
import { sum, withoutBinaryTail } from "../../format/numbers";
import {
  changesShares,
  isCorrection,
  isEmptying,
  isTrade,
  namedAs,
  type SecurityEntry,
} from "../families";
import { SHARE_TOLERANCE } from "../order";
import type { Shares, TradeEntry } from "../records";
import { type SharesBefore, sharesAfter, sharesBefore } from "../sharesBefore";
import type { LaterShares } from "./addedShares";
import { dayOfEntry, isToldByBroker, partOfTyped } from "./told";
import type { TypedShares } from "./typedAccount";

/*
 * What the user typed was true on its day. What is told of the time before was part of it: the
 * opening is what is left, and stands before it. 10 shares typed on 1 June, a purchase of 4 in
 * March is told later: 6 were there before. What came afterwards lies on top.
 */

interface DaysOfShares extends ReturnType<typeof daysOf> {
  boughtOn: string | undefined;
}

/**
 * What is told of the time until then. A corrected opening is of the day before the rows that it
 * precedes: a merger of that day has left none of the older shares, whoever entered it.
 */
function partOfShares(
  told: readonly SecurityEntry[],
  { day, typedOn }: Pick<DaysOfShares, "day" | "typedOn">,
): SecurityEntry[] {
  const part = new Set(partOfTyped(told, day));
  const isBefore = (entry: SecurityEntry) =>
    typedOn !== day && isEmptying(entry) && dayOfEntry(entry) === day;
  return told.filter((entry) => part.has(entry) || isBefore(entry));
}

/**
 * When the shares of an opening were there: before all that is told of them. But a merger leaves
 * none of the older shares, so that those held after it have come later.
 */
function firstDayOfShares(
  told: readonly SecurityEntry[],
  { day, typedOn, boughtOn = typedOn }: DaysOfShares,
): string {
  const emptied =
    latestDay(partOfShares(told, { day, typedOn }).filter(isEmptying).map(dayOfEntry)) ?? "";
  const days = [boughtOn, typedOn, ...told.map(dayOfEntry)];
  return earliestDay(days.filter((other) => other > emptied)) ?? addDays(emptied, 1);
}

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

/**
 * An opening at the cost that the user has given it, where he has corrected nothing else. What he held
 * on that day had this cost: an earlier file may since have told how a part of it was bought.
 */
function atCorrectedCost(
  opening: TradeEntry,
  { openingCost }: TypedShares,
  told: readonly SecurityEntry[],
): TradeEntry {
  const { added = { quantity: 0, costEur: 0 } } = opening.opening ?? {};
  const quantity = opening.quantity - added.quantity;
  if (!openingCost || quantity <= 0) return opening;
  const { date, unitEur, fxRate } = openingCost;
  const until = told.filter((entry) => dayOfEntry(entry) <= date);
  const held = sharesAfter([{ ...opening, quantity }, ...until]).quantity;
  const before = sharesBefore({ quantity: held, costEur: held * unitEur }, until);
  if (before.quantity <= 0 || before.isCostUnknown) return opening;
  const costEur = before.costEur + added.costEur;
  const { isCostUnknown: _, ...known } = opening;
  return {
    ...known,
    fxRate,
    priceLocal: withoutBinaryTail(costEur / opening.quantity / fxRate),
    amountEur: withoutBinaryTail(-costEur),
  };
}

interface Place {
  accountId: string;
  ticker: string;
}

/** When the figures of some lines were true, and when they were typed: see `TypedShares`. */
function daysOf(lines: readonly TypedShares[]) {
  const day = latestDay(lines.map((line) => line.day)) ?? "";
  return { day, typedOn: latestDay(lines.map((line) => line.typedOn ?? line.day)) ?? day };
}

/** How the journal shows what was typed: as shares that came, or that were too many. */
function createEntries([line, ...others]: readonly [TypedShares, ...TypedShares[]], place: Place) {
  const lines = [line, ...others];
  const { devise, fxRate, boughtOn } = line;
  const { day, typedOn } = daysOf(lines);
  const added = lines.flatMap((one) => one.added);
  // Who corrects the sum corrects the first line, and the others then hold none.
  const payments = line.added.filter(({ isLine }) => !isLine);
  const base = {
    accountId: place.accountId,
    ...namedAs({ ...line, ticker: place.ticker }),
    source: "manual" as const,
    notes: i18n.t("manualTx.openingNote"),
    ...(line.ticker !== place.ticker && { toldAs: line.ticker }),
  };
  const idOf = (kind: string) => `typed:${kind}:${place.accountId}:${line.line}`;
  const openingOf = (heldOn: string) => ({
    day: typedOn,
    lines: lines.map((one) => one.line),
    ...(heldOn !== typedOn && { heldOn }),
    ...(added.length > 0 && {
      added: {
        quantity: sum(payments.map((one) => one.quantity)),
        costEur: sum(payments.map((one) => one.costEur)),
        purchases: added.map(({ day, costEur }) => ({ day, costEur })),
      },
    }),
  });
  const isRateOfDay = devise !== "EUR" && !boughtOn;
  const isTypedCostUnknown = lines.some((one) => one.isCostUnknown);
  return {
    came(
      date: string,
      { quantity, costEur, isCostUnknown = isTypedCostUnknown }: SharesBefore,
      { kind = "buy", heldOn = day } = {},
    ): TradeEntry {
      return {
        ...base,
        id: idOf(kind),
        type: "BUY",
        date,
        quantity: withoutBinaryTail(quantity),
        priceLocal: withoutBinaryTail(costEur / quantity / fxRate),
        deviseInstrument: devise,
        fxRate,
        amountEur: withoutBinaryTail(-costEur),
        ...(isCostUnknown && { isCostUnknown }),
        opening: { ...openingOf(heldOn), ...(isRateOfDay && { isRateOfDay }) },
      };
    },
    wereTooMany(date: string, { quantity, costEur }: Shares): SecurityEntry {
      return {
        ...base,
        id: idOf("correction"),
        type: "CORRECTION",
        date,
        quantity: -quantity,
        amountEur: costEur,
        reason: "other",
        opening: openingOf(day),
      };
    },
  };
}

/** Shares that were added to typed ones, each on its day. */
export function laterPurchases(later: readonly LaterShares[], place: Place): SecurityEntry[] {
  return later.map(({ line, day, isLine, ...shares }, index) => {
    const { came } = createEntries([{ ...line, added: [], isCostUnknown: false }], place);
    const purchase = came(`${day}T23:59:39.000Z`, shares, { kind: `added-${index}` });
    return { ...purchase, opening: { day, lines: [line.line], ...(!isLine && { isAdded: true }) } };
  });
}

const isOfUnknownCost = (entry: SecurityEntry) =>
  entry.type === "MERGER"
    ? (entry.quantity ?? 0) > 0 && !entry.carried && entry.costEur === undefined
    : entry.type === "CORRECTION" && (entry.quantity ?? 0) > 0 && entry.isCostUnknown === true;

/**
 * Shares that came, and whose cost no file knows, but the user: they are among those that he has typed since.
 */
export function sharesOfKnownCost(
  lines: readonly TypedShares[],
  told: readonly SecurityEntry[],
): ReadonlySet<SecurityEntry> {
  const came = new Set(lines.length > 0 ? told.filter(isToldByBroker).filter(isOfUnknownCost) : []);
  if (came.size === 0 || lines.some(({ isCostUnknown }) => isCostUnknown)) return new Set();
  const partOfHeld = partOfShares(told, daysOf(lines));
  const part = partOfHeld.filter((entry) => came.has(entry));
  const held = { quantity: sum(lines.map(({ quantity }) => quantity)), costEur: 0 };
  const others = partOfHeld.filter((entry) => !came.has(entry));
  const missing = sharesBefore(held, others).quantity;
  const quantity = sum(part.map((entry) => ("quantity" in entry && entry.quantity) || 0));
  return new Set(missing > quantity - SHARE_TOLERANCE ? part : []);
}

/** The shares of one security that were there before what is told of it. */
export function openingShares(
  lines: readonly TypedShares[],
  told: readonly SecurityEntry[],
  { isReached, ...place }: Place & { isReached: boolean },
): SecurityEntry[] {
  const [line, ...others] = lines.map((one) => atToldRate(one, told));
  if (!line) return [];
  const typed = [line, ...others] as const;
  const held = {
    quantity: sum(typed.map(({ quantity }) => quantity)),
    costEur: sum(typed.map(({ costEur }) => costEur)),
  };
  const { day, typedOn } = daysOf(typed);
  const partOfHeld = partOfShares(told, { day, typedOn });
  const missing = sharesBefore(held, partOfHeld);
  if (missing.quantity === 0) return [];

  const { came, wereTooMany } = createEntries(typed, place);
  const entries: SecurityEntry[] = [];
  let isCostCorrected = false;
  if (missing.quantity > 0) {
    const firstDay = firstDayOfShares(told, { day, typedOn, boughtOn: line.boughtOn });
    // Where nothing is told since they came, these are the shares that were typed, and of that day.
    const isPartTold = partOfHeld.some(
      (entry) =>
        (changesShares(entry) || (isCorrection(entry) && entry.isCapitalPaidBack)) &&
        dayOfEntry(entry) >= firstDay,
    );
    const heldOn = isPartTold ? addDays(firstDay, -1) : day;
    const opening = came(`${firstDay}T00:00:00.000Z`, missing, { heldOn });
    entries.push(atCorrectedCost(opening, line, partOfHeld));
    isCostCorrected = entries[0] !== opening;
  }
  const after = sharesAfter([...entries, ...partOfHeld]);
  const excess = after.quantity - held.quantity;
  const isCostTold =
    isCostCorrected || missing.isCostUnknown || Math.abs(after.costEur - held.costEur) < 0.005;
  // A file without all of its rows may lack a split, or a sale: what was typed is true, cost included.
  const isPartial = partOfHeld.some(({ isOfPartialFile }) => isOfPartialFile);
  if (isPartial && !(Math.abs(excess) < 1e-6 && isCostTold)) {
    const lastDay = latestDay(partOfHeld.map(dayOfEntry)) ?? day;
    // What the user enters on that day comes after it.
    return [
      ...entries,
      wereTooMany(`${lastDay}T23:59:38.000Z`, after),
      came(`${lastDay}T23:59:38.500Z`, held, { kind: "held" }),
    ];
  }
  // 30 shares told, 10 typed: a file that reaches that day knows better. After one that ends months
  // before, 20 were sold.
  const isOutdone = isReached && partOfHeld.some(isToldByBroker);
  if (excess <= SHARE_TOLERANCE || isOutdone) return entries;
  return [...entries, wereTooMany(`${day}T23:59:59.000Z`, { quantity: excess, costEur: 0 })];
}
