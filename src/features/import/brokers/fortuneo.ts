/*
 * Reads the CSV export of a Fortuneo securities account and turns each row into a journal entry, a
 * refusal or a question to the user. Control runs in two passes: readOperations first reads all
 * rows into an Operation or an early outcome, then outcomeOf decides on each Operation with the
 * whole list at hand, because an exchange is told by two rows together. The kind of a row comes
 * from the words of its operation text, and a cancelled row keeps the kind of the row it takes
 * back. Each outcome goes to the collector together with the content of its row.
 */
import { i18n } from "../../../i18n/i18n";
import type { BrokerImporter, ImportSheet } from "../records";
import {
  type Cells,
  cellText,
  contentOf,
  createRowReader,
  filledRows,
  hasWord,
  normalizeHeader,
} from "../toolbox/cells";
import { passedOver, type RowOutcome, refused } from "../toolbox/collector";
import { readDay } from "../toolbox/dates";
import { readLeadingNumber } from "../toolbox/numbers";
import { isCsvWith, parseTable } from "../toolbox/parseTable";
import { ARRIVAL_WORDS, sharesAlone, sharesReceived } from "../toolbox/shares";
import { notedCurrency, tradeEntry } from "../toolbox/trades";

const TEXTS = "brokerImport.fortuneo";

/**
 * Each field lists the headings under which its column is looked for.
 */
const COLUMNS = {
  label: ["libellé"],
  operation: ["Opération", "Operation"],
  date: ["Date", "Date opération"],
  quantity: ["Qté", "Qte", "Quantité"],
  price: ["Prix d'éxé", "Prix d'exé", "Prix d'exécution", "Cours"],
  gross: ["Montant brut"],
  fee: ["Courtage/Prélèvement", "Courtage", "Frais"],
  net: ["Montant net", "Net"],
  currency: ["Devise"],
} as const;

type Row = Cells<keyof typeof COLUMNS>;

type Kind =
  | "BUY"
  | "SELL"
  | "DIVIDEND"
  | "CASH_DEPOSIT"
  | "CASH_WITHDRAWAL"
  /** A dividend that will be paid some days later. */
  | "announcement"
  | "purchaseTax"
  | "freeShares"
  /** From another broker. */
  | "arrival"
  /** One of two rows: so many shares have become so many. */
  | "exchange"
  | "unsure";

/**
 * The first match wins, so the order matters. "detachement coupon amortissement" must come before
 * the announcements, and these before DIVIDEND, whose word "coupons" they contain as well;
 * otherwise an announced coupon would be booked as paid. The words are written without accents or
 * hyphens, yet "SCRIPT-PARTS" is found by "script parts".
 */
const OPERATIONS: readonly (readonly [Kind, readonly string[]])[] = [
  ["unsure", ["detachement coupon amortissement", "souscription avec droit"]],
  ["announcement", ["ost de creation de coupons"]],
  ["purchaseTax", ["taxe transac finan"]],
  ["freeShares", ["attribution automatique"]],
  ["arrival", ARRIVAL_WORDS],
  ["exchange", ["echange automatique"]],
  ["BUY", ["achat", "achats", "script parts sicav externe"]],
  ["SELL", ["vente", "ventes", "rachat", "rachats"]],
  ["DIVIDEND", ["div", "dividende", "dividendes", "coupon", "coupons", "dist", "distribution"]],
  ["CASH_DEPOSIT", ["versement", "versements", "virement entrant"]],
  ["CASH_WITHDRAWAL", ["retrait", "retraits", "virement sortant"]],
];

/** By whole words: custody fees called "FRAIS DIVERS" are no dividend. */
export function classifyFortuneoOperation(text: string): Kind | undefined {
  // "RACHAT" contains the letters of "achat" but is another word, so a redemption is found as
  // SELL. Without a match the answer is undefined, and the user is asked.
  return OPERATIONS.find(([, words]) => hasWord(text, words))?.[0];
}

/** The export names no symbol: the cleaned name stands for it. */
export function fortuneoPlaceholderTicker(label: string): string {
  // NFD splits an accented letter into the letter and its mark, and the marks are then dropped:
  // "Société d'Été" becomes "SOCIETE DETE". Stored keys contain this result, so a change here
  // would give known rows new keys.
  const letters = label.normalize("NFD").replace(/[\u0300-\u036f]/g, "");
  return letters
    .replace(/[^A-Za-z0-9\s.-]/g, "")
    .replace(/\s+/g, " ")
    .trim()
    .toUpperCase();
}

/** Loyalty shares, and those that came for rights, are the share itself. */
const withoutLine = (label: string) => label.replace(/\s+(PF\d+|DS)$/i, "");

const parseFortuneoDate = (text: string) =>
  /^\d{1,2}\/\d{1,2}\/\d{4}$/.test(text) ? readDay(text) : undefined;
/** The unit may stand behind the figure. */
const parseFortuneoNumber = readLeadingNumber;

/**
 * One row whose date and kind could be read. The amounts keep the signs of the file, except the
 * fee, and may still be missing: each outcome function checks those it needs.
 */
interface Operation {
  row: number;
  kind: Kind;
  /** Takes an earlier row back. */
  isUndone: boolean;
  text: string;
  date: string;
  /**
   * Made of the line in the file, the date and the ticker.
   */
  key: string;
  security: { ticker: string; instrumentName: string };
  /**
   * 0 when the cell can't be read, which tradeOutcome refuses.
   */
  quantity: number;
  price: number | undefined;
  gross: number | undefined;
  /** What the broker or the state has kept. */
  fee: number;
  net: number | undefined;
  /** Of the security: all amounts but its price are in euros. */
  currency: string;
  /**
   * Kept so that a refusal can quote a cell as it was written.
   */
  cells: Row;
}

/** The user is asked what it was. */
function unknown({
  text,
  date,
  key,
  security,
  currency,
}: Pick<Operation, "text" | "date" | "key" | "security" | "currency">): RowOutcome {
  const about = { date, key, ...security, deviseInstrument: currency };
  return passedOver(i18n.t(`${TEXTS}.unknownOp`, { op: text }), about);
}

function readOperation(cells: Row, row: number): Operation | RowOutcome {
  const dateText = cellText(cells.date) ?? "";
  const date = parseFortuneoDate(dateText);
  // The date is checked first because the key and each later outcome need it.
  if (!date) return refused(i18n.t("brokerImport.row.dateInvalid", { date: dateText }));
  const text = cellText(cells.operation) ?? "";
  const label = cellText(cells.label) ?? "";
  const ticker = fortuneoPlaceholderTicker(withoutLine(label));
  const key = `${row + 2}-${date}-${ticker}`;
  const security = { ticker, instrumentName: withoutLine(label) || ticker };
  const currency = cellText(cells.currency)?.toUpperCase() ?? "EUR";
  const kind = classifyFortuneoOperation(text);
  if (!kind) return unknown({ text, date, key, security, currency });
  return {
    row,
    kind,
    isUndone: normalizeHeader(text).startsWith("annul"),
    text,
    date,
    key,
    security,
    quantity: parseFortuneoNumber(cells.quantity) ?? 0,
    price: parseFortuneoNumber(cells.price),
    gross: parseFortuneoNumber(cells.gross),
    fee: Math.abs(parseFortuneoNumber(cells.fee) ?? 0),
    net: parseFortuneoNumber(cells.net),
    currency,
    cells,
  };
}

/**
 * Tells the two results apart by the field "kind" alone, so a RowOutcome must not get a field of
 * that name.
 */
const isOperation = (read: Operation | RowOutcome): read is Operation => "kind" in read;

/** The price is in the security's currency, and what it cost in euros: together they tell the rate. */
function priceOf({ kind, price = 0, quantity, net, fee, currency }: Operation) {
  // The net amount of a purchase includes the fee and that of a sale has lost it: 505 - 5 = 500
  // for a purchase, 598 + 2 = 600 for a sale.
  const valueEur = Math.abs(net ?? 0) + (kind === "BUY" ? -fee : fee);
  // Euros for one unit of the currency: 500 / (10 × 60) = 0.8333. The caller has refused a
  // quantity of 0, and the test for a price above 0 below discards the result of dividing by a
  // price of 0.
  const fxRate = valueEur / (quantity * price);
  const isForeign = currency !== "EUR" && price > 0 && valueEur > 0 && Math.abs(fxRate - 1) > 0.001;
  if (isForeign) return { priceLocal: price, deviseInstrument: currency, fxRate };
  // Reached for euros, and for another currency when no usable rate came out, as with a rate
  // within 0.001 of 1. The price is then what one share cost in euros, or the one written if no
  // amount is known.
  const priceLocal = currency === "EUR" || !(valueEur > 0) ? price : valueEur / quantity;
  return { priceLocal, deviseInstrument: "EUR" };
}

function tradeOutcome(operation: Operation, type: "BUY" | "SELL"): RowOutcome {
  // A missing price becomes -1 and is refused below, while a written price of 0 passes.
  const { key, date, security, quantity, price = -1, fee, net, text, cells, isUndone } = operation;
  if (quantity <= 0) {
    const qty = cellText(cells.quantity) ?? "";
    return refused(i18n.t(`${TEXTS}.invalidQty`, { op: text, qty }));
  }
  if (price < 0) {
    const values = { what: text, price: cellText(cells.price) ?? "" };
    return refused(i18n.t("brokerImport.row.priceInvalid", values));
  }
  if (isUndone) {
    // Shares bought go away again and shares sold come back. The cancelled purchase of 5 for 502
    // gives -5 shares and 502 in cash.
    const taken = { ...security, date, quantity: type === "BUY" ? -quantity : quantity };
    return { key, entry: { ...takenBack(taken), amountEur: net ?? 0 } };
  }
  const named = { type, date, ...security, quantity, ...priceOf(operation) };
  return { key, entry: tradeEntry({ ...named, amount: net, costs: [fee] }) };
}

function dividendOutcome(operation: Operation): RowOutcome {
  const { key, date, security, gross = 0, net, cells } = operation;
  if (net === undefined) {
    const amount = cellText(cells.net) ?? "";
    return refused(i18n.t("brokerImport.row.dividendNetInvalid", { amount }));
  }
  // 100 before tax and 70 received make 30 of tax. For a coupon taken back, -100 and -70 make -30,
  // which undoes it. A missing gross amount counts as 0 and gives no tax.
  const taxEur = Math.abs(gross) > Math.abs(net) ? gross - net : 0;
  return {
    key,
    entry: {
      type: "DIVIDEND",
      date,
      ...security,
      // A coupon taken back stays negative.
      amountLocal: net + taxEur,
      deviseInstrument: "EUR",
      fxRate: 1,
      amountEur: net,
      ...(taxEur !== 0 && { withholdingTaxEur: taxEur, untoldTax: "kind" as const }),
    },
  };
}

function cashOutcome(operation: Operation, type: "CASH_DEPOSIT" | "CASH_WITHDRAWAL"): RowOutcome {
  const { key, date, net, text, cells, currency } = operation;
  if (net === undefined) {
    const amount = cellText(cells.net) ?? "";
    return refused(i18n.t("brokerImport.row.netInvalid", { what: text, amount }));
  }
  // The kind of the row decides the sign, whatever sign the file wrote.
  const amountEur = type === "CASH_DEPOSIT" ? Math.abs(net) : -Math.abs(net);
  return { key, entry: { type, date, amountEur, ...notedCurrency(currency) } };
}

/**
 * The caller gives the sign of the quantity. The reason comes last so that it replaces one set by
 * sharesAlone.
 */
const takenBack = (shares: Parameters<typeof sharesAlone>[0]) =>
  ({ ...sharesAlone(shares), reason: "cancel" }) as const;

/** Neither of the two rows says whether its shares went or came: another file may tell which were held. */
function exchangeOutcome(operation: Operation, all: readonly Operation[]): RowOutcome {
  const { key, date, security, quantity, isUndone } = operation;
  const rows = all.filter((other) => other.kind === "exchange" && other.date === date);
  // Only exactly two exchange rows on one day make a pair. With one, three or more, nothing tells
  // which belong together, so the user is asked, as he is for a cancelled exchange.
  if (rows.length !== 2 || isUndone) return unknown(operation);
  // Sorted, so that both rows build the same identifier whichever is read first; it is what ties
  // them together.
  const names = rows.map((row) => row.security.ticker).sort();
  const brokerCorporateActionId = [date, ...names].join(" ");
  const shares = { ...security, quantity, isSideUntold: true, brokerCorporateActionId };
  return { key, entry: { type: "MERGER", date, ...shares } };
}

function outcomeOf(operation: Operation, all: readonly Operation[]): RowOutcome {
  const { kind, key, date, security, quantity, net = 0, isUndone } = operation;
  // Used for free shares and arrivals. Trades get the operation itself and set their own sign.
  const shares = { date, ...security, quantity: isUndone ? -quantity : quantity };
  // Each kind returns from its case, so the compiler complains if a new Kind has none.
  switch (kind) {
    case "BUY":
    case "SELL":
      return tradeOutcome(operation, kind);
    case "DIVIDEND":
      return dividendOutcome(operation);
    case "CASH_DEPOSIT":
    case "CASH_WITHDRAWAL":
      return cashOutcome(operation, kind);
    case "announcement":
      // Nothing is booked, because the payment has a row of its own: booking both would count a
      // dividend of 100 twice. A cancelled announcement needs nothing either.
      return {};
    // The amount is negative when paid. It names the security because the tax belongs to the cost
    // of its shares: 1,002 + 4 = 1,006 in the tests.
    case "purchaseTax": {
      const tax = { amountEur: net, reason: "other", isPurchaseTax: true } as const;
      return { key, entry: { type: "CORRECTION", date, ...security, ...tax } };
    }
    case "freeShares":
      return { key, entry: isUndone ? takenBack(shares) : sharesAlone(shares) };
    case "arrival":
      return { key, entry: isUndone ? takenBack(shares) : sharesReceived(shares) };
    case "exchange":
      return exchangeOutcome(operation, all);
    case "unsure":
      return unknown(operation);
  }
}

function readOperations(sheet: ImportSheet) {
  const read = createRowReader(sheet, COLUMNS);
  // The content is taken for refused rows too, since each row hands it to the collector.
  return Array.from(filledRows(sheet), ([row, line]) => {
    const cells = read(line);
    return { row, read: readOperation(cells, row), content: contentOf(cells) };
  });
}

export const fortuneoImporter: BrokerImporter = {
  id: "fortuneo",
  displayName: "Fortuneo",
  hasOnlyNames: true,
  tellsNoPayments: true,
  isNewestFirst: true,
  // The label, operation and net columns plus one spelling of the execution price must be there.
  // Case doesn't matter, but accents do.
  detect: (file) =>
    isCsvWith(file, (columns) => {
      const names = columns.map((name) => name.toLowerCase());
      const prices = ["prix d'éxé", "prix d'exé", "prix d'exécution"];
      return (
        ["libellé", "opération", "montant net"].every((name) => names.includes(name)) &&
        prices.some((name) => names.includes(name))
      );
    }),
  parse: (file, accountId) =>
    parseTable(fortuneoImporter, file, accountId, (sheet, collector) => {
      const rows = readOperations(sheet);
      // The complete list must exist before the first outcome is made, or the first row of an
      // exchange wouldn't find the second.
      const operations = rows.flatMap(({ read }) => (isOperation(read) ? read : []));
      for (const { row, read, content } of rows) {
        const outcome = isOperation(read) ? outcomeOf(read, operations) : read;
        collector.add(row, { ...outcome, content });
      }
      return {};
    }),
};
