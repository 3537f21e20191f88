import { useEffect } from "react";

const INSET = "--keyboard-inset";

/**
 * Keeps the height that the phone's keyboard covers in `--keyboard-inset`. Some
 * browsers lay their keyboard over the page without telling its layout.
 */
export function useKeyboardInset(active: boolean): void {
  useEffect(() => {
    const viewport = window.visualViewport;
    if (!active || !viewport) return;
    const measure = () => {
      const covered = window.innerHeight - viewport.height - viewport.offsetTop;
      const isZoomed = viewport.scale > 1.01;
      const inset = isZoomed ? 0 : Math.max(0, Math.round(covered));
      const { style } = document.documentElement;
      const height = `${inset}px`;
      // Writing it makes the browser look at the style of every element again.
      if ((style.getPropertyValue(INSET) || "0px") !== height) style.setProperty(INSET, height);
    };
    // The browser lays the page out before the next frame anyway.
    const frame = requestAnimationFrame(measure);
    viewport.addEventListener("resize", measure);
    viewport.addEventListener("scroll", measure);
    return () => {
      cancelAnimationFrame(frame);
      viewport.removeEventListener("resize", measure);
      viewport.removeEventListener("scroll", measure);
    };
  }, [active]);
}
