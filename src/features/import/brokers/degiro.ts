/*
 * Turns a DEGIRO CSV export into import outcomes, either trades or cash account movements. The
 * importer takes the first sheet, renames its columns by place when that is possible, and lets the
 * header decide which of the two row parsers runs. Each parser is a pure function from one row to
 * an entry with its key, a refusal, a passed-over note, or null for a row that leaves no trace.
 * The collector gathers these under the row's index and builds the result at the end. Renaming
 * must come before the header check, since the checks and column maps know English names only.
 */
import { isIsin } from "../../../core/reference/tickerKinds";
import { i18n } from "../../../i18n/i18n";
import type { BrokerImporter, Cell, ImportedFile, ImportSheet } from "../records";
import { type Cells, cellText, columnKey, createRowReader } from "../toolbox/cells";
import {
  contentKey,
  createCollector,
  passedOver,
  type RowOutcome,
  refused,
} from "../toolbox/collector";
import { readDay, readInstant } from "../toolbox/dates";
import { readLocaleNumber, sumOfCosts } from "../toolbox/numbers";
import { EMPTY_CSV } from "../toolbox/rowImporter";
import { isinNotice } from "../toolbox/securities";

const TEXTS = "brokerImport.degiro";

/** In other languages than English the columns are known by their places. */
const POSITIONS_14 = [
  ...["Date", "Time", "Product", "ISIN", "Reference exchange", "Quantity", "Price", "Currency"],
  ...["Value EUR", "Total EUR", "Venue", "Exchange rate", "Fees EUR", "Transaction ID"],
];
/**
 * Venue stands before Quantity here, so Quantity is the seventh column and not the sixth as in the
 * shorter layout. Names that are to be read must also occur in TRADE_COLUMNS.
 */
const POSITIONS_17 = [
  ...["Date", "Time", "Product", "ISIN", "Reference exchange", "Venue", "Quantity", "Price"],
  ...["Currency", "Local value", "Local currency", "Value EUR", "Exchange rate", "AutoFX EUR"],
  ...["Fees EUR", "Total EUR", "Transaction ID"],
];

/**
 * Header names under which each field may be found; both positional layouts rely on these
 * spellings.
 */
const TRADE_COLUMNS = {
  date: ["Date"],
  time: ["Time"],
  isin: ["ISIN"],
  product: ["Product"],
  quantity: ["Quantity"],
  price: ["Price"],
  currency: ["Currency"],
  exchangeRate: ["Exchange rate", "FX rate", "FX"],
  fees: ["Fees EUR", "Transaction costs", "Costs"],
  autoFx: ["AutoFX EUR"],
  total: ["Total EUR", "Total", "Value EUR", "Value"],
  reference: ["Transaction ID", "Order ID", "OrderID"],
} as const;

const ACCOUNT_COLUMNS = {
  date: ["Date"],
  time: ["Time"],
  description: ["Description"],
  product: ["Product"],
  isin: ["ISIN"],
  change: ["Change"],
  currency: ["Currency"],
  reference: ["Order ID", "OrderID"],
} as const;

type TradeRow = Cells<keyof typeof TRADE_COLUMNS>;
type AccountRow = Cells<keyof typeof ACCOUNT_COLUMNS>;

/**
 * Only the sheet's own names go through columnKey, so the wanted ones must be passed already in
 * that form.
 */
const holdsAll = (columns: readonly string[], wanted: readonly string[]) => {
  const names = columns.map(columnKey);
  return wanted.every((name) => names.includes(name));
};

export const isDegiroTransactionsHeader = (columns: readonly string[]) =>
  holdsAll(columns, ["product", "isin", "quantity", "price"]);

export const isDegiroAccountHeader = (columns: readonly string[]) =>
  holdsAll(columns, ["product", "description", "change", "balance"]);

/** The sheet with the English names of its columns, when their places tell what they are. */
export function remapDegiroPositional({
  columns,
  rows,
  ...sheet
}: ImportSheet): ImportSheet | null {
  // The number of columns picks the layout. With 18 or 19 columns, those after the seventeenth are
  // dropped by the renaming below; any other width gives an empty layout and so null.
  const layout =
    columns.length === 14
      ? POSITIONS_14
      : columns.length >= 17 && columns.length <= 19
        ? POSITIONS_17
        : [];
  // Places 0 and 3 are Date and ISIN in both layouts, so one test serves either.
  const isTrade = (row: ReadonlyMap<string, Cell>) =>
    isIsin(cellText(row.get(columns[3] ?? ""))) && readDay(row.get(columns[0] ?? "")) !== undefined;
  // Width alone proves little, so one of the first 20 rows must also look like a trade; rows
  // before it may be unreadable.
  if (layout.length === 0 || !rows.slice(0, 20).some(isTrade)) return null;
  // Rows are mapped one to one, blank ones included, so their indexes still fit the file given.
  const renamed = rows.map(
    (row) => new Map(layout.map((name, place) => [name, row.get(columns[place] ?? "")])),
  );
  return { ...sheet, columns: layout, rows: renamed };
}

/** The file gives it one way or the other: what agrees with the total is euros for one unit. */
function eurosPerUnit(given: number, localValue: number, totalEur: number | undefined): number {
  // Without a total there is nothing to compare with, and the rate is taken as given. Zero becomes
  // 1, which also keeps the division below from running on it.
  if (totalEur === undefined || given === 0) return given || 1;
  const error = (rate: number) => Math.abs(localValue * rate - Math.abs(totalEur));
  // The nearer rate wins, not an exact one, so small costs within the total do no harm. For a
  // local value of 1000, a total of -800 and a given 1.25, the errors are 0 for 0.8 and 450 for
  // 1.25, so 0.8 is returned. On a tie the given rate stays.
  return error(1 / given) < error(given) ? 1 / given : given;
}

export function parseDegiroTransactionRow(row: TradeRow): RowOutcome | null {
  if (Object.values(row).every((cell) => cellText(cell) === undefined)) return null;
  const date = readInstant(row.date, row.time);
  if (!date) return refused(`Date illisible: « ${cellText(row.date) ?? ""} »`);
  const isin = cellText(row.isin);
  if (!isin) return refused("ISIN absent — impossible d'identifier la valeur");
  const signedQuantity = readLocaleNumber(row.quantity);
  // Zero is refused like a missing quantity, as its sign could not tell a purchase from a sale.
  if (!signedQuantity) return refused(i18n.t(`${TEXTS}.qtyMissing`));
  const priceLocal = readLocaleNumber(row.price);
  // Only a missing price is refused; a price of zero goes through.
  if (priceLocal === undefined) return refused("Prix absent");

  const type = signedQuantity > 0 ? "BUY" : "SELL";
  const quantity = Math.abs(signedQuantity);
  const total = readLocaleNumber(row.total);
  const localValue = quantity * priceLocal;
  // A missing rate counts as 1, which is its own inverse and so comes back unchanged.
  const fxRate = eurosPerUnit(readLocaleNumber(row.exchangeRate) ?? 1, localValue, total);
  const feeEur = sumOfCosts([readLocaleNumber(row.fees), readLocaleNumber(row.autoFx)]);
  const instrumentName = cellText(row.product);
  // The signed quantity in the fallback key keeps a purchase and a sale of the same size, time and
  // price apart. Without a total the amount is computed: buying 10 at 50 with a rate of 0.8 gives
  // -400.
  return {
    key: cellText(row.reference) ?? contentKey(date, isin, signedQuantity, priceLocal),
    entry: {
      ...{ type, date, ticker: isin, isin, quantity, priceLocal, fxRate },
      deviseInstrument: cellText(row.currency) ?? "EUR",
      amountEur: total ?? (type === "BUY" ? -1 : 1) * localValue * fxRate,
      ...(feeEur !== undefined && { feeEur }),
      ...(instrumentName && { instrumentName }),
    },
  };
}

/**
 * Rows of kind "silent" end as null, while "tax" rows are reported but not booked.
 */
type AccountKind = "silent" | "tax" | "dividend" | "deposit" | "withdrawal" | "interest" | "fee";

/** The first that matches decides. */
const DESCRIPTIONS: [RegExp, AccountKind][] = [
  // The cash side of a trade, also of a fund whose name speaks of dividends.
  [/^\s*(buy|sell|koop|verkoop|aankoop|achat|vente)\s+[\d.,]*\d/i, "silent"],
  [/\b(buy|sell|aankoop|verkoop|achat|vente)\b.*\bshares?\b/i, "silent"],
  [/transactiekosten|transaction (fee|cost)/i, "silent"],
  [/currency conversion|wisselkoers|conversion de devise/i, "silent"],
  [/flatex|cash sweep|geldmarktfond/i, "silent"],
  [/withholding|dividendbelasting|retenue/i, "tax"],
  [/dividend/i, "dividend"],
  [/deposit|storting|versement|funding/i, "deposit"],
  [/withdrawal|opname|retrait/i, "withdrawal"],
  [/interest|rente|intérêt/i, "interest"],
  [/connection fee|custody|operating cost|degiro\s+(annual|jaarlijkse)/i, "fee"],
];

export function parseDegiroAccountRow(row: AccountRow): RowOutcome | null {
  const date = readInstant(row.date, row.time);
  if (!date) return refused(`Date illisible: « ${cellText(row.date) ?? ""} »`);
  const description = cellText(row.description);
  if (!description) return null;
  const change = readLocaleNumber(row.change);
  if (change === undefined) return passedOver(i18n.t(`${TEXTS}.lineNoAmount`, { description }));
  // Order matters: "Dividendbelasting" also matches the dividend pattern and is a tax only because
  // that pattern is tried first. No match gives undefined, which ends in the default case.
  const kind = DESCRIPTIONS.find(([pattern]) => pattern.test(description))?.[1];
  const reference = cellText(row.reference);
  // Deposits and withdrawals take their sign from the kind, not from the file: a withdrawal of
  // -200 becomes 200 here and is booked as -200.
  const amount = Math.abs(change);

  switch (kind) {
    case "silent":
      return null;
    case "tax":
      return passedOver(i18n.t(`${TEXTS}.withholdingUnlinked`));
    case "dividend": {
      const isin = cellText(row.isin);
      if (!isin) return passedOver(i18n.t(`${TEXTS}.dividendNoIsin`, { description }));
      const instrumentName = cellText(row.product);
      const security = { ticker: isin, isin, ...(instrumentName && { instrumentName }) };
      const deviseInstrument = cellText(row.currency) ?? "EUR";
      // A dividend taken back stays negative.
      const amounts = { amountLocal: change, amountEur: change, deviseInstrument, fxRate: 1 };
      return {
        key: reference ?? contentKey(date, isin),
        entry: { type: "DIVIDEND", date, ...security, ...amounts },
      };
    }
    case "deposit":
      return {
        key: reference ?? contentKey(date, amount),
        entry: { type: "CASH_DEPOSIT", date, amountEur: amount },
      };
    case "withdrawal":
      return {
        key: reference ?? contentKey(date, amount),
        entry: { type: "CASH_WITHDRAWAL", date, amountEur: -amount },
      };
    case "interest":
      return {
        key: reference ?? contentKey(date, amount),
        entry: { type: "INTEREST", date, amountEur: change },
      };
    case "fee":
      return {
        key: reference ?? contentKey(date, change),
        entry: { type: "FEE", date, amountEur: -amount },
      };
    default:
      return passedOver(i18n.t(`${TEXTS}.unknownAccountLine`, { description }));
  }
}

const ACCOUNT_NOTICE =
  "Compte (Account.csv) : seuls les dividendes, dépôts/retraits et frais récurrents sont importés. Les counter-entries des trades sont ignorées (à parser depuis Transactions.csv pour les achats/ventes complets).";

function readKind({ columns, rows }: ImportSheet): "transactions" | "account" | "unknown" {
  // A header without rows counts as unknown, so parse refuses it although detect accepts it.
  if (rows.length === 0) return "unknown";
  if (isDegiroTransactionsHeader(columns)) return "transactions";
  return isDegiroAccountHeader(columns) ? "account" : "unknown";
}

export const degiroImporter: BrokerImporter = {
  id: "degiro",
  displayName: "DEGIRO",
  detect: ({ sheets: [sheet] }: ImportedFile) =>
    sheet !== undefined &&
    (isDegiroTransactionsHeader(sheet.columns) ||
      isDegiroAccountHeader(sheet.columns) ||
      remapDegiroPositional(sheet) !== null),
  parse: ({ sheets: [given] }, accountId) => {
    const collector = createCollector({ importerId: "degiro", displayName: "DEGIRO", accountId });
    if (!given) {
      collector.add(0, refused(EMPTY_CSV));
      return collector.finish(0);
    }
    // Renaming is tried on every sheet, English ones too; null means that the sheet keeps its own
    // names.
    const sheet = remapDegiroPositional(given) ?? given;
    const csvKind = readKind(sheet);
    // The whole file fails with a single refusal at row 0, and no row is parsed.
    if (csvKind === "unknown") {
      collector.add(0, refused("CSV DEGIRO non reconnu (ni Transactions.csv ni Account.csv)."));
      return collector.finish(sheet.rows.length, { meta: { csvKind } });
    }
    const readTrade = createRowReader(sheet, TRADE_COLUMNS);
    const readAccount = createRowReader(sheet, ACCOUNT_COLUMNS);
    const isTrades = csvKind === "transactions";
    for (const [index, row] of sheet.rows.entries()) {
      const outcome = isTrades
        ? parseDegiroTransactionRow(readTrade(row))
        : parseDegiroAccountRow(readAccount(row));
      // Null outcomes are skipped here, yet finish still receives the full row count.
      if (outcome) collector.add(index, outcome);
    }
    const notice = isTrades ? isinNotice("DEGIRO") : ACCOUNT_NOTICE;
    return collector.finish(sheet.rows.length, { notices: [notice], meta: { csvKind } });
  },
};
