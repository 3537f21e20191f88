import { dayKey } from "./calendar";

/** Calls the listener when the page sees another day than before. */
export function onNewDay(listener: () => void): () => void {
  let today = dayKey(new Date());
  let timer: ReturnType<typeof setTimeout>;
  const look = () => {
    clearTimeout(timer);
    const now = new Date();
    const midnight = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1);
    timer = setTimeout(look, midnight.getTime() - now.getTime());
    if (dayKey(now) === today) return;
    today = dayKey(now);
    listener();
  };
  look();
  // Timers stand still while the device sleeps.
  document.addEventListener("visibilitychange", look);
  return () => {
    clearTimeout(timer);
    document.removeEventListener("visibilitychange", look);
  };
}
