import { recordError } from "../../core/errors/errorJournal";
import { desktopBridge } from "../../platform/desktopBridge";
import { relay } from "../../platform/relayClient";
import { isDesktopShell, isNativePlatform } from "../../platform/shells";
import { watchInstallOffer } from "../pwa/installOffer";
import { desktopFileOpen, installIntentReceiver } from "../received/receivers";
import { applyMacTitleBar, installDesktopFocusFix } from "./desktopWindow";

const PING_TIMEOUT_MS = 60_000;

/** What must be in place before the first screen. Nothing here waits for the network or for storage. */
export function runStartup(): void {
  // The router's own redirect would draw everything twice.
  if (["", "#/"].includes(location.hash)) history.replaceState(null, "", "#/synthese");
  if (isNativePlatform() || isDesktopShell()) void removeOfflineCache();
  relay.get("/health", { timeoutMs: PING_TIMEOUT_MS }).catch(() => {}); // wakes a sleeping relay
  if (isNativePlatform()) installIntentReceiver();
  desktopFileOpen();
  watchInstallOffer();
  const desktop = desktopBridge();
  if (desktop?.ensureFocus) installDesktopFocusFix(() => desktop.ensureFocus?.());
  applyMacTitleBar();
  installErrorHandlers();
}

/** The native shells bring their own files: a worker would serve those of the previous version. */
async function removeOfflineCache(): Promise<void> {
  try {
    const workers = (await navigator.serviceWorker?.getRegistrations()) ?? [];
    await Promise.all(workers.map((worker) => worker.unregister()));
    if (workers.length > 0) {
      console.info(`[sw-cleanup] ${workers.length} worker(s) of a previous version unregistered`);
    }
  } catch (error) {
    console.warn("[sw-cleanup] SW unregister failed (non-bloquant) :", error);
  }
  try {
    for (const name of (await globalThis.caches?.keys()) ?? []) {
      console.info(`[sw-cleanup] cache deleted: ${name}`);
      await caches.delete(name);
    }
  } catch (error) {
    console.warn("[sw-cleanup] caches.delete failed (non-bloquant) :", error);
  }
}

function installErrorHandlers(): void {
  window.addEventListener("error", (event) => {
    recordError(event.error ?? event.message, { source: "global", contexte: "window.onerror" });
  });
  window.addEventListener("unhandledrejection", (event) => {
    recordError(event.reason, { source: "global", contexte: "promesse rejetée non gérée" });
  });
}
