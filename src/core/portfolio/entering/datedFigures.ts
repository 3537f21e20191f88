import { latestDay } from "../../format/calendar";
import { type DaysTold, dayOfEntry, reaches } from "../../journal/reading/told";
import type { JournalEntry } from "../../journal/records";
import { groupSecurities, type MarketSymbols, type SecurityName } from "../../reference/securities";
import type { Typed } from "../facts";
import type { SharesBesideFiles } from "../holdings/linesInJournal";
import { typedFigures } from "../holdings/typedFigures";

/** A figure that the user typed of an account, and the day on which it was true. */
interface DatedFigure {
  day: string;
  /** Of shares; without it the figure is the cash or what was paid in. */
  security?: SecurityName;
}

export function datedFigures(accountId: string, { positions, accounts }: Typed): DatedFigure[] {
  const typed = typedFigures(positions, accounts, null)(accountId);
  const { shares, cash, contributions, paidIn = [] } = typed;
  // Cash that nobody typed was none when all else had been, but for shares that came on top of it.
  const daysOfShares = shares.flatMap(({ line, day, typedOn = day, isApart }) => {
    const isOnTop = paidIn.some((payment) => payment.line === line && payment.day === typedOn);
    return isApart || isOnTop ? [] : [typedOn];
  });
  const dayWithoutCash = typed.isContract
    ? latestDay(shares.map(({ day, since = day }) => since))
    : latestDay([contributions?.day, ...daysOfShares]);
  const cashDay = cash?.day ?? dayWithoutCash;
  return [
    ...[cashDay, contributions?.day].flatMap((day) => (day ? [{ day }] : [])),
    ...shares.map((security) => ({ day: security.day, security })),
  ];
}

/**
 * The day on which the user typed a figure that may hold the operation already: 10 shares typed on
 * 1 June may hold a purchase of March. Nothing for one of that day or later: it comes on top.
 */
export function dayTypedAfter(
  operation: { day: string; security?: SecurityName | undefined },
  figures: readonly DatedFigure[],
  marketSymbols: MarketSymbols,
): string | undefined {
  const { day: operationDay, security } = operation;
  if (operationDay === "") return undefined;
  const ofShares = figures.flatMap((figure) => figure.security ?? []);
  const [own, ...groups] = security ? groupSecurities([security, ...ofShares], marketSymbols) : [];
  const isConcerned = (figure: DatedFigure) =>
    !figure.security || (security && groups[ofShares.indexOf(figure.security)] === own);
  const days = figures.filter(isConcerned).map(({ day }) => day);
  return latestDay(days.filter((day) => day > operationDay));
}

/** How the rows of a file lie to the figures that were typed of an account. */
export interface RowsBesideFigures {
  /** The last day on which something was typed. */
  day: string;
  hasEarlier: boolean;
  hasLater: boolean;
  /** Nobody knows whether these came before the figure was typed, or after. */
  isOnDay: boolean;
  /** They stay as they are, and count beside what the files tell. */
  besideFiles: readonly SharesBesideFiles[];
  /** No file tells of the time between the last one and that day: some shares may have been bought then. */
  isAfterGap: boolean;
  /** Nothing that was typed may be in the file under another name, or with other figures. */
  isCountedOnce: boolean;
}

export function rowsBesideFigures(
  rows: readonly JournalEntry[],
  figures: readonly DatedFigure[],
  counting: Pick<RowsBesideFigures, "besideFiles" | "isCountedOnce">,
  days: DaysTold,
): RowsBesideFigures | undefined {
  const day = latestDay(figures.map((figure) => figure.day));
  if (!day || rows.length === 0) return undefined;
  const typedOn = new Set(figures.map((figure) => figure.day));
  return {
    day,
    hasEarlier: rows.some((row) => dayOfEntry(row) <= day),
    hasLater: rows.some((row) => dayOfEntry(row) > day),
    isOnDay: rows.some((row) => typedOn.has(dayOfEntry(row))),
    isAfterGap: !reaches(days, day) && rows.some(({ type }) => type === "SELL"),
    ...counting,
  };
}
