/*
 * Builds small export files of six formats, all about one example security. In each format `file`
 * puts the header above the given rows, and the other functions write single rows, so a case can
 * hand in the same rows again with one added, changed or left out. Rows are handed in oldest
 * first; formats that show the newest first turn them round themselves.
 */
import { interactiveBrokers } from "./brokerFiles/interactiveBrokers";

/*
 * Files of brokers who take back what they have told, and tell it anew.
 */

export const ISIN = "IE00000000E1";

/** The table's rows under the header; the newest stands first where the broker has it so. */
const fileOf =
  (header: string, isNewestFirst = false) =>
  (rows: readonly string[]) =>
    [header, ...(isNewestFirst ? rows.toReversed() : rows)].join("\n");

/**
 * With "/" 2026-03-10 becomes 10/03/2026.
 */
const dayFirst = (day: string, separator: string) => day.split("-").reverse().join(separator);

/**
 * The instrument line goes into each file with the header, because trades name only the symbol EXM
 * and this line ties it to the ISIN.
 */
export const ibkr = {
  file: fileOf(
    `${interactiveBrokers.header}\nFinancial Instrument Information,Data,Stocks,EXM,EXAMPLE,1,${ISIN}`,
  ),
  // The text says 0.10 per share whatever the amount is, so a corrected payment keeps its
  // description.
  dividend: (day: string, amount: number) =>
    `Dividends,Data,EUR,${day},EXM(${ISIN}) Cash Dividend EUR 0.10 per Share (Ordinary Dividend),${amount}`,
  // Up to "per Share" the text equals that of the dividend, which is what links the two besides
  // the day. The amount is written with the sign it is given.
  tax: (day: string, amount: number) =>
    `Withholding Tax,Data,EUR,${day},EXM(${ISIN}) Cash Dividend EUR 0.10 per Share - US Tax,${amount},`,
  // Proceeds run against the quantity: 10 shares at 50 give -500, and -10 give 500.
  trade: (day: string, quantity: number, code = "O", price = 50) =>
    `Trades,Data,Order,Stocks,EUR,EXM,"${day}, 10:00:00",${quantity},${price},${price},${-quantity * price},0,0,0,0,${code}`,
  // The ratio stands only in the description; the quantity has a column of its own.
  split: (day: string, ratio: string, quantity: number, code = "") =>
    `Corporate Actions,Data,Stocks,EUR,${day},"${day}, 20:25:00","EXM(${ISIN}) Split ${ratio} (EXM, EXAMPLE, ${ISIN})",${quantity},0,0,0,${code}`,
};

export const tradeRepublic = {
  file: fileOf(
    "datetime,date,account_type,category,type,asset_class,name,symbol,shares,price,amount,fee,tax,currency,original_amount,original_currency,fx_rate,description,transaction_id,counterparty_name,counterparty_iban,payment_reference,mcc_code",
  ),
  /** `told`: the day of the first payment, where the row names that one. */
  row: (id: string, day: string, [type, ...figures]: (string | number)[], told = day) => {
    const category = type === "DIVIDEND" ? "CASH" : "TRADING";
    // After the type come shares, price, amount and tax, and what is missing at the end stays
    // blank. To skip one in between, pass "": ["DIVIDEND", 10, "", 5] has no price.
    const [shares = "", price = "", amount = "", tax = ""] = figures;
    return `${day}T09:00:00.000Z,${told},DEFAULT,${category},${type},STOCK,Example,${ISIN},${shares},${price},${amount},,${tax},EUR,,,,,${id},,,,`;
  },
};

export const statement = {
  file: fileOf("Date,Type,ISIN,Name,Shares,Price,Amount,Fee,Tax,Currency,Note,Status"),
  // Nothing in the row identifies it, so two equal dividends on one day are the same text.
  dividend: (day: string, amount: number) =>
    `${day},Dividend,${ISIN},Example,,,${amount},,,EUR,,Executed`,
};

export const saxo = {
  file: fileOf(
    "ID client;Compte ID;Date d'opération;Date de valeur;Type;Événement;Montant comptabilisé;Taux de change;Ordre ID;Code ISIN de l'instrument;Devise de l'instrument;Symbole;Instrument",
    true,
  ),
  row: (day: string, type: string, event: string, amount: number, order: string) =>
    `1;1EUR;${day};${day};${type};${event};${amount};1;${order};${ISIN};EUR;EXM:xpar;Example`,
};

export const fortuneo = {
  file: fileOf(
    "libellé;Opération;Place;Date;Qté;Prix d'éxé;Montant brut;Courtage/Prélèvement;Montant net;Devise;",
    true,
  ),
  // The price is reckoned without sign: -10 shares for 500 give 50. The quantity must not be 0.
  // Gross and net are equal, as the fee is 0.0.
  row: (operation: string, day: string, quantity: number, amount: number) =>
    `EXAMPLE;${operation};Euronext;${dayFirst(day, "/")};${quantity};${Math.abs(amount / quantity)};${amount};0.0;${amount};EUR;`,
};

/**
 * Amounts have a decimal comma and therefore need quotes between the separating commas: -1.5
 * becomes "-1,5". The balance is 0,00 on each row.
 */
export const degiro = {
  file: fileOf(
    "Date,Heure,Date de,Produit,Code ISIN,Description,FX,Mouvements,,Solde,,ID Ordre",
    true,
  ),
  /** `paidOn`: the day of the dividend that a tax is about. */
  row: (day: string, description: string, amount: number, paidOn = day) =>
    `${dayFirst(day, "-")},09:00,${dayFirst(paidOn, "-")},EXAMPLE,${ISIN},${description},,EUR,"${String(amount).replace(".", ",")}",EUR,"0,00",`,
};
