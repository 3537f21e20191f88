import { desktopBridge } from "./desktopBridge";
import { nativeBridge } from "./nativeBridge";
import { RELAY_BASE_PATH } from "./product";

/** The desktop shell runs its own relay, which also keeps the documents. */
export function isDesktopShell(): boolean {
  return desktopBridge() !== undefined;
}

const OWN_HOSTS = ["localhost", "127.0.0.1", "[::1]"];

/** Whether what goes through the relay stays on this device until it leaves for its destination. */
export function isRelayLocal(): boolean {
  return OWN_HOSTS.includes(new URL(RELAY_BASE_PATH, location.href).hostname);
}

export function isNativePlatform(): boolean {
  return nativeBridge()?.isNativePlatform() === true;
}

export function isIos(): boolean {
  if (typeof navigator === "undefined") return false;
  // A recent iPad presents itself as a Mac, but a Mac has no touch screen.
  const isIpad = /Macintosh/.test(navigator.userAgent) && navigator.maxTouchPoints > 1;
  return isIpad || /iPhone|iPad|iPod/.test(navigator.userAgent);
}
