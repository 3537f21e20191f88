import { useEffect } from "react";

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
      document.documentElement.style.setProperty("--keyboard-inset", `${inset}px`);
    };
    measure();
    viewport.addEventListener("resize", measure);
    viewport.addEventListener("scroll", measure);
    return () => {
      viewport.removeEventListener("resize", measure);
      viewport.removeEventListener("scroll", measure);
    };
  }, [active]);
}
