import { useCallback, useEffect, useRef } from "react";

/**
 * One transfer at a time: its signal ends when the next one begins, when the user gives up, and
 * when he leaves the dialog or the page. What still comes in after that is dropped.
 */
export function useAttempt(): { begin: () => AbortSignal; end: () => void } {
  const current = useRef<AbortController | null>(null);
  const end = useCallback(() => {
    current.current?.abort();
    current.current = null;
  }, []);
  const begin = useCallback(() => {
    end();
    current.current = new AbortController();
    return current.current.signal;
  }, [end]);

  useEffect(() => {
    addEventListener("pagehide", end);
    return () => {
      removeEventListener("pagehide", end);
      end();
    };
  }, [end]);
  return { begin, end };
}
