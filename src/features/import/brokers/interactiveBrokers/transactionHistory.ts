/*
 * Reads the transaction history, a single table in which trades, payments and taxes stand mixed.
 * The account's currency and the rows of each symbol are gathered first, because a row often lacks
 * the ISIN or currency that another one names. Each row then goes one of three ways: currency
 * exchanges are counted, dividends and withheld taxes are collected in two lists, and the rest is
 * read at once. The lists are handed on together when the loop has seen every row.
 */
import { groupBy } from "../../../../core/format/groupBy";
import { i18n } from "../../../../i18n/i18n";
import { type Collector, passedOver, type RowOutcome, refused } from "../../toolbox/collector";
import { toCents } from "../../toolbox/numbers";
import { cashEntry } from "./cashEntry";
import { addDividends, type DividendRow } from "./dividends";
import { type NamedSecurity, parseIbkrDescription, securityFields } from "./securities";
import { aboutRecord, dayOf, numberIn, rowOf, type StatementRecord } from "./statementRecords";
import { tellForex, tradeOutcome } from "./trades";

/*
 * One table of all that happened: prices in the security's currency, amounts in the account's.
 */

const TEXTS = "brokerImport.ibkr";

export const TRANSACTION_HISTORY = "Transaction History";

/**
 * A dash in a column means the same as an empty one.
 */
const isGiven = (text: string) => text !== "" && text !== "-";
const typeOf = ({ field }: StatementRecord) => field("Transaction Type").toLowerCase();
/**
 * A dividend without a symbol doesn't count as one here and goes through readRow instead.
 */
const isDividend = (record: StatementRecord) =>
  /dividend|^payment in lieu/.test(typeOf(record)) && isGiven(record.field("Symbol"));
const isTax = (record: StatementRecord) => typeOf(record) === "foreign tax withholding";

/** What a share has cost in the account's currency, before costs. */
function tradedValue(record: StatementRecord): { local: number; gross: number } {
  // Unreadable figures become 0, so the value is 0 and no rate is derived from it.
  const [quantity = 0, price = 0] = [numberIn(record, "Quantity"), numberIn(record, "Price")];
  return {
    local: Math.abs(quantity * price),
    gross: Math.abs(numberIn(record, "Gross Amount") ?? 0),
  };
}

/** Where the file doesn't name it, a trade whose amount is its price is in that currency. */
function accountCurrencyOf(
  records: readonly StatementRecord[],
  history: readonly StatementRecord[],
): string {
  // Searched in all sections, since the history itself is only one of them.
  const named = records.find(({ field }) => field("Field Name") === "Base Currency");
  // 10 shares at 20 are worth 200: a gross amount of 200 shows that price and account share a
  // currency, while 184 shows that they don't. Rows without a gross amount prove nothing.
  const own = history.find((record) => {
    const { local, gross } = tradedValue(record);
    return gross > 0 && toCents(local - gross) === 0;
  });
  return named?.field("Field Value") || own?.field("Price Currency") || "EUR";
}

/** A dividend's description names the ISIN and the currency, which its other columns lack. */
function securityOf(
  { field }: StatementRecord,
  ofSymbol: readonly StatementRecord[],
): NamedSecurity {
  const symbol = field("Symbol");
  // Takes "USD" from "USD 0.25 per share".
  const currencyIn = (text: string) => /\b([A-Z]{3}) [\d.]+ per share/i.exec(text)?.[1];
  const description = field("Description");
  const own = parseIbkrDescription(description);
  const priceCurrency = field("Price Currency");
  const currency = isGiven(priceCurrency) ? priceCurrency : currencyIn(description);
  const described = ofSymbol.map((other) => other.field("Description"));
  // Another row of the same symbol may lend its ISIN, but only if it pays in the same currency, as
  // one symbol can stand for two companies.
  const paid = described.find(
    (text) => currencyIn(text) === currency && parseIbkrDescription(text).isin,
  );
  const isin = own.isin || (paid && parseIbkrDescription(paid).isin);
  const trade = ofSymbol.find((other) => isGiven(other.field("Price Currency")));
  // The description serves as a name only where it holds no ISIN; with one it is the text of a
  // payment. The currency comes from the row itself, else from a trade of the same symbol, else it
  // stays empty.
  return {
    symbol,
    isin,
    name: own.isin ? undefined : description,
    currency: currency ?? trade?.field("Price Currency") ?? "",
  };
}

function readRow(
  record: StatementRecord,
  security: NamedSecurity,
  accountCurrency: string,
): RowOutcome {
  const { field, line } = record;
  const date = dayOf(field("Date"));
  const type = typeOf(record);
  const [symbol, description] = [field("Symbol"), field("Description")];
  const amount = numberIn(record, "Net Amount");
  if (!date || amount === undefined) {
    const values = { amount: field("Net Amount"), description };
    return refused(i18n.t(`${TEXTS}.unreadableCash`, values));
  }
  // Whatever isn't a trade is tried as cash first. What cashEntry doesn't know is passed over,
  // with the security attached if the row has a symbol.
  if (type !== "buy" && type !== "sell") {
    const entry = cashEntry(type, { date, amount, currency: accountCurrency });
    if (entry) return { key: `${date}-${line}`, entry };
    const values = { section: field("Transaction Type"), description };
    const about = aboutRecord(record, date, isGiven(symbol) ? securityFields(security) : {});
    return passedOver(i18n.t(`${TEXTS}.skippedSection`, values), about);
  }
  // The type alone gives the direction, so the sign in the file is dropped here and set again for
  // tradeOutcome.
  const quantity = Math.abs(numberIn(record, "Quantity") ?? 0);
  const priceLocal = numberIn(record, "Price");
  if (quantity === 0 || priceLocal === undefined) {
    return refused(i18n.t(`${TEXTS}.unreadableTrade`, { symbol }));
  }
  const { local, gross } = tradedValue(record);
  const isForeign = security.currency !== accountCurrency && local > 0 && gross > 0;
  // Account currency for one unit of the price's: 10 shares at 20 dollars are 200, and a gross
  // amount of 184 euros gives 0.92. The gross amount is used because the net one contains the
  // costs.
  const fxRate = isForeign ? gross / local : 1;
  return tradeOutcome(`${symbol}-${date}-${line}`, date, security, {
    quantity: type === "buy" ? quantity : -quantity,
    priceLocal,
    priceCurrency: security.currency,
    moved: amount,
    costs: numberIn(record, "Commission") ?? 0,
    currency: accountCurrency,
    fxRate,
  });
}

export function parseTransactionHistory(
  records: readonly StatementRecord[],
  collector: Collector,
): void {
  const history = records.filter(({ section }) => section === TRANSACTION_HISTORY);
  const accountCurrency = accountCurrencyOf(records, history);
  // Built from the whole history before the loop, so that a trade can learn its ISIN from a
  // dividend further down.
  const bySymbol = groupBy(history, ({ field }) => field("Symbol"));
  const dividends: DividendRow[] = [];
  const taxes: DividendRow[] = [];
  let forexCount = 0;
  for (const record of history) {
    if (/^forex/.test(typeOf(record))) {
      forexCount += 1;
      continue;
    }
    const security = securityOf(record, bySymbol.get(record.field("Symbol")) ?? []);
    const date = dayOf(record.field("Date"));
    const amount = numberIn(record, "Net Amount");
    // A dividend or tax without a readable day or amount goes to readRow too, which refuses it by
    // the same test.
    if ((!isDividend(record) && !isTax(record)) || !date || amount === undefined) {
      collector.add(rowOf(record), readRow(record, security, accountCurrency));
      continue;
    }
    const key = `${security.isin || security.symbol}-${date}-${record.line}`;
    const description = record.field("Description");
    // Net amounts are in the account's currency, so this is not the currency of the security,
    // which travels separately.
    const told = { row: rowOf(record), key, date, description, amount, currency: accountCurrency };
    (isTax(record) ? taxes : dividends).push({ ...told, security });
  }
  // Has to wait for the end of the loop, as a tax may stand before or after its dividend.
  addDividends(dividends, taxes, collector);
  tellForex(forexCount, collector);
}
