/*
 * Reads tables whose columns vary from file to file, by finding each header row and looking fields
 * up by name. readFlexRecords makes the records, and parseFlexQuery sends each to readTrade or
 * readPayment by its section. Trades and plain cash reach the collector at once, whereas dividends
 * and their taxes are gathered until the last record, since a tax can only be matched once all
 * dividends are known. Rows of trades without an ISIN are merely counted and told as forex.
 */
import { i18n } from "../../../../i18n/i18n";
import { type Collector, passedOver, type RowOutcome, refused } from "../../toolbox/collector";
import { readInstant } from "../../toolbox/dates";
import { notedCurrency } from "../../toolbox/trades";
import { cashEntry } from "./cashEntry";
import { addDividends, type DividendRow } from "./dividends";
import { type NamedSecurity, parseIbkrDescription, securityFields } from "./securities";
import { aboutRecord, numberIn, rowOf, type StatementRecord } from "./statementRecords";
import { tellForex, tradeOutcome } from "./trades";

/*
 * Plain tables of the columns that the customer has chosen: trades, payments or both, one below the other.
 */

const TEXTS = "brokerImport.ibkr";

/**
 * The least that a table needs to be recognised. Order is free and further columns may stand
 * between, such as IBCommission, which readTrade uses if it is there.
 */
const TRADES = ["Buy/Sell", "TradeDate", "ISIN", "Quantity", "TradePrice", "CurrencyPrimary"];
const PAYMENTS = ["Type", "SettleDate", "Description", "Amount", "CurrencyPrimary"];

export function isFlexHeader(fields: readonly string[]): boolean {
  const columns = fields.map((field) => field.trim());
  return [TRADES, PAYMENTS].some((names) => names.every((name) => columns.includes(name)));
}

export function readFlexRecords(matrix: readonly string[][]): StatementRecord[] {
  // The header in force, kept from row to row until another replaces it. Rows above the first
  // header are dropped.
  let columns: readonly string[] | undefined;
  return matrix.flatMap((cells, index) => {
    const fields = cells.map((cell) => cell.trim());
    if (isFlexHeader(fields)) {
      columns = fields;
      return [];
    }
    // The lookup below runs long after this loop, so it must hold on to its own header. Reading
    // the shared variable instead would look up the trades by the columns of the payments that
    // follow them.
    const names = columns;
    if (!names || fields.every((text) => text === "")) return [];
    // A column that the table lacks gives index -1 and so an empty text, the same as an empty
    // cell.
    const field = (name: string) => fields[names.indexOf(name)] ?? "";
    const section = names.includes("Buy/Sell") ? "trades" : "payments";
    return [{ section, line: index + 1, columns: names, field }];
  });
}

/** "20260522", or with its time "20260522;101500". */
function dateOf(text: string): string | undefined {
  // "20260522;101500" keeps its time, while "20260522" gives the day alone. Other notations go to
  // readInstant and are cut to the day.
  const compact = /^(\d{4})(\d{2})(\d{2})(?:;(\d{2})(\d{2})(\d{2}))?$/.exec(text);
  if (!compact) return readInstant(text)?.slice(0, 10);
  const [, year, month, day, hours, minutes, seconds] = compact;
  const instant = readInstant(`${year}-${month}-${day}`, hours && `${hours}:${minutes}:${seconds}`);
  return hours ? instant : instant?.slice(0, 10);
}

/**
 * The columns come first, and the description fills in what they leave empty, as in payments
 * without a Symbol column.
 */
function securityOf({ field }: StatementRecord, name?: string): NamedSecurity {
  const described = parseIbkrDescription(field("Description"));
  return {
    symbol: field("Symbol") || described.symbol,
    isin: field("ISIN") || described.isin,
    name,
    currency: field("CurrencyPrimary"),
  };
}

function readTrade(record: StatementRecord): RowOutcome[] {
  const { field, line } = record;
  const security = securityOf(record, field("Description") || undefined);
  const { isin = "", symbol, currency } = security;
  const date = dateOf(field("DateTime")) ?? dateOf(field("TradeDate"));
  const quantity = numberIn(record, "Quantity");
  const priceLocal = numberIn(record, "TradePrice");
  // A quantity of zero is refused like a missing one, but a price of zero is accepted.
  if (!date || !quantity || priceLocal === undefined) {
    return [refused(i18n.t(`${TEXTS}.unreadableTrade`, { symbol: symbol || isin }))];
  }
  const kind = field("Buy/Sell").toUpperCase();
  if (kind !== "BUY" && kind !== "SELL") {
    const values = { section: field("Buy/Sell"), description: symbol || isin };
    const about = aboutRecord(record, date, securityFields(security));
    return [passedOver(i18n.t(`${TEXTS}.skippedSection`, values), about)];
  }
  const commission = numberIn(record, "IBCommission") ?? 0;
  const feeCurrency = field("IBCommissionCurrency") || currency;
  // A commission in another currency can't be summed with the trade's amount, so it becomes a FEE
  // entry of its own under the same key.
  const isApart = feeCurrency !== currency && commission !== 0;
  const costs = isApart ? 0 : commission;
  // The sign comes from Buy/Sell alone. A purchase of 1000 with a commission of -2 moves -1002; a
  // sale told as -480 moves 480 - 2 = 478.
  const value = Math.abs(numberIn(record, "TradeMoney") ?? quantity * priceLocal);
  const key = `${isin}-${date.slice(0, 10)}-${line}`;
  const trade = tradeOutcome(key, date, security, {
    quantity: kind === "BUY" ? Math.abs(quantity) : -Math.abs(quantity),
    priceLocal,
    priceCurrency: currency,
    moved: (kind === "BUY" ? -value : value) + costs,
    costs,
    currency,
  });
  if (!isApart) return [trade];
  const fee = { type: "FEE", date, amountEur: commission, ...notedCurrency(feeCurrency) } as const;
  return [trade, { key, entry: fee }];
}

function readPayment(record: StatementRecord): RowOutcome | { tax?: boolean; row: DividendRow } {
  const { field, line } = record;
  // map also hands over an index, which the lookup ignores; a second parameter on it would break
  // this.
  const [type, description, currency] = ["Type", "Description", "CurrencyPrimary"].map(field);
  const date = dateOf(field("SettleDate"))?.slice(0, 10);
  const amount = numberIn(record, "Amount");
  if (!date || amount === undefined || !type || !currency) {
    const values = { amount: field("Amount"), description };
    return refused(i18n.t(`${TEXTS}.unreadableCash`, values));
  }
  const security = securityOf(record);
  const key = `${security.isin || security.symbol}-${date}-${line}`;
  const isTax = /^withholding tax$/i.test(type);
  // These aren't entries yet: the caller knows them by their "row" and sorts them by "tax".
  if (isTax || /^(dividends|payment in lieu of dividends)$/i.test(type)) {
    const told = { row: rowOf(record), key, date, description: description ?? "", amount };
    return { tax: isTax, row: { ...told, currency, security } };
  }
  const entry = cashEntry(type, { date, amount, currency });
  if (entry) return { key: `${date}-${line}`, entry };
  const about = aboutRecord(record, date, security.isin ? securityFields(security) : {});
  return passedOver(i18n.t(`${TEXTS}.skippedSection`, { section: type, description }), about);
}

export function parseFlexQuery(records: readonly StatementRecord[], collector: Collector): void {
  const dividends: DividendRow[] = [];
  const taxes: DividendRow[] = [];
  let forexCount = 0;
  for (const record of records) {
    if (record.section === "payments") {
      const read = readPayment(record);
      if ("row" in read) (read.tax ? taxes : dividends).push(read.row);
      else collector.add(rowOf(record), read);
    } else if (record.field("ISIN") === "") {
      forexCount += 1;
    } else {
      for (const outcome of readTrade(record)) collector.add(rowOf(record), outcome);
    }
  }
  // Must follow the loop, as a tax may stand above its dividend.
  addDividends(dividends, taxes, collector);
  tellForex(forexCount, collector);
}
