import { i18n } from "../../../i18n/i18n";
import type { ImportSheet } from "../records";
import { type Cells, cellText, createRowReader, filledRows, hasColumns } from "../toolbox/cells";
import {
  type Collector,
  type DraftEntry,
  passedOver,
  type RowOutcome,
  refused,
} from "../toolbox/collector";
import { readInstant } from "../toolbox/dates";
import { readPointNumber } from "../toolbox/numbers";
import { notedCurrency } from "../toolbox/trades";
import { entryOfShares, findExchanges, type Operation, securityOf } from "./tradeRepublicShares";

const TEXTS = "brokerImport.tradeRepublic";

const COLUMNS = {
  datetime: ["datetime"],
  day: ["date"],
  category: ["category"],
  type: ["type"],
  assetClass: ["asset_class"],
  name: ["name"],
  symbol: ["symbol"],
  shares: ["shares"],
  price: ["price"],
  amount: ["amount"],
  fee: ["fee"],
  tax: ["tax"],
  currency: ["currency"],
  transactionId: ["transaction_id"],
} as const;

/** The export of the broker's own app: its columns have English names in every language. */
export const isTradeRepublicAppHeader = (columns: readonly string[]) =>
  hasColumns(columns, ["datetime", "account_type", "category", "type", "shares", "transaction_id"]);

const DIVIDENDS = ["DIVIDEND", "DISTRIBUTION"];

const TWO_DAYS_MS = 2 * 86_400_000;

/**
 * The clock is in UTC, the day the customer's own: a dividend of New Year's night is one of the new year.
 * But a dividend that is booked again may have the day of its first payment, long ago.
 */
function dateOf({ datetime, day }: Pick<Cells<keyof typeof COLUMNS>, "datetime" | "day">) {
  const [instant, told] = [readInstant(datetime), readInstant(day)];
  if (!instant || !told || instant.slice(0, 10) === told.slice(0, 10)) {
    return instant ?? told;
  }
  const isLongAgo = Math.abs(Date.parse(instant) - Date.parse(told)) > TWO_DAYS_MS;
  if (isLongAgo) return instant;
  return instant < told ? told : `${told.slice(0, 10)}T23:59:59.999Z`;
}

function readOperation(row: Cells<keyof typeof COLUMNS>, index: number): Operation | RowOutcome {
  const date = dateOf(row);
  if (!date)
    return refused(
      i18n.t("brokerImport.row.dateUnreadable", { date: cellText(row.datetime ?? row.day) ?? "" }),
    );
  const number = (name: "shares" | "amount" | "fee" | "tax") => readPointNumber(row[name]) ?? 0;
  const [amount, tax] = [number("amount"), number("tax")];
  const hasAmount = readPointNumber(row.amount) !== undefined;
  const costs = number("fee") + tax;
  const type = cellText(row.type)?.toUpperCase() ?? "";
  const reference = cellText(row.transactionId);
  return {
    row: index,
    category: cellText(row.category)?.toUpperCase() ?? "",
    type,
    date,
    reference,
    key: reference ?? `${date}-${index + 2}`,
    name: cellText(row.name),
    symbol: cellText(row.symbol),
    isCrypto: /crypto/i.test(cellText(row.assetClass) ?? ""),
    shares: number("shares"),
    price: readPointNumber(row.price),
    amount,
    hasAmount,
    costs,
    tax,
    cash: amount + costs,
    currency: cellText(row.currency)?.toUpperCase() ?? "EUR",
  };
}

/** Given by the broker: neither the user's own money nor a return on it. */
const BROKERS_GIFTS = ["BENEFITS_SAVEBACK", "STOCKPERK", "BONUS", "REFERRAL", "PEA_MARKETING"];
const GERMAN_TAXES = ["TAX_OPTIMIZATION", "EARNINGS", "PRE_DETERMINED_TAX_BASE", "SEC_ACCOUNT"];
const MATURITIES = ["FINAL_MATURITY", "TILG"];
/** For shares that left in a row of their own, or for a fraction of one. */
const PROCEEDS = [...MATURITIES, "LIQUIDATION_PROCEEDS", "EXCHANGE"];
/** The shares come later. */
const PREPAYMENTS = ["IPO_SUBSCRIPTION", "PRIVATE_MARKET_BUY"];
/** Money paid in or out, between the broker's accounts too, spending by card, and presents of others. */
const TRANSFER =
  /^(CUSTOMER_(IN|OUT)|TRANSFER_|CARD_TRANSACTION|MANUAL|COMPENSATION$|GENERAL_INBOUND$|PAYMENT$|GIFT$)/;

/** Nothing where the row isn't known. */
function entryOfMoney(operation: Operation): DraftEntry | undefined {
  const { type, date, symbol, cash, amount, costs, tax, currency } = operation;
  const money = { date, amountEur: cash, ...notedCurrency(currency) };
  if (DIVIDENDS.includes(type) && symbol) {
    return {
      type: "DIVIDEND",
      ...securityOf(operation),
      ...money,
      amountLocal: amount,
      deviseInstrument: currency,
      fxRate: 1,
      ...(tax !== 0 && { withholdingTaxEur: -tax, untoldTax: "kind" }),
    };
  }
  if (type === "INTEREST_PAYMENT") return { type: "INTEREST", ...money };
  if (type === "CARD_ORDERING_FEE") return { type: "FEE", ...money };
  if (TRANSFER.test(type)) {
    return { type: cash > 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL", ...money };
  }
  // Paid for new shares that rights have brought: what these had cost isn't told.
  if (type === "EXCHANGE" && cash < 0) return undefined;
  if (PROCEEDS.includes(type) && symbol) {
    return { type: "MERGER", quantity: 0, ...securityOf(operation), ...money };
  }
  const correction = {
    type: "CORRECTION" as const,
    ...money,
    reason: "other" as const,
    ...(symbol && securityOf(operation)),
  };
  if (PREPAYMENTS.includes(type)) return { ...correction, ...(costs !== 0 && { feeEur: -costs }) };
  if (type === "DIVIDEND_EQUIVALENT_PAYMENT" && symbol) {
    return { ...correction, isCapitalPaidBack: true };
  }
  const others = [...BROKERS_GIFTS, ...GERMAN_TAXES, ...MATURITIES];
  return others.includes(type) ? correction : undefined;
}

/** A bond that is paid back leaves in one row and brings its money in another of that day: it is one sale. */
function joinRedemptions(operations: readonly Operation[]): Operation[] {
  const joined = new Map<Operation, Operation | undefined>();
  for (const redemption of operations.filter(({ type }) => type === "REDEMPTION")) {
    const payment = operations.find(
      (other) =>
        MATURITIES.includes(other.type) &&
        other.symbol === redemption.symbol &&
        !joined.has(other) &&
        other.date.slice(0, 10) === redemption.date.slice(0, 10),
    );
    if (!payment) continue;
    joined.set(redemption, undefined);
    const { shares } = redemption;
    joined.set(payment, { ...payment, category: "", type: "SELL", shares, price: undefined });
  }
  return operations.flatMap((one) => (joined.has(one) ? (joined.get(one) ?? []) : one));
}

/** Of a dividend the file says for how many shares it was. */
const isOfMoney = ({ category, type, shares, symbol }: Operation) =>
  shares === 0 || !symbol || (category === "CASH" && type !== "PRIVATE_MARKET_BUY");

/** The same shares once out and once in, or a notice. */
const isNothing = (operation: Operation) =>
  operation.type === "MIGRATION" || (isOfMoney(operation) && operation.cash === 0);

/** Its shares may come later, in a purchase without an amount. */
const isFundWithoutShares = (operation: Operation, all: readonly Operation[]) =>
  operation.type === "PRIVATE_MARKET_BUY" &&
  operation.shares === 0 &&
  !all.some((one) => one.type === "BUY" && !one.hasAmount && one.symbol === operation.symbol);

export function collectTradeRepublicApp(sheet: ImportSheet, collector: Collector): void {
  const read = createRowReader(sheet, COLUMNS);
  const all: Operation[] = [];
  for (const [index, cells] of filledRows(sheet)) {
    const operation = readOperation(read(cells), index);
    if ("row" in operation) all.push(operation);
    else collector.add(index, operation);
  }
  const operations = joinRedemptions(all);
  const exchanges = findExchanges(operations);
  for (const operation of operations) {
    const { row, key, reference, type, symbol, name, date } = operation;
    if (isNothing(operation)) continue;
    const told = isOfMoney(operation)
      ? entryOfMoney(operation)
      : entryOfShares(operation, exchanges);
    if (!told) {
      const about = { date, key, ...(symbol && securityOf(operation)) };
      const reason = type === "SELL" ? "saleWithoutAmount" : "unknownType";
      collector.add(row, passedOver(i18n.t(`${TEXTS}.${reason}`, { type, name }), about));
      continue;
    }
    const warnings = isFundWithoutShares(operation, operations)
      ? [i18n.t(`${TEXTS}.privateFund`, { name: operation.name })]
      : [];
    const referred = reference && { brokerReference: reference, isReferenceItsOwn: true };
    collector.add(row, { key, entry: { ...told, ...referred }, warnings });
  }
}
