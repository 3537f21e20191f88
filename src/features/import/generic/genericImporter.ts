import type { TransactionType } from "../../../core/journal/records";
import { ANY_BROKER } from "../../../core/journal/rowOrigin";
import { isIsin } from "../../../core/reference/tickerKinds";
import { i18n } from "../../../i18n/i18n";
import type { BrokerImporter, Cell, ColumnMapping, ImportSheet, ParseOptions } from "../records";
import { cellText, filledRows, hasWord } from "../toolbox/cells";
import {
  type Collector,
  createCollector,
  passedOver,
  type RowOutcome,
  refused,
  type WholeFile,
} from "../toolbox/collector";
import { readInstant } from "../toolbox/dates";
import { contentKey } from "../toolbox/ids";
import { readLocaleNumber, taxWithheldOn } from "../toolbox/numbers";
import { EMPTY_FILE } from "../toolbox/parseTable";
import { namedSecurity, tickerOfSecurity } from "../toolbox/securities";
import { notedCurrency, tradeEntry } from "../toolbox/trades";
import { COLUMN_ROLES, type ColumnRole } from "./columnAliases";
import {
  hasPositionsMinimum,
  hasTransactionsMinimum,
  type MatchedColumns,
  matchColumns,
  matchedColumns,
  SAMPLE_ROWS,
} from "./matchColumns";
import { rateOfDividend, rateOfTrade } from "./ratesOfRows";

const TEXTS = "brokerImport.generic";

const DAYS_BEFORE_1970 = 25_569;
const SECONDS_IN_DAY = 86_400;

type Row = (role: ColumnRole) => Cell;

/** The first that names one of its words decides: "Frais sur achat" is a fee. */
const KEYWORDS: [TransactionType | "transfer", readonly string[]][] = [
  [
    "FEE",
    ["fee", "fees", "frais", "droits de garde", "commission", "gebuhr", "gebuhren", "kosten"],
  ],
  [
    "DIVIDEND",
    ["dividend", "dividende", "dividendes", "dividenduitkering", "distribution", "coupon"],
  ],
  ["INTEREST", ["interest", "interet", "interets", "zinsen", "rente"]],
  ["SELL", ["sell", "sale", "vente", "verkauf", "cession", "verkoop", "rachat"]],
  [
    "BUY",
    [
      "buy",
      "purchase",
      "achat",
      "kauf",
      "acquisition",
      "aankoop",
      "souscription",
      "savings plan",
      "sparplan",
    ],
  ],
  ["CASH_DEPOSIT", ["deposit", "versement", "apport", "depot", "einzahlung", "storting"]],
  ["CASH_WITHDRAWAL", ["withdrawal", "retrait", "auszahlung", "opname"]],
  ["transfer", ["virement", "transfer", "uberweisung", "overboeking"]],
];
const LETTERS = new Map<string, TransactionType>([
  ["b", "BUY"],
  ["s", "SELL"],
]);

const kindNamedIn = (text = "") => KEYWORDS.find(([, words]) => hasWord(text, words))?.[0];

/** Of money, unless the row has shares. */
const isTransfer = (text: string | undefined) => kindNamedIn(text) === "transfer";

function classifyGenericType(text: string, amount = 0): TransactionType | undefined {
  const letter = LETTERS.get(text.trim().toLowerCase());
  if (letter) return letter;
  const type = kindNamedIn(text);
  if (type !== "transfer") return type;
  return amount < 0 ? "CASH_WITHDRAWAL" : "CASH_DEPOSIT";
}

/** The currency may stand beside the amount: "12,50 EUR". */
function parseLooseNumber(cell: Cell): number | undefined {
  return readLocaleNumber(
    typeof cell === "string" ? cell.replace(/^\s*[A-Z]{3}\b|\b[A-Z]{3}\s*$/g, "") : cell,
  );
}

/** A spreadsheet may have lost the form of its dates: what is left is the count of their days. */
function parseFlexibleDate(date: Cell, time?: Cell): string | undefined {
  const days = typeof date === "number" && date > 0 && date < 1_000_000 ? date : undefined;
  if (days === undefined) return readInstant(date, time);
  return new Date(Math.round((days - DAYS_BEFORE_1970) * SECONDS_IN_DAY) * 1000).toISOString();
}

/** Without a type column the direction of the money tells it. */
function typeOfAmount(amount: number | undefined, isTrade: boolean): TransactionType | undefined {
  if (amount === undefined) return undefined;
  if (isTrade) return amount > 0 ? "SELL" : "BUY";
  return amount > 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL";
}

/** A symbol is believed unless the row's own currency tells of another market. */
function securityOf(row: Row) {
  const isinText = cellText(row("isin"))?.toUpperCase();
  const isin = isIsin(isinText) ? isinText : undefined;
  const symbol = cellText(row("ticker"));
  const currency = cellText(row("currency"))?.toUpperCase();
  const ticker = currency ? tickerOfSecurity({ symbol, isin, currency }) : (symbol ?? isin);
  return { isin, ticker, currency: currency ?? "EUR" };
}

const inCurrency = (header: string) => /\b(EUR|USD|GBP|CHF)\b|[€$£]/.exec(header)?.[0];

/** Whether amounts are in euros where the row's currency is that of the share. */
function areAmountsInEuros(header: string, rows: readonly Row[]): boolean {
  const named = inCurrency(header);
  if (named) return named === "EUR" || named === "€";
  const rates = rows.flatMap((row) => {
    const number = (role: ColumnRole) => parseLooseNumber(row(role));
    const currency = cellText(row("currency"))?.toUpperCase() ?? "EUR";
    const [quantity, priceLocal, amount] = [number("quantity"), number("price"), number("amount")];
    const type = classifyGenericType(cellText(row("type")) ?? "", amount);
    const isTrade = (type === "BUY" || type === "SELL") && currency !== "EUR";
    if (!isTrade || !quantity || !priceLocal || !amount) return [];
    const costs = [number("fee"), number("tax")];
    const units = Math.abs(quantity);
    return rateOfTrade({ currency, quantity: units, priceLocal, amount, costs, given: undefined });
  });
  return rates.length > 0 && rates.every(({ amountsIn }) => amountsIn === undefined);
}

function parseRow(row: Row, areInEuros: () => boolean): RowOutcome {
  const text = (role: ColumnRole) => cellText(row(role));
  const number = (role: ColumnRole) => parseLooseNumber(row(role));
  const date = parseFlexibleDate(row("date"), row("time"));
  if (!date)
    return refused(i18n.t("brokerImport.row.dateUnreadable", { date: text("date") ?? "" }));

  const { isin, ticker, currency } = securityOf(row);
  const amount = number("amount");
  const typeText = text("type");
  const type = typeText
    ? classifyGenericType(typeText, amount)
    : typeOfAmount(amount, ticker !== undefined);
  const quantity = number("quantity");
  const instrumentName = text("asset_name");
  const keyAs = (kind = "") =>
    text("broker_reference") ?? contentKey(date, kind, isin ?? ticker, quantity, amount);
  /** What a security's row tells may change its figures: the user is asked. */
  const missed = (outcome: RowOutcome): RowOutcome => {
    if (!ticker) return outcome;
    const about = {
      date,
      key: keyAs(typeText),
      ...namedSecurity({ ticker, isin, instrumentName }),
      deviseInstrument: currency,
    };
    return { ...outcome, isMissed: true, about };
  };
  if (!type || (ticker && quantity && isTransfer(typeText))) {
    const reason = typeText ? "unknownType" : "unknownTypeNoAmount";
    return missed(passedOver(i18n.t(`${TEXTS}.${reason}`, { type: typeText ?? "" })));
  }

  const given = number("fx_rate");
  const key = keyAs(type);
  const security = ticker && {
    date,
    ...namedSecurity({ ticker, isin, instrumentName }),
    deviseInstrument: currency,
    fxRate: 1,
  };

  if (type === "BUY" || type === "SELL") {
    if (!security) return refused(i18n.t("brokerImport.row.securityMissing"));
    if (!quantity) return missed(refused(i18n.t(`${TEXTS}.qtyMissing`)));
    const units = Math.abs(quantity);
    const priceLocal = number("price");
    if ((priceLocal ?? amount) === undefined)
      return missed(refused(i18n.t(`${TEXTS}.noPriceNoAmount`)));
    const amounts = { quantity: units, priceLocal, amount, costs: [number("fee"), number("tax")] };
    const rate = rateOfTrade({ ...amounts, currency, given });
    return { key, entry: tradeEntry({ type, ...security, ...amounts, ...rate }) };
  }
  if (type === "DIVIDEND") {
    if (!security) {
      return refused(i18n.t("brokerImport.row.dividendSecurityMissing"));
    }
    if (amount === undefined) return missed(refused(i18n.t("brokerImport.row.dividendMissing")));
    const tax = number("tax");
    const taxes = tax !== undefined && { withholdingTaxEur: taxWithheldOn(amount, tax) };
    const dividend = {
      currency,
      quantity: Math.abs(quantity ?? 0),
      priceLocal: number("price"),
      amount,
      costs: [tax],
      given,
    };
    const isForeign = currency !== "EUR";
    const isInEuros = isForeign && areInEuros();
    const { fxRate, amountsIn, givenRate } = rateOfDividend(dividend, isInEuros);
    const amounts = {
      ...(isForeign && fxRate === 1 && !amountsIn && { deviseInstrument: "EUR" }),
      fxRate,
      amountLocal: amount / fxRate,
      amountEur: amount,
      ...taxes,
      ...notedCurrency(amountsIn, givenRate),
    };
    return { key, entry: { type, ...security, ...amounts } };
  }
  if (amount === undefined) return refused(i18n.t("brokerImport.row.cashMissing"));
  const leaves = type === "CASH_WITHDRAWAL" || type === "FEE";
  const enters = type === "CASH_DEPOSIT";
  const amountEur = leaves ? -Math.abs(amount) : enters ? Math.abs(amount) : amount;
  const foreign = notedCurrency(currency, given);
  return { key, entry: { type: type as "FEE", date, amountEur, ...foreign } };
}

function parsePosition(row: Row): RowOutcome {
  const { isin, ticker, currency } = securityOf(row);
  if (!ticker) return refused(i18n.t(`${TEXTS}.positions.noAssetId`));
  const quantite = Math.abs(parseLooseNumber(row("quantity")) ?? 0);
  if (quantite < 1e-9) return passedOver(i18n.t(`${TEXTS}.qtyMissing`));
  const cost = parseLooseNumber(row("cost_basis"));
  if (cost === undefined) return passedOver(i18n.t(`${TEXTS}.positions.costMissing`));
  const position = {
    ticker,
    nom: cellText(row("asset_name")) ?? ticker,
    quantite,
    prixRevient: Math.abs(cost),
    devise: currency,
    ...(isin && { isin }),
  };
  return { position };
}

/** The user's own choice, with nothing added to it. A column serves one role. */
function resolveUserMapping(mapping: ColumnMapping, columns: readonly string[]): MatchedColumns {
  const byRole = new Map<ColumnRole, string>();
  const taken = new Set<string>();
  for (const role of COLUMN_ROLES) {
    const column = mapping[role];
    if (!column || !columns.includes(column) || taken.has(column)) continue;
    byRole.set(role, column);
    taken.add(column);
  }
  return matchedColumns(byRole, columns);
}

const matchSheet = ({ columns, rows }: ImportSheet) =>
  matchColumns(columns, rows.slice(0, SAMPLE_ROWS));

/** The columns are known by their names, whoever has written them. */
export function readAnyTable(
  sheet: ImportSheet,
  collector: Collector,
  { columnMapping }: ParseOptions = {},
): WholeFile {
  const matched = columnMapping
    ? resolveUserMapping(columnMapping, sheet.columns)
    : matchSheet(sheet);
  const { byRole } = matched;
  const isJournal = hasTransactionsMinimum(matched);
  const isSnapshot = !isJournal && hasPositionsMinimum(matched);
  const meta = { columnMapping: Object.fromEntries(byRole) };
  if (!isJournal && !isSnapshot) {
    collector.add(0, refused(i18n.t("brokerImport.noSecurities")));
    return { meta };
  }
  const rows = Array.from(filledRows(sheet), ([index, cells]) => {
    const row: Row = (role) => cells.get(byRole.get(role) ?? "");
    return { index, row };
  });
  let isTold: boolean | undefined;
  const areInEuros = () => {
    isTold ??= areAmountsInEuros(
      byRole.get("amount") ?? "",
      rows.map(({ row }) => row),
    );
    return isTold;
  };
  for (const { index, row } of rows) {
    collector.add(index, isSnapshot ? parsePosition(row) : parseRow(row, areInEuros));
  }
  const notice = i18n.t(`${TEXTS}.${isSnapshot ? "snapshotGlobalWarning" : "globalWarning"}`);
  return { notices: [notice], meta, kind: isSnapshot ? "positions_snapshot" : "transactions" };
}

/** Any table whose columns can be understood, from a broker without an importer of its own. */
export const genericImporter: BrokerImporter = {
  id: ANY_BROKER,
  displayName: "Détection générique",
  displayNameKey: `${TEXTS}.displayName`,
  isForAnyBroker: true,
  detect: ({ sheets: [sheet] }) => {
    const matched = sheet && matchSheet(sheet);
    return !!matched && (hasTransactionsMinimum(matched) || hasPositionsMinimum(matched));
  },
  parse: ({ sheets: [sheet] }, accountId, options) => {
    const { id: importerId, displayName } = genericImporter;
    const collector = createCollector({ importerId, displayName, accountId });
    if (sheet) return collector.finish(sheet.rows.length, readAnyTable(sheet, collector, options));
    collector.add(0, refused(EMPTY_FILE));
    return collector.finish(0);
  },
};
