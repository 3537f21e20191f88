/*
 * Draws the compared rows as a compact list, with a header for selecting and sorting. Rows,
 * selection and sort order come from the parent, and clicks go back to it through onSelect and
 * onSort. The sorted column sets the main figure both in the header and in the rows, through the
 * same function, so the two agree. Just a window of the rows is drawn, and blank items before and
 * after it keep the height of the others.
 */
import { ArrowDownWideNarrow } from "lucide-react";
import { memo } from "react";
import { useTranslation } from "react-i18next";
import { positionKey } from "../../../core/portfolio/lines/lines";
import { IconButton } from "../../../ui/IconButton";
import { Menu, MenuItem, MenuLabel } from "../../../ui/Menu";
import { SortButton } from "../../../ui/SortableHeader";
import { ListRow, RowList } from "../../../ui/Table";
import { useVirtualRows } from "../../../ui/VirtualRows";
import { positionCaption } from "../../positions/accountTag";
import { type CompareColumn, columnById, compareCellText, compareColumnLabel } from "./columns";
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

/** On a phone each line shows the figure by which the list is sorted. */
export function CompareList(props: CompareListProps) {
  const { rows, columns, context, favorites, selectedKeys, onSelect, sort } = props;
  const {
    list,
    rows: drawn,
    before,
    after,
  } = useVirtualRows<HTMLUListElement>({
    count: rows.length,
    estimate: 57,
  });
  const sorted = columnById(sort.columnId);
  return (
    <>
      <ListHeader {...props} />
      <RowList ref={list}>
        {before > 0 && <li aria-hidden style={{ height: before }} />}
        {drawn.map(({ index }) => {
          // The window may point past the end of the rows, and nothing is drawn there. Rows are
          // keyed by their place, so after a new sort a mounted row receives another line instead
          // of moving.
          const line = rows[index];
          return (
            line && (
              <CompareListRow
                key={index}
                line={line}
                caption={line.horsPortefeuille ? "" : positionCaption(line, rows)}
                columns={columns}
                sorted={sorted}
                context={context}
                isFavorite={isFavoriteTicker(line.ticker, favorites)}
                isSelected={selectedKeys.has(positionKey(line))}
                onSelect={onSelect}
              />
            )
          );
        })}
        {after > 0 && <li aria-hidden style={{ height: after }} />}
      </RowList>
    </>
  );
}

/**
 * The casts hide that columnById may find nothing: these three ids must exist among the columns,
 * or reading a property of the result would fail when the list is drawn.
 */
const NAME = columnById("nom") as CompareColumn;
const VALUE = columnById("valeurEUR") as CompareColumn;
const GAIN = columnById("plusValuePct") as CompareColumn;

/** The figure on the first line of each row. */
const figureOf = (sorted: CompareColumn | undefined) =>
  sorted?.align === "right" ? sorted : VALUE;

/** What stands in the rows below: names at the left, figures at the right. A menu has all columns. */
function ListHeader(props: CompareListProps) {
  const { rows, columns, selectedKeys, onSelect, sort, onSort } = props;
  const { t } = useTranslation();
  const sorted = columnById(sort.columnId);
  // Sorted by gain, the buttons are name and gain; sorted by name, they are name and value. With
  // an unknown sort column they are name and value too, and neither is marked active.
  const shown = [sorted?.align === "left" ? sorted : NAME, figureOf(sorted)];
  return (
    <div className="flex items-center border-b border-border">
      <span className="-mr-2 flex pl-4">
        <SelectAll rows={rows} selectedKeys={selectedKeys} onSelect={onSelect} />
      </span>
      <div className="flex min-w-0 flex-1 justify-between px-1">
        {shown.map((column) => (
          <div key={column.id}>
            <SortButton
              active={column === sorted}
              dir={sort.direction}
              onClick={() => onSort(column.id)}
            >
              {compareColumnLabel(column)}
            </SortButton>
          </div>
        ))}
      </div>
      <Menu
        trigger={
          <IconButton label={t("compareTab.sortBy")}>
            <ArrowDownWideNarrow aria-hidden size={16} />
          </IconButton>
        }
      >
        <MenuLabel>{t("compareTab.sortBy")}</MenuLabel>
        {columns.map((column) => (
          <MenuItem key={column.id} current={column === sorted} onSelect={() => onSort(column.id)}>
            {compareColumnLabel(column)}
          </MenuItem>
        ))}
      </Menu>
    </div>
  );
}

interface ListRowProps extends CompareRowProps {
  sorted: CompareColumn | undefined;
  caption: string;
}

/**
 * Redrawn just when a prop changes, which matters in a long list. This works as long as the parent
 * keeps columns, context and onSelect identical between renders; an onSelect created anew each
 * time would redraw every mounted row.
 */
const CompareListRow = memo(function CompareListRow({ sorted, caption, ...row }: ListRowProps) {
  const { line, context, isSelected } = row;
  const figure = figureOf(sorted);
  // Keeps the two figures of a row different: sorted by value, the gain stands below it; sorted by
  // gain or another figure, the value does.
  const second = figure === VALUE ? GAIN : VALUE;
  return (
    <ListRow
      before={
        <span className="-mr-2 pl-4">
          <SelectRow {...row} />
        </span>
      }
      title={line.libelle || line.nom}
      value={compareCellText(figure, line, context)}
      detail={line.horsPortefeuille ? <OutsideBadge /> : caption}
      valueDetail={compareCellText(second, line, context)}
      onOpen={() => openCompared(line)}
      action={<FavoriteStarButton {...row} />}
      className={isSelected ? "bg-brand-tint" : undefined}
    />
  );
});
