/*
 * Draws valued lines as a sortable table, with gaps above and below the rows that useVirtualRows
 * asks for. COLUMNS describes header and cell together, and both the header and the rows read it
 * through columnsWith, which keeps them aligned. PositionRow works out the texts of a line once,
 * as a Row, and hands that to the cell function of each column. Sorting happens elsewhere: the
 * lines are drawn in the order they arrive in, and a click on a header only calls onSort.
 */
import type { TFunction } from "i18next";
import { PencilLine, Shapes, Trash2 } from "lucide-react";
import { memo, type ReactNode, type Ref, useMemo } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { positionAccountId } from "../../core/accounts/rules";
import { mergeClassNames } from "../../core/format/classNames";
import { formatPercent, formatPrice, formatQuantity, withSign } from "../../core/format/numbers";
import { isSecurityEntry } from "../../core/journal/families";
import { useJournal } from "../../core/portfolio/journal";
import { positionKey } from "../../core/portfolio/lines/lines";
import { isOneSum } from "../../core/portfolio/lines/playSaid";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { CURRENCY_SYMBOLS } from "../../core/reference/currencies";
import type { Sector } from "../../core/reference/sectors";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import { symbolOrIsin } from "../../core/valuation/shownTicker";
import {
  gainOfLine,
  gainPercentOfLine,
  knownFigure,
  type ValuedPosition,
} from "../../core/valuation/valuation";
import { IconButton } from "../../ui/IconButton";
import { SortableHeader } from "../../ui/SortableHeader";
import { Cell, RowOpener, Table, TableHeader, TableRow } from "../../ui/Table";
import { trendColor } from "../../ui/trend";
import { TableGap, useVirtualRows } from "../../ui/VirtualRows";
import { openPositionDetail } from "../requests/openers";
import { useDeletePosition } from "./deletePosition";
import { ClosedBadge, DayChange, type SortedLinesProps, valueText } from "./lineParts";
import { MarketStatusBadge } from "./MarketStatusBadge";
import { SectorPill, sectorOfLine } from "./SectorPill";
import type { PositionSortKey } from "./tableSort";

const TEXTS = "portfolioTable";

/** Where a figure has no room for a column of its own, it stands under its neighbour. */
const GAIN_COLUMN = "@max-[44rem]:hidden";
/**
 * Must switch at the same width as GAIN_COLUMN: with different widths the gain would show twice or
 * not at all.
 */
const UNDER_PERCENT = "hidden @max-[44rem]:block";
const COST_COLUMN = "@max-[36rem]:hidden";
/**
 * The counterpart of COST_COLUMN, tied to it by the same 36rem.
 */
const UNDER_QUANTITY = "hidden @max-[36rem]:block";

/** The lines whose security stands in the journal of their account. */
function useHasHistory(): (line: ValuedPosition) => boolean {
  const journal = useJournal();
  // Built again only when the journal changes, so that each row costs one lookup rather than a
  // walk through the entries.
  const keys = useMemo(() => {
    const found = new Set<string>();
    for (const entry of journal.values()) {
      // The account is part of the key, so a ticker held in two accounts needs an entry in each. A
      // security "ABC" in account "a1" gives "a1 abc".
      if (isSecurityEntry(entry)) found.add(`${entry.accountId} ${entry.ticker.toLowerCase()}`);
    }
    return found;
  }, [journal]);
  // Has to build its key exactly as above, lower case included, or no line would be found.
  return (line) => keys.has(`${positionAccountId(line)} ${line.ticker.toLowerCase()}`);
}

export function PositionTable({
  positions,
  showSecteur,
  sort,
  onSort,
}: SortedLinesProps & { showSecteur: boolean }) {
  const { t } = useTranslation();
  const { devise } = useDisplayCurrency();
  // A currency without a symbol shows its code.
  const symbol = CURRENCY_SYMBOLS[devise] ?? devise;
  const hasHistory = useHasHistory();
  // The three belong together: list marks the body, rows says which indexes to draw, and measure
  // goes as ref to each row beside its data-index.
  const { list, rows, before, after, measure } = useVirtualRows<HTMLTableSectionElement>({
    count: positions.length,
    estimate: 61,
    spare: 4,
  });
  const columns = columnsWith(showSecteur);
  // Both gaps span this many columns: 9 with the sector, 8 without it.
  const columnCount = columns.length + 1; // with that of the button
  return (
    <Table>
      <TableHeader>
        {columns.map(({ sortKey, header, isText, titleKey, className }) => (
          <SortableHeader
            key={sortKey}
            active={sort.key === sortKey}
            dir={sort.dir}
            align={isText ? "left" : "right"}
            title={titleKey && t(titleKey)}
            className={className}
            onClick={() => onSort(sortKey)}
          >
            {header(t, symbol)}
          </SortableHeader>
        ))}
        <td className="@max-4xl:hidden" />
      </TableHeader>
      <tbody ref={list}>
        <TableGap height={before} columns={columnCount} />
        {rows.map(({ index }) => {
          // An index past the end of the list gives undefined and draws nothing. The key comes
          // from the line and not from the index, so that a row follows its line when the order
          // changes.
          const line = positions[index];
          return (
            line && (
              <PositionRow
                key={positionKey(line)}
                ref={measure}
                data-index={index}
                line={line}
                showSecteur={showSecteur}
                hasHistory={hasHistory(line)}
              />
            )
          );
        })}
        <TableGap height={after} columns={columnCount} />
      </tbody>
    </Table>
  );
}

/** What several cells of a row show. */
interface Row {
  line: ValuedPosition;
  /**
   * Undefined where the line is no metal and has no sector that can be found.
   */
  sector: Sector | undefined;
  hasHistory: boolean;
  /**
   * In the currency of the line, unlike value and gain, which go through the display currency.
   */
  cost: string;
  value: string;
  gain: string;
  /** The same in thousands, where it is long. */
  shortGain: string;
  /** The colour of its gain. */
  trend: string;
  /**
   * Shared by the row and the button in its name cell, so both lead to the same detail.
   */
  open: () => void;
}

interface PositionColumn {
  /**
   * Also the React key of header and cell, and what columnsWith filters on.
   */
  sortKey: PositionSortKey;
  header: (t: TFunction, currencySymbol: string) => ReactNode;
  /**
   * A translation key, not a text: it is translated when the header is drawn.
   */
  titleKey?: string;
  /**
   * Left out for figures, which makes the header align right and the cell numeric.
   */
  isText?: true;
  /** Of the header and the cells. */
  className?: string;
  cell: (row: Row) => ReactNode;
  /**
   * Takes the row because the class can depend on it, as the colour of a gain does.
   */
  cellClassName?: (row: Row) => string;
}

/**
 * The order here is the order on screen. Headers are functions because this list is built once,
 * before any language or currency is known to it.
 */
const COLUMNS: readonly PositionColumn[] = [
  {
    sortKey: "nom",
    header: (t) => t(`${TEXTS}.colName`),
    isText: true,
    cell: (row) => <Name {...row} />,
    // Name places its colour bar absolutely, which needs "relative" on this cell; the maximum
    // widths are what make a long name truncate.
    cellClassName: () =>
      "relative max-w-80 @max-5xl:max-w-56 @max-4xl:max-w-40 @max-[44rem]:max-w-32 @max-[36rem]:max-w-24",
  },
  {
    sortKey: "secteur",
    // The header is only an icon, so its name has to come from the label and the title.
    header: (t) => <Shapes role="img" aria-label={t(`${TEXTS}.colSector`)} size={16} />,
    titleKey: `${TEXTS}.colSector`,
    isText: true,
    cell: ({ sector }) => <SectorPill info={sector} />,
  },
  {
    sortKey: "quantite",
    header: (t) => t(`${TEXTS}.colQty`),
    // A line that is one sum has no meaningful quantity and shows a dash. The cost below it
    // appears only once its own column is hidden.
    cell: ({ line, cost }) => (
      <>
        {isOneSum(line) ? "—" : formatQuantity(line.quantite)}
        <span className={`${UNDER_QUANTITY} text-muted`}>{cost}</span>
      </>
    ),
  },
  {
    sortKey: "prixRevient",
    header: (t) => t(`${TEXTS}.colPr`),
    className: COST_COLUMN,
    cell: ({ cost }) => cost,
  },
  {
    sortKey: "coursActuel",
    header: (t) => t(`${TEXTS}.colPrice`),
    titleKey: `${TEXTS}.coursTooltip`,
    // The price stands in its own currency, which need not be that of the line or of the display.
    cell: ({ line }) => (
      <>
        {formatPrice(knownFigure(line, "coursActuel"), line.coursActuelDevise)}
        <DayChange line={line} className="block text-sm" />
      </>
    ),
  },
  {
    sortKey: "valeurTotaleEUR",
    header: (t, currencySymbol) => `${t(`${TEXTS}.colValue`)} ${currencySymbol}`,
    cell: ({ value }) => value,
  },
  {
    sortKey: "plusValueEUR",
    header: (_t, currencySymbol) => `+/- ${currencySymbol}`,
    className: GAIN_COLUMN,
    // The two texts are equal below 100,000, and one is enough. Otherwise both are drawn and the
    // width picks one, with the full figure in the title of the short one.
    cell: ({ gain, shortGain }) =>
      gain === shortGain ? (
        gain
      ) : (
        <>
          <span className="@max-4xl:hidden">{gain}</span>
          <span title={gain} className="hidden @max-4xl:inline">
            {shortGain}
          </span>
        </>
      ),
    cellClassName: ({ trend }) => trend,
  },
  {
    sortKey: "plusValuePct",
    header: () => "+/- %",
    // The gain under the percentage takes the place of the gain column in a narrow table.
    cell: ({ line, gain, shortGain }) => (
      <>
        {formatPercent(gainPercentOfLine(line))}
        <span title={gain} className={`${UNDER_PERCENT} font-normal`}>
          {shortGain}
        </span>
      </>
    ),
    cellClassName: ({ trend }) => `font-semibold ${trend}`,
  },
];

/**
 * Header and rows must pass the same flag, or the cells would slip by one column.
 */
const columnsWith = (showSecteur: boolean) =>
  COLUMNS.filter(({ sortKey }) => showSecteur || sortKey !== "secteur");

interface PositionRowProps {
  line: ValuedPosition;
  showSecteur: boolean;
  hasHistory: boolean;
  /**
   * This and the ref reach the table row through the rest props, so a new prop that is not for
   * TableRow must be taken out by name.
   */
  ref: Ref<HTMLTableRowElement>;
  "data-index": number;
}

/** Scrolling draws the table again, and leaves the rows alone. */
const PositionRow = memo(function PositionRow({
  line,
  showSecteur,
  hasHistory,
  ...place
}: PositionRowProps) {
  // Since memo compares props only, a change of currency or of custom sectors reaches the row
  // through these two hooks.
  const { format, formatCompact } = useDisplayCurrency();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  const gainEur = gainOfLine(line);
  const gain = withSign(gainEur, format);
  const open = () => openPositionDetail(line);
  // A closed line passes null as its cost. The short gain goes by the absolute amount: 99,999
  // keeps the full text, while 100,000 and -250,000 become compact. An unknown gain counts as 0
  // here and so keeps the same text in both.
  const row: Row = {
    line,
    sector: sectorOfLine(line, customSectors),
    hasHistory,
    cost: formatPrice(line.isClosed ? null : knownFigure(line, "prixRevient"), line.devise),
    value: valueText(line, format),
    gain,
    shortGain: Math.abs(gainEur ?? 0) >= 100_000 ? withSign(gainEur, formatCompact) : gain,
    trend: trendColor(gainEur),
    open,
  };
  // The last cell is drawn for a closed line too, only without its button, so that the row keeps
  // as many cells as the header.
  return (
    <TableRow
      {...place}
      onOpen={open}
      className={mergeClassNames("group", line.isClosed && "*:opacity-75")}
    >
      {columnsWith(showSecteur).map(({ sortKey, isText, className, cell, cellClassName }) => (
        <Cell
          key={sortKey}
          numeric={!isText}
          className={mergeClassNames(className, cellClassName?.(row))}
        >
          {cell(row)}
        </Cell>
      ))}
      <Cell className={"w-10 px-0 py-1 last:pr-1 @max-4xl:hidden"}>
        {!line.isClosed && <DeleteButton line={line} />}
      </Cell>
    </TableRow>
  );
});

/**
 * An empty label falls back to the name, and a missing sector to a grey bar. The pencil marks a
 * line whose security has no entry in the journal of its account.
 */
function Name({ line, sector, hasHistory, open }: Row) {
  const { t } = useTranslation();
  return (
    <>
      <span
        aria-hidden
        style={{ backgroundColor: sector?.color ?? "#6b7280" }}
        className="absolute inset-y-2 left-0 w-0.5 rounded-full"
      />
      <span className="flex items-center gap-2">
        <RowOpener className="truncate" onClick={open}>
          {line.libelle || line.nom}
        </RowOpener>
        <ClosedBadge line={line} />
      </span>
      <span className="flex items-center gap-2 text-sm text-muted">
        <Identity line={line} />
        {!hasHistory && (
          <PencilLine
            role="img"
            aria-label={t(`${TEXTS}.manualAria`)}
            size={14}
            className="shrink-0 text-muted"
          >
            <title>{t(`${TEXTS}.manualTooltip`)}</title>
          </PencilLine>
        )}
        <MarketStatusBadge marketState={line.marketState} labelClassName="@max-5xl:hidden" />
      </span>
    </>
  );
}

/** Stays out of the way until the pointer or the keyboard is in its row. */
function DeleteButton({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  const deletePosition = useDeletePosition();
  // Only a fine pointer hides the button, since a touch screen has no hover to bring it back. The
  // hover relies on the "group" class that PositionRow sets on its row.
  return (
    <IconButton
      label={t(`${TEXTS}.delete`)}
      onClick={() => void deletePosition(line)}
      className="hover:text-loss pointer-fine:opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
    >
      <Trash2 aria-hidden size={16} />
    </IconButton>
  );
}

function Identity({ line }: { line: ValuedPosition }) {
  const symbol = symbolOrIsin(line);
  // Without a symbol the exchange is left out as well.
  if (!symbol) return null;
  return (
    <span className="truncate font-mono">
      {symbol}
      {line.bourse && ` · ${line.bourse}`}
    </span>
  );
}
