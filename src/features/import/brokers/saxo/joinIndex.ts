/*
 * Turns the two side sheets of a detailed workbook into maps in which a transaction can be looked
 * up. Operations are indexed by their own id and, where a corporate action moved shares, grouped
 * by the number of that action; bookings are added up by booking id. The total per booking comes
 * from the transactions themselves, which must already be read, so that a tax can be divided among
 * those that share a booking. Rows with a blank key are passed over for the map that needs it.
 */
import { groupBy } from "../../../../core/format/groupBy";
import type { ImportSheet } from "../../records";
import { type Cells, type ColumnNames, cellText, createRowReader } from "../../toolbox/cells";
import { readInstant } from "../../toolbox/dates";
import { readLocaleNumber } from "../../toolbox/numbers";
import { readSecurity, type SaxoRow, SECURITY_COLUMNS } from "./saxoRow";

/**
 * The columns of a security are spread in because readSecurity is handed these same rows.
 */
const OPERATION_COLUMNS = {
  ...SECURITY_COLUMNS,
  id: ["ID d'opération"],
  orderId: ["Ordre ID"],
  executionDate: ["Date d'exécution de l'opération"],
  tradeType: ["Trade Type"],
  openOrClose: ["Ouv./Clôture"],
  corporateActionId: ["Numéro d'identification de l'OST"],
  quantity: ["Traded Quantity"],
} as const;

const BOOKING_COLUMNS = {
  bookingId: ["Bk Record Id"],
  kind: ["Amount Type"],
  amount: ["Montant comptabilisé"],
  dividendPerShare: ["Dividende par action"],
} as const;

/** What the sheet of operations adds to a transaction. */
export interface SaxoOperation {
  orderId: string | undefined;
  executionDate: string | undefined;
  tradeOrderType: string | undefined;
  openOrClose: string | undefined;
}

/** What the bookings behind a dividend tell, summed with the signs of the file. */
export interface DividendDetails {
  withholdingTax: number;
  socialTax: number;
  advancedIncomeTax: number;
  /**
   * Stays undefined until a gross dividend row gives a figure above zero.
   */
  perShare: number | undefined;
}

/** Shares that a corporate action has taken, which are less than none, or brought. */
export interface MovedShares extends ReturnType<typeof readSecurity> {
  quantity: number;
}

export interface SaxoJoinIndex {
  operations: ReadonlyMap<string, SaxoOperation>;
  /** By the number of the corporate action. */
  movedShares: ReadonlyMap<string | undefined, readonly MovedShares[]>;
  dividends: ReadonlyMap<string, DividendDetails>;
  /** Several transactions may share one booking. */
  bookedTotals: ReadonlyMap<string, number>;
}

const TAXES = new Map<string, "withholdingTax" | "socialTax" | "advancedIncomeTax">([
  ["Opérations sur titres - Retenue à la source", "withholdingTax"],
  ["Corporate Actions - Social Tax", "socialTax"],
  ["Corporate Actions - Advanced Income Tax", "advancedIncomeTax"],
]);
const GROSS_DIVIDENDS = [
  "Opérations sur titres - Dividendes en espèces",
  "Opérations sur titre - Montant exonéré",
];

/**
 * A trade type outside this list is left undefined on the operation rather than passed on as an
 * order type.
 */
const ORDER_TYPES = ["Market", "Limit", "NotAvailable"];
const OPEN_OR_CLOSE = new Map([
  ["Pour ouvrir", "open"],
  ["Pour fermer", "close"],
]);

function* cellsOf<Role extends string>(
  sheet: ImportSheet,
  columns: ColumnNames<Role>,
): Generator<Cells<Role>> {
  const read = createRowReader(sheet, columns);
  for (const row of sheet.rows) yield read(row);
}

/**
 * Folds the rows of one booking into one record: with B5 booked as a gross dividend at 5 per share
 * and as -1.5 withheld, the result is withholdingTax -1.5 and perShare 5.
 */
function indexDividends(bookings: ImportSheet): Map<string, DividendDetails> {
  const dividends = new Map<string, DividendDetails>();
  for (const row of cellsOf(bookings, BOOKING_COLUMNS)) {
    const id = cellText(row.bookingId);
    if (!id) continue;
    // Made anew for each row because the record is changed in place below; one shared constant
    // would mix the taxes of different bookings.
    const none = { withholdingTax: 0, socialTax: 0, advancedIncomeTax: 0, perShare: undefined };
    const details: DividendDetails = dividends.get(id) ?? none;
    const kind = cellText(row.kind) ?? "";
    const tax = TAXES.get(kind);
    if (tax) details[tax] += readLocaleNumber(row.amount) ?? 0;
    const perShare = readLocaleNumber(row.dividendPerShare) ?? 0;
    // Taxes are summed, but the dividend per share is replaced: the last figure above zero wins,
    // and a blank or zero cell can't erase it.
    if (GROSS_DIVIDENDS.includes(kind) && perShare > 0) details.perShare = perShare;
    dividends.set(id, details);
  }
  return dividends;
}

export function buildSaxoJoinIndex(
  transactions: readonly SaxoRow[],
  operationsSheet: ImportSheet,
  bookingsSheet: ImportSheet,
): SaxoJoinIndex {
  const operations = new Map<string, SaxoOperation>();
  const moved: (MovedShares & { actionId: string })[] = [];
  for (const row of cellsOf(operationsSheet, OPERATION_COLUMNS)) {
    const id = cellText(row.id);
    const tradeType = cellText(row.tradeType) ?? "";
    // The first row of an id wins. Later rows with that id can still add moved shares below.
    if (id && !operations.has(id)) {
      operations.set(id, {
        orderId: cellText(row.orderId),
        executionDate: readInstant(row.executionDate),
        tradeOrderType: ORDER_TYPES.includes(tradeType) ? tradeType : undefined,
        openOrClose: OPEN_OR_CLOSE.get(cellText(row.openOrClose) ?? ""),
      });
    }
    const actionId = cellText(row.corporateActionId);
    const quantity = readLocaleNumber(row.quantity) ?? 0;
    // Signs are kept, so 4 and -2 under one action mean two shares more. A blank, unreadable or
    // zero quantity moves nothing and is left out.
    if (actionId && quantity !== 0) moved.push({ actionId, quantity, ...readSecurity(row) });
  }

  // Two transactions of 60 and 40 on booking B1 give 100, the whole against which each one's part
  // is measured.
  const bookedTotals = new Map<string, number>();
  for (const { bookingId, amount } of transactions) {
    if (!bookingId || amount === undefined) continue;
    bookedTotals.set(bookingId, (bookedTotals.get(bookingId) ?? 0) + amount);
  }
  return {
    operations,
    movedShares: groupBy(moved, ({ actionId }) => actionId),
    dividends: indexDividends(bookingsSheet),
    bookedTotals,
  };
}
