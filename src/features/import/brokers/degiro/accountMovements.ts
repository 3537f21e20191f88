import { i18n } from "../../../../i18n/i18n";
import type { AboutRow, ImportSheet } from "../../records";
import {
  type Cells,
  type ColumnNames,
  cellText,
  columnKey,
  createRowReader,
  hasColumns,
} from "../../toolbox/cells";
import {
  type Collector,
  passedOver,
  type RowOutcome,
  refused,
  withoutOperation,
} from "../../toolbox/collector";
import { readInstant } from "../../toolbox/dates";
import { contentKey } from "../../toolbox/ids";
import { readCurrency, readLocaleNumber } from "../../toolbox/numbers";
import { notedCurrency } from "../../toolbox/trades";
import { kindOf, type MovementKind } from "./movementKinds";
import { type Movement, movementOutcome } from "./movementOutcomes";
import { readDegiroDate } from "./trades";

const TEXTS = "brokerImport.degiro";

const CHANGE = ["Change", "Mouvements"];

const COLUMNS = {
  date: ["Date"],
  time: ["Time", "Heure"],
  valueDate: ["Value date", "Date de"],
  description: ["Description"],
  product: ["Product", "Produit"],
  isin: ["ISIN", "Code ISIN"],
  fxRate: ["FX"],
  change: CHANGE,
  currency: ["Currency"],
  reference: ["Order ID", "OrderID", "ID Ordre"],
} as const;

type Row = Cells<keyof typeof COLUMNS | "besideChange">;

export const isDegiroAccountHeader = (columns: readonly string[]) =>
  hasColumns(columns, ["Product", "Description", "Change", "Balance"]) ||
  hasColumns(columns, ["Produit", "Description", "Mouvements", "Solde"]);

function accountColumns({ columns }: ImportSheet): ColumnNames<keyof Row> {
  const keys = CHANGE.map(columnKey);
  const change = columns.findIndex((name) => keys.includes(columnKey(name)));
  return { ...COLUMNS, besideChange: columns.slice(change + 1, change + 2) };
}

/** Some files have the currency under "Change" and the amount in the nameless column beside it. */
function changeOf(row: Row) {
  const currency = readCurrency(row.change);
  return currency
    ? { change: readLocaleNumber(row.besideChange), currency }
    : { change: readLocaleNumber(row.change), currency: cellText(row.currency) ?? "EUR" };
}

/** What the user is asked about, where nobody can read a row for sure. */
function aboutOf(row: Row, date: string): AboutRow {
  const [isin, instrumentName] = [cellText(row.isin), cellText(row.product)];
  const content = contentKey(date, isin, cellText(row.description), changeOf(row).change);
  return {
    date,
    key: cellText(row.reference) ?? content,
    ...(isin && { ticker: isin, isin }),
    ...(instrumentName && { instrumentName }),
  };
}

/** They say something of a security, and it must be known which. */
const OF_SECURITY: readonly MovementKind[] = [
  "DIVIDEND",
  "purchaseTax",
  "capitalPaidBack",
  "moneyForShares",
];

/** What a row tells, or why it tells nothing that can be booked. */
function parseDegiroAccountRow(row: Row): Movement | RowOutcome | null {
  const date = readDegiroDate(row);
  if (!date)
    return refused(i18n.t("brokerImport.row.dateUnreadable", { date: cellText(row.date) ?? "" }));
  const description = cellText(row.description) ?? "";
  if (!description && !changeOf(row).change) return null;
  const kind = kindOf(description);
  if (kind === "nothing") return null;
  const { change, currency } = changeOf(row);
  if (change === undefined)
    return withoutOperation(i18n.t(`${TEXTS}.lineNoAmount`, { description }));
  if (change === 0) return null;
  const isin = cellText(row.isin);
  if (!kind || (OF_SECURITY.includes(kind) && !isin)) {
    const text = kind === "DIVIDEND" ? "dividendNoIsin" : "unknownAccountLine";
    return passedOver(i18n.t(`${TEXTS}.${text}`, { description }), aboutOf(row, date));
  }
  return {
    kind,
    date,
    valueDate: readInstant(row.valueDate),
    change,
    currency,
    fxRate: readLocaleNumber(row.fxRate),
    isin,
    product: cellText(row.product),
    reference: cellText(row.reference),
  };
}

const isMovement = (outcome: Movement | RowOutcome): outcome is Movement => "kind" in outcome;

interface PlacedMovement extends Movement {
  row: number;
}

/** Of a few cents, which are rounded, only the file's own rate tells anything: units for one euro. */
function rateOfExchange(euros: Movement, foreign: Movement): number | undefined {
  const isExact = Math.min(Math.abs(euros.change), Math.abs(foreign.change)) >= 1;
  if (isExact) return Math.abs(euros.change / foreign.change);
  const told = foreign.fxRate ?? euros.fxRate;
  return told ? 1 / told : undefined;
}

/**
 * What one unit of a currency was worth in EUR when the broker changed it: dividends come in the
 * security's currency and are changed together, some days later.
 */
function ratesOfExchanges(movements: readonly PlacedMovement[]): Map<PlacedMovement, number> {
  const rates = new Map<PlacedMovement, number>();
  const waiting = new Map<string, PlacedMovement[]>();
  let sides: PlacedMovement[] = [];
  for (const movement of movements) {
    if (movement.kind !== "exchange") {
      const others = waiting.get(movement.currency) ?? [];
      waiting.set(movement.currency, [...others, movement]);
      continue;
    }
    if (movement.reference) continue; // part of a trade, whose file has the rate
    sides = [...sides.filter(({ date }) => date === movement.date), movement];
    const euros = sides.find(({ currency }) => currency === "EUR");
    const foreign = sides.find(({ currency }) => currency !== "EUR");
    if (!euros || !foreign) continue;
    const rate = rateOfExchange(euros, foreign);
    for (const changed of waiting.get(foreign.currency) ?? []) if (rate) rates.set(changed, rate);
    waiting.delete(foreign.currency);
    sides = [];
  }
  return rates;
}

/** The taxes of each dividend, which stand in rows of their own: same security, same day. */
function joinTaxes(movements: readonly PlacedMovement[]) {
  const taxes = new Map<PlacedMovement, number>();
  const alone = new Set<PlacedMovement>();
  for (const tax of movements.filter(({ kind }) => kind === "withheldTax")) {
    const dividends = movements.filter(
      ({ kind, isin, date, currency }) =>
        kind === "DIVIDEND" &&
        isin === tax.isin &&
        currency === tax.currency &&
        date.slice(0, 10) === tax.date.slice(0, 10),
    );
    const dividend =
      dividends.find((one) => !taxes.has(one) && one.change * tax.change < 0) ?? dividends[0];
    if (dividend) taxes.set(dividend, (taxes.get(dividend) ?? 0) - tax.change);
    else alone.add(tax);
  }
  return { taxes, alone };
}

/** A long description goes on in the next line, which has nothing else. */
function withWholeDescriptions(rows: readonly Row[]): (Row | undefined)[] {
  const whole: (Row | undefined)[] = [];
  let last = -1;
  for (const [index, row] of rows.entries()) {
    const { description, ...others } = row;
    const before = whole[last];
    const goesOn =
      before &&
      cellText(description) &&
      Object.values(others).every((cell) => cellText(cell) === undefined);
    whole.push(goesOn ? undefined : row);
    if (goesOn) {
      whole[last] = { ...before, description: `${before.description ?? ""} ${description}` };
    } else last = index;
  }
  return whole;
}

/** Books the statement's own movements: those of trades are in the other file. */
export function collectDegiroMovements(sheet: ImportSheet, collector: Collector): void {
  const read = createRowReader(sheet, accountColumns(sheet));
  const movements: PlacedMovement[] = [];
  for (const [row, cells] of withWholeDescriptions(sheet.rows.map(read)).entries()) {
    const outcome = cells && parseDegiroAccountRow(cells);
    if (outcome && isMovement(outcome)) movements.push({ ...outcome, row });
    else if (outcome) collector.add(row, outcome);
  }
  // The newest row stands first; of two at the same time the later one too.
  const rates = ratesOfExchanges(movements.toReversed());
  const { taxes, alone } = joinTaxes(movements);

  for (const movement of movements) {
    const { kind, row, currency } = movement;
    if (kind === "exchange" || (kind === "withheldTax" && !alone.has(movement))) continue;
    const rate = rates.get(movement);
    const inEur = { rate: rate ?? 1, ...(!rate && notedCurrency(currency)) };
    collector.add(row, movementOutcome(movement, taxes.get(movement) ?? 0, inEur));
  }
}
