/*
 * Reads a table of unknown layout into journal entries or held positions. Columns are first
 * matched to roles, by the user's mapping or by their headers and cells; then the whole table
 * settles how numbers, dates and currencies are written, and only with that are the rows read. The
 * columns and rows together decide whether the collector gets positions, or operations with their
 * questions and refusals. Detection uses the same matching and the same minimum of columns as
 * parsing without a mapping.
 */
import { ANY_BROKER } from "../../../core/journal/rowOrigin";
import { i18n } from "../../../i18n/i18n";
import type { BrokerImporter, Cell, ColumnMapping, ImportSheet, ParseOptions } from "../records";
import { cellText, filledRows, hasWord } from "../toolbox/cells";
import {
  type Collector,
  createCollector,
  type RowOutcome,
  refused,
  type WholeFile,
  withoutOperation,
} from "../toolbox/collector";
import { EMPTY_FILE } from "../toolbox/parseTable";
import { COLUMN_ROLES, type ColumnRole } from "./columnAliases";
import { entryOfRow, keyOf, settled, unclear } from "./entryOfRow";
import { judgeRow, signsOf } from "./judgeRow";
import {
  FIGURES,
  hasPositionsMinimum,
  hasTransactionsMinimum,
  type MatchedColumns,
  matchColumns,
  matchedColumns,
  SAMPLE_ROWS,
} from "./matchColumns";
import {
  isExecuted,
  isStateOfOrder,
  NOTHING,
  type Operation,
  unknownWords,
} from "./operationWords";
import { areCostsOfAll, isListOfPositions, positionOfRow } from "./positionsList";
import { rateOfTrade } from "./ratesOfRows";
import { type FileWriting, type Row, readToldRow, type ToldRow } from "./toldRow";
import {
  currencyIn,
  isMonthWrittenFirst,
  possibleMarks,
  readDate,
  readNumber,
  type Writing,
} from "./writing";

const TEXTS = "brokerImport.generic";

/** The user's own choice, with nothing added to it. A column serves one role. */
function resolveUserMapping(mapping: ColumnMapping, columns: readonly string[]): MatchedColumns {
  const byRole = new Map<ColumnRole, string>();
  const taken = new Set<string>();
  // The order of the roles decides when a column was chosen twice: the first role keeps it and the
  // later one stays without. Columns that this sheet lacks are passed over.
  for (const role of COLUMN_ROLES) {
    const column = mapping[role];
    if (!column || !columns.includes(column) || taken.has(column)) continue;
    byRole.set(role, column);
    taken.add(column);
  }
  return matchedColumns(byRole, columns);
}

const matchSheet = ({ columns, rows }: ImportSheet) =>
  matchColumns(columns, rows.slice(0, SAMPLE_ROWS));

/** In which currency rows of such operations give their amounts, as far as the price tells it. */
function currenciesPaid(rows: readonly ToldRow[], operations: readonly Operation[]) {
  return rows.flatMap((row) => {
    const { operation, currency, quantity, price: priceLocal, amount, fee, tax, paidIn } = row;
    if (!operations.some((one) => one === operation) || currency === "EUR") return [];
    if (!quantity || !priceLocal || !amount) return [];
    const costs = [fee, tax];
    const units = Math.abs(quantity);
    const trade = { currency, quantity: units, priceLocal, amount, costs, paidIn };
    // Where the trade does not tell the currency of its amount, euros are assumed.
    return [rateOfTrade({ ...trade, given: undefined }).amountsIn ?? "EUR"];
  });
}

/** Whether amounts are in euros where the row's currency is that of the share. */
function areAmountsInEuros(rows: readonly ToldRow[], hasCurrencies: boolean): boolean {
  const ofTrades = currenciesPaid(rows, ["BUY", "SELL"]);
  // Without trades, a sign that stands beside the prices alone says nothing of the amounts.
  const paid = ofTrades.length > 0 || hasCurrencies ? ofTrades : currenciesPaid(rows, ["DIVIDEND"]);
  // One trade paid in another currency is enough for a no, and so is having no row to judge by.
  return paid.length > 0 && paid.every((currency) => currency === "EUR");
}

/** How many rows have an amount that is their shares' price. */
function countAgreeing(rows: readonly Row[], writing: Writing): number {
  const isAgreed = (row: Row) => {
    const number = (role: ColumnRole) => Math.abs(readNumber(row(role), writing) ?? 0);
    const value = number("quantity") * number("price");
    const paid = number("amount") || number("debit") || number("credit");
    // The 5 percent leave room for costs: 10 shares at 20 are 200, and 202 paid still agrees. With
    // the wrong decimal mark, 1,500 is read as 1.5 and is far from 10 times 150.
    return value > 0 && Math.abs(value - paid) <= value * 0.05;
  };
  return rows.filter(isAgreed).length;
}

/** The whole file tells what a single cell leaves open. */
function writingOf({ byRole }: MatchedColumns, rows: readonly Row[]): FileWriting {
  const cellsOf = (roles: Iterable<ColumnRole>) =>
    [...roles].filter((role) => byRole.has(role)).flatMap((role) => rows.map((row) => row(role)));
  const figures = cellsOf(FIGURES);
  const [first, ...others] = possibleMarks(figures).map((decimalMark) => {
    return { decimalMark, agreeing: countAgreeing(rows, { decimalMark }) };
  });
  // Another mark must agree with strictly more rows than the best so far, so on a tie the one that
  // possibleMarks gave first stays.
  const best = others.reduce((a, b) => (b.agreeing > (a?.agreeing ?? 0) ? b : a), first);
  // The roles are searched in this order, and in each the header before the cells; the first
  // currency found stands for the file.
  const priced = (["price", "cost_basis", "amount", "debit"] as const).flatMap((role) => {
    const cells = [byRole.get(role), ...cellsOf([role])];
    return currencyIn(cells.find((cell) => currencyIn(cell))) ?? [];
  });
  return {
    decimalMark: best?.decimalMark,
    isMonthFirst: isMonthWrittenFirst(cellsOf(["date", "status_date"]), figures),
    currency: priced[0] === "EUR" ? undefined : priced[0],
    paidIn: currencyIn(byRole.get("amount") ?? byRole.get("debit")),
    isBeforeTax: hasWord(byRole.get("amount") ?? "", ["brut", "gross", "brutto", "bruto"]),
  };
}

/** An order may be one of money or of shares: for a fund nobody can tell which. */
const isOfMoneyOrShares = (header: string, cells: ReadonlyMap<string, Cell>) =>
  hasWord(header, ["montant", "amount"]) &&
  Array.from(cells.values()).some((cell) => hasWord(cellText(cell) ?? "", FUNDS));
const FUNDS = ["fonds", "fund", "opc", "opcvm", "sicav", "fcp"];

/**
 * One row under two views: cells is read by header, row by role. The index goes to the collector
 * with the outcome.
 */
interface TableRow {
  index: number;
  cells: ReadonlyMap<string, Cell>;
  row: Row;
}

function collectPositions(
  matched: MatchedColumns,
  rows: readonly TableRow[],
  writing: FileWriting,
  collector: Collector,
): void {
  const isCostOfAll = areCostsOfAll(
    matched,
    rows.map(({ row }) => row),
    writing,
  );
  for (const { index, row } of rows) {
    collector.add(index, positionOfRow(row, writing, isCostOfAll));
  }
}

/** Answers how many orders were left out for their state. */
function collectOperations(
  { byRole }: MatchedColumns,
  rows: readonly TableRow[],
  told: readonly ToldRow[],
  writing: FileWriting,
  collector: Collector,
): number {
  let isTold: boolean | undefined;
  const areInEuros = () => {
    // Worked out at the first row that asks and then kept, even when the answer is false, since
    // ??= replaces only null and undefined.
    isTold ??= areAmountsInEuros(told, byRole.has("currency"));
    return isTold;
  };
  const signs = signsOf(told);
  const statusOf = ({ row }: TableRow) => cellText(row("status")) ?? "";
  // The status column counts only if at least one cell names a state of an order; otherwise no row
  // is judged by it.
  const hasStatus = rows.some((row) => isStateOfOrder(statusOf(row)));
  let ordersLeftOut = 0;

  // The first check that fails decides: a readable date, then the state of the order, then what
  // the row means, and last whether its quantity is one of shares. Only a row that passes them
  // becomes an entry.
  function outcomeOf(one: TableRow, row: ToldRow): RowOutcome {
    const { cells, row: cellOf } = one;
    if (!row.date) {
      const date = cellText(cellOf("date")) ?? "";
      return refused(i18n.t("brokerImport.row.dateUnreadable", { date }));
    }
    const status = hasStatus ? statusOf(one) : "";
    // isExecuted can answer yes, no or neither. Both no and neither count here if the row names a
    // security, but just the plain no drops the row; an unknown state becomes a question.
    if (status && !isExecuted(status) && row.ticker) ordersLeftOut += 1;
    if (status && isExecuted(status) === false) {
      return withoutOperation(i18n.t("brokerImport.tradeRepublic.skippedStatus", { status }));
    }
    if (status && !isExecuted(status)) {
      return unclear(row, i18n.t(`${TEXTS}.unknownStatus`, { status }));
    }
    if (row.operation === NOTHING) return settled(row);
    const judged = judgeRow(row, signs);
    if ("unclear" in judged) return unclear(row, judged.unclear);
    const header = byRole.get("quantity") ?? "";
    if (isOfMoneyOrShares(header, cells)) {
      return unclear(row, i18n.t(`${TEXTS}.moneyOrShares`, { column: header }));
    }
    // A status that is still set here is an executed one, so the day in status_date, if readable,
    // replaces the row's own date.
    const executedOn = status && readDate(cellOf("status_date"), undefined, writing);
    const dated = executedOn ? { ...row, date: executedOn } : row;
    return entryOfRow(judged.operation, dated, areInEuros);
  }

  for (const [place, one] of rows.entries()) {
    // told was mapped from rows, so it is read by place and not by the index that filledRows gave.
    const row = told[place] as ToldRow;
    // A question about the row is answered by a file that says more of it.
    collector.add(one.index, { ...outcomeOf(one, row), content: keyOf(row, row.typeText) });
  }
  return ordersLeftOut;
}

/** The columns are known by their names, whoever has written them. */
function readAnyTable(
  sheet: ImportSheet,
  collector: Collector,
  { columnMapping, meanings }: ParseOptions = {},
): WholeFile {
  // A mapping from the user replaces the matching altogether, so roles it leaves out are not
  // filled by likeness.
  const matched = columnMapping
    ? resolveUserMapping(columnMapping, sheet.columns)
    : matchSheet(sheet);
  const { byRole } = matched;
  // Built before the check, so that even a refused sheet reports which columns were recognised.
  const meta = { columnMapping: Object.fromEntries(byRole) };
  if (!hasTransactionsMinimum(matched) && !hasPositionsMinimum(matched)) {
    collector.add(0, refused(i18n.t("brokerImport.noSecurities")));
    return { meta };
  }
  const rows = Array.from(filledRows(sheet), ([index, cells]): TableRow => {
    return { index, cells, row: (role) => cells.get(byRole.get(role) ?? "") };
  });
  // This needs the raw cells of all rows, and readToldRow needs its result, hence the two passes.
  const writing = {
    ...writingOf(
      matched,
      rows.map(({ row }) => row),
    ),
    meanings,
  };
  const told = rows.map(({ row }) => readToldRow(row, writing));
  // Columns fit for a journal do not settle it: the rows may still show a list of positions.
  const isList = !hasTransactionsMinimum(matched) || isListOfPositions(matched, told);
  const notice = i18n.t(`${TEXTS}.${isList ? "snapshotGlobalWarning" : "globalWarning"}`);
  if (isList) {
    collectPositions(matched, rows, writing, collector);
    return { notices: [notice], meta, kind: "positions_snapshot" };
  }
  const ordersLeftOut = collectOperations(matched, rows, told, writing, collector);
  const words = unknownWords(told.flatMap(({ typeText }) => typeText ?? []));
  return {
    notices: [notice],
    meta: { ...meta, unknownWords: words, ordersLeftOut },
    kind: "transactions",
  };
}

/** Any table whose columns can be understood, from a broker without an importer of its own. */
export const genericImporter: BrokerImporter = {
  id: ANY_BROKER,
  displayName: "Détection générique",
  displayNameKey: `${TEXTS}.displayName`,
  isForAnyBroker: true,
  detect: ({ sheets: [sheet] }) => {
    const matched = sheet && matchSheet(sheet);
    return !!matched && (hasTransactionsMinimum(matched) || hasPositionsMinimum(matched));
  },
  parse: ({ sheets: [sheet] }, accountId, options) => {
    const { id: importerId, displayName } = genericImporter;
    const collector = createCollector({ importerId, displayName, accountId });
    // Without a sheet this refusal is the sole outcome, and finish gets zero rows and nothing
    // about the whole file.
    if (!sheet) collector.add(0, refused(EMPTY_FILE));
    const whole = sheet && readAnyTable(sheet, collector, options);
    return collector.finish(sheet?.rows.length ?? 0, whole);
  },
};
