/*
 * Sorts valued positions and shows them as a table, or as a compact list on a narrow screen.
 * PortfolioTable owns the order, loads and saves it under tableId, and passes the sorted lines to
 * either view. A click on a table header comes back through onSort and sorts again; the list has
 * no headers and keeps the order last chosen. The table draws just a window of rows, so a row's
 * index counts in the sorted array. Gains, closed lines and row keys follow the same helpers in
 * both views.
 */
import { PencilLine, Shapes } from "lucide-react";
import { useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { positionAccountId } from "../../../core/accounts/rules";
import { mergeClassNames } from "../../../core/format/classNames";
import { formatDateAs } from "../../../core/format/dates";
import { formatCurrencyNarrow, formatPercent, formatQuantity } from "../../../core/format/numbers";
import { transactionStore } from "../../../core/journal/transactionStore";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { CURRENCY_SYMBOLS } from "../../../core/reference/currencies";
import { isManualTicker } from "../../../core/reference/manualHoldings";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Badge } from "../../../shell/ui/Badge";
import { Card } from "../../../shell/ui/Card";
import { SortableHeader } from "../../../shell/ui/SortableHeader";
import {
  Cell,
  ListRow,
  RowList,
  RowOpener,
  Table,
  TableHeader,
  TableRow,
} from "../../../shell/ui/Table";
import { useIsNarrowScreen } from "../../../shell/ui/useIsNarrowScreen";
import { TableGap, useVirtualRows } from "../../../shell/ui/VirtualRows";
import { openPositionDetail } from "../openers";
import { MarketStatusBadge } from "./MarketStatusBadge";
import { SectorPill, sectorOfLine } from "./SectorPill";
import {
  loadTableSort,
  type PositionSort,
  type PositionSortKey,
  saveTableSort,
  sortPositions,
} from "./tableSort";

/**
 * Prefix of the translation keys, shared by both views and the badges.
 */
const TEXTS = "portfolioTable";

export interface PortfolioTableProps {
  positions: readonly ValuedPosition[];
  showSecteur?: boolean | undefined;
  /** Under which the order is remembered. */
  tableId?: string | undefined;
}

/** Lines that are held, and closed ones greyed. A click opens the line. */
export function PortfolioTable(props: PortfolioTableProps) {
  const { tableId, positions } = props;
  const isNarrow = useIsNarrowScreen();
  // Loaded in the initialiser, so the first paint already has the remembered order.
  const [sort, setSort] = useState(() => loadTableSort(tableId));
  // The initialiser doesn't run again when the same component gets another tableId, so the effect
  // loads that table's order.
  useEffect(() => setSort(loadTableSort(tableId)), [tableId]);
  // Sorts again only when the lines or the order change, not when a view redraws for another
  // reason.
  const sorted = useMemo(() => sortPositions(positions, sort), [positions, sort]);
  // The first click on a column sorts downwards, the next one turns it round. From quantite desc,
  // a click on quantite gives asc and a third gives desc again; a click on nom gives nom desc.
  const sortBy = (key: PositionSortKey) => {
    const dir = sort.key === key && sort.dir === "desc" ? "asc" : "desc";
    setSort({ key, dir });
    // Saved on a click only, so loading an order never writes it back.
    saveTableSort(tableId, { key, dir });
  };
  // Crossing the narrow width swaps one component for the other and drops its local state; the
  // order survives because it is kept here.
  const List = isNarrow ? PositionList : PositionTable;
  return (
    <Card className="@container">
      <List {...props} positions={sorted} sort={sort} onSort={sortBy} />
    </Card>
  );
}

interface LinesProps extends PortfolioTableProps {
  sort: PositionSort;
  onSort: (key: PositionSortKey) => void;
}

/**
 * Lines without an id are told apart by envelope and ticker, as in PEA-NXE.TO. Keys must differ
 * within a table, or React mixes up the rows.
 */
const lineKey = ({ id, compte, ticker }: ValuedPosition) => id ?? `${compte}-${ticker}`;
/**
 * Zero counts as a gain, so an unchanged line isn't shown as a loss.
 */
const trendColor = (amount: number) => (amount >= 0 ? "text-gain" : "text-loss");

/** The lines whose security stands in the journal of their account. */
function useHasHistory(): (line: ValuedPosition) => boolean {
  const journal = useStore(transactionStore, (state) => state.transactions);
  // Collects the keys once per journal, so that each row costs one lookup and not a walk through
  // all the transactions.
  const keys = useMemo(() => {
    const found = new Set<string>();
    for (const entry of journal.values()) {
      // Some kinds of entry have no ticker field; the in test skips them and lets TypeScript
      // narrow the type.
      if ("ticker" in entry && entry.ticker) {
        // Account and ticker together, in lower case: the same security in another account doesn't
        // count, and NXE.TO matches nxe.to.
        found.add(`${entry.accountId} ${entry.ticker.toLowerCase()}`);
      }
    }
    return found;
  }, [journal]);
  // Must build the key exactly as above, space and lower case included, or each line would look as
  // if it were entered by hand.
  return (line) => keys.has(`${positionAccountId(line)} ${line.ticker.toLowerCase()}`);
}

/**
 * The wide view. It marks lines without journal entries with a pencil, and hides quantity, cost
 * price and gain amount as the card gets narrower. A header and its cells carry the same hiding
 * class, and must go on doing so for the columns to line up.
 */
function PositionTable({ positions, showSecteur = false, sort, onSort }: LinesProps) {
  const { t } = useTranslation();
  const { format, devise } = useDisplayCurrency();
  const symbol = CURRENCY_SYMBOLS[devise] ?? devise;
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  const hasHistory = useHasHistory();
  // Gives the rows to draw and the heights that stand in for those before and after them. The ref
  // goes on the tbody; each row needs measure and data-index so that its real height can be
  // matched to its position.
  const { list, rows, before, after, measure } = useVirtualRows<HTMLTableSectionElement>({
    count: positions.length,
    estimate: 61,
  });
  // Builds one sortable header. Columns are aligned right, as for numbers, unless isText is set.
  const header = (key: PositionSortKey, label: React.ReactNode, options: HeaderOptions = {}) => (
    <SortableHeader
      active={sort.key === key}
      dir={sort.dir}
      align={options.isText ? "left" : "right"}
      title={options.title}
      className={options.className}
      onClick={() => onSort(key)}
    >
      {label}
    </SortableHeader>
  );
  // The span of the gap rows and of the empty message. It must follow the headers above the body:
  // name, quantity, cost price, price, value, gain and percentage make 7, and the sector makes 8.
  const columns = showSecteur ? 8 : 7;
  return (
    <Table>
      <TableHeader>
        {header("nom", t(`${TEXTS}.colName`), { isText: true })}
        {showSecteur &&
          header("secteur", <SectorIcon label={t(`${TEXTS}.colSector`)} />, {
            isText: true,
            title: t(`${TEXTS}.colSector`),
          })}
        {header("quantite", t(`${TEXTS}.colQty`), { className: "@max-2xl:hidden" })}
        {header("prixRevient", t(`${TEXTS}.colPr`), { className: "@max-3xl:hidden" })}
        {header("coursActuel", t(`${TEXTS}.colPrice`), { title: t(`${TEXTS}.coursTooltip`) })}
        {header("valeurTotaleEUR", `${t(`${TEXTS}.colValue`)} ${symbol}`)}
        {header("plusValueEUR", `+/- ${symbol}`, { className: "@max-3xl:hidden" })}
        {header("plusValuePct", "+/- %")}
      </TableHeader>
      <tbody ref={list}>
        <TableGap height={before} columns={columns} />
        {rows.map(({ index }) => {
          // The window may still hold an index past the end after the list got shorter; such a row
          // is skipped.
          const line = positions[index];
          if (!line) return null;
          const sector = sectorOfLine(line, customSectors);
          // Taken from the gain in euro and used for both the amount and the percentage, so the
          // two can't differ in colour. A gain of exactly 0 has the gain colour but no plus sign.
          const trend = trendColor(line.plusValueEUR);
          return (
            <TableRow
              key={lineKey(line)}
              ref={measure}
              data-index={index}
              onOpen={() => openPositionDetail(line)}
              className={line.isClosed && "*:opacity-60"}
            >
              <Cell className="relative max-w-80 @max-2xl:max-w-40 @max-lg:max-w-36">
                <span
                  aria-hidden
                  style={{ backgroundColor: sector?.color ?? "#6b7280" }}
                  className="absolute inset-y-2 left-0 w-0.5 rounded-full"
                />
                <span className="flex items-center gap-2">
                  <RowOpener className="truncate" onClick={() => openPositionDetail(line)}>
                    {line.libelle || line.nom}
                  </RowOpener>
                  <ClosedBadge line={line} />
                  {!hasHistory(line) && (
                    <PencilLine
                      role="img"
                      aria-label={t(`${TEXTS}.manualAria`)}
                      size={14}
                      className="shrink-0 text-muted"
                    >
                      <title>{t(`${TEXTS}.manualTooltip`)}</title>
                    </PencilLine>
                  )}
                </span>
                <span className="flex items-center gap-2 text-sm text-muted">
                  <Identity line={line} />
                  <MarketStatusBadge marketState={line.marketState} />
                </span>
              </Cell>
              {showSecteur && (
                <Cell>
                  <SectorPill info={sector} />
                </Cell>
              )}
              <Cell numeric className="@max-2xl:hidden">
                {formatQuantity(line.quantite)}
              </Cell>
              <Cell numeric className="@max-3xl:hidden">
                {formatCurrencyNarrow(line.prixRevient, line.devise)}
              </Cell>
              <Cell numeric>
                {formatCurrencyNarrow(line.coursActuel, line.coursActuelDevise)}
                <DayChange line={line} className="block text-sm" />
              </Cell>
              <Cell numeric>{format(line.valeurTotaleEUR)}</Cell>
              <Cell numeric className={mergeClassNames("@max-3xl:hidden", trend)}>
                {line.plusValueEUR > 0 && "+"}
                {format(line.plusValueEUR)}
              </Cell>
              <Cell numeric className={mergeClassNames("font-semibold", trend)}>
                {formatPercent(line.plusValuePct)}
              </Cell>
            </TableRow>
          );
        })}
        <TableGap height={after} columns={columns} />
        {positions.length === 0 && (
          <tr>
            <Cell colSpan={columns} className="text-center text-muted">
              {t(`${TEXTS}.noPositions`)}
            </Cell>
          </tr>
        )}
      </tbody>
    </Table>
  );
}

/**
 * All optional: a plain numeric header needs none of them.
 */
interface HeaderOptions {
  isText?: boolean;
  title?: string;
  className?: string;
}

function SectorIcon({ label }: { label: string }) {
  // The icon replaces the header's text, so the label gives it a name for screen readers.
  return <Shapes role="img" aria-label={label} size={16} />;
}

/** On a phone: what it is and what it is worth, then how much and how it does. */
function PositionList({ positions }: LinesProps) {
  // Draws all the lines, with no window of rows. It takes the positions in the order received and
  // ignores sort and onSort, which the shared props bring along.
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  // Returns before the list, so that an empty portfolio gets a plain message and no empty list
  // element.
  if (positions.length === 0) {
    return <p className="p-4 text-center text-muted">{t(`${TEXTS}.noPositions`)}</p>;
  }
  return (
    <RowList>
      {positions.map((line) => (
        <ListRow
          key={lineKey(line)}
          className={line.isClosed && "opacity-60"}
          icon={<SectorPill info={sectorOfLine(line, customSectors)} />}
          title={line.libelle || line.nom}
          value={format(line.valeurTotaleEUR)}
          detail={
            <>
              {formatQuantity(line.quantite)} ·{" "}
              {formatCurrencyNarrow(line.coursActuel, line.coursActuelDevise)}{" "}
              <DayChange line={line} />
            </>
          }
          valueDetail={
            <span className={mergeClassNames("font-medium", trendColor(line.plusValueEUR))}>
              {formatPercent(line.plusValuePct)}
            </span>
          }
          onOpen={() => openPositionDetail(line)}
        />
      ))}
    </RowList>
  );
}

function DayChange({ line, className }: { line: ValuedPosition; className?: string }) {
  const change = line.variationPct24h;
  // Unknown draws nothing, whereas 0 is a real value and is shown, in the gain colour.
  if (change === undefined) return null;
  return (
    <span className={mergeClassNames(trendColor(change), className)}>{formatPercent(change)}</span>
  );
}

function Identity({ line: { ticker, bourse } }: { line: ValuedPosition }) {
  // A manual ticker isn't shown as an identity; the name above has to do. Others show the exchange
  // after the ticker when it is known.
  if (isManualTicker(ticker)) return null;
  return (
    <span className="truncate font-mono">
      {ticker}
      {bourse && ` · ${bourse}`}
    </span>
  );
}

/** How the line ended. */
function ClosedBadge({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  // Open lines have no badge, so callers can place this one without checking.
  if (!line.isClosed) return null;
  const { closedReason, lastSellDate, realizedGainEur } = line;
  // Checked before the sale, because such a line has its own badge and says nothing of a date or a
  // gain.
  if (closedReason === "corporate_action") {
    return <Badge title={t(`${TEXTS}.closedByCorporateAction`)}>{t(`${TEXTS}.ostBadge`)}</Badge>;
  }
  // The 0 only keeps the formatting below from failing; when the gain is unknown, the amount is
  // left out of the title.
  const gain = realizedGainEur ?? 0;
  // Only the plus has to be added, as toFixed writes the minus itself: 12.5 gives +12.50 € and
  // -12.5 gives -12.50 €.
  const amount = `${gain >= 0 ? "+" : ""}${gain.toFixed(2)} €`;
  // The realised gain is added to the dated sentence only. Without a sale date the title is the
  // general one, even if the gain is known.
  const title = lastSellDate
    ? t(`${TEXTS}.closedOnDate`, { date: formatDateAs(lastSellDate, { dateStyle: "short" }) }) +
      (realizedGainEur === undefined ? "" : t(`${TEXTS}.closedRealized`, { amount }))
    : t(`${TEXTS}.closedNoDate`);
  return <Badge title={title}>{t(`${TEXTS}.soldBadge`)}</Badge>;
}
