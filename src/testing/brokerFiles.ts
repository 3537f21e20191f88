/*
 * Writes one true history as the text of several brokers' exports, each with its own columns,
 * language and gaps. brokerFile picks a form, asks it for the rows of each operation, and joins
 * them under the header. Moves of shares between brokers take a separate path, which a form may
 * lack. What a form can't tell yields an empty list of rows, so the same history leaves different
 * knowledge in different files. Nothing is kept between calls, and operations must come oldest
 * first for the order of rows to be right.
 */
import {
  type Broker,
  isCrypto,
  isMove,
  isPayment,
  type Move,
  type Operation,
  type Security,
  type Split,
  type Trade,
} from "./trueHistory";

/*
 * Files as the brokers' customers download them, made of what really happened.
 */

/** What one dollar is worth in all tests of true histories. */
export const EUR_PER_USD = 0.8;

type FileForm = Broker | "tradeRepublicStatement";

interface FileOptions {
  /** Saxo's customers choose their columns. */
  withoutIsin?: boolean;
}

/**
 * Only the decimal point changes and thousands aren't grouped: 1234.5 becomes 1234,50.
 */
const comma = (amount: number, decimals = 2) => amount.toFixed(decimals).replace(".", ",");
const dayFirst = (day: string) => day.split("-").reverse().join("/");
const symbolOnly = (symbol: string) => symbol.split(".")[0] ?? "";
const fullName = ({ name, legalForm }: Security) => `${name} ${legalForm}`.trim();
/**
 * Prices are kept in euros, so a share quoted in dollars is converted back: 80 euros at 0.8 are
 * 100 dollars.
 */
const localPrice = ({ priceEur, security }: Trade) =>
  security.currency === "USD" ? priceEur / EUR_PER_USD : priceEur;
/**
 * Ten shares split 1 to 4 add 10 * 4 / 1 - 10 = 30. A regrouping gives a negative number, and a
 * broker that holds none gives 0.
 */
const sharesAdded = ({ held, from, to }: Split, broker: Broker) =>
  ((held[broker] ?? 0) * to) / from - (held[broker] ?? 0);

/**
 * Cells aren't escaped, so none may contain a double quote.
 */
const quoted = (cells: readonly (string | number)[]) => cells.map((cell) => `"${cell}"`).join(",");

/** What nobody but one of them tells is left out. */
type Booked = Exclude<Operation, Move>;

/**
 * The figures must be exactly four cells: shares, price, amount and fee. With five cells before
 * the security, three about it and eleven at the end, they fill the 23 columns of the header.
 */
function tradeRepublicLine(
  operation: Operation,
  [category, kind]: readonly [string, string],
  figures: readonly (string | number)[],
): string {
  const { id, day } = operation;
  // The id sets the minute, so operations of one day differ in time as long as their ids differ
  // modulo 60: id 61 gives 16:01.
  const time = `${day}T16:${String(id % 60).padStart(2, "0")}:00.000Z`;
  const { name, isin, symbol } = isPayment(operation) ? NOTHING : operation.security;
  const isOfCrypto = isCrypto({ isin });
  // A crypto-asset is told by its symbol without the currency, where other securities have their
  // ISIN.
  const about = [isOfCrypto ? "CRYPTO" : "", name, isOfCrypto ? symbol.replace("-USD", "") : isin];
  const end = ["", "EUR", "", "", "", "", `id-${id}`, "", "", "", ""];
  return quoted([time, day, "DEFAULT", category, kind, ...about, ...figures, ...end]);
}

/**
 * It may stand below the function that reads it, since that function runs only once the module is
 * loaded.
 */
const NOTHING = { name: "", isin: "", symbol: "" };

/** By its ISIN alone; a split by the shares that were added. */
function tradeRepublicRow(operation: Booked): string[] {
  const { type, amountEur } = operation;
  const row = (...told: [[string, string], (string | number)[]]) => [
    tradeRepublicLine(operation, ...told),
  ];
  if (isPayment(operation)) {
    // The direction follows the sign of the amount here, while the other forms go by the type.
    const kind = amountEur > 0 ? "CUSTOMER_INBOUND" : "CUSTOMER_OUTBOUND_REQUEST";
    return row(["CASH", kind], ["", "", amountEur.toFixed(2), ""]);
  }
  if (operation.type === "DIVIDEND") {
    return row(["CASH", type], ["", "", amountEur.toFixed(2), ""]);
  }
  if (operation.type === "SPLIT") {
    // Whoever held nothing at this broker on the day of the split gets no row.
    const added = sharesAdded(operation, "tradeRepublic");
    return added === 0 ? [] : row(["CORPORATE_ACTION", type], [added.toFixed(10), "", "", ""]);
  }
  const { quantity, priceEur, feeEur } = operation;
  const sign = type === "BUY" ? 1 : -1;
  const shares = (sign * quantity).toFixed(10);
  // Shares and money have opposite signs: buying 4 at 20 gives 4 shares and -80.00, selling them
  // -4 and 80.00. The fee isn't part of this value but stands in its own column as a negative
  // number.
  const value = (-sign * quantity * priceEur).toFixed(2);
  const fee = feeEur === 0 ? "" : (-feeEur).toFixed(2);
  return row(["TRADING", type], [shares, priceEur.toFixed(6), value, fee]);
}

/** Shares from another broker, without a price. */
function tradeRepublicArrival(move: Move): string[] {
  const figures = [move.quantity.toFixed(10), "", "", ""];
  // Only arrivals are told; a departure leaves no trace in this file.
  return move.type === "ARRIVAL"
    ? [tradeRepublicLine(move, ["DELIVERY", "FREE_RECEIPT"], figures)]
    : [];
}

/** The same broker's older export: no references, no splits. */
function tradeRepublicStatementRow(operation: Booked): string[] {
  const { day, type, amountEur } = operation;
  if (operation.type === "SPLIT") return [];
  if (isPayment(operation)) {
    const kind = operation.type === "CASH_DEPOSIT" ? "Deposit" : "Withdrawal";
    return [`${day},${kind},,,,,${amountEur.toFixed(2)},,,EUR,,Executed`];
  }
  const { isin, name } = operation.security;
  if (operation.type === "DIVIDEND") {
    return [`${day},Dividend,${isin},${name},,,${amountEur.toFixed(2)},,,EUR,,Executed`];
  }
  const { quantity, priceEur, feeEur } = operation;
  const kind = type === "BUY" ? "Buy" : "Sell";
  const value = ((type === "BUY" ? -1 : 1) * quantity * priceEur).toFixed(2);
  const fee = feeEur === 0 ? "" : (-feeEur).toFixed(2);
  // Prices have two decimals here, against six in the newer export, so quantity times price can
  // differ slightly from the value beside it.
  const figures = `${quantity},${priceEur.toFixed(2)},${value},${fee}`;
  return [`${day},${kind},${isin},${name},${figures},,EUR,,Executed`];
}

/** By a bare symbol, its ISIN and the currency of its price; no splits. */
function trading212Row(operation: Booked): string[] {
  const { id, day, type, amountEur } = operation;
  const time = `${day} 10:00:${String(id % 60).padStart(2, "0")}`;
  // Trades and dividends show their total without a sign, so the action alone tells the direction.
  // Payments below keep theirs.
  const total = Math.abs(amountEur).toFixed(2);
  if (operation.type === "SPLIT") return [];
  if (isPayment(operation)) {
    const kind = operation.type === "CASH_DEPOSIT" ? "Deposit" : "Withdrawal";
    return [`${kind},${time},,,,,D${id},,,,,${amountEur.toFixed(2)},EUR,,`];
  }
  const { isin, symbol, currency } = operation.security;
  // The comma at the end leaves the column of notes empty.
  const named = `${time},${isin},${symbolOnly(symbol)},"${fullName(operation.security)}",`;
  if (operation.type === "DIVIDEND") {
    // The dividend is told as that of one share, so its price is the whole amount: 8 euros become
    // 10.0000 dollars.
    const perShare = currency === "USD" ? Math.abs(amountEur) / EUR_PER_USD : Math.abs(amountEur);
    const price = `${perShare.toFixed(4)},${currency}`;
    return [`Dividend (Dividend),${named},,1.0,${price},Not available,${total},EUR,,`];
  }
  const { quantity, feeEur } = operation;
  const kind = type === "BUY" ? "Market buy" : "Market sell";
  const price = `${localPrice(operation).toFixed(4)},${currency}`;
  // This rate is dollars per euro, the inverse of the constant: 1 / 0.8 gives 1.25000000.
  const rate = currency === "USD" ? (1 / EUR_PER_USD).toFixed(8) : "1.00000000";
  // Two columns are filled in either case; the lone comma keeps both empty where there was no fee.
  const fee = feeEur === 0 ? "," : `${feeEur.toFixed(2)},EUR`;
  return [`${kind},${named},EOF${id},${quantity.toFixed(10)},${price},${rate},${total},EUR,${fee}`];
}

/** By its name alone; no references and no splits. */
function fortuneoRow(operation: Booked): string[] {
  const { day, type, amountEur } = operation;
  const net = comma(amountEur);
  if (operation.type === "SPLIT") return [];
  if (isPayment(operation)) {
    const kind = operation.type === "CASH_DEPOSIT" ? "VIREMENT ENTRANT" : "VIREMENT SORTANT";
    return [`;${kind};;${dayFirst(day)};;;;;${net};EUR`];
  }
  // The legal form is left out, and no ISIN or symbol stands beside the name, so two securities of
  // one name couldn't be told apart.
  const name = operation.security.name.toUpperCase();
  if (operation.type === "DIVIDEND") {
    return [`${name};Coupon;;${dayFirst(day)};;;${net};0,00;${net};EUR`];
  }
  const { quantity, priceEur, feeEur } = operation;
  const kind = type === "BUY" ? "Achat Comptant" : "Vente Comptant";
  // The gross amount is without fee or sign, while the net one is the signed amount of the
  // operation.
  const figures = [comma(priceEur), comma(quantity * priceEur), comma(feeEur), net].join(";");
  return [`${name};${kind};Euronext;${dayFirst(day)};${quantity};${figures};EUR`];
}

/** By its symbol with its place; a split as an event of unknown size. */
function saxoRow(operation: Booked, { withoutIsin }: FileOptions): string[] {
  const { id, day, type, amountEur } = operation;
  const amount = comma(amountEur);
  // Payments have no security and must be tested first. The rate is euros per dollar, the other
  // way round than in trading212Row.
  const rate = isPayment(operation) || operation.security.currency === "EUR" ? 1 : EUR_PER_USD;
  const row = (kind: string, event: string, order: string, named: string) =>
    `1000001;1000001EUR;${day};${day};${kind};${event};${amount};${comma(rate)};${order};${named}`;
  if (isPayment(operation)) {
    const event = operation.type === "CASH_DEPOSIT" ? "Dépôt" : "Retrait";
    return [row("Transfert d'espèces", event, "", ";EUR;;")];
  }
  const { security } = operation;
  const { isin, currency, elsewhere, formerly } = security;
  // Who sees no ISIN can't know that a share of two places is one.
  const { symbol, place } = (!withoutIsin && id % 2 === 0 && (formerly ?? elsewhere)) || security;
  const listing = `${symbolOnly(symbol)}:${place}`;
  const named = `${withoutIsin ? "" : isin};${currency};${listing};${fullName(security)}`;
  if (operation.type === "DIVIDEND") {
    return [row("Opération sur titres", "Dividende en espèces", "", named)];
  }
  if (operation.type === "SPLIT") {
    const event = operation.to > operation.from ? "Émission de titres" : "Regroupement de titres";
    // The row has the direction of the split but not its ratio, and is written only if shares were
    // held here.
    return operation.held.saxo ? [row("Opération sur titres", event, "", named)] : [];
  }
  const { quantity, order } = operation;
  const price = `${comma(localPrice(operation), 4)} ${currency}`;
  const event =
    type === "BUY" ? `Acheter ${quantity} @ ${price}` : `Vendre -${quantity} @ ${price}`;
  // The sum is made as a number before it becomes text: order 7 gives 5000000007. Trades of the
  // same order share that reference.
  return [row("Opération", event, String(5_000_000_000 + order), named)];
}

interface Form {
  header: string;
  rowsOf: (operation: Booked, options: FileOptions) => string[];
  /**
   * Where this is missing, moves are silently left out of the file.
   */
  movesOf?: (move: Move) => string[];
  isNewestFirst?: boolean;
}

/**
 * Rows are plain text matched to the header by position alone, so a column added or moved here
 * needs the same change in its row function.
 */
const FORMS: Record<FileForm, Form> = {
  tradeRepublic: {
    header:
      "datetime,date,account_type,category,type,asset_class,name,symbol,shares,price,amount,fee,tax,currency,original_amount,original_currency,fx_rate,description,transaction_id,counterparty_name,counterparty_iban,payment_reference,mcc_code",
    rowsOf: tradeRepublicRow,
    movesOf: tradeRepublicArrival,
  },
  tradeRepublicStatement: {
    header: "Date,Type,ISIN,Name,Shares,Price,Amount,Fee,Tax,Currency,Note,Status",
    rowsOf: tradeRepublicStatementRow,
  },
  trading212: {
    header:
      "Action,Time (UTC),ISIN,Ticker,Name,Notes,ID,No. of shares,Price / share,Currency (Price / share),Exchange rate,Total,Currency (Total),Currency conversion fee,Currency (Currency conversion fee)",
    rowsOf: trading212Row,
  },
  fortuneo: {
    header:
      "libellé;Opération;Place;Date;Qté;Prix d'éxé;Montant brut;Courtage/Prélèvement;Montant net;Devise",
    rowsOf: fortuneoRow,
    isNewestFirst: true,
  },
  saxo: {
    header:
      "ID client;Compte ID;Date d'opération;Date de valeur;Type;Événement;Montant comptabilisé;Taux de change;Ordre ID;Code ISIN de l'instrument;Devise de l'instrument;Symbole;Instrument",
    rowsOf: saxoRow,
    isNewestFirst: true,
  },
};

/** The text of a file, or nothing where the broker has nothing to tell. */
export function brokerFile(
  form: FileForm,
  operations: readonly Operation[],
  options: FileOptions = {},
): string | undefined {
  const { header, rowsOf, movesOf, isNewestFirst } = FORMS[form];
  const rows = operations.flatMap((operation) =>
    isMove(operation) ? (movesOf?.(operation) ?? []) : rowsOf(operation, options),
  );
  // Without rows there is no file at all, rather than one with only a header.
  if (rows.length === 0) return undefined;
  // Rows are reversed and not sorted, which gives newest first only if the operations came oldest
  // first. The header is added afterwards and stays on top.
  return [header, ...(isNewestFirst ? rows.toReversed() : rows)].join("\n");
}
