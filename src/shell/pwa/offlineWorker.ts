import { createStore } from "zustand/vanilla";
import { storage } from "../../core/storage/storage";
import { isDesktopShell, isNativePlatform } from "../../platform/shells";

const UPDATE_CHECK_INTERVAL_MS = 3_600_000;

/** Whether a newer version than the one on screen is ready. */
export const newVersionStore = createStore<{ isReady: boolean }>()(() => ({ isReady: false }));

const announceNewVersion = () => newVersionStore.setState({ isReady: true });

let isStarted = false;
let hasAccepted = false;

/** Without a worker, or when it can't start, the application works on line only. */
export async function startOfflineWorker(): Promise<void> {
  const workers = navigator.serviceWorker as ServiceWorkerContainer | undefined;
  // The shells bring their own files: a worker would serve those of the previous version.
  if (!workers || isNativePlatform() || isDesktopShell() || isStarted) return;
  isStarted = true;

  const wasControlled = workers.controller !== null;
  workers.addEventListener("controllerchange", () => {
    if (hasAccepted) void reloadAfterWrites();
    // Another window has accepted it. This one may hold a half-filled form, so it asks too.
    else if (wasControlled) announceNewVersion();
  });
  try {
    const registration = await workers.register("./sw.js", { scope: "./" });
    const offerWaiting = () => {
      // The first worker of all waits for nobody.
      if (registration.waiting && registration.active) announceNewVersion();
    };
    offerWaiting();
    registration.addEventListener("updatefound", () => {
      registration.installing?.addEventListener("statechange", offerWaiting);
    });
    setInterval(() => registration.update().catch(() => {}), UPDATE_CHECK_INTERVAL_MS);
  } catch (error) {
    console.info("[offlineWorker] no offline use:", error);
  }
}

/** The page reloads into the new version as soon as its worker has taken over. */
export async function acceptNewVersion(): Promise<void> {
  const registration = await navigator.serviceWorker.getRegistration();
  if (!registration?.waiting) return reloadAfterWrites();
  hasAccepted = true;
  registration.waiting.postMessage({ type: "SKIP_WAITING" });
}

/** A restore that runs comes to its end first, and so does the last change. */
async function reloadAfterWrites(): Promise<void> {
  await storage.holdWrites().catch(() => {}); // nothing is written while the vault is locked
  location.reload();
}
