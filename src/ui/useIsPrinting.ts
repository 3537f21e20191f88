import { flushSync } from "react-dom";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";

const printing = createStore(() => ({ isPrinting: false }));

// The browser counts the pages as soon as its event returns: all that changes is drawn at once.
const follow = ({ type }: Event) =>
  flushSync(() => printing.setState({ isPrinting: type === "beforeprint" }));
globalThis.addEventListener?.("beforeprint", follow);
globalThis.addEventListener?.("afterprint", follow);

export const useIsPrinting = () => useStore(printing, (state) => state.isPrinting);
