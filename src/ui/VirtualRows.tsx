import { defaultRangeExtractor, type Range, useVirtualizer } from "@tanstack/react-virtual";
import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from "react";
import { useIsPrinting } from "./useIsPrinting";

interface VirtualRowsOptions {
  count: number;
  /** Height of a row in px, near enough: each one is measured when it is drawn. */
  estimate: number;
  /** Rows drawn before and after those in sight. Fewer of them appear sooner. */
  spare?: number;
  /** For columns that scroll sideways: `estimate` is the width of one. */
  horizontal?: boolean;
}

/**
 * Of a long list, only the rows near the viewport are drawn. The page's main area is
 * what scrolls, unless the list lies in an element with `data-scroller`; `list` is
 * attached to the element that holds the rows. On paper, where nobody scrolls, all are drawn.
 */
export function useVirtualRows<Element extends HTMLElement>({
  count,
  estimate,
  spare = 12,
  horizontal = false,
}: VirtualRowsOptions) {
  const list = useRef<Element>(null);
  const [offset, setOffset] = useState(0);
  const scroller = () => list.current?.closest("[data-scroller], main") ?? null;

  // What stands above the list can grow and shrink at any time.
  useLayoutEffect(() => {
    const frame = scroller();
    if (!frame || !list.current) return;
    const edgeOf = (element: globalThis.Element) =>
      element.getBoundingClientRect()[horizontal ? "left" : "top"];
    const scrolled = horizontal ? frame.scrollLeft : frame.scrollTop;
    const next = Math.round(edgeOf(list.current) - edgeOf(frame) + scrolled);
    if (Math.abs(next - offset) > 1) setOffset(next);
  });

  const isPrinting = useIsPrinting();
  const virtualizer = useVirtualizer({
    count,
    getScrollElement: scroller,
    estimateSize: () => estimate,
    scrollMargin: offset,
    overscan: spare,
    horizontal,
    rangeExtractor: isPrinting ? allRows : defaultRangeExtractor,
    initialRect: { width: 1024, height: 900 },
  });
  const rows = virtualizer.getVirtualItems();
  const before = Math.max(0, (rows[0]?.start ?? offset) - offset);
  const after = Math.max(0, virtualizer.getTotalSize() - (rows.at(-1)?.end ?? offset) + offset);
  return {
    list: list as RefObject<Element>,
    rows,
    before,
    after,
    measure: virtualizer.measureElement,
  };
}

const allRows = ({ count }: Range) => Array.from({ length: count }, (_, index) => index);

/** Keeps the place of the rows that aren't drawn, in a table. */
export function TableGap({ height, columns }: { height: number; columns: number }): ReactNode {
  if (height <= 0) return null;
  return (
    <tr aria-hidden>
      <td colSpan={columns} style={{ height, padding: 0 }} />
    </tr>
  );
}
