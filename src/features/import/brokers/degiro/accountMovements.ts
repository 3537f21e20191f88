import type { DividendEntry } from "../../../../core/journal/records";
import { i18n } from "../../../../i18n/i18n";
import type { ImportSheet } from "../../records";
import {
  type Cells,
  type ColumnNames,
  cellText,
  columnKey,
  createRowReader,
  hasColumns,
  singleSpaced,
} from "../../toolbox/cells";
import {
  type Collector,
  passedOver,
  type RowOutcome,
  refused,
  withoutOperation,
} from "../../toolbox/collector";
import { contentKey } from "../../toolbox/ids";
import { readCurrency, readLocaleNumber } from "../../toolbox/numbers";
import { notedCurrency } from "../../toolbox/trades";
import { readDegiroDate } from "./trades";

const TEXTS = "brokerImport.degiro";

const CHANGE = ["Change", "Mouvements"];

const COLUMNS = {
  date: ["Date"],
  time: ["Time", "Heure"],
  description: ["Description"],
  product: ["Product", "Produit"],
  isin: ["ISIN", "Code ISIN"],
  change: CHANGE,
  currency: ["Currency"],
  reference: ["Order ID", "OrderID", "ID Ordre"],
} as const;

type Row = Cells<keyof typeof COLUMNS | "besideChange">;

export const isDegiroAccountHeader = (columns: readonly string[]) =>
  hasColumns(columns, ["Product", "Description", "Change", "Balance"]) ||
  hasColumns(columns, ["Produit", "Description", "Mouvements", "Solde"]);

function accountColumns({ columns }: ImportSheet): ColumnNames<keyof Row> {
  const keys = CHANGE.map(columnKey);
  const change = columns.findIndex((name) => keys.includes(columnKey(name)));
  return { ...COLUMNS, besideChange: columns.slice(change + 1, change + 2) };
}

/** Some files have the currency under "Change" and the amount in the nameless column beside it. */
function changeOf(row: Row) {
  const currency = readCurrency(row.change);
  return currency
    ? { change: readLocaleNumber(row.besideChange), currency }
    : { change: readLocaleNumber(row.change), currency: cellText(row.currency) ?? "EUR" };
}

type MovementKind =
  | "DIVIDEND"
  | "INTEREST"
  | "FEE"
  /** Money paid in or out. */
  | "transfer"
  /** Tax withheld on a dividend: a row of its own, before or after it. */
  | "withheldTax"
  /** One side of an exchange between currencies. */
  | "exchange"
  /** Told elsewhere, or between two pockets of the account. */
  | "nothing"
  | "corporateAction";

/** The first that matches decides. */
const DESCRIPTIONS: [RegExp, MovementKind][] = [
  [/transactiekosten|transaction (fee|cost)|third party fees|frais degiro de courtage/i, "nothing"],
  [/^(fx (credit|debit)|op[ée]ration de change|valuta (credit|debit)|wisselkoers)/i, "exchange"],
  [/currency conversion|conversion de devise/i, "exchange"],
  [/cash sweep|geldmarktfond|compte esp[èe]ces|cash account|processed flatex/i, "nothing"],
  [
    /^(ajustement fractionnement|changement isin|stock split|isin change|split)/i,
    "corporateAction",
  ],
  [/withholding|dividendbelasting|dividend tax|retenue|imp[ôo]ts? sur dividende/i, "withheldTax"],
  [/dividend|fund distribution/i, "DIVIDEND"],
  [/interest|rente|int[ée]r[êe]t/i, "INTEREST"],
  [/frais de connexion|connection fee|custody|operating cost|degiro (annual|jaarlijkse)/i, "FEE"],
  [/deposit|d[ée]p[ôo]t|storting|versement|funding|withdrawal|opname|retrait/i, "transfer"],
];

/** Also of a fund whose name speaks of dividends: "Buy 3 High Dividend Yield@50 EUR". */
function isCashSideOfTrade(description: string): boolean {
  if (/^(buy|sell|koop|verkoop|aankoop|achat|vente) [\d.,]*\d/i.test(description)) return true;
  const trade = /\b(buy|sell|aankoop|verkoop|achat|vente)\b/i.exec(description);
  return trade !== null && /\bshares?\b/i.test(description.slice(trade.index));
}

function kindOf(description: string): MovementKind | undefined {
  const text = singleSpaced(description);
  if (isCashSideOfTrade(text)) return "nothing";
  return DESCRIPTIONS.find(([pattern]) => pattern.test(text))?.[1];
}

interface Movement {
  kind: MovementKind;
  date: string;
  description: string;
  change: number;
  currency: string;
  isin: string | undefined;
  product: string | undefined;
  reference: string | undefined;
}

/** What a row tells, or why it tells nothing that can be booked. */
export function parseDegiroAccountRow(row: Row): Movement | RowOutcome | null {
  const date = readDegiroDate(row);
  if (!date)
    return refused(i18n.t("brokerImport.row.dateUnreadable", { date: cellText(row.date) ?? "" }));
  const description = cellText(row.description) ?? "";
  if (!description && !changeOf(row).change) return null;
  const kind = kindOf(description);
  if (kind === "nothing") return null;
  const { change, currency } = changeOf(row);
  if (change === undefined)
    return withoutOperation(i18n.t(`${TEXTS}.lineNoAmount`, { description }));
  if (change === 0) return null;
  if (!kind) return passedOver(i18n.t(`${TEXTS}.unknownAccountLine`, { description }));
  if (kind === "corporateAction") {
    return passedOver(i18n.t(`${TEXTS}.corporateAction`, { description }));
  }
  return {
    kind,
    date,
    description,
    change,
    currency,
    isin: cellText(row.isin),
    product: cellText(row.product),
    reference: cellText(row.reference),
  };
}

const isMovement = (outcome: Movement | RowOutcome): outcome is Movement => "kind" in outcome;

interface PlacedMovement extends Movement {
  row: number;
}

/**
 * What one unit of a currency was worth in EUR when the broker changed it: dividends come in the
 * security's currency and are changed together, some days later.
 */
function ratesOfExchanges(movements: readonly PlacedMovement[]): Map<PlacedMovement, number> {
  const rates = new Map<PlacedMovement, number>();
  const waiting = new Map<string, PlacedMovement[]>();
  let sides: PlacedMovement[] = [];
  for (const movement of movements) {
    if (movement.kind !== "exchange") {
      const others = waiting.get(movement.currency) ?? [];
      waiting.set(movement.currency, [...others, movement]);
      continue;
    }
    if (movement.reference) continue; // part of a trade, whose file has the rate
    sides = [...sides.filter(({ date }) => date === movement.date), movement];
    const euros = sides.find(({ currency }) => currency === "EUR");
    const foreign = sides.find(({ currency }) => currency !== "EUR");
    if (!euros || !foreign) continue;
    const rate = Math.abs(euros.change / foreign.change);
    for (const changed of waiting.get(foreign.currency) ?? []) rates.set(changed, rate);
    waiting.delete(foreign.currency);
    sides = [];
  }
  return rates;
}

/** The taxes of each dividend, which stand in rows of their own: same security, same day. */
function joinTaxes(movements: readonly PlacedMovement[]) {
  const taxes = new Map<PlacedMovement, number>();
  const alone = new Set<PlacedMovement>();
  for (const tax of movements.filter(({ kind }) => kind === "withheldTax")) {
    const dividends = movements.filter(
      ({ kind, isin, date, currency }) =>
        kind === "DIVIDEND" &&
        isin === tax.isin &&
        currency === tax.currency &&
        date.slice(0, 10) === tax.date.slice(0, 10),
    );
    const dividend =
      dividends.find((one) => !taxes.has(one) && one.change * tax.change < 0) ?? dividends[0];
    if (dividend) taxes.set(dividend, (taxes.get(dividend) ?? 0) - tax.change);
    else alone.add(tax);
  }
  return { taxes, alone };
}

/** Books the statement's own movements: those of trades are in the other file. */
export function collectDegiroMovements(sheet: ImportSheet, collector: Collector): void {
  const read = createRowReader(sheet, accountColumns(sheet));
  const movements: PlacedMovement[] = [];
  for (const [row, cells] of sheet.rows.entries()) {
    const outcome = parseDegiroAccountRow(read(cells));
    if (outcome && isMovement(outcome)) movements.push({ ...outcome, row });
    else if (outcome) collector.add(row, outcome);
  }
  // The newest row stands first; of two at the same time the later one too.
  const rates = ratesOfExchanges(movements.toReversed());
  const { taxes, alone } = joinTaxes(movements);

  for (const movement of movements) {
    const { kind, row, currency } = movement;
    if (kind === "exchange" || (kind === "withheldTax" && !alone.has(movement))) continue;
    const rate = rates.get(movement);
    const inEur = { rate: rate ?? 1, ...(!rate && notedCurrency(currency)) };
    const outcome =
      kind === "DIVIDEND"
        ? dividendOutcome(movement, taxes.get(movement) ?? 0, inEur)
        : cashOutcome(movement, inEur);
    collector.add(row, outcome);
  }
}

interface InEur {
  rate: number;
  amountsIn?: string;
}

function dividendOutcome(
  movement: PlacedMovement,
  tax: number,
  { rate, ...note }: InEur,
): RowOutcome {
  const { date, change, currency, isin, product, description, reference } = movement;
  if (!isin) return passedOver(i18n.t(`${TEXTS}.dividendNoIsin`, { description }));
  const entry: Omit<DividendEntry, "id" | "accountId" | "source"> = {
    type: "DIVIDEND",
    date,
    ticker: isin,
    isin,
    ...(product && { instrumentName: product }),
    // A dividend taken back stays negative.
    amountLocal: change,
    deviseInstrument: currency,
    fxRate: rate,
    amountEur: (change - tax) * rate,
    ...(tax !== 0 && { withholdingTaxEur: tax * rate }),
  };
  return {
    key: reference ?? contentKey(date, isin),
    entry: { ...entry, ...note },
  };
}

function cashOutcome(movement: PlacedMovement, { rate, ...note }: InEur): RowOutcome {
  const { kind, date, change, currency, reference } = movement;
  const transfer = change > 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL";
  const type = kind === "transfer" ? transfer : kind === "INTEREST" ? "INTEREST" : "FEE";
  const foreign = currency !== "EUR" && { deviseInstrument: currency, fxRate: rate };
  return {
    key: reference ?? contentKey(date, type === "FEE" ? change : Math.abs(change)),
    entry: { type, date, amountEur: change * rate, ...foreign, ...note },
  };
}
