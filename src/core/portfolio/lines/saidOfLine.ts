import { earliestDay, latestDay } from "../../format/calendar";
import { sum, withoutBinaryTail } from "../../format/numbers";
import { PART_OF_ALL } from "../../journal/reading/told";
import type { LinePayment, Position, SaidFigures, SaidOfLine } from "../records";
import { rateOfLine } from "./lineCosts";
import { dayOfLine, withChanges } from "./lines";
import {
  FIGURES,
  type Figure,
  firstDayOf,
  isOneSum,
  isPayment,
  lastFigure,
  play,
} from "./playSaid";

/*
 * What a line shows is always the outcome of what was said of it, and stored beside that. Documents and
 * codes that tell no more than the outcome hold as well: it is the beginning of a new list.
 */

/** What the line shows; a value only where the user sets it, and not the market. */
function outcomeOf(said: readonly SaidOfLine[], line: Position) {
  const isByHand = line.valorisationManuelle === true;
  const { quantite, prixRevient, eurRate, coursManuel, days } = play(said, isByHand);
  const versements = said.filter(isPayment);
  return {
    quantite,
    prixRevient,
    eurRate,
    // Of a sum the cost alone says anything: one fund is always one.
    asOf: isOneSum({ ...line, quantite }) ? days.prixRevient : days.quantite,
    versements: versements.length > 0 ? versements : undefined,
    ...(isByHand && {
      coursManuel,
      coursManuelDate: days.coursManuel && `${days.coursManuel}T00:00:00.000Z`,
    }),
  };
}

/** False where a value was forgotten meanwhile, as the market priced the line. */
function isShown(said: readonly SaidOfLine[], line: Position): boolean {
  const { versements = [], ...figures } = outcomeOf(said, line);
  return (
    versements.length === (line.versements?.length ?? 0) &&
    Object.entries(figures).every(([field, value]) => line[field as keyof Position] === value)
  );
}

/** An amount as it was on its day, before the later payments; of their last day if it can't have held them. */
function before(amount: number, date: string, payments: readonly LinePayment[]) {
  const later = payments.filter((payment) => payment.date > date);
  const left = later.reduce((rest, { montant }) => rest - montant, amount);
  if (left >= 0) return { date, amount: later.length > 0 ? withoutBinaryTail(left) : amount };
  return { date: latestDay(later.map((payment) => payment.date)) ?? date, amount };
}

function figuresOfSum(line: Position, payments: readonly LinePayment[]): SaidFigures[] {
  const day = dayOfLine(line);
  const dated = line.coursManuelDate?.slice(0, 10) || day;
  // It bears the date of its last payment, if there was one since its value was read.
  const isOfPayment = payments.some(({ date }) => date === dated);
  const readOn = isOfPayment && day < dated ? day : dated;
  const cost = costBefore(line.prixRevient, day, payments);
  const value = line.coursManuel !== undefined && before(line.coursManuel, readOn, payments);
  return [
    { date: earliestDay([day, readOn]) ?? day, quantite: 1 },
    { date: cost.date, prixRevient: cost.amount },
    ...(value ? [{ date: value.date, coursManuel: value.amount }] : []),
  ];
}

function figuresOfUnits(line: Position, payments: readonly LinePayment[]): SaidFigures[] {
  const { quantite, prixRevient, coursManuel, coursManuelDate } = line;
  const day = dayOfLine(line);
  const bought = payments.filter((payment) => payment.parts && payment.date > day);
  const units = withoutBinaryTail(bought.reduce((rest, { parts = 0 }) => rest - parts, quantite));
  const cost = costBefore(quantite * prixRevient, day, bought);
  const isHeldBefore = bought.length > 0 && units > 0 && cost.date === day;
  const held = isHeldBefore
    ? { date: day, quantite: units, prixRevient: cost.amount / units }
    : { date: latestDay([day, ...bought.map(({ date }) => date)]) ?? day, quantite, prixRevient };
  if (coursManuel === undefined) return [held];
  return [held, { date: coursManuelDate?.slice(0, 10) || day, coursManuel }];
}

/** A withdrawal takes a share of the cost, and nobody knows any more which: the cost is that since the last one. */
function costBefore(cost: number, day: string, payments: readonly LinePayment[]) {
  const paid = payments.filter(({ isInterest }) => !isInterest);
  const withdrawn = paid.filter(({ montant }) => montant < 0).map(({ date }) => date);
  return before(cost, latestDay([day, ...withdrawn]) ?? day, paid);
}

/** What the line shows, as if it had been said: its figures hold, with the payments since their day. */
function beginningOf(line: Position): SaidOfLine[] {
  // The figures hold them at their prices and rates already.
  const payments = (line.versements ?? []).map(
    ({ prixPart: _price, eurRate: _rate, ...payment }) => payment,
  );
  const figures = isOneSum(line) ? figuresOfSum(line, payments) : figuresOfUnits(line, payments);
  const eurRate = line.devise === "EUR" ? undefined : rateOfLine(line);
  return [...payments, ...figures, ...(eurRate ? [{ date: dayOfLine(line), eurRate }] : [])];
}

const saidOf = (line: Position): readonly SaidOfLine[] =>
  line.said && isShown(line.said, line) ? line.said : beginningOf(line);

function showing(said: readonly SaidOfLine[], line: Position): Position {
  const outcome = outcomeOf(said, line);
  const { prixRevient, eurRate } = outcome;
  const isCostInEurNew =
    line.prixRevientEurHistorique !== undefined && prixRevient !== line.prixRevient && eurRate;
  return withChanges(line, {
    ...outcome,
    ...(isCostInEurNew && { prixRevientEurHistorique: prixRevient * eurRate }),
    said,
  });
}

const PRICES = ["prixRevient", "coursManuel", "montant", "prixPart"];

/** The same money in another currency, of which one unit of the former one buys so many. */
export function withOtherCurrency(line: Position, devise: string, factor: number): Position {
  const said = saidOf(line).map((one) => {
    const fields = Object.entries(one).filter(([field]) => field !== "eurRate");
    const converted = fields.map(([field, value]) =>
      PRICES.includes(field) ? [field, value * factor] : [field, value],
    );
    return Object.fromEntries(converted) as SaidOfLine;
  });
  const { prixRevientEurHistorique, openingCost: cost } = line;
  const openingCost = cost && { openingCost: { ...cost, fxRate: cost.fxRate / factor } };
  const shown = showing(said, { ...line, devise, ...openingCost });
  return prixRevientEurHistorique ? { ...shown, prixRevientEurHistorique } : shown;
}

/** Where a value of a day was said first, with the other figures that were said along with it: 0 is that of a new fund. */
function indexOfValue(said: readonly SaidOfLine[], day: string): number {
  const values = said.map((one) =>
    isPayment(one) || one.date !== day ? undefined : one.coursManuel,
  );
  let index = values.findIndex(Boolean);
  if (index < 0) index = values.indexOf(0);
  const along = new Set(Object.keys(said[index] ?? {}));
  for (let before = said[index - 1]; before; before = said[index - 1]) {
    const figures = Object.keys(before).filter((field) => field !== "date");
    const isAlong = !isPayment(before) && before.date === day;
    if (!isAlong || figures.some((figure) => along.has(figure))) break;
    for (const figure of figures) along.add(figure);
    index -= 1;
  }
  return index;
}

/** Before the value of its very day, where that holds it, as the user says. */
function withPayment(said: readonly SaidOfLine[], payment: LinePayment): readonly SaidOfLine[] {
  const index = payment.onTopOf === PART_OF_ALL ? indexOfValue(said, payment.date) : -1;
  return index < 0 ? [...said, payment] : said.toSpliced(index, 0, payment);
}

/** Whether a value of the very day of an entry was said later than that. */
export function isHeldByValue(line: Position, entry: string): boolean {
  const said = saidOf(line);
  const moved = said.findIndex((one) => isPayment(one) && one.entry === entry);
  return said
    .slice(moved + 1)
    .some(
      (one) => !isPayment(one) && one.coursManuel !== undefined && one.date === said[moved]?.date,
    );
}

/** One thing more is said: a payment, or figures that hold from their day on. */
export function withSaid(line: Position, said: SaidOfLine): Position {
  const isCostSaid = !isPayment(said) && said.prixRevient !== undefined;
  const changed = isCostSaid ? withoutOpeningCost(line) : line;
  const before = saidOf(line);
  return showing(isPayment(said) ? withPayment(before, said) : [...before, said], changed);
}

/** What an entry of the journal moves into the line or out of it; nothing once there is no such entry. */
export function withMoneyOfEntry(line: Position, entry: string, moved?: LinePayment): Position {
  const said = saidOf(line);
  const isOfEntry = (one: SaidOfLine): one is LinePayment => isPayment(one) && one.entry === entry;
  if (!moved) {
    const others = said.filter((one) => !isOfEntry(one));
    return others.length < said.length ? showing(others, line) : line;
  }
  const before = said.filter(isOfEntry).find(({ isInterest }) => isInterest === moved.isInterest);
  if (!before) return withSaid(line, { ...moved, entry });
  const others = said.filter((one) => one !== before);
  // Who says now that it comes on top means all that he has typed until today.
  const isSaidAnew = moved.onTopOf !== before.onTopOf;
  const changed = { ...moved, entry };
  const corrected = said.map((one) => (one === before ? changed : one));
  return showing(isSaidAnew ? withPayment(others, changed) : corrected, line);
}

/** The line keeps what the entry has moved, and forgets the entry. */
export function withoutEntryOf(line: Position, entry: string): Position {
  if (!line.versements?.some((one) => one.entry === entry)) return line;
  const said = saidOf(line).map((one): SaidOfLine => {
    if (!isPayment(one) || one.entry !== entry) return one;
    const { entry: _, ...payment } = one;
    return payment;
  });
  return showing(said, line);
}

/** The line with what was paid in for it: money that has moved within its account was paid in before. */
export function withoutMoneyMoved(line: Position): Position {
  if (!line.versements?.some(({ entry }) => entry)) return line;
  const { prixRevient, movedCost } = play(saidOf(line), true);
  return withChanges(line, { prixRevient: prixRevient - movedCost, eurRate: line.eurRate });
}

/** The line as it was said first: with what had moved by then, as far as that was part of it. */
export function asSaidFirst(line: Position): Position {
  const day = firstDayOf(line);
  const isPart = ({ date, onTopOf = date, entry }: LinePayment) =>
    entry !== undefined && onTopOf < day;
  const first = saidOf(line).filter((one) => one.date <= day && (!isPayment(one) || isPart(one)));
  const { quantite, prixRevient } = play(first, line.valorisationManuelle === true);
  return withChanges(line, { quantite, prixRevient, eurRate: line.eurRate });
}

/** Who tells what all of the shares have cost corrects no part of it any more. */
const withoutOpeningCost = ({ openingCost: _, ...line }: Position): Position => line;

/** The figures that a payment changes, and when they were said to be true. */
export function figuresPaidInto(line: Position) {
  const said = saidOf(line);
  const changed = [isOneSum(line) ? "coursManuel" : "quantite", "prixRevient"] as const;
  return changed.map((figure) => ({ figure, day: lastFigure(said, figure)?.date ?? "" }));
}

/** Whether units and cost were last told by one figure, of a later day than this. */
export function isWhollyToldAfter(line: Position, day: string): boolean {
  const said = saidOf(line);
  const units = lastFigure(said, "quantite");
  return units !== undefined && units.date > day && units === lastFigure(said, "prixRevient");
}

/** The day of the last value that is known: the price of a payment tells one, too. */
export function dayOfValue(line: Position): string | undefined {
  const said = saidOf(line);
  const prices = said.filter(isPayment).filter(({ prixPart }) => prixPart);
  return latestDay([lastFigure(said, "coursManuel")?.date, ...prices.map(({ date }) => date)]);
}

/** Without that figure of those that were said there. */
function withoutFigure(figures: SaidFigures, figure: Figure): SaidFigures {
  const { [figure]: _, ...others } = figures;
  return others;
}

/** These figures take the place of those that held until now, which were never true. */
export function withCorrected(line: Position, figures: SaidFigures): Position {
  const given = FIGURES.filter((figure) => figures[figure] !== undefined);
  const said = given.reduce((current, figure) => {
    const former = lastFigure(current, figure);
    return current.map((one) => (one === former ? withoutFigure(one, figure) : one));
  }, saidOf(line));
  return showing([...said, figures], line);
}

/**
 * The shares that were there on a day, cost included, as the user corrects them. They take the place
 * of what was said of the shares until he had typed them; what was paid in since lies on top.
 */
export function withSharesOf(line: Position, figures: SaidFigures, typedOn: string): Position {
  const others = saidOf(line).flatMap((one): SaidOfLine[] => {
    if (isPayment(one)) return one.date > typedOn ? [one] : [];
    const { date, coursManuel } = one;
    return coursManuel === undefined ? [] : [{ date, coursManuel }];
  });
  return showing([figures, ...others], withoutOpeningCost(line));
}

/** What was bought on a day becomes as much more, or less, and has the day of that. */
export function withOtherPurchase(line: Position, day: string, more: LinePayment): Position {
  const said = saidOf(line);
  const isBought = (one: SaidOfLine) => isPayment(one) && one.date === day && (one.parts ?? 0) > 0;
  const bought = said.filter(isPayment).filter(isBought);
  const parts = withoutBinaryTail(sum([more, ...bought].map((one) => one.parts ?? 0)));
  const montant = withoutBinaryTail(sum([more, ...bought].map((one) => one.montant)));
  const purchase = { ...bought[0], date: more.date, parts, montant, prixPart: montant / parts };
  const others = said.filter((one) => !isBought(one));
  return showing(parts > 0 ? [...others, purchase] : others, line);
}

/** So many shares more than the line's last figure says, or fewer. */
export function withMoreShares(line: Position, more: number): Position {
  const {
    date = dayOfLine(line),
    quantite = 0,
    typedOn,
  } = lastFigure(saidOf(line), "quantite") ?? {};
  const figures = { date, quantite: Math.max(0, quantite + more), ...(typedOn && { typedOn }) };
  return withCorrected(line, figures);
}

/** The shares that were typed on a day go, and with them those that were added on some later ones. */
export function withoutSharesOf(line: Position, day: string, added: readonly string[] = []) {
  const left = saidOf(line)
    .filter(isPayment)
    .filter(({ date }) => date > day && !added.includes(date));
  return showing([{ date: day, quantite: 0, prixRevient: 0 }, ...left], withoutOpeningCost(line));
}

/** Nothing is said of its shares any more: the line only lends its words to what the journal holds. */
export function withoutShares(line: Position): Position {
  const { said: _, versements: __, openingCost: ___, ...words } = line;
  return { ...words, quantite: 0, prixRevient: 0 };
}

/** The value that the line shows was read on another day than it says. */
export function withValueOfDay(line: Position, date: string): Position {
  if (line.coursManuelDate?.slice(0, 10) === date) return line;
  const said = saidOf(line);
  const former = lastFigure(said, "coursManuel");
  if (!former || date >= former.date) {
    const until = said.filter((one) => one.date <= date);
    const { coursManuel } = play(until, line.valorisationManuelle === true);
    return coursManuel === undefined ? line : withSaid(line, { date, coursManuel });
  }
  const moved = said.flatMap((one): SaidOfLine[] =>
    one === former
      ? [withoutFigure(one, "coursManuel"), { date, coursManuel: former.coursManuel ?? 0 }]
      : [one],
  );
  return showing(moved, line);
}
