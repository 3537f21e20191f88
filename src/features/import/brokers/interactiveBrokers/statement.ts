/*
 * Turns the records of an activity statement into collector rows, section by section. Trades and
 * corporate actions are read first, because the security finder is built from them and then shared
 * by the readers of moves, trades, fees and dividends. What a reader can't use is refused or
 * passed over with a message, so one bad row doesn't stop the rest. Dividends and withheld taxes
 * are brought into one shape and handed on together. The currency exchanges are only counted on
 * the way and told of at the end.
 */
import { i18n } from "../../../../i18n/i18n";
import { type Collector, passedOver, refused } from "../../toolbox/collector";
import { sharesReceived, sharesSent } from "../../toolbox/shares";
import { notedCurrency } from "../../toolbox/trades";
import { cashEntry } from "./cashEntry";
import { newIsinsOf, readActions, readCorporateAction } from "./corporateActions";
import { addDividends, type DividendRow } from "./dividends";
import {
  createSecurityFinder,
  type FindSecurity,
  parseIbkrDescription,
  securityFields,
} from "./securities";
import {
  aboutRecord,
  contentKeyOf,
  dayOf,
  instantOf,
  numberIn,
  rowOf,
  type StatementRecord,
} from "./statementRecords";
import { addTrades, tellForex, tradesOf } from "./trades";

const TEXTS = "brokerImport.ibkr";

/** They move money or shares. */
const MOVING_SECTIONS = ["Transfers", "Sales Tax Details"];

/**
 * The section's name goes along to cashEntry, together with the day, the amount and the currency.
 */
const CASH_SECTIONS = ["Deposits & Withdrawals", "Interest", "Fees"];

/** Without the total lines, which have a word in the place of the currency. */
type Booked = (section: string) => StatementRecord[];

function addCash(booked: Booked, collector: Collector): void {
  for (const record of CASH_SECTIONS.flatMap(booked)) {
    const { field, line, section, columns } = record;
    // The presence of the column decides, not its content: where the section has "Settle Date", an
    // empty one isn't replaced by "Date", and the row is refused.
    const date = dayOf(field(columns.includes("Settle Date") ? "Settle Date" : "Date"));
    const amount = numberIn(record, "Amount");
    // Stays empty without a readable day or amount, or when cashEntry gives nothing. An amount of
    // 0 is still passed on, as only undefined counts as unreadable.
    const entry =
      date &&
      amount !== undefined &&
      cashEntry(section, { date, amount, currency: field("Currency") });
    const values = { amount: field("Amount"), description: field("Description") };
    collector.add(
      rowOf(record),
      entry
        ? { key: `${date}-${line}`, entry }
        : refused(i18n.t(`${TEXTS}.unreadableCash`, values)),
    );
  }
}

/** Shares that come from another broker, or go to one. What else moves there is the user's to enter. */
function addMoves(booked: Booked, find: FindSecurity, collector: Collector): void {
  for (const record of MOVING_SECTIONS.flatMap(booked)) {
    const { field, section } = record;
    const [symbol, currency] = [field("Symbol"), field("Currency")];
    const date = dayOf(field("Date"));
    // The sign is dropped because "Direction" tells which way the shares went. A missing figure
    // becomes 0, which fails the test for shares below.
    const quantity = Math.abs(numberIn(record, "Qty") ?? 0);
    const direction = field("Direction");
    const security = date && find.traded(symbol, currency, date);
    const about = aboutRecord(record, date, { ticker: symbol });
    // A row that also moves cash is not a plain move of shares and is left to the user. A cash
    // amount that is absent or 0 doesn't count.
    const isOfShares =
      field("Asset Category") === "Stocks" && quantity > 0 && !numberIn(record, "Cash Amount");
    if (date && security && security !== "several" && isOfShares && /^(In|Out)$/.test(direction)) {
      const shares = { date, ...securityFields(security), quantity };
      const entry = direction === "In" ? sharesReceived(shares, currency) : sharesSent(shares);
      // Has no line number, unlike the keys of cash and trades: 10 shares of US0000000001 on
      // 2026-06-01 give "US0000000001-2026-06-01-10" on whatever line they stand. The symbol steps
      // in where the ISIN is unknown.
      const key = contentKeyOf(security.isin ?? symbol, date, quantity);
      // Earlier versions have asked what it was.
      collector.add(rowOf(record), { key, entry, content: about?.key });
      continue;
    }
    const values = { section, description: field("Description") || symbol };
    collector.add(rowOf(record), passedOver(i18n.t(`${TEXTS}.skippedSection`, values), about));
  }
}

/** Taxes on purchases, which aren't in the commission of the trade. */
function addTransactionFees(booked: Booked, find: FindSecurity, collector: Collector): void {
  for (const record of booked("Transaction Fees")) {
    const { field, section, line } = record;
    const date = instantOf(field("Date/Time"));
    const amountEur = numberIn(record, "Amount");
    const symbol = field("Symbol");
    const description = field("Description");
    const security = date && find.traded(symbol, field("Currency"), date);
    // A symbol that may be several securities is refused here, since the tax has to be booked on
    // one of them.
    if (!date || !security || security === "several" || amountEur === undefined) {
      const values = { amount: field("Amount"), description: `${symbol} ${description}` };
      collector.add(rowOf(record), refused(i18n.t(`${TEXTS}.unreadableCash`, values)));
      continue;
    }
    const named = securityFields(security);
    // Only whole words in the description count, in any case: "Stamp Duty" passes. Other fees are
    // passed over with their date and security, so that the user can be asked.
    if (!/\b(tax|stamp|duty)\b/i.test(description)) {
      const text = i18n.t(`${TEXTS}.skippedSection`, { section, description });
      collector.add(rowOf(record), passedOver(text, aboutRecord(record, date, named)));
      continue;
    }
    // The figure is in the currency of the row, whatever the field's name says. That currency is
    // noted beside it when the entry is added.
    const tax = { amountEur, reason: "other", isPurchaseTax: true } as const;
    const entry = { type: "CORRECTION" as const, date, ...named, ...tax };
    const key = `${symbol}-${date.slice(0, 10)}-${line}`;
    collector.add(rowOf(record), { key, entry: { ...entry, ...notedCurrency(field("Currency")) } });
  }
}

/**
 * Serves dividends and withheld taxes alike. Unreadable rows go straight to the collector as
 * refused, and only the others are returned.
 */
function readDividendRows(
  records: readonly StatementRecord[],
  find: FindSecurity,
  collector: Collector,
): DividendRow[] {
  return records.flatMap((record) => {
    const { field, line } = record;
    const [dateText, amountText] = [field("Date"), field("Amount")];
    const date = dayOf(dateText);
    const amount = numberIn(record, "Amount");
    if (!date || amount === undefined) {
      const values = { date: dateText, amount: amountText };
      const text = i18n.t(`${TEXTS}.unreadableDividend`, values);
      collector.add(rowOf(record), refused(text));
      return [];
    }
    const [currency, description] = [field("Currency"), field("Description")];
    const { symbol, isin } = parseIbkrDescription(description);
    // An ISIN in the description settles which security it is. Without one, the finder chooses by
    // symbol and currency.
    const security = find.named(symbol, currency, isin, date);
    // The line number keeps two payments of one security on the same day apart. "div" stands in
    // when the description gives neither ISIN nor symbol.
    const key = `${isin || symbol || "div"}-${date}-${line}`;
    return [{ row: rowOf(record), key, date, description, amount, currency, security }];
  });
}

export function parseIbkrStatement(
  records: readonly StatementRecord[],
  collector: Collector,
): void {
  const inSection = (name: string) => records.filter(({ section }) => section === name);
  // Three capital letters pass as a currency, so "USD" stays and "Total" goes. An empty currency
  // goes too.
  const booked = (name: string) =>
    inSection(name).filter(({ field }) => /^[A-Z]{3}$/.test(field("Currency")));
  const trades = tradesOf(inSection("Trades"));
  const actions = readActions(booked("Corporate Actions"));
  // Needs the trades and the actions read before it: the trades show in which currencies a symbol
  // is dealt, and the actions tell from which day a new ISIN holds.
  const find = createSecurityFinder({
    instruments: inSection("Financial Instrument Information"),
    named: booked("Dividends"),
    trades,
    newIsins: newIsinsOf(actions),
  });

  addCash(booked, collector);
  addMoves(booked, find, collector);
  const forexCount = addTrades(trades, find, collector);
  addTransactionFees(booked, find, collector);
  // Each action is read with the whole list at hand, not on its own.
  for (const action of actions) {
    collector.add(rowOf(action.record), readCorporateAction(action, actions));
  }
  addDividends(
    readDividendRows(booked("Dividends"), find, collector),
    readDividendRows(booked("Withholding Tax"), find, collector),
    collector,
  );
  tellForex(forexCount, collector);
}
