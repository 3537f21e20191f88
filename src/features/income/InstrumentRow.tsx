/*
 * Renders lists of securities: a ruled list that takes its rows as children, and a row that shows
 * one valued position with the detail and value its caller supplies. The row builds its content
 * once, then wraps it in a button or in a plain block, depending on whether it was given something
 * to call when opened.
 */
import type { ReactNode } from "react";
import { mergeClassNames } from "../../core/format/classNames";
import { shownTicker } from "../../core/valuation/shownTicker";
import type { ValuedPosition } from "../../core/valuation/valuation";

/**
 * The negative margin cancels the rows' own px-2, so their text lines up with what surrounds the
 * list while a tint reaches past it.
 */
export function InstrumentList({ children }: { children: ReactNode }) {
  return <ul className="-mx-2 divide-y divide-border">{children}</ul>;
}

interface InstrumentRowProps {
  position: ValuedPosition;
  /** The second line. */
  detail: ReactNode;
  value: ReactNode;
  icon?: ReactNode;
  isUrgent?: boolean;
  /**
   * Reaches the page only on a row that can be opened.
   */
  title?: string | undefined;
  /** Without it the row is only read. */
  onOpen?: ((position: ValuedPosition) => void) | undefined;
}

/** One security of a list: what it is at the left, its figure at the right. */
export function InstrumentRow(props: InstrumentRowProps) {
  const { position, detail, value, icon, isUrgent, title, onOpen } = props;
  const className = mergeClassNames(
    "flex min-h-12 w-full items-center gap-3 px-2 py-2 text-left",
    isUrgent && "bg-orange-tint",
  );
  const content = (
    <>
      {icon}
      <span className="min-w-0 flex-1">
        <span className="block truncate">
          <strong className="font-medium">{shownTicker(position)}</strong> — {position.nom}
        </span>
        <span className="block text-sm text-muted">{detail}</span>
      </span>
      <span className="shrink-0 text-right tabular-nums">{value}</span>
    </>
  );
  return (
    <li>
      {onOpen ? (
        <button
          type="button"
          title={title}
          onClick={() => onOpen(position)}
          className={mergeClassNames(className, "hover:bg-raised")}
        >
          {content}
        </button>
      ) : (
        <div className={className}>{content}</div>
      )}
    </li>
  );
}
