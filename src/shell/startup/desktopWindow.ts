import { desktopBridge } from "../../platform/desktopBridge";

let hasFocusFix = false;

/** On the desktop a text field can look focused while its window isn't: typing would go nowhere. */
export function installDesktopFocusFix(ensureFocus: () => void): void {
  if (hasFocusFix) return;
  hasFocusFix = true;
  document.addEventListener(
    "focusin",
    ({ target }) => {
      if (!(target instanceof HTMLElement)) return;
      if (["INPUT", "TEXTAREA"].includes(target.tagName) || target.isContentEditable) ensureFocus();
    },
    { capture: true },
  );
}

/** On macOS the window has no title bar of its own: a strip at the top lets the user drag it. */
export function applyMacTitleBar(
  page: Document = document,
  platform = desktopBridge()?.platform,
): boolean {
  if (platform !== "darwin") return false;
  page.documentElement.classList.add("kvn-mac-titlebar");
  if (!page.getElementById("kvn-mac-drag-region")) {
    const strip = page.createElement("div");
    strip.id = "kvn-mac-drag-region";
    strip.setAttribute("aria-hidden", "true");
    page.body.prepend(strip);
  }
  return true;
}
