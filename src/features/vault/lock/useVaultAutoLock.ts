import { useEffect } from "react";
import { useStore } from "zustand";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { vaultStore } from "../vaultStore";

const AUTO_LOCK_ACTIVITY_EVENTS = [
  "mousemove",
  "mousedown",
  "keydown",
  "touchstart",
  "scroll",
  "wheel",
];

/** One can be set back, the other stands still in some devices' sleep. */
const readClocks = () => ({ wall: Date.now(), steady: performance.now() });

/** Locks after the chosen time without activity and, when that is wanted, as soon as the page is hidden. */
export function useVaultAutoLock(active: boolean): void {
  const idleMinutes = useStore(portfolioStore, (state) => state.settings.vaultAutoLockMinutes);
  const locksWhenHidden = useStore(portfolioStore, (state) => state.settings.vaultLockOnBackground);
  const idleLimitMs = Math.max(1, idleMinutes) * 60_000;

  useEffect(() => {
    if (!active) return;
    const { lock } = vaultStore.getState();
    let lastActivity = readClocks();
    let timer: ReturnType<typeof setTimeout>;
    const idleMs = () => {
      const { wall, steady } = readClocks();
      return Math.max(wall - lastActivity.wall, steady - lastActivity.steady);
    };
    const isOverdue = () => idleMs() >= idleLimitMs;

    const check = () => {
      if (isOverdue()) lock();
      else timer = setTimeout(check, idleLimitMs - idleMs());
    };
    const noteActivity = () => {
      // Timers stand still while the device sleeps: the hand that wakes it comes too late.
      if (isOverdue()) lock();
      else lastActivity = readClocks();
    };
    const noteVisibility = () => {
      if (document.hidden ? locksWhenHidden : isOverdue()) lock();
    };

    check();
    for (const name of AUTO_LOCK_ACTIVITY_EVENTS) {
      window.addEventListener(name, noteActivity, { passive: true });
    }
    document.addEventListener("visibilitychange", noteVisibility);
    return () => {
      clearTimeout(timer);
      for (const name of AUTO_LOCK_ACTIVITY_EVENTS) window.removeEventListener(name, noteActivity);
      document.removeEventListener("visibilitychange", noteVisibility);
    };
  }, [active, idleLimitMs, locksWhenHidden]);
}
