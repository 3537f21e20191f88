import { roundCents } from "../../core/format/numbers";
import { ownValue } from "../../core/format/ownValue";
import type { FxRates, PriceHistoryPoint } from "../../core/market/records";
import { convertToEur } from "../../core/reference/currencies";
import { getSectorInfo, type Sector, UNCATEGORIZED_SECTOR_ID } from "../../core/reference/sectors";
import type { ValuedPosition } from "../../core/valuation/valuation";

export type Histories = Readonly<Record<string, readonly PriceHistoryPoint[]>>;

interface TotalPoint {
  date: string;
  prix: number;
}

interface SectorSeries {
  key: string;
  label: string;
  color: string;
}

/** One value for each sector, by its key. */
type SectorPoint = { date: string } & Record<string, number | string>;

export interface SectorHistory {
  data: SectorPoint[];
  /** The same from 100 on the first day. */
  dataPct: SectorPoint[];
  sectors: SectorSeries[];
}

type HeldLine = Pick<
  ValuedPosition,
  | "ticker"
  | "quantite"
  | "coursActuelEUR"
  | "coursActuelDevise"
  | "quoteDisponible"
  | "secteur"
  | "valorisationManuelle"
>;

/**
 * Nothing for a line that the user values himself, though another account follows the price of
 * the same security: the line has its own price, and often its own currency.
 */
export function historyOf(
  histories: Histories,
  { ticker, valorisationManuelle }: Pick<HeldLine, "ticker" | "valorisationManuelle">,
): readonly PriceHistoryPoint[] {
  return (!valorisationManuelle && ownValue(histories, ticker)) || [];
}

/**
 * Today's quantities at the prices of each past day, in EUR. A day without a price keeps
 * the last one; before its first price a line counts nothing. Of what the user values himself,
 * and of what counts at its cost, only today's value is known: it counts with that.
 */
function valuesByDay<Key extends string>(
  histories: Histories,
  positions: readonly HeldLine[],
  fxRates: FxRates,
  keyOf: (line: HeldLine) => Key,
): { date: string; values: Map<Key, number> }[] {
  const dates = [
    ...new Set(Object.values(histories).flatMap((history) => history.map(({ date }) => date))),
  ].sort();
  const held = positions.filter(({ quantite }) => quantite > 0); // a list may show what was sold
  const cursors = held.map((line) => {
    const history = historyOf(histories, line);
    const isFollowed = history.length > 0 || (line.quoteDisponible && !line.valorisationManuelle);
    return {
      line,
      key: keyOf(line),
      history,
      next: 0,
      priceEur: isFollowed ? 0 : line.coursActuelEUR,
    };
  });
  return dates.map((date) => {
    const values = new Map<Key, number>();
    for (const cursor of cursors) {
      const { line, key, history } = cursor;
      for (let point = history[cursor.next]; point && point.date <= date; ) {
        cursor.priceEur = convertToEur(point.prix, line.coursActuelDevise, fxRates);
        cursor.next += 1;
        point = history[cursor.next];
      }
      if (cursor.priceEur <= 0) continue;
      values.set(key, (values.get(key) ?? 0) + cursor.priceEur * line.quantite);
    }
    return { date, values };
  });
}

const DAY_MS = 86_400_000;
/** Over Easter, from Good Friday to the first session after it. */
const LONGEST_CLOSURE_DAYS = 4;

/**
 * On a Sunday only crypto assets have a price. A series that began there would show the next
 * session as a leap of the whole portfolio, so it begins when the markets have opened again.
 */
function firstDayOfOpenMarkets(histories: Histories): string {
  const firstDays = Object.values(histories)
    .flatMap(([first]) => first?.date ?? [])
    .sort();
  const start = Date.parse(firstDays[0] ?? "");
  const isSoonAfter = (day: string) => Date.parse(day) - start <= LONGEST_CLOSURE_DAYS * DAY_MS;
  return firstDays.findLast(isSoonAfter) ?? "";
}

export function buildTotalHistory(
  histories: Histories,
  positions: readonly HeldLine[],
  fxRates: FxRates | null,
): TotalPoint[] {
  if (!fxRates) return [];
  const firstDay = firstDayOfOpenMarkets(histories);
  return valuesByDay(histories, positions, fxRates, () => "total")
    .map(({ date, values }) => ({ date, prix: roundCents(values.get("total") ?? 0) }))
    .filter(({ date, prix }) => date >= firstDay && prix > 0);
}

/** Begins on the first day on which every sector has a price. */
export function buildSectorHistory(
  histories: Histories,
  positions: readonly HeldLine[],
  fxRates: FxRates | null,
  customSectors: readonly Sector[] = [],
): SectorHistory {
  if (!fxRates) return { data: [], dataPct: [], sectors: [] };
  const days = valuesByDay(
    histories,
    positions,
    fxRates,
    ({ secteur }) => secteur || UNCATEGORIZED_SECTOR_ID,
  );
  const keys = [...new Set(days.flatMap(({ values }) => [...values.keys()]))].sort();
  const complete = days.filter(({ values }) => keys.every((key) => (values.get(key) ?? 0) > 0));
  const bases = complete[0]?.values;
  const pointOf = (
    { date, values }: (typeof days)[number],
    convert: (value: number, key: string) => number,
  ): SectorPoint => ({
    date,
    ...Object.fromEntries(keys.map((key) => [key, convert(values.get(key) ?? 0, key)])),
  });
  return {
    data: complete.map((day) => pointOf(day, roundCents)),
    dataPct: complete.map((day) =>
      pointOf(day, (value, key) => roundCents((value / (bases?.get(key) ?? value)) * 100)),
    ),
    sectors: keys.map((key) => {
      const { label, color } = getSectorInfo(key, customSectors);
      return { key, label, color: color ?? "#6b7280" };
    }),
  };
}
