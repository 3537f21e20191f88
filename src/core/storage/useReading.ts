import { useEffect, useState } from "react";
import { type StoreApi, useStore } from "zustand";

interface ReadState {
  hydrated: boolean;
  init: () => Promise<void>;
}

type ReadStore = Pick<StoreApi<ReadState>, "getState" | "getInitialState" | "subscribe">;

/** How far a store is with its document. Until it was read, "there is nothing" may be untrue. */
export function useReading(store: ReadStore): "running" | "read" | "failed" {
  const isRead = useStore(store, (state) => state.hydrated);
  const [hasFailed, setHasFailed] = useState(false);
  useEffect(() => {
    if (isRead) return;
    let isMounted = true;
    const settle = () => isMounted && setHasFailed(!store.getState().hydrated);
    store.getState().init().then(settle, settle);
    return () => {
      isMounted = false;
    };
  }, [store, isRead]);
  if (isRead) return "read";
  return hasFailed ? "failed" : "running";
}
