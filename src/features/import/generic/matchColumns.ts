/*
 * Decides which column of a table plays which role, such as date, quantity or amount. A column
 * whose cells hold operations is claimed first; then come exact header names, then similar ones,
 * and last the look of the cells for a few roles still open. A column once taken is out of reach
 * for later roles, so the order of the passes and of the roles shapes the result. The minimum
 * checks at the end tell whether the roles found suffice for a journal or for a list of positions.
 */
import type { Cell } from "../records";
import { cellText, normalizeHeader } from "../toolbox/cells";
import { readDay } from "../toolbox/dates";
import { readLocaleNumber } from "../toolbox/numbers";
import { COLUMN_ALIASES, type ColumnRole } from "./columnAliases";
import { beginsWithOperation, firstNamedIn } from "./operationWords";

/** By role, in the order in which the columns were found. */
type ColumnsByRole = ReadonlyMap<ColumnRole, string>;

export interface MatchedColumns {
  byRole: ColumnsByRole;
  byColumn: ReadonlyMap<string, ColumnRole>;
  unrecognized: string[];
}

/**
 * The inverse map holds one role for a column, so callers must not give one column to two roles.
 */
export function matchedColumns(byRole: ColumnsByRole, columns: readonly string[]): MatchedColumns {
  const byColumn = new Map(Array.from(byRole, ([role, column]) => [column, role]));
  return { byRole, byColumn, unrecognized: columns.filter((column) => !byColumn.has(column)) };
}

/** An earlier role takes a column before a later one can. */
const MATCHING_ORDER: readonly ColumnRole[] = [
  "isin",
  "fx_rate",
  "broker_reference",
  "time",
  "status_date",
  "date",
  "type",
  "ticker",
  "asset_name",
  "quantity",
  "cost_basis",
  "price",
  "currency",
  "fee",
  "tax",
  "debit",
  "credit",
  "gain",
  "amount",
  "status",
];

/**
 * A single-word alias that sits late in a header of three words or more scores 0.6, which stays
 * below this.
 */
const SIMILAR_ENOUGH = 0.72;
/** Every name is compared with every alias, and one of a file of noise may be very long. */
const MAX_NAME_LENGTH = 100;
export const SAMPLE_ROWS = 20;

const KNOWN_CURRENCY_CODES = [
  "EUR",
  "USD",
  "GBP",
  "GBX",
  "CHF",
  "JPY",
  "CAD",
  "AUD",
  "HKD",
  "CNY",
  "SEK",
  "NOK",
  "DKK",
  "SGD",
  "NZD",
  "ZAR",
  "PLN",
  "CZK",
  "HUF",
  "ILS",
  "KRW",
  "MXN",
  "BRL",
  "TRY",
  "RUB",
  "INR",
];

/** What the cells themselves tell, where no header does. */
const SNIFFED: [ColumnRole, (text: string) => boolean][] = [
  ["isin", (text) => /^[A-Z]{2}[A-Z0-9]{9}\d$/i.test(text)],
  ["date", (text) => readDay(text) !== undefined],
  ["currency", (text) => KNOWN_CURRENCY_CODES.includes(text.toUpperCase())],
];

/** They hold numbers. */
export const FIGURES: ReadonlySet<ColumnRole> = new Set<ColumnRole>([
  "quantity",
  "cost_basis",
  "price",
  "fee",
  "tax",
  "debit",
  "credit",
  "gain",
  "amount",
]);

/** Finds the column of each role by its header: the exact name first, then the most similar. */
export function matchColumns(
  columns: readonly string[],
  samples: readonly ReadonlyMap<string, Cell>[] = [],
): MatchedColumns {
  const headers = columns.map((column) => {
    return { column, key: normalizeHeader(column.slice(0, MAX_NAME_LENGTH)) };
  });
  const byRole = new Map<ColumnRole, string>();
  const taken = new Set<string>();
  const take = (role: ColumnRole, column: string | undefined) => {
    if (column === undefined) return;
    byRole.set(role, column);
    taken.add(column);
  };
  const textsOf = (column: string) => samples.flatMap((row) => cellText(row.get(column)) ?? []);
  // Not to be taken for figures: percentages, and columns whose samples have not a single digit. A
  // column with no sample text is not ruled out by its cells.
  const cannotCount = new Set(
    headers
      .filter(({ column, key }) => {
        const texts = textsOf(column);
        return key.includes("%") || (texts.length > 0 && !texts.some((text) => /\d/.test(text)));
      })
      .map(({ column }) => column),
  );
  const isOfFigures = (column: string) => {
    const texts = textsOf(column);
    return texts.length > 0 && texts.every((text) => readLocaleNumber(text) !== undefined);
  };
  // Besides taken columns, this keeps figures from columns that cannot count, asset names from
  // columns of pure numbers, and debit from a header that also speaks of credit.
  const freeFor = (role: ColumnRole) =>
    headers.filter(
      ({ column, key }) =>
        !taken.has(column) &&
        !(FIGURES.has(role) && cannotCount.has(column)) &&
        !(role === "asset_name" && isOfFigures(column)) &&
        !(role === "debit" && key.includes("credit")),
    );

  // What the cells say counts more than a header: "Type" may be that of the security.
  const namedType = COLUMN_ALIASES.type.flatMap((alias) =>
    headers.filter(({ key }) => key === alias),
  );
  const likeType = headers.filter(
    ({ key }) => tokenScore(key, COLUMN_ALIASES.type) >= SIMILAR_ENOUGH,
  );
  // A header like that of a type wins if one sampled cell names an operation; failing that, at
  // least half of a column's sampled texts must begin with one.
  const telling =
    [...namedType, ...likeType].find(({ column }) => textsOf(column).some(firstNamedIn)) ??
    headers.find(({ column }) => holdsOperations(textsOf(column)));
  take("type", telling?.column);
  // Exact names are settled for all roles before likeness is tried, so a merely similar header
  // cannot take a column that another role names exactly.
  for (const role of MATCHING_ORDER) {
    for (const alias of COLUMN_ALIASES[role]) {
      if (byRole.has(role)) break;
      take(role, freeFor(role).find(({ key }) => key === alias)?.column);
    }
  }
  for (const role of MATCHING_ORDER) {
    if (byRole.has(role)) continue;
    // The tiny margin lets a score of exactly 0.72 pass the strict comparison, which in turn keeps
    // the leftmost of equal columns.
    let best = { column: undefined as string | undefined, score: SIMILAR_ENOUGH - 1e-9 };
    for (const { column, key } of freeFor(role)) {
      const score = tokenScore(key, COLUMN_ALIASES[role]);
      if (score > best.score) best = { column, score };
    }
    take(role, best.column);
  }
  for (const [role, fits] of SNIFFED) {
    if (!byRole.has(role)) {
      take(role, freeFor(role).find(({ column }) => sniffColumn(samples, column, fits))?.column);
    }
  }
  return matchedColumns(byRole, columns);
}

const holdsOperations = (texts: readonly string[]) =>
  texts.length > 0 && texts.filter(beginsWithOperation).length * 2 >= texts.length;

/**
 * The best score over the aliases counts. For an alias "price", the header "price per share" gets
 * 0.95 because it begins with the word, and "average unit price" only 0.6. Without a shared word,
 * the pairs of letters decide.
 */
function tokenScore(header: string, aliases: readonly string[]): number {
  const tokens: string[] = header.match(/[a-z0-9]+/g) ?? [];
  const scores = aliases.map((alias) => {
    if (alias === header) return 1;
    if (alias.includes(" ") && header.includes(alias)) return 0.93;
    if (alias.includes(" ") || !tokens.includes(alias)) return diceCoefficient(header, alias);
    return tokens[0] === alias || tokens.length <= 2 ? 0.95 : 0.6;
  });
  return Math.max(0, ...scores);
}

/** How many pairs of neighbouring letters two texts share. */
function diceCoefficient(a: string, b: string): number {
  if (a === b) return 1;
  // Two different texts of one letter would otherwise divide by zero below.
  if (a.length < 2 || b.length < 2) return 0;
  const pairs = new Map<string, number>();
  for (let index = 1; index < a.length; index += 1) {
    const pair = a.slice(index - 1, index + 1);
    pairs.set(pair, (pairs.get(pair) ?? 0) + 1);
  }
  let shared = 0;
  for (let index = 1; index < b.length; index += 1) {
    const pair = b.slice(index - 1, index + 1);
    // A pair is used up as it is matched, so repeats count only as often as both texts have them:
    // "aaa" and "aa" share one pair, which gives 2 / 3.
    const left = pairs.get(pair) ?? 0;
    if (left > 0) shared += 1;
    pairs.set(pair, left - 1);
  }
  return (2 * shared) / (a.length + b.length - 2);
}

function sniffColumn(
  samples: readonly ReadonlyMap<string, Cell>[],
  column: string,
  fits: (text: string) => boolean,
): boolean {
  const texts = samples.flatMap((row) => cellText(row.get(column)) ?? []);
  // One text alone proves nothing; of three, two must fit. Empty cells are not counted.
  return texts.length >= 2 && texts.filter(fits).length * 2 >= texts.length;
}

/**
 * A column for asset_name alone does not suffice.
 */
const namesSecurity = (byRole: ColumnsByRole) => byRole.has("isin") || byRole.has("ticker");

const TELLING: readonly ColumnRole[] = ["type", "amount", "debit", "credit"];

/** Enough to read a journal. */
export const hasTransactionsMinimum = ({ byRole }: Pick<MatchedColumns, "byRole">) =>
  byRole.has("date") && namesSecurity(byRole) && TELLING.some((role) => byRole.has(role));

/** Enough to read what is held. */
export const hasPositionsMinimum = ({ byRole }: Pick<MatchedColumns, "byRole">) =>
  namesSecurity(byRole) && byRole.has("quantity") && byRole.has("cost_basis");
