import type { ComponentProps, MouseEvent, ReactNode } from "react";
import { mergeClassNames } from "../core/format/classNames";

/**
 * A table whose header stays in sight while the page scrolls. In a `@container` with little
 * room its columns draw closer; on narrow screens show a `RowList` instead: a page never
 * scrolls sideways.
 */
export function Table({ className, ...native }: ComponentProps<"table">) {
  return (
    <table
      {...native}
      className={mergeClassNames(
        "w-full border-separate border-spacing-0 text-base @max-5xl:text-sm",
        className,
      )}
    />
  );
}

/** Holds one row of `HeaderCell` and `SortableHeader`. */
export function TableHeader({ className, children, ...native }: ComponentProps<"thead">) {
  return (
    <thead
      {...native}
      className={mergeClassNames(
        "sticky top-0 z-10 bg-card *:*:border-b *:*:border-border",
        className,
      )}
    >
      <tr>{children}</tr>
    </thead>
  );
}

interface CellProps {
  /** Right-aligned, with digits of one width. */
  numeric?: boolean | undefined;
}

export function HeaderCell({
  numeric = false,
  className,
  ...native
}: ComponentProps<"th"> & CellProps) {
  return (
    <th
      scope="col"
      {...native}
      className={mergeClassNames(
        "h-10 px-3 text-left first:pl-4 last:pr-4 @max-5xl:px-1.5 @max-[36rem]:px-1 text-sm font-medium whitespace-nowrap text-muted",
        numeric && "text-right",
        className,
      )}
    />
  );
}

export function Cell({ numeric = false, className, ...native }: ComponentProps<"td"> & CellProps) {
  return (
    <td
      {...native}
      className={mergeClassNames(
        "h-12 border-b border-border px-3 py-2 text-text first:pl-4 last:pr-4 @max-5xl:px-1.5 @max-[36rem]:px-1 in-[tr:last-child]:border-b-0",
        numeric && "text-right whitespace-nowrap tabular-nums",
        className,
      )}
    />
  );
}

interface TableRowProps extends Omit<ComponentProps<"tr">, "onClick"> {
  /** Makes the row one target for the mouse. Put a `RowOpener` in its first cell for the keyboard. */
  onOpen?: (() => void) | undefined;
}

export function TableRow({ onOpen, className, ...native }: TableRowProps) {
  const openUnlessControl = (event: MouseEvent<HTMLElement>) => {
    const control = (event.target as Element).closest("a, button, input, select, label");
    if (control) return;
    // What it opens gives the focus back to the row, and not to the top of the page.
    event.currentTarget.querySelector("button")?.focus({ preventScroll: true });
    onOpen?.();
  };
  return (
    <tr
      {...native}
      onClick={onOpen && openUnlessControl}
      className={mergeClassNames(
        onOpen &&
          // The last row may end a card, whose corners are round.
          "cursor-pointer hover:*:bg-raised last:*:first:rounded-bl-xl last:*:last:rounded-br-xl",
        className,
      )}
    />
  );
}

/** The name of a row that can be opened. */
export function RowOpener({ className, ...native }: ComponentProps<"button">) {
  return (
    <button
      type="button"
      {...native}
      className={mergeClassNames(
        "-my-0.5 min-w-6 py-0.5 text-left font-medium text-text",
        className,
      )}
    />
  );
}

export function RowList({ className, ...native }: ComponentProps<"ul">) {
  return (
    <ul {...native} className={mergeClassNames("divide-y divide-border text-base", className)} />
  );
}

interface ListRowProps {
  /** First line: the name at the left, the value at the right. */
  title: ReactNode;
  value?: ReactNode;
  /** Second line, smaller. */
  detail?: ReactNode;
  valueDetail?: ReactNode;
  icon?: ReactNode;
  onOpen?: (() => void) | undefined;
  /** For a row that is switched on and off rather than opened. */
  pressed?: boolean | undefined;
  /** A control of its own at the end of the row, such as a menu. */
  action?: ReactNode;
  /** One before the row, such as a box to tick. */
  before?: ReactNode;
  className?: string | undefined;
}

/** A table's row on a phone: two lines, one target. */
export function ListRow({
  title,
  value,
  detail,
  valueDetail,
  icon,
  onOpen,
  pressed,
  action,
  before,
  className,
}: ListRowProps) {
  const lines = (
    <>
      {icon}
      <span className="min-w-0 flex-1">
        <span className="flex items-baseline justify-between gap-3">
          <span className="min-w-0 truncate font-medium text-text">{title}</span>
          <span className="shrink-0 text-text tabular-nums">{value}</span>
        </span>
        {(detail || valueDetail) && (
          <span className="mt-0.5 flex items-baseline justify-between gap-3 text-sm text-muted">
            <span className="min-w-0 truncate">{detail}</span>
            <span className="shrink-0 tabular-nums">{valueDetail}</span>
          </span>
        )}
      </span>
    </>
  );
  const lineClass = "flex min-h-14 min-w-0 flex-1 items-center gap-3 px-4 py-2 text-left";
  return (
    <li className={mergeClassNames("flex items-center", className)}>
      {before}
      {onOpen ? (
        <button
          type="button"
          aria-pressed={pressed}
          onClick={onOpen}
          className={`${lineClass} hover:bg-raised`}
        >
          {lines}
        </button>
      ) : (
        <div className={lineClass}>{lines}</div>
      )}
      {action}
    </li>
  );
}
