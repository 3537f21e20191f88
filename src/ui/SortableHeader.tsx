/*
 * Draws the control that orders a list by one column, alone or inside a table's header cell. The
 * order isn't kept here: `active` and `dir` come from the caller, whose `onClick` also decides the
 * next direction. The header cell tells the order through `aria-sort`, and the button shows it
 * with an arrow.
 */
import { ArrowDown, ArrowUp, ChevronsUpDown } from "lucide-react";
import type { ReactNode } from "react";
import { mergeClassNames } from "../core/format/classNames";

interface SortButtonProps {
  active: boolean;
  /**
   * Shown only while `active`; otherwise the cell says "none" whatever this holds.
   */
  dir: "asc" | "desc";
  onClick: () => void;
  align?: "left" | "right" | undefined;
  title?: string | undefined;
  children: ReactNode;
}

interface SortableHeaderProps extends SortButtonProps {
  className?: string | undefined;
}

export function SortableHeader({ className, ...button }: SortableHeaderProps) {
  // Read without being taken out, as the button needs both from the spread below.
  const { active, dir } = button;
  const order = dir === "asc" ? "ascending" : "descending";
  return (
    <th
      scope="col"
      aria-sort={active ? order : "none"}
      className={mergeClassNames("p-0 first:*:pl-4 last:*:pr-4", className)}
    >
      <SortButton {...button} />
    </th>
  );
}

/** Orders a list that has no header cells, such as a `RowList`. */
export function SortButton({
  active,
  dir,
  onClick,
  align = "left",
  title,
  children,
}: SortButtonProps) {
  // Inactive gives the double arrow even with "asc"; active with "asc" gives the upward one.
  const Arrow = !active ? ChevronsUpDown : dir === "asc" ? ArrowUp : ArrowDown;
  return (
    <button
      type="button"
      title={title}
      onClick={onClick}
      className={mergeClassNames(
        "flex min-h-10 w-full items-center gap-1 px-3 in-[th]:@max-5xl:px-1.5 in-[th]:@max-[36rem]:px-1 text-sm font-medium whitespace-nowrap select-none hover:text-text max-sm:min-h-11",
        align === "right" && "justify-end",
        active ? "text-text" : "text-muted",
      )}
    >
      {children}
      <Arrow
        aria-hidden
        size={14}
        className={active ? "text-brand" : "text-muted in-[th]:@max-5xl:hidden"}
      />
    </button>
  );
}
