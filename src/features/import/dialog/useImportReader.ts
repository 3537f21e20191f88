import { useCallback, useEffect, useRef } from "react";
import { type ImportReader, startImportReader } from "../reader/startImportReader";

/** One reader at a time: a file chosen during a long reading ends it. */
export function useImportReader() {
  const running = useRef<ImportReader>(null);
  const close = useCallback(() => {
    running.current?.close();
    running.current = null;
  }, []);
  useEffect(() => close, [close]);
  const start = () => {
    close();
    const started = startImportReader();
    running.current = started;
    return started;
  };
  return { start, current: () => running.current ?? start() };
}
