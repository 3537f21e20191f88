/*
 * Reads the trades of a statement, and builds the outcome of a trade for the transaction history
 * as well. Doubled listings are removed first, then currency exchanges are set apart and each
 * remaining row is read on its own. The number of exchanges goes back to the caller, who reports
 * it through tellForex. The sign of a quantity carries the direction, above zero for a purchase,
 * until the entry is made.
 */
import { i18n } from "../../../../i18n/i18n";
import {
  type Collector,
  passedOver,
  type RowOutcome,
  refused,
  withoutOperation,
} from "../../toolbox/collector";
import { notedCurrency, tradeEntry } from "../../toolbox/trades";
import { type FindSecurity, type NamedSecurity, securityFields } from "./securities";
import {
  aboutRecord,
  instantOf,
  isTakenBack,
  numberIn,
  rowOf,
  type StatementRecord,
} from "./statementRecords";

const TEXTS = "brokerImport.ibkr";

/**
 * Looked for inside the lower-case category, so a longer name that contains one of them is
 * accepted too.
 */
const ASSET_CATEGORIES = ["stocks", "etfs", "funds", "investment funds"];

const isForex = (category: string) => /forex/i.test(category);

/** Exchanges of currencies are left out, however many there are. */
export function tellForex(count: number, collector: Collector): void {
  if (count === 0) return;
  collector.add(0, withoutOperation(i18n.t(`${TEXTS}.skippedForex`, { count })));
}

/** The same execution may be listed as an order and as its parts. */
export function tradesOf(records: readonly StatementRecord[]): StatementRecord[] {
  const isOrder = ({ field }: StatementRecord) => field("DataDiscriminator") === "Order";
  const told = records.filter(
    (record) => isOrder(record) || record.field("DataDiscriminator") === "Trade",
  );
  // Orders win only if one of them is of shares. An order of 100 listed with its parts of 60 and
  // 40 then counts once, as 100. Without such an order, the parts stay.
  const hasOrders = told.some((record) => isOrder(record) && isOfShares(record));
  // Rows of other assets stay whatever they are, so that they can be counted or passed over later.
  return told.filter((record) => !hasOrders || isOrder(record) || !isOfShares(record));
}

function isOfShares({ field }: StatementRecord): boolean {
  const category = field("Asset Category").toLowerCase();
  return ASSET_CATEGORIES.some((known) => category.includes(known));
}

interface TradeFigures {
  quantity: number;
  priceLocal: number;
  /** Of the security's price. */
  priceCurrency: string;
  /** What the account paid or received, costs included. */
  moved: number;
  /**
   * Already contained in the amount moved, so it must not be added again.
   */
  costs: number;
  /** The currency of both. */
  currency: string;
  /** Of that currency for one unit of the price's. */
  fxRate?: number;
}

/** A trade, or one that was taken back. */
export function tradeOutcome(
  key: string,
  date: string,
  security: NamedSecurity,
  figures: TradeFigures & { isTakenBack?: boolean },
): RowOutcome {
  const { quantity, priceLocal, priceCurrency, moved, costs, currency, fxRate } = figures;
  const named = securityFields(security);
  if (figures.isTakenBack) {
    // The amount keeps its sign and its currency, which is noted beside it. The quantity keeps its
    // sign as well, unlike in a normal trade.
    const paid = { amountEur: moved, reason: "cancel", ...notedCurrency(currency) } as const;
    // The first importer took it for another trade, whose id stays.
    const idKind = quantity > 0 ? "BUY" : "SELL";
    return { key, idKind, entry: { type: "CORRECTION", date, ...named, quantity, ...paid } };
  }
  return {
    key,
    entry: tradeEntry({
      type: quantity > 0 ? "BUY" : "SELL",
      date,
      ...named,
      quantity: Math.abs(quantity),
      priceLocal,
      deviseInstrument: priceCurrency,
      ...(fxRate && { fxRate }),
      amount: moved,
      amountIs: "withCosts",
      costs: [costs],
      amountsIn: currency,
    }),
  };
}

function readTrade(record: StatementRecord, find: FindSecurity): RowOutcome {
  const { field, line } = record;
  const symbol = field("Symbol");
  const currency = field("Currency");
  const date = instantOf(field("Date/Time"));
  // Comes before the figures are checked, so that an asset of another kind is passed over and not
  // refused as unreadable.
  if (!isOfShares(record)) {
    const values = { category: field("Asset Category"), symbol };
    const about = aboutRecord(record, date, { ticker: symbol, instrumentName: symbol });
    return passedOver(i18n.t(`${TEXTS}.skippedAssetCategory`, values), about);
  }
  const quantity = numberIn(record, "Quantity");
  const priceLocal = numberIn(record, "T. Price");
  // A quantity of 0 has no direction and is refused. A price of 0 is accepted.
  if (!date || !quantity || priceLocal === undefined) {
    return refused(i18n.t(`${TEXTS}.unreadableTrade`, { symbol: symbol || "?" }));
  }
  // The date matters because a symbol's ISIN may have changed since the trade.
  const security = find.traded(symbol, currency, date);
  if (security === "several") {
    const about = aboutRecord(record, date, { ticker: symbol, instrumentName: symbol });
    return passedOver(i18n.t(`${TEXTS}.severalSecurities`, { symbol }), about);
  }
  const commission = numberIn(record, "Comm/Fee") ?? 0;
  // Without proceeds they are worked out with the sign of the cash: buying 10 at 20 gives -200,
  // and with a commission of -1 the account moved -201.
  const proceeds = numberIn(record, "Proceeds") ?? -quantity * priceLocal;
  return tradeOutcome(`${symbol}-${date.slice(0, 10)}-${line}`, date, security, {
    quantity,
    priceLocal,
    priceCurrency: currency || "EUR",
    moved: proceeds + commission,
    costs: commission,
    currency,
    isTakenBack: isTakenBack(record),
  });
}

/** Answers with the number of currency exchanges, which move no security. */
export function addTrades(
  trades: readonly StatementRecord[],
  find: FindSecurity,
  collector: Collector,
): number {
  // Rows of currency exchanges never reach readTrade. They survive only as the difference between
  // the two lengths.
  const ofSecurities = trades.filter(({ field }) => !isForex(field("Asset Category")));
  for (const record of ofSecurities) collector.add(rowOf(record), readTrade(record, find));
  return trades.length - ofSecurities.length;
}
