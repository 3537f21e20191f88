import { memo } from "react";
import { positionKey } from "../../../core/portfolio/lines";
import { SortButton } from "../../../ui/SortableHeader";
import { ListRow, RowList } from "../../../ui/Table";
import { useChosenInSight } from "../../../ui/useChosenInSight";
import { useVirtualRows } from "../../../ui/VirtualRows";
import { positionCaption } from "../../positions/accountTag";
import { type CompareColumn, columnById, compareCellText, compareColumnLabel } from "./columns";
import {
  type CompareListProps,
  type CompareRowProps,
  FavoriteStarButton,
  OutsideBadge,
  openCompared,
  SelectRow,
} from "./rowParts";
import { isFavoriteTicker } from "./rows";

/** On a phone each line shows the figure by which the list is sorted. */
export function CompareList(props: CompareListProps) {
  const { rows, columns, context, favorites, selectedKeys, onSelect, sort, onSort } = props;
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
  const choices = useChosenInSight<HTMLDivElement>(sorted);
  return (
    <>
      <div ref={choices} className="relative flex overflow-x-auto border-b border-border px-1">
        {columns.map((column) => (
          <div key={column.id} data-state={column === sorted ? "active" : undefined}>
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
      <RowList ref={list}>
        {before > 0 && <li aria-hidden style={{ height: before }} />}
        {drawn.map(({ index }) => {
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

const VALUE = columnById("valeurEUR") as CompareColumn;
const GAIN = columnById("plusValuePct") as CompareColumn;

interface ListRowProps extends CompareRowProps {
  sorted: CompareColumn | undefined;
  caption: string;
}

const CompareListRow = memo(function CompareListRow({ sorted, caption, ...row }: ListRowProps) {
  const { line, context, isSelected } = row;
  const figure = sorted?.align === "right" ? sorted : VALUE;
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
