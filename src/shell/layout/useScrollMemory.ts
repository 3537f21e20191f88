/*
 * Remembers how far each visited place was scrolled and returns there on back or forward. One
 * effect runs for each place: it first restores or resets the offset, then records the user's
 * scrolling until the next navigation cleans it up. The positions live in a ref, so they last as
 * long as the component and cause no renders.
 */
import { type RefObject, useEffect, useRef } from "react";
import { useLocation, useNavigationType } from "react-router";

const RESTORE_FOR_MS = 1500;
const SETTLED_AFTER_MS = 100;
const CLOSE_ENOUGH_PX = 2;

/** Going back returns to where the user was; a new page starts at its top. */
export function useScrollMemory(scroller: RefObject<HTMLElement | null>): void {
  const { key, pathname } = useLocation();
  // Every address that was typed by hand has the same key.
  const place = `${key} ${pathname}`;
  const navigationType = useNavigationType();
  const positions = useRef(new Map<string, number>());
  const previousPathname = useRef<string | null>(null);

  useEffect(() => {
    const area = scroller.current;
    if (!area) return;
    let isRestoring = false;
    let frame = 0;
    let timer: ReturnType<typeof setTimeout> | undefined;

    if (navigationType === "POP") {
      // The first load counts as POP too; nothing is recorded for it, so it goes to 0.
      const target = positions.current.get(place) ?? 0;
      const deadline = performance.now() + RESTORE_FOR_MS;
      isRestoring = true;
      // The page may still be loading what makes it tall enough.
      const restore = () => {
        area.scrollTo({ top: target, behavior: "instant" });
        const isThere = Math.abs(area.scrollTop - target) <= CLOSE_ENOUGH_PX;
        if (isThere || performance.now() > deadline) isRestoring = false;
        else frame = requestAnimationFrame(restore);
      };
      restore();
    } else if (pathname !== previousPathname.current) {
      area.scrollTo({ top: 0, behavior: "instant" });
      window.scrollTo({ top: 0, behavior: "instant" });
    }
    previousPathname.current = pathname;

    const record = () => {
      // While restoring, the offsets are those of a page still too short, and would overwrite the
      // target.
      if (isRestoring) return;
      const offset = area.scrollTop;
      clearTimeout(timer);
      // Leaving clears a pending timer, so a jump within the last 100 ms is not recorded.
      timer = setTimeout(() => positions.current.set(place, offset), SETTLED_AFTER_MS);
    };
    area.addEventListener("scroll", record, { passive: true });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
      area.removeEventListener("scroll", record);
    };
  }, [scroller, place, pathname, navigationType]);
}
