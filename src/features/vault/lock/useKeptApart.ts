import { useLayoutEffect } from "react";

/** What open dialogs and menus hear on the document, and would take for a wish to close or move the focus. */
const OVERHEARD_EVENTS = [
  "pointerdown",
  "mousedown",
  "touchstart",
  "touchmove",
  "wheel",
  "focusin",
  "focusout",
  "keydown",
  "keyup",
];

const stop = (event: Event) => event.stopPropagation();
const stopEscape = (event: KeyboardEvent) => {
  if (event.key === "Escape") event.stopImmediatePropagation();
};

/**
 * While this component is shown, nothing that happens on it reaches the listeners that
 * the application underneath has on the whole document: what was open there stays open.
 */
export function useKeptApart(): void {
  // In place before the lock screen takes the focus, which is such an event too.
  useLayoutEffect(() => {
    // On the body: React listens below it, the document above.
    for (const name of OVERHEARD_EVENTS) document.body.addEventListener(name, stop);
    // Escape is heard on the way down already.
    window.addEventListener("keydown", stopEscape, { capture: true });
    return () => {
      for (const name of OVERHEARD_EVENTS) document.body.removeEventListener(name, stop);
      window.removeEventListener("keydown", stopEscape, { capture: true });
    };
  }, []);
}
