/*
 * Draws the compared positions as a wide table in which only a window of the rows exists at a
 * time. The visible columns fix the widths and the header, and useVirtualRows says which indexes
 * to draw and how high the gaps above and below must be. Selection, sorting and favourites are
 * held by the parent: a click goes up through onSelect or onSort and comes back as new props. The
 * columns must begin with the name, because the header finds it by its id and a row takes it by
 * its place.
 */
import { memo, type Ref } from "react";
import { positionKey } from "../../../core/portfolio/lines/lines";
import { fadeHiddenSide } from "../../../ui/fadeHiddenSide";
import { SortableHeader } from "../../../ui/SortableHeader";
import { Cell, RowOpener, Table, TableHeader, TableRow } from "../../../ui/Table";
import { TableGap, useVirtualRows } from "../../../ui/VirtualRows";
import {
  type CompareColumn,
  compareCellText,
  compareColumnHint,
  compareColumnLabel,
} from "./columns";
import {
  type CompareListProps,
  type CompareRowProps,
  FavoriteStarButton,
  OutsideBadge,
  openCompared,
  SelectAll,
  SelectRow,
} from "./rowParts";
import { isFavoriteTicker } from "./rows";

/** Box and name stay in place while the other columns pass under them. */
const PINNED_BOX = "sticky left-0 w-12 bg-card px-3 py-0";
/**
 * Its left offset repeats the width of the box column (w-12), so that the name stops right beside
 * the box. Change the two together, or they overlap or leave a slit through which the moving cells
 * show.
 */
const PINNED_NAME = "sticky left-12 border-r border-border bg-card";

/**
 * The same width as w-12, which is 3rem or 48 pixels at the usual root size of 16; the colgroup
 * and the minimum width count in pixels.
 */
const BOX_PX = 48;
/**
 * A floor only: the name's col has no width, so in a fixed layout it takes whatever the others
 * leave.
 */
const MIN_NAME_PX = 208;

/** By its title, whatever rows are drawn: nothing moves while the list scrolls. */
const columnWidth = (column: CompareColumn) =>
  Math.max(104, 42 + 7 * compareColumnLabel(column).length);

/**
 * Expects rows already filtered and sorted, and draws them in the order given.
 */
export function CompareTable(props: CompareListProps) {
  const { rows, columns, context, favorites, selectedKeys, onSelect, sort, onSort } = props;
  // The body holds virtual.rows between two gaps, whose heights stand for the rows that aren't
  // drawn; without them the scrollbar would tell the wrong length.
  const virtual = useVirtualRows<HTMLTableSectionElement>({
    count: rows.length,
    estimate: 49,
    spare: 5,
  });
  // The name is left out because its width isn't fixed, as those of the other columns are.
  const others = columns.filter(({ id }) => id !== "nom");
  // With two more columns whose labels have 10 and 8 characters, the widths are 42 + 70 = 112 and
  // 98 raised to 104, so the table needs 48 + 208 + 112 + 104 = 472 pixels before it scrolls
  // sideways.
  const minWidth = others.reduce((sum, column) => sum + columnWidth(column), BOX_PX + MIN_NAME_PX);
  return (
    <div
      ref={fadeHiddenSide}
      data-scroller
      className="max-h-[max(20rem,calc(100dvh-12rem))] overflow-auto"
    >
      <Table className="table-fixed" style={{ minWidth }}>
        <colgroup>
          <col style={{ width: BOX_PX }} />
          <col />
          {others.map((column) => (
            <col key={column.id} style={{ width: columnWidth(column) }} />
          ))}
        </colgroup>
        <TableHeader className="z-20">
          <td className={`${PINNED_BOX} z-20 pl-4`}>
            <SelectAll rows={rows} selectedKeys={selectedKeys} onSelect={onSelect} />
          </td>
          {columns.map((column) => (
            <SortableHeader
              key={column.id}
              active={sort.columnId === column.id}
              dir={sort.direction}
              align={column.align}
              title={compareColumnHint(column)}
              onClick={() => onSort(column.id)}
              className={column.id === "nom" ? `${PINNED_NAME} z-20` : undefined}
            >
              {compareColumnLabel(column)}
            </SortableHeader>
          ))}
        </TableHeader>
        <tbody ref={virtual.list}>
          <TableGap height={virtual.before} columns={columns.length + 1} />
          {virtual.rows.map(({ index }) => {
            // May be undefined for an index beyond the list; the check below then draws nothing.
            const line = rows[index];
            return (
              line && (
                // By its place: another order then changes texts instead of making all rows anew.
                <CompareRow
                  key={index}
                  ref={virtual.measure}
                  data-index={index}
                  line={line}
                  columns={columns}
                  context={context}
                  isFavorite={isFavoriteTicker(line.ticker, favorites)}
                  isSelected={selectedKeys.has(positionKey(line))}
                  onSelect={onSelect}
                />
              )
            );
          })}
          <TableGap height={virtual.after} columns={columns.length + 1} />
        </tbody>
      </Table>
    </div>
  );
}

interface TableRowProps extends CompareRowProps {
  ref: Ref<HTMLTableRowElement>;
  "data-index": number;
}

/**
 * Memoized, so scrolling redraws a row only when one of its props is another object or value. The
 * columns, the context and onSelect must therefore keep their identity between renders, or every
 * drawn row is made again.
 */
const CompareRow = memo(function CompareRow({ ref, "data-index": index, ...row }: TableRowProps) {
  const { line, columns, context, isSelected } = row;
  // Relies on visibleColumns, which puts "nom" first and never leaves it out.
  const [name, ...others] = columns;
  // Shared by the row as a whole and the button on the name, so that both lead to the same place.
  const open = () => openCompared(line);
  return (
    <TableRow
      ref={ref}
      data-index={index}
      onOpen={open}
      className={isSelected ? "*:bg-brand-tint" : undefined}
    >
      <Cell className={`${PINNED_BOX} z-10`}>
        <SelectRow {...row} />
      </Cell>
      <Cell className={`${PINNED_NAME} z-10 py-1 pl-0`}>
        <span className="flex items-center gap-1">
          <FavoriteStarButton {...row} />
          <RowOpener onClick={open}>{name?.formatter(line, context)}</RowOpener>
          {line.horsPortefeuille && <OutsideBadge />}
        </span>
      </Cell>
      {others.map((column) => (
        <Cell key={column.id} numeric={column.align === "right"} className="whitespace-nowrap">
          {compareCellText(column, line, context)}
        </Cell>
      ))}
    </TableRow>
  );
});
