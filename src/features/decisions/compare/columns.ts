/*
 * The catalogue of what can be compared, and the rules for showing, choosing and sorting it. Each
 * column reads a raw value with its accessor and turns it into text with its formatter; the two
 * factories build both from one reader, so that a cell and its sort order rest on the same figure.
 * Null is the one sign for "no value": it becomes a dash in a cell and goes last in a sort. Stored
 * choices are lists of ids, always resolved against the catalogue, which alone decides the order.
 * Ratios are kept as fractions, 0.025 for 2.5 %, until they are formatted.
 */
import { MISSING } from "../../../core/format/locale";
import {
  formatCurrencyNarrow,
  formatNumber,
  formatPercent,
  formatPrice,
  formatQuantity,
  formatShortNumber,
  withSign,
} from "../../../core/format/numbers";
import { ownValue } from "../../../core/format/ownValue";
import { compareNaturally } from "../../../core/format/text";
import type { Fundamentals } from "../../../core/market/fundamentals";
import type { InstrumentType } from "../../../core/portfolio/records";
import { knownFigure, type ValuedPosition } from "../../../core/valuation/valuation";
import { i18n } from "../../../i18n/i18n";
import type { DgrEstimate } from "../../income/dividendGrowth";
import { percentText } from "../../income/percentText";
import { positionAccountTag } from "../../positions/accountTag";
import { finiteOrNull } from "../../scoring/figures";
import { estimateRoic } from "../../scoring/roic";

/**
 * The type of a category is derived from this list, so a new one is added here and gets its label
 * under compareColumns.category.
 */
export const COLUMN_CATEGORIES = [
  "identity",
  "value",
  "dividend",
  "fundamental",
  "fiscal",
] as const;
type ColumnCategory = (typeof COLUMN_CATEGORIES)[number];

/** What the columns read beside the position itself. */
export interface CompareContext {
  /**
   * By ticker; a ticker without an entry simply has no figures.
   */
  fundamentals: Readonly<Record<string, Fundamentals>>;
  dividendGrowth: (ticker: string) => DgrEstimate;
}

/**
 * Takes the whole row, position and context, so that readers and formatters can pass the same
 * arguments on.
 */
type Accessor<Value> = (position: ValuedPosition, context: CompareContext) => Value | null;

export interface CompareColumn {
  /**
   * Names the column in the stored choice and in the sort, and is part of its translation keys:
   * renaming one loses all three.
   */
  id: string;
  category: ColumnCategory;
  align: "left" | "right";
  /**
   * Counts only while the user has made no choice at all.
   */
  defaultOn: boolean;
  /** Can't be hidden. */
  alwaysOn: boolean;
  /** Null when there is none. */
  accessor: Accessor<number | string>;
  /** What to sort by where that isn't the value. */
  sortValue?: Accessor<number | string>;
  /** The cell's text. */
  formatter: (position: ValuedPosition, context: CompareContext) => string;
}

/**
 * Builds a left-aligned identity column that is shown at first. It has no sortValue, so it sorts
 * by the text it shows.
 */
function textColumn(
  id: string,
  accessor: Accessor<string>,
  { alwaysOn = false } = {},
): CompareColumn {
  // With || an empty text shows the dash too, not only null.
  const formatter = (...row: Parameters<typeof accessor>) => accessor(...row) || MISSING;
  const look = { category: "identity", align: "left", defaultOn: true, alwaysOn } as const;
  return { id, ...look, accessor, formatter };
}

/**
 * Builds a right-aligned column that can be hidden. The formatter is called only with a finite
 * number, so the format functions of the catalogue need no check of their own.
 */
function numberColumn(
  category: ColumnCategory,
  id: string,
  read: Accessor<number | undefined>,
  format: (value: number, position: ValuedPosition, context: CompareContext) => string,
  { defaultOn = false } = {},
): CompareColumn {
  // Missing and non-finite figures both become null here: a NaN would otherwise be shown as a
  // number and upset the comparisons of the sort.
  const accessor: Accessor<number> = (...row) => finiteOrNull(read(...row));
  const formatter: CompareColumn["formatter"] = (...row) => {
    const value = accessor(...row);
    // Compared with null and not by truthiness, because zero is a real figure and has to be shown.
    return value === null ? MISSING : format(value, ...row);
  };
  return { id, category, align: "right", defaultOn, alwaysOn: false, accessor, formatter };
}

const shownAtFirst = { defaultOn: true };

const formatCompareEur = (value: number) => formatCurrencyNarrow(value, "EUR", 0);
/**
 * Takes a fraction: 0.025 comes out as 2.50 %.
 */
const formatCompareRatioPct = (value: number) => percentText(value, 2);
const formatCompareNumber = (value: number, decimals = 2) => formatShortNumber(value, decimals);
const formatCompareQuantity = (value: number) => formatQuantity(value);

/** A column that shows a figure of the company as the finance data have it. */
function fundamental(
  field: "trailingPE" | "returnOnEquity" | "profitMargins" | "operatingMargins" | "beta",
): Accessor<number | undefined> {
  // Null both for a ticker without data and for a company that lacks this one field.
  return ({ ticker }, { fundamentals }) => ownValue(fundamentals, ticker)?.[field] ?? null;
}

/**
 * This source figure is in percent, while the current yield is a fraction. Dividing by 100 brings
 * 3.2 to 0.032, so that the two can be subtracted and formatted alike.
 */
const averageYield: Accessor<number> = ({ ticker }, { fundamentals }) => {
  const percent = finiteOrNull(ownValue(fundamentals, ticker)?.fiveYearAvgDividendYield);
  return percent === null ? null : percent / 100;
};

const currentYield: Accessor<number> = ({ ticker }, { fundamentals }) =>
  finiteOrNull(ownValue(fundamentals, ticker)?.dividendYield);

/**
 * Needs both yields, since one alone says nothing of a difference. With 0.025 now and 0.032 on
 * average the result is -0.007, which its column multiplies by 100 and shows as -0.70 pt.
 */
const yieldSpread: Accessor<number> = (...row) => {
  const [current, average] = [currentYield(...row), averageYield(...row)];
  return current === null || average === null ? null : current - average;
};

/**
 * Needs both figures above zero: 5 against 100 gives 0.05, while -5 against 100 gives null and
 * thus a dash. The quotient means something only with both amounts in one currency.
 */
const freeCashFlowYield: Accessor<number> = ({ ticker }, { fundamentals }) => {
  const cashFlow = finiteOrNull(ownValue(fundamentals, ticker)?.freeCashFlow);
  const marketCap = finiteOrNull(ownValue(fundamentals, ticker)?.marketCapInAccountsCurrency);
  return cashFlow && marketCap && cashFlow > 0 && marketCap > 0 ? cashFlow / marketCap : null;
};

/**
 * Read twice for one cell: the accessor takes the figure, and the formatter comes back for the
 * reliable flag that decides on the warning sign.
 */
const roicOf = ({ ticker }: ValuedPosition, { fundamentals }: CompareContext) =>
  estimateRoic(ownValue(fundamentals, ticker));

/** No dividend can grow where none is ever paid. */
const PAYS_NOTHING: readonly InstrumentType[] = ["METAL", "CRYPTO"];

/** In the order of the table, of its chooser and of the side-by-side view. */
export const COMPARE_COLUMNS: readonly CompareColumn[] = [
  textColumn("nom", ({ libelle, nom }) => libelle || nom, { alwaysOn: true }),
  textColumn("compte", positionAccountTag),
  numberColumn("value", "quantite", (line) => line.quantite, formatCompareQuantity, shownAtFirst),
  numberColumn(
    "value",
    "valeurEUR",
    (line) => knownFigure(line, "valeurTotaleEUR"),
    formatCompareEur,
    shownAtFirst,
  ),
  numberColumn(
    "value",
    "plusValuePct",
    (line) => knownFigure(line, "plusValuePct"),
    (value) => formatPercent(value),
    shownAtFirst,
  ),
  numberColumn(
    "value",
    "plusValueEUR",
    (line) => knownFigure(line, "plusValueEUR"),
    (value) => withSign(value, formatCompareEur),
  ),
  numberColumn(
    "fiscal",
    "prixRevient",
    (line) => knownFigure(line, "prixRevient"),
    (value, { devise }) => formatPrice(value, devise),
  ),
  numberColumn(
    "fiscal",
    "coutTotal",
    (line) => (line.isCostUnknown ? null : line.prixRevient * line.quantite),
    (value, { devise }) => formatCurrencyNarrow(value, devise, 0),
  ),
  numberColumn("dividend", "yieldCourant", currentYield, formatCompareRatioPct, shownAtFirst),
  numberColumn("dividend", "yield5yAvg", averageYield, formatCompareRatioPct),
  numberColumn(
    "dividend",
    "yieldSpread",
    yieldSpread,
    (value) => `${value > 0 ? "+" : ""}${formatNumber(value * 100, 2)}\u00a0pt`,
    shownAtFirst,
  ),
  numberColumn(
    "dividend",
    "dgrObserve",
    ({ ticker, type }, { dividendGrowth }) =>
      PAYS_NOTHING.includes(type) ? null : dividendGrowth(ticker).dgr,
    (value, { ticker }, { dividendGrowth }) =>
      percentText(value, 1) + (dividendGrowth(ticker).source === "default" ? "\u00a0*" : ""),
  ),
  numberColumn("fundamental", "per", fundamental("trailingPE"), (value) =>
    formatCompareNumber(value, 1),
  ),
  numberColumn("fundamental", "roe", fundamental("returnOnEquity"), formatCompareRatioPct),
  numberColumn("fundamental", "margeNette", fundamental("profitMargins"), formatCompareRatioPct),
  numberColumn("fundamental", "margeOp", fundamental("operatingMargins"), formatCompareRatioPct),
  numberColumn("fundamental", "fcfYield", freeCashFlowYield, formatCompareRatioPct),
  numberColumn(
    "fundamental",
    "roic",
    (...row) => roicOf(...row).roic,
    (value, ...row) => `~${percentText(value, 1)}${roicOf(...row).reliable ? "" : "\u00a0⚠"}`,
  ),
  numberColumn("fundamental", "beta", fundamental("beta"), (value) => formatCompareNumber(value)),
];

/**
 * Derived from the catalogue, so a column joins the first view through its own flag. At present
 * that makes seven: the name, the account, the quantity, the value, the gain in percent, the
 * current yield and the yield spread.
 */
const DEFAULT_COMPARE_COLUMN_IDS: readonly string[] = COMPARE_COLUMNS.filter(
  ({ defaultOn }) => defaultOn,
).map(({ id }) => id);

/**
 * Undefined for an id that isn't in the catalogue, which a stored or passed id may be; callers
 * have to deal with it.
 */
export function columnById(id: string): CompareColumn | undefined {
  return COMPARE_COLUMNS.find((column) => column.id === id);
}

/**
 * No choice gives the defaults, whereas an empty choice leaves only the name. Filtering the
 * catalogue, not mapping the ids, settles the order and drops unknown or repeated ids: "beta",
 * "gone", "compte" gives nom, compte, beta.
 */
export function visibleColumns(chosenIds: readonly string[] | undefined): CompareColumn[] {
  const chosen = chosenIds ?? DEFAULT_COMPARE_COLUMN_IDS;
  return COMPARE_COLUMNS.filter(({ id, alwaysOn }) => alwaysOn || chosen.includes(id));
}

/** The choice to keep. It always names a column: an empty one would come back as none at all. */
export function withColumnToggled(shown: readonly CompareColumn[], toggledId: string): string[] {
  // Compares the objects themselves, so the shown columns must come from this catalogue, as those
  // of visibleColumns do; copies would count as hidden.
  const isShown = (column: CompareColumn) => shown.includes(column);
  // Only the toggled column changes sides, and one that is always on stays whatever happens. With
  // nom and beta shown, toggling beta leaves ["nom"], and toggling it again gives ["nom", "beta"].
  return COMPARE_COLUMNS.filter((column) =>
    column.id === toggledId ? !isShown(column) || column.alwaysOn : isShown(column),
  ).map(({ id }) => id);
}

/** What isn't held has no account, no value and no cost. */
function isBlank({ id, category }: CompareColumn, { horsPortefeuille }: ValuedPosition): boolean {
  // The account is named by its id because it shares the identity category with the name, which
  // must stay visible for what isn't held.
  const isOfHolding = id === "compte" || category === "value" || category === "fiscal";
  return isOfHolding && horsPortefeuille === true;
}

/**
 * The way to a cell's text that respects blank cells; the formatter alone would show a quantity or
 * a cost for something that isn't held. The name is never blank, so it may be formatted directly.
 */
export function compareCellText(
  column: CompareColumn,
  position: ValuedPosition,
  context: CompareContext,
): string {
  return isBlank(column, position) ? MISSING : column.formatter(position, context);
}

/**
 * Looked up at each call and not stored in the catalogue, so that the label follows a change of
 * language.
 */
export function compareColumnLabel({ id }: CompareColumn): string {
  return i18n.t(`compareColumns.col.${id}.label`);
}

/**
 * Asks first whether a hint exists, because i18next answers a missing key with the key itself,
 * which would then show as the title.
 */
export function compareColumnHint({ id }: CompareColumn): string | undefined {
  const key = `compareColumns.col.${id}.hint`;
  return i18n.exists(key) ? i18n.t(key) : undefined;
}

export function compareColumnCategoryLabel(category: ColumnCategory): string {
  return i18n.t(`compareColumns.category.${category}`);
}

export interface CompareSort {
  columnId: string;
  direction: "asc" | "desc";
}

/** What has no value comes last either way. */
export function sortByColumn(
  positions: readonly ValuedPosition[],
  context: CompareContext,
  { columnId, direction }: CompareSort,
): ValuedPosition[] {
  const column = columnById(columnId);
  // An unknown column leaves the order as it was, in a new array like the sorted result.
  if (!column) return [...positions];
  const { sortValue = column.accessor } = column;
  const sign = direction === "asc" ? 1 : -1;
  // Values are read once for each position, before sorting, since the comparison runs many times
  // over the same rows. Blank cells count as null, so what isn't held sorts by the dash it shows
  // and not by a figure behind it.
  const rows = positions.map((position) => {
    const value = isBlank(column, position) ? null : sortValue(position, context);
    return { position, value };
  });
  rows.sort(({ value: a }, { value: b }) => {
    // Returns before the sign is applied, which keeps nulls last in both directions: null against
    // 8 gives 1 - 0 = 1, so the null goes after. Two nulls give 0 and keep their order, as the
    // sort is stable.
    if (a === null || b === null) return Number(a === null) - Number(b === null);
    // Numbers are subtracted; anything else is compared as text, in the natural order that puts
    // "Fonds 2" before "Fonds 10".
    const isNumeric = typeof a === "number" && typeof b === "number";
    return sign * (isNumeric ? a - b : compareNaturally(String(a), String(b)));
  });
  return rows.map(({ position }) => position);
}
