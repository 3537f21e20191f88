import type { ReactNode } from "react";
import { mergeClassNames } from "../../../core/format/classNames";
import { formatPercent } from "../../../core/format/numbers";
import { Cell, HeaderCell, RowOpener, Table, TableHeader, TableRow } from "../../../ui/Table";

/** On a phone the last figure stands under the value: large letters leave no room for a third column. */
const BESIDE = "max-sm:hidden";
const BELOW = "block text-sm sm:hidden";

interface MarketTableProps {
  /** What the table holds, for assistive technology. */
  label: string;
  /** Of the name, the value and what stands behind it. */
  headings?: readonly [string, string, string] | undefined;
  /** Of `MarketRowGroup`. */
  children: ReactNode;
}

/** A name, its value and one more figure a line, in columns that align over all groups. */
export function MarketTable({ label, headings, children }: MarketTableProps) {
  return (
    <Table aria-label={label} className="-mx-2 w-[calc(100%+1rem)]">
      {headings && (
        <TableHeader className="static">
          {headings.map((heading, index) => (
            <HeaderCell
              key={heading}
              numeric={index > 0}
              className={mergeClassNames(
                "px-2 first:pl-2 last:pr-2 max-sm:whitespace-normal",
                index === 2 && BESIDE,
              )}
            >
              {heading}
            </HeaderCell>
          ))}
        </TableHeader>
      )}
      {children}
    </Table>
  );
}

export function MarketRowGroup({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <tbody>
      {title && (
        <tr>
          <th
            scope="rowgroup"
            colSpan={3}
            className="px-2 pt-4 pb-1 text-left text-sm font-medium text-muted in-[tbody:first-of-type]:pt-0"
          >
            {title}
          </th>
        </tr>
      )}
      {children}
    </tbody>
  );
}

interface MarketRowProps {
  testId: string;
  /** A flag or another emoji. */
  emoji?: string | undefined;
  name: ReactNode;
  /** Behind the name. */
  mark?: ReactNode;
  value: ReactNode;
  /** Behind the value, smaller: its unit or its day. */
  valueNote?: string | null | undefined;
  /** A column of its own. */
  end?: ReactNode;
  title: string;
  onOpen?: (() => void) | undefined;
}

export function MarketRow({
  testId,
  emoji,
  name,
  mark,
  value,
  valueNote,
  end,
  title,
  onOpen,
}: MarketRowProps) {
  const cell = "h-11 px-2 py-1.5 first:pl-2 last:pr-2";
  return (
    <TableRow data-testid={testId} title={title} onOpen={onOpen}>
      <Cell className={cell}>
        <span className="flex items-center gap-2">
          {emoji && (
            <span aria-hidden className="w-5 shrink-0 text-center">
              {emoji}
            </span>
          )}
          <span className="flex flex-wrap items-center gap-x-2">
            {onOpen ? <RowOpener onClick={onOpen}>{name}</RowOpener> : <span>{name}</span>}
            {mark}
          </span>
        </span>
      </Cell>
      <Cell numeric className={cell}>
        {value}
        {valueNote && <span className="text-xs text-muted max-sm:block sm:ml-1"> {valueNote}</span>}
        {end && <span className={BELOW}>{end}</span>}
      </Cell>
      {end && (
        <Cell numeric className={mergeClassNames(cell, "w-px", BESIDE)}>
          {end}
        </Cell>
      )}
    </TableRow>
  );
}

/** In percent. */
export function DayChange({ percent }: { percent: number | null }) {
  const tone = percent === null ? "text-muted" : percent < 0 ? "text-loss" : "text-gain";
  return <span className={tone}>{formatPercent(percent)}</span>;
}
