import { type RefObject, useEffect, useRef } from "react";
import { fadeHiddenSide } from "./fadeHiddenSide";

/**
 * For a row that may be wider than a phone: brings its part marked `data-state="active"` to the
 * middle whenever another one is chosen.
 */
export function useChosenInSight<Row extends HTMLElement>(chosen: unknown): RefObject<Row | null> {
  const ref = useRef<Row>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the mark moves with the choice
  useEffect(() => {
    const row = ref.current;
    const part = row?.querySelector<HTMLElement>("[data-state=active]");
    if (row && part) row.scrollLeft = part.offsetLeft - (row.clientWidth - part.offsetWidth) / 2;
  }, [chosen]);
  useEffect(() => fadeHiddenSide(ref.current), []);
  return ref;
}
