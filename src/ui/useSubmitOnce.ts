import { useRef, useState } from "react";

/** Runs an action unless it is still running: a second click while saving does nothing. */
export function useSubmitOnce<Args extends unknown[]>(
  action: (...args: Args) => Promise<void> | void,
): { submit: (...args: Args) => Promise<void>; busy: boolean } {
  const [busy, setBusy] = useState(false);
  const isRunning = useRef(false); // two clicks may come before the next drawing

  const submit = async (...args: Args) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setBusy(true);
    try {
      await action(...args);
    } finally {
      isRunning.current = false;
      setBusy(false);
    }
  };
  return { submit, busy };
}
