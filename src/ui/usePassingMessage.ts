import { useEffect, useState } from "react";

/** Says how something went, close to where it was asked for, and goes by itself. */
export function usePassingMessage(ms: number): [message: string, show: (message: string) => void] {
  const [shown, setShown] = useState({ message: "" });
  useEffect(() => {
    if (!shown.message) return;
    const timer = setTimeout(() => setShown({ message: "" }), ms);
    return () => clearTimeout(timer);
  }, [shown, ms]);
  return [shown.message, (message) => setShown({ message })];
}
