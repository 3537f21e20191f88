/*
 * Turns the export of a Swissquote account into journal entries. The file is recognised by its
 * column names or by the shape of its thirteen columns, and the roles of the columns are then
 * found in the same two ways. The transaction text of a row decides its kind, and the row ends as
 * an entry, a refusal, a question to the user or a mere message. Amounts stay in the currency of
 * the net amount; once a row is parsed, its rate to the euro is added if the account is kept in
 * euros.
 */
import { NUMBERED } from "../../../core/journal/rowOrigin";
import { CURRENCY_CODES } from "../../../core/reference/currencies";
import { isIsin } from "../../../core/reference/tickerKinds";
import { i18n } from "../../../i18n/i18n";
import type { BrokerImporter, ImportSheet } from "../records";
import {
  type Cells,
  type ColumnNames,
  cellText,
  columnKey,
  contentOf,
  createRowReader,
  hasColumns,
} from "../toolbox/cells";
import {
  type Collector,
  passedOver,
  type RowOutcome,
  refused,
  type WholeFile,
  withoutOperation,
} from "../toolbox/collector";
import { readInstant } from "../toolbox/dates";
import { readCurrency, readLocaleNumber, taxWithheldOn } from "../toolbox/numbers";
import { parseTable } from "../toolbox/parseTable";
import {
  foreignCurrencies,
  isinNotice,
  namedSecurity,
  tickerOfSecurity,
} from "../toolbox/securities";
import { sharesAlone } from "../toolbox/shares";
import { notedCurrency, tradeEntry } from "../toolbox/trades";

const SWISSQUOTE_CURRENCIES = CURRENCY_CODES;
const TEXTS = "brokerImport.swissquote";

/** In the order of the file's thirteen columns, which count where no name is known. */
const SWISSQUOTE_COLUMN_ALIASES = {
  date: ["Datum", "Date"],
  order: ["Auftrag #", "Auftrag", "Order #", "Order"],
  type: ["Transaktionen", "Transaktion", "Transaction", "Transactions"],
  symbol: ["Symbol", "Symbole"],
  name: ["Name", "Nom"],
  isin: ["ISIN"],
  quantity: ["Anzahl", "Quantity", "Quantité"],
  price: ["Stückpreis", "Stueckpreis", "Unit price", "Prix unitaire"],
  costs: ["Kosten", "Costs", "Coûts", "Frais"],
  accruedInterest: ["Aufgelaufene Zinsen", "Accrued Interest", "Intérêts courus"],
  net: ["Nettobetrag", "Net Amount", "Montant net"],
  balance: ["Saldo", "Balance", "Solde"],
  /** The last currency of a longer file is the account's. */
  currency: [
    "Net amount currency",
    "Währung Nettobetrag",
    "Waehrung Nettobetrag",
    "Währung",
    "Waehrung",
    "Currency",
    "Devise",
  ],
  accountCurrency: ["Currency", "Währung", "Waehrung", "Devise"],
  netInAccountCurrency: [
    "Net amount in account currency",
    "Nettobetrag in der Währung des Kontos",
    "Nettobetrag in der Waehrung des Kontos",
  ],
};

type Role = keyof typeof SWISSQUOTE_COLUMN_ALIASES;
type Row = Cells<Role>;
/**
 * The order of the keys matters: a role's place in this list is its column's place in a file
 * without known names. The last two roles stand beyond the thirteenth place and are found by name
 * alone.
 */
const ROLES = Object.keys(SWISSQUOTE_COLUMN_ALIASES) as Role[];

/**
 * The kinds in capitals are entry types as they stand; "capitalPaidBack" is booked as a
 * CORRECTION.
 */
type Kind =
  | "BUY"
  | "SELL"
  | "DIVIDEND"
  | "CASH_DEPOSIT"
  | "CASH_WITHDRAWAL"
  | "INTEREST"
  | "FEE"
  | "capitalPaidBack";

/** The first that matches decides; a text instead of a type says why the line isn't imported. */
const TYPES: [RegExp, Kind | `skipped${string}`][] = [
  [/^(forex|fx|devisen(gutschrift|belastung))/, "skippedFx"],
  [/^(kauf|buy|purchase|achat)/, "BUY"],
  [/^(verkauf|sell|sale|vente)/, "SELL"],
  [/^kapitalrückzahlung|capital gain/, "capitalPaidBack"],
  [/^dividende?/, "DIVIDEND"],
  [/^berichtigung börsengeb/, "FEE"],
  [/^(auszahlung|withdrawal|retrait)|^(debit|débit|belastung)$/, "CASH_WITHDRAWAL"],
  [/^(einzahlung|zahlung|payment|versement|vergütung|vergutung)/, "CASH_DEPOSIT"],
  [/depotgeb|custody|spesen|droits de garde|frais/, "FEE"],
  [/^(?=.*(zins|interest|intérêt)).*(belastung|sollzins|charge|débit)/, "FEE"],
  [/zins|interest|intérêt/, "INTEREST"],
  [/berichtigung|correction|umbuchung|spin.off|transfer/, "skippedOther"],
  [/^(rückzahlung|ruckzahlung|redemption|remboursement)/, "skippedOther"],
];

/** "Storno (Verkauf)", "Reversal (Sale)": takes back an operation, perhaps of an earlier file. */
const REVERSAL = /^(?:storno|reversal)\s*\((.*)\)$/;

/**
 * A reversal is judged by the words in its brackets, so "Reversal (Sale)" gives SELL like the sale
 * itself. Because the first match decides, "interest charge" is a FEE: its pattern stands before
 * the plain one for interest. A text that no pattern knows gives undefined.
 */
export const classifySwissquoteType = (type: string) => {
  const text = columnKey(type);
  const told = REVERSAL.exec(text)?.[1] ?? text;
  return TYPES.find(([pattern]) => pattern.test(told))?.[1];
};

/**
 * The names are asked for one by one, since a single one of a role's names is enough.
 */
const isNamed = (columns: readonly string[], role: Role) =>
  SWISSQUOTE_COLUMN_ALIASES[role].some((name) => hasColumns(columns, [name]));

/**
 * These five roles must all be named, in whichever language; the others may be absent.
 */
export function isSwissquoteHeader(columns: readonly string[]): boolean {
  const telling: Role[] = ["type", "price", "net", "order", "isin"];
  return telling.every((role) => isNamed(columns, role));
}

/** Thirteen columns with days, order numbers and ISINs in their places. */
function isPositional({ columns, rows }: ImportSheet): boolean {
  // An empty cell becomes an empty text, so that each place in a sample row still matches its
  // column.
  const sample = rows
    .slice(0, 25)
    .map((row) => columns.map((name) => cellText(row.get(name)) ?? ""));
  if (columns.length !== 13 || sample.length === 0) return false;
  const dated = sample.filter(([date = ""]) =>
    /^\d{1,2}[-.]\d{1,2}[-.]\d{4}(\s+\d{1,2}:\d{2}(:\d{2})?)?$/.test(date),
  );
  // Two of the first 25 rows must begin with a day, or one if there is a single row. An ISIN and
  // an order number need to turn up just once, because cash rows have no ISIN.
  return (
    dated.length >= Math.min(2, sample.length) &&
    sample.some((cells) => isIsin(cells[5])) &&
    sample.some(([, order = ""]) => /^\d{6,12}$/.test(order))
  );
}

/** The names that the roles' columns have in this file. */
function columnNames({ columns }: ImportSheet): ColumnNames<Role> {
  // Names count only if the header as a whole is known. A role that is not named takes the column
  // at its own place, but only among exactly thirteen: "isin", at place 5, takes the sixth. In a
  // longer file such a role gets no column, as the places may have shifted.
  const hasKnownHeader = isSwissquoteHeader(columns);
  const found = ROLES.map((role, place) => {
    const byPlace = columns.length === 13 ? columns.slice(place, place + 1) : [];
    const isKnown = hasKnownHeader && isNamed(columns, role);
    return [role, isKnown ? SWISSQUOTE_COLUMN_ALIASES[role] : byPlace];
  });
  return Object.fromEntries(found) as ColumnNames<Role>;
}

/**
 * A currency that is absent or unknown counts as Swiss francs.
 */
const currencyOf = (row: Row) => readCurrency(row.currency, SWISSQUOTE_CURRENCIES) ?? "CHF";

/** What the customer has paid or received in euros, for one unit of the trade's currency. */
function eurRateOf(row: Row): number | undefined {
  const net = readLocaleNumber(row.net);
  const netEur = readLocaleNumber(row.netInAccountCurrency);
  const isInEuros = readCurrency(row.accountCurrency) === "EUR";
  // A purchase of -300.00 dollars that took -250.00 euros gives 0.8333. A net amount of zero gives
  // no rate, which also avoids a division by zero.
  return isInEuros && net && netEur ? Math.abs(netEur / net) : undefined;
}

/**
 * Goes from what rows have in common to what each type requires, so the later branches can rely on
 * a date and a known type. Null stands for a row without any filled cell, which readTable passes
 * by without a message.
 */
function parseRow(row: Row, rowIndex: number): RowOutcome | null {
  if (Object.values(row).every((cell) => cellText(cell) === undefined)) return null;
  const date = readInstant(row.date);
  if (!date)
    return refused(i18n.t("brokerImport.row.dateInvalid", { date: cellText(row.date) ?? "" }));
  const typeText = cellText(row.type) ?? "";
  // The names "unknownType" and "skipped…" are also the last part of the key of the message shown,
  // so renaming one means renaming its text.
  const type = classifySwissquoteType(typeText) ?? "unknownType";
  // The euros of one currency become those of another.
  if (type === "skippedFx") return withoutOperation(i18n.t(`${TEXTS}.${type}`, { type: typeText }));
  const order = cellText(row.order);
  // Without an order number the row's place serves as key. Adding 2 counts from one and steps over
  // the header: the first row is 2.
  const key = order ?? `${NUMBERED}${rowIndex + 2}`;
  // All that no order has made shares one number.
  const referred = order && !/^0+$/.test(order) && { brokerReference: order };
  const [symbol, name, isinText] = [row.symbol, row.name, row.isin].map(cellText);
  const isin = isIsin(isinText) ? isinText : undefined;
  const deviseInstrument = currencyOf(row);
  // The name stands in for a ticker when neither symbol nor ISIN gives one. Cash rows may end up
  // with an empty ticker here, but their entries leave the security out.
  const ticker = tickerOfSecurity({ symbol, isin, currency: deviseInstrument }) ?? name ?? "";
  const named = { date, ...namedSecurity({ ticker, isin, instrumentName: name ?? ticker }) };
  const security = { ...named, ...referred, deviseInstrument, fxRate: 1 };
  const about = { key, ...named, deviseInstrument };
  // Unlike an exchange of currencies, such a line may change what is held, so it goes to the user
  // with what is known of the security.
  if (type === "unknownType" || type.startsWith("skipped")) {
    return passedOver(i18n.t(`${TEXTS}.${type}`, { type: typeText }), about);
  }
  const net = readLocaleNumber(row.net);
  const costs = readLocaleNumber(row.costs) ?? 0;
  const isReversal = REVERSAL.test(columnKey(typeText));

  if (type === "BUY" || type === "SELL") {
    const priceText = cellText(row.price) ?? "";
    // A price in percent is a share of a bond's face value and not money for one unit, so quantity
    // times price would not be its cost.
    if (priceText.includes("%")) {
      return passedOver(i18n.t(`${TEXTS}.skippedBond`, { name: name ?? symbol }), about);
    }
    // A missing quantity reads as 0 and is refused along with the negative ones.
    const quantity = readLocaleNumber(row.quantity) ?? 0;
    if (quantity <= 0) {
      return refused(
        i18n.t("brokerImport.row.quantityInvalid", {
          what: typeText,
          quantity: cellText(row.quantity) ?? "",
        }),
      );
    }
    if (isReversal) {
      if (net === undefined) {
        return refused(i18n.t("brokerImport.row.netMissing", { what: typeText }));
      }
      // The shares move against the operation taken back: reversing a sale of 10 brings 10 in,
      // reversing a purchase of 10 takes 10 out. The net amount needs no such turn, because the
      // file already gives it the opposite sign, as in -896.00 for a sale of 896.00.
      const shares = { ...named, quantity: type === "BUY" ? -quantity : quantity };
      const counterEntry = { ...sharesAlone(shares), ...referred, reason: "cancel" as const };
      const amounts = { amountEur: net, ...notedCurrency(deviseInstrument) };
      // An operation and its reversal have the same order number, so the key alone would not tell
      // them apart; the kind of id does.
      return { key, idKind: "cancel", entry: { ...counterEntry, ...amounts } };
    }
    // A missing price becomes -1 and is refused like a negative one, while a price of 0 passes.
    const priceLocal = readLocaleNumber(row.price) ?? -1;
    if (priceLocal < 0)
      return refused(i18n.t("brokerImport.row.priceInvalid", { what: typeText, price: priceText }));
    const amounts = { quantity, priceLocal, amount: net, costs: [costs] };
    // The net amount already contains the costs: 10 shares sold at 60.00 with costs of 4.00 give
    // 596.00. Without a net amount, quantity and price are all there is, and the costs are not in
    // them yet.
    const amountIs = net === undefined ? "withoutCosts" : "withCosts";
    const trade = { type, ...security, ...amounts, amountIs, amountsIn: deviseInstrument } as const;
    return { key, entry: tradeEntry(trade) };
  }
  if (type === "DIVIDEND") {
    if (net === undefined) {
      return refused(
        i18n.t("brokerImport.row.dividendNetInvalid", { amount: cellText(row.net) ?? "" }),
      );
    }
    // What the file calls costs is the tax withheld on a dividend. A net amount of 8.50 and costs
    // of 1.50 give 10.00 before tax.
    const tax = taxWithheldOn(net, costs);
    const amountLocal = net + tax;
    const taxes = tax !== 0 && { withholdingTaxEur: tax };
    const amounts = { amountLocal, amountEur: net, ...taxes, ...notedCurrency(deviseInstrument) };
    return { key, entry: { type, ...security, ...amounts } };
  }
  if (net === undefined) return refused(i18n.t("brokerImport.row.netMissing", { what: typeText }));
  if (type === "capitalPaidBack") {
    // No shares move here. The flag sets the money against the cost of the shares: 18 euros paid
    // back on shares that cost 350 leave 332.
    const paid = { amountEur: net, reason: "other", isCapitalPaidBack: true } as const;
    const entry = { type: "CORRECTION", ...named, ...referred, ...paid } as const;
    return { key, entry: { ...entry, ...notedCurrency(deviseInstrument) } };
  }
  // Withdrawals and fees are booked as negative and deposits as positive, whichever sign the file
  // gives. Interest and reversals keep the sign of the file, since it alone tells their direction.
  const leaves = type === "CASH_WITHDRAWAL" || type === "FEE";
  const enters = type === "CASH_DEPOSIT";
  return {
    key,
    entry: {
      type: type as "FEE",
      date,
      // Interest is charged too.
      amountEur: isReversal || !(leaves || enters) ? net : leaves ? -Math.abs(net) : Math.abs(net),
      ...notedCurrency(deviseInstrument),
      ...referred,
    },
  };
}

function readTable(sheet: ImportSheet, collector: Collector): WholeFile {
  const read = createRowReader(sheet, columnNames(sheet));
  const currencies = new Set<string>();
  for (const [index, cells] of sheet.rows.entries()) {
    const row = read(cells);
    const outcome = parseRow(row, index);
    if (!outcome) continue;
    const eurRate = eurRateOf(row);
    // Only rows that became entries count, so a line passed over adds no currency to the file's
    // list.
    if (outcome.entry) currencies.add(currencyOf(row));
    // This is the rate the account really got, not one of the market: 8.50 dollars that brought
    // 7.00 euros give 0.8235.
    if (outcome.entry?.amountsIn && eurRate) outcome.entry.eurRate = eurRate;
    // All that no order has made shares one number.
    const hasOrder = /[1-9]/.test(cellText(row.order) ?? "");
    // The content goes along where the key cannot tell rows apart: two issues of rights under
    // 00000000 remain two questions.
    collector.add(index, { ...outcome, content: hasOrder ? undefined : contentOf(row) });
  }
  return {
    notices: [collector.hasIsinTickers() && isinNotice(swissquoteImporter.displayName)],
    meta: { nonEurCurrencies: foreignCurrencies(currencies) },
  };
}

export const swissquoteImporter: BrokerImporter = {
  id: "swissquote",
  displayName: "Swissquote",
  isNewestFirst: true,
  // Only the first sheet of a CSV file is looked at. The shape of the columns is the second
  // chance, for a header in words that are not listed.
  detect: ({ fileFormat, sheets: [sheet] }) =>
    fileFormat === "csv" &&
    sheet !== undefined &&
    (isSwissquoteHeader(sheet.columns) || isPositional(sheet)),
  parse: (file, accountId) => parseTable(swissquoteImporter, file, accountId, readTable),
};
