import { earliestDay, latestDay } from "../../format/calendar";
import { withoutBinaryTail } from "../../format/numbers";
import type { LinePayment, Position, SaidFigures, SaidOfLine } from "../records";
import { dayOfLine } from "./lines";

/*
 * A line keeps what was said of it: figures, each true on its day, and payments. What it shows is
 * played from that, in the order of the days. A figure holds until a later one, and payments come on
 * top. So what is said late, or put right, changes what was known of its own day, and nothing else.
 */

/** Its price is the value of the whole line, as of a fund in euros. */
export const isOneSum = ({ valorisationManuelle, quantite }: Partial<Position>) =>
  valorisationManuelle === true && quantite === 1;

export const isPayment = (said: SaidOfLine): said is LinePayment => "montant" in said;

/** Within one day, what was said later comes on top of what was said before. */
const inOrder = (said: readonly SaidOfLine[]) =>
  said.toSorted((a, b) => {
    if (a.date === b.date) return 0;
    return a.date < b.date ? -1 : 1;
  });

export const FIGURES = ["quantite", "prixRevient", "eurRate", "coursManuel"] as const;
export type Figure = (typeof FIGURES)[number];

interface Known {
  quantite: number;
  prixRevient: number;
  eurRate?: number | undefined;
  coursManuel?: number | undefined;
  /** What of the cost came from the account's cash, less what went there. */
  movedCost: number;
  /** When each figure was true. */
  days: Partial<Record<Figure, string>>;
}

/** `missing` are the payments of before that the figures don't hold. */
function withFigures(
  known: Known,
  said: SaidFigures,
  missing: readonly LinePayment[],
  isByHand: boolean,
): Known {
  const changed = { ...known, days: { ...known.days } };
  for (const figure of FIGURES) {
    const amount = said[figure];
    if (amount === undefined) continue;
    changed[figure] = amount;
    changed.days[figure] = said.date;
  }
  if (missing.length === 0) return changed;
  const sumOf = (isMeant: (payment: LinePayment) => boolean) =>
    missing.filter(isMeant).reduce((sum, { montant }) => sum + montant, 0);
  const paid = sumOf(({ montant, isInterest }) => montant > 0 && !isInterest);
  const parts = missing.reduce((sum, payment) => sum + (payment.parts ?? 0), 0);
  const units = said.quantite ?? known.quantite - parts;
  if (said.quantite !== undefined) changed.quantite = withoutBinaryTail(units + parts);
  if (said.prixRevient !== undefined && units + parts > 0) {
    changed.prixRevient = (units * said.prixRevient + paid) / (units + parts);
  }
  const isSum = isOneSum({ valorisationManuelle: isByHand, quantite: changed.quantite });
  if (!isSum) return changed;
  const { coursManuel = 0 } = changed;
  const worth =
    coursManuel + sumOf(({ montant, isInterest }) => montant > 0 || isInterest === true);
  const left = Math.max(0, coursManuel + sumOf(() => true));
  // What was taken out took its share of the cost along.
  if (said.prixRevient !== undefined && worth > 0) changed.prixRevient *= left / worth;
  if (said.coursManuel !== undefined) changed.coursManuel = withoutBinaryTail(left);
  return changed;
}

/** What is left has cost as much for each euro, or unit, as before. */
function withWithdrawal(known: Known, { date, montant, parts }: LinePayment): Known {
  const { quantite, prixRevient, coursManuel = 0 } = known;
  if (parts) return { ...known, quantite: withoutBinaryTail(Math.max(0, quantite + parts)) };
  const left = Math.max(0, coursManuel + montant);
  const cost = coursManuel > 0 ? (prixRevient * left) / coursManuel : prixRevient;
  return withValue({ ...known, prixRevient: withoutBinaryTail(cost) }, left, date);
}

const withValue = ({ days, ...known }: Known, coursManuel: number, date: string): Known => ({
  ...known,
  coursManuel: withoutBinaryTail(coursManuel),
  days: { ...days, coursManuel: latestDay([days.coursManuel, date]) ?? date },
});

function withPayment(known: Known, payment: LinePayment, isByHand: boolean): Known {
  const after = paidInto(known, payment, isByHand);
  if (!payment.entry) return after;
  return { ...after, movedCost: known.movedCost + after.prixRevient - known.prixRevient };
}

function paidInto(known: Known, payment: LinePayment, isByHand: boolean): Known {
  const { date, montant, parts = 0, prixPart, isInterest } = payment;
  if (isInterest) return withValue(known, (known.coursManuel ?? 0) + montant, date);
  if (montant < 0) return withWithdrawal(known, payment);
  const { quantite, prixRevient, coursManuel = 0, days } = known;
  const isIntoSum = parts === 0 && isOneSum({ valorisationManuelle: isByHand, quantite });
  // Without a price nobody knows what it has bought.
  if (parts === 0 && !isIntoSum) return known;
  const cost = quantite * prixRevient + montant;
  const eurRate = rateWith(known, payment);
  if (isIntoSum) {
    const paid = { ...known, eurRate, prixRevient: withoutBinaryTail(cost) };
    return withValue(paid, coursManuel + montant, date);
  }
  const units = withoutBinaryTail(quantite + parts);
  return {
    ...known,
    eurRate,
    quantite: units,
    prixRevient: units > 0 ? cost / units : prixRevient,
    // What was paid for a unit says what it was worth on that day.
    ...(prixPart && { coursManuel: prixPart, days: { ...days, coursManuel: date } }),
  };
}

/** The rate at which the whole cost was paid, as far as it is known. */
function rateWith(
  { quantite, prixRevient, eurRate }: Known,
  { montant, eurRate: rateOfPayment }: LinePayment,
): number | undefined {
  const cost = quantite * prixRevient;
  if (!eurRate || !rateOfPayment || !(cost + montant > 0)) return eurRate;
  return (cost * eurRate + montant * rateOfPayment) / (cost + montant);
}

/** What is known once all of it was said. */
export function play(said: readonly SaidOfLine[], isByHand: boolean): Known {
  const onTop = said.filter(isPayment).filter(({ onTopOf }) => onTopOf !== undefined);
  const missingIn = (figures: SaidFigures) =>
    onTop.filter(
      (payment) =>
        payment.date < figures.date &&
        figures.date <= (payment.onTopOf ?? "") &&
        said.indexOf(payment) > said.indexOf(figures),
    );
  return inOrder(said).reduce<Known>(
    (known, one) =>
      isPayment(one)
        ? withPayment(known, one, isByHand)
        : withFigures(known, one, missingIn(one), isByHand),
    { quantite: 0, prixRevient: 0, movedCost: 0, days: {} },
  );
}

/** The figure that holds, payments aside. */
export const lastFigure = (said: readonly SaidOfLine[], figure: Figure) =>
  inOrder(said).findLast((one): one is SaidFigures => !isPayment(one) && one[figure] !== undefined);

/** The day of the figures that a corrected opening was a part of. */
export function typedOnOf({ said = [], asOf }: Position): string | undefined {
  const figure = lastFigure(said, "quantite");
  return figure?.date === asOf ? figure?.typedOn : undefined;
}

/** When somebody said first how many shares there are. */
export function firstDayOf(line: Position): string {
  const told = (line.said ?? []).filter((one) => !isPayment(one) && one.quantite !== undefined);
  return earliestDay([...told.map(({ date }) => date), dayOfLine(line)]) ?? "";
}
