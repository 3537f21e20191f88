import { useCallback, useEffect, useRef } from "react";

/**
 * An older answer never replaces a newer one:
 *
 *     const isLatest = startRun();
 *     const found = await searchTickers(query);
 *     if (isLatest()) setResults(found);
 *
 * After the component is gone no run is the latest.
 */
export function useLatestRun(): () => () => boolean {
  const lastRun = useRef(0);
  useEffect(
    () => () => {
      lastRun.current += 1;
    },
    [],
  );
  return useCallback(() => {
    lastRun.current += 1;
    const thisRun = lastRun.current;
    return () => thisRun === lastRun.current;
  }, []);
}
