import { i18n } from "../../../../i18n/i18n";
import type { ImportSheet } from "../../records";
import {
  type Cells,
  type ColumnNames,
  cellText,
  columnKey,
  hasColumns,
  singleSpaced,
} from "../../toolbox/cells";
import { contentKey, passedOver, type RowOutcome, refused } from "../../toolbox/collector";
import { readCurrency, readLocaleNumber } from "../../toolbox/numbers";
import { readDegiroDate } from "./trades";

const TEXTS = "brokerImport.degiro";

type Role =
  | "date"
  | "time"
  | "description"
  | "product"
  | "isin"
  | "change"
  | "besideChange"
  | "currency"
  | "reference";

export const isDegiroAccountHeader = (columns: readonly string[]) =>
  hasColumns(columns, ["Product", "Description", "Change", "Balance"]);

export function accountColumns({ columns }: ImportSheet): ColumnNames<Role> {
  const change = columns.findIndex((name) => columnKey(name) === "change");
  return {
    date: ["Date"],
    time: ["Time"],
    description: ["Description"],
    product: ["Product"],
    isin: ["ISIN"],
    change: ["Change"],
    besideChange: columns.slice(change + 1, change + 2),
    currency: ["Currency"],
    reference: ["Order ID", "OrderID"],
  };
}

/** Some files have the currency under "Change" and the amount in the nameless column beside it. */
function changeOf(row: Cells<Role>) {
  const currency = readCurrency(row.change);
  return currency
    ? { change: readLocaleNumber(row.besideChange), currency }
    : { change: readLocaleNumber(row.change), currency: cellText(row.currency) ?? "EUR" };
}

type MovementKind = "DIVIDEND" | "CASH_DEPOSIT" | "CASH_WITHDRAWAL" | "INTEREST" | "FEE";

/** The first that matches decides. */
const DESCRIPTIONS: [RegExp, MovementKind | "trade" | "withheldTax"][] = [
  [/transactiekosten|transaction (fee|cost)/i, "trade"],
  [/currency conversion|wisselkoers|conversion de devise/i, "trade"],
  [/flatex|cash sweep|geldmarktfond/i, "trade"],
  [/withholding|dividendbelasting|dividend tax|retenue/i, "withheldTax"],
  [/dividend/i, "DIVIDEND"],
  [/deposit|storting|versement|funding/i, "CASH_DEPOSIT"],
  [/withdrawal|opname|retrait/i, "CASH_WITHDRAWAL"],
  [/interest|rente|intérêt/i, "INTEREST"],
  [/connection fee|custody|operating cost|degiro (annual|jaarlijkse)/i, "FEE"],
];

/** Also of a fund whose name speaks of dividends: "Buy 3 High Dividend Yield@50 EUR". */
function isCashSideOfTrade(description: string): boolean {
  if (/^(buy|sell|koop|verkoop|aankoop|achat|vente) [\d.,]*\d/i.test(description)) return true;
  const trade = /\b(buy|sell|aankoop|verkoop|achat|vente)\b/i.exec(description);
  return trade !== null && /\bshares?\b/i.test(description.slice(trade.index));
}

function kindOf(description: string) {
  const text = singleSpaced(description);
  if (isCashSideOfTrade(text)) return "trade";
  return DESCRIPTIONS.find(([pattern]) => pattern.test(text))?.[1];
}

export function parseDegiroAccountRow(row: Cells<Role>): RowOutcome | null {
  const date = readDegiroDate(row);
  if (!date) return refused(`Date illisible: « ${cellText(row.date) ?? ""} »`);
  const description = cellText(row.description);
  if (!description) return null;
  const { change, currency } = changeOf(row);
  if (change === undefined) return passedOver(i18n.t(`${TEXTS}.lineNoAmount`, { description }));

  const type = kindOf(description);
  if (type === "trade") return null;
  if (type === "withheldTax") return passedOver(i18n.t(`${TEXTS}.withholdingUnlinked`));
  if (!type) return passedOver(i18n.t(`${TEXTS}.unknownAccountLine`, { description }));
  const reference = cellText(row.reference);
  if (type === "DIVIDEND") {
    const isin = cellText(row.isin);
    if (!isin) return passedOver(i18n.t(`${TEXTS}.dividendNoIsin`, { description }));
    const instrumentName = cellText(row.product);
    const security = { ticker: isin, isin, ...(instrumentName && { instrumentName }) };
    // A dividend taken back stays negative.
    const amounts = { amountLocal: change, amountEur: change, fxRate: 1 };
    return {
      key: reference ?? contentKey(date, isin),
      entry: { type, date, ...security, ...amounts, deviseInstrument: currency },
    };
  }
  const amount = Math.abs(change);
  const signed = { CASH_DEPOSIT: amount, CASH_WITHDRAWAL: -amount, INTEREST: change, FEE: -amount };
  return {
    key: reference ?? contentKey(date, type === "FEE" ? change : amount),
    entry: { type, date, amountEur: signed[type] },
  };
}
