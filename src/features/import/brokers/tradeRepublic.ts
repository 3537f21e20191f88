/*
 * Imports two kinds of Trade Republic export. The header decides between them: a file of the app
 * goes to collectTradeRepublicApp, an older statement is read row by row here. In a statement the
 * word for the type is looked up first, and the checks for that type then lead to an entry, a
 * refusal, a question or a message. A row is keyed by its reference or else by its content, never
 * by its place, so it keeps its key when another file contains it again.
 */
import type { TransactionType } from "../../../core/journal/records";
import { i18n } from "../../../i18n/i18n";
import type { AboutRow, BrokerImporter, ImportSheet } from "../records";
import {
  type Cells,
  cellText,
  columnKey,
  createRowReader,
  filledRows,
  normalizeHeader,
} from "../toolbox/cells";
import {
  type Collector,
  passedOver,
  type RowOutcome,
  refused,
  withoutOperation,
} from "../toolbox/collector";
import { readInstant } from "../toolbox/dates";
import { contentKey } from "../toolbox/ids";
import { readLocaleNumber, taxWithheldOn } from "../toolbox/numbers";
import { parseTable } from "../toolbox/parseTable";
import { isinNotice, namedSecurity } from "../toolbox/securities";
import { notedCurrency, tradeEntry } from "../toolbox/trades";
import { collectTradeRepublicApp, isTradeRepublicAppHeader } from "./tradeRepublicApp";

const TEXTS = "brokerImport.tradeRepublic";

const COLUMNS = {
  type: ["Type", "Typ", "Type opération"],
  status: ["Status", "Statut"],
  date: ["Date", "Datum", "Date d'opération", "Timestamp"],
  time: ["Time", "Zeit", "Heure"],
  isin: ["ISIN"],
  name: ["Asset", "Asset Name", "Nom", "Valeur", "Name"],
  shares: ["Shares", "Anzahl", "Quantité", "Quantity", "Parts", "Stück"],
  price: ["Price", "Kurs", "Prix", "Rate"],
  amount: ["Amount", "Betrag", "Montant", "Value", "Wert", "Valeur"],
  debit: ["Debit", "Débit"],
  credit: ["Credit", "Crédit"],
  currency: ["Currency", "Währung", "Devise"],
  fee: ["Fee", "Gebühr", "Frais", "Commission", "Fees", "Gebühren"],
  tax: ["Tax", "Steuer", "Impôt", "TaxAmount", "Taxes", "Steuern", "Impôts / Taxes"],
  // A note is the user's own: twelve savings plans may carry the same one.
  reference: ["Reference", "Order ID", "Ordre ID", "ID"],
} as const;

type Row = Cells<keyof typeof COLUMNS>;

/**
 * Texts are compared whole, not by the words they contain: "interest" is INTEREST, "interest
 * charge" a FEE, "tax" a FEE and "tax refund" a CORRECTION. A new entry must be written in the
 * form columnKey gives, or it is never found.
 */
const KEYWORDS: Partial<Record<TransactionType, readonly string[]>> = {
  BUY: ["trade buy", "buy", "purchase", "kauf", "achat", "sparplan", "savings plan"],
  SELL: ["trade sell", "sell", "sale", "verkauf", "vente"],
  DIVIDEND: ["dividend", "dividende", "dividendes", "dividend cash"],
  INTEREST: ["interest", "zinsen", "intérêts", "interets"],
  CASH_DEPOSIT: ["deposit", "einzahlung", "versement", "dépôt", "depot", "einlage"],
  CASH_WITHDRAWAL: ["withdrawal", "auszahlung", "retrait", "removal", "entnahme"],
  FEE: [
    "fee",
    "fees",
    "gebühr",
    "gebuehr",
    "gebühren",
    "gebuehren",
    "frais",
    "tax",
    "taxes",
    "steuer",
    "steuern",
    "impôts / taxes",
    "frais d'intérêts",
    "interest charge",
    "zinsbelastung",
  ],
  CORRECTION: [
    "tax refund",
    "steuererstattung",
    "fees refund",
    "gebührenerstattung",
    "remboursement de frais",
    "remboursement impôts / taxes",
  ],
};

/**
 * Turned round for the lookup, from word to type. A word listed under two types would silently go
 * to the later one.
 */
const TYPES = new Map(
  Object.entries(KEYWORDS).flatMap(([type, words]) =>
    words.map((word) => [word, type as TransactionType]),
  ),
);

export const classifyTradeRepublicType = (text: string) => TYPES.get(columnKey(text));

const MICRO_INVESTMENTS = ["roundup", "round up", "saveback"];

/** A cell of figures alone is a shifted column, and no name. */
function nameOf({ name }: Row): string | undefined {
  const text = cellText(name);
  return text && !/^-?[\d.,\s]+$/.test(text) ? text : undefined;
}

/**
 * A single amount wins over debit and credit, even if it is 0. Otherwise it is money in less money
 * out: a debit of 50 without a credit gives -50. Undefined means that no figure was readable,
 * which the callers tell apart from 0.
 */
function amountOf({ amount, debit, credit }: Row): number | undefined {
  const whole = readLocaleNumber(amount);
  if (whole !== undefined) return whole;
  const [out, into] = [readLocaleNumber(debit), readLocaleNumber(credit)];
  return out === undefined && into === undefined ? undefined : (into ?? 0) - (out ?? 0);
}

/** What a security's row tells may change its figures: the user is asked. */
function aboutUnknown(row: Row, date: string, type: string): AboutRow | undefined {
  const isin = cellText(row.isin);
  // Without an ISIN there is no security to ask about, and the row gets a message alone.
  if (!isin) return undefined;
  const figures = [readLocaleNumber(row.shares), amountOf(row)] as const;
  // The shares and the amount are part of the key, so two rows of one day and security remain two
  // questions if their figures differ.
  const key = cellText(row.reference) ?? contentKey(date, type, isin, ...figures);
  return { date, key, ...namedSecurity({ ticker: isin, isin, instrumentName: nameOf(row) }) };
}

const readTradeRepublicDate = ({ date, time }: Row) => readInstant(date, time);

/**
 * The order of the checks counts. A row with another status, a micro-investment or an unknown type
 * is answered before a date is required, so an unreadable date does not turn it into a refusal.
 */
export function parseTradeRepublicRow(row: Row): RowOutcome {
  const typeText = cellText(row.type);
  if (!typeText) return refused(i18n.t("brokerImport.row.typeMissing"));
  const status = cellText(row.status);
  // A row without a status counts as executed.
  if (status && status.toLowerCase() !== "executed") {
    return withoutOperation(i18n.t(`${TEXTS}.skippedStatus`, { status }));
  }
  // None of these words is among the types, so without this check they would be reported as
  // unknown.
  if (MICRO_INVESTMENTS.includes(columnKey(typeText))) {
    return passedOver(i18n.t(`${TEXTS}.skippedMicroInvest`, { type: typeText }));
  }
  const type = classifyTradeRepublicType(typeText);
  const date = readTradeRepublicDate(row);
  if (!type) {
    const text = i18n.t(`${TEXTS}.unknownType`, { type: typeText });
    return passedOver(text, date ? aboutUnknown(row, date, typeText) : undefined);
  }
  if (!date)
    return refused(i18n.t("brokerImport.row.dateUnreadable", { date: cellText(row.date) ?? "" }));

  const isin = cellText(row.isin);
  const shares = readLocaleNumber(row.shares);
  const amount = amountOf(row);
  // The key contains the type found and not the word in the file, so "Kauf" and "Achat" give one
  // key if the other values agree.
  const key = cellText(row.reference) ?? contentKey(date, type, isin, shares, amount);
  // A statement without a currency is taken to be in euros.
  const currency = cellText(row.currency)?.toUpperCase() ?? "EUR";
  // The ISIN serves as ticker too. Without one this stays empty, which only trades and dividends
  // refuse.
  const security = isin && {
    ...namedSecurity({ ticker: isin, isin, instrumentName: nameOf(row) }),
    deviseInstrument: currency,
    fxRate: 1,
  };

  if (type === "BUY" || type === "SELL") {
    if (!security) return refused(i18n.t("brokerImport.row.isinMissing"));
    if (shares === undefined) return refused(i18n.t(`${TEXTS}.qtyInvalid`));
    // The type tells the direction, so a sale written as -5 shares is a quantity of 5.
    const quantity = Math.abs(shares);
    // Such a remnant of rounding moves nothing, and it would be of no use as a divisor for a
    // price.
    if (quantity < 1e-9)
      return withoutOperation(i18n.t(`${TEXTS}.skippedZeroQty`, { type: typeText }));
    const paid = amount === undefined ? undefined : Math.abs(amount);
    const priceLocal = readLocaleNumber(row.price);
    // One of price and amount is enough; a row is refused only when both are missing.
    if ((priceLocal ?? paid) === undefined) return refused(i18n.t("brokerImport.row.priceMissing"));
    // The tax on a trade is booked among its costs, next to the fee.
    const costs = [readLocaleNumber(row.fee), readLocaleNumber(row.tax)];
    const trade = { ...security, quantity, priceLocal, amount: paid, costs };
    return { key, entry: tradeEntry({ type, date, ...trade, amountsIn: currency }) };
  }

  if (type === "DIVIDEND") {
    if (!security) return refused(i18n.t("brokerImport.row.dividendIsinMissing"));
    // A dividend taken back stays negative.
    const amountEur = amount ?? 0;
    const tax = readLocaleNumber(row.tax);
    // An empty tax cell adds neither field, while a 0 that was read adds both.
    const taxes = tax !== undefined && {
      withholdingTaxEur: taxWithheldOn(amountEur, tax),
      untoldTax: "kind" as const,
    };
    const amounts = { amountLocal: amountEur, amountEur, ...taxes, ...notedCurrency(currency) };
    return { key, entry: { type, date, ...security, ...amounts } };
  }

  if (type === "CORRECTION") {
    if (amount === undefined) return refused(i18n.t("brokerImport.row.correctionMissing"));
    // The sign of the file stays, since a correction may go either way. An ISIN is noted if there
    // is one but is not required.
    const about = isin && { ticker: isin };
    return { key, entry: { type, date, amountEur: amount, reason: "other", ...about } };
  }

  if (amount === undefined) return refused(i18n.t("brokerImport.row.cashMissing"));
  // The type decides the sign: a withdrawal written as 50 or as -50 is booked as -50, and deposits
  // and interest are always positive.
  const leaves = type === "CASH_WITHDRAWAL" || type === "FEE";
  const amountEur = leaves ? -Math.abs(amount) : Math.abs(amount);
  return { key, entry: { type: type as "FEE", date, amountEur } };
}

function isTradeRepublicHeader(columnNames: readonly string[]): boolean {
  const names = columnNames.map(columnKey);
  const has = (...wanted: string[]) => wanted.some((name) => names.includes(name));
  const mentions = (word: string) => names.some((name) => name.includes(word));
  // A column for a ticker or symbol speaks for another bank's file. It is accepted all the same if
  // there is a timestamp, or a debit together with a credit.
  const isOfAnother = mentions("ticker") || mentions("symbol") || has("symbole");
  return (
    names.some((name) => name.startsWith("isin") || name.endsWith("isin")) &&
    has("type", "typ") &&
    has("date", "datum", "date d'opération", "timestamp") &&
    !has("id client", "cpte ouverture", "product") &&
    (!isOfAnother || has("timestamp") || (has("debit") && has("credit")))
  );
}

/**
 * Many banks have a date, a type and an ISIN. This one adds a note of its own, pays in euros alone, and has no
 * figures under names such as these.
 */
function isStatement({ columns, rows }: ImportSheet): boolean {
  const names = columns.map(columnKey);
  // Uses the same columns as collectStatement, so the currency tested here is the one booked
  // later. An empty cell passes as euros, but a single row in another currency rejects the whole
  // sheet.
  const read = createRowReader({ columns }, COLUMNS, normalizeHeader);
  return (
    isTradeRepublicHeader(columns) &&
    names.some((name) => ["note", "notiz", "timestamp"].includes(name)) &&
    !names.some((name) => /^(cours|(montant|amount|total|prix|price) .+)$/.test(name)) &&
    rows.every((cells) => (cellText(read(cells).currency)?.toUpperCase() ?? "EUR") === "EUR")
  );
}

function collectStatement(sheet: ImportSheet, collector: Collector): void {
  const read = createRowReader(sheet, COLUMNS, normalizeHeader);
  for (const [index, cells] of filledRows(sheet)) {
    collector.add(index, parseTradeRepublicRow(read(cells)));
  }
}

/** The export of the app, or the older one of statements. */
export const tradeRepublicImporter: BrokerImporter = {
  id: "tr",
  displayName: "Trade Republic",
  accountColumns: ["account_type"],
  mainAccountId: "DEFAULT",
  // Only CSV files qualify, and only their first sheet is looked at.
  detect: ({ fileFormat, sheets: [sheet] }) =>
    fileFormat === "csv" &&
    sheet !== undefined &&
    (isTradeRepublicAppHeader(sheet.columns) || isStatement(sheet)),
  parse: (file, accountId) =>
    parseTable(tradeRepublicImporter, file, accountId, (sheet, collector) => {
      // The header of the app is asked for first, as in detect, so a sheet that fits both
      // descriptions is read as the app's.
      const isOfApp = isTradeRepublicAppHeader(sheet.columns);
      (isOfApp ? collectTradeRepublicApp : collectStatement)(sheet, collector);
      // The notice comes with each file, because securities of a statement have their ISIN for a
      // ticker.
      return { notices: [isinNotice("Trade Republic")] };
    }),
};
