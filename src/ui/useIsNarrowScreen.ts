import { useSyncExternalStore } from "react";

const NARROW_SCREEN_MAX_WIDTH = 639;
export const NARROW_SCREEN_QUERY = `(max-width: ${NARROW_SCREEN_MAX_WIDTH}px)`;

function narrowScreen(): MediaQueryList | undefined {
  return typeof window === "undefined" ? undefined : window.matchMedia?.(NARROW_SCREEN_QUERY);
}

function followNarrowScreen(onChange: () => void): () => void {
  const query = narrowScreen();
  if (!query) return () => {};
  if (!query.addEventListener) {
    query.addListener(onChange); // older phones offer no change event here
    return () => query.removeListener(onChange);
  }
  query.addEventListener("change", onChange);
  return () => query.removeEventListener("change", onChange);
}

export function useIsNarrowScreen(): boolean {
  return useSyncExternalStore(followNarrowScreen, () => narrowScreen()?.matches ?? false);
}
