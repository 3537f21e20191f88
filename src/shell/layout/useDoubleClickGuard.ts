import { useEffect } from "react";

/**
 * Many people double-click every button. When the first click closes a dialog or brings the next
 * one, the second would press whatever has come under the mouse, unread: it is dropped.
 */
export function useDoubleClickGuard(): void {
  useEffect(() => {
    let lastPressed: Element | null = null;
    const guard = (event: MouseEvent) => {
      const pressed = event.target instanceof Element ? event.target.closest("button, a") : null;
      const isRepeated = event.detail > 1;
      if (isRepeated && pressed && pressed !== lastPressed) {
        event.preventDefault();
        event.stopPropagation();
      }
      lastPressed = pressed;
    };
    document.addEventListener("click", guard, { capture: true });
    return () => document.removeEventListener("click", guard, { capture: true });
  }, []);
}
