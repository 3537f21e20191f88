import { i18n } from "../../../i18n/i18n";
import { type Cells, cellText, hasWord } from "../toolbox/cells";
import { passedOver, type RowOutcome, refused } from "../toolbox/collector";
import { readDay } from "../toolbox/dates";
import { readLeadingNumber } from "../toolbox/numbers";
import { createRowImporter, isCsvWith } from "../toolbox/rowImporter";
import { notedCurrency, tradeEntry } from "../toolbox/trades";

const TEXTS = "brokerImport.fortuneo";

const COLUMNS = {
  label: ["libellé"],
  operation: ["Opération", "Operation"],
  date: ["Date", "Date opération"],
  quantity: ["Qté", "Qte", "Quantité"],
  price: ["Prix d'éxé", "Prix d'exé", "Prix d'exécution", "Cours"],
  fee: ["Courtage/Prélèvement", "Courtage", "Frais"],
  net: ["Montant net", "Net"],
  currency: ["Devise"],
} as const;

type Row = Cells<keyof typeof COLUMNS>;

const OPERATIONS = [
  ["BUY", ["achat", "achats"]],
  ["SELL", ["vente", "ventes", "rachat", "rachats"]],
  ["DIVIDEND", ["div", "dividende", "dividendes", "coupon", "coupons", "dist", "distribution"]],
  ["CASH_DEPOSIT", ["versement", "versements", "virement entrant"]],
  ["CASH_WITHDRAWAL", ["retrait", "retraits", "virement sortant"]],
] as const;

/** By whole words: custody fees called "FRAIS DIVERS" are no dividend. */
export function classifyFortuneoOperation(text: string) {
  return OPERATIONS.find(([, words]) => hasWord(text, words))?.[0];
}

/** The export names no symbol: the cleaned name stands for it. */
export function fortuneoPlaceholderTicker(label: string): string {
  const letters = label.normalize("NFD").replace(/[\u0300-\u036f]/g, "");
  return letters
    .replace(/[^A-Za-z0-9\s.-]/g, "")
    .replace(/\s+/g, " ")
    .trim()
    .toUpperCase();
}

const parseFortuneoDate = (text: string) =>
  /^\d{1,2}\/\d{1,2}\/\d{4}$/.test(text) ? readDay(text) : undefined;
/** The unit may stand behind the figure. */
const parseFortuneoNumber = readLeadingNumber;

function parseRow(row: Row, rowIndex: number): RowOutcome {
  const dateText = cellText(row.date) ?? "";
  const date = parseFortuneoDate(dateText);
  if (!date) return refused(i18n.t("brokerImport.row.dateInvalid", { date: dateText }));
  const op = cellText(row.operation) ?? "";
  const type = classifyFortuneoOperation(op);
  if (!type) return passedOver(i18n.t(`${TEXTS}.unknownOp`, { op }));

  const devise = cellText(row.currency)?.toUpperCase() ?? "EUR";
  const label = cellText(row.label) ?? "";
  const ticker = fortuneoPlaceholderTicker(label);
  const key = `${rowIndex + 2}-${date}-${ticker}`;
  const security = {
    ticker,
    instrumentName: label || ticker,
    deviseInstrument: devise,
    fxRate: 1,
    date,
  };
  const net = parseFortuneoNumber(row.net);
  const netText = cellText(row.net) ?? "";

  if (type === "BUY" || type === "SELL") {
    const quantity = parseFortuneoNumber(row.quantity) ?? 0;
    if (quantity <= 0) {
      const qty = cellText(row.quantity) ?? "";
      return refused(i18n.t(`${TEXTS}.invalidQty`, { op, qty }));
    }
    const priceLocal = parseFortuneoNumber(row.price) ?? -1;
    if (priceLocal < 0) {
      return refused(
        i18n.t("brokerImport.row.priceInvalid", { what: op, price: cellText(row.price) ?? "" }),
      );
    }
    const amounts = {
      quantity,
      priceLocal,
      amount: net,
      costs: [parseFortuneoNumber(row.fee) ?? 0],
    };
    const entry = tradeEntry({ type, ...security, ...amounts, amountsIn: devise });
    return { key, entry };
  }
  if (type === "DIVIDEND") {
    if (net === undefined) {
      return refused(i18n.t("brokerImport.row.dividendNetInvalid", { amount: netText }));
    }
    // A coupon taken back stays negative.
    const amounts = { amountLocal: net, amountEur: net, ...notedCurrency(devise) };
    return { key, entry: { type, ...security, ...amounts } };
  }
  if (net === undefined) {
    return refused(i18n.t("brokerImport.row.netInvalid", { what: op, amount: netText }));
  }
  const amountEur = type === "CASH_DEPOSIT" ? Math.abs(net) : -Math.abs(net);
  return { key, entry: { type, date, amountEur, ...notedCurrency(devise) } };
}

export const fortuneoImporter = createRowImporter({
  id: "fortuneo",
  displayName: "Fortuneo",
  hasOnlyNames: true,
  detect: (file) =>
    isCsvWith(file, (columns) => {
      const names = columns.map((name) => name.toLowerCase());
      const prices = ["prix d'éxé", "prix d'exé", "prix d'exécution"];
      return (
        ["libellé", "opération", "montant net"].every((name) => names.includes(name)) &&
        prices.some((name) => names.includes(name))
      );
    }),
  columns: COLUMNS,
  readRow: parseRow,
});
