/*
 * Renders the header cell of a sortable table column, with a button over its full width. It holds
 * no state: the parent says whether and how the column is sorted, and changes that when onClick is
 * called.
 */
import { ArrowDown, ArrowUp, ChevronsUpDown } from "lucide-react";
import type { ReactNode } from "react";
import { mergeClassNames } from "../../core/format/classNames";

export interface SortableHeaderProps {
  active: boolean;
  /**
   * Matters only while the column is active; otherwise the double arrow is shown and aria-sort is
   * "none", whichever direction is passed.
   */
  dir: "asc" | "desc";
  onClick: () => void;
  align?: "left" | "right" | undefined;
  title?: string | undefined;
  className?: string | undefined;
  children: ReactNode;
}

export function SortableHeader({
  active,
  dir,
  onClick,
  align = "left",
  title,
  className,
  children,
}: SortableHeaderProps) {
  const Arrow = !active ? ChevronsUpDown : dir === "asc" ? ArrowUp : ArrowDown;
  const order = dir === "asc" ? "ascending" : "descending";
  return (
    <th
      scope="col"
      aria-sort={active ? order : "none"}
      className={mergeClassNames(
        "p-0 text-sm first:*:pl-4 last:*:pr-4 font-medium select-none",
        active ? "text-text" : "text-muted",
        className,
      )}
    >
      <button
        type="button"
        title={title}
        onClick={onClick}
        className={mergeClassNames(
          "flex min-h-10 w-full items-center gap-1 px-3 whitespace-nowrap hover:text-text",
          align === "right" && "justify-end",
        )}
      >
        {children}
        <Arrow aria-hidden size={14} className={active ? "text-brand" : "text-muted"} />
      </button>
    </th>
  );
}
