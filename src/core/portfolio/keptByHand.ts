import { latestDay } from "../format/calendar";
import { dayOfEntry } from "../journal/reading/told";
import type { JournalEntry } from "../journal/records";
import { groupSecurities, type MarketSymbols, type SecurityName } from "../reference/securities";
import type { Typed } from "./facts";
import type { SharesBesideFiles } from "./linesInJournal";
import { typedFigures } from "./typedFigures";

/** A figure that the user typed of an account, and the day on which it was true. */
export interface KeptFigure {
  day: string;
  /** Of shares; without it the figure is the cash or what was paid in. */
  security?: SecurityName;
}

export function figuresKeptByHand(accountId: string, { positions, accounts }: Typed): KeptFigure[] {
  const { shares, cash, contributions } = typedFigures(positions, accounts, null)(accountId);
  const shareDays = shares
    .filter(({ isApart }) => !isApart)
    .map(({ day, typedOn }) => typedOn ?? day);
  // Cash that nobody typed was none on the day of the shares.
  const cashDay = cash?.day ?? contributions?.day ?? latestDay(shareDays);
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
  figures: readonly KeptFigure[],
  marketSymbols: MarketSymbols,
): string | undefined {
  const { day: operationDay, security } = operation;
  const ofShares = figures.flatMap((figure) => (figure.security ? [figure.security] : []));
  const [own, ...groups] = security
    ? groupSecurities([security, ...ofShares], marketSymbols)
    : [undefined];
  const isConcerned = (figure: KeptFigure) =>
    !figure.security || groups[ofShares.indexOf(figure.security)] === own;
  const days = figures
    .filter((figure) => !figure.security || (security && isConcerned(figure)))
    .map(({ day }) => day);
  return latestDay(days.filter((day) => operationDay !== "" && day > operationDay));
}

/** How the rows of a file lie to what an account was kept by hand with. */
export interface RowsBesideKept {
  /** The last day on which something was typed. */
  day: string;
  hasEarlier: boolean;
  hasLater: boolean;
  /** Nobody knows whether these came before the figure was typed, or after. */
  isOnDay: boolean;
  /** They stay as they are, and count beside what the files tell. */
  besideFiles: readonly SharesBesideFiles[];
  /** Nothing that was typed may be in the file under another name, or with other figures. */
  isCountedOnce: boolean;
}

export function rowsBesideKept(
  rows: readonly JournalEntry[],
  figures: readonly KeptFigure[],
  counting: Pick<RowsBesideKept, "besideFiles" | "isCountedOnce">,
): RowsBesideKept | undefined {
  const day = latestDay(figures.map((figure) => figure.day));
  if (!day || rows.length === 0) return undefined;
  const days = new Set(figures.map((figure) => figure.day));
  return {
    day,
    hasEarlier: rows.some((row) => dayOfEntry(row) <= day),
    hasLater: rows.some((row) => dayOfEntry(row) > day),
    isOnDay: rows.some((row) => days.has(dayOfEntry(row))),
    ...counting,
  };
}
