/*
 * Sets the selected positions side by side in a table that scrolls sideways, with the criteria in
 * a first column that stays in place. The usual roles are turned round: positions are columns and
 * the comparison's columns are rows. Because many positions may be selected, just a window of them
 * is drawn, and the header and every row use that same window with the same gaps around it, which
 * keeps the cells aligned. A click on a column's head opens that position.
 */
import { X } from "lucide-react";
import { useRef } from "react";
import { useTranslation } from "react-i18next";
import { positionKey } from "../../../core/portfolio/lines/lines";
import { shownTicker } from "../../../core/valuation/shownTicker";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Button } from "../../../ui/Button";
import { Card, CardTitle } from "../../../ui/Card";
import { fadeHiddenSide } from "../../../ui/fadeHiddenSide";
import { IconButton } from "../../../ui/IconButton";
import { Notice } from "../../../ui/Notice";
import { Cell, HeaderCell, Table, TableHeader } from "../../../ui/Table";
import { useVirtualRows } from "../../../ui/VirtualRows";
import { positionAccountTag } from "../../positions/accountTag";
import {
  type CompareColumn,
  type CompareContext,
  compareColumnHint,
  compareColumnLabel,
} from "./columns";
import { openCompared } from "./rowParts";

/** More than that side by side are hard to read. */
const MAX_COMPARE_COLUMNS = 8;

/**
 * Shared by the corner cell and the row heads so that they form one column. The background and the
 * z-index are needed because the other cells slide beneath it.
 */
const PINNED = "sticky left-0 z-10 min-w-24 border-r border-border bg-card";

interface CompareSideBySideProps {
  lines: readonly ValuedPosition[];
  columns: readonly CompareColumn[];
  context: CompareContext;
  onClose: () => void;
}

/** One column for each chosen position, one line for each criterion. */
export function CompareSideBySide({ lines, columns, context, onClose }: CompareSideBySideProps) {
  const { t } = useTranslation();
  const card = useRef<HTMLDivElement>(null);
  // Going over the limit brings a warning but cuts nothing off: with 8 positions there is no
  // notice, with 9 there is one and all 9 can still be reached.
  const count = lines.length;
  const title = t("compareTab.sideBySideTitle", { count });
  // The virtual "rows" are table columns here, so the sizes are widths: 96 is assumed for a column
  // until its header cell has been measured.
  const { list, rows, before, after, measure } = useVirtualRows<HTMLTableSectionElement>({
    count,
    estimate: 96,
    spare: 4,
    horizontal: true,
  });
  // The window is taken as one unbroken run: indexes 5, 6 and 7 give first = 5 and the slice from
  // 5 up to 8. The header cells add first to their place to get the index back, so the second one
  // carries 6. An empty window gives an empty slice.
  const first = rows[0]?.index ?? 0;
  const drawn = lines.slice(first, first + rows.length);
  // The head of each column already tells which position it is, so identity columns would only
  // repeat that.
  const criteria = columns.filter(({ category }) => category !== "identity");
  return (
    <>
      {count > MAX_COMPARE_COLUMNS && (
        <Notice tone="warning" withoutIcon>
          {t("compareTab.readabilityWarn", { count, limit: MAX_COMPARE_COLUMNS })}
        </Notice>
      )}
      {/* A long list lies above on a phone: this stays in sight, and ends up behind the card. */}
      <Button
        variant="primary"
        onClick={() => card.current?.scrollIntoView()}
        className="sticky bottom-4 -mb-11 flex w-full rounded-2xl shadow-xl sm:hidden"
      >
        {title}
      </Button>
      <Card ref={card} className="relative scroll-mt-4 overflow-clip">
        <div className="flex items-center justify-between gap-2 border-b border-border py-2 pr-2 pl-4">
          <CardTitle>{title}</CardTitle>
          <IconButton label={t("compareTab.sideBySideClose")} onClick={onClose}>
            <X aria-hidden size={20} />
          </IconButton>
        </div>
        <div ref={fadeHiddenSide} data-scroller className="overflow-x-auto">
          <Table className="w-auto min-w-full">
            <TableHeader className="static">
              <HeaderCell className={PINNED}>{t("compareTab.criterionHeader")}</HeaderCell>
              <ColumnGap width={before} />
              {drawn.map((line, place) => (
                <HeaderCell
                  key={positionKey(line)}
                  ref={measure}
                  data-index={first + place}
                  numeric
                  className="px-1 last:pr-2"
                >
                  <ColumnOpener line={line} />
                </HeaderCell>
              ))}
              <ColumnGap width={after} />
            </TableHeader>
            <tbody ref={list}>
              {criteria.map((column) => (
                <tr key={column.id}>
                  <th
                    scope="row"
                    title={compareColumnHint(column)}
                    className={`${PINNED} h-11 border-b pr-2 pl-4 text-left text-sm font-medium text-muted sm:whitespace-nowrap`}
                  >
                    {compareColumnLabel(column)}
                  </th>
                  <ColumnGap width={before} />
                  {drawn.map((line) => (
                    <Cell key={positionKey(line)} numeric className="h-11">
                      {column.formatter(line, context)}
                    </Cell>
                  ))}
                  <ColumnGap width={after} />
                </tr>
              ))}
            </tbody>
          </Table>
        </div>
      </Card>
    </>
  );
}

/** Keeps the place of the columns that aren't drawn. */
function ColumnGap({ width }: { width: number }) {
  // A width of 0 yields false, for which React draws nothing. The gap is a real cell because it
  // stands in table rows; it must appear in each of them at the same place, or the columns would
  // shift against their heads.
  return width > 0 && <td aria-hidden className="border-b" style={{ minWidth: width }} />;
}

/**
 * The account tag stands below the ticker because the same security can be selected from several
 * accounts. The full name is in the tooltip, since the column is narrow.
 */
function ColumnOpener({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  const { libelle, nom } = line;
  const title = shownTicker(line);
  return (
    <button
      type="button"
      aria-label={t("compareTab.ariaOpenSheet", { ticker: title })}
      title={libelle || nom}
      onClick={() => openCompared(line)}
      className="min-h-11 max-w-40 rounded-lg px-2 text-right hover:bg-raised"
    >
      <span className="block truncate font-semibold text-text">{title}</span>
      <span className="block text-xs">{positionAccountTag(line)}</span>
    </button>
  );
}
