import { desktopBridge } from "./desktopBridge";
import { nativeBridge } from "./nativeBridge";

/** The desktop shell runs its own relay, which also keeps the documents. */
export function isDesktopShell(): boolean {
  return desktopBridge() !== undefined;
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
