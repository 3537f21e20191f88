import { useCallback, useSyncExternalStore } from "react";
import { useIsPrinting } from "./useIsPrinting";

/** A phone. */
const NARROW_SCREEN_QUERY = "(max-width: 639px)";
/** Phones, and tablets held upright: beside the navigation a table of many columns cuts its names short. */
const LIST_SCREEN_QUERY = "(max-width: 1023px)";

const queries = new Map<string, MediaQueryList | undefined>();

function mediaQuery(text: string): MediaQueryList | undefined {
  if (typeof window === "undefined") return undefined;
  if (!queries.has(text)) queries.set(text, window.matchMedia?.(text));
  return queries.get(text);
}

function follow(text: string, onChange: () => void): () => void {
  const query = mediaQuery(text);
  if (!query) return () => {};
  if (!query.addEventListener) {
    query.addListener(onChange); // older phones offer no change event here
    return () => query.removeListener(onChange);
  }
  query.addEventListener("change", onChange);
  return () => query.removeEventListener("change", onChange);
}

function useMatches(text: string): boolean {
  const subscribe = useCallback((onChange: () => void) => follow(text, onChange), [text]);
  return useSyncExternalStore(subscribe, () => mediaQuery(text)?.matches ?? false);
}

export const useIsNarrowScreen = () => useMatches(NARROW_SCREEN_QUERY);

/**
 * Whether rows of two lines take the place of a table with many columns. Paper is as narrow as an
 * upright tablet, and the browser says so when its pages are already counted.
 */
export function useShowsRowsAsList(): boolean {
  const isPrinting = useIsPrinting();
  return useMatches(LIST_SCREEN_QUERY) || isPrinting;
}
