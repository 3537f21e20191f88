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
import { notedCurrency, tradeEntry } from "../toolbox/trades";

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

interface Operation {
  row: number;
  type: string;
  date: string;
  reference: string | undefined;
  key: string;
  name: string | undefined;
  symbol: string | undefined;
  isCrypto: boolean;
  shares: number;
  price: number | undefined;
  amount: number;
  /** Negative when they were charged, positive when given back. */
  costs: number;
  tax: number;
  /** What the account paid or received. */
  cash: number;
  currency: string;
}

/** The clock is in UTC, the day the customer's own: a dividend of New Year's night is one of the new year. */
function dateOf({ datetime, day }: Pick<Cells<keyof typeof COLUMNS>, "datetime" | "day">) {
  const [instant, told] = [readInstant(datetime), readInstant(day)];
  if (!instant || !told || instant.slice(0, 10) === told.slice(0, 10)) return instant ?? told;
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
  const costs = number("fee") + tax;
  const type = cellText(row.type)?.toUpperCase() ?? "";
  const reference = cellText(row.transactionId);
  return {
    row: index,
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
    costs,
    tax,
    cash: amount + costs,
    currency: cellText(row.currency)?.toUpperCase() ?? "EUR",
  };
}

/** Given by the broker: neither the user's own money nor a return on it. */
const GIFTS = ["BENEFITS_SAVEBACK", "STOCKPERK", "BONUS", "REFERRAL", "PEA_MARKETING"];
const MATURITIES = ["FINAL_MATURITY", "TILG"];
/** Money paid in or out, between the broker's accounts too, and spending by card. */
const TRANSFER = /^(CUSTOMER_(IN|OUT)|TRANSFER_|CARD_TRANSACTION)/;

function securityOf({ symbol = "", name, isCrypto }: Operation) {
  return {
    ticker: isCrypto ? `${symbol}-USD` : symbol,
    ...(!isCrypto && symbol && { isin: symbol }),
    ...(name && { instrumentName: name }),
  };
}

function trade(operation: Operation, type: "BUY" | "SELL"): DraftEntry {
  const { date, shares, price, amount, costs, cash, currency } = operation;
  const quantity = Math.abs(shares);
  return {
    ...tradeEntry({
      type,
      date,
      ...securityOf(operation),
      quantity,
      priceLocal: price ?? Math.abs(amount) / quantity,
      deviseInstrument: currency,
      amount: cash,
      amountIs: "withCosts",
      amountsIn: currency,
    }),
    ...(costs !== 0 && { feeEur: -costs }),
  };
}

/** From another broker, who knows what they have cost. */
function arrival(operation: Operation): DraftEntry {
  const { date, shares: quantity, currency: deviseInstrument } = operation;
  const none = { priceLocal: 0, fxRate: 1, amountEur: 0, isCostUnknown: true, isReceived: true };
  return { type: "BUY", date, ...securityOf(operation), quantity, deviseInstrument, ...none };
}

/** Shares that came or went without money. */
function sharesAlone(operation: Operation): DraftEntry {
  const { date, shares } = operation;
  const security = securityOf(operation);
  return { type: "CORRECTION", date, ...security, quantity: shares, amountEur: 0, reason: "other" };
}

/** The file may begin later than the holding: only the journal knows how many there were before. */
function split(operation: Operation): DraftEntry {
  const { date, shares: addedShares } = operation;
  const type = addedShares > 0 ? "SPLIT" : "REVERSE_SPLIT";
  return { type, date, ...securityOf(operation), addedShares };
}

function entryOf(operation: Operation): DraftEntry | null | undefined {
  const { type, date, symbol, shares, cash, amount, tax, currency } = operation;
  const isOfShares = symbol !== undefined && shares !== 0;
  const money = { date, amountEur: cash, ...notedCurrency(currency) };
  if (type === "MIGRATION") return null; // the same shares once out and once in
  if (type === "SPLIT" && isOfShares) return split(operation);
  if (type === "FREE_RECEIPT" && isOfShares) {
    return cash === 0 ? arrival(operation) : trade(operation, "BUY");
  }
  if (["BUY", "SELL", "PRIVATE_MARKET_BUY"].includes(type) && isOfShares) {
    return trade(operation, type === "SELL" ? "SELL" : "BUY");
  }
  if (cash === 0) return shares === 0 ? null : undefined;
  if (DIVIDENDS.includes(type) && symbol) {
    return {
      type: "DIVIDEND",
      ...securityOf(operation),
      ...money,
      amountLocal: amount,
      deviseInstrument: currency,
      fxRate: 1,
      ...(tax !== 0 && { withholdingTaxEur: -tax }),
    };
  }
  if (type === "INTEREST_PAYMENT") return { type: "INTEREST", ...money };
  if (type === "CARD_ORDERING_FEE") return { type: "FEE", ...money };
  if (TRANSFER.test(type)) {
    return { type: cash > 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL", ...money };
  }
  const others = [...GIFTS, ...MATURITIES, "TAX_OPTIMIZATION", "PRIVATE_MARKET_BUY"];
  if (!others.includes(type)) return undefined;
  const about = symbol && securityOf(operation);
  return { type: "CORRECTION", ...money, reason: "other", ...about };
}

const MONTH_MS = 31 * 86_400_000;

/** A bond that is paid back leaves in one row and brings its money in another: it is one sale. */
function joinRedemptions(operations: readonly Operation[]): Operation[] {
  const joined = new Map<Operation, Operation | undefined>();
  for (const redemption of operations.filter(({ type }) => type === "REDEMPTION")) {
    const payment = operations.find(
      (other) =>
        MATURITIES.includes(other.type) &&
        other.symbol === redemption.symbol &&
        !joined.has(other) &&
        Math.abs(Date.parse(other.date) - Date.parse(redemption.date)) < MONTH_MS,
    );
    if (!payment) continue;
    joined.set(redemption, undefined);
    joined.set(payment, { ...payment, type: "SELL", shares: redemption.shares, price: undefined });
  }
  return operations.flatMap((one) => (joined.has(one) ? (joined.get(one) ?? []) : one));
}

export function collectTradeRepublicApp(sheet: ImportSheet, collector: Collector): void {
  const read = createRowReader(sheet, COLUMNS);
  const operations: Operation[] = [];
  for (const [index, cells] of filledRows(sheet)) {
    const operation = readOperation(read(cells), index);
    if ("row" in operation) operations.push(operation);
    else collector.add(index, operation);
  }
  for (const operation of joinRedemptions(operations)) {
    const { row, key, reference, type, shares } = operation;
    const told = type === "REDEMPTION" ? sharesAlone(operation) : entryOf(operation);
    const isUnitless = type === "PRIVATE_MARKET_BUY" && shares === 0;
    const warnings = isUnitless ? [i18n.t(`${TEXTS}.privateFund`, { name: operation.name })] : [];
    // The generic importer read these rows once, and took the amount for what had moved.
    const formerAmounts = [operation.amount];
    if (told) {
      const entry = { ...told, formerAmounts, ...(reference && { brokerReference: reference }) };
      collector.add(row, { key, entry, warnings });
    } else if (told === undefined) {
      collector.add(row, passedOver(i18n.t(`${TEXTS}.unknownType`, { type })));
    }
  }
}
