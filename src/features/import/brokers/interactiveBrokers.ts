/*
 * Reads the CSV activity statement of Interactive Brokers, in which many sections with columns of
 * their own follow one another in a single file. readRecords turns the lines into records that
 * look up their fields by column name, and parseIbkrStatement hands them section by section to
 * addCash, addTrades and addDividends. These share one collector for entries and messages, and one
 * set of currencies that ends up in the result. Securities are looked up in a finder built
 * beforehand from the instrument list and the dividends, as a trade row gives only a symbol and a
 * currency.
 */
import type { DividendEntry } from "../../../core/journal/records";
import { CURRENCY_CODES } from "../../../core/reference/currencies";
import { EXCHANGES } from "../../../core/reference/exchangeTable";
import { isIsin } from "../../../core/reference/tickerKinds";
import { i18n } from "../../../i18n/i18n";
import type { BrokerImporter } from "../records";
import {
  type Collector,
  createCollector,
  passedOver,
  refused,
  withoutOperation,
} from "../toolbox/collector";
import { readDay } from "../toolbox/dates";
import { readCurrency, readPointNumber } from "../toolbox/numbers";
import { foreignCurrencies, isinNotice, tickerOfSecurity } from "../toolbox/securities";
import { notedCurrency, tradeEntry } from "../toolbox/trades";

const TEXTS = "brokerImport.ibkr";

const IBKR_CURRENCIES = CURRENCY_CODES;
/**
 * Compared in lower case and as part of the category, so a longer name that contains one of these
 * is accepted too.
 */
const IBKR_ASSET_CATEGORIES = ["stocks", "etfs", "funds", "investment funds"];

/** They move shares or money, and are the user's to enter. */
const MOVING_SECTIONS = ["Corporate Actions", "Transfers", "Transaction Fees", "Sales Tax Details"];

/** One line of a section, under the column names that the section has declared. */
interface StatementRecord {
  section: string;
  /** Its line in the file, from 1. */
  line: number;
  /**
   * The names in force when the line was read; a later header of the same section doesn't change
   * them.
   */
  columns: readonly string[];
  /**
   * Trimmed text, or "" when the section has no such column or the line is too short.
   */
  field: (name: string) => string;
}

/**
 * Drops a time that follows a comma: "2026-01-05, 10:15:00" is read as 2026-01-05. Text in another
 * form gives undefined, and the callers then book nothing for the row.
 */
const day = (text: string) => {
  const [date = ""] = text.split(",");
  return /^\d{4}-\d{2}-\d{2}$/.test(date.trim()) ? readDay(date) : undefined;
};
/**
 * A code that isn't in the list is kept as written, and only an empty one becomes euros.
 */
const instrumentCurrency = (code: string) => readCurrency(code, IBKR_CURRENCIES) ?? (code || "EUR");

/** Each section of a statement names its own columns before its data. */
function readRecords(matrix: readonly string[][]): StatementRecord[] {
  const headers = new Map<string, string[]>();
  return matrix.flatMap((fields, index) => {
    const [section = "", kind = "", ...values] = fields.map((field) => field.trim());
    if (fields.length < 3) return [];
    // A section may declare its columns again, and the data below then follows the new ones. This
    // must happen before the lookup in the next line.
    if (kind === "Header") headers.set(section, values);
    const columns = headers.get(section);
    // Header lines end here, as do other kinds of line and data whose section has declared no
    // columns.
    if (kind !== "Data" || !columns) return [];
    // An unknown name has the index -1, which finds nothing in the array and so gives "".
    const field = (name: string) => values[columns.indexOf(name)] ?? "";
    return [{ section, line: index + 1, columns, field }];
  });
}

/**
 * "ABC(US0000000001) Cash Dividend" gives the symbol "ABC" and the ISIN in brackets. The ISIN is
 * recognised by its form alone: two letters, nine letters or digits, one digit. What isn't found
 * comes back as "", which callers test for.
 */
export function parseIbkrDescription(text: string): { symbol: string; isin: string } {
  const opening = text.indexOf("(");
  const isin = /\(([A-Z]{2}[A-Z0-9]{9}[0-9])\)/.exec(text)?.[1] ?? "";
  return { symbol: opening > 0 ? text.slice(0, opening).trim() : "", isin };
}

/** A security as the statement describes it. */
interface Instrument {
  /**
   * The statement may list several symbols for one security, separated by commas.
   */
  symbols: readonly string[];
  isin: string | undefined;
  /**
   * Missing for a security known only from a dividend; callers then show the symbol.
   */
  name?: string;
}

type FindInstrument = (symbol: string, currency: string, isin?: string) => Instrument | undefined;

/**
 * The country is the first two letters of the ISIN, and the first exchange of that country gives
 * the currency. Undefined means that no exchange in the table is in that country.
 */
const currencyOfSeat = (isin = "") =>
  EXCHANGES.find(({ shown }) => shown.countryCode === isin.slice(0, 2))?.currency;

/** One symbol may be two companies: "AI" is Air Liquide in euros and C3.ai in dollars. */
function createInstrumentFinder(
  described: readonly StatementRecord[],
  dividends: readonly StatementRecord[],
): FindInstrument {
  const instruments: Instrument[] = described.map(({ field }) => ({
    symbols: field("Symbol")
      .split(",")
      .map((symbol) => symbol.trim()),
    isin: isIsin(field("Security ID")) ? field("Security ID") : undefined,
    name: field("Description"),
  }));
  // Dividends name the ISIN in their text, so a security that the instrument list lacks still gets
  // one, for its trades as well.
  for (const { field } of dividends) {
    const { symbol, isin } = parseIbkrDescription(field("Description"));
    const isKnown = instruments.some((known) => known.isin === isin);
    if (isin && !isKnown) instruments.push({ symbols: [symbol], isin });
  }
  return (symbol, currency, isin) => {
    // An ISIN settles the matter. The symbol is tried only without one, or when no instrument has
    // it.
    const named = isin && instruments.find((known) => known.isin === isin);
    if (named) return named;
    const alike = instruments.filter(({ symbols }) => symbol && symbols.includes(symbol));
    // Among securities with the same symbol, the one whose country uses the wanted currency comes
    // first, then one whose country has no known exchange, then the last listed. "AI" in EUR thus
    // finds the French ISIN and not the American one. In a tie the later line wins.
    const seatedWhere = (isWanted: (seat: string | undefined) => boolean) =>
      alike.findLast((known) => isWanted(currencyOfSeat(known.isin)));
    // A fund of Luxembourg is quoted anywhere.
    return (
      seatedWhere((seat) => seat === currency) ??
      seatedWhere((seat) => seat === undefined) ??
      alike.at(-1)
    );
  };
}

/**
 * A dividend waits here until the withholding tax, which stands in a section of its own, has been
 * taken off.
 */
interface HeldDividend {
  record: StatementRecord;
  symbol: string;
  isin: string;
  key: string;
  entry: Omit<DividendEntry, "id" | "accountId" | "source">;
}

/** The row of a message counts from the line below the header. */
const rowOf = ({ line }: StatementRecord) => line - 2;

function parseIbkrStatement(matrix: readonly string[][], collector: Collector) {
  const records = readRecords(matrix);
  const inSection = (name: string) => records.filter(({ section }) => section === name);
  // The total lines of the cash sections have a word in the place of the currency.
  const booked = (name: string) =>
    inSection(name).filter(({ field }) => /^[A-Z]{3}$/.test(field("Currency")));
  // Filled through noteCurrency while the sections are read, so it is complete only after the last
  // of them.
  const currencies = new Set<string>();
  const noteCurrency = (code: string) => currencies.add(code);

  // Must be ready before trades and dividends are read, because both ask it for ISIN and name.
  const findInstrument = createInstrumentFinder(
    inSection("Financial Instrument Information"),
    booked("Dividends"),
  );

  addCash(booked, collector, noteCurrency);
  // Each such row gets a message of its own, so that the user knows which one to enter by hand.
  for (const record of MOVING_SECTIONS.flatMap(booked)) {
    const values = { section: record.section, description: record.field("Description") };
    collector.add(rowOf(record), passedOver(i18n.t(`${TEXTS}.skippedSection`, values)));
  }
  const forexCount = addTrades(inSection("Trades"), findInstrument, collector, noteCurrency);
  addDividends(booked, findInstrument, collector, noteCurrency);
  // Currency exchanges share a single message with their number, placed on row 0.
  if (forexCount > 0) {
    collector.add(0, withoutOperation(i18n.t(`${TEXTS}.skippedForex`, { count: forexCount })));
  }
  const accounts = inSection("Account Information")
    .filter(({ field }) => field("Field Name") === "Account" && field("Field Value"))
    .map(({ field }) => field("Field Value"));
  // Counts the data lines of all sections, including those that gave neither an entry nor a
  // message.
  return {
    totalRows: records.length,
    currencies,
    accountIdCandidates: [...new Set(accounts)],
  };
}

type Booked = (section: string) => StatementRecord[];

function addCash(booked: Booked, collector: Collector, noteCurrency: (code: string) => unknown) {
  // Takes a function for the type because the sign of a deposit or withdrawal is known only once
  // the amount has been read.
  const add = (
    { line, field, ...record }: StatementRecord,
    date: string | undefined,
    typeOf: (amount: number) => "CASH_DEPOSIT" | "CASH_WITHDRAWAL" | "INTEREST" | "FEE",
  ) => {
    const amountEur = readPointNumber(field("Amount"));
    if (!date || amountEur === undefined) {
      const values = { amount: field("Amount"), description: field("Description") };
      const text = i18n.t(`${TEXTS}.unreadableCash`, values);
      collector.add(rowOf({ line, field, ...record }), refused(text));
      return;
    }
    noteCurrency(field("Currency"));
    const type = typeOf(amountEur);
    // The amount keeps its sign, so interest paid stays negative under INTEREST. It is in the
    // currency of the row, which notedCurrency records beside it.
    const entry = { type, date, amountEur, ...notedCurrency(field("Currency")) };
    collector.add(rowOf({ line, field, ...record }), { key: `${date}-${line}`, entry });
  };
  for (const record of booked("Deposits & Withdrawals")) {
    // The settlement date is preferred where the section has that column.
    const column = record.columns.includes("Settle Date") ? "Settle Date" : "Date";
    // An amount of 0 counts as a deposit.
    add(record, day(record.field(column)), (amount) =>
      amount >= 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL",
    );
  }
  for (const record of booked("Interest")) add(record, day(record.field("Date")), () => "INTEREST");
  for (const record of booked("Fees")) add(record, day(record.field("Date")), () => "FEE");
}

/** Answers with the number of currency exchanges, which move no security. */
function addTrades(
  records: readonly StatementRecord[],
  findInstrument: FindInstrument,
  collector: Collector,
  noteCurrency: (code: string) => unknown,
): number {
  let forexCount = 0;
  // This filter also does work on the way: it counts the currency exchanges and reports the
  // categories it can't take. It must therefore run exactly once over the records.
  const trades = records.filter((record) => {
    const { field } = record;
    // Other lines, such as subtotals, are left out without a message, since they only repeat what
    // the orders and trades say.
    if (!["Order", "Trade"].includes(field("DataDiscriminator"))) return false;
    const category = field("Asset Category");
    if (/forex/i.test(category)) {
      forexCount += 1;
      return false;
    }
    if (IBKR_ASSET_CATEGORIES.some((known) => category.toLowerCase().includes(known))) return true;
    const symbol = field("Symbol");
    const text = i18n.t(`${TEXTS}.skippedAssetCategory`, { category, symbol });
    collector.add(rowOf(record), passedOver(text));
    return false;
  });
  // The same execution may be listed as an order and as its parts.
  const orders = trades.filter(({ field }) => field("DataDiscriminator") === "Order");
  // As soon as one order exists, only orders are booked. An order of 100 shares listed with parts
  // of 60 and 40 would otherwise count as 200.
  for (const record of orders.length > 0 ? orders : trades) {
    const { field, line } = record;
    const symbol = field("Symbol");
    const date = day(field("Date/Time"));
    const quantity = readPointNumber(field("Quantity"));
    const priceLocal = readPointNumber(field("T. Price"));
    // A quantity of 0 is refused like an unreadable one, as it could be neither purchase nor sale.
    // A price of 0 is accepted.
    if (!date || !quantity || priceLocal === undefined) {
      const text = i18n.t(`${TEXTS}.unreadableTrade`, { symbol: symbol || "?" });
      collector.add(rowOf(record), refused(text));
      continue;
    }
    const commission = readPointNumber(field("Comm/Fee")) ?? 0;
    // Money paid is negative and money received positive. If the column is empty, 10 shares bought
    // at 5 give -50.
    const proceeds = readPointNumber(field("Proceeds")) ?? -quantity * priceLocal;
    const currency = field("Currency");
    const instrument = findInstrument(symbol, currency);
    const isin = instrument?.isin;
    const name = instrument?.name || symbol;
    noteCurrency(currency);
    // The line in the key keeps two trades of one share on one day apart. The sign of the quantity
    // has become the type, so the entry holds the bare number. Proceeds of -50 and a commission of
    // -1 make an amount of -51, costs included.
    collector.add(rowOf(record), {
      key: `${symbol}-${date}-${line}`,
      entry: tradeEntry({
        type: quantity > 0 ? "BUY" : "SELL",
        date,
        ticker: tickerOfSecurity({ symbol: symbol || undefined, isin, currency }) ?? "",
        ...(name && { instrumentName: name }),
        ...(isin && { isin }),
        quantity: Math.abs(quantity),
        priceLocal,
        deviseInstrument: instrumentCurrency(currency),
        amount: proceeds + commission,
        amountIs: "withCosts",
        costs: [commission],
        amountsIn: instrumentCurrency(currency),
      }),
    });
  }
  return forexCount;
}

function addDividends(
  booked: Booked,
  findInstrument: FindInstrument,
  collector: Collector,
  noteCurrency: (code: string) => unknown,
): void {
  // Nothing goes to the collector until the taxes have been matched; only unreadable rows are
  // reported at once.
  const held: HeldDividend[] = [];
  for (const record of booked("Dividends")) {
    const { field } = record;
    const [dateText, amountText] = [field("Date"), field("Amount")];
    const date = day(dateText);
    const amount = readPointNumber(amountText);
    if (!date || amount === undefined) {
      const values = { date: dateText, amount: amountText };
      const text = i18n.t(`${TEXTS}.unreadableDividend`, values);
      collector.add(rowOf(record), refused(text));
      continue;
    }
    const currency = field("Currency");
    noteCurrency(currency);
    const { symbol, isin: named } = parseIbkrDescription(field("Description"));
    const instrument = findInstrument(symbol, currency, named);
    // The ISIN in the row's own text comes before the one found through the symbol.
    const isin = named || instrument?.isin || "";
    const name = instrument?.name || symbol;
    const ticker = tickerOfSecurity({
      symbol: symbol || undefined,
      isin: isin || undefined,
      currency,
    });
    // Both amounts start equal, at a rate of 1 and in the currency of the statement row. Tax later
    // lowers amountEur alone, while amountLocal stays the amount before tax.
    const entry = {
      type: "DIVIDEND" as const,
      date,
      ticker: ticker ?? "",
      ...(name && { instrumentName: name }),
      ...(isin && { isin }),
      amountLocal: amount,
      amountEur: amount,
      fxRate: 1,
      deviseInstrument: instrumentCurrency(currency),
      ...notedCurrency(instrumentCurrency(currency)),
    };
    // Uses the ISIN written in the row, not one found through the instrument list, so the key
    // depends on the row alone.
    const key = `${named || symbol || "div"}-${date}-${record.line}`;
    held.push({ record, symbol, isin, key, entry });
  }

  for (const record of booked("Withholding Tax")) {
    const description = record.field("Description");
    const date = day(record.field("Date"));
    const amount = readPointNumber(record.field("Amount"));
    if (!date || amount === undefined) continue;
    const { symbol, isin } = parseIbkrDescription(description);
    const currency = record.field("Currency");
    // Tax is matched only with dividends of the same day.
    const ofDay = held.filter(({ entry }) => entry.date === date);
    // The ISIN is tried on all dividends of the day before the symbol is. A symbol must also agree
    // in currency, because two companies may share it. The first match takes the tax.
    const dividend =
      ofDay.find((other) => isin !== "" && other.isin === isin) ??
      ofDay.find(
        (other) =>
          symbol !== "" && other.symbol === symbol && other.record.field("Currency") === currency,
      );
    // Tax without its dividend isn't booked, but the user gets a message with its description.
    if (!dividend) {
      const text = i18n.t(`${TEXTS}.orphanWithholding`, { description });
      collector.add(rowOf(record), passedOver(text));
      continue;
    }
    // Tax given back lowers what was withheld.
    const { entry } = dividend;
    // Tax withheld is negative in the file. With -15 and then 5 given back, 0 + 15 - 5 = 10 is
    // withheld, and several rows for one dividend add up.
    entry.withholdingTaxEur = (entry.withholdingTaxEur ?? 0) - amount;
    // Worked out anew from the full amount after each tax row: 100 - 10 = 90. Subtracting from the
    // previous result would take the earlier tax off twice.
    entry.amountEur = entry.amountLocal - entry.withholdingTaxEur;
  }

  // The amounts are final only now, after the last tax row.
  for (const { record, key, entry } of held) collector.add(rowOf(record), { key, entry });
}

export const ibkrImporter: BrokerImporter = {
  id: "ibkr",
  displayName: "Interactive Brokers",
  // Looks for the line on which the statement declares its own first section, wherever it stands
  // in the file.
  detect: ({ fileFormat, sheets: [sheet] }) =>
    fileFormat === "csv" &&
    (sheet?.matrix ?? []).some(
      ([section = "", kind = "", name = ""]) =>
        [section, kind, name].map((field) => field.trim()).join() === "Statement,Header,Field Name",
    ),
  parse: ({ sheets: [sheet] }, accountId) => {
    const { id: importerId, displayName } = ibkrImporter;
    const collector = createCollector({ importerId, displayName, accountId });
    const { totalRows, currencies, accountIdCandidates } = parseIbkrStatement(
      sheet?.matrix ?? [],
      collector,
    );
    // Comes after all rows have been added, because the notice about ISIN tickers depends on what
    // the collector has received.
    return collector.finish(totalRows, {
      notices: [collector.hasIsinTickers() && isinNotice(displayName)],
      meta: { nonEurCurrencies: foreignCurrencies(currencies) },
      accountIdCandidates,
    });
  },
};
