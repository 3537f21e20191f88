import { base64ToBytes } from "../../core/crypto/base64";
import { desktopBridge } from "../../platform/desktopBridge";
import { nativeFiles, nativeIntents, type ReceivedIntent } from "../../platform/nativeBridge";
import { pendingFileStore } from "./pendingFile";

const LAST_INTENT_KEY = "kvn:last-received-intent";

/** On the phone: files shared to the application, or opened with it. */
export function installIntentReceiver(): void {
  void receiveIntent();
  nativeIntents().onReceived(() => void receiveIntent({ isAnnounced: true }));
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "visible") void receiveIntent();
  });
}

let isReceiving = false;

export async function receiveIntent({ isAnnounced = false } = {}): Promise<void> {
  if (isReceiving) return;
  isReceiving = true;
  try {
    const intent = await nativeIntents().checkReceived();
    if (!intent?.url || isHandledAlready(intent, isAnnounced)) return;
    const { data } = await nativeFiles().readFile({ path: decodeURIComponent(intent.url) });
    if (typeof data !== "string" || data === "") return;
    const name = intent.title || "import";
    const file = new File([base64ToArrayBuffer(data)], name, { type: intent.type ?? "" });
    sessionStorage.setItem(LAST_INTENT_KEY, identityOf(intent));
    pendingFileStore.getState().setPendingFile(file);
  } catch (error) {
    console.warn("[intentReceiver] aucun intent exploitable:", error);
  } finally {
    isReceiving = false;
  }
}

/**
 * The phone may give the same intent at every return to the application, and again after
 * the reload that ends a restore. Only an announced one can be the same file shared anew,
 * unless that file still waits: then the return to the application was quicker.
 */
function isHandledAlready(intent: ReceivedIntent, isAnnounced: boolean): boolean {
  if (sessionStorage.getItem(LAST_INTENT_KEY) !== identityOf(intent)) return false;
  return !isAnnounced || pendingFileStore.getState().pendingFile !== null;
}

const identityOf = ({ url, title, type }: ReceivedIntent) => JSON.stringify([url, title, type]);

/** On the desktop: files opened with the application. */
export function desktopFileOpen(): void {
  desktopBridge()?.onOpenedFile?.(({ name, dataBase64 }) => {
    try {
      const file = new File([base64ToBytes(dataBase64)], name || "sauvegarde.kvnbackup");
      pendingFileStore.getState().setPendingFile(file);
    } catch (error) {
      console.warn("[desktopFileOpen] fichier ouvert illisible :", error);
    }
  });
}

/** Takes a data URL too. */
function base64ToArrayBuffer(text: string): ArrayBuffer {
  return base64ToBytes(text.slice(text.indexOf(",") + 1)).buffer;
}
