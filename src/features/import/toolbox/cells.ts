import type { Cell, ImportSheet } from "../records";

/** The text of a cell, or nothing for an empty one. */
export function cellText(cell: Cell): string | undefined {
  return cell === null || cell === undefined ? undefined : String(cell).trim() || undefined;
}

/** All that a row says: it tells one row from another where the broker gives no reference. */
export const contentOf = (cells: Readonly<Record<string, Cell>>) =>
  Object.values(cells)
    .map((cell) => cellText(cell) ?? "")
    .join("|");

const isBlank = (cell: Cell) =>
  cell === undefined || cell === null || (typeof cell === "string" && !/\S/.test(cell));

/** For texts that are matched: against long runs of blanks a pattern may search for minutes. */
export const singleSpaced = (text: string) => text.replace(/\s+/g, " ").trim();

export const columnKey = (name: string) => singleSpaced(name).toLowerCase();

export function hasColumns(columns: readonly string[], wanted: readonly string[]): boolean {
  const names = new Set(columns.map(columnKey));
  return wanted.every((name) => names.has(columnKey(name)));
}

/** Accents, case and runs of blanks don't tell two headers apart. */
export function normalizeHeader(name: string): string {
  const withoutMarks = name.normalize("NFD").replace(/[\u0300-\u036f]/g, "");
  return columnKey(withoutMarks);
}

/** The names that a value's column may have, the best first. */
export type ColumnNames<Role extends string> = Readonly<Record<Role, readonly string[]>>;
export type Cells<Role extends string> = Readonly<Record<Role, Cell>>;

/**
 * Finds the columns of each role once for the whole sheet. A row's value comes from the first
 * of them that isn't empty.
 */
export function createRowReader<Role extends string>(
  { columns }: Pick<ImportSheet, "columns">,
  names: ColumnNames<Role>,
  keyOf: (name: string) => string = columnKey,
): (row: ReadonlyMap<string, Cell>) => Cells<Role> {
  const roles = Object.keys(names) as Role[];
  const keys = columns.map((column) => ({ column, key: keyOf(column) }));
  const named = (name: string) => keys.filter(({ key }) => key === keyOf(name));
  const found = roles.map((role) => {
    return { role, names: names[role].flatMap(named).map(({ column }) => column) };
  });
  const findCell = (row: ReadonlyMap<string, Cell>, names: readonly string[]) => {
    for (const name of names) {
      const cell = row.get(name);
      if (!isBlank(cell)) return cell;
    }
    return undefined;
  };
  return (row) => {
    const cells = {} as Record<Role, Cell>;
    for (const { role, names } of found) cells[role] = findCell(row, names);
    return cells;
  };
}

/** The rows that hold anything, each with its place in the sheet. */
export function* filledRows({ rows }: Pick<ImportSheet, "rows">) {
  for (const [index, row] of rows.entries()) {
    for (const cell of row.values()) {
      if (isBlank(cell)) continue;
      yield [index, row] as const;
      break;
    }
  }
}

/** Whole words only: "NETFLIX" is no ETF and "DIVERS" no dividend. */
export function hasWord(text: string, words: readonly string[]): boolean {
  const padded = ` ${normalizeHeader(text).replace(/[^a-z0-9]+/g, " ")} `;
  return words.some((word) => padded.includes(` ${word} `));
}
