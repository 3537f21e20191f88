/*
 * Puts operations into a workbook of three sheets, tied together by numbers derived from the
 * operation's id. Moves are dropped first and the rest is reversed once, so the sheets share one
 * order and the rows of a single operation keep theirs. Each transaction ends with the ids that
 * lead to its operation, its booking and, for corporate actions, the lines of moved shares.
 */
import { type CorporateAction, isCorporateAction, isMove, type Operation } from "../trueOperations";
import type { Security } from "../trueSecurities";
import { workbookFile } from "../workbook";
import { type Booked, fullName, symbolOnly } from "./form";
import { saxo } from "./saxo";

/*
 * The workbook that customers get who ask for all details: the plain file's rows, the operations behind them,
 * which number the shares that corporate actions have moved, and the bookings, which name each tax.
 */

type Told = Booked | CorporateAction;

/**
 * Stands in both the transaction and the lines of moved shares, and joins them: id 12 gives
 * 700012.
 */
const actionNumber = ({ id }: Operation) => String(700_000 + id);

/** What an action took and what it brought, on lines of their own. */
function movedShares(operation: Told): [Security, quantity: number][] {
  if (operation.type === "TAKEOVER") return [[operation.security, -operation.quantity]];
  if (operation.type === "EXCHANGE") {
    const { security, successor, quantity, received } = operation;
    return [
      [successor, received],
      [security, -quantity],
    ];
  }
  if (operation.type !== "SPLIT") return [];
  const { security, from, to, held } = operation;
  const quantity = held.saxo ?? 0;
  // The whole holding goes and the new one comes: 10 held split 4 for 1 give 40 and -10, not the
  // 30 that `sharesAdded` would.
  return [
    [security, (quantity * to) / from],
    [security, -quantity],
  ];
}

function operationRows(operation: Told): string[] {
  if (operation.type === "BUY" || operation.type === "SELL") {
    return [`${operation.id};${5_000_000_000 + operation.order};;;;${operation.quantity};`];
  }
  return movedShares(operation).map(([security, quantity], place) => {
    const { isin, symbol, place: market } = security;
    const named = `${isin};${symbolOnly(symbol)}:${market};${fullName(security)}`;
    // The place is appended as a digit to keep ids apart: for id 12 the lines are 90120 and 90121.
    // They are found by the action's number, not by this id.
    return `${9000 + operation.id}${place};;${named};${quantity};${actionNumber(operation)}`;
  });
}

function bookingRows(operation: Told): string[] {
  const { id, amountEur } = operation;
  const row = (kind: string, amount: number, perShare = "") =>
    `B${id};${kind};${amount.toFixed(2)};${perShare}`;
  if (operation.type !== "DIVIDEND") return [row("Montant négocié", amountEur)];
  const { taxEur } = operation;
  // Gross and tax add up to the amount of the transaction: 12.00 and -2.00 for 10 received. The
  // 0.37 per share is fixed.
  const gross = row("Opérations sur titres - Dividendes en espèces", amountEur + taxEur, "0.37");
  const tax = row("Opérations sur titres - Retenue à la source", -taxEur);
  return taxEur === 0 ? [gross] : [gross, tax];
}

function transactionRows(operation: Told): string[] {
  const rows = isCorporateAction(operation)
    ? (saxo.actionsOf?.(operation) ?? [])
    : saxo.rowsOf(operation, {});
  // Empty for trades, dividends and payments, which move no shares by an action.
  const number = movedShares(operation).length > 0 ? actionNumber(operation) : "";
  return rows.map((row) => `${row};Stock;${operation.id};B${operation.id};${number}`);
}

const ACTION = "Numéro d'identification de l'OST";
/**
 * The semicolons around "Type" make sure that the whole column name is replaced, which frees it
 * for the column added at the end.
 */
const HEADERS = {
  Transactions: `${saxo.header.replace(";Type;", ";Type de transaction;")};Type;ID d'opération;Bk Record Id;${ACTION}`,
  Opérations: `ID d'opération;Ordre ID;Code ISIN de l'instrument;Symbole;Instrument;Traded Quantity;${ACTION}`,
  Bookings: "Bk Record Id;Amount Type;Montant comptabilisé;Dividende par action",
};

export function saxoDetailedFile(operations: readonly Operation[]): File | undefined {
  const told = operations.filter((operation): operation is Told => !isMove(operation)).toReversed();
  const transactions = told.flatMap(transactionRows);
  // Without transactions there is no workbook, as `brokerFile` gives no text without rows.
  if (transactions.length === 0) return undefined;
  const sheet = (name: keyof typeof HEADERS, rows: string[]) => [HEADERS[name], ...rows].join("\n");
  return workbookFile({
    Transactions: sheet("Transactions", transactions),
    Opérations: sheet("Opérations", told.flatMap(operationRows)),
    Bookings: sheet("Bookings", told.flatMap(bookingRows)),
  });
}
