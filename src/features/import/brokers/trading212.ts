/*
 * Turns the rows of a Trading 212 CSV export into draft entries, refusals or notices for the
 * collector. All rows are read first, because a takeover is spread over two of them and must be
 * known before either is parsed; then each row is classified by its action and goes through
 * parseRow by itself. Headers are compared without their currency suffix, and an account currency
 * found once for the file serves rows that name none. Amounts stay in the currency of the total,
 * while prices in pence are turned into pounds on the way.
 */
import { i18n } from "../../../i18n/i18n";
import type { BrokerImporter, Cell, ImportSheet } from "../records";
import {
  type Cells,
  cellText,
  columnKey,
  contentOf,
  createRowReader,
  filledRows,
} from "../toolbox/cells";
import {
  type Collector,
  type DraftEntry,
  passedOver,
  type RowOutcome,
  refused,
  type WholeFile,
  withoutOperation,
} from "../toolbox/collector";
import { readInstant } from "../toolbox/dates";
import { fittingRate, isPence, readPointNumber, taxWithheldOn } from "../toolbox/numbers";
import { isCsvWith, parseTable } from "../toolbox/parseTable";
import { isinNotice, namedSecurity, tickerOfSecurity } from "../toolbox/securities";
import { sharesAlone, sharesReceived, sharesSent } from "../toolbox/shares";
import { notedCurrency, tradeEntry } from "../toolbox/trades";

const TEXTS = "brokerImport.trading212";

/**
 * Each fee has a column of its own. A new one needs its text here, a further slice in COLUMNS and
 * a place in the list of fees in parseRow, or it is never read.
 */
const FEES = [
  "Transaction fee",
  "FINRA fee",
  "Stamp duty",
  "Stamp duty reserve tax",
  "French transaction tax",
  "Currency conversion fee",
  "Deposit fee",
];

const COLUMNS = {
  action: ["Action"],
  time: ["Time"],
  id: ["ID"],
  isin: ["ISIN"],
  ticker: ["Ticker"],
  name: ["Name"],
  shares: ["No. of shares"],
  price: ["Price / share"],
  priceCurrency: ["Currency (Price / share)"],
  exchangeRate: ["Exchange rate"],
  total: ["Total"],
  totalCurrency: ["Currency (Total)"],
  withholdingTax: ["Withholding tax"],
  taxCurrency: ["Currency (Withholding tax)"],
  notes: ["Notes"],
  fee0: FEES.slice(0, 1),
  fee1: FEES.slice(1, 2),
  fee2: FEES.slice(2, 3),
  fee3: FEES.slice(3, 4),
  fee4: FEES.slice(4, 5),
  fee5: FEES.slice(5, 6),
  fee6: FEES.slice(6, 7),
};

type Row = Cells<keyof typeof COLUMNS>;

/**
 * Any three capitals in brackets at the end count, so "Time (UTC)" is found as the time as well.
 * "Currency (Total)" keeps its brackets and isn't mistaken for a total.
 */
const CURRENCY_SUFFIX = /\(([A-Z]{3})\)$/;
/** "Total (EUR)" is the total, in euros. */
const baseName = (header: string) => columnKey(header.trim().replace(CURRENCY_SUFFIX, ""));

const PRICE_CURRENCIES = [
  "EUR",
  "USD",
  "CAD",
  "AUD",
  "HKD",
  "CNY",
  "GBP",
  "CHF",
  "ZAR",
  "NOK",
  "MYR",
  "SEK",
  "DKK",
  "JPY",
  "SGD",
];

/**
 * Undefined where the cell says "Not available", as the exchange rate of a dividend may; a 0 stays
 * a 0, and some callers treat the two differently.
 */
const number = (cell: Cell) =>
  /not available/i.test(cellText(cell) ?? "") ? undefined : readPointNumber(cell);

type Action =
  | "BUY"
  | "SELL"
  | "DIVIDEND"
  | "CASH_DEPOSIT"
  | "CASH_WITHDRAWAL"
  | "INTEREST"
  /** Money that the broker gives, or puts right. */
  | "CORRECTION"
  | "sharesAlone";

/** The first that matches decides; a text instead of a type says why the line isn't imported. */
const ACTIONS: [RegExp, Action | `skipped${string}`][] = [
  [/^(stock split (close|open)|spin.?off|transfer (in|out))$/, "sharesAlone"],
  [/\bbuy$|^equity rights$|^scrip stock dividends?$|^stock distribution$/, "BUY"],
  [/\bsell$/, "SELL"],
  [/^dividend/, "DIVIDEND"],
  [/^deposit$/, "CASH_DEPOSIT"],
  [/^withdrawal$/, "CASH_WITHDRAWAL"],
  [/^(interest on cash|lending interest)$/, "INTEREST"],
  [/^currency conversion$/, "skippedFx"],
  [/^card debit$/, "CASH_WITHDRAWAL"],
  [/^card/, "CASH_DEPOSIT"],
  [/^spending cashback$/, "CORRECTION"],
  [/split|transfer/, "skippedCorporate"],
  [/^result adjustment$/, "skippedAdjustment"],
];

/**
 * Gives undefined where no pattern matches, which parseRow turns into "unknownAction". The order
 * of ACTIONS matters: "Card debit" has to meet its own pattern before the one for all other card
 * rows, which would make a deposit of it, and "Stock split open" must come before the general one
 * for splits, which would skip it.
 */
export const classifyTrading212Action = (action: string) =>
  ACTIONS.find(([pattern]) => pattern.test(action.trim().toLowerCase()))?.[1];

/** The currency of the price, where it is known. */
function currencyOf({ priceCurrency }: Row): string | undefined {
  // Pence are told as GBP, so whoever uses this currency must also divide the price by 100.
  const currency = cellText(priceCurrency)?.toUpperCase() ?? "";
  if (isPence(currency)) return "GBP";
  return PRICE_CURRENCIES.includes(currency) ? currency : undefined;
}

/**
 * In the account's currency for one unit of the price's: the file gives it the other way round,
 * or leaves it to the total.
 */
function fxRateOf(row: Row, localValue: number, total: number | undefined): number {
  // With 1.25 dollars to the euro, a dollar is 0.8: 4 shares at 500 make 2,000 dollars, or 1,600
  // euros. Without a rate the total is divided by the local value, and where that can't be done
  // the rate is 1.
  const given = number(row.exchangeRate);
  if (!given) return total && localValue > 0 ? Math.abs(total) / localValue : 1;
  // For a price in pence the file's rate may count pence or pounds, while localValue is in pounds
  // already. Both readings go to fittingRate with the value and the total: 115 pence and 1.15
  // pounds to the euro each make about 0.87 euros a pound.
  const perPenny = 100 / given;
  const isInPence = isPence(cellText(row.priceCurrency));
  return isInPence ? fittingRate([1 / given, perPenny], localValue, total) : 1 / given;
}

const perPound = (currency: string | undefined) => (isPence(currency) ? 100 : 1);

/**
 * A dividend in the share's currency, with its tax, which has a currency of its own: pence too.
 * Price and total are both after tax, so that together they tell the rate.
 */
function dividendAmounts(row: Row, total: number, accountCurrency: string) {
  // 30 shares at 0.17 dollars are 5.10 dollars, paid as 4.59 euros: the rate is 0.9. A tax of 0.90
  // dollars is then 0.81 euros, and amountLocal, before tax, is (4.59 + 0.81) / 0.9 = 6.00
  // dollars.
  const priceCode = cellText(row.priceCurrency)?.toUpperCase();
  const taxCode = cellText(row.taxCurrency)?.toUpperCase() ?? accountCurrency;
  const perShare = (number(row.price) ?? 0) / perPound(priceCode);
  const local = perShare * (number(row.shares) ?? 0);
  // Also true for a price in the account's own currency, as long as it is known; the rate then
  // comes out near 1.
  const isForeign = local > 0 && currencyOf(row) !== undefined;
  const fxRate = isForeign ? Math.abs(total) / local : 1;
  const givenTax = (number(row.withholdingTax) ?? 0) / perPound(taxCode);
  // A tax that isn't in the account's currency is converted at the dividend's own rate, as if it
  // were in the share's.
  const tax = taxWithheldOn(total, taxCode === accountCurrency ? givenTax : givenTax * fxRate);
  return {
    amountLocal: (total + tax) / fxRate,
    amountEur: total,
    deviseInstrument: (isForeign && currencyOf(row)) || accountCurrency,
    fxRate,
    ...notedCurrency(accountCurrency),
    ...(tax !== 0 && { withholdingTaxEur: tax }),
    ...(perShare > 0 && { amountPerShareLocal: perShare }),
  };
}

/**
 * The old shares and the new ones, in any order and perhaps in two files. No money moves, whatever
 * the total says.
 */
function movedShares(action: string, quantity: number, security: DatedSecurity): DraftEntry {
  // The two halves of a split find each other by an id of ISIN and day, not time, as they may be a
  // second apart: both rows of 2026-06-10 get "split US0000000001 2026-06-10", with +40 for the
  // open one and -4 for the close.
  const kind = action.toLowerCase();
  if (kind.startsWith("stock split")) {
    const { ticker, isin = ticker, date } = security;
    const pair = { brokerCorporateActionId: `split ${isin} ${date.slice(0, 10)}` };
    const moved = kind.endsWith("close") ? -quantity : quantity;
    return { type: "MERGER", ...security, quantity: moved, ...pair };
  }
  if (kind === "transfer in") return sharesReceived({ ...security, quantity });
  if (kind === "transfer out") return sharesSent({ ...security, quantity });
  return sharesAlone({ ...security, quantity, isCostUnknown: true });
}

const MINUTES_MS = 5 * 60_000;

/**
 * A company that is taken over for shares of another: all of its shares are sold for nothing, and seconds
 * later those of the other one come, or none.
 */
function findTakeovers(rows: readonly Row[]): ReadonlyMap<Row, string> {
  // The keys are the row objects themselves, so parseRow must be given the very same ones.
  const takeovers = new Map<Row, string>();
  // An unreadable time becomes NaN, for which every comparison in the search below is false: such
  // a row is paired with nothing.
  const timeOf = (row: Row) => Date.parse(readInstant(row.time) ?? "");
  const isFree = (row: Row) => !number(row.total) && !number(row.price);
  const named = (row: Row, pattern: RegExp) => pattern.test(cellText(row.action) ?? "");
  const received = rows.filter((row) => named(row, /^stock distribution$/i) && isFree(row));
  for (const sold of rows.filter((row) => named(row, /\bsell$/i) && isFree(row))) {
    const id = `takeover ${cellText(sold.isin) ?? cellText(sold.ticker)} ${cellText(sold.time)}`;
    // Set even if no shares come, so that the old ones still leave as a takeover and not as a sale
    // at zero.
    takeovers.set(sold, id);
    const waited = (row: Row) => timeOf(row) - timeOf(sold);
    // The nearest distribution from the moment of the sale up to, but not including, five minutes
    // later. One that an earlier sale has taken is left out, so two takeovers never share it.
    const [came] = received
      .filter((row) => !takeovers.has(row) && waited(row) >= 0 && waited(row) < MINUTES_MS)
      .sort((a, b) => waited(a) - waited(b));
    if (came) takeovers.set(came, id);
  }
  return takeovers;
}

/**
 * parseRow puts the broker's reference in as well, though the type doesn't show it, and the
 * entries made by movedShares carry it along.
 */
interface DatedSecurity extends ReturnType<typeof namedSecurity> {
  date: string;
}

interface FileContext {
  /** Of rows that name none. */
  currency: string;
  takeovers: ReadonlyMap<Row, string>;
}

function parseRow(
  row: Row,
  rowIndex: number,
  { currency: known, takeovers }: FileContext,
): RowOutcome {
  // The row's own currency goes first: a deposit in dollars may stand in a file of euros.
  const accountCurrency = cellText(row.totalCurrency)?.toUpperCase() ?? known;
  const date = readInstant(row.time);
  if (!date)
    return refused(i18n.t("brokerImport.row.dateInvalid", { date: cellText(row.time) ?? "" }));
  const action = cellText(row.action) ?? "";
  const type = classifyTrading212Action(action) ?? "unknownAction";
  // Returned before anything else is read: an exchange between currencies makes no entry.
  if (type === "skippedFx") return withoutOperation(i18n.t(`${TEXTS}.${type}`, { action }));
  const total = number(row.total);
  const reference = cellText(row.id);
  // The index starts at 0 below the header, so the first row gets "row2".
  const key = reference ?? `row${rowIndex + 2}-${date}`;
  const referred = reference && { brokerReference: reference };
  const currency = currencyOf(row);
  const isin = cellText(row.isin);
  const symbol = cellText(row.ticker);
  const name = cellText(row.name);
  const ticker = tickerOfSecurity({ symbol, isin, currency }) ?? name ?? "";
  const named = namedSecurity({ ticker, isin, instrumentName: name ?? ticker });
  const security = { date, ...named, ...referred };
  const about = { date, key, ...named, ...(currency && { deviseInstrument: currency }) };
  if (type === "unknownAction" || type.startsWith("skipped")) {
    return passedOver(i18n.t(`${TEXTS}.${type}`, { action }), about);
  }
  const money = { amountEur: total ?? 0, ...notedCurrency(accountCurrency), ...referred };
  const isOfSecurity = ["BUY", "SELL", "DIVIDEND", "sharesAlone"].includes(type);
  // A dividend without a security, such as an adjustment of 0.02 that only its notes explain,
  // still moves cash and is kept as a correction.
  if (type === "CORRECTION" || (type === "DIVIDEND" && !ticker)) {
    const notes = cellText(row.notes);
    const entry = { type: "CORRECTION", date, ...money, reason: "other" } as const;
    return { key, entry: { ...entry, ...(notes && { notes }) } };
  }
  if (isOfSecurity && !ticker) {
    const notes = cellText(row.notes) ?? "";
    const text = i18n.t(`${TEXTS}.withoutSecurity`, { action, amount: total ?? 0, notes });
    return passedOver(text, { date, key });
  }

  if (type === "BUY" || type === "SELL" || type === "sharesAlone") {
    const quantity = number(row.shares) ?? 0;
    // The file counts shares without a sign; the direction comes from the action alone.
    if (quantity <= 0) {
      const qty = cellText(row.shares) ?? "";
      return refused(i18n.t(`${TEXTS}.invalidQty`, { action, qty }));
    }
    const brokerCorporateActionId = takeovers.get(row);
    if (type === "sharesAlone") {
      return { key, entry: movedShares(action, quantity, security) };
    }
    // Has to come before the trade below, which would book a sale for nothing and a free purchase.
    // As two halves with one id, -5 old and +10 new, the cost can pass from one to the other.
    if (brokerCorporateActionId) {
      const moved = { quantity: type === "SELL" ? -quantity : quantity, brokerCorporateActionId };
      return { key, entry: { type: "MERGER", ...security, ...moved } };
    }
    // Shares given instead of a dividend have neither price nor total.
    const isGiven = /^(scrip|stock distribution)/i.test(action) && !total;
    // Given shares may lack a price, which would otherwise be refused here.
    const price = isGiven ? 0 : number(row.price);
    if (price === undefined || price < 0) {
      return refused(
        i18n.t("brokerImport.row.priceInvalid", { what: action, price: cellText(row.price) ?? "" }),
      );
    }
    const deviseInstrument = currency ?? "EUR";
    const priceLocal = isPence(cellText(row.priceCurrency)) ? price / 100 : price;
    const localValue = quantity * priceLocal;
    const isOwnCurrency = deviseInstrument === accountCurrency;
    const fxRate = isOwnCurrency ? 1 : fxRateOf(row, localValue, total);
    const fees = [row.fee0, row.fee1, row.fee2, row.fee3, row.fee4, row.fee5, row.fee6];
    const trade = { type, ...security, quantity, priceLocal, deviseInstrument, fxRate } as const;
    const amounts = { amount: isGiven ? 0 : total, costs: [0, ...fees.map(number)] };
    // The file's total has the fees in it already, hence "withCosts"; only where there is no total
    // does tradeEntry start from an amount without them.
    const amountIs = total === undefined && !isGiven ? "withoutCosts" : "withCosts";
    const entry = tradeEntry({ ...trade, ...amounts, amountIs, amountsIn: accountCurrency });
    return { key, entry };
  }

  if (type === "DIVIDEND") {
    if (total === undefined) {
      const text = cellText(row.total) ?? "";
      return refused(i18n.t("brokerImport.row.dividendTotalInvalid", { amount: text }));
    }
    // Capital paid back is no income: as a correction of the security it lowers the cost of the
    // shares held.
    if (/return of capital/i.test(action)) {
      const paid = { ...money, reason: "other", isCapitalPaidBack: true } as const;
      return { key, entry: { type: "CORRECTION", ...security, ...paid } };
    }
    return { key, entry: { type, ...security, ...dividendAmounts(row, total, accountCurrency) } };
  }

  if (total === undefined)
    return refused(i18n.t("brokerImport.row.totalInvalid", { what: action }));
  const isCash = type === "CASH_DEPOSIT" || type === "CASH_WITHDRAWAL";
  // The file may write a card payment as -20.00 or a withdrawal without a sign; the action
  // decides, and both end up negative.
  const sign = type === "CASH_WITHDRAWAL" ? -1 : 1;
  const amountEur = isCash ? sign * Math.abs(total) : total; // interest may also be charged
  const cash = { amountEur, ...notedCurrency(accountCurrency), ...referred };
  // Only deposits, withdrawals and interest get this far; the cast just settles the type for the
  // compiler.
  return { key, entry: { type: type as "INTEREST", date, ...cash } };
}

/** The total's header names it, or a column of its own. */
function accountCurrencyOf({ columns, rows }: ImportSheet): string | undefined {
  // A code in the header, as in "Total (EUR)", wins. Otherwise the first row with a three-letter
  // code decides for the file, even if later rows have another; undefined if there is none.
  const total = columns.find((name) => baseName(name) === "total")?.trim() ?? "";
  // The header is kept as the file writes it, since the rows are keyed by it.
  const column = columns.find((name) => baseName(name) === "currency (total)") ?? "";
  const codeIn = (row: ReadonlyMap<string, Cell>) => cellText(row.get(column))?.toUpperCase() ?? "";
  const isCode = (text: string) => /^[A-Z]{3}$/.test(text);
  const row = rows.find((cells) => isCode(codeIn(cells)));
  return CURRENCY_SUFFIX.exec(total)?.[1] ?? (row && codeIn(row));
}

function readTable(sheet: ImportSheet, collector: Collector): WholeFile {
  const read = createRowReader(sheet, COLUMNS, baseName);
  const accountCurrency = accountCurrencyOf(sheet);
  const rows = Array.from(filledRows(sheet), ([index, cells]) => ({ index, row: read(cells) }));
  const takeovers = findTakeovers(rows.map(({ row }) => row));
  const file = { currency: accountCurrency ?? "EUR", takeovers };
  for (const { index, row } of rows) {
    // A row without an ID has a key made of its place, which differs from one export to the next,
    // so its content goes along with it.
    const content = cellText(row.id) ? undefined : contentOf(row);
    collector.add(index, { ...parseRow(row, index, file), content });
  }
  // Asked only after the loop, when the collector has seen all rows. The currency is passed on
  // only if the file told it, not when EUR was assumed.
  return {
    notices: [collector.hasIsinTickers() && isinNotice(trading212Importer.displayName)],
    ...(accountCurrency && { meta: { accountCurrency } }),
  };
}

export const trading212Importer: BrokerImporter = {
  id: "t212",
  displayName: "Trading 212",
  detect: (file) =>
    isCsvWith(file, (columns) => {
      // Compared by base name, so that exports with "Time" and with "Time (UTC)" are both
      // recognised.
      const names = columns.map(baseName);
      const wanted = ["action", "time", "isin", "ticker", "no. of shares"];
      return wanted.every((name) => names.includes(name));
    }),
  parse: (file, accountId) => parseTable(trading212Importer, file, accountId, readTable),
};
