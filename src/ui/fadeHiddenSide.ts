/** The `ref` of something that scrolls sideways: its right edge fades while more lies behind it. */
export function fadeHiddenSide(scroller: HTMLElement | null): (() => void) | undefined {
  if (!scroller) return undefined;
  const update = () => {
    const hiddenPx = scroller.scrollWidth - scroller.clientWidth - scroller.scrollLeft;
    scroller.toggleAttribute("data-more-aside", hiddenPx > 1);
  };
  const sizes = new ResizeObserver(update);
  for (const element of [scroller, ...scroller.children]) sizes.observe(element);
  scroller.addEventListener("scroll", update, { passive: true });
  return () => {
    sizes.disconnect();
    scroller.removeEventListener("scroll", update);
  };
}
